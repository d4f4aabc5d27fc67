// The scripted timelines of the battle: bodies of foes and heroes, the cat gods' riders, spell effects and their parts.
// They stand in content/clips, one line for each motion.
#pragma once
#include "data/script.h"

struct Timeline {
  enum Kind : std::uint8_t { foe, hero, rider, effect, part };
  // A stretch of frames that belongs together, such as one motion.
  struct Block {
    int first, last, line;
  };

  Name name;
  Kind kind = foe;
  int frames = 0;
  std::vector<Block> blocks;
  std::string_view file;
  int line = 0;

  // The frame of a label; 0 if this clip has none of that name.
  int frame(Name label) const;
  int frame(std::string_view label) const { return frame(Name(label)); }
  // What happens on a frame, or null.
  const Script* at(int frame) const {
    return frame > 0 && frame <= frames && scriptOf[frame] ? &scripts[scriptOf[frame] - 1] : nullptr;
  }

  std::vector<std::pair<Name, int>> labels;
  std::vector<Script> scripts;
  std::vector<std::uint16_t> scriptOf;  // by frame: 0 for none, else 1 + the script's place
};

namespace Clips {
// Null if there is none. The spell "Log" shows the clip Log1.
const Timeline* find(Name);
inline const Timeline* find(std::string_view name) { return find(Name(name)); }
const std::vector<Timeline>& all();
}  // namespace Clips
