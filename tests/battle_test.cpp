// The rules of battle, played with the real clips: what a hit does, what every effect lands, that every motion ends,
// and that battles come to their end whoever fights whom.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <set>
#include <sstream>

#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/hit.h"
#include "battle/player.h"
#include "battle/rewards.h"
#include "battle/skills.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "data/catalogue.h"
#include "data/constants.h"
#include "pilot/auto_player.h"
#include "pilot/drill.h"
#include "shell/main.h"
#include "stage/chance.h"
#include "stage/log.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/screen.h"

namespace {

class BattleRules : public testing::Test {
 protected:
  void SetUp() override {
    stage::rules.seed(7);
    stage::looks.seed(7);
    logged = stage::logCount();
  }
  void TearDown() override {
    if (Game::mode == Game::BATTLE) Game::endBattle();
    EXPECT_EQ(stage::logCount(), logged) << "something was logged";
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
  // Everybody stands there, and nobody acts but whom the test lets act.
  void pose(std::vector<Player*> heroes, const Band& foes) {
    begin(heroes, {foes});
    settle();
    Battle::end = true;
    stage::tick();
  }
  // Until nobody is busy; false if somebody holds the battle.
  bool settle(int ticks = 3000) {
    for (int i = 0; i < ticks; ++i) {
      while (Battle::menu && Battle::menu->speaking()) Battle::menu->nextText();
      stage::tick();
      if (busy()) continue;
      stage::tick();  // the stage has seen it, too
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
  int logged = 0;
};

// Attack 10 and defence 4, health 1000, no equipment: a blow of 20 takes 50.
void plain(Target& one) {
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

DamageObject blow() {
  DamageObject hit;
  hit.damage = 20;
  hit.randomness = hit.critical = 0;
  return hit;
}

// ---------------------------------------------------------------- one hit

TEST_F(BattleRules, AHitTakesWhatItShould) {
  using Change = std::function<void(DamageObject&, Target & from, Target & to)>;
  using S = Status;
  auto element = [](DamageObject& hit, Element::Id id, int share = 100) {
    hit.element = id, hit.elementDegree = share;
  };
  auto status = [](DamageObject& hit, Status::Id id, int turns, int chance = 100) {
    hit.statusEffect = id, hit.statusDegree = turns, hit.statusChance = chance;
  };
  struct Case {
    const char* name;
    Change change;
    int lost;  // of 1000
    std::vector<std::pair<Status::Id, int>> left = {};
  };
  const Case cases[] = {
      {"plain", [](auto&...) {}, 50},
      {"evaded", [](auto& hit, auto&...) { hit.accuracy = 0; }, 0},
      {"frozen: can't evade, twice as much, thaws",
       [](auto& hit, auto&, auto& to) { hit.accuracy = 0, to.status[S::FREEZE] = 3; },
       100,
       {{S::FREEZE, 0}}},
      {"critical", [](auto& hit, auto&...) { hit.critical = 100; }, 75},
      {"the brave take none", [](auto& hit, auto&, auto& to) { hit.critical = 100, to.status[S::BRAVE] = 1; }, 50},
      {"but when staggered",
       [](auto&, auto&, auto& to) { to.status[S::BRAVE] = to.status[S::STAGGER] = 1; },
       75,
       {{S::STAGGER, 0}}},
      {"the brave strike true", [](auto& hit, auto& from, auto&) { hit.critical = 40, from.status[S::BRAVE] = 1; }, 75},
      {"weak to it",
       [&](auto& hit, auto&, auto& to) { element(hit, Element::FIRE), to.elementalResistance[Element::FIRE] = 2; },
       100},
      {"half of it",
       [&](auto& hit, auto&, auto& to) { element(hit, Element::FIRE, 50), to.elementalResistance[Element::FIRE] = 2; },
       75},
      {"absorbed",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::DARK), to.elementalResistance[Element::DARK] = -1, to.realHP = 900;
       },
       50},
      {"half absorbed",
       [&](auto& hit, auto&, auto& to) { element(hit, Element::DARK, 50), to.elementalResistance[Element::DARK] = -1; },
       0},
      {"thunder on wet",
       [&](auto& hit, auto&, auto& to) { element(hit, Element::THUNDER), to.status[S::WET] = 2; },
       75,
       {{S::WET, 1}}},
      {"fire on wet",
       [&](auto& hit, auto&, auto& to) { element(hit, Element::FIRE), to.status[S::WET] = 2; },
       25,
       {{S::WET, 1}}},
      {"dark on weak",
       [&](auto& hit, auto&, auto& to) { element(hit, Element::DARK), to.status[S::WEAKEN] = 2; },
       75,
       {{S::WEAKEN, 1}}},
      {"holy on cursed",
       [&](auto& hit, auto&, auto& to) { element(hit, Element::HOLY), to.status[S::CURSE] = 2; },
       75,
       {{S::CURSE, 1}}},
      {"earth on tired",
       [&](auto& hit, auto&, auto& to) { element(hit, Element::EARTH), to.status[S::TIRED] = 2; },
       75,
       {{S::TIRED, 1}}},
      {"water puts out",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::WATER, 0), to.status[S::BURN] = to.status[S::BERSERK] = 4;
       },
       50,
       {{S::BURN, 0}, {S::BERSERK, 0}}},
      {"freezes the wet at twice the chance",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::WIND), status(hit, S::FREEZE, 2, 50), to.status[S::WET] = 2;
       },
       50,
       {{S::FREEZE, 2}}},
      {"defending", [](auto&, auto&, auto& to) { to.status[S::DEFEND] = 1; }, 25},
      {"slimed", [](auto&, auto&, auto& to) { to.status[S::SLIME] = 1; }, 100},
      {"defence up", [](auto&, auto&, auto& to) { to.buffs[Stats::DEFENCE] = 160; }, 31},
      {"through it", [](auto& hit, auto&, auto& to) { hit.ignoreDef = true, to.buffs[Stats::DEFENCE] = 160; }, 50},
      {"of a status", [](auto& hit, auto&, auto& to) { hit.statusDamage = true, to.status[S::DEFEND] = 1; }, 200},
      {"berserk", [](auto& hit, auto& from, auto&) { hit.berserkable = true, from.status[S::BERSERK] = 3; }, 125},
      {"morale", [](auto& hit, auto&, auto& to) { hit.damage = 9000, to.status[S::MORALE] = 1; }, 999},
      {"morale below half",
       [](auto& hit, auto&, auto& to) { hit.damage = 9000, to.status[S::MORALE] = 1, to.realHP = 480; }, 1000},
      {"immortal", [](auto&, auto&, auto& to) { to.immortal = true; }, 0},
      {"immortal against death",
       [&](auto& hit, auto&, auto& to) { to.immortal = true, status(hit, S::DEATH, 1, 9999); }, 0},
      {"death", [&](auto& hit, auto&...) { status(hit, S::DEATH, 1); }, 1000},
      {"death on the blessed", [&](auto& hit, auto&, auto& to) { status(hit, S::DEATH, 1), to.status[S::BLESS] = 1; },
       50},
      {"doom stays as it was",
       [&](auto& hit, auto&, auto& to) { status(hit, S::DOOM, 5), to.status[S::DOOM] = 2; },
       50,
       {{S::DOOM, 2}}},
      {"at most nine turns",
       [&](auto& hit, auto&, auto& to) { status(hit, S::VENOM, 6), to.status[S::VENOM] = 5; },
       50,
       {{S::VENOM, 9}}},
      {"only a status", [&](auto& hit, auto&...) { hit.statusOnly = true, status(hit, S::WET, 2); }, 0, {{S::WET, 2}}},
      {"without end", [](auto& hit, auto&...) { hit.damage = INFINITY, hit.accuracy = 0; }, 1000},
      {"without end, with morale", [](auto& hit, auto&, auto& to) { hit.damage = INFINITY, to.status[S::MORALE] = 1; },
       999},
  };
  pose({&vuza()}, {{"SlimeGreen", 1}});
  Battle::selectedTarget = &foe();
  Battle::targetType = Target::ONE_ENEMY;
  for (const Case& one : cases) {
    plain(vuza()), plain(foe());
    DamageObject hit = blow();
    one.change(hit, vuza(), foe());
    vuza().sendHit(hit);
    EXPECT_EQ(1000 - foe().realHP, one.lost) << one.name;
    for (auto& [id, turns] : one.left) EXPECT_EQ(foe().status[id], turns) << one.name << ", " << value(id);
    settle();
  }
}

