#include "world/screen.h"

#include <algorithm>
#include <cctype>
#include <deque>

#include "data/items.h"
#include "data/lists.h"
#include "data/texts.h"
#include "shell/bgm.h"
#include "shell/events.h"
#include "stage/content.h"
#include "stage/picture.h"
#include "world/field_state.h"
#include "world/map_data.h"
#include "world/theme.h"

using data::Piece;

bool Condition::asks(Term::Kind kind) const {
  return std::any_of(terms.begin(), terms.end(), [&](const Term& term) { return term.kind == kind; });
}

bool Gate::opens() const {
  if (name.empty()) return true;
  if (Events::isKnown(name)) return Events::happened(name) != until;
  const Item* item = Items::find(name);
  return (item && item->quantity > 0) != until;
}

bool MapScreen::Thing::says(std::string_view word) const {
  return std::any_of(words.begin(), words.end(), [&](const Piece& one) { return one == word; });
}

int MapScreen::count(std::string_view kind) const {
  return int(std::count_if(things.begin(), things.end(), [&](const Thing& thing) { return thing.kind == kind; }));
}

char MapScreen::at(Cell cell) const {
  if (cell.x < 0 || cell.y < 0 || cell.x >= COLUMNS || cell.y >= ROWS) return ' ';
  return rows[std::size_t(cell.y)][std::size_t(cell.x)];
}

namespace {

// Cuts a line into its words, and takes what follows "when" out of them.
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
                          {"ladder"},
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

// On the mountain of the arenas, levels are added to the party's.
std::vector<battles::Wave> wavesOf(const Piece& text, bool mountain) {
  std::vector<battles::Wave> waves;
  for (const Piece& part : text.split('|')) {
    std::vector<std::pair<std::string, int>> foes;
    std::vector<std::vector<int>> later;
    for (const Piece& foe : part.words()) {
      const auto [kind, rest] = foe.cut(':');
      auto levels = rest.wholeLevels();
      if (levels.empty()) levels = {1};
      foes.emplace_back(kind.text, levels[0]);
      later.emplace_back(levels.begin() + 1, levels.end());
      if (levels[0] > 50 || (levels[0] < 1 && !mountain))
        foe.wrong("no foe has level " + std::to_string(levels[0]));
      if (!Foes::find(kind.text)) foe.wrong("there is no foe " + std::string(kind.text));
    }
    if (foes.size() > 5) part.wrong("more than five foes in a wave");
    waves.push_back(battles::wave(foes));
    for (std::size_t i = 0; i < waves.back().foes.size(); ++i) waves.back().foes[i].later = later[i];
  }
  return waves;
}

void readDeeds(const Piece& text, MapScreen::Deeds& deeds) {
  auto words = text.words();
  deeds.when = conditionIn(words);
  for (std::size_t i = 0; i + 1 < words.size(); i += 2) {
    if (words[i] == "event") {
      deeds.events.emplace_back(words[i + 1].text);
      if (!Events::isKnown(words[i + 1].text)) words[i + 1].wrong("there is no event " + std::string(words[i + 1].text));
    } else if (words[i] == "switch") deeds.switches.push_back(words[i + 1].whole());
    else words[i].wrong("events and switches can be set, not " + std::string(words[i].text));
  }
}

}  // namespace

