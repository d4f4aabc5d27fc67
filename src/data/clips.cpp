/*
 * Reads the timelines from text. A line without indent starts a clip, and each indented line below
 * adds one motion: its labels, its stretch of frames and the scripts that run on them. Labels
 * inside scripts become frame numbers only after all files are read. all() does this once and
 * keeps the result, and find() looks clips up through a table of pointers into that list, indexed
 * by the name's id.
 */
#include "data/clips.h"

#include <algorithm>

using data::Piece;

// Frames count from 1, so 0 can stand for a missing label. readLabels() and findLabels() both test
// for it.
int Timeline::frame(Name label) const {
  for (auto& [name, frame] : labels)
    if (name == label) return frame;
  return 0;
}

// "212", "218-229"
static std::pair<int, int> frames(const Piece& piece) {
  auto [first, last] = piece.cut('-');
  int from = first.whole();
  // A single number is a stretch of one frame: "212" gives 212 to 212.
  return {from, last.empty() ? from : last.whole()};
}

// delay intro@32
static void readLabels(Timeline& clip, const Timeline::Block& block, const std::vector<Piece>& labels) {
  for (auto& word : labels) {
    if (word == "-") continue;
    auto [name, at] = word.cut('@');
    // A label without a number marks the start of its motion: in "delay intro@32 2-48", delay is
    // frame 2 and intro is 32.
    int frame = at.whole(block.first);
    if (frame < block.first || frame > block.last) word.wrong("the label lies outside its frames");
    if (clip.frame(name.text))
      word.wrong("the label " + std::string(name.text) + " stands twice in " + std::string(clip.name.text()));
    clip.labels.emplace_back(Name(name.text), frame);
  }
}

// 45 say:h4 say:h0
static void readEvent(Timeline& clip, const Timeline::Block& block, const Piece& event) {
  auto words = event.words();
  if (words.size() < 2) return event.wrong("nothing happens on frame " + std::string(event.text));
  auto at = words.front();
  words.erase(words.begin());
  // Stored before the frames are marked, so that the size of the list is already this script's
  // place plus 1, the form that scriptOf uses.
  clip.scripts.push_back(data::ScriptReader().script(words));
  // One script can serve several stretches: "2,10-12 k" would run the same one on frames 2, 10, 11
  // and 12.
  for (auto& stretch : at.split(',')) {
    auto [first, last] = frames(stretch);
    // Also guards the array below, which reaches only as far as the clip's last frame.
    if (first < block.first || last > block.last || last < first) {
      stretch.wrong("frame " + std::string(stretch.text) + " lies outside its motion");
      continue;
    }
    for (int frame = first; frame <= last; ++frame) {
      if (clip.scriptOf[frame]) stretch.wrong("frame " + std::to_string(frame) + " stands here twice");
      clip.scriptOf[frame] = std::uint16_t(clip.scripts.size());
    }
  }
}

// delay intro@32 2-48: 2 rnd:30; 45 say:h4 say:h0; 48 k
static void readBlock(Timeline& clip, const data::Line& line) {
  auto [labels, events] = line.cutHead();
  if (labels.empty()) return line.wrong("a motion is told as LABEL FIRST-LAST: FRAMES WORDS; ...");
  auto head = labels.words();
  // The word before the colon that stands last is the stretch of frames; the ones in front of it
  // are labels.
  const auto [from, to] = frames(head.back());
  const Timeline::Block block{from, to, line.line};
  if (block.first < 1 || block.last < block.first)
    head.back().wrong("no stretch of frames: " + std::string(head.back().text));
  // Both ends belong to a motion, so 2-48 and 48-60 clash over frame 48.
  for (auto& other : clip.blocks)
    if (block.first <= other.last && other.first <= block.last)
      return line.wrong("its frames overlap with another motion's");
  clip.blocks.push_back(block);
  // Motions may stand in any order, so the clip only ever grows. scriptOf gets one place more than
  // there are frames, because the frame itself is the index. This has to happen before the events
  // are read.
  if (block.last > clip.frames) {
    clip.frames = block.last;
    clip.scriptOf.resize(block.last + 1);
  }
  head.pop_back();
  readLabels(clip, block, head);
  for (auto& event : events.split(';')) readEvent(clip, block, event);
}

// Turns the labels in scripts into frames, once the whole clip has been read.
static void findLabels(Timeline& clip) {
  auto find = [&](Name label, int line) {
    int frame = clip.frame(label);
    if (!frame)
      data::mistake(clip.file, line, std::string(clip.name.text()) + " has no label " + std::string(label.text()));
    return frame;
  };
  for (auto& script : clip.scripts)
    for (auto& step : script) {
      if (step.op == Op::go || step.op == Op::park) step.frame = std::int16_t(find(step.name, step.line));
      // A pick has several labels. Each becomes an amount with one fixed term, added in the order
      // of the names, so the place of a value matches the place of its label.
      if (step.op != Op::pick) continue;
      for (auto& label : step.names) {
        Amount frame;
        frame.terms[0].number = find(label, step.line);
        frame.count = 1;
        step.values.push_back(frame);
      }
    }
}

static std::vector<Timeline> read() {
  std::vector<Timeline> result;
  result.reserve(400);
  constexpr std::pair<std::string_view, Timeline::Kind> FILES[] = {{"foes", Timeline::foe},
                                                                   {"heroes", Timeline::hero},
                                                                   {"riders", Timeline::rider},
                                                                   {"effects", Timeline::effect},
                                                                   {"parts", Timeline::part}};
  for (auto& [name, kind] : FILES) {
    for (auto& line : data::lines("clips/" + std::string(name) + ".txt")) {
      if (!line.indent) {
        Timeline clip;
        clip.name = Name(line.text);
        clip.kind = kind;
        clip.file = line.file;
        clip.line = line.line;
        // Looks through the clips of all files, not just this one, because find() goes by name
        // alone and has no kind to tell two apart.
        if (std::any_of(result.begin(), result.end(), [&](auto& other) { return other.name == clip.name; }))
          line.wrong("the clip " + std::string(line.text) + " stands here twice");
        result.push_back(std::move(clip));
      } else if (!result.empty()) {
        readBlock(result.back(), line);
      }
    }
  }
  // Has to wait until here, since a script may name a label of a motion that stands further down
  // in its clip.
  for (auto& clip : result) findLabels(clip);
  return result;
}

namespace Clips {

const std::vector<Timeline>& all() {
  // Built on the first call and constant afterwards, so pointers to the clips stay valid while the
  // program runs.
  static const auto clips = read();
  return clips;
}

const Timeline* find(Name name) {
  static const auto byName = [] {
    std::vector<const Timeline*> result;
    for (auto& clip : all()) {
      // The table is as long as the highest id needs; ids that belong to no clip stay null.
      if (clip.name.id() >= int(result.size())) result.resize(clip.name.id() + 1);
      result[clip.name.id()] = &clip;
    }
    // What is cast as "Log" is drawn by Log1.
    Name log("Log"), shown("Log1");
    result.resize(std::max({int(result.size()), log.id() + 1, shown.id() + 1}));
    if (!result[log.id()]) result[log.id()] = result[shown.id()];
    return result;
  }();
  // An id beyond the table was given to a name that no clip has.
  return name.id() < int(byName.size()) ? byName[name.id()] : nullptr;
}

}  // namespace Clips
