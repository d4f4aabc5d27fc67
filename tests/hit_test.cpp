// The rules of a single hit, the hits of every spell effect, and what food and help change.
#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <sstream>

#include "battle/skills.h"
#include "battle_rules.h"
#include "data/clips.h"
#include "data/items.h"
#include "data/medals.h"
#include "data/spells.h"
#include "pilot/auto_player.h"
#include "state/progress.h"

namespace {

// ---------------------------------------------------------------- one hit

TEST_F(BattleRules, AHitTakesWhatItShould) {
  using Change = std::function<void(DamageObject&, Target & from, Target & to)>;
  using S = Status;
  auto element = [](DamageObject& hit, Element::Id id, int share = 100) {
    hit.element = id;
    hit.elementDegree = share;
  };
  auto status = [](DamageObject& hit, Status::Id id, int turns, int chance = 100) {
    hit.statusEffect = id;
    hit.statusDegree = turns;
    hit.statusChance = chance;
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
       [](auto& hit, auto&, auto& to) {
         hit.accuracy = 0;
         to.status[S::FREEZE] = 3;
       },
       100,
       {{S::FREEZE, 0}}},
      {"critical", [](auto& hit, auto&...) { hit.critical = 100; }, 75},
      {"the brave take none",
       [](auto& hit, auto&, auto& to) {
         hit.critical = 100;
         to.status[S::BRAVE] = 1;
       },
       50},
      {"but when staggered",
       [](auto&, auto&, auto& to) { to.status[S::BRAVE] = to.status[S::STAGGER] = 1; },
       75,
       {{S::STAGGER, 0}}},
      {"the brave strike true",
       [](auto& hit, auto& from, auto&) {
         hit.critical = 40;
         from.status[S::BRAVE] = 1;
       },
       75},
      {"weak to it",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::FIRE);
         to.elementalResistance[Element::FIRE] = 2;
       },
       100},
      {"half of it",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::FIRE, 50);
         to.elementalResistance[Element::FIRE] = 2;
       },
       75},
      {"absorbed",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::DARK);
         to.elementalResistance[Element::DARK] = -1;
         to.realHP = 900;
       },
       50},
      {"half absorbed",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::DARK, 50);
         to.elementalResistance[Element::DARK] = -1;
       },
       0},
      {"thunder on wet",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::THUNDER);
         to.status[S::WET] = 2;
       },
       75,
       {{S::WET, 1}}},
      {"fire on wet",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::FIRE);
         to.status[S::WET] = 2;
       },
       25,
       {{S::WET, 1}}},
      {"dark on weak",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::DARK);
         to.status[S::WEAKEN] = 2;
       },
       75,
       {{S::WEAKEN, 1}}},
      {"holy on cursed",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::HOLY);
         to.status[S::CURSE] = 2;
       },
       75,
       {{S::CURSE, 1}}},
      {"earth on tired",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::EARTH);
         to.status[S::TIRED] = 2;
       },
       75,
       {{S::TIRED, 1}}},
      {"water puts out",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::WATER, 0);
         to.status[S::BURN] = to.status[S::BERSERK] = 4;
       },
       50,
       {{S::BURN, 0}, {S::BERSERK, 0}}},
      {"freezes the wet at twice the chance",
       [&](auto& hit, auto&, auto& to) {
         element(hit, Element::WIND);
         status(hit, S::FREEZE, 2, 50);
         to.status[S::WET] = 2;
       },
       50,
       {{S::FREEZE, 2}}},
      {"defending", [](auto&, auto&, auto& to) { to.status[S::DEFEND] = 1; }, 25},
      {"slimed", [](auto&, auto&, auto& to) { to.status[S::SLIME] = 1; }, 100},
      {"defence up", [](auto&, auto&, auto& to) { to.buffs[Stats::DEFENCE] = 160; }, 31},
      {"through it",
       [](auto& hit, auto&, auto& to) {
         hit.ignoreDef = true;
         to.buffs[Stats::DEFENCE] = 160;
       },
       50},
      {"of a status",
       [](auto& hit, auto&, auto& to) {
         hit.statusDamage = true;
         to.status[S::DEFEND] = 1;
       },
       200},
      {"berserk",
       [](auto& hit, auto& from, auto&) {
         hit.berserkable = true;
         from.status[S::BERSERK] = 3;
       },
       125},
      {"morale",
       [](auto& hit, auto&, auto& to) {
         hit.damage = 9000;
         to.status[S::MORALE] = 1;
       },
       999},
      {"morale below half",
       [](auto& hit, auto&, auto& to) {
         hit.damage = 9000;
         to.status[S::MORALE] = 1;
         to.realHP = 480;
       },
       1000},
      {"immortal", [](auto&, auto&, auto& to) { to.immortal = true; }, 0},
      {"immortal against death",
       [&](auto& hit, auto&, auto& to) {
         to.immortal = true;
         status(hit, S::DEATH, 1, 9999);
       },
       0},
      {"death", [&](auto& hit, auto&...) { status(hit, S::DEATH, 1); }, 1000},
      {"death on the blessed",
       [&](auto& hit, auto&, auto& to) {
         status(hit, S::DEATH, 1);
         to.status[S::BLESS] = 1;
       },
       50},
      {"doom stays as it was",
       [&](auto& hit, auto&, auto& to) {
         status(hit, S::DOOM, 5);
         to.status[S::DOOM] = 2;
       },
       50,
       {{S::DOOM, 2}}},
      {"at most nine turns",
       [&](auto& hit, auto&, auto& to) {
         status(hit, S::VENOM, 6);
         to.status[S::VENOM] = 5;
       },
       50,
       {{S::VENOM, 9}}},
      {"only a status",
       [&](auto& hit, auto&...) {
         hit.statusOnly = true;
         status(hit, S::WET, 2);
       },
       0,
       {{S::WET, 2}}},
      {"without end",
       [](auto& hit, auto&...) {
         hit.damage = INFINITY;
         hit.accuracy = 0;
       },
       1000},
      {"without end, with morale",
       [](auto& hit, auto&, auto& to) {
         hit.damage = INFINITY;
         to.status[S::MORALE] = 1;
       },
       999},
  };
  pose({&vuza()}, {{"SlimeGreen", 1}});
  Battle::selectedTarget = &foe();
  Battle::targetType = Target::ONE_ENEMY;
  for (const Case& one : cases) {
    plain(vuza());
    plain(foe());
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
    for (auto* one : side) {
      all += " " + std::to_string(1000 - one->realHP);
      one->realHP = 1000;
    }
    return all;
  };
  Battle::selectedTarget = &foe(1);
  Battle::targetType = Target::CENTER_ENEMY;
  vuza().sendHit(blow());
  EXPECT_EQ(lost(Battle::foes), " 16 50 16");
  Battle::targetType = Target::ALL;
  foe().sendHit(blow());
  // Hits on the attacker's own side: foes of this level lose less, heroes more.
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

