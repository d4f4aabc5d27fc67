#include "pilot/pilot.h"

#include <cmath>
#include <iostream>
#include <map>
#include <sstream>
#include <utility>

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "data/foe_kinds.h"
#include "data/texts.h"
#include "pilot/auto_player.h"
#include "pilot/debug.h"
#include "pilot/state.h"
#include "save/save_data.h"
#include "shell/main.h"
#include "shell/main_menu.h"
#include "stage/canvas.h"
#include "stage/chance.h"
#include "stage/mailbox.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/game.h"
#include "state/options.h"
#include "world/map_data.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"

namespace pilot {
namespace {

using stage::Clip;
using stage::Input;
using stage::Point;

struct Line {
  explicit Line(const std::string& text) {
    std::istringstream in(text);
    for (std::string word; in >> word;) words.push_back(word);
    if (!words.empty()) rest = text.substr(text.find(words[0]) + words[0].size());
    if (!rest.empty()) rest.erase(0, 1);
  }
  std::string word(std::size_t i) const { return i < words.size() ? words[i] : std::string(); }
  int number(std::size_t i, int otherwise) const { return i < words.size() ? std::atoi(words[i].c_str()) : otherwise; }
  std::vector<std::string> words;  // the first one is the command
  std::string rest;                // the line without the command
};

// ---- pointer and keys

// Lists all things on the screen that can be pressed, for error messages.
void names(const Clip& clip, const std::string& path, std::string& out) {
  for (auto& child : clip.children()) {
    if (!child->visible || !child->touchable) continue;
    std::string there = path;
    if (!path.empty() && !child->name.empty()) there += '.';
    there += child->name;
    if (!child->name.empty() && child->listens()) out += " " + there;
    names(*child, there, out);
  }
}

Point middle(const Clip& clip) {
  const stage::Box box = clip.hitBox;
  if (!box.empty()) return clip.toCanvas({box.x + box.width / 2, box.y + box.height / 2});
  for (auto& child : clip.children())
    if (child->visible && !child->hitBox.empty()) return middle(*child);
  return clip.toCanvas({0, 0});
}

bool find(Pilot& pilot, const std::string& thing, Point& there) {
  const auto comma = thing.find(',');
  if (comma != std::string::npos && thing.find_first_not_of("0123456789.,-") == std::string::npos) {
    there = {std::atof(thing.c_str()), std::atof(thing.c_str() + comma + 1)};
    return true;
  }
  const Clip* clip = stage::root().find(thing);
  for (const Clip* one = clip; one; one = one->parent())
    if (!one->visible) return pilot.fail(thing + " is hidden");
  if (!clip) {
    std::string all;
    names(stage::root(), "", all);
    return pilot.fail("nothing is called " + thing + "; one can press" + (all.empty() ? " nothing" : all));
  }
  there = middle(*clip);
  return true;
}

// Moves the pointer to a thing and holds the button down.
bool pressOn(Pilot& pilot, const std::string& thing, Point& at) {
  if (!find(pilot, thing, at)) return false;
  stage::input({Input::move, at});
  stage::input({Input::press, at});
  return true;
}

bool press(Pilot& pilot, const std::string& thing, int ticks) {
  Point at;
  if (!pressOn(pilot, thing, at)) return false;
  tick(ticks);
  stage::input({Input::release, at});
  tick();
  return true;
}

bool pressTwice(Pilot& pilot, const std::string& thing) {
  Point at;
  if (!find(pilot, thing, at)) return false;
  stage::input({Input::move, at});
  for (bool again : {false, true}) {
    stage::input({Input::press, at, {}, again});
    tick(2);
    stage::input({Input::release, at});
    tick(2);
  }
  return true;
}

bool pressRight(Pilot& pilot, const std::string& thing) {
  Point at;
  if (!thing.empty() && !find(pilot, thing, at)) return false;
  stage::input({Input::rightPress, at});
  stage::input({Input::rightRelease, at});
  tick();
  return true;
}

bool move(Pilot& pilot, const std::string& thing) {
  Point at;
  if (!find(pilot, thing, at)) return false;
  stage::input({Input::move, at});
  tick();
  return true;
}

bool drag(Pilot& pilot, const std::string& thing, const std::string& where) {
  Point at, to;
  if (!find(pilot, where, to) || !pressOn(pilot, thing, at)) return false;
  tick();
  stage::input({Input::move, to});
  tick();
  stage::input({Input::release, to});
  tick();
  return true;
}

void hitKey(const std::string& key, int ticks) {
  stage::input({Input::keyDown, stage::pointer(), key});
  tick(ticks);
  stage::input({Input::keyUp, stage::pointer(), key});
  tick();
}

// ---- looking

bool holds(Pilot& pilot, const std::string& condition, bool& yes) {
  auto sign = condition.find_first_of("=<>");
  if (sign == std::string::npos) return pilot.fail("compare with =, < or >");
  std::string name = condition.substr(0, sign), wanted = condition.substr(sign + 1);
  auto is = state(name);
  if (!is) return pilot.fail("no state is called " + name + "; there are " + states());
  const double value = std::atof(is->c_str()), limit = std::atof(wanted.c_str());
  if (condition[sign] == '=') yes = *is == wanted;
  else yes = condition[sign] == '<' ? value < limit : value > limit;
  if (!yes) pilot.error = name + " is " + *is + ", not " + condition.substr(sign);
  return true;
}

bool wait(Pilot& pilot, const std::string& condition, int most) {
  for (int waited = 0;; ++waited) {
    bool yes = false;
    if (!holds(pilot, condition, yes)) return false;
    if (yes) return true;
    if (waited == most) return pilot.fail("after " + std::to_string(most) + " ticks " + pilot.error);
    tick();
  }
}

bool print(Pilot& pilot, const std::string& name) {
  auto is = state(name);
  if (!is) return pilot.fail("no state is called " + name + "; there are " + states());
  std::cout << name << "=" << *is << std::endl;
  return true;
}

bool shoot(Pilot& pilot, const std::string& file) {
  stage::Screen screen(stage::canvasWidth, stage::canvasHeight);
  stage::Canvas canvas;
  stage::draw(canvas);
  screen.render(canvas);
  return screen.save(file) || pilot.fail("can't write " + file);
}

// ---- ways into the game

// "SlimeGreen:4"
std::pair<std::string, int> levelled(const std::string& word) {
  auto colon = word.find(':');
  return {word.substr(0, colon), colon == std::string::npos ? 1 : std::atoi(word.c_str() + colon + 1)};
}

bool setParty(Pilot& pilot, const std::vector<std::string>& heroes) {
  Game::party.clear();
  for (const std::string& word : heroes) {
    auto [name, level] = levelled(word);
    Player* found = nullptr;
    for (Player* hero : Players::PLAYERS)
      if (hero && hero->graphicType == name) found = hero;
    if (!found) return pilot.fail("no hero " + name + "; there are Zari, Duzeror, Zeviz and Vuza");
    if (level > found->level) found->gainLevels(int(level - found->level));
    Game::party.push_back(found);
  }
  return true;
}

bool startBattle(Pilot& pilot, const std::string& rest) {
  static std::vector<battles::Wave> waves;
  waves.clear();
  std::istringstream in(rest);
  for (std::string part; std::getline(in, part, '|');) {
    std::vector<std::pair<std::string, int>> foes;
    for (const std::string& word : Line(part).words) {
      foes.push_back(levelled(word));
      if (!Foes::find(foes.back().first)) return pilot.fail("no foe " + foes.back().first);
    }
    waves.push_back(battles::wave(foes));
  }
  if (Battle::stage) Battle::teardown();
  if (auto* title = stage::root().find("mainMenu")) title->remove();
  if (Maps* field = Game::maps.get(); field && field->screen) {  // fights on this screen, and returns there
    Game::tempSave = {field->mapX, field->mapY, field->player->cell.x, field->player->cell.y};
    Game::background = MapData::backgroundOf(*field->screen, 0);
    field->menu.teardown();
  }
  Game::foes = &waves;
  Game::startBattle();
  tick();
  return true;
}

// The first cell of a path, or of open ground in the lower half.
Cell openCell(const MapScreen& screen) {
  for (int i = 0; i < COLUMNS * ROWS; ++i) {
    const char shown = screen.at(Cell::at(i));
    if (shown == '=' || (shown == '.' && i > COLUMNS * ROWS / 2)) return Cell::at(i);
  }
  return {-1, -1};
}

bool enterMap(Pilot& pilot, int number, Cell cell) {
  const MapScreen* screen = Screens::find(number);
  if (!screen) return pilot.fail("no screen " + std::to_string(number));
  if (!cell.inside()) cell = openCell(*screen);
  if (Battle::stage) {
    Game::win = false;
    Game::gameOver = true;  // otherwise the end of the battle leads back to its screen
    Game::endBattle();
  }
  if (Game::maps) Game::maps->menu.teardown();
  for (auto* shown : {"languageSelect", "mainMenu"})
    if (Clip* before = stage::root().find(shown)) before->remove();
  Game::tempSave = {screen->place.x, screen->place.y, cell.x, cell.y};
  MapMenu::enter();
  tick(14);
  return true;
}

// To the title, from wherever the game is.
void openTitle() {
  if (stage::root().find("mainMenu")) return;
  if (auto* languages = stage::root().find("languageSelect")) languages->remove();
  Main::backToTitle();
}

// Agrees to what is asked before the game, and waits until it can be seen.
bool agree(Pilot& pilot) {
  for (int waited = 0; waited < 30 * 20; ++waited) {
    if (state("Overlay.panel") == "blank_panel") {
      tick(2);
      return true;
    }
    if (stage::root().find("overlay.window_button2") && !press(pilot, "overlay.window_button2", 1)) return false;
    tick();
  }
  return pilot.fail("the services don't let the game begin");
}

bool begin(Pilot& pilot, int file) {
  openTitle();
  MainMenu::loadFile = file;
  MainMenu::fadeTo(MainMenu::START);
  tick(20);
  return Game::mode == Game::MAP || pilot.fail("the game doesn't begin");
}

bool save(Pilot& pilot, int slot) {
  const auto answered = std::exchange(SaveData::mayReplace, true);  // the script has decided, for this once
  int saved = -1;
  SaveData::saveGame(SaveData::nameOf(slot), [&](bool done) { saved = done; });
  SaveData::mayReplace = answered;
  for (int i = 0; i < 100 && saved < 0; ++i) tick();
  return saved == 1 || pilot.fail("not saved");
}

// A point at which a click means this cell: its middle, or the nearest one if something covers that.
Point seenOf(const Maps& field, Cell cell) {
  const Point middle{cell.x * 50 + 25.0, cell.y * 40 + 20.0};
  if (field.pressedCell(middle) == cell) return middle;
  Point best = middle;
  double least = 1e9;
  for (double x = 2.5; x < 700; x += 5)
    for (double y = 2.5; y < 400; y += 5)
      if (const double far = std::hypot(x - middle.x, y - middle.y); far < least && field.pressedCell({x, y}) == cell) {
        best = {x, y};
        least = far;
      }
  return best;
}

// Clicks on a cell and ticks until the hero stands still or something is said.
bool walk(Pilot& pilot, Cell to) {
  Maps* field = Game::maps.get();
  if (!field) return pilot.fail("no field is shown");
  const Point at = field->toCanvas(seenOf(*field, to));
  press(pilot, std::to_string(at.x) + "," + std::to_string(at.y), 1);
  auto busy = [] {
    return Game::maps && !Game::maps->menu.isTalking() &&
           (Game::maps->busy || (Game::maps->player && Game::maps->player->busy));
  };
  while (busy()) tick();
  return true;
}

void read() {
  for (int looks = 0; Battle::menu && looks < 500; ++looks) {  // a won battle has no more turns
    if (Battle::menu->speaking()) Battle::menu->nextText();
    else if (Battle::menu->turnStarted) break;
    tick(8);
  }
  for (int pages = 0; Game::maps && Game::maps->menu.isTalking() && pages < 200; ++pages) {
    Game::maps->menu.moreText();
    tick(4);
  }
}

// Fills the limit gauges and the summon points.
void fillGauges() {
  Battle::SP = Battle::maxSP;
  for (Player* hero : Battle::players) hero->limit = 100;
  if (Battle::menu) Battle::menu->updatePlayerBars();
}

bool debug(Pilot& pilot, const std::string& what) {
  static const std::map<std::string, void (*)()> operations{
      {"items", Debug::getItems},
      {"equips", Debug::getEquips},
      {"bestEquips", Debug::maxEquips},
      {"skills", Debug::maxSkills},
      {"level", Debug::getLevel},
      {"AP", Debug::getAP},
      {"money", Debug::getMoney},
      {"party", Debug::getParty},
      {"warps", Debug::getWarps},
      {"quest", Debug::incQuest},
      {"walls", Debug::toggleWalkThrough},
      {"bestiary", Debug::toggleBestiary},
      {"weakFoes", Debug::toggleWeakFoes},
      {"speed", Debug::toggleSpeed},
      {"fullScreen", Debug::fullScreen},
      {"keyboard", [] { Options::keyboard = !Options::keyboard; }},
      {"gauges", fillGauges},
      {"numbers", [] { Debug::showNumbers = !Debug::showNumbers; }}};
  auto found = operations.find(what);
  if (found == operations.end()) {
    std::string known;
    for (auto& [word, run] : operations) known += " " + word;
    return pilot.fail("debug knows" + known);
  }
  found->second();
  return true;
}

// ---- the commands of pilot.h

using Command = bool (*)(Pilot&, const Line&);
const std::map<std::string, Command> commands{
    {"seed",
     [](Pilot&, const Line& line) {
       stage::rules.seed(std::uint64_t(line.number(1, 1)));
       stage::looks.seed(std::uint64_t(line.number(1, 1)) + 1);
       return true;
     }},
    {"wait",
     [](Pilot&, const Line& line) {
       tick(line.number(1, 1));
       return true;
     }},
    {"press", [](Pilot& pilot, const Line& line) { return press(pilot, line.word(1), 1); }},
    {"hold", [](Pilot& pilot, const Line& line) { return press(pilot, line.word(1), line.number(2, 15)); }},
    {"double", [](Pilot& pilot, const Line& line) { return pressTwice(pilot, line.word(1)); }},
    {"right", [](Pilot& pilot, const Line& line) { return pressRight(pilot, line.word(1)); }},
    {"move", [](Pilot& pilot, const Line& line) { return move(pilot, line.word(1)); }},
    {"drag", [](Pilot& pilot, const Line& line) { return drag(pilot, line.word(1), line.word(2)); }},
    {"key",
     [](Pilot&, const Line& line) {
       hitKey(line.word(1), line.number(2, 1));
       return true;
     }},
    {"type",
     [](Pilot&, const Line& line) {
       if (!stage::writingAt().empty()) {
         stage::input({Input::letters, {}, line.rest});
         tick();
         return true;
       }
       for (char letter : line.rest) hitKey(letter == ' ' ? "space" : std::string(1, letter), 1);
       return true;
     }},
    {"until", [](Pilot& pilot, const Line& line) { return wait(pilot, line.word(1), line.number(2, 30 * 600)); }},
    {"expect",
     [](Pilot& pilot, const Line& line) {
       bool yes = false;
       return holds(pilot, line.word(1), yes) && yes;
     }},
    {"print", [](Pilot& pilot, const Line& line) { return print(pilot, line.word(1)); }},
    {"shot", [](Pilot& pilot, const Line& line) { return shoot(pilot, line.word(1)); }},
    {"party",
     [](Pilot& pilot, const Line& line) {
       return setParty(pilot, {line.words.begin() + 1, line.words.end()});
     }},
    {"auto",
     [](Pilot&, const Line& line) {
       autoOn = line.word(1) != "off";
       return true;
     }},
    {"read",
     [](Pilot&, const Line&) {
       read();
       return true;
     }},
    {"open",
     [](Pilot&, const Line&) {
       stage::clear();
       Main::play();
       tick(1);
       return true;
     }},
    {"start",
     [](Pilot& pilot, const Line&) {
       stage::clear();
       Main::play();
       return agree(pilot);
     }},
    {"newgame", [](Pilot& pilot, const Line&) { return begin(pilot, 0); }},
    {"save", [](Pilot& pilot, const Line& line) { return save(pilot, line.number(1, 1)); }},
    {"load", [](Pilot& pilot, const Line& line) { return begin(pilot, line.number(1, 1)); }},
    {"page",
     [](Pilot&, const Line& line) {
       openTitle();
       MainMenu::fadeTo(line.word(1));
       tick(14);
       return true;
     }},
    {"language",
     [](Pilot&, const Line& line) {
       setLanguage(line.number(1, 0));
       return true;
     }},
    {"debug", [](Pilot& pilot, const Line& line) { return debug(pilot, line.word(1)); }},
    {"map",
     [](Pilot& pilot, const Line& line) {
       return enterMap(pilot, line.number(1, 13), {line.number(2, -1), line.number(3, -1)});
     }},
    {"walk",
     [](Pilot& pilot, const Line& line) {
       return walk(pilot, {line.number(1, 0), line.number(2, 0)});
     }},
    {"battle", [](Pilot& pilot, const Line& line) { return startBattle(pilot, line.rest); }}};

bool carryOut(Pilot& pilot, const std::string& text) {
  pilot.error.clear();
  const Line line(text);
  if (line.words.empty() || line.words[0][0] == '#') return true;
  auto command = commands.find(line.words[0]);
  return command == commands.end() ? pilot.fail("unknown command " + line.words[0]) : command->second(pilot, line);
}

}  // namespace

void tick(int count) {
  for (int i = 0; i < count; ++i) {
    if (stage::outstanding()) stage::awaitReplies(1);
    if (autoOn && Game::mode == Game::BATTLE) playBattle();
    stage::tick();
  }
}

bool Pilot::run(const std::string& script) {
  if (script.find('\n') == script.npos) return carryOut(*this, script);
  std::istringstream lines(script);
  return run(lines);
}

bool Pilot::run(std::istream& script) {
  int number = 0;
  for (std::string line; std::getline(script, line);) {
    ++number;
    if (carryOut(*this, line)) continue;
    error = "line " + std::to_string(number) + ": " + line + ": " + error;
    return false;
  }
  return true;
}

}  // namespace pilot
