/*
 * Timeline steps end up in one of three places: the rider's own clip, the body it is a child of
 * or, for routines, the foe behind that body.
 */
#include "battle/rider_clip.h"

#include "battle/foe.h"
#include "battle/target_mc.h"

TargetMC* RiderClip::body() const { return dynamic_cast<TargetMC*>(parent()); }
Target* RiderClip::owner() const { return body() ? body()->self : nullptr; }

void RiderClip::animate(Name label) {
  static const Name standing("stand");
  const bool mounted = name == "catgodmounted_1166";
  // The mounted one takes a new motion only when it stands, but remembers it in any case.
  if (!mounted || ((action == standing || !action) && label != standing)) go(label);
  // A mounted rider asked for "stand" in mid-motion only changes action here; the jump follows at
  // the next k step, which goes to whatever action holds.
  action = label;
}

void RiderClip::perform(const Step& step) {
  switch (step.op) {
    case Op::k:
      if (name == "catgodmounted_1166") {
        go(action);
      } else {
        stop();
        if (body()) body()->k();
      }
      break;
    case Op::ks:
      go("stand");
      break;
    case Op::dead:
      stop();
      if (body()) body()->dead();
      break;
    case Op::done:
      stop();
      break;
    default:
      TimelineClip::perform(step);
  }
}

void RiderClip::call(Name routine, int argument) {
  if (Target* god = owner(); god && !god->isPlayer) static_cast<Foe*>(god)->call(routine, argument);
}