// Name, hits in one cast, and the strength for a foe and for a dark double where the record doesn't tell it.
constexpr char EFFECTS[] = R"(
tremor 1, quake 1, cataclysm 1, fume 1, eruption 1, tundra 1, iceberg 1, nettle 1, blade 1, seiken 1, ragnarok 5,
luckystar 1, starshower 4, fire 1, fireball 1, firestorm 3 0 100, thunder 1, thunderbolt 3, thunderstorm 5, ice 1,
iceshard 1, icestorm 3 0 100, shine 1, judgement 1, spectrum 1, pulse 1, pulsar 1 0 120, genesis 1, snipe 1,
flameshot 1, flameburst 1, bullethell 4 0 120, plasma 2, plasmawave 1, plasmacross 1 0 120, poisongas 3 0 45,
tankgun 8, darkblast 1, antimatter 1, oblivion 5, nuke 1 0 250, gust 1, whirlwind 1, hurricane 1 0 80, log 1,
lumber 3, ivy 1, vines 1, aquaarrow 1, frostarrow 1 0 130, sparkarrow 1 0 130, soularrow 1, piercingshot 1 30,
comboshot 3 45, arrowrain 3 26 100, motherearth 1 0 180, oak 9, catsword 1, coalbat 1, icesprite 1, cacti 3,
narwhal 1, squid 1, thunderblast 1, mammothslam 1, stalactite 3, gazer 1, bear 1, kittenkart 1, iceneedle 1, dragon 1,
idols 5, bombslime 1, praetorian 4, protector 1, doomsday 1, bluebolt 1, minimissiles 1, glitter 1, godblast 1 70,
icespike 1, death 1, stonefist 1, tentacles 3, mushrooms 1, freeze 1, plantspikes 3, godtentacles 3, godblades 1,
thunderballs 5, plantspikes2 3, razorleaf 2, poisoncloud 1, dragonflame 1, deathspike 1, evilspikes 6, blackspikes 3,
thedead 1, spears 4, bones 1, ink 1, bulbblast 1, bulbsplash 1, rockfall 3, ember 1, fireblast 1, firecrystals 3,
haunt 1, snow 1, snowblast 1, acid 1, teradrill 1, rapture 1, blackhole 1 0 250, ion 1 0 180, sawblade 1, sawblades 3,
geyser 1, flood 1, hellfire 1, firespin 1, icicles 2, blizzard 1, spark 1, bigspark 1, plasmacage 1, toxic 1,
bamboo 5, gaiaglow 1, gaiabloom 1, gaiablossom 1 0 60, sanddune 1, airwave 1, shockwave 1, powermetal 1, bubbles 1,
bubbleblast 1, blast 1, bigblast 1, holyfire 1, talisman 1, darkflare 1, sacrifice 1, fright 1, screamer 1, tsunami 1,
deathmetal 1, annihilate 1 0 150, criticalshot 1 0 220, abzero 1, supernova 1, hail 3
)";

