#include "pilot/pilot.h"

#include <iostream>
#include <sstream>

#include "battle/battle.h"
#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "data/foe_kinds.h"
#include "menus/map_menu.h"
#include "data/texts.h"
#include "pilot/auto_player.h"
#include "pilot/state.h"
#include "shell/debug.h"
#include "save/save_data.h"
#include "shell/game.h"
#include "shell/main.h"
#include "shell/main_menu.h"
#include "shell/options.h"
#include "stage/canvas.h"
#include "stage/chance.h"
#include "stage/mailbox.h"
#include "stage/stage.h"
#include "world/map_player.h"
#include "world/maps.h"

namespace pilot {
namespace {

std::map<std::string, std::function<bool(Pilot&, const std::string&)>>& others() {
  static std::map<std::string, std::function<bool(Pilot&, const std::string&)>> all;
  return all;
}

std::vector<std::string> words(const std::string& line) {
  std::istringstream in(line);
  std::vector<std::string> all;
  for (std::string word; in >> word;) all.push_back(word);
  return all;
}

// "SlimeGreen:4"
std::pair<std::string, int> levelled(const std::string& word) {
  auto colon = word.find(':');
  return {word.substr(0, colon), colon == std::string::npos ? 1 : std::atoi(word.c_str() + colon + 1)};
}

// What there is on screen, for somebody who misspelt a name.
void names(const stage::Clip& clip, const std::string& path, std::string& out) {
  for (auto& child : clip.children()) {
    if (!child->visible) continue;
    std::string there = child->name.empty() ? path : path.empty() ? child->name : path + "." + child->name;
    if (!child->name.empty() && child->listens()) out += " " + there;
    names(*child, there, out);
  }
}

stage::Point middle(const stage::Clip& clip) {
  stage::Box box = clip.hitBox;
  if (!box.empty()) return clip.toCanvas({box.x + box.width / 2, box.y + box.height / 2});
  for (auto& child : clip.children())
    if (child->visible && !child->hitBox.empty()) return middle(*child);
  return clip.toCanvas({0, 0});
}

void hitKey(const std::string& key, int ticks) {
  stage::input({stage::Input::keyDown, stage::pointer(), key});
  tick(ticks);
  stage::input({stage::Input::keyUp, stage::pointer(), key});
  tick();
}

bool setParty(Pilot& pilot, const std::vector<std::string>& heroes) {
  Game::party.clear();
  for (const std::string& word : heroes) {
    auto [name, level] = levelled(word);
    Player* found = nullptr;
    for (Player* hero : Players::PLAYERS)
      if (hero && hero->graphicType == name) found = hero;
    if (!found) return pilot.fail("no hero " + name + "; there are Zari, Duzeror, Zeviz and Vuza");
    if (level > found->level) Debug::setLevel(int(level - found->level), *found);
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
    for (const std::string& word : words(part)) {
      foes.push_back(levelled(word));
      if (!Foes::find(foes.back().first)) return pilot.fail("no foe " + foes.back().first);
    }
    waves.push_back(battles::wave(foes));
  }
  Game::foes = &waves;
  Game::startBattle();
  tick();
  return true;
}

bool enterMap(Pilot& pilot, int number, Cell cell) {
  const MapScreen* screen = Screens::find(number);
  if (!screen) return pilot.fail("no screen " + std::to_string(number));
  for (int i = 0; i < COLUMNS * ROWS && !cell.inside(); ++i)
    if (screen->at(Cell::at(i)) == '=' || (i > 70 && screen->at(Cell::at(i)) == '.')) cell = Cell::at(i);
  if (Game::maps) Game::maps->menu.teardown();
  if (auto* title = stage::root().find("mainMenu")) title->remove();
  Game::tempSave = {screen->place.x, screen->place.y, cell.x, cell.y};
  MapMenu::enter();
  tick(14);
  return true;
}

// From wherever the player is, back to the title.
MainMenu& title() {
  if (auto* shown = stage::root().find("mainMenu")) return static_cast<MainMenu&>(*shown);
  if (Game::maps) Game::maps->menu.teardown();
  Main::initMore();
  return static_cast<MainMenu&>(*stage::root().find("mainMenu"));
}

bool begin(Pilot& pilot, int file) {
  MainMenu& menu = title();
  MainMenu::loadFile = file;
  menu.fadeTo(MainMenu::START);
  tick(20);
  return Game::mode == Game::MAP || pilot.fail("the game doesn't begin");
}

bool save(Pilot& pilot, int slot) {
  int saved = -1;
  SaveData::saveGame(SaveData::nameOf(slot), [&](bool done) { saved = done; });
  for (int i = 0; i < 100 && saved < 0; ++i) tick();
  return saved == 1 || pilot.fail("not saved");
}

}  // namespace

void Pilot::add(const std::string& name, std::function<bool(Pilot&, const std::string&)> run) { others()[name] = std::move(run); }

void tick(int count) {
  for (int i = 0; i < count; ++i) {
    if (stage::outstanding()) stage::awaitReplies(1);
    if (autoOn && Game::mode == Game::BATTLE) playBattle();
    stage::tick();
  }
}

bool Pilot::find(const std::string& thing, stage::Point& there) {
  if (auto comma = thing.find(','); comma != std::string::npos && thing.find_first_not_of("0123456789.,-") == std::string::npos) {
    there = {std::atof(thing.c_str()), std::atof(thing.c_str() + comma + 1)};
    return true;
  }
  const stage::Clip* clip = stage::root().find(thing);
  for (const stage::Clip* one = clip; one; one = one->parent())
    if (!one->visible) return fail(thing + " is hidden");
  if (!clip) {
    std::string all;
    names(stage::root(), "", all);
    return fail("nothing is called " + thing + "; one can press" + (all.empty() ? " nothing" : all));
  }
  there = middle(*clip);
  return true;
}

bool Pilot::holds(const std::string& condition, bool& yes) {
  auto sign = condition.find_first_of("=<>");
  if (sign == std::string::npos) return fail("compare with =, < or >");
  std::string name = condition.substr(0, sign), wanted = condition.substr(sign + 1);
  auto is = state(name);
  if (!is) return fail("no state is called " + name);
  if (condition[sign] == '=')
    yes = *is == wanted;
  else
    yes = condition[sign] == '<' ? std::atof(is->c_str()) < std::atof(wanted.c_str()) : std::atof(is->c_str()) > std::atof(wanted.c_str());
  if (!yes) error = name + " is " + *is + ", not " + condition.substr(sign);
  return true;
}

bool Pilot::run(const std::string& line) {
  error.clear();
  auto all = words(line);
  if (all.empty() || all[0][0] == '#') return true;
  const std::string command = all[0];
  const std::string rest = line.find(command) + command.size() < line.size() ? line.substr(line.find(command) + command.size() + 1) : "";
  auto word = [&](std::size_t i) { return i < all.size() ? all[i] : std::string(); };
  auto number = [&](std::size_t i, int otherwise) { return i < all.size() ? std::atoi(all[i].c_str()) : otherwise; };
  using stage::Input;
  stage::Point at, to;

  if (command == "seed") {
    stage::rules.seed(std::uint64_t(number(1, 1)));
    stage::looks.seed(std::uint64_t(number(1, 1)) + 1);
  } else if (command == "wait") {
    tick(number(1, 1));
  } else if (command == "press" || command == "hold") {
    if (!find(word(1), at)) return false;
    stage::input({Input::move, at});
    stage::input({Input::press, at});
    tick(command == "hold" ? number(2, 15) : 1);
    stage::input({Input::release, at});
    tick();
  } else if (command == "double") {
    if (!find(word(1), at)) return false;
    stage::input({Input::move, at});
    for (bool again : {false, true}) {
      stage::input({Input::press, at, {}, again});
      tick(2);
      stage::input({Input::release, at});
      tick(2);
    }
  } else if (command == "right") {
    if (all.size() > 1 && !find(word(1), at)) return false;
    stage::input({Input::rightPress, at});
    stage::input({Input::rightRelease, at});
    tick();
  } else if (command == "move") {
    if (!find(word(1), at)) return false;
    stage::input({Input::move, at});
    tick();
  } else if (command == "drag") {
    if (!find(word(1), at) || !find(word(2), to)) return false;
    stage::input({Input::move, at});
    stage::input({Input::press, at});
    tick();
    stage::input({Input::move, to});
    tick();
    stage::input({Input::release, to});
    tick();
  } else if (command == "key") {
    hitKey(word(1), number(2, 1));
  } else if (command == "type") {
    for (char letter : rest) hitKey(letter == ' ' ? "space" : std::string(1, letter), 1);
  } else if (command == "until") {
    int most = number(2, 30 * 600);
    for (int waited = 0;; ++waited) {
      bool yes = false;
      if (!holds(word(1), yes)) return false;
      if (yes) break;
      if (waited == most) return fail("after " + std::to_string(most) + " ticks " + error);
      tick();
    }
  } else if (command == "expect") {
    bool yes = false;
    return holds(word(1), yes) && yes;
  } else if (command == "print") {
    auto is = state(word(1));
    if (!is) return fail("no state is called " + word(1));
    std::cout << word(1) << "=" << *is << std::endl;
  } else if (command == "shot") {
    stage::Screen screen(stage::canvasWidth, stage::canvasHeight);
    stage::Canvas canvas;
    stage::draw(canvas);
    screen.render(canvas);
    if (!screen.save(word(1))) return fail("can't write " + word(1));
  } else if (command == "party") {
    return setParty(*this, {all.begin() + 1, all.end()});
  } else if (command == "battle") {
    return startBattle(*this, rest);
  } else if (command == "map") {
    return enterMap(*this, number(1, 13), Cell{number(2, -1), number(3, -1)});
  } else if (command == "walk") {
    Maps* field = Game::maps.get();
    if (!field) return fail("no field is shown");
    at = field->toCanvas({number(1, 0) * 50 + 25.0, number(2, 0) * 40 + 20.0});
    stage::input({Input::move, at});
    stage::input({Input::press, at});
    tick();
    stage::input({Input::release, at});
    do tick();
    while (Game::maps && (Game::maps->busy || (Game::maps->player && Game::maps->player->busy)) && !Game::maps->menu.isTalking());
  } else if (command == "start") {
    stage::clear();
    Main::play();
    tick(2);
  } else if (command == "newgame") {
    return begin(*this, 0);
  } else if (command == "load") {
    return begin(*this, number(1, 1));
  } else if (command == "save") {
    return save(*this, number(1, 1));
  } else if (command == "page") {
    title().fadeTo(word(1));
    tick(14);
  } else if (command == "language") {
    setLanguage(number(1, 0));
  } else if (command == "read") {
    for (int looks = 0; Battle::menu && looks < 500; ++looks, tick(8))  // a won battle has no more turns
      if (Battle::menu->speaking()) Battle::menu->nextText();
      else if (Battle::menu->turnStarted) break;
    for (int pages = 0; Game::maps && Game::maps->menu.isTalking() && pages < 200; ++pages, tick(4)) Game::maps->menu.moreText();
  } else if (command == "debug") {
    static const std::map<std::string, void (*)()> switches{
        {"items", Debug::getItems},      {"equips", Debug::getEquips},       {"skills", Debug::maxSkills},
        {"AP", Debug::getAP},            {"money", Debug::getMoney},         {"bestiary", Debug::toggleBestiary},
        {"weakFoes", Debug::toggleWeakFoes}, {"keyboard", [] { Options::keyboard = !Options::keyboard; }}};
    auto found = switches.find(word(1));
    if (found == switches.end()) return fail("debug items, equips, skills, AP, money, bestiary, weakFoes or keyboard");
    found->second();
  } else if (command == "auto") {
    autoOn = word(1) != "off";
  } else if (auto other = others().find(command); other != others().end()) {
    return other->second(*this, rest);
  } else {
    return fail("unknown command " + command);
  }
  return true;
}

bool Pilot::run(std::istream& script) {
  int number = 0;
  for (std::string line; std::getline(script, line);) {
    ++number;
    if (run(line)) continue;
    error = "line " + std::to_string(number) + ": " + line + ": " + error;
    return false;
  }
  return true;
}

}  // namespace pilot