TEST_F(BattleRules, AHitVisitsItsTargetsInTurn) {
  pose({&vuza(), Players::player1, Players::player2}, {{"SlimeGreen", 1}, {"SlimeGreen", 1}, {"SlimeGreen", 1}});
  for (Player* one : Battle::players) plain(*one);
  for (Foe* one : Battle::foes) plain(*one);
  auto lost = [](auto& side) {
    std::string all;
    for (auto* one : side) all += " " + std::to_string(1000 - one->realHP), one->realHP = 1000;
    return all;
  };
  Battle::selectedTarget = &foe(1);
  Battle::targetType = Target::CENTER_ENEMY;
  vuza().sendHit(blow());
  EXPECT_EQ(lost(Battle::foes), " 16 50 16");
  Battle::targetType = Target::ALL;
  foe().sendHit(blow());
  // Among their own, foes of this level lose less and heroes more.
  EXPECT_EQ(lost(Battle::foes) + lost(Battle::players), " 41 41 41 50 50 50");
  Battle::targetType = Target::ALL_ALLY;
  vuza().sendHit(blow());
  EXPECT_EQ(lost(Battle::players), " 60 60 60");
}

TEST_F(BattleRules, StatusesDoTheirWorkAndFade) {
  pose({&vuza()}, {{"SlimeGreen", 1}});
  plain(vuza());
  vuza().hit2HP = 50;
  vuza().status[Status::WEAKEN] = 3;
  vuza().status[Status::VENOM] = 2;
  vuza().negativeEffects();
  EXPECT_NEAR(vuza().realHP, 940, 4);
  EXPECT_EQ(vuza().buffs[Stats::ATTACK], 95);  // falls by 10 and comes back by 5
  for (int i = 0; i < 2; ++i) vuza().negativeEffects();
  EXPECT_EQ(vuza().buffs[Stats::ATTACK], 85);
  EXPECT_FALSE(vuza().has(Status::VENOM) || vuza().has(Status::WEAKEN));
  vuza().status[Status::REGEN] = 1;
  int before = vuza().realHP = 300;
  vuza().positiveEffects();
  EXPECT_NEAR(vuza().realHP - before, 333, 17);
  settle();
  vuza().status[Status::DOOM] = 3;
  for (int i = 0; i < 3; ++i) {
    EXPECT_FALSE(vuza().dead);
    vuza().negativeEffects();
  }
  EXPECT_TRUE(vuza().dead);
}

// ---------------------------------------------------------------- what effects land

// Name, hits in one cast, and the strength that takes the place of the record's for a foe and for a dark double.
constexpr char EFFECTS[] = R"(
tremor 1 28, quake 1 45, cataclysm 1 75, fume 1 28, eruption 1 65, tundra 1 30, iceberg 1 75, nettle 1 30, blade 1,
seiken 1 75, ragnarok 5, luckystar 1, starshower 4, fire 1 22, fireball 1 40, firestorm 3 28 100, thunder 1 25,
thunderbolt 3 40, thunderstorm 5 25, ice 1 20, iceshard 1 50, icestorm 3 26 100, shine 1 26, judgement 1 120,
spectrum 1, pulse 1 25, pulsar 1 60 120, genesis 1 80, snipe 1, flameshot 1 20, flameburst 1 32, bullethell 4 70 120,
plasma 2, plasmawave 1, plasmacross 1 42 120, poisongas 3 0 45, tankgun 8, darkblast 1 25,
antimatter 1 80, oblivion 5, nuke 1 0 250, gust 1 22, whirlwind 1 44, hurricane 1 24 80, log 1 30, lumber 3 80,
ivy 1 22, vines 1 45, aquaarrow 1, frostarrow 1 55 130, sparkarrow 1 60 130, soularrow 1, piercingshot 1 30,
comboshot 3 45, arrowrain 3 26 100, motherearth 1 0 180, oak 9, catsword 1, coalbat 1, icesprite 1, cacti 3 50,
narwhal 1, squid 1, thunderblast 1 45, mammothslam 1, stalactite 3 100, gazer 1, bear 1, kittenkart 1,
iceneedle 1 55, dragon 1, idols 5, bombslime 1, praetorian 4, protector 1, doomsday 1 250, bluebolt 1 22,
minimissiles 1 40, glitter 1, godblast 1 70, icespike 1, death 1, stonefist 1, tentacles 3, mushrooms 1, freeze 1,
plantspikes 3, godtentacles 3, godblades 1, thunderballs 5, plantspikes2 3, razorleaf 2, poisoncloud 1,
dragonflame 1, deathspike 1 40, evilspikes 6, blackspikes 3, thedead 1, spears 4, bones 1, ink 1, bulbblast 1,
bulbsplash 1, rockfall 3 40, ember 1 20, fireblast 1 30, firecrystals 3, haunt 1 35, snow 1 12, snowblast 1 50,
acid 1, teradrill 1 36, rapture 1, blackhole 1 160 250, ion 1 75 180, sawblade 1, sawblades 3, geyser 1 30,
flood 1 60, hellfire 1 45, firespin 1 45, icicles 2 80, blizzard 1 45, spark 1 35, bigspark 1 50, plasmacage 1 35,
toxic 1, bamboo 5, gaiaglow 1 24, gaiabloom 1 40, gaiablossom 1 30 60, sanddune 1 60, airwave 1, shockwave 1 26,
powermetal 1, bubbles 1 24, bubbleblast 1 15, blast 1 42, bigblast 1 40, holyfire 1 50, talisman 1 20,
darkflare 1 45, sacrifice 1 70, fright 1, screamer 1, tsunami 1 100, deathmetal 1, annihilate 1 0 150,
criticalshot 1 0 220, abzero 1 100, supernova 1 180, hail 3
)";

