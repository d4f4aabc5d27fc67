/*
 * Turns the name of a spell and a stage of its animation into hits, healing, buffs and statuses.
 * land() first looks for a routine in special(), then for a plain record, and reports false if
 * there is neither. Routines build a DamageObject from the record, adjust it for a hero, a foe or
 * a dark double, and send it through the acting target. They share user, which setUser() must have
 * set before, and the target, target type and skill selected in Battle, some of which they change
 * on the way.
 */
#include "battle/skills.h"

#include <algorithm>
#include <functional>
#include <unordered_map>

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/hit.h"
#include "battle/player.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/damage_number.h"
#include "battle/ui/status_display.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "stage/chance.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"

namespace Skills {
namespace {

// Values that replace the record's when a dark double (a foe with a hero's body) casts the spell; 0: the record's.
struct Double {
  std::string_view spell;
  // Strength of the whole spell, not of one hit: plain() divides it by the record's number of
  // hits.
  double damage;
  int statusChance = 0, statusDegree = 0, buffChance = 0, buffDegree = 0;
};
// Only plain() reads this table, so an entry works just for spells that end up there. Ion has a
// routine of its own but calls plain() for its hit.
constexpr Double doubles[] = {
    {"firestorm", 100},
    {"icestorm", 100},
    {"pulsar", 120},
    {"bullethell", 120, 100, 5},
    {"plasmacross", 120, 0, 0, 100, -50},
    {"poisongas", 45, 200, 3},
    {"hurricane", 80, 0, 0, 100},
    {"frostarrow", 130, 100, 6},
    {"sparkarrow", 130, 100, 3},
    {"gaiablossom", 60, 100, 9},
    {"ion", 180, 100, 3},
};

// Without a user this is false, as are the tests for doubles and hard foes, so the routines then
// take their branch for foes and send() does nothing.
bool hero() { return user && user->isPlayer; }
Player* acting() { return hero() ? static_cast<Player*>(user) : nullptr; }
bool isDouble() { return user && !user->isPlayer && user->zombieMode; }
bool hardFoe() { return user && !user->isPlayer && static_cast<Foe*>(user)->isHard; }
std::string_view kindOfUser() { return user && !user->isPlayer ? static_cast<Foe*>(user)->kind.name.text() : ""; }
Target* chosen() { return Battle::selectedTarget; }

// An unknown key gives one blank record that is shared by all such calls, so the reference is
// valid in any case but must not be written to.
Spell& record(std::string_view key) {
  Spell* spell = Spells::find(key);
  static Spell none;
  return spell ? *spell : none;
}
// A hit with `percent` of the spell's strength.
DamageObject hitOf(std::string_view key, double percent = 100, int level = -1) {
  Spell& spell = record(key);
  DamageObject hit = spell.getStats(percent, level);
  // A foe's fixed strength replaces what getStats worked out from the level, and is scaled by the
  // same percent: foeDamage 60 at 50 percent gives 30.
  if (!hero() && spell.foeDamage) hit.damage = spell.foeDamage * percent / 100;
  return hit;
}
// One of the equal hits that make up the spell.
DamageObject oneHitOf(std::string_view key) { return hitOf(key, 100.0 / record(key).hits); }

int send(DamageObject hit) { return user ? user->sendHit(hit) : 0; }
void heal(std::string_view key, int level = -1) {
  if (user) user->sendHeal(hitOf(key, 100, level));
}
// Adds to what earlier hits of the turn left, since startTurn() is what sets the sum back to 0.
// With 10 stored, a hit of 40 at share 0.5 makes 30. Foes store nothing.
void drain(int damage, double share = 1) {
  if (Player* one = acting()) one->drainableDamage = whole(one->drainableDamage + damage * share);
}
void resetLimit() {
  if (Player* one = acting()) one->resetLimit();
}
// Calls `what` for all heroes, including the fallen and the standby one.
void party(const std::function<void(Player&)>& what) {
  // Walks over a copy, so that `what` may change the list of players without breaking the loop.
  // Entries must not be null here, unlike the standby hero, who may be missing.
  for (Player* one : std::vector(Battle::players)) what(*one);
  if (Battle::standbyPlayer) what(*Battle::standbyPlayer);
}
// Fallen foes are included; a caller who wants only the living must test for it, or use
// giveStatus(), which skips the dead.
void allFoes(const std::function<void(Foe&)>& what) {
  for (Foe* one : std::vector(Battle::foes))
    if (one) what(*one);
}
void buffChosen(std::initializer_list<Stats::Id> stats, double degree) {
  for (Stats::Id stat : stats)
    if (chosen()) chosen()->buff(stat, degree);
}
// The hit of one part of a skill: from a record of its own, but at the level of `main`.
DamageObject part(std::string_view key, std::string_view main, double percent = 100) {
  // For a hero the part also becomes the selected skill before its hit is built. A foe leaves the
  // selection as it was.
  if (hero()) Battle::selectedSkill = &record(key);
  return hitOf(key, percent, record(main).level);
}
// Only living heroes with a clip on the stage take part, so the standby hero gets no food.
void catchFood() {
  for (Player* one : Battle::players)
    if (!one->dead && one->graphic) one->graphic->animate("itemcatch");
}

// What a spell does that has no function of its own below.
void plain(std::string_view key) {
  DamageObject hit = oneHitOf(key);
  auto dark = std::find_if(std::begin(doubles), std::end(doubles), [&](const Double& one) { return one.spell == key; });
  if (isDouble() && dark != std::end(doubles)) {
    // Replaces any strength from the record, foeDamage included. Bullethell's 120 over, say, 4
    // hits would make 30 for each.
    hit.damage = dark->damage / record(key).hits;
    if (dark->statusChance) {
      hit.statusChance = dark->statusChance;
      hit.statusDegree = dark->statusDegree;
    }
    // Chance and degree are replaced separately: hurricane sets only the chance and keeps the
    // record's degree, while plasmacross sets both, with a negative degree that lowers the stat.
    if (dark->buffChance) hit.buffChance = dark->buffChance;
    if (dark->buffDegree) hit.buffDegree = dark->buffDegree;
  }
  send(hit);
}

// Limit breaks that empty the gauge before they hit.
void emptyAndHit(std::string_view key) {
  resetLimit();
  send(hitOf(key));
}

// The two cases must stay apart, because giveStatus() ignores the dead: the fallen get up with
// `percent` of health, the living are given AUTOLIFE for `turns`.
void reviveOrProtect(Player& one, double percent, int turns) {
  if (one.dead) one.revive(percent);
  else giveStatus(&one, Status::AUTOLIFE, turns);
}

// Builds the hit from fixed numbers instead of a record, so neither the spell's level nor its
// foeDamage has a say in it.
DamageObject venomArrow(double damage, int chance, int degree) {
  DamageObject hit;
  hit.damage = damage;
  hit.element = Element::POISON;
  hit.elementDegree = 30;
  hit.statusEffect = Status::VENOM;
  hit.statusChance = chance;
  hit.statusDegree = degree;
  return hit;
}

// Renew and remedy. Cast by a foe, they heal a share of the target's own health.
void mend(std::string_view key, double part) {
  // The foe's share shrinks as `part` grows: with maxHP 900 and hit2HP 1, renew's 90 gives 10 and
  // remedy's 45 gives 20. The cast to double keeps the division from cutting off fractions.
  if (hero()) heal(key);
  else if (chosen()) chosen()->getHeal(chosen()->maxHP * double(chosen()->hit2HP) / part, 20);
}

using Play = void (*)(int stage);
// Built once, at the first call. The entries are plain function pointers, so the outer lambdas
// can't capture anything; what they need comes from the stage and the shared battle state.
// Routines with a single effect ignore the stage.
const std::unordered_map<std::string_view, Play>& special() {
  static const std::unordered_map<std::string_view, Play> all{
      // ---- Zari
      {"temper",
       [](int) {
         // No hit is sent; the object only supplies the degree of the buff and the turns of BRAVE.
         DamageObject hit = hitOf("temper");
         buffChosen({Stats::ATTACK}, hit.buffDegree);
         giveStatus(chosen(), Status::BRAVE, hit.statusDegree);
       }},
      {"ragnarok",
       [](int stage) {
         // Any stage other than 1 counts as the 60 percent blow. The gauge is emptied at every
         // stage, which does no harm when it is empty already.
         send(hitOf("ragnarok", stage == 1 ? 10 : 60));
         resetLimit();
       }},
      // ---- Duzeror
      {"bless", [](int) { buffChosen({Stats::MAGIC_ATTACK}, hitOf("bless").buffDegree); }},
      {"genesis",
       [](int) {
         // The hit comes first, then the gift to the caster's own side: heroes rise or get
         // AUTOLIFE for 5 turns, foes defend for one.
         send(hitOf("genesis"));
         if (hero()) party([](Player& one) { reviveOrProtect(one, 33, 5); });
         else allFoes([](Foe& one) { giveStatus(&one, Status::DEFEND, 1); });
         resetLimit();
       }},
      {"kyun",
       [](int) {
         heal("kyun");
         double degree = hitOf("kyun").buffDegree;
         // Curing and buffing bypass the selected target and reach the standby hero too, while the
         // healing above goes through sendHeal().
         party([&](Player& one) {
           one.dispelBadStatus();
           for (Stats::Id stat : {Stats::ATTACK, Stats::MAGIC_ATTACK, Stats::DEFENCE, Stats::MAGIC_DEFENCE})
             one.buff(stat, degree);
         });
         resetLimit();
       }},
      {"spectrum", [](int) { drain(send(hitOf("spectrum"))); }},
      // ---- Zeviz
      {"snipe", [](int) { drain(send(hitOf("snipe"))); }},
      {"airstrike",
       [](int stage) {
         static constexpr std::string_view parts[] = {"airstrike1", "airstrike2", "airstrike3"};
         // Stage 2 carries a third of its part's strength, so three landings of it make up one
         // full airstrike2. The range check also keeps the index inside the table.
         if (stage >= 1 && stage <= 3) send(part(parts[stage - 1], "airstrike", stage == 2 ? 100 / 3.0 : 100));
       }},
      {"medipack",
       [](int) {
         heal("medipack");
         if (chosen()) chosen()->dispelBadStatus();
       }},
      {"oblivion",
       [](int stage) {
         // If stage 2 lands three times between the opening and the final blow, the shares add up
         // to 35 + 3 * 5 + 50 = 100 percent.
         send(hitOf("oblivion", stage == 1 ? 35 : stage == 2 ? 5 : 50));
         resetLimit();
       }},
      {"nuke",
       [](int stage) {
         // The second stage has a record of its own but grows with nuke's level. The fixed values
         // for a double below apply to stage 1 only.
         DamageObject hit = stage == 2 ? part("nuke2", "nuke") : hitOf("nuke");
         if (isDouble() && stage == 1) {
           hit.damage = 250;
           hit.statusChance = 100;
           hit.statusDegree = 9;
         }
         send(hit);
         resetLimit();
       }},
      // ---- Vuza
      {"soularrow",
       [](int) {
         // The buffs are copied only if the arrow did damage, and that also proves that user is
         // set. The higher value wins for each stat: 100 against 150 becomes 150, 120 against 80
         // stays 120. The target keeps its own.
         if (send(hitOf("soularrow")) <= 0 || !chosen()) return;
         for (Stats::Id stat : Buff::BUFFS) user->buffs[stat] = std::max(user->buffs[stat], chosen()->buffs[stat]);
       }},
      {"piercingshot",
       [](int) {
         if (hero()) {
           drain(send(hitOf("piercingshot")));
         } else {
           // Foes shoot a fixed arrow here and store nothing to drain; only a hero's shot uses the
           // record.
           DamageObject hit = venomArrow(30, 30, 2);
           hit.accuracy = 150;
           send(hit);
         }
       }},
      {"comboshot",
       [](int) {
         // A foe's 45 is the sum for three arrows, 15 for each landing.
         if (hero()) drain(send(oneHitOf("comboshot")));
         else send(venomArrow(45 / 3.0, 50, 2));
       }},
      {"arrowrain",
       [](int) {
         // This routine runs once per landing, so a hero stores half of each hit's damage. The
         // other two branches divide their totals by three arrows: 100 for a double, 26 for a
         // common foe.
         if (hero()) drain(send(oneHitOf("arrowrain")), 0.5);
         else if (isDouble()) send(venomArrow(100 / 3.0, 50, 3));
         else send(venomArrow(26 / 3.0, 25, 1));
       }},
      {"reflex",
       [](int) {
         if (hero()) {
           double degree = hitOf("reflex").buffDegree;
           party([&](Player& one) { one.buff(Stats::EVADE, degree); });
         } else {
           allFoes([](Foe& one) { one.buff(Stats::EVADE, 20); });
         }
       }},
      {"renew", [](int) { mend("renew", 90); }},
      {"remedy",
       [](int) {
         mend("remedy", 45);
         giveStatus(chosen(), Status::BLESS, 3);
       }},
      {"motherearth",
       [](int) {
         if (isDouble()) allFoes([](Foe& one) { giveStatus(&one, Status::REGEN, 2); });
         else party([](Player& one) { giveStatus(&one, Status::BLESS, 5); });
         DamageObject hit = hitOf("motherearth");
         if (isDouble()) {
           hit.damage = 180;
           hit.statusChance = 100;
           hit.statusDegree = 9;
         }
         send(hit);
         resetLimit();
       }},
      {"oak",
       [](int stage) {
         // Landed once each, the ten stages add up to 212.5 percent of the record, which is kept
         // under "mightyoak" and not under the routine's own name. Other stages do nothing and
         // leave the gauge alone.
         static constexpr double percent[] = {10, 5, 10, 40, 10, 15, 7.5, 15, 80, 20};
         if (stage < 1 || stage > 10) return;
         send(hitOf("mightyoak", percent[stage - 1]));
         resetLimit();
       }},
      // ---- summons
      {"scanbot", [](int) { SpellMC::cast("Scan"); }},
      {"scan",
       [](int) {
         allFoes([](Foe& one) {
           if (!one.dead) one.scan();
         });
       }},
      {"frienddog",
       [](int) {
         static constexpr std::string_view bowl[] = {"cherry",    "pineapple",   "chocolate", "kiwi",
                                                     "muffin",    "beer",        "milk",      "energydrink",
                                                     "softdrink", "orangejuice", "cherry",    "muffin"};
         // Draws 12 to 29 all give a lemon, so that is 18 chances in 30. Cherry and muffin stand
         // twice in the bowl and have 2 in 30, the other foods 1 in 30. Lengthening the bowl means
         // changing the 12 as well.
         int drawn = stage::rules.below(30);
         Item* food = Items::find(drawn < 12 ? bowl[drawn] : "lemon");
         if (!food) return;
         // The food takes the place of the summon as the selected skill, and its icon is set,
         // before the heroes start their catching motion.
         Battle::selectedSkill = food;
         Global::itemIcon = food->icon;
         catchFood();
       }},
      {"cactus", [](int) { SpellMC::cast("Cacti"); }},
      {"cacti", [](int) { send(oneHitOf(hero() ? "cactus" : "cacti")); }},
      {"slimebunny", [](int) { party([](Player& one) { giveStatus(&one, Status::REGEN, 5); }); }},
      {"ancientmonolith",
       [](int) {
         for (Player* one : Battle::players) {
           if (one->dead) continue;
           // Written directly instead of through giveStatus(), so the display must be refreshed by
           // hand. A longer DEFEND would be cut to 1, and the standby hero gets none.
           one->status[Status::DEFEND] = 1;
           if (one->statusDisplay) one->statusDisplay->update(*one);
           DamageNumber::displayStatus(Status::DEFEND, *one);
         }
       }},
      {"elemental", [](int) { SpellMC::cast("ThunderBlast"); }},
      {"thunderblast", [](int) { send(hitOf(hero() ? "elemental" : "thunderblast")); }},
      {"mammothstomp", [](int) { SpellMC::cast("Stalactite"); }},
      {"stalactite", [](int) { plain("mammothstomp"); }},
      {"gazer",
       [](int stage) {
         if (stage == 1) {
           send(hitOf("gazer"));
         } else {
           // The follow-up hits a single enemy with a record of its own, so target type and skill
           // are switched before it is sent.
           Battle::targetType = Target::ONE_ENEMY;
           Battle::selectedSkill = &record("gazer2");
           send(hitOf("gazer2"));
         }
       }},
      {"kittenkart",
       [](int) {
         send(hitOf("kittenkart"));
         party([](Player& one) { giveStatus(&one, Status::MORALE, 5); });
       }},
      {"wraith", [](int) { SpellMC::cast("IceNeedle"); }},
      {"iceneedle", [](int) { plain("wraith"); }},
      {"dragon",
       [](int stage) {
         if (stage == 1) SpellMC::cast("DragonFire");
         else send(hitOf("dragon"));
       }},
      {"dragongold",
       [](int stage) {
         if (stage == 1) SpellMC::cast("DragonLight");
         if (stage == 2) send(hitOf("dragon2"));
         if (stage == 3) {
           // The third stage turns from the enemies to the heroes, so the target type has to
           // change before the healing clip is cast.
           Battle::targetType = Target::ALL_ALLY;
           SpellMC::cast("Megaheal");
         }
       }},
      {"evilworm", [](int stage) { send(hitOf(stage == 1 ? "evilworm" : "evilworm2", 50)); }},
      {"praetorian",
       [](int stage) {
         // The 0 only holds the place of stage 3, which casts Sharpen instead of striking, so that
         // stage - 1 still finds the right share. Stages 1 and 4 hold thirds, of 50 and of 75.
         static constexpr double percent[] = {50 / 3.0, 50, 0, 75 / 3.0, 100};
         if (stage == 3) SpellMC::cast("Sharpen");
         if (stage >= 1 && stage <= 5 && stage != 3) send(hitOf("praetorian", percent[stage - 1]));
       }},
      {"sharpen",
       [](int) {
         // The degree comes from praetorian's record, because this buff is the third stage of that
         // summon.
         double degree = hitOf("praetorian").buffDegree;
         party([&](Player& one) {
           one.buff(Stats::ATTACK, degree);
           giveStatus(&one, Status::BRAVE, 5);
         });
       }},
      {"protector",
       [](int stage) {
         // Splits status and damage: stage 1 brings only the status, stage 2 only the damage. Any
         // other stage would bring both.
         DamageObject hit = hitOf("protector");
         if (stage == 1) hit.statusOnly = true;
         if (stage == 2) hit.statusEffect = Status::NONE;
         send(hit);
       }},
      {"cosmicmonolith", [](int) { SpellMC::cast("Doomsday"); }},
      {"doomsday", [](int) { plain("cosmicmonolith"); }},
      {"tankcannon", [](int) { SpellMC::cast("Bomb"); }},
      {"bomb", [](int) { bomb(); }},
      {"shuriken", [](int) { shuriken(); }},
      // ---- what foes cast
      {"holysword",
       [](int) {
         buffChosen({Stats::ATTACK, Stats::MAGIC_ATTACK}, 50);
       }},
      {"magicup",
       [](int) {
         buffChosen({Stats::MAGIC_ATTACK, Stats::MAGIC_DEFENCE}, 50);
       }},
      {"speedup",
       [](int) {
         buffChosen({Stats::EVADE, Stats::ACCURACY}, 50);
       }},
      {"megaheal",
       [](int) {
         if (hero()) {
           Battle::targetType = Target::ALL_ALLY;
           // Heals the living fighters by 95 percent of their maximum and leaves out the standby
           // hero. Foes use their hit2HP instead, since their share is reckoned from that.
           for (Player* one : std::vector(Battle::players))
             if (!one->dead) one->getHeal(0.95 * one->maxHP, 20);
         } else {
           allFoes([](Foe& one) {
             if (!one.dead) one.getHeal(one.maxHP * double(one.hit2HP) / 100, 20);
           });
         }
       }},
      {"foeheal", [](int) { allFoes([](Foe& one) { giveStatus(&one, Status::REGEN, 5); }); }},
      {"manadrain",
       [](int) {
         // The test for a hero must come before the cast, as magic points belong to Player and
         // foes have none to lose.
         if (!chosen() || !chosen()->isPlayer) return;
         auto* victim = static_cast<Player*>(chosen());
         // Of 80 points a common foe takes 40 and a hard one 60.
         double lost = victim->realMP * (hardFoe() ? 0.75 : 0.5);
         DamageNumber::displayDamage(DamageNumber::LOSE_MP, lost, *victim);
         victim->realMP = std::max(0, whole(victim->realMP - lost));
         if (Battle::menu) Battle::menu->updatePlayerBars();
       }},
      {"slimify",
       [](int) {
         Target* one = chosen();
         // The target must already carry SLIME from an earlier hit; otherwise nothing changes
         // shape, and Global::slime says so to the rest of the game.
         Global::slime = one && one->isPlayer && one->has(Status::SLIME) && !one->dead;
         if (Global::slime) static_cast<Player*>(one)->slimify(1);
       }},
      {"snow",
       [](int) {
         // From a foe the snow falls on both sides; a hero's keeps the target type it was cast
         // with.
         if (!hero()) Battle::targetType = Target::ALL;
         send(hitOf("snow"));
       }},
      {"ash",
       [](int) {
         if (!hero()) Battle::targetType = Target::ALL;
         send(hitOf("ash"));
       }},
      {"godblast",
       [](int) {
         // Uses bigblast's record, with a fixed strength for foes that also overrides foeDamage.
         DamageObject hit = hitOf("bigblast");
         if (!hero()) hit.damage = 70;
         send(hit);
       }},
      // ---- bonus skills
      {"teradrill",
       [](int) {
         DamageObject hit = hitOf("teradrill");
         if (Target* one = chosen()) {
           // Buffs are neutral at 100, and raised defences make the drill stronger. With 150 and
           // 120 the sum is (50 + 20) * 3.5 / 100 = 2.45, so damage is multiplied by 3.45, and by
           // 3 again against DEFEND. Two defences of 70 would give a factor of -1.1, hence the
           // floor at 0.
           double hardness = (one->buffs[Stats::DEFENCE] - 100 + one->buffs[Stats::MAGIC_DEFENCE] - 100) * 3.5 / 100;
           hit.damage = std::max(0.0, hit.damage * (1 + hardness) * (one->has(Status::DEFEND) ? 3 : 1));
         }
         send(hit);
       }},
      {"rapture",
       [](int stage) {
         DamageObject hit = hitOf("rapture");
         hit.statusOnly = stage == 1;
         drain(send(hit), 0.5);
         resetLimit();
       }},
      {"blackhole",
       [](int stage) {
         if (!hero()) {
           // A foe strikes once, so the later stages must not land a second hit. A hero lands two
           // parts, both at blackhole's level.
           if (stage != 1) return;
           Battle::selectedSkill = &record("blackhole");
           DamageObject hit = hitOf("blackhole");
           hit.statusChance = Options::difficulty >= Options::HARD ? 66 : 33;
           // Comes after the chance by difficulty, so that a double's 100 replaces the 66 or 33.
           if (isDouble()) {
             hit.damage = 250;
             hit.statusEffect = Status::DEATH;
             hit.statusChance = 100;
             hit.statusDegree = 1;
           }
           send(hit);
           return;
         }
         send(part(stage == 2 ? "blackhole2" : "blackhole", "blackhole"));
         resetLimit();
       }},
      {"tsunami", [](int) { emptyAndHit("tsunami"); }},
      {"abzero", [](int) { emptyAndHit("abzero"); }},
      {"supernova", [](int) { emptyAndHit("supernova"); }},
      {"ion",
       [](int) {
         // Goes through plain() so that the table of doubles applies.
         plain("ion");
         resetLimit();
       }},
      {"firespin",
       [](int) {
         DamageObject hit = hitOf("firespin");
         if (!hero()) {
           hit.statusChance = 100;
           hit.statusDegree = 5;
         }
         send(hit);
       }},
      {"powermetal",
       [](int) {
         send(hitOf("powermetal"));
         // The healing has its own record but takes its level from powermetal, so the two grow
         // together.
         heal("powermetal2", record("powermetal").level);
       }},
      {"deathmetal",
       [](int) {
         send(hitOf("deathmetal"));
         resetLimit();
       }},
      {"deathmetal2", [](int) { heal("deathmetal2", record("deathmetal").level); }},
      {"bubbles",
       [](int) {
         DamageObject hit = hitOf("bubbles");
         // One kind of foe casts this with its own strength; for a hero kindOfUser() is empty and
         // never matches.
         if (kindOfUser() == "FlowerRainbow") hit.damage = 44;
         send(hit);
       }},
      {"bubbleblast",
       [](int) {
         DamageObject hit = hitOf("bubbleblast");
         if (kindOfUser() == "MegaBossCreeper") hit.damage = 28;
         send(hit);
       }},
      {"sacrifice",
       [](int) {
         // The hit leaves before the caster falls. A foe stops after it; a hero loses all health
         // at once, without a hit on himself, and keeps his statuses only if AUTOLIFE is among
         // them.
         send(hitOf("sacrifice"));
         Player* one = acting();
         if (!one) return;
         Medals::unlock("suicidalattack");
         one->realHP = 0;
         if (one->graphic) one->graphic->animate("die");
         one->dead = true;
         if (!one->has(Status::AUTOLIFE)) one->dispelAll();
       }},
      {"heal", [](int) { heal("heal"); }},
      {"healmore", [](int) { heal("healmore"); }},
      {"revive",
       [](int) {
         // The record's damage serves here as the percent of health to rise with, not as a
         // strength.
         double percent = hitOf("revive").damage;
         if (!chosen() || !chosen()->isPlayer) return;
         reviveOrProtect(*static_cast<Player*>(chosen()), percent, 3);
       }},
      {"cleanse",
       [](int) {
         if (!chosen()) return;
         chosen()->dispelBadStatus();
         chosen()->dispelBadBuffs();
       }},
      {"purify", [](int) { party([](Player& one) { one.dispelBadStatus(); }); }},
      {"berserk",
       [](int) {
         DamageObject hit = hitOf("berserk");
         // What counts is the target, not the caster: a hero is given the status outright, anyone
         // else has to be hit.
         if (chosen() && chosen()->isPlayer) giveStatus(chosen(), Status::BERSERK, hit.statusDegree);
         else send(hit);
       }},
      {"lockon", [](int) { buffChosen({Stats::ACCURACY}, hitOf("lockon").buffDegree); }},
      {"guardian",
       [](int) {
         // Evasion gets half the degree of the defences, so a foe's 50 gives 25.
         double degree = hero() ? hitOf("guardian").buffDegree : 50;
         buffChosen({Stats::DEFENCE, Stats::MAGIC_DEFENCE}, degree);
         buffChosen({Stats::EVADE}, degree / 2);
       }},
      {"bind",
       [](int) {
         DamageObject hit = hitOf("bind");
         if (!hero()) hit.buffDegree = -50;
         send(hit);
       }},
      {"barrier",
       [](int) {
         double degree = hitOf("barrier").buffDegree;
         party([&](Player& one) { one.buff(Stats::MAGIC_DEFENCE, degree); });
       }},
      {"protect",
       [](int) {
         double degree = hitOf("protect").buffDegree;
         party([&](Player& one) { one.buff(Stats::DEFENCE, degree); });
       }},
      {"annihilate",
       [](int) {
         DamageObject hit = hitOf("annihilate");
         if (isDouble()) {
           hit.damage = 150;
           hit.accuracy = 120;
           hit.critical = 100;
         }
         send(hit);
         resetLimit();
       }},
      {"criticalshot",
       [](int) {
         if (isDouble()) {
           // Keeps the poison element and strength of the arrow but swaps VENOM for DISPEL.
           DamageObject hit = venomArrow(220, 100, 1);
           hit.statusEffect = Status::DISPEL;
           send(hit);
         } else {
           drain(send(hitOf("criticalshot")), 0.5);
           resetLimit();
         }
       }},
  };
  return all;
}

// Makes a hit from bare numbers for attacks without a record. Fields not named here keep the
// defaults of DamageObject.
DamageObject foeHit(Stats::Id type, int damage, Element::Id element, int elementDegree, Status::Id status,
                    int statusDegree, int statusChance) {
  DamageObject hit;
  hit.type = type;
  hit.damage = damage;
  hit.element = element;
  hit.elementDegree = elementDegree;
  hit.statusEffect = status;
  hit.statusDegree = statusDegree;
  hit.statusChance = statusChance;
  return hit;
}

void thrown(DamageObject hit) {
  // Either ninja garment triples the strength, but only on a hero: a shuriken goes from 70 to 210,
  // a bomb from 80 to 240.
  if (Player* one = acting(); one && (one->armor == Equips::ninjagear || one->armor == Equips::ninjaskirt))
    hit.damage *= 3;
  send(hit);
}

}  // namespace

// Both values must change together; assigning user elsewhere would leave heroActs telling of the
// previous one. Null clears both.
void setUser(Target* now) {
  user = now;
  Spells::heroActs = now && now->isPlayer;
}

static bool isRecord(std::string_view name) {
  auto& all = Spells::all();
  return std::any_of(all.begin(), all.end(), [&](auto& spell) { return spell.key == name; });
}

// Accepts exactly the names for which land() returns true, and has no effect on the battle.
bool known(std::string_view name) { return special().count(name) || isRecord(name); }

// A routine takes precedence over a record of the same name. True means that the name was found,
// even if the routine ignored the stage.
bool land(std::string_view name, int stage) {
  if (auto found = special().find(name); found != special().end()) found->second(stage);
  else if (isRecord(name)) plain(name);
  else return false;
  return true;
}

// Does nothing for a missing or dead target or a status out of range, so callers can pass chosen()
// unchecked.
void giveStatus(Target* target, Status::Id status, int turns) {
  if (!target || target->dead || status >= Status::COUNT) return;
  target->addStatus(status, turns);
  DamageNumber::displayStatus(status, *target);
}

void groundPound(int damage) {
  // Widens the target type itself before sending, whereas basicFoeAttack() strikes whatever is
  // selected.
  Battle::targetType = Target::ALL_ENEMY;
  DamageObject hit = foeHit(Stats::ATTACK, damage, Element::EARTH, 50, Status::STAGGER, 1, 20);
  hit.randomness = 20;
  hit.accuracy = 90;
  send(hit);
}

void basicFoeAttack(int damage, Element::Id element, int elementDegree, Status::Id status, int statusDegree,
                    int statusChance) {
  send(foeHit(Stats::ATTACK, damage, element, elementDegree, status, statusDegree, statusChance));
}

void slimeAttack(int chance) {
  // A hard foe doubles the chance of SLIME, so 20 becomes 40; the strength of 13 stays the same.
  basicFoeAttack(13, Element::NONE, 0, Status::SLIME, 2, hardFoe() ? chance * 2 : chance);
}

void slimeAttack2(int chance) {
  basicFoeAttack(36, Element::NONE, 0, Status::SLIME, 2, hardFoe() ? chance * 2 : chance);
}

void bomb() { thrown(foeHit(Stats::MAGIC_ATTACK, 80, Element::BOMB, 100, Status::STAGGER, 1, 60)); }

void shuriken() {
  DamageObject hit = foeHit(Stats::ATTACK, 70, Element::WIND, 50, Status::VENOM, 1, 100);
  hit.critical = 30;
  thrown(hit);
}

}  // namespace Skills
