// The effect of a body's own motion, without a spell: the trace of a blade, the flash of a barrel. It is called
// "move-BODY-MOTION" in content/effects.txt, follows the frames of the body's clip, is never busy, and ends with the
// motion.
//
// Foes that run to a hero may share one effect for all attacks, "strike-BODY": its fourth frame falls on each blow.
#pragma once
#include <functional>
#include <string_view>

#include "anim/effect_art.h"
#include "battle/timeline_clip.h"

class Target;
class TargetMC;

class MoveMC : public stage::Clip {
 public:
  // Adds it on top of the battle stage. Null if content has no effect for this motion.
  static MoveMC* begin(const TargetMC& body, std::string_view motion);
  MoveMC(const TargetMC& body, const anim::EffectArt& art, bool eachBlow);

  void script() override;
  void draw(stage::Canvas& canvas) const override;
  void draw(stage::Canvas& canvas, anim::EffectArt::Layer layer) const;
  // Whether it was made for this very motion: then it also draws what flies, and TargetMC sends no shots.
  bool tellsAll() const { return !eachBlow; }

 private:
  stage::Link<const TargetMC> body;
  const Timeline::Block* const block;
  const anim::EffectArt& art;
  const bool eachBlow;
  int heard = 0;                            // the last frame whose sounds were played
  const Target *target, *former = nullptr;  // the target now, and the one before it until the frame `turned`
  int turned = 0;
  // Calls `use` with each frame of the art that shows now.
  void forShownFrames(const std::function<void(int)>& use) const;
};
