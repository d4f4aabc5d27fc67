// How heroes, foes and rewards grow with their levels, and whether chances are as high as they say.
#include <algorithm>
#include <functional>

#include "battle_rules.h"
#include "data/constants.h"
#include "data/foe_kinds.h"
#include "data/items.h"
#include "shell/main.h"
#include "state/options.h"
#include "state/progress.h"

namespace {

// ---------------------------------------------------------------- growing

// Replaces the constants of growth, which designers tune now and then, by fixed ones. No two of these are equal, so
// that the test notices if two are mixed up.
struct SteadyPace {
  std::vector<std::pair<double*, double>> constants{
      {&Constants::expGrowth, 1.3},       {&Constants::hpGrowth, 1.15},
      {&Constants::mpGrowth, 1.1},        {&Constants::mpGrowth2, 1.05},
      {&Constants::attackGrowth, 1.12},   {&Constants::defenceGrowth, 1.06},
      {&Constants::evadeGrowth, 1.04},    {&Constants::defaultSummonPower, 6},
      {&Constants::summonGrowth, 1.11},   {&Constants::spmStarting, 20},
      {&Constants::spmGrowth, 4},         {&Constants::ACC_MOD, 1},
      {&Constants::EVA_MOD, 1},           {&Constants::accMul, 1},
      {&Constants::hpGrowthFoe, 1.14},    {&Constants::hpSubFoe, 1.03},
      {&Constants::attackGrowthFoe, 1.2}, {&Constants::evadeGrowthFoe, 1.05},
      {&Constants::evadeSubFoe, 1.02},    {&Constants::goldGrowth, 1.08},
      {&Constants::expGrowth2, 1.13},     {&Constants::apGrowth, 1.09}};
  SteadyPace() { change(); }
  ~SteadyPace() { change(); }
  void change() {
    for (auto& [constant, other] : constants) std::swap(*constant, other);
  }
};

TEST_F(BattleRules, HeroesFoesAndRewardsGrowByTheRules) {
  const SteadyPace pace;
  Main::initState();
  auto told = [](const Target& one, std::initializer_list<double> more) {
    std::string all;
    for (auto id : {Stats::HP, Stats::ATTACK, Stats::MAGIC_ATTACK, Stats::DEFENCE, Stats::MAGIC_DEFENCE,
                    Stats::ACCURACY, Stats::EVADE})
      all += std::to_string(whole(one.base[id])) + ' ';
    for (double number : more) all += ' ' + std::to_string(whole(number));
    return all;
  };

  // Health, attack, magic attack, defence, magic defence, accuracy, evade; magic points, experience for the next level,
  // the party's summon points, summon power.
  Player& zari = *Players::player1;
  for (auto& [level, numbers] : {std::pair(2, "264 8 6 6 5 4 4  24 152 25 6"),
                                 {12, "1070 25 20 12 10 6 6  62 2096 35 8"},
                                 {25, "6583 112 88 26 21 10 11  169 63507 48 12"}}) {
    while (zari.level < level) zari.addExp(int(zari.EXPnext));
    EXPECT_EQ(told(zari, {zari.base[Stats::MP], zari.EXPnext, double(Battle::maxSP), SaveData::summonPower}), numbers)
        << "Zari at level " << level;
  }

  // The same seven statistics; experience, ability points, summon points, gold.
  FoeKind bear = *::Foes::find("BearBrown");
  for (auto& [id, number] : {std::pair(Stats::HP, 100),
                             {Stats::ATTACK, 2},
                             {Stats::MAGIC_ATTACK, 3},
                             {Stats::DEFENCE, 50},
                             {Stats::MAGIC_DEFENCE, 40},
                             {Stats::ACCURACY, 60},
                             {Stats::EVADE, 50}})
    bear.stats[id] = number;
  bear.EXP = 100;
  bear.AP = 20;
  bear.SP = 10;
  bear.gold = 50;
  struct {
    int round, level, becomes;
    const char* numbers;
  } foes[] = {{1, 1, 1, "102 2 3 52 41 63 52  112 21 6 54"},
              {1, 23, 23, "1685 132 198 96 76 184 153  1662 145 10 293"},
              {2, 10, 35, "7109 1535 2303 120 96 310 259  32430 265 12 739"},
              {3, 10, 46, "21707 13166 19749 142 113 428 356  221155 265 15 1723"}};
  for (auto& [round, level, becomes, numbers] : foes) {
    SaveData::questNo = round;
    const Foe foe(bear, level);
    EXPECT_EQ(foe.level, becomes);
    EXPECT_EQ(told(foe, {double(foe.EXP), double(foe.AP), double(foe.SP), double(foe.gold)}), numbers)
        << "a bear of level " << level << " in round " << round;
  }

  // A battle may name the level of a foe for each round.
  waves = {battles::wave({{"SlimeGreen", 8}})};
  waves[0].foes[0].later = {10, 20};
  for (auto [round, level] : {std::pair(1, 8), {2, 35}, {3, 48}}) {
    SaveData::questNo = round;
    Game::foes = &waves;
    Game::startBattle();
    EXPECT_EQ(foe().level, level) << "round " << round;
    Game::endBattle();
  }
}

TEST_F(BattleRules, PercentagesLoseNothing) {
  Player& zari = *Players::player1;
  plain(zari);
  Equip armour;
  armour.stats[Stats::HP] = {15};
  zari.armor = &armour;
  zari.base[Stats::HP] = 860;
  zari.setHP();
  EXPECT_EQ(zari.maxHP, 989);
  plain(zari);
}

TEST_F(BattleRules, ChancesAreAsGoodAsTheySay) {
  pose({&vuza()}, {{"SlimeGreen", 1}});
  Battle::selectedTarget = &foe();
  auto strike = [&](auto change) {
    plain(vuza());
    plain(foe());
    DamageObject hit = blow();
    hit.statusOnly = true;
    change(hit);
    vuza().sendHit(hit);
  };
  struct Case {
    const char* name;
    double percent;
    std::function<bool()> happens;
  };
  const Case cases[] = {
      {"a drop", 30,
       [] {
         Battle::dropPool.clear();
         Battle::addDrops({{Items::find("kiwi"), 30}});
         return !Battle::dropPool.empty();
       }},
      {"wood in a tree", 30,
       [] {
         const auto found = Items::loot("tree");
         return std::count(found.begin(), found.end(), Items::find("wood")) > 0;
       }},
      {"a blow's status", 40,
       [&] {
         strike([](auto& hit) {
           hit.statusEffect = Status::WET;
           hit.statusDegree = 1;
           hit.statusChance = 40;
         });
         return foe().has(Status::WET);
       }},
      {"the venom of a worn sticker at level 3", Equips::find("broccolisticker")->statusChance[2],
       [&] {
         strike([](auto& hit) {
           vuza().flair1 = Equips::find("broccolisticker");
           vuza().flair1->level = 3;
           hit.statusEffect = Status::WEAPON;
           hit.statusDegree = hit.statusChance = 100;
         });
         return foe().has(Status::VENOM);
       }},
      {"what a blow weakens", 40,
       [&] {
         strike([](auto& hit) {
           hit.buffEffect = Stats::EVADE;
           hit.buffDegree = -20;
           hit.buffChance = 40;
         });
         return foe().buffs[Stats::EVADE] < 100;
       }},
      {"the crown's courage at level 2", 20,
       [&] {
         plain(vuza());
         vuza().hat = Equips::find("goldcrown");
         vuza().hat->level = 2;
         vuza().autoStatus();
         return vuza().has(Status::BRAVE);
       }},
  };
  for (const Case& one : cases) {
    int happened = 0;
    for (int i = 0; i < 1000; ++i) {
      happened += one.happens();
      stage::tick();
    }
    EXPECT_NEAR(happened / 10.0, one.percent, 5) << one.name;
  }
}

// Each row compares a foe with one of the same level in the first round, on normal difficulty.
TEST_F(BattleRules, FoesGrowWithTheRoadAndTheDifficulty) {
  using namespace Options;
  struct Case {
    const char* name;
    std::function<void()> change;
    int level;
    double attack, health, evade, experience;
  };
  const Case cases[] = {
      {"without difficulty", [] { difficulty = ZERO; }, 10, 0.25, 5 / 9.0, 1, 1},
      {"epic", [] { difficulty = EPIC; }, 10, 2, 13 / 9.0, 1, 1},
      {"second round", [] { SaveData::questNo = 2; }, 35, 1.3, 1, 1, 4.5},
      {"third round", [] { SaveData::questNo = 3; }, 46, 1.5, 1, 1, 8},
      {"called by another",
       [] {
         SaveData::questNo = 2;
         Foe::spawnedFoe = true;
       },
       10, 1.3, 1, 1, 1},
      {"on the mountain", [] { Global::battleMode = true; }, 11, 1, 1, 1, 0},
      {"endless",
       [] {
         Global::battleMode = Global::endlessBattle = true;
         Global::endlessBattleWave = 12;
       },
       13, 1.5, 10 / 9.0, 0.9, 0},
      {"bulky, yet feeble", [] { bulkyFoes = feebleFoes = true; }, 10, 1, 0.9, 1, 1},
      {"offensive, evasive", [] { offensiveFoes = evasiveFoes = true; }, 10, 1.3, 1, 1.1, 1},
  };
  const FoeKind& bear = *::Foes::find("BearBrown");
  for (const Case& one : cases) {
    const Foe usual(bear, one.level);
    one.change();
    const Foe foe(bear, 10);
    EXPECT_EQ(foe.level, one.level) << one.name;
    EXPECT_NEAR(foe.getStat(Stats::ATTACK) / usual.getStat(Stats::ATTACK), one.attack, 0.001) << one.name;
    EXPECT_NEAR(double(foe.maxHP) / usual.maxHP, one.health, 0.001) << one.name;
    EXPECT_EQ(foe.realHP, foe.maxHP) << one.name;
    EXPECT_NEAR(foe.getStat(Stats::EVADE) / usual.getStat(Stats::EVADE), one.evade, 0.001) << one.name;
    EXPECT_NEAR(double(foe.EXP) / usual.EXP, one.experience, 0.01) << one.name;
    EXPECT_EQ(foe.SP, usual.SP) << one.name;
    clearCheats();
    difficulty = NORMAL;
    SaveData::questNo = 1;
    Global::battleMode = Global::endlessBattle = false;
  }
}

}  // namespace
