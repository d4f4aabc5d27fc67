// A combatant, either a hero (Player) or a foe (Foe). It has statistics, health, statuses, stat changes and
// resistances, sends and takes hits, and is shown on the battle stage by its clip.
#pragma once
#include <array>
#include <string>

#include "data/identifiers.h"
#include "stage/clip.h"

class TargetMC;
class StatusDisplay;
struct DamageObject;

// Converts to a whole number as the rules do it: decimals are cut off, never rounded; too large values are clamped.
int whole(double value);

class Target : public TargetKinds {
 public:
  Target();
  virtual ~Target() = default;
  Target(const Target&) = delete;
  Target& operator=(const Target&) = delete;

  std::string name;
  double level = 0;
  bool isPlayer = false;

  // Statistics before stat changes, bonuses and equipment, by Stats::Id: base[Stats::ATTACK].
  std::array<double, Stats::COUNT> base{};
  int realHP = 0, maxHP = 0;  // now, and at most

  // Multipliers of foes, 1 is normal. Statuses and stat changes that nothing resists have 100, so they always land.
  std::array<double, Status::COUNT> statusResistance;
  std::array<double, Element::COUNT> elementalResistance;
  std::array<double, Stats::COUNT> buffResistance;

  std::array<double, Stats::COUNT> buffs;  // percent, 50 to 170; 100 is unchanged
  std::array<double, Stats::COUNT> bonus;  // percent, for good (eaten boosters)
  std::array<int, Status::COUNT> status;   // turns left, 0: doesn't have it

  bool counter = false;            // waits on Battle::counterStack
  Target* lastAttacker = nullptr;  // none for the damage of statuses
  int drainableDamage = 0;         // dealt in this action, for weapons that drain
  bool turnTaken = false, dead = false, immortal = false;
  bool swapLayers = true;  // drawn in front of its target once it has run there

  // Dark doubles: the damage they take fills zombieAggro; when it is full, zombieLimit allows a limit break.
  bool zombieMode = false, zombieLimit = false;
  double zombieAggro = 0, zombieAggroMax = 30;

  // How it is shown.
  std::string graphicType;  // the clip's name: "Bat"
  int graphicScale = 100;   // percent
  int monster = 1;          // its colour variant
  double scale = 67.7;      // heroes: replaces graphicScale in battle, unless 0
  stage::Link<TargetMC> graphic;
  stage::Link<StatusDisplay> statusDisplay;
  // Above these percentages of its health a hit plays the harder motion (hit3HP 0: it has none).
  int hit2HP = 50, hit3HP = 0;
  std::string hitAnim = "hit", hit2Anim = "hit2", hit3Anim = "hit3", dieAnim = "die";

  bool canTakeTurn() const;
  bool canMove() const;
  bool has(Status::Id id) const { return status[id] > 0; }

  void createGraphic(double x, double y, int layer = -1);  // its foot point stands at (x, y)
  // The same with another clip; a negative scale mirrors it.
  void appearAs(const std::string& clip, double scaleX, double scaleY, double x, double y, int layer);
  void createStatusDisplay(int layer = -1);
  void removeGraphic();

  // Scales a hit by the sender's statistics and sends it to all that Battle::targetType names. Returns the damage.
  int sendHit(DamageObject& hit);
  int sendHit(DamageObject&& hit) { return sendHit(hit); }
  int takeHit(DamageObject& hit);
  void sendHeal(const DamageObject& hit);
  void getHeal(double damage, double randomness);
  void takeHeal(int amount);
  virtual void addLimit(int) {}

  void setHP();   // full health for the present statistics
  void buffHP();  // after a change of its maximum health
  void addStatus(Status::Id id, int turns);
  void buff(Stats::Id id, double degree);
  void dispelBadStatus();
  void dispelGoodStatus();
  void dispelBadBuffs();
  void dispelGoodBuffs();
  void dispelAll();
  // Once a round: statuses take effect, then they fade. Those of the standby hero only fade.
  void negativeEffects();
  void negativeEffectsFade();
  void positiveEffects();
  void positiveEffectsFade();

  void prepareCounter(double chance);
  void freeze();
  void unfreeze() { status[Status::FREEZE] = 0; }

  double getStat(Stats::Id id, double boost = 0) const;  // `boost`: percent that a booster would add to `bonus`
  virtual int equipsPercent(Stats::Id) const { return 100; }
  double getEquipsStat(Stats::Id id) const { return equipsPercent(id) / 100.0; }
  virtual double getResistance(Element::Id) const;
  virtual double getResistance(Status::Id) const;
  virtual double getResistance(Stats::Id) const;
  int getHpPercent() const;  // 101 when full, 1 when gone
  std::string getHp() const;

  // Evenly spread round the value, by half of `spread` percent either way.
  static double randomize(double value, double spread = 10);

 protected:
  void refreshBars();
  void refreshStatus();
};
