// build/journey [OPTIONS] [SEED]: plays the first part of the story by itself, from "New Game" until the Crystal Golem
// sleeps: one day by pointer, the next by keys, with what a new player knows. Now and then it saves, ends the game, and
// goes on another day. Prints for each stay on a screen the party's levels, its health after the hardest fight, and how
// long it took. Ends with status 0 only if the Golem sleeps.
//
// --careless PERCENT: the share of turns that just hit the first foe. With 50 no battle should be lost before the Golem
// sleeps, and two or three fights in the whole story; with 100 the oak is the end.
// --further: goes on until the cat gods sleep and the story has ended. Then it quits without saving, and "Continue" has
// to lead back there.
// --straight: follows the paw prints and fights only what stands in its way or within two steps of it. Beaten by a foe
// that it can't pass, it plays like others until the party has gained a level, and tries again. Prints "beaten by
// SCREEN FOE at level N". Whoever changes a foe's level runs this with twenty seeds: a party of the level that the
// heroes name before a boss (the numbers in content/scenes.txt) should win every second try. For build/balance, whose
// party fights everybody, a boss should still cost a fifth of its health.
// --film DIR: takes a picture of all that it sees for the first time.
// --profile DIR: keeps the saves, and goes on from them the next time.
// --language N, --thoughts: the language, from 0 on; prints also what it finds, hears and wants.
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>

#include "battle/player.h"
#include "data/texts.h"
#include "pilot/auto_player.h"
#include "pilot/wanderer.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "state/events.h"
#include "state/game.h"
#include "state/progress.h"
#include "world/map_player.h"

namespace {

namespace files = std::filesystem;

enum Ending { THE_END = 0, STUCK = 1, GOES_ON = 10 };
constexpr int autosave = 8;

files::path film, profile;
bool thoughts = false, further = false, straight = false;
int seed = 1, tongue = 1;

std::string clock(long ticks) {
  char text[48];
  std::snprintf(text, sizeof text, "%ld:%02ld", ticks / 30 / 60, ticks / 30 % 60);
  return text;
}

int health() {
  double now = 0, full = 0;
  for (const Player* one : Game::party) {
    now += one->realHP;
    full += one->maxHP;
  }
  return int(100 * now / full);
}

// Counts what happens on a screen, and prints it as a line.
class Diary {
 public:
  explicit Diary(pilot::Wanderer& hero) : hero(hero) {}

  void note(const std::string& what) {
    if (what == "enters") first = true;
    if (what == "finds") ++finds;
    if (what == "says") ++pages;
    if (what == "wins") least = std::min(least, health());
  }
  // To be called at each change of screen: prints the line of the one that was left.
  void turn(int now) {
    if (now == screen) return;
    if (screen && (first || finds || hero.fights > fights)) line();
    screen = now;
    began = stage::ticks();
    fights = hero.fights;
    lost = hero.lost;
    finds = pages = 0;
    first = false;
    least = 100;
  }

 private:
  void line() {
    std::string party;
    for (const Player* one : Game::party)
      party += (party.empty() ? "" : ", ") + one->graphicType + ' ' + std::to_string(int(one->level));
    const MapScreen* there = Screens::find(screen);
    std::printf("%6s  %3d %-20s %-38s %3d%%  %5s  %2d fights  %2d finds  %2d pages%s\n",
                clock(SaveData::playTime * 30L).c_str(), screen, there->name.empty() ? "-" : text(there->name).c_str(),
                party.c_str(), least, clock(stage::ticks() - began).c_str(), hero.fights - fights, finds, pages,
                hero.lost > lost ? "  LOST" : "");
    std::fflush(stdout);
  }

