#include "world/screen_reader.h"

#include <algorithm>
#include <cctype>

#include "anim/theme.h"
#include "data/foe_kinds.h"
#include "data/items.h"
#include "data/lists.h"
#include "data/texts.h"
#include "state/bgm.h"
#include "state/events.h"
#include "world/field_state.h"
#include "world/map_data.h"

using data::Piece;

namespace {

// Takes "when" and all that follows it out of the words, as a condition.
Condition conditionIn(std::vector<Piece>& words) {
  Condition condition;
  auto when = std::find_if(words.begin(), words.end(), [](const Piece& word) { return word == "when"; });
  if (when == words.end()) return condition;
  condition.given = true;
  for (auto word = when + 1; word != words.end(); ++word) {
    using Term = Condition::Term;
    if (*word == "lit") condition.terms.push_back({Term::lit});
    else if (*word == "solved") condition.terms.push_back({Term::solved});
    else if (word->text[0] == '!') condition.terms.push_back({Term::off, word->part(word->text.substr(1)).whole()});
    else if (auto [one, other] = word->cut('^'); !other.empty())
      condition.terms.push_back({Term::either, one.whole(), other.whole()});
    else condition.terms.push_back({Term::on, word->whole()});
  }
  words.erase(when, words.end());
  return condition;
}

Gate gateIn(std::vector<Piece>& words) {
  for (std::size_t i = 0; i + 1 < words.size(); ++i)
    if (words[i] == "needs" || words[i] == "until") {
      Gate gate{std::string(words[i + 1].text), words[i] == "until"};
      if (!Events::isKnown(gate.name)) Items::find(words[i + 1]);
      words.erase(words.begin() + long(i), words.begin() + long(i) + 2);
      return gate;
    }
  return {};
}

// "chest3" -> chest, 3; "spikes0-8" -> spikes, 0, 8
bool named(std::string_view word, std::string& kind, int& first, int& last) {
  auto digit = std::find_if(word.begin(), word.end(), [](char c) { return std::isdigit((unsigned char)c); });
  if (digit == word.begin() || digit == word.end()) return false;
  kind.assign(word.begin(), digit);
  std::string numbers(digit, word.end());
  first = last = std::atoi(numbers.c_str());
  if (auto dash = numbers.find('-'); dash != numbers.npos) last = std::atoi(numbers.c_str() + dash + 1);
  return true;
}

// What can stand on a map: how many names or numbers follow its cell, and what else may be said of it.
struct Kind {
  std::string_view name;
  std::size_t names = 0;
  std::string_view words = "";
};
constexpr Kind KINDS[] = {{"npc", 1, "left right up down"},
                          {"shop", 1},
                          {"sign", 1, "face"},
                          {"chest", 0, "secret falls"},
                          {"ped", 2, "take full empty"},
                          {"switch", 1},
                          {"key", 1},
                          {"door", 0, "steel into"},
                          {"spikes"},
                          {"torch"},
                          {"tree"},
                          {"rock"},
                          {"ladder", 0, "hole gap ledge step"},
                          {"bunny"},
                          {"push", 0, "ice"},
                          {"animal", 1},
                          {"cat", 3},
                          {"foe", 1, "returns unseen"}};

int backgroundNumber(const Piece& name) {
  auto& all = data::list("BACKGROUNDS");
  for (std::size_t i = 0; i < all.size(); ++i)
    if (all[i] == name.text) return int(i) + 1;
  name.wrong("there is no background " + std::string(name.text));
  return 1;
}

// "Kitten:25@782,212": a place of its own, between the middle of the stage and its edge, and above the menu.
void readStand(const Piece& word, battles::Entry& foe) {
  if (word.text.find('@') == word.text.npos) return;
  const Piece place = word.cut('@').second;
  const auto numbers = place.split(',');
  if (numbers.size() == 2) {
    foe.x = numbers[0].whole();
    foe.y = numbers[1].whole();
  }
  if (numbers.size() != 2 || foe.x < 320 || foe.x > 850 || foe.y < 200 || foe.y > 350)
    word.wrong("no foe can stand at \"" + std::string(place.text) + '"');
}

// The waves of a battle. On the mountain, levels are added to the party's, so they may be 0 or less.
std::vector<battles::Wave> wavesOf(const Piece& text, bool mountain) {
  std::vector<battles::Wave> waves;
  for (const Piece& part : text.split('|')) {
    std::vector<std::pair<std::string, int>> foes;
    std::vector<std::vector<int>> later;
    const auto words = part.words();
    for (const Piece& word : words) {
      const Piece foe = word.cut('@').first;
      const auto [kind, rest] = foe.cut(':');
      auto levels = rest.wholeLevels();
      if (levels.empty()) levels = {1};
      foes.emplace_back(kind.text, levels[0]);
      later.emplace_back(levels.begin() + 1, levels.end());
      if (levels[0] > 50 || (levels[0] < 1 && !mountain)) foe.wrong("no foe has level " + std::to_string(levels[0]));
      if (!Foes::find(kind.text)) foe.wrong("there is no foe " + std::string(kind.text));
    }
    if (foes.size() > 5) part.wrong("more than five foes in a wave");
    waves.push_back(battles::wave(foes));
    for (std::size_t i = 0; i < waves.back().foes.size(); ++i) {
      waves.back().foes[i].later = later[i];
      readStand(words[i], waves.back().foes[i]);
    }
  }
  return waves;
}

void readDeeds(const Piece& text, MapScreen::Deeds& deeds) {
  auto words = text.words();
  deeds.when = conditionIn(words);
  deeds.line = text;
  for (std::size_t i = 0; i + 1 < words.size(); i += 2) {
    if (words[i] == "event") {
      deeds.events.emplace_back(words[i + 1].text);
      if (!Events::isKnown(words[i + 1].text))
        words[i + 1].wrong("there is no event " + std::string(words[i + 1].text));
    } else if (words[i] == "switch") deeds.switches.push_back(words[i + 1].whole());
    else words[i].wrong("events and switches can be set, not " + std::string(words[i].text));
  }
}

// ---- what stands on the field: "chest1 5 3 falls when lit"

void readThing(MapScreen& screen, const Piece& line) {
  auto words = line.words();
  if (words[0] == "darkness") {
    screen.darkness = true;
    return;
  }
  if (words[0] == "roof" && words.size() >= 5) {
    screen.roofs.push_back(
        {{words[1].whole(), words[2].whole()}, {words[3].whole(), words[4].whole()}, words.back() == "works"});
    return;
  }
  MapScreen::Thing thing;
  thing.line = line;
  int first = 0, last = 0;
  auto* kind = std::end(KINDS);
  if (words.size() >= 3 && named(words[0].text, thing.kind, first, last))
    kind = std::find_if(std::begin(KINDS), std::end(KINDS), [&](auto& one) { return one.name == thing.kind; });
  if (kind == std::end(KINDS))
    return line.wrong("\"" + std::string(words[0].text) + "\" is nothing that stands on a map, told as \"chest0 5 3\"");
  thing.cell = {words[1].whole(), words[2].whole()};
  if (screen.at(thing.cell) == ' ') line.wrong("it stands outside");
  words.erase(words.begin(), words.begin() + 3);
  thing.when = conditionIn(words);
  thing.words = words;
  if (words.size() < kind->names) return line.wrong("something is missing behind the cell");
  if ((thing.kind == "door" || thing.kind == "spikes") && !thing.when.given) line.wrong("nothing ever opens it");
  if (thing.kind == "ladder" && words.empty()) line.wrong("it doesn't say what is in the way");
  const auto known = Piece{kind->words, {}, 0}.words();
  for (std::size_t i = kind->names; i < words.size(); ++i)
    if (std::none_of(known.begin(), known.end(), [&](auto& word) { return word == words[i].text; }))
      words[i].wrong("nobody says \"" + std::string(words[i].text) + "\" of a " + thing.kind);
  for (thing.number = first; thing.number <= last; ++thing.number) {  // several in a row: "spikes0-8 3 4"
    screen.things.push_back(thing);
    ++thing.cell.x;
  }
}

// ---- what is true of the screen: "scene 3: firewood needs hammer at 5 2, 6 2"

struct Fact {
  Piece line, key;           // "scene 3"
  Piece value;               // all behind the colon
  std::vector<Piece> words;  // of the value
  int number() const { return behind(key.text.substr(0, key.text.find(' ') + 1)).whole(); }
  Piece behind(std::string_view head) const {
    return key.part(key.text.substr(std::min(key.text.size(), head.size())));
  }
  void expect(bool known, const char* kind) const {
    if (!known) value.wrong("there is no " + std::string(kind) + " " + std::string(value.text));
  }
};

void readPlace(MapScreen& screen, const Fact& fact) {
  if (fact.words.size() != 2) return fact.value.wrong("a place is a column and a row");
  const Cell place = screen.place = {fact.words[0].whole(), fact.words[1].whole()};
  auto& world = FieldState::mapVisits;
  if (place.y < 0 || place.y >= int(world.size()) || place.x < 0 || place.x >= int(world[0].size()))
    fact.value.wrong("the world has " + std::to_string(world[0].size()) + " columns and " +
                     std::to_string(world.size()) + " rows");
}

void readArea(MapScreen& screen, const Fact& fact) {
  screen.area = fact.words[0].text;
  screen.border = fact.words.size() > 1 && fact.words[1] == "border";
  auto& areas = MapData::areas();
  fact.expect(std::any_of(areas.begin(), areas.end(), [&](auto& one) { return one.name == screen.area; }), "area");
}

void readTheme(MapScreen& screen, const Fact& fact) {
  screen.theme = fact.value.text;
  auto& themes = Theme::names();
  fact.expect(std::find(themes.begin(), themes.end(), screen.theme) != themes.end(), "theme");
}

void readMusicAfter(MapScreen& screen, const Fact& fact) {
  screen.musicAfter = {std::string(fact.behind("music after ").text), std::string(fact.value.text)};
  fact.expect(BGM::isKnown(fact.value.text), "tune");
  if (!Events::isKnown(screen.musicAfter.first)) fact.key.wrong("there is no event " + screen.musicAfter.first);
}

// "10 5, 10 7"
std::vector<Cell> cellsIn(const std::vector<Piece>& words, std::size_t from = 0) {
  std::vector<Cell> cells;
  for (; from + 1 < words.size(); from += 2) {
    auto row = words[from + 1];
    if (row.text.ends_with(',')) row.text.remove_suffix(1);
    cells.push_back({words[from].whole(), row.whole()});
  }
  return cells;
}

void readAsleep(MapScreen& screen, const Fact& fact) {
  if (fact.words.size() != 2) return fact.value.wrong("a foe sleeps at a column and a row");
  screen.asleep[fact.number()] = cellsIn(fact.words)[0];
}

void readScene(MapScreen& screen, const Fact& fact) {
  auto words = fact.words;
  MapScreen::Scene scene;
  scene.line = fact.line;
  scene.id = fact.number();
  scene.gate = gateIn(words);
  scene.dialogue = words[0].text;
  Condition when;
  if (words.size() > 1 && words[1] == "at") {
    when = conditionIn(words);
    scene.cells = cellsIn(words, 2);
  } else if (words.size() > 1) words[1].wrong("a scene knows no " + std::string(words[1].text));
  for (Cell cell : scene.cells) {  // a spot to step on, by the scene's place in the list
    MapScreen::Thing spot;
    spot.kind = "scene";
    spot.number = int(screen.scenes.size());
    spot.cell = cell;
    spot.when = when;
    spot.line = fact.line;
    screen.things.push_back(spot);
  }
  screen.scenes.push_back(scene);
}

void readBattle(MapScreen& screen, const Fact& fact) {
  const int foe = fact.number();
  if (fact.value == "endless") screen.endless = foe;
  else if (fact.words.size() == 2 && fact.words[0] == "as") screen.battles[foe] = screen.battles[fact.words[1].whole()];
  else screen.battles[foe] = wavesOf(fact.value, screen.area == "extra");
}

void readBattleMusic(MapScreen& screen, const Fact& fact) {
  for (auto& word : fact.words) {
    screen.battleMusic.emplace_back(word.text);
    if (!BGM::isKnown(word.text)) word.wrong("there is no tune " + screen.battleMusic.back());
  }
}

void readArena(MapScreen& screen, const Fact& fact) {
  screen.arena = fact.value.text;
  if (screen.arena != "mountain" && screen.arena != "summit" && screen.arena != "none")
    fact.value.wrong("no arena has such rules");
}

void readWay(MapScreen& screen, const Fact& fact) { screen.ways.push_back(fact.line); }

constexpr std::pair<std::string_view, void (*)(MapScreen&, const Fact&)> facts[] = {
    {"name",
     [](MapScreen& screen, const Fact& fact) {
       screen.name = fact.value.text;
       if (!hasText(screen.name)) reportMissing(screen.name, fact.value);
     }},
    {"place", readPlace},
    {"area", readArea},
    {"theme", readTheme},
    {"music",
     [](MapScreen& screen, const Fact& fact) {
       screen.music = fact.value.text;
       fact.expect(BGM::isKnown(screen.music), "tune");
     }},
    {"left", readWay},
    {"right", readWay},
    {"up", readWay},
    {"down", readWay},
    {"note", [](MapScreen&, const Fact&) {}},
    {"trail", [](MapScreen& screen, const Fact& fact) { screen.trail = cellsIn(fact.words); }},
    {"warps",
     [](MapScreen& screen, const Fact& fact) {
       for (auto& word : fact.words) screen.warps.push_back(word.whole());
     }},
    {"joins", [](MapScreen& screen, const Fact& fact) { screen.joins = fact.value.text; }},
    {"cave", [](MapScreen& screen, const Fact& fact) { screen.cave = fact.value == "in"; }},
    {"arena", readArena},
    {"cat gods", [](MapScreen& screen, const Fact& fact) { screen.catGods = fact.value == "awake"; }},
    {"medal", [](MapScreen& screen, const Fact& fact) { screen.medal = fact.value.text; }},
    {"background",
     [](MapScreen& screen, const Fact& fact) {
       for (auto& word : fact.words) screen.backgrounds.push_back(backgroundNumber(word));
     }},
    {"battle music", readBattleMusic},
    {"solved", [](MapScreen& screen, const Fact& fact) { readDeeds(fact.value, screen.solved); }},
    {"lit", [](MapScreen& screen, const Fact& fact) { readDeeds(fact.value, screen.lit); }},
    {"switched", [](MapScreen& screen, const Fact& fact) { readDeeds(fact.value, screen.switched); }}};

void readFact(MapScreen& screen, const Fact& fact) {
  const std::string_view what = fact.key.text;
  for (auto& [name, read] : facts)
    if (name == what) return read(screen, fact);
  if (what.starts_with("music after ")) return readMusicAfter(screen, fact);
  if (what.starts_with("scene ")) return readScene(screen, fact);
  if (what.starts_with("battle ")) return readBattle(screen, fact);
  if (what.starts_with("asleep ")) return readAsleep(screen, fact);
  if (what.size() != 1 || !std::isdigit((unsigned char)what[0]))
    return fact.key.wrong("a screen knows no \"" + std::string(what) + "\"");
  std::string& landmark = screen.landmarks[what[0]] = fact.value.text;
  std::replace(landmark.begin(), landmark.end(), ' ', '-');
}

}  // namespace

void readScreen(MapScreen& screen, std::string_view text, std::string_view file) {
  enum { header, layout, below } part = header;
  int line = 0, row = 0;
  for (std::string_view rest = text; !rest.empty();) {
    const Piece whole{rest.substr(0, rest.find('\n')), file, ++line};
    rest.remove_prefix(std::min(rest.size(), whole.text.size() + 1));
    if (whole.empty()) {
      if (part == layout && row) part = below;
      else if (part == header) part = layout;
    } else if (part != layout) {
      const auto [key, value] = whole.cutHead();
      if (key.empty()) readThing(screen, value);
      else readFact(screen, {whole, key, value, value.words()});
    } else if (!whole.text.starts_with("0123456789")) {  // the numbers of the columns
      if (row >= ROWS || whole.text.size() < COLUMNS) {
        whole.wrong("a layout has 10 rows of 14 cells");
        continue;
      }
      if (!row) screen.firstRow = whole;
      screen.rows[std::size_t(row++)] = whole.text.substr(0, COLUMNS);
    }
  }
  if (row != ROWS && !text.empty()) data::mistake(file, line, "a layout has 10 rows");
}
