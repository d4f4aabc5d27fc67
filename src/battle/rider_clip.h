// The clip of a cat god's rider, a child of the god's body. It has motions of its own and tells the body when they end.
#pragma once
#include "battle/timeline_clip.h"

class TargetMC;

class RiderClip : public TimelineClip {
 public:
  explicit RiderClip(const Timeline& timeline) : TimelineClip(timeline) {}
  void animate(Name label);
  Target* owner() const override;
  TargetMC* body() const;

 protected:
  void perform(const Step& step) override;
  void call(Name routine, int argument) override;
  stage::Chance& chance() override { return stage::looks; }
};
