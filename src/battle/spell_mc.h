// The effect of a spell on the battle stage. It holds the battle from the moment it is made until it ends, and lands
// its hits on the way.
#pragma once
#include "anim/effect_art.h"
#include "battle/timeline_clip.h"
#include "data/identifiers.h"

// The scene that an effect is drawn in. Effects expect the caster on the left: `mirrored` is for foes.
anim::EffectScene effectScene(const Target* by, const Target* at, bool mirrored);
// Takes what is drawn for such a scene to its place on the stage.
inline stage::Matrix stageMirror(bool mirrored) {
  return mirrored ? stage::Matrix{-1, 0, 0, 1, 700, 0} : stage::Matrix{};
}

class SpellMC : public TimelineClip {
 public:
  // Adds the effect of this name to the battle stage; an unknown one is logged and left out.
  static SpellMC* cast(std::string_view name, Target* caster = nullptr);

  SpellMC(const Timeline& timeline, Target* caster);

  bool busy = true;
  TargetKinds::Kind targets = TargetKinds::ONE_ENEMY;
  int aim = 0, flip = 1;
  Target* const caster;
  const Target* const castAt;            // the target when it was cast; a volley chooses the next one at once
  static inline bool extraFlip = false;  // the next one is mirrored, as if a foe had cast it

  void k();
  Target* owner() const override { return caster; }

  void script() override;
  void draw(stage::Canvas& canvas) const override { draw(canvas, anim::EffectArt::front); }
  // Background draws the layer `behind`.
  void draw(stage::Canvas& canvas, anim::EffectArt::Layer layer) const;

 protected:
  void perform(const Step& step) override;

 private:
  void init(TargetKinds::Kind targets, int aim);
  void fly();
  stage::Point centre() const { return {350, 200}; }  // where effects that fly are drawn, in the clip's units
  double X = 0, Y = 0;

  const anim::EffectArt* art = nullptr;
  anim::EffectScene scene;
  stage::Matrix view;  // from the stage as the caster sees it to this clip
  void prepareArt();
  // Draws the layer `over` above all combatants, at whatever depth the spell's clip is.
  struct Above : Clip {
    explicit Above(const SpellMC& spell) : Clip("above"), spell(spell) { touchable = false; }
    void draw(stage::Canvas& canvas) const override;
    const SpellMC& spell;
  };
  stage::Link<Above> above;
};