// Those that read a record of another name.
std::string recordOf(const std::string& effect) {
  static const std::map<std::string, std::string> others{
      {"cacti", "cactus"},     {"thunderblast", "elemental"}, {"stalactite", "mammothstomp"},
      {"iceneedle", "wraith"}, {"godblast", "bigblast"},      {"doomsday", "cosmicmonolith"},
      {"oak", "mightyoak"}};
  auto found = others.find(effect);
  return found == others.end() ? effect : found->second;
}

TEST_F(BattleRules, EveryEffectLandsItsHits) {
  std::vector<Spell> before = Spells::all();
  for (Spell& spell : Spells::all()) {
    spell.randomness = spell.critical = 0;
    spell.buffChance.clear();
    spell.level = 1;
  }
  pose({&vuza(), Players::player1, Players::player3}, {{"SlimeGreen", 1}, {"SlimeGreen", 1}, {"SlimeGreen", 1}});
  // Health that no hit can end, and no status to disturb the sum.
  auto ready = [](Target& one, bool struck) {
    plain(one);
    one.base[Stats::HP] = 1e9;
    one.base[Stats::ATTACK] = one.base[Stats::MAGIC_ATTACK] = 1000;
    one.base[Stats::DEFENCE] = one.base[Stats::MAGIC_DEFENCE] = 1;
    one.base[Stats::ACCURACY] = 1000;
    one.base[Stats::EVADE] = 1;
    one.setHP();
    one.status[Status::BLESS] = 9;
    one.status[Status::BRAVE] = struck ? 9 : 0;
  };
  auto clipOf = [](const std::string& effect) -> const Timeline* {
    for (const Timeline& clip : Clips::all())
      for (const Script& script : clip.scripts)
        for (const Step& step : script)
          if (clip.kind == Timeline::effect && step.op == Op::skill && step.name.text() == effect) return &clip;
    return nullptr;
  };
  std::istringstream rows(EFFECTS);
  for (std::string row; std::getline(rows, row, ',');) {
    std::istringstream in(row);
    std::string name;
    int hits = 0;
    double foes = 0, doubles = 0;
    if (!(in >> name >> hits)) continue;
    in >> foes >> doubles;
    const Timeline* clip = clipOf(name);
    if (!clip) {
      ADD_FAILURE() << "nobody lands " << name;
      continue;
    }
    Spell& record = *Spells::find(recordOf(name));
    for (int who = 0; who < 3; ++who) {
      const bool byHero = who == 0;
      for (Player* one : Battle::players) ready(*one, !byHero);
      for (Foe* one : Battle::foes) ready(*one, byHero), one->zombieMode = false;
      Target& user = byHero ? static_cast<Target&>(vuza()) : foe();
      Target& struck = byHero ? static_cast<Target&>(foe()) : vuza();
      user.zombieMode = who == 2;
      Battle::currentPlayer = byHero ? &vuza() : nullptr;
      Battle::selectedTarget = &struck;
      Battle::selectedSkill = &record;
      Battle::targetType = Target::ONE_ENEMY;
      Skills::setUser(&user);
      SpellMC::cast(clip->name.text(), &user);
      int landed = 0;
      double lost = 0;
      for (int health = struck.realHP, i = 0; i < 3000 && busy(); ++i) {
        while (Battle::menu->speaking()) Battle::menu->nextText();
        stage::tick();
        if (struck.realHP < health) ++landed, lost += health - struck.realHP;
        health = struck.realHP;
      }
      stage::tick();
      double expected = record.damage[0] * (name == "rockfall" && byHero ? 3 : 1);
      if (!byHero && foes) expected = foes;
      if (who == 2 && doubles) expected = doubles;
      const char* caster = byHero ? "a hero" : who == 1 ? "a foe" : "a double";
      EXPECT_EQ(landed, hits) << name << " by " << caster;
      EXPECT_NEAR(lost / 1000, expected, expected * 0.06) << name << " by " << caster;
    }
  }
  Spells::all() = before;
}

// ---------------------------------------------------------------- growing

// The pace of the game is tuned now and then. The tables below reckon with one that stays, in which no two things grow
// alike.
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

  // Health, attack, magic, defence against both, accuracy, evasion; magic points, experience to the next level; the
  // party's summon points and the strength of what it summons.
  Player& zari = *Players::player1;
  for (auto& [level, numbers] : {std::pair(2, "264 8 6 6 5 4 4  24 152 25 6"),
                                 {12, "1070 25 20 12 10 6 6  62 2096 35 8"},
                                 {25, "6583 112 88 26 21 10 11  169 63507 48 12"}}) {
    while (zari.level < level) zari.addExp(int(zari.EXPnext));
    EXPECT_EQ(told(zari, {zari.base[Stats::MP], zari.EXPnext, double(Battle::maxSP), SaveData::summonPower}), numbers)
        << "Zari at level " << level;
  }

  // The same, then experience, ability points, summon points and gold.
  FoeKind bear = *::Foes::find("BearBrown");
  for (auto& [id, number] : {std::pair(Stats::HP, 100),
                             {Stats::ATTACK, 2},
                             {Stats::MAGIC_ATTACK, 3},
                             {Stats::DEFENCE, 50},
                             {Stats::MAGIC_DEFENCE, 40},
                             {Stats::ACCURACY, 60},
                             {Stats::EVADE, 50}})
    bear.stats[id] = number;
  bear.EXP = 100, bear.AP = 20, bear.SP = 10, bear.gold = 50;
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

  // A place on the road may have a level of its own for each round.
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

