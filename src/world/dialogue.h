// What is said on the road: scenes with their pictures, signs and figures. Who speaks, and how, stands in
// content/scenes.txt, the words in texts/scenes.tsv.
#pragma once
#include <string>
#include <string_view>
#include <vector>

// Portraits are counted through: 24 moods for each hero from 2 on; 0 is none, 98 whoever one is talking to.
constexpr int TALKING = 98;
constexpr int emotionOf(int hero, int mood) { return 1 + (hero - 1) * 24 + mood; }
constexpr int heroOf(int emotion) { return emotion <= 0 || emotion >= TALKING ? 0 : (emotion - 2) / 24 + 1; }

struct Page {
  std::string text;  // its key
  int emotion = 0;
  int picture = 0;  // the story picture behind it
};

namespace Dialogue {

const std::vector<Page>& scene(std::string_view key);
// One page, or one for each hero who may walk in front.
const std::vector<Page>& sign(std::string_view key);
bool has(std::string_view scene);

}  // namespace Dialogue
