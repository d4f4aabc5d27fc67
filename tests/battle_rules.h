// For tests of the rules of battle, which play the real clips.
#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/hit.h"
#include "battle/player.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "data/equips.h"
#include "stage/chance.h"
#include "stage/stage.h"
#include "state/game.h"

class BattleRules : public testing::Test {
 protected:
  void SetUp() override {
    stage::rules.seed(7);
    stage::looks.seed(7);
  }
  void TearDown() override {
    if (Game::mode == Game::BATTLE) Game::endBattle();
  }

  using Band = std::vector<std::pair<std::string, int>>;
  void begin(std::vector<Player*> heroes, const std::vector<Band>& lineUps, int level = 1) {
    Game::party = heroes;
    for (Player* one : heroes)
      while (one->level < level) one->addExp(int(one->EXPnext));
    waves.clear();
    for (const Band& foes : lineUps) waves.push_back(battles::wave(foes));
    Game::foes = &waves;
    Game::startBattle();
  }
  // Both sides stand ready, and nobody acts unless the test says so.
  void pose(std::vector<Player*> heroes, const Band& foes) {
    begin(heroes, {foes});
    settle();
    Battle::end = true;
    stage::tick();
  }
  // Ticks until nobody is busy. False if that takes too long.
  bool settle(int ticks = 3000) {
    for (int i = 0; i < ticks; ++i) {
      while (Battle::menu && Battle::menu->speaking()) Battle::menu->nextText();
      stage::tick();
      if (busy()) continue;
      stage::tick();  // the stage notices it a tick later
      return true;
    }
    return false;
  }
  const stage::Clip* busy() {
    for (auto& clip : Battle::stage->targetMCs)
      if (clip && clip->busy) return clip.get();
    for (auto& clip : Battle::stage->spellMCs)
      if (clip && clip->busy) return clip.get();
    return nullptr;
  }
  static Player& vuza() { return *Players::player4; }
  static Foe& foe(int slot = 0) { return *Battle::foes[slot]; }

  std::vector<battles::Wave> waves;
};

// Attack 10 and defence 4, health 1000, no equipment: a blow of 20 takes 50.
inline void plain(Target& one) {
  one.base.fill(4);
  one.base[Stats::ATTACK] = one.base[Stats::MAGIC_ATTACK] = 10;
  one.base[Stats::HP] = 1000;
  one.level = 22;
  one.hit2HP = 100;
  one.elementalResistance.fill(1);
  one.statusResistance.fill(1);
  one.buffResistance.fill(1);
  one.status.fill(0);
  one.buffs.fill(100);
  one.dead = one.immortal = false;
  if (one.isPlayer) {
    auto& hero = static_cast<Player&>(one);
    hero.weapon = hero.hat = hero.armor = hero.flair1 = hero.flair2 = hero.flair3 = Equips::empty;
  }
  one.setHP();
}

inline DamageObject blow() {
  DamageObject hit;
  hit.damage = 20;
  hit.randomness = hit.critical = 0;
  return hit;
}
