// The body of a combatant on the battle stage. It is busy while a motion plays, runs to its target and back, and calls
// its owner's actions on the frames where they land.
#pragma once
#include <array>
#include <optional>
#include <string>

#include "anim/effect_art.h"
#include "battle/body_view.h"
#include "battle/move_mc.h"
#include "battle/timeline_clip.h"

class TargetMC : public TimelineClip {
 public:
  TargetMC(const Timeline& timeline, Target& self);

  Target* const self;
  bool busy = true;
  bool freeze = false;                   // shown in ice
  Element::Id struckBy = Element::NONE;  // of the last blow
  std::string lastAnim;
  int playerNo = 0;                     // heroes, and their doubles
  bool zombieMode = false;              // a double
  double X = 0, Y = 0;                  // the step of each run
  double ox = 0, oy = 0;                // home
  bool swapped = false;                 // drawn in front of its target
  stage::Link<TargetMC> approached;     // the target that the steps lead to
  std::optional<stage::Point> ownStep;  // a step that leads to no target

  void animate(std::string_view label);
  void k();
  void ks() { go("stand"); }
  void done();
  void dead();
  void stand();
  bool drainage();
  void getXY(double steps = 12, double offset = 0);
  void run();
  void swap();
  void resetXY() { moveTo(ox, oy); }

  // Where an anchor is on the battle stage: 1 the foot, 2 the body, 3 the marker, 4 above the head, 5 its mouth or
  // hand.
  double getX(int anchor) const;
  double getY(int anchor) const;

  // Where the foot is drawn: during an attack that is in front of the target.
  stage::Point seenAt() const { return view.seenAt(*this); }
  double front() const { return view.front(*this); }  // how far the body reaches out before its foot
  stage::Box seenBox() const;                         // what it covers on the battle stage while it stands

  Target* owner() const override { return self; }
  bool isHero() const;
  bool arrives() const { return busy && (lastAnim.empty() || lastAnim == "delay"); }  // for the first time
  // Its anchors and look for the scene of an effect; `mirrored` as in effectScene().
  anim::EffectScene::Body body(bool mirrored) const;
  const MoveMC* move() const { return moving.get(); }  // the effect of its present motion, or null
  void script() override;
  void draw(stage::Canvas& canvas) const override;

 protected:
  void perform(const Step& step) override;
  void call(Name routine, int argument) override;
  double answer(const Ask& ask) override;
  stage::Chance& chance() override { return stage::looks; }

 private:
  void init();
  void addRider(std::string_view clip);
  void thaw();
  void breakIce();
  mutable BodyView view;
  bool resting = false;
  void beginMove();
  const Timeline::Block* acting = nullptr;  // the motion that `moving` was begun for
  stage::Link<MoveMC> moving;
  stage::Link<TargetMC> hidden;  // the clip that the step `hide` has made invisible
  void drawCharge(stage::Canvas& canvas, anim::EffectArt::Layer layer) const;
  void drawFood(stage::Canvas& canvas) const;

  // An effect drawn on the body for a moment: the element that struck it, ice that breaks.
  struct Mark {
    const anim::EffectArt* art = nullptr;
    long since = 0;
    double frame() const;
    bool seen() const { return art && frame() <= art->frames(); }
  };
  Mark struck, thawed;
  void show(Mark& mark, const std::string& effect);
  void drawMarks(stage::Canvas& canvas) const;
  void drawIce(stage::Canvas& canvas) const;

  struct Blow {
    Element::Id element = Element::NONE;
    TargetKinds::Kind reach = TargetKinds::ONE_ENEMY;
    bool magic = false;
    bool sent = false;               // by the body itself, not by a spell's clip
    bool pounds = false;             // on the ground, which shakes under all heroes
    const Target* victim = nullptr;  // null if that isn't known yet
  };
  Blow blowOn(int frame) const;
  Blow heroBlow(const Script& script) const;
  Blow foeBlow(const Script& script) const;

  // What others have shot at this body.
  struct Shot : Mark {
    stage::Point from;  // the sender's mouth or hand
  };
  std::array<Shot, 6> shots;  // the last six; `nextShot` is replaced next
  std::size_t nextShot = 0;
  int shotFor = 0;  // frame of the last blow that shootAhead() has looked at
  void shootAhead();
  std::string shotOf(const Blow& blow, int frame) const;
  void addShot(const TargetMC& by, const std::string& art);
  void drawShots(stage::Canvas& canvas) const;
};