// Effects that read a record of another name. Foes have records of their own for two of them.
std::string recordOf(const std::string& effect, bool byHero) {
  if (!byHero && (effect == "cacti" || effect == "thunderblast")) return effect;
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
  // More health than any hit takes, and no status that would change the damage.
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
    for (int who = 0; who < 3; ++who) {
      const bool byHero = who == 0;
      Spell& record = *Spells::find(recordOf(name, byHero));
      for (Player* one : Battle::players) ready(*one, !byHero);
      for (Foe* one : Battle::foes) {
        ready(*one, byHero);
        one->zombieMode = false;
      }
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
        if (struck.realHP < health) {
          ++landed;
          lost += health - struck.realHP;
        }
        health = struck.realHP;
      }
      stage::tick();
      double expected = !byHero && record.foeDamage ? record.foeDamage : record.damage[0];
      if (name == "rockfall") expected *= hits;  // each of them has the full strength
      if (!byHero && foes) expected = foes;
      if (who == 2 && doubles) expected = doubles;
      const char* caster = byHero ? "a hero" : who == 1 ? "a foe" : "a double";
      EXPECT_EQ(landed, hits) << name << " by " << caster;
      EXPECT_NEAR(lost / 1000, expected, expected * 0.06) << name << " by " << caster;
    }
  }
  Spells::all() = before;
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
  const int kiwi = Items::find("kiwi")->power, muffin = Items::find("muffin")->power;
  const Case cases[] = {
      {"kiwi", 100, 50, 0, 100 + kiwi, 50, 0, true},
      {"kiwi", 1000, 50, 0, 1000, 50, 0, false},
      {"muffin", 100, 20, 0, 100, 20 + muffin, 0, true},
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
    eater.realHP = one.health;
    eater.realMP = one.magic;
    eater.limit = one.limit;
    Battle::selectedSkill = Items::find(one.item);
    EXPECT_EQ(eater.eatItem(), one.works) << one.item;
    EXPECT_TRUE(settle()) << one.item;
    EXPECT_EQ(eater.realHP, one.healthAfter) << one.item;
    EXPECT_EQ(eater.realMP, one.magicAfter) << one.item;
    EXPECT_EQ(eater.limit, one.limitAfter) << one.item;
    EXPECT_EQ(eater.buffs[one.change.first], one.change.second) << one.item;
  }
  // Battle food is used up even if it does nothing, so the medal for the sauce comes with a full gauge, too.
  Medal& medal = *Medals::find("tastepain");
  medal.unlocked = false;
  eater.limit = 100;
  Battle::selectedSkill = Items::find("sauce");
  eater.eatItem();
  EXPECT_TRUE(medal.unlocked);
  // Some clothes of the hero who serves the food double its effect.
  plain(eater);
  eater.realHP = 100;
  Battle::currentPlayer = Players::player1;
  Players::player1->armor = Equips::casualshirt;
  Battle::selectedSkill = Items::find("kiwi");
  eater.eatItem();
  EXPECT_EQ(eater.realHP, 100 + 2 * kiwi);
  // The burger heals fully, even those who have millions.
  eater.base[Stats::HP] = 5e6;
  eater.setHP();
  eater.realHP = 100;
  Battle::selectedSkill = Items::burger;
  eater.eatItem();
  EXPECT_EQ(eater.realHP, eater.maxHP);
}

