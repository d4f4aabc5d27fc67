/*
 * Runs the script attached to each frame of a timeline and keeps the state its steps work on: a
 * variant, an action and named number fields. script() hands the present frame's steps to the
 * player, perform() carries out a single step, and answer() and set() read and change the state.
 * What isn't held here is passed on with the clip's owner. TargetMC handles its own steps and
 * facts first and falls back on these methods for the others.
 */
#include "battle/timeline_clip.h"

#include <algorithm>

#include "battle/facts.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "stage/log.h"
#include "stage/sound.h"

TimelineClip::TimelineClip(const Timeline& shown) : Clip(std::string(shown.name.text())), timeline(shown) {
  // At least one frame, even if the timeline gives 0.
  frames = std::max(1, timeline.frames);
}

bool TimelineClip::go(Name label, bool thenPlay) { return Clip::go(label.text(), thenPlay); }

void TimelineClip::script() {
  if (const Script* words = timeline.at(frame())) ScriptPlayer::play(*words);
}

const Timeline::Block* TimelineClip::block() const {
  // Both ends belong to the block. If blocks overlap, the first one listed wins; a frame outside
  // them gives null.
  for (const Timeline::Block& block : timeline.blocks)
    if (frame() >= block.first && frame() <= block.last) return &block;
  return nullptr;
}

double TimelineClip::field(Name wanted) const {
  for (auto& [known, value] : fields)
    if (known == wanted) return value;
  // A field that was never set reads as 0, so scripts needn't initialise it.
  return 0;
}

void TimelineClip::setField(Name wanted, double value) {
  // Overwrites a known name instead of appending it again, because field() returns the first match
  // and would go on reading the old value.
  for (auto& [known, there] : fields)
    if (known == wanted) {
      there = value;
      return;
    }
  fields.emplace_back(wanted, value);
}

double TimelineClip::answer(const Ask& ask) {
  switch (ask.fact) {
    case Fact::own:
    case Fact::clip:
      return field(ask.name);
    case Fact::variant:
      return monster;
    case Fact::action:
      return action == ask.name;
    case Fact::chance:
      return chance().part();
    default:
      // The cast gives null for a clip that isn't a body, such as a part.
      return battleFact(ask, owner(), dynamic_cast<TargetMC*>(this));
  }
}

// Effects have a variant, an action and fields, too; assign() knows only those of bodies.
void TimelineClip::set(const Step& step) {
  switch (step.ask.fact) {
    case Fact::variant:
      monster = int(changed(step, monster, value(step, 0)));
      break;
    case Fact::action:
      action = step.name;
      break;
    case Fact::own:
      setField(step.ask.name, changed(step, field(step.ask.name), value(step, 0)));
      break;
    default:
      assign(step, value(step, 0), owner(), dynamic_cast<TargetMC*>(this));
  }
}

void TimelineClip::perform(const Step& step) {
  auto number = [&](std::size_t i, double otherwise = 0) { return int(value(step, i, otherwise)); };
  switch (step.op) {
    case Op::stop:
      stop();
      break;
    case Op::go:
      Clip::go(step.frame);
      break;
    case Op::park:
      Clip::go(step.frame, false);
      break;
    case Op::goaction:
      go(action);
      break;
    case Op::pick:
      Clip::go(number(chance().below(int(step.values.size()))));
      break;
    case Op::rnd:
      // A random jump forward that may also stay: with 4 on frame 10 it lands on 10 to 13.
      Clip::go(frame() + chance().below(number(0)));
      break;
    case Op::frame:
      Clip::go(number(0), false);
      break;
    case Op::still:  // pictures are always cached
    case Op::vol:
    case Op::mouse:
      break;
    case Op::altSound:  // two kinds of bush share this clip; only variant 1 is made of mud
      if (monster == 1) stage::playSound("mud");
      break;
    case Op::cast:
      if (!step.names.empty()) SpellMC::cast(step.names[chance().below(int(step.names.size()))].text(), owner());
      break;
    case Op::part:
      // The part takes over the variant as it is now; later changes of it here don't reach the
      // part.
      if (const Timeline* part = Clips::find(step.name)) make<PartClip>(*part).monster = monster;
      break;
    case Op::set:
      set(step);
      break;
    case Op::call:
      call(step.name, number(0));
      break;
    default:
      if (!performCommon(step, [&](std::size_t i, double otherwise) { return value(step, i, otherwise); }))
        stage::log(name, " can't do step ", int(step.op), " of line ", step.line);
  }
}

Target* PartClip::owner() const {
  // The nearest timeline clip above answers. If that is a part as well, it asks further up in
  // turn.
  for (Clip* host = parent(); host; host = host->parent())
    if (auto* clip = dynamic_cast<TimelineClip*>(host)) return clip->owner();
  return nullptr;
}
