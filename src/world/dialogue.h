// What is said on the map: scenes with their pictures, and what is read on signs and figures. content/scenes.txt tells
// who speaks in which mood; the words are in texts/scenes.tsv.
#pragma once
#include <string>
#include <string_view>
#include <vector>

// One number stands for a portrait: 2 to 25 are the 24 moods of the first hero, and so on for the others; 0 is none, 98
// the person whom the hero talks to.
constexpr int TALKING = 98;
constexpr int emotionOf(int hero, int mood) { return 1 + (hero - 1) * 24 + mood; }
constexpr int heroOf(int emotion) { return emotion <= 0 || emotion >= TALKING ? 0 : (emotion - 2) / 24 + 1; }

struct Page {
  std::string text;  // key of the text
  int emotion = 0;
  int picture = 0;      // the story picture behind it
  std::string value{};  // stands for {1} in the text
  bool above = false;   // the box lies in the upper half of the field
};

namespace Dialogue {

std::vector<Page> scene(std::string_view key);
// One page, or one for each hero, read when he leads the party.
const std::vector<Page>& sign(std::string_view key);
bool has(std::string_view scene);

}  // namespace Dialogue