MapScreen::MapScreen(int number, std::string_view text, std::string_view file) : frame(number) {
  for (auto& row : rows) row.assign(COLUMNS, '.');
  enum { header, layout, below } part = header;
  int line = 0, row = 0;
  for (std::string_view rest = text; !rest.empty();) {
    std::string_view here = rest.substr(0, rest.find('\n'));
    rest.remove_prefix(std::min(rest.size(), here.size() + 1));
    ++line;
    Piece whole{here, file, line};
    if (here.empty()) {
      if (part == layout && row) part = below;
      else if (part == header) part = layout;
      continue;
    }
    if (part == layout) {
      if (here.starts_with("0123456789")) continue;
      if (row >= ROWS || here.size() < COLUMNS) {
        whole.wrong("a layout has 10 rows of 14 cells");
        continue;
      }
      if (!row) firstRow = whole;
      rows[std::size_t(row++)] = here.substr(0, COLUMNS);
      continue;
    }
    auto [key, value] = whole.cutHead();
    if (key.empty()) {  // a thing
      auto words = value.words();
      Thing thing;
      thing.line = whole;
      if (words[0] == "darkness") {
        darkness = true;
        continue;
      }
      if (words[0] == "roof" && words.size() >= 5) {
        roofs.push_back(
            {{words[1].whole(), words[2].whole()}, {words[3].whole(), words[4].whole()}, words.back() == "works"});
        continue;
      }
      int first = 0, last = 0;
      auto* kind = std::end(KINDS);
      if (words.size() >= 3 && named(words[0].text, thing.kind, first, last))
        kind = std::find_if(std::begin(KINDS), std::end(KINDS), [&](auto& one) { return one.name == thing.kind; });
      if (kind == std::end(KINDS)) {
        whole.wrong("\"" + std::string(words[0].text) + "\" is nothing that stands on a map, told as \"chest0 5 3\"");
        continue;
      }
      thing.cell = {words[1].whole(), words[2].whole()};
      if (at(thing.cell) == ' ') whole.wrong("it stands outside");
      words.erase(words.begin(), words.begin() + 3);
      thing.when = conditionIn(words);
      thing.words = words;
      if (words.size() < kind->names) {
        whole.wrong("something is missing behind the cell");
        continue;
      }
      for (std::size_t i = kind->names; i < words.size(); ++i) {
        auto known = Piece{kind->words, {}, 0}.words();
        if (std::none_of(known.begin(), known.end(), [&](auto& word) { return word == words[i].text; }))
          words[i].wrong("nobody says \"" + std::string(words[i].text) + "\" of a " + thing.kind);
      }
      for (thing.number = first; thing.number <= last; ++thing.number, ++thing.cell.x) things.push_back(thing);
      continue;
    }
    auto words = value.words();
    std::string_view what = key.text, said = value.text;
    std::string_view first = what.substr(0, what.find(' '));
    auto after = [&](std::string_view head) { return key.part(what.substr(std::min(what.size(), head.size()))); };
    auto known = [&, &value = value](bool yes, const char* kind) {
      if (!yes) value.wrong("there is no " + std::string(kind) + " " + std::string(said));
    };
    if (what == "name") {
      name = said;
      if (!hasText(said)) missing(said, value);
    }
    else if (what == "place" && words.size() == 2) {
      place = {words[0].whole(), words[1].whole()};
      auto& world = FieldState::mapVisits;
      if (place.y < 0 || place.y >= int(world.size()) || place.x < 0 || place.x >= int(world[0].size()))
        value.wrong("the world has " + std::to_string(world[0].size()) + " columns and " +
                    std::to_string(world.size()) + " rows");
    }
    else if (what == "area") {
      area = words[0].text, border = words.size() > 1 && words[1] == "border";
      auto& areas = MapData::areas();
      known(std::any_of(areas.begin(), areas.end(), [&](auto& one) { return one.name == area; }), "area");
    } else if (what == "theme") {
      theme = said;
      auto& themes = Theme::names();
      known(std::find(themes.begin(), themes.end(), theme) != themes.end(), "theme");
    } else if (what == "music") music = said, known(BGM::isKnown(said), "tune");
    else if (what.starts_with("music after ")) {
      musicAfter = {std::string(after("music after ").text), std::string(said)};
      known(BGM::isKnown(said), "tune");
      if (!Events::isKnown(musicAfter.first)) key.wrong("there is no event " + musicAfter.first);
    }
    else if (what == LEFT || what == RIGHT || what == UP || what == DOWN) ways.push_back(whole);
    else if (what == "note") continue;
    else if (what == "warps")
      for (auto& word : words) warps.push_back(word.whole());
    else if (what == "joins") joins = said;
    else if (what == "cave") cave = said == "in";
    else if (what == "arena") {
      arena = said;
      if (arena != "mountain" && arena != "summit" && arena != "none") value.wrong("no arena has such rules");
    } else if (what == "cat gods") catGods = said == "awake";
    else if (what == "medal") medal = said;
    else if (what.size() == 1 && std::isdigit((unsigned char)what[0])) {
      std::string picture(said);
      std::replace(picture.begin(), picture.end(), ' ', '-');
      landmarks[what[0]] = picture;
    } else if (first == "scene") {
      Scene scene;
      scene.line = whole;
      scene.id = after("scene ").whole();
      scene.gate = gateIn(words);
      scene.dialogue = words[0].text;
      for (std::size_t i = 1; i < words.size(); ++i) {
        if (words[i] == "at")
          for (++i; i + 1 < words.size(); i += 2) {
            auto row = words[i + 1];
            if (row.text.ends_with(',')) row.text.remove_suffix(1);
            scene.cells.push_back({words[i].whole(), row.whole()});
          }
        else words[i].wrong("a scene knows no " + std::string(words[i].text));
      }
      for (Cell cell : scene.cells) {  // a spot to step on, by the scene's place in the list
        Thing spot;
        spot.kind = "scene", spot.number = int(scenes.size()), spot.cell = cell, spot.line = whole;
        things.push_back(spot);
      }
      scenes.push_back(scene);
    } else if (first == "battle" && what != "battle music") {
      const int foe = after("battle ").whole();
      if (said == "endless") endless = foe;
      else if (words.size() == 2 && words[0] == "as") battles[foe] = battles[words[1].whole()];
      else battles[foe] = wavesOf(value, area == "extra");
    } else if (what == "background")
      for (auto& word : words) backgrounds.push_back(backgroundNumber(word));
    else if (what == "battle music")
      for (auto& word : words) {
        battleMusic.emplace_back(word.text);
        if (!BGM::isKnown(word.text)) word.wrong("there is no tune " + battleMusic.back());
      }
    else if (what == "solved") readDeeds(value, solved);
    else if (what == "lit") readDeeds(value, lit);
    else if (what == "switched") readDeeds(value, switched);
    else key.wrong("a screen knows no \"" + std::string(what) + "\"");
  }
  if (row != ROWS && !text.empty()) data::mistake(file, line, "a layout has 10 rows");
}

