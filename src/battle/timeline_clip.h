// A clip described in content/clips: the body of a foe or hero, a spell effect, or a part drawn in one of them. A
// frame's script runs when the playhead gets there.
#pragma once
#include <utility>
#include <vector>

#include "anim/script_player.h"
#include "data/clips.h"
#include "stage/clip.h"

class Target;

class TimelineClip : public stage::Clip, public ScriptPlayer {
 public:
  explicit TimelineClip(const Timeline& timeline);

  const Timeline& timeline;
  int monster = 1;  // its colour variant
  Name action;      // the label to go on with ("goaction")

  using stage::Clip::go;
  using stage::Clip::play;
  bool go(Name label, bool thenPlay = true);
  int frameOf(std::string_view label) const override { return timeline.frame(label); }
  void script() override;
  // The stretch of frames that the playhead is in.
  const Timeline::Block* block() const;

  // Variables of the clip's scripts ("gem", "loops"); 0 until they are set.
  double field(Name name) const;
  void setField(Name name, double value);

  // The combatant whose body this is, or who cast the effect; may be null.
  virtual Target* owner() const { return nullptr; }

 protected:
  double answer(const Ask& ask) override;
  void perform(const Step& step) override;
  // Runs an action of the owner: "attack1", "special1(2)".
  virtual void call(Name, int) {}

 private:
  void set(const Step& step);
  std::vector<std::pair<Name, double>> fields;
};

// A part drawn in another clip: it begins with its host, loops, and is never busy.
class PartClip : public TimelineClip {
 public:
  using TimelineClip::TimelineClip;
  Target* owner() const override;
};