TEST_F(BattleRules, ChancesAreAsGoodAsTheySay) {
  pose({&vuza()}, {{"SlimeGreen", 1}});
  Battle::selectedTarget = &foe();
  auto strike = [&](auto change) {
    plain(vuza()), plain(foe());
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
         strike([](auto& hit) { hit.statusEffect = Status::WET, hit.statusDegree = 1, hit.statusChance = 40; });
         return foe().has(Status::WET);
       }},
      {"what a blow weakens", 40,
       [&] {
         strike([](auto& hit) { hit.buffEffect = Stats::EVADE, hit.buffDegree = -20, hit.buffChance = 40; });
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
    for (int i = 0; i < 1000; ++i) happened += one.happens(), stage::tick();
    EXPECT_NEAR(happened / 10.0, one.percent, 5) << one.name;
  }
}

// Each foe beside one of the same level in the first round of the story, on normal difficulty.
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
      {"called by another", [] { SaveData::questNo = 2, Foe::spawnedFoe = true; }, 10, 1.3, 1, 1, 1},
      {"on the mountain", [] { Global::battleMode = true; }, 11, 1, 1, 1, 0},
      {"endless", [] { Global::battleMode = Global::endlessBattle = true, Global::endlessBattleWave = 12; }, 13, 1.5,
       10 / 9.0, 0.9, 0},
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

// ---------------------------------------------------------------- what isn't a plain hit

TEST_F(BattleRules, FoodDoesWhatItsKindAndItsPictureSay) {
  pose({&vuza(), Players::player1}, {{"SlimeGreen", 1}});
  struct Case {
    const char* item;
    int health, magic, limit;  // of 1000, 100, 100
    int healthAfter, magicAfter, limitAfter;
    bool works;
    std::pair<Stats::Id, int> change = {Stats::ATTACK, 100};
  };
  const Case cases[] = {
      {"kiwi", 100, 50, 0, 400, 50, 0, true},
      {"kiwi", 1000, 50, 0, 1000, 50, 0, false},
      {"muffin", 100, 20, 0, 100, 70, 0, true},
      {"chicken", 1000, 20, 0, 1000, 100, 0, true},
      {"chicken", 1000, 100, 0, 1000, 100, 0, false},
      {"beer", 100, 50, 0, 100, 50, 0, true, {Stats::ATTACK, 170}},
      {"softdrink", 100, 50, 0, 100, 50, 0, true, {Stats::ACCURACY, 170}},
      {"energydrink", 100, 50, 0, 100, 50, 0, true, {Stats::EVADE, 170}},
      {"milk", 100, 50, 0, 100, 50, 0, true, {Stats::MAGIC_ATTACK, 170}},
      {"orangejuice", 1000, 50, 0, 1500, 50, 0, true, {Stats::HP, 170}},
      {"sauce", 100, 50, 30, 100, 50, 100, true},
      {"sauce", 100, 50, 100, 100, 50, 100, false},
  };
  Player& eater = vuza();
  for (const Case& one : cases) {
    plain(eater);
    eater.base[Stats::MP] = 100;
    eater.setHPMP();
    eater.realHP = one.health, eater.realMP = one.magic, eater.limit = one.limit;
    Battle::selectedSkill = Items::find(one.item);
    EXPECT_EQ(eater.eatItem(), one.works) << one.item;
    EXPECT_TRUE(settle()) << one.item;
    EXPECT_EQ(eater.realHP, one.healthAfter) << one.item;
    EXPECT_EQ(eater.realMP, one.magicAfter) << one.item;
    EXPECT_EQ(eater.limit, one.limitAfter) << one.item;
    EXPECT_EQ(eater.buffs[one.change.first], one.change.second) << one.item;
  }
  // Whoever serves in the right clothes doubles it.
  plain(eater);
  eater.realHP = 100;
  Battle::currentPlayer = Players::player1;
  Players::player1->armor = Equips::casualshirt;
  Battle::selectedSkill = Items::find("kiwi");
  eater.eatItem();
  EXPECT_EQ(eater.realHP, 700);
}

TEST_F(BattleRules, SomeEffectsDoMoreThanHit) {
  std::vector<Player*> heroes{&vuza(), Players::player1, Players::player2, Players::player3};
  pose(heroes, {{"SlimeGreen", 1}, {"BearBrown", 1}});
  const std::vector<Spell> before = Spells::all();
  for (Spell& spell : Spells::all()) spell.randomness = spell.critical = 0, spell.level = 1;
  Player &zari = *Players::player1, &waiting = *Players::player3;
  using S = Status;
  struct Case {
    const char* effect;
    bool byHero, onHero;
    std::function<void()> prepare;
    std::function<double()> outcome;
    double expected;
  };
  auto lost = [&] { return 1e6 - foe().realHP; };
  const Case cases[] = {
      {"teradrill", true, false, [&] { foe().buffs[Stats::DEFENCE] = foe().buffs[Stats::MAGIC_DEFENCE] = 50; }, lost,
       0},
      {"soularrow", true, false, [&] { foe().buffs[Stats::EVADE] = 150, vuza().buffs[Stats::ATTACK] = 160; },
       [&] { return vuza().buffs[Stats::EVADE] + vuza().buffs[Stats::ATTACK]; }, 310},
      {"manadrain", false, true, [&] { vuza().realMP = 7; }, [&] { return vuza().realMP; }, 3},
      {"manadrain", false, true, [&] { vuza().realMP = 7, foe().isHard = true; }, [&] { return vuza().realMP; }, 1},
      {"genesis", true, false, [&] { waiting.dead = true, waiting.realHP = 0; },
       [&] { return 10 * !waiting.dead + zari.status[S::AUTOLIFE]; }, 15},
      {"ancientmonolith", true, false, [&] { zari.dead = true, vuza().status[S::DEFEND] = 3; },
       [&] { return 10 * vuza().status[S::DEFEND] + zari.status[S::DEFEND] + waiting.status[S::DEFEND]; }, 10},
      {"revive", true, true, [] {}, [&] { return vuza().status[S::AUTOLIFE]; }, 3},
      {"guardian", false, false, [] {}, [&] { return foe().buffs[Stats::DEFENCE] + foe().buffs[Stats::EVADE]; }, 275},
      {"sacrifice", true, false, [&] { vuza().status[S::MORALE] = vuza().status[S::CURSE] = 3; },
       [&] { return 10 * vuza().dead + vuza().status[S::MORALE] + vuza().status[S::CURSE]; }, 10},
      {"sacrifice", true, false, [&] { vuza().status[S::CURSE] = 3, vuza().status[S::AUTOLIFE] = 1; },
       [&] { return 10 * vuza().dead + vuza().status[S::CURSE]; }, 13},
      {"remedy", false, false, [&] { foe().realHP = 1, foe().hit2HP = 9; },
       [&] { return std::round(foe().realHP / 1e5); }, 2},
      {"snow", false, true, [] {}, [&] { return foe(1).realHP < 1e6 && zari.realHP < 1e6; }, 1},
  };
  for (const Case& one : cases) {
    for (Target* all : std::initializer_list<Target*>{heroes[0], heroes[1], heroes[2], heroes[3], &foe(0), &foe(1)}) {
      plain(*all);
      all->base[Stats::HP] = 1e6;
      all->setHP();
    }
    foe().isHard = false;
    Battle::selectedTarget = one.onHero ? static_cast<Target*>(&vuza()) : &foe();
    Battle::targetType = Target::ONE_ENEMY;
    if (one.byHero) Battle::selectedSkill = Spells::find(one.effect);
    Skills::setUser(one.byHero ? static_cast<Target*>(&vuza()) : &foe());
    one.prepare();
    Skills::land(one.effect);
    EXPECT_EQ(one.outcome(), one.expected) << one.effect;
    settle();
  }
  Spells::all() = before;
}

