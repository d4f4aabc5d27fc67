// What is seen and heard while a body does something by itself, without a spell: the trace of a blade, the light in a
// barrel. content/effects.txt tells it as "move-" + who + "-" + his motion, on the frames of his own clip. It never
// holds the battle, and goes with the motion.
//
// Foes who run to a hero have one for all their blows, "strike-" + who: each lands on its fourth frame.
#pragma once
#include <functional>
#include <string_view>

#include "anim/effect_art.h"
#include "battle/timeline_clip.h"

class TargetMC;

class MoveMC : public stage::Clip {
 public:
  // Above everybody on the stage; null if nothing is told about this motion.
  static MoveMC* begin(const TargetMC& body, std::string_view motion);
  MoveMC(const TargetMC& body, const anim::EffectArt& art, bool eachBlow);

  void script() override;
  void draw(stage::Canvas& canvas) const override;
  void draw(stage::Canvas& canvas, anim::EffectArt::Layer layer) const;
  // Made for this motion alone: then it shows all that flies there, too.
  bool tellsAll() const { return !eachBlow; }

 private:
  stage::Link<const TargetMC> body;
  const Timeline::Block* const block;
  const anim::EffectArt& art;
  const bool eachBlow;
  int heard = 0;  // the last frame whose sounds were played
  // Calls with the frames that the art is on now.
  void now(const std::function<void(int)>& use) const;
};