  pilot::Wanderer& hero;
  int screen = 0, fights = 0, lost = 0, finds = 0, pages = 0;
  int least = 100;  // health after the hardest fight
  long began = 0;
  bool first = false;
};

// From the very first picture, or the title, into the game.
bool begin(pilot::Pilot& player, int slot) {
  auto run = [&](const std::string& script) {
    if (player.run(script)) return true;
    std::cout << player.error << std::endl;
    return false;
  };
  const std::string language = "press language" + std::to_string(tongue);
  if (stage::root().find("languageSelect") && !run(language + "\nwait 5\npress splash\nwait 20")) return false;
  if (stage::root().find("skip") && !run("press skip\nwait 20")) return false;
  // After a defeat the page of saves is open already.
  if (slot && !stage::root().find("saveMenu") && !run("press continue\nwait 20")) return false;
  const std::string choice = slot ? "press slot" + std::to_string(slot) : "press newGame";
  return run(choice + "\nuntil Game.mode=map 100\nwait 20");
}

std::string read(const files::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

void wakeUp(int day) {
  stage::storeFolder(profile);
  stage::rules.seed(std::uint64_t(seed * 100 + day));
  stage::looks.seed(std::uint64_t(day));
  pilot::Pilot().run("start");
}

// "screen 13 at 3 5"
std::string whereabouts() {
  if (!Game::maps || !Game::maps->player) return "nowhere";
  const Cell cell = Game::maps->player->cell;
  return "screen " + std::to_string(Game::maps->screenNo()) + " at " + std::to_string(cell.x) + ' ' +
         std::to_string(cell.y) + ", round " + std::to_string(SaveData::questNo);
}

Ending play(int day) {
  constexpr int screensADay = 9;
  wakeUp(day);
  pilot::Pilot player;
  pilot::Wanderer hero(player);
  hero.straight = straight;
  Diary diary(hero);
  int pictures = 0, screens = 0, here = 0;
  std::string foe;
  std::map<int, std::string> notes;  // what it knew when it entered a screen, by play time
  hero.onNews = [&](const std::string& what, const std::string& about) {
    if (thoughts) std::cout << "        " << what << ' ' << about << std::endl;
    if (what == "wants") return;
    if (what == "fights") foe = about;
    if (what == "enters") {
      diary.turn(Game::maps->screenNo());
      ++screens;
    }
    diary.note(what);
    if (film.empty()) return;
    char name[64];
    std::snprintf(name, sizeof name, "%d-%04d-%d-%s.png", day, ++pictures,
                  Game::maps ? Game::maps->screenNo() : Game::mapNo, what.c_str());
    player.run("shot " + (film / name).string());
  };
  pilot::autoOn = true;
  if (day > 1) hero.remember(read(profile / "notes"));
  if (!begin(player, day > 1)) return STUCK;
  hero.settle();
  hero.choose(day % 2 ? "mouse" : "keyboard");
  bool oakAsleep = false;
  auto done = [&] {
    if (!Game::maps) return false;
    if (!further) return Events::happened("GOLEM_DEFEATED");
    const bool before = oakAsleep;
    oakAsleep = Events::happened("OAK_DEFEATED");
    return before && !oakAsleep;  // the oak wakes when the next round of the story begins
  };
  bool ended = false;
  while (!ended) {
    if (Game::mode == Game::MAIN_MENU) {  // defeated: goes on from the last save
      std::cout << "        beaten by " << foe << std::endl;
      oakAsleep = false;
      if (!begin(player, autosave)) return STUCK;
      const auto then = notes.lower_bound(SaveData::playTime);  // the game was saved on entering, just before
      hero.remember(then == notes.end() ? notes.rbegin()->second : then->second);
      continue;
    }
    if (Game::maps && Game::maps->screenNo() != here) {
      here = Game::maps->screenNo();
      notes[SaveData::playTime] = hero.notes();
    }
    if (!hero.goOn()) break;
    if (Game::maps) diary.turn(Game::maps->screenNo());
    ended = done();
    if (ended || straight || screens < screensADay || !Game::maps) continue;
    if (!hero.save(1)) return STUCK;
    std::ofstream(profile / "notes") << hero.notes();
    std::ofstream(profile / "day") << day;
    std::cout << "        good night" << std::endl;
    return GOES_ON;
  }
  std::cout << "        stops on " << whereabouts() << std::endl;
  diary.turn(-1);
  for (auto& what : hero.puzzled) std::cout << what << std::endl;
  std::ofstream(profile / "last") << whereabouts();
  return ended ? THE_END : STUCK;
}

// After the ending the game was left without saving: "Continue" has to lead back to the same place.
Ending comeBack(int day) {
  wakeUp(day);
  pilot::Pilot player;
  pilot::Wanderer hero(player);
  if (!begin(player, autosave)) return STUCK;
  hero.settle();
  const std::string last = read(profile / "last"), now = whereabouts();
  if (last != now) std::cout << "\"Continue\" leads to " << now << ", not to " << last << std::endl;
  if (last != now || !hero.save(1)) return STUCK;
  std::ofstream(profile / "notes") << "";
  std::ofstream(profile / "day") << day;
  return THE_END;
}

// Runs each day in a process of its own: only what was saved is left of the day before.
int spend(int day, Ending (*doing)(int)) {
  std::cout.flush();
  const pid_t today = fork();
  if (!today) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const Ending end = doing(day);
    stage::finishStores();
    std::cout.flush();
    _exit(end);
  }
  int status = 0;
  waitpid(today, &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : STUCK;
}

}  // namespace

int main(int count, char** words) {
  for (int i = 1; i < count; ++i)
    if (!std::strcmp(words[i], "--film") && i + 1 < count) film = words[++i];
    else if (!std::strcmp(words[i], "--thoughts")) thoughts = true;
    else if (!std::strcmp(words[i], "--further")) further = true;
    else if (!std::strcmp(words[i], "--straight")) straight = true;
    else if (!std::strcmp(words[i], "--profile") && i + 1 < count) profile = words[++i];
    else if (!std::strcmp(words[i], "--language") && i + 1 < count) tongue = std::atoi(words[++i]);
    else if (!std::strcmp(words[i], "--careless") && i + 1 < count) pilot::careless = std::atoi(words[++i]) / 100.0;
    else seed = std::atoi(words[i]);
  if (!film.empty()) files::create_directories(film);
  const bool keeps = !profile.empty();
  char folder[] = "/tmp/valdrune4-journey-XXXXXX";
  if (keeps) files::create_directories(profile);
  else profile = mkdtemp(folder);
  int ending = GOES_ON, day = 1 + std::atoi(read(profile / "day").c_str());
  while (ending == GOES_ON && day < 99) ending = spend(day++, play);
  if (ending == THE_END && further) ending = spend(day, comeBack);
  if (!keeps) files::remove_all(profile);
  if (ending) std::cout << "He doesn't get any further." << std::endl;
  else std::cout << (further ? "The cat gods sleep." : "The Crystal Golem sleeps.") << std::endl;
  return ending;
}