// Whom help reaches, and what it changes. It is meant for Zari; Duzeror stands beside her, and Zeviz waits.
TEST_F(BattleRules, HelpReachesWhomItShould) {
  Player &zari = *Players::player1, &duzeror = *Players::player2, &zeviz = *Players::player3;
  pose({&vuza(), &zari, &duzeror, &zeviz}, {{"SlimeGreen", 1}});
  const std::vector<Spell> before = Spells::all();
  for (Spell& spell : Spells::all()) spell.randomness = 0, spell.level = 1;
  // Everybody is hurt, poisoned and heavy on his feet.
  auto hurt = [](Player& one) {
    plain(one);
    one.base[Stats::MAGIC_ATTACK] = 50;
    one.realHP = 100;
    one.status[Status::VENOM] = 2;
    one.buffs[Stats::EVADE] = 80;
  };
  auto changes = [](const Player& one) {
    std::string all = one.dead ? " asleep" : "";
    if (const long now = std::lround(one.realHP / 100.0); now > 1) all += " health=" + std::to_string(now * 100);
    for (auto id : Buff::BUFFS)
      if (const int now = int(one.buffs[id]); now != (id == Stats::EVADE ? 80 : 100))
        all += " " + std::string(value(id)) + "=" + std::to_string(now);
    for (int id = 0; id < Status::COUNT; ++id)
      if (const int turns = one.status[std::size_t(id)]; turns != (id == Status::VENOM ? 2 : 0))
        all += " " + std::string(value(Status::Id(id))) + "=" + std::to_string(turns);
    return all;
  };
  struct {
    const char *help, *hers, *others;
    bool asleep = false;
  } cases[] = {
      {"heal", " health=700", ""},
      {"healmore", " health=300", " health=300"},
      {"healmore", " asleep", " health=300", true},
      {"renew", " health=600", ""},
      {"remedy", " health=1000 bless=3", ""},
      {"kyun", " health=900 attack=120 magicAttack=120 defence=120 magicDefence=120 venom=0",
       " health=900 attack=120 magicAttack=120 defence=120 magicDefence=120 venom=0"},
      {"cleanse", " evade=100 venom=0", ""},
      {"purify", " venom=0", " venom=0"},
      {"revive", " auto-revive=3", ""},
      {"revive", "", "", true},
      {"coffee", " health=300", "", true},
      {"barrier", " magicDefence=130", " magicDefence=130"},
      {"protect", " defence=130", " defence=130"},
      {"reflex", " evade=100", " evade=100"},
      {"guardian", " defence=130 magicDefence=130 evade=95", ""},
      {"lockon", " accuracy=140", ""},
      {"bless", " magicAttack=140", ""},
      {"temper", " attack=140 brave=3", ""},
      {"slimebunny", " regenerate=5", " regenerate=5"},
  };
  for (auto& [help, hers, others, asleep] : cases) {
    for (Player* one : {&vuza(), &zari, &duzeror, &zeviz}) hurt(*one);
    if (asleep) zari.dead = true, zari.realHP = 0;
    Player& helper = help == std::string_view("kyun") ? duzeror : vuza();
    Battle::currentPlayer = &helper;
    Battle::selectedTarget = &zari;
    if (help == std::string_view("coffee")) helper.useItem(Items::find(help));
    else helper.useSkill(Spells::find(help));
    EXPECT_TRUE(settle()) << help;
    EXPECT_EQ(changes(zari), hers) << help;
    EXPECT_EQ(changes(duzeror), others) << help << ", who stands beside her";
    EXPECT_EQ(changes(zeviz), others) << help << ", who waits";
  }
  Spells::all() = before;
}

// Health that comes back for each point that the foe has lost.
TEST_F(BattleRules, DrainingGivesBackAShare) {
  pose({&vuza(), Players::player1}, {{"SlimeGreen", 1}});
  struct {
    Player& hero;
    const char *weapon, *skill;
    double share;
  } cases[] = {{*Players::player1, "silverblade", "attack1", 0},
               {*Players::player1, "silverblade", "drain", 2 / 3.0},
               {*Players::player1, "bloodblade", "attack1", 1 / 3.0},
               {vuza(), "silverfang", "piercingshot", 1 / 3.0}};
  for (auto& [hero, weapon, skill, share] : cases) {
    for (Target* one : std::initializer_list<Target*>{&hero, &foe()}) {
      plain(*one);
      one->base[Stats::HP] = 1e6;
      one->setHP();
    }
    hero.weapon = Equips::find(weapon);
    hero.base[Stats::ATTACK] = 100, hero.base[Stats::ACCURACY] = 1000;
    hero.realHP = 1000;
    hero.startTurn();
    Battle::currentPlayer = &hero;
    Battle::selectedTarget = &foe();
    hero.useSkill(Spells::find(skill));
    EXPECT_TRUE(settle());
    const int lost = foe().maxHP - foe().realHP;
    EXPECT_GT(lost, 300) << skill;
    EXPECT_NEAR(hero.realHP - 1000, lost * share, 2) << skill << " with " << weapon;
  }
}

