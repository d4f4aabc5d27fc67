// displays DIRECTORY [LANGUAGE ...]: pictures of all that a battle displays: each number and word, statuses, panels,
// rewards, the night after a defeat. Look at them after a change of their design or translation.
#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <iostream>

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/damage_number.h"
#include "battle/ui/status_display.h"
#include "data/items.h"
#include "pilot/pilot.h"
#include "pilot/temporary_profile.h"
#include "shell/main.h"

namespace {

// Draws a fixed set of battle pictures for each language asked for. The picture functions follow
// the same path: begin() opens the same seeded battle, the function writes the wanted state
// straight into it, a wait lets it appear, shot() saves it, and Battle::teardown() clears up for
// the next. The language has to be set before, since shot() puts its number in the file name.
std::string folder;
pilot::Pilot player;

// A script that fails is reported and passed over, so the program still goes on to the remaining
// pictures.
void run(const std::string& lines) {
  if (!player.run(lines)) std::cerr << player.error << std::endl;
}

void shot(const std::string& name) { run("shot " + folder + "/" + name + "-" + std::to_string(language()) + ".png"); }

void begin() {
  run("seed 1\nparty Zari:12 Duzeror:12 Vuza:12 Zeviz:12\nbattle SlimeGreen:4 BatFluffy:5 BirdMage:5 BushGreen:5\nwait "
      "120\nread");
}

// Every style, as it is some ticks after it was called.
void numbers() {
  begin();
  Battle::menu->visible = false;
  int count = 0;
  // count runs apart from style, so the two skipped styles leave no hole in the five columns: the
  // number with count 7 stands at x 340, y 60.
  for (int style = 1; style <= 49; ++style) {
    if (style == 46 || style == 47) continue;
    auto& number = Battle::stage->make<DamageNumber>(style, style == DamageNumber::DEATH ? 900 : 97 + 31 * style);
    number.home = {-60.0 + 200 * (count % 5), 8.0 + 52 * (count / 5)};
    ++count;
  }
  run("wait 13");
  shot("numbers");
  Battle::teardown();
}

void statuses() {
  begin();
  int turns = 0;
  // turns runs on from one target to the next, so the values go 1, 2, 3, 4, 1: the first hero gets
  // CHARGE 1 and REGEN 2, the second AUTOLIFE 3.
  auto give = [&](Target& one, std::initializer_list<Status::Id> all) {
    for (Status::Id id : all) one.status[id] = 1 + turns++ % 4;
  };
  give(*Battle::players[0], {Status::CHARGE, Status::REGEN});
  give(*Battle::players[1], {Status::AUTOLIFE});
  give(*Battle::players[2], {Status::DEFEND, Status::MORALE, Status::BRAVE, Status::BLESS, Status::AUTOLIFE});
  give(*Battle::foes[0], {Status::BURN, Status::TIRED, Status::WET});
  give(*Battle::foes[1], {Status::VENOM, Status::DOOM, Status::CURSE, Status::WEAKEN, Status::STUN, Status::SYPHON});
  Battle::players[0]->buffs[Stats::ATTACK] = 130;
  Battle::players[0]->buffs[Stats::DEFENCE] = 80;
  for (Stats::Id id : Stats::STATS) Battle::foes[2]->buffs[id] = 60 + 15 * id;
  Battle::players[1]->realHP /= 6;
  Battle::players[2]->limit = 100;
  Battle::players[0]->limit = 45;
  Battle::SP = 40;
  // Displays and bars are refreshed by hand, as the values were written directly into the targets.
  for (Player* one : Battle::players) one->statusDisplay->update(*one);
  for (Foe* one : Battle::foes) one->statusDisplay->update(*one);
  Battle::foes[0]->realHP /= 2;
  Battle::menu->startTurn();
  Battle::menu->updatePlayerBars();
  Battle::menu->updateFoeBars();
  run("wait 6");
  shot("statuses");
  run("wait 30");
  Battle::menu->showFoeStats(*Battle::foes[1]);
  run("wait 7");
  shot("foe");
  Battle::teardown();
}

// One hero as a slime, one asleep, one in ice.
void mishaps() {
  begin();
  Battle::players[0]->slimify(1);
  // Only the animation is started here; the hero isn't marked dead.
  Battle::players[1]->graphic->animate("die");
  Battle::players[2]->graphic->freeze = true;
  Battle::foes[1]->graphic->freeze = true;
  run("wait 70");
  shot("mishaps");
  Battle::teardown();
}

void awards() {
  begin();
  Battle::goldPool = 1240;
  Battle::experiencePool = 3500;
  Battle::abilityPool = 48;
  Battle::players[1]->dead = true;
  Battle::playerScore = 4000;
  Battle::foeScore = 200;
  // Fifteen items, from places 0, 5, 10 up to 70 of the list, in amounts of 1, 2 and 3 in turn.
  // The list needs at least 71 entries.
  for (std::size_t i = 0; i < 15; ++i) Battle::dropPool.emplace_back(Items::ALL_ITEMS[i * 5], 1 + int(i) % 3);
  Battle::winBattle();
  run("wait 86");
  shot("awards");
  Battle::players[1]->dead = false;
  Battle::teardown();
}

void night() {
  begin();
  Battle::menu->transition("gameover");
  run("wait 150");
  shot("night");
  Battle::teardown();
}

}  // namespace

int main(int count, char** words) {
  if (count < 2) {
    std::cerr << "displays DIRECTORY [LANGUAGE ...]\n";
    return 1;
  }
  static const pilot::TemporaryProfile profile;
  folder = words[1];
  std::filesystem::create_directories(folder);
  Main::start();
  Main::initState();
  // max() gives one round even without a language; words[2] isn't read then, and English is taken.
  for (int i = 2; i < std::max(3, count); ++i) {
    setLanguage(count > 2 ? std::atoi(words[i]) : ENGLISH);
    numbers();
    statuses();
    mishaps();
    awards();
    night();
  }
}
