// build/balance [JOURNEYS] [QUESTS]: the automatic player fights all battles of a whole game (tools/road.txt),
// each once, and prints how hard each place was. An ordinary fight should take 2 to 5 rounds and cost a
// fifth to a half of the party's health; src/data/constants.h sets the pace.
//
// build/balance --random N [FIRST]: fights N random battles and prints those that went wrong.
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <iostream>
#include <sstream>
#include <thread>

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "data/catalogue.h"
#include "pilot/auto_player.h"
#include "pilot/drill.h"
#include "shell/main.h"
#include "stage/chance.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/screen.h"

namespace {

// The game's state is global, so each core plays in a process of its own. Returns what `play` writes into `Result`.
template <class Result, class Play>
std::vector<Result> onAllCores(Play play) {
  // hardware_concurrency returns 0 if it can't tell.
  const int cores = int(std::max(1u, std::thread::hardware_concurrency()));
  std::vector<int> ends;
  for (int core = 0; core < cores; ++core) {
    int pipes[2];
    if (pipe(pipes)) return {};
    if (fork()) {
      // Only the child may keep the writing end open: when it dies, read returns 0 instead of
      // waiting for ever.
      close(pipes[1]);
      ends.push_back(pipes[0]);
      continue;
    }
    Result result = play(core, cores);
    // The result crosses the pipe as bare bytes, so Result may have only plain members: no
    // strings, vectors or pointers.
    const char* bytes = reinterpret_cast<const char*>(&result);
    for (std::size_t sent = 0; sent < sizeof result;) {
      ssize_t more = write(pipes[1], bytes + sent, sizeof result - sent);
      if (more <= 0) break;
      sent += std::size_t(more);
    }
    // _exit doesn't flush streams, so lines printed by `play` would be lost.
    std::cout.flush();
    _exit(0);
  }
  std::vector<Result> results(ends.size());
  for (std::size_t i = 0; i < ends.size(); ++i) {
    char* bytes = reinterpret_cast<char*>(&results[i]);
    // A pipe may deliver a result in several parts. If nothing arrives at all, the defaults of
    // Result remain.
    for (std::size_t got = 0; got < sizeof(Result);) {
      ssize_t more = read(ends[i], bytes + got, sizeof(Result) - got);
      if (more <= 0) {
        std::cout << "core " << i << " has crashed\n";
        break;
      }
      got += std::size_t(more);
    }
    close(ends[i]);
  }
  while (wait(nullptr) > 0) continue;
  return results;
}

int fightAtRandom(int count, int first) {
  struct Wrong {
    int battles = 0;
    bool finished = false;  // stays false if the core's process has crashed
  };
  const auto results = onAllCores<Wrong>([&](int core, int cores) {
    Wrong result;
    // The cores share the numbers without talking to each other: for 10 battles from 1 on 4 cores,
    // core 1 fights 2, 6 and 10.
    for (int i = first + core; i < first + count; i += cores) {
      const pilot::Drill battle = pilot::drill(std::uint64_t(i));
      if (battle.fault.empty()) continue;
      ++result.battles;
      std::cout << "battle " + std::to_string(i) + ":" + battle.who + ": " + battle.fault + "\n";
    }
    result.finished = true;
    return result;
  });
  int wrong = 0;
  // A core that crashed counts as one more failure.
  for (const Wrong& one : results) wrong += one.battles + !one.finished;
  std::cout << count << " battles, " << wrong << " went wrong\n";
  return wrong != 0;
}

// ---------------------------------------------------------------- the road

struct Place {
  std::string name;
  std::vector<std::vector<battles::Wave>> battles;
  bool catGods = false, arena = false;  // whose special rules hold there
};

std::vector<Place> readRoad() {
  // A line without indentation names a place. The indented lines after it hold screen numbers,
  // each adding that screen's battles, and pairs like name:2, which together form one more battle
  // of a single wave. An indented line needs a place above it, since road.back() requires one.
  std::ifstream file(ROAD);
  std::vector<Place> road;
  for (std::string line; std::getline(file, line);) {
    if (line.empty() || line[0] == '#') continue;
    if (line[0] != ' ') {
      road.push_back({line, {}});
      continue;
    }
    std::istringstream in(line);
    std::vector<std::pair<std::string, int>> foes;
    for (std::string word; in >> word;) {
      if (auto colon = word.find(':'); colon != word.npos) {
        foes.emplace_back(word.substr(0, colon), std::atoi(word.c_str() + colon + 1));
      } else if (const MapScreen* screen = Screens::find(std::atoi(word.c_str()))) {
        // The last screen named decides for the whole place.
        road.back().catGods = screen->catGods;
        road.back().arena = !screen->arena.empty();
        for (auto& [number, waves] : screen->battles)
          if (!screen->catGods || !number) road.back().battles.push_back(waves);  // both cats begin the same battle
      }
    }
    if (!foes.empty()) road.back().battles.push_back({battles::wave(foes)});
  }
  return road;
}

// A battle's boss or null. Boss battles may take long and are counted apart. One that can be beaten is preferred.
const FoeKind* bossOf(const std::vector<battles::Wave>& waves) {
  // A boss has at least 1000 HP. The first one that can be beaten stays; an immortal one gives way
  // to the next boss that follows.
  const FoeKind* boss = nullptr;
  for (const battles::Wave& wave : waves)
    for (const battles::Entry& entry : wave.foes)
      if (const FoeKind* kind = Foes::find(entry.kind);
          kind && kind->stats[Stats::HP] >= 1000 && (!boss || boss->immortal))
        boss = kind;
  return boss;
}

// A row of the table: the sums over all fights at a place, or with one boss there.
struct Count {
  int fights = 0, lost = 0, fallen = 0, rounds = 0, brief = 0, lengthy = 0;
  double cost = 0, foes = 0, party = 0, magic = 0;
  // An array and not a string, because the rows go through a pipe as bytes.
  char name[32] = "";