TEST_F(BattleRules, WhoStrikesRunsUpToHisTarget) {
  Player& zari = *Players::player1;
  pose({&zari}, {{"BearBrown", 1}});
  auto comesNear = [&](Target& runner, Target& struck) {
    double nearest = 1000;
    for (; busy(); stage::tick())
      nearest = std::min(nearest, std::abs(runner.graphic->getX(2) - struck.graphic->getX(2)));
    return nearest < 100;
  };
  Battle::currentPlayer = &zari;
  Battle::selectedTarget = &foe();
  zari.useSkill(zari.skillsLimit[0]);
  EXPECT_TRUE(comesNear(zari, foe()));
  foe().takeTurn(*foe().kind.outcome(0));
  EXPECT_TRUE(comesNear(foe(), zari));
}

// Whoever runs away takes nothing along, and leaves behind what was done to him.
TEST_F(BattleRules, NothingOutlastsAFlight) {
  begin({&vuza(), Players::player1}, {{{"SlimeGreen", 1}, {"SlimeGreen", 1}}});
  settle();
  const int money = SaveData::money, points = vuza().AP;
  foe().graphic->animate("die");
  settle();
  ASSERT_GT(Battle::experiencePool, 0);
  vuza().realHP = 50, vuza().limit = 40;
  vuza().status[Status::VENOM] = Players::player1->status[Status::STUN] = 9;
  vuza().buffs[Stats::ATTACK] = 50;
  pilot::command("tactics", Spells::flee);
  for (int i = 0; i < 300 && Game::mode == Game::BATTLE; ++i) stage::tick();
  EXPECT_NE(Game::mode, Game::BATTLE);
  EXPECT_FALSE(Game::win);
  for (const Player* one : {&vuza(), Players::player1}) {
    EXPECT_EQ(one->status, Status::getStatusHolder(0));
    EXPECT_EQ(one->buffs, Buff::getBuffHolder());
    EXPECT_EQ(one->EXP, 0);
  }
  EXPECT_EQ(vuza().realHP, 50);
  EXPECT_EQ(vuza().limit, 40);
  EXPECT_EQ(SaveData::money, money);
  EXPECT_EQ(vuza().AP, points);
}

// ---------------------------------------------------------------- every motion ends

TEST_F(BattleRules, EveryMotionLetsTheBattleGoOn) {
  auto refresh = [](Target& one) {
    one.status.fill(0);
    one.status[Status::BLESS] = 9;
    one.dead = false;
    one.immortal = one.isPlayer;
    one.setHP();
  };
  auto plays = [&](Target& one, std::string_view label, bool held = false) {
    for (Player* hero : Battle::players) refresh(*hero);
    refresh(one);
    Skills::setUser(&one);
    Battle::selectedTarget = one.isPlayer ? static_cast<Target*>(&foe()) : Battle::players[0];
    Battle::currentPlayer = one.isPlayer ? static_cast<Player*>(&one) : nullptr;
    Battle::selectedSkill = Spells::find("attack1");
    if (label.starts_with("item")) Battle::selectedSkill = Items::find("kiwi");
    one.graphic->getXY();
    one.graphic->animate(label);
    EXPECT_EQ(!settle(800), held) << one.graphicType << " plays " << label;
    if (one.graphic->busy) one.graphic->animate("intro"), settle();
    EXPECT_TRUE(one.dead || one.graphic->x == one.graphic->ox) << one.graphicType << " after " << label;
  };

  // Heroes, and one as a slime. Those who leave stay busy until they are called back or replaced.
  pose({&vuza(), Players::player1, Players::player2}, {{"SlimeGreen", 5}});
  const std::set<std::string_view> leaves{"hide", "dragout", "jump"}, others{"stand", "equip2", "magic4"};
  for (Player* hero : std::vector(Battle::players))
    for (auto& [label, frame] : hero->graphic->timeline.labels)
      if (!others.count(label.text())) plays(*hero, label.text(), leaves.count(label.text()));
  vuza().slime = Player::SLIME_FORM;
  vuza().createSlimeGraphic();
  for (const char* label : {"hit", "hit2", "heal", "evade", "freeze", "defhit", "itemcatch", "intro2", "dragin"})
    plays(vuza(), label);
  Game::endBattle();

  // Each kind: all that its turns come to, and all that can be done to it.
  for (auto difficulty : {Options::NORMAL, Options::EPIC}) {
    Options::difficulty = difficulty;
    for (const FoeKind& kind : Foes::kinds()) {
      std::vector<std::string_view> labels{"hit", kind.hit2Anim, "evade", "heal"};
      if (kind.hit3HP) labels.push_back(kind.hit3Anim);
      if (kind.clip->frame("freeze")) labels.push_back("freeze");
      if (!kind.immortal) labels.push_back(kind.dieAnim);
      pose({&vuza(), Players::player1, Players::player2}, {{std::string(kind.name.text()), 5}});
      for (std::string_view label : labels) plays(foe(), label);
      for (const FoeKind::Outcome& outcome : kind.outcomes) {
        if (outcome.then) continue;  // the burrowed wait for another's call
        foe().gone = false;
        plays(foe(), outcome.motion.text());
      }
      Game::endBattle();
    }
  }
}

// ---------------------------------------------------------------- whole battles

TEST_F(BattleRules, ThreeWavesUntilVictory) {
  begin({&vuza(), Players::player1}, {{{"SlimeGreen", 1}}, {{"SlimeGreen", 1}, {"BatFluffy", 1}}, {{"BushGreen", 1}}},
        8);
  for (int i = 0; i < 30000 && Game::mode == Game::BATTLE; ++i) pilot::playBattle(), stage::tick();
  EXPECT_TRUE(Game::win);
  EXPECT_EQ(SaveData::foesDefeated, 4);
  EXPECT_GT(vuza().EXP, 0);
  EXPECT_EQ(Game::party.size(), 2u);
}

// Vuza alone, at level 1, in the hands of somebody who has only found the attack button.
TEST_F(BattleRules, AChildWinsTheFirstFights) {
  int won = 0, fought = 0;
  for (int seed = 1; seed <= 20; ++seed)
    for (auto& [number, waves] : Screens::find(27)->battles) {
      Main::initState();
      stage::rules.seed(std::uint64_t(seed));
      Game::foes = &waves;
      Game::startBattle();
      while (Game::mode == Game::BATTLE) {
        pilot::takeRewards();
        if (Battle::menu && Battle::menu->speaking()) Battle::menu->nextText();
        if (Battle::menu && Battle::menu->turnStarted)
          pilot::command("attack", vuza().skillsLimit[0], Battle::randomFoe());
        stage::tick();
      }
      ++fought;
      won += Game::win;
    }
  EXPECT_GT(fought, 0);
  EXPECT_EQ(won, fought);
}