TEST_F(BattleRules, SomeEffectsDoMoreThanHit) {
  std::vector<Player*> heroes{&vuza(), Players::player1, Players::player2, Players::player3};
  pose(heroes, {{"SlimeGreen", 1}, {"BearBrown", 1}});
  const std::vector<Spell> before = Spells::all();
  for (Spell& spell : Spells::all()) {
    spell.randomness = spell.critical = 0;
    spell.level = 1;
  }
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
      {"soularrow", true, false,
       [&] {
         foe().buffs[Stats::EVADE] = 150;
         vuza().buffs[Stats::ATTACK] = 160;
       },
       [&] { return vuza().buffs[Stats::EVADE] + vuza().buffs[Stats::ATTACK]; }, 310},
      {"manadrain", false, true, [&] { vuza().realMP = 7; }, [&] { return vuza().realMP; }, 3},
      {"manadrain", false, true,
       [&] {
         vuza().realMP = 7;
         foe().isHard = true;
       },
       [&] { return vuza().realMP; }, 1},
      {"genesis", true, false,
       [&] {
         waiting.dead = true;
         waiting.realHP = 0;
       },
       [&] { return 10 * !waiting.dead + zari.status[S::AUTOLIFE]; }, 15},
      {"ancientmonolith", true, false,
       [&] {
         zari.dead = true;
         vuza().status[S::DEFEND] = 3;
       },
       [&] { return 10 * vuza().status[S::DEFEND] + zari.status[S::DEFEND] + waiting.status[S::DEFEND]; }, 10},
      {"revive", true, true, [] {}, [&] { return vuza().status[S::AUTOLIFE]; }, 3},
      {"guardian", false, false, [] {}, [&] { return foe().buffs[Stats::DEFENCE] + foe().buffs[Stats::EVADE]; }, 275},
      {"sacrifice", true, false, [&] { vuza().status[S::MORALE] = vuza().status[S::CURSE] = 3; },
       [&] { return 10 * vuza().dead + vuza().status[S::MORALE] + vuza().status[S::CURSE]; }, 10},
      {"sacrifice", true, false,
       [&] {
         vuza().status[S::CURSE] = 3;
         vuza().status[S::AUTOLIFE] = 1;
       },
       [&] { return 10 * vuza().dead + vuza().status[S::CURSE]; }, 13},
      {"remedy", false, false,
       [&] {
         foe().realHP = 1;
         foe().hit2HP = 9;
       },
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
  for (Spell& spell : Spells::all()) {
    spell.randomness = 0;
    spell.level = 1;
  }
  // Everybody is hurt, poisoned and slow to evade.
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
  // Half of the helper's magic attack for each point of the spell's strength, up to full health.
  auto healed = [](const char* spell) {
    const double health = std::min(1000.0, 100 + Spells::find(spell)->damage[0] * 50 / 2);
    return " health=" + std::to_string(std::lround(health / 100) * 100);
  };
  const std::string afterKyun = healed("kyun") + " attack=120 magicAttack=120 defence=120 magicDefence=120 venom=0";
  struct {
    const char* help;
    std::string hers, others;
    bool asleep = false;
  } cases[] = {
      {"heal", healed("heal"), ""},
      {"healmore", healed("healmore"), healed("healmore")},
      {"healmore", " asleep", healed("healmore"), true},
      {"renew", healed("renew"), ""},
      {"remedy", healed("remedy") + " bless=3", ""},
      {"kyun", afterKyun, afterKyun},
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
    if (asleep) {
      zari.dead = true;
      zari.realHP = 0;
    }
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

// `share`: the health that the hero gets back for each point that the foe has lost.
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
    hero.base[Stats::ATTACK] = 100;
    hero.base[Stats::ACCURACY] = 1000;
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

// A blow may choose the next target at once. What was meant for the one before stays with him.
TEST_F(BattleRules, WhatFliesAtOneStrikesNobodyElse) {
  Player &zari = *Players::player1, &duzeror = *Players::player2;
  pose({&vuza(), &zari, &duzeror}, {{"Defender", 1}, {"SlimeGreen", 1}});
  auto healthBut = [](const Target* one) {
    int sum = 0;
    for (const Player* hero : Battle::players) sum += hero == one ? 0 : hero->realHP;
    return sum;
  };
  foe().takeTurn(*foe().kind.outcome(2));
  while (busy()) {
    const Target* aimedAt = Battle::selectedTarget;
    const int others = healthBut(aimedAt);
    stage::tick();
    EXPECT_EQ(healthBut(aimedAt), others);
  }

  duzeror.unslimify();
  Battle::selectedTarget = &foe();
  stage::tick();
  EXPECT_EQ(Battle::stage->find("Slimify")->y, duzeror.graphic->getY(3));
  settle();

  zari.graphic->animate("cleaver");
  stage::tick();
  zari.graphic->go(1326);
  stage::tick();
  auto stroke = [&] {
    stage::Canvas canvas;
    zari.graphic->move()->draw(canvas);
    return canvas.steps();
  };
  const auto before = stroke();
  Battle::selectedTarget = &foe(1);
  Battle::stage->find("move")->script();
  EXPECT_EQ(stroke(), before);
}

// After a flight there are no rewards, and no changes from the battle remain.
TEST_F(BattleRules, NothingOutlastsAFlight) {
  begin({&vuza(), Players::player1}, {{{"SlimeGreen", 1}, {"SlimeGreen", 1}}});
  settle();
  const int money = SaveData::money, points = vuza().AP;
  foe().graphic->animate("die");
  settle();
  ASSERT_GT(Battle::experiencePool, 0);
  vuza().realHP = 50;
  vuza().limit = 40;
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

}  // namespace