  void add(const Count& more) {
    // A core that played no journey has empty names, which mustn't wipe out the real ones.
    if (more.name[0]) std::memcpy(name, more.name, sizeof name);
    fights += more.fights;
    lost += more.lost;
    fallen += more.fallen;
    rounds += more.rounds;
    brief += more.brief;
    lengthy += more.lengthy;
    cost += more.cost;
    foes += more.foes;
    party += more.party;
    magic += more.magic;
  }
};
// Each place takes a row per quest, and each battle with a boss that can be beaten takes another.
// Their sum must stay within this number, so a longer road needs a larger one.
constexpr std::size_t ROWS_OF_TABLE = 150;
using Counts = std::array<Count, ROWS_OF_TABLE>;

void fight(const std::vector<battles::Wave>& waves, Count& count) {
  Game::foes = &waves;
  Game::startBattle();
  double health = 0, level = 0, magic = 0, foes = 0;
  for (const Player* hero : Battle::players) health += hero->maxHP;
  for (const Player* hero : Game::party) {
    level += hero->level;
    // What's missing at the start. The shortage at the end is subtracted from it later, and the
    // sign turned when it's counted: 10 missing before and 35 after make -25, which adds 25 spent.
    magic += hero->maxMP - hero->realMP;
  }
  for (const Foe* foe : Battle::foes) foes += foe->level;
  count.foes += foes / double(Battle::foes.size());
  count.party += level / double(Game::party.size());
  int rounds = 1, taken = 0, fallen = 0;
  for (int phase = 0; Game::mode == Game::BATTLE; stage::tick()) {
    // A smaller phase than at the last tick means that a new round has begun.
    if (Battle::turnPhase < phase) ++rounds;
    phase = Battle::turnPhase;
    taken = std::max(taken, Battle::foeScore - 1);
    fallen = int(Battle::players.size()) - Battle::playerCount();
    // After 80 rounds the party flees, or a battle that neither side can win would go on for ever.
    if (rounds > 80 && Battle::menu && Battle::menu->turnStarted) pilot::command("tactics", Spells::flee);
    else pilot::playBattle();
    // Leaves out the night that follows a defeat: the journey goes on.
    if (Battle::end && Battle::playersDead()) {
      Game::win = false;
      Game::endBattle();
    }
  }
  for (const Player* hero : Game::party) magic -= hero->maxMP - hero->realMP;
  ++count.fights;
  count.lost += !Game::win;
  count.fallen += fallen;
  count.rounds += rounds;
  count.brief += rounds < 2;
  count.lengthy += rounds > 5;
  // The share of health lost: 150 of 600 adds 0.25, printed as 25%.
  count.cost += taken / health;
  count.magic -= magic;
}

// Some steps to the next foe: walking heals.
void walk(int seconds) {
  for (Player* hero : Players::PLAYERS) {
    // Each second heals a thirtieth of the health and a 120th of the magic, rounded up. In 25
    // seconds a hero with 3000 HP and 1200 MP regains up to 2500 and 250.
    hero->realHP = std::min(hero->maxHP, hero->realHP + seconds * int(std::ceil(hero->maxHP / 30.0)));
    hero->realMP = std::min(hero->maxMP, hero->realMP + seconds * int(std::ceil(hero->maxMP / 120.0)));
  }
}

// The party gets what the chests and shops of a place have.
void findClothes(std::size_t place) {
  // Goes through each list in pairs and wraps at its end: place 3 gets entries 6 and 7, or 1 and 2
  // in a list of five.
  for (auto* list : {&Equips::SWORDS, &Equips::STALVES, &Equips::GUNS, &Equips::BOWS, &Equips::MALE_HATS,
                     &Equips::FEMALE_HATS, &Equips::MALE_ARMOR, &Equips::FEMALE_ARMOR})
    for (std::size_t i = 0; i < 2; ++i)
      if (Equip* piece = (*list)[(place * 2 + i) % list->size()]) piece->owned = true;
  for (std::size_t i = 0; i < 3; ++i)
    if (Equip* piece = Equips::FLAIRS[(place * 3 + i) % Equips::FLAIRS.size()]) piece->owned = true;
  // Summons are given from the front of the list: 4 by place 1, 6 by place 2, until there are no
  // more.
  for (std::size_t i = 0; i < 2 + 2 * place && i < Spells::summons.size(); ++i) Spells::summons[i]->owned = true;
  for (const char* food : {"kiwi", "cherry", "chicken", "pineapple", "coffee", "muffin"})
    Items::find(food)->quantity += 2;
}

Counts journey(const std::vector<Place>& road, std::uint64_t seed, int quests) {
  Counts counts;
  stage::rules.seed(seed);
  stage::looks.seed(seed);
  Main::initState();
  Game::party = {Players::player4};
  std::size_t row = 0;
  for (std::size_t i = 0; i < road.size() * std::size_t(quests); ++i) {
    const Place& place = road[i % road.size()];
    // The road is walked once per quest: with 40 places, i = 45 is the sixth place of quest 2.
    SaveData::questNo = 1 + int(i / road.size());
    if (place.name.ends_with("Zari")) Players::getZari();
    if (place.name.ends_with("Duzeror")) Players::getDuzeror();
    if (place.name.ends_with("Zeviz")) Players::getZeviz();
    if (i) findClothes(i);
    // Rows are dealt out in the order of the road, whatever the outcome of the fights, so that a
    // row means the same in all journeys and can be summed. If a place gets row 5, its two boss
    // battles take 6 and 7, and the next place 8.
    const std::size_t usual = row++;
    // At most 31 characters, so the array's last zero stays.
    std::strncpy(counts[usual].name, place.name.c_str(), 31);
    for (auto& waves : place.battles) {
      const FoeKind* boss = bossOf(waves);
      if (boss && boss->immortal) continue;  // won by waiting
      if (boss) std::strncpy(counts[row].name, ("  " + std::string(boss->name.text())).c_str(), 31);
      Global::battleState = place.catGods;
      Global::battleMode = place.arena;
      pilot::prepareParty();
      walk(25);
      fight(waves, counts[boss ? row++ : usual]);
      if (Game::win) continue;
      for (Player* hero : Game::party) hero->setHPMP();  // starts again from the last save
    }
  }
  return counts;
}

int walkTheRoad(int journeys, int quests) {
  const std::vector<Place> road = readRoad();
  auto results = onAllCores<Counts>([&](int core, int cores) {
    Counts sum;
    for (int i = core; i < journeys; i += cores) {
      // Seeds run from 1 to the number of journeys, so which ones are played doesn't depend on how
      // many cores there are.
      const Counts one = journey(road, std::uint64_t(i + 1), quests);
      for (std::size_t row = 0; row < ROWS_OF_TABLE; ++row) sum[row].add(one[row]);
    }
    return sum;
  });
  std::printf("%-26s %5s %6s %7s %7s %7s %7s %7s %6s %6s\n", "", "foes", "party", "rounds", "under 2", "over 5",
              "health", "fallen", "magic", "lost");
  for (std::size_t row = 0; row < ROWS_OF_TABLE; ++row) {
    Count sum;
    for (const Counts& one : results) sum.add(one[row]);
    // Unused rows, and places with nothing but boss battles, have no fights to divide by.
    if (!sum.fights) continue;
    const double n = sum.fights;
    std::printf("%-26s %5.1f %6.1f %7.1f %6.0f%% %6.0f%% %6.0f%% %7.2f %6.0f %5.1f%%\n", sum.name, sum.foes / n,
                sum.party / n, sum.rounds / n, 100 * sum.brief / n, 100 * sum.lengthy / n, 100 * sum.cost / n,
                sum.fallen / n, sum.magic / n, 100 * sum.lost / n);
  }
  return 0;
}

}  // namespace

int main(int count, char** words) {
  // Loaded before the processes split, so that each inherits it.
  data::load();
  Options::enableStores = false;
  if (count > 2 && !std::strcmp(words[1], "--random"))
    return fightAtRandom(std::atoi(words[2]), count > 3 ? std::atoi(words[3]) : 1);
  // A missing word gives the default; 0 or a word that isn't a number gives 1. Quests stop at 3,
  // so 5 becomes 3.
  auto number = [&](int i, int otherwise) { return count > i ? std::max(1, std::atoi(words[i])) : otherwise; };
  return walkTheRoad(number(1, 40), std::min(3, number(2, 1)));
}