TEST_F(BattleRules, AnEndlessBattleCountsItsWaves) {
  Global::battleMode = true;
  SaveData::endlessBattlesScore = 0;
  Game::party = {&vuza()};
  Game::foes = &battles::endlessMarathon();
  Game::startBattle();
  for (int wave = 1; wave <= 11; ++wave) {
    EXPECT_EQ(Global::endlessBattleWave, wave);
    EXPECT_EQ(SaveData::endlessBattlesScore, wave - 1);
    settle();
    for (int i = 0; i < 50 && Global::endlessBattleWave == wave; ++i) {
      for (Foe* one : std::vector(Battle::foes))
        if (!one->gone) one->graphic->animate(one->dieAnim);
      settle();
      if (Battle::menu->turnStarted) pilot::command("tactics", Spells::skip);
    }
  }
  EXPECT_TRUE(Medals::find("endlessbattles1")->unlocked);
  battles::generateEndlessBattleWave(false);
  EXPECT_EQ(Global::endlessBattleWave, 12);
}

// Burning, regeneration and those who wait have their moment in each round.
TEST_F(BattleRules, ARoundGoesInItsOrder) {
  begin({&vuza(), Players::player1, Players::player2, Players::player3}, {{{"SlimeGreen", 1}}});
  settle();
  for (Target* one :
       std::initializer_list<Target*>{&vuza(), Players::player1, Players::player2, Players::player3, &foe()}) {
    plain(*one);
    one->immortal = true;
    one->status[Status::CURSE] = one->status[Status::MORALE] = 5;
  }
  Player& waiting = *Players::player3;
  waiting.realHP = 100;
  std::string story;
  for (int phase = 0, turn = 0; turn < 3; ++turn) {
    pilot::command("tactics", Spells::skip);
    for (int i = 0; i < 3000 && !Battle::menu->turnStarted; ++i) {
      while (Battle::menu->speaking()) Battle::menu->nextText();
      stage::tick();
      if (phase == Battle::turnPhase) continue;
      phase = Battle::turnPhase;
      for (const Target* one : std::initializer_list<Target*>{&vuza(), &foe(), &waiting})
        story += std::to_string(one->status[Status::CURSE]) + std::to_string(one->status[Status::MORALE]) + " ";
      story += std::to_string(waiting.realHP) + ", ";
    }
  }
  EXPECT_EQ(story, "45 54 45 100, 44 44 44 300, 44 44 44 300, ");
}

TEST_F(BattleRules, SurprisesChangeWhoMayAct) {
  for (bool surprised : {true, false}) {
    Options::surpriseAttack = surprised, Options::preemptiveStrike = !surprised;
    begin({&vuza(), Players::player1}, {{{"SlimeGreen", 1}}, {{"SlimeGreen", 1}}});
    EXPECT_FALSE(vuza().turnTaken);
    settle();
    foe().graphic->animate("die");
    pilot::command("tactics", Spells::skip);
    while (Battle::wave < 2) stage::tick();
    EXPECT_EQ(vuza().turnTaken, surprised);
    EXPECT_EQ(Players::player1->turnTaken, surprised);
    Game::endBattle();
  }
}

TEST_F(BattleRules, WhoCountersLastStrikesFirst) {
  Player &zari = *Players::player1, &duzeror = *Players::player2;
  begin({&vuza(), &zari, &duzeror}, {{{"SlimeGreen", 1}, {"SlimeGreen", 1}}});
  settle();
  vuza().weapon = Equips::find("silverfang");
  duzeror.weapon = Equips::find("wreckingrod");
  for (Foe* one : Battle::foes) one->immortal = true;
  for (Player* one : Battle::players) one->lastAttacker = &foe(), Battle::counterStack.push_back(one);
  zari.status[Status::STUN] = 2;  // can't any more
  std::string order;
  pilot::command("tactics", Spells::skip);
  for (const Player* last = nullptr; !Battle::menu->turnStarted; stage::tick()) {
    while (Battle::menu->speaking()) Battle::menu->nextText();
    if (Battle::currentPlayer != last && Battle::currentPlayer) order += Battle::currentPlayer->graphicType + " ";
    last = Battle::currentPlayer;
  }
  EXPECT_EQ(order, "Vuza Duzeror Vuza ");  // skips, then both strike back
}

TEST_F(BattleRules, WhoWaitsTakesTheFallensPlace) {
  begin({&vuza(), Players::player1, Players::player2, Players::player3}, {{{"SlimeGreen", 40}}});
  settle();
  for (Player* hero : Battle::players) hero->realHP = 1, hero->status[Status::VENOM] = 1;
  while (Battle::standbyPlayer == Players::player3 && Game::mode == Game::BATTLE) {
    if (Battle::menu->turnStarted) pilot::command("tactics", Spells::skip);
    settle();
  }
  EXPECT_EQ(Battle::players[1], Players::player3);
  EXPECT_EQ(Battle::standbyPlayer, Players::player1);
  EXPECT_FALSE(Players::player3->dead);
  Players::player3->realHP = 1, Players::player3->status[Status::VENOM] = 1;
  for (int i = 0; i < 3000 && Game::mode == Game::BATTLE; ++i) {
    if (Battle::menu->turnStarted) pilot::command("tactics", Spells::skip);
    while (Battle::menu && Battle::menu->speaking()) Battle::menu->nextText();
    stage::tick();
  }
  EXPECT_TRUE(Game::gameOver && !Game::win);
}

// ---------------------------------------------------------------- what players tell each other

TEST_F(BattleRules, ASpiritRisesOnce) {
  pose({&vuza()}, {{"Spirit", 5}, {"SlimeGreen", 5}});
  auto kill = [&] {
    DamageObject hit;
    hit.damage = INFINITY;
    Battle::selectedTarget = &foe();
    Battle::targetType = Target::ONE_ENEMY;
    Battle::selectedSkill = {};
    vuza().sendHit(hit);
    settle();
  };
  kill();
  EXPECT_FALSE(foe().dead || foe().gone);
  EXPECT_NEAR(foe().realHP, foe().maxHP / 2, foe().maxHP / 5);
  kill();
  EXPECT_TRUE(foe().dead && foe().gone);
  EXPECT_EQ(Battle::experiencePool, foe().EXP);
}

TEST_F(BattleRules, WhoBlowsHimselfUpPaysButGivesNoSummonPoints) {
  pose({&vuza()}, {{"SlimeBomb", 5}, {"SlimeGreen", 5}});
  Battle::SP = 0;
  vuza().immortal = true;
  Skills::setUser(&foe());
  Battle::selectedTarget = &vuza();
  foe().graphic->animate("special");
  settle();
  EXPECT_TRUE(foe().gone);
  EXPECT_EQ(Battle::goldPool, foe().gold);
  EXPECT_EQ(Battle::SP, 0);
}