namespace Screens {
namespace {

struct World {
  std::map<int, MapScreen> screens;
  std::map<Cell, int> places;
  void add(MapScreen&& screen) {
    places[screen.place] = screen.frame;
    screens.insert_or_assign(screen.frame, std::move(screen));
  }
};

const World& game() {
  static const World* world = [] {
    auto* made = new World;
    for (auto& name : stage::contentIn("maps")) {
      if (!name.ends_with(".txt")) continue;
      static std::deque<std::string> names;  // pieces point into them
      made->add(MapScreen(std::atoi(name.c_str()), stage::content("maps/" + name), names.emplace_back("maps/" + name)));
    }
    return made;
  }();
  return *world;
}

World tests;

const World& world() { return tests.screens.empty() ? game() : tests; }

}  // namespace

const std::map<int, MapScreen>& all() { return world().screens; }

const MapScreen* find(int frame) {
  auto found = world().screens.find(frame);
  return found == world().screens.end() ? nullptr : &found->second;
}

int at(Cell place) {
  auto found = world().places.find(place);
  return found == world().places.end() ? 0 : found->second;
}

void put(int frame, const std::string& text) {
  static std::deque<std::string> texts;
  stage::finishDrawing();  // painters may still look at what goes
  tests.add(MapScreen(frame, texts.emplace_back(text), "a test"));
}
void clear() {
  stage::finishDrawing();
  tests = World();
}

}  // namespace Screens
