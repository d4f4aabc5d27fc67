// A clip that is told in content/clips: bodies of foes and heroes, spell effects, and the parts drawn in them. It plays
// its frames, and each frame's words are carried out when the playhead comes there.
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
  int monster = 1;  // its look
  Name action;      // the label to go on with ("goaction")

  using stage::Clip::go;
  using stage::Clip::play;
  bool go(Name label, bool thenPlay = true);
  int frameOf(std::string_view label) const override { return timeline.frame(label); }
  void script() override;
  // The stretch of frames that the playhead is in.
  const Timeline::Block* block() const;

  // Numbers that a clip keeps for itself ("gem", "loops"); 0 until they are set.
  double field(Name name) const;
  void setField(Name name, double value);

  // The combatant whose body this is, or who cast the effect; may be nobody.
  virtual Target* owner() const { return nullptr; }

 protected:
  double answer(const Ask& ask) override;
  void perform(const Step& step) override;
  // An action of the owner: "attack1", "special1(2)".
  virtual void call(Name, int) {}

 private:
  std::vector<std::pair<Name, double>> fields;
};

// A part drawn in another clip: it begins with its host, loops, and is never busy.
class PartClip : public TimelineClip {
 public:
  using TimelineClip::TimelineClip;
  Target* owner() const override;
};