TEST_F(BattleRules, TheCalledTakeThePlacesOfTheFallen) {
  pose({&vuza()}, {{"SlimeGreenBig", 5}, {"SlimeGreen", 5}, {"SlimeGreen", 5}});
  const FoeKind* slime = ::Foes::find("SlimeSand");
  EXPECT_FALSE(foe().spawnFoe({slime}, 7));
  for (int slot : {1, 2}) {
    foe(slot).graphic->animate("die");
    settle();
  }
  EXPECT_TRUE(foe().spawnFoe({slime}, 7));
  EXPECT_EQ(&foe(2).kind, slime);
  EXPECT_EQ(foe(2).level, 7);
  EXPECT_FALSE(foe(2).canTakeTurn());
  EXPECT_NE(&foe(1).kind, slime);
}

TEST_F(BattleRules, TheDivingWormKeepsItsTail) {
  pose({&vuza()}, {{"SandWorm", 5}, {"SandWormTail", 5}});
  vuza().immortal = true;
  Skills::setUser(&foe());
  Battle::selectedTarget = &vuza();
  foe().graphic->animate("attack5");
  EXPECT_TRUE(settle());
  EXPECT_FALSE(foe(1).dead);
  EXPECT_EQ(foe(1).graphic->lastAnim, "intro");
}

TEST_F(BattleRules, WhatAFoeGivesToAllIsItsOwnGift) {
  Options::difficulty = Options::HARD;
  pose({&vuza()}, {{"DogFriend", 5}, {"DogWolf", 5}});  // their bonuses are 10 and 50
  Skills::setUser(&foe());
  foe().call(Name("special3"), 0);
  EXPECT_EQ(foe(0).buffs[Stats::EVADE], 130);
  EXPECT_EQ(foe(1).buffs[Stats::EVADE], 130);
}

TEST_F(BattleRules, ASlimedHeroComesBack) {
  begin({&vuza(), Players::player1}, {{{"SlimeGreen", 1}}}, 20);
  settle();
  foe().immortal = true;
  DamageObject hit = blow();
  hit.accuracy = 9999;
  hit.statusEffect = Status::SLIME, hit.statusChance = 100, hit.statusDegree = 2;
  Battle::selectedTarget = &vuza();
  Battle::targetType = Target::ONE_ENEMY;
  foe().sendHit(hit);
  settle();
  EXPECT_EQ(vuza().slime, Player::SLIME_FORM);
  EXPECT_EQ(vuza().graphic->name, "Slime");
  for (int i = 0; i < 12 && vuza().slime; ++i) {
    if (Battle::menu->turnStarted) pilot::command("tactics", Spells::skip);
    settle();
  }
  EXPECT_EQ(vuza().slime, Player::HERO);
  EXPECT_EQ(vuza().graphic->name, "Vuza");
}

TEST_F(BattleRules, RewardsOfTheFallenGoToTheLiving) {
  pose({&vuza(), Players::player1, Players::player2, Players::player3}, {{"SlimeGreen", 1}});
  Players::player1->dead = true, Players::player1->realHP = 0;
  Battle::experiencePool = 30, Battle::abilityPool = 7, Battle::goldPool = 11;
  const int money = SaveData::money, points = Players::player1->AP;
  Rewards::pay();
  EXPECT_EQ(vuza().EXP, 40);
  EXPECT_EQ(Players::player3->EXP, 40);
  EXPECT_EQ(Players::player1->EXP, 0);
  EXPECT_EQ(Players::player1->AP - points, 7);
  EXPECT_EQ(SaveData::money - money, 11);
  Game::endBattle();
  Game::startBattle();
  EXPECT_EQ(Players::player1->realHP, 1);  // on his feet again, barely
}

TEST_F(BattleRules, EquipmentActsByItself) {
  pose({&vuza(), Players::player1}, {{"SlimeGreen", 1}});
  plain(vuza()), plain(foe());
  Equip& bow = *Equips::find("skyfeather");  // drains magic, likes wind, casts gust
  const Equip before = bow;
  bow.level = 5;
  vuza().weapon = &bow;
  EXPECT_DOUBLE_EQ(vuza().elementalBoost(Element::WIND), 1.5);
  EXPECT_DOUBLE_EQ(vuza().elementalBoost(Element::FIRE), 1);
  vuza().setHPMP();
  vuza().realMP = 0, vuza().maxMP = 50;
  vuza().drainableDamage = 90;
  Battle::currentPlayer = &vuza();
  vuza().graphic->drainage();
  EXPECT_EQ(vuza().realMP, 3);
  Global::drainFlag = true;  // a blow that drains, and misses
  EXPECT_FALSE(vuza().graphic->drainage());
  EXPECT_FALSE(Global::drainFlag);
  Battle::selectedSkill = Spells::find("attack4");
  Battle::selectedTarget = &foe();
  vuza().bonusSpell(5);
  EXPECT_EQ(Battle::selectedSkill.spell, Spells::find("gust"));
  settle();
  EXPECT_LT(foe().realHP, 1000);
  bow = before;
}

// The cats can't be hurt: they leave when their machines have done so, and the last of these end the story.
TEST_F(BattleRules, TheLastBattleGoesThroughItsPhases) {
  Global::battleState = 1;
  const Band cats{{"CatGodA", 9}, {"CatGodB", 9}};
  begin({&vuza(), Players::player1, Players::player2},
        {cats,
         {{"CatGodTankA", 9}, {"FishGold", 9}},
         cats,
         {{"CatGodTankB", 9}, {"WaspBlack", 9}},
         cats,
         {{"CatGodTankA", 9}, {"CatGodTankB", 9}},
         cats},
        30);
  for (Player* hero : Battle::players) hero->immortal = true;
  std::string phases;
  for (int i = 0, wave = 0; i < 300000 && Game::mode == Game::BATTLE; ++i) {
    if (wave != Battle::wave) wave = Battle::wave, phases += std::to_string(Global::battleState);
    pilot::playBattle();
    stage::tick();
  }
  EXPECT_EQ(phases, "1122335");
  EXPECT_TRUE(Game::win);
}

TEST_F(BattleRules, AnybodyCanFightAnybody) {
  for (int seed = 1; seed <= 300; ++seed) {
    pilot::Drill battle = pilot::drill(std::uint64_t(seed));
    EXPECT_EQ(battle.fault, "") << "balance --random 1 " << seed << ": against" << battle.who;
  }
}

}  // namespace
