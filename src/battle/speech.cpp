#include "battle/speech.h"

#include <algorithm>
#include <array>
#include <vector>

#include "battle/battle.h"
#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "data/heroes.h"
#include "data/reader.h"
#include "data/texts.h"
#include "stage/chance.h"
#include "state/game.h"

namespace Text {
namespace {

constexpr int GROUPS = int(Lines::eats) + 1;

struct Line {
  int hero = 0;  // who must be in the fight to say it; 0: anybody
  std::string speaker;
  bool spoken = false;
};

std::string key(Lines group, int index) { return "line." + std::string(value(group)) + "." + std::to_string(index); }

std::array<std::vector<Line>, GROUPS>& lines() {
  static auto all = [] {
    std::array<std::vector<Line>, GROUPS> read;
    for (auto& row : data::Table("speakers.tsv")) {
      for (int group = 0; group < GROUPS; ++group) {
        if (value(Lines(group)) != row.key().text) continue;
        auto& there = read[group];
        std::size_t index = std::size_t(row["index"].whole());
        if (there.size() <= index) there.resize(index + 1);
        there[index].speaker = row["speaker"].text;
        there[index].hero = Heroes::numberOf(row["speaker"].text);
      }
    }
    return read;
  }();
  return all;
}

Line* find(Lines group, int index) {
  auto& there = lines()[int(group)];
  return index >= 0 && index < int(there.size()) ? &there[index] : nullptr;
}

bool fights(int hero) {
  return std::any_of(Battle::players.begin(), Battle::players.end(),
                     [&](const Player* one) { return one->playerNo == hero; });
}

}  // namespace

bool speech(Lines group, int index) {
  lastSaid = false;
  Line* line = find(group, index);
  if (!line || line->spoken || !Battle::menu || Game::mode != Game::BATTLE) return false;
  const std::string& words = text(key(group, index));
  if (words.empty() || words == "-" || (line->hero && !fights(line->hero))) return false;
  line->spoken = true;
  Battle::menu->say(words, line->speaker);
  return lastSaid = true;
}

void own(Lines group, int playerNo) {
  auto& there = lines()[int(group)];
  std::vector<int> left;
  for (int i = 0; i < int(there.size()); ++i)
    if (there[i].hero == playerNo && !there[i].spoken) left.push_back(i);
  if (!left.empty()) speech(group, left[stage::looks.below(int(left.size()))]);
}

bool spoken(Lines group, int index) {
  const Line* line = find(group, index);
  return line && line->spoken;
}
void setSpoken(Lines group, int index, bool spoken) {
  if (Line* line = find(group, index)) line->spoken = spoken;
}
int count(Lines group) { return int(lines()[int(group)].size()); }
void resetText() {
  for (auto& group : lines())
    for (Line& line : group) line.spoken = false;
}

}  // namespace Text
