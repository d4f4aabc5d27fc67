// Everybody who fights: heroes (Player) and foes (Foe) are Targets. A Target has statistics, health, statuses, stat
// changes and resistances, sends and takes hits, and is shown on the battle stage by its clip.
#pragma once
#include <array>
#include <string>

#include "data/identifiers.h"
#include "stage/clip.h"

class TargetMC;
class StatusDisplay;
struct DamageObject;

// Whole numbers of the rules are 32 bits wide and cut, never rounded; what is too large stops at the end.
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

  // Foes: multipliers, 1 is normal. What a kind leaves alone stays 100, so that those statuses always land.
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
  bool swapLayers = true;  // runs in front of whom it strikes

  // Dark doubles fill a gauge by the damage they take, and then strike with all their might.
  bool zombieMode = false, zombieLimit = false;
  double zombieAggro = 0, zombieAggroMax = 30;

  // How it is shown.
  std::string graphicType;  // the clip's name: "Bat"
  int graphicScale = 100;   // percent
  int monster = 1;          // its look
  double scale = 67.7;      // heroes' size
  stage::Link<TargetMC> graphic;
  stage::Link<StatusDisplay> statusDisplay;
  // Above these percentages of its health a hit plays the harder motion (hit3HP 0: it has none).
  int hit2HP = 50, hit3HP = 0;
  std::string hitAnim = "hit", hit2Anim = "hit2", hit3Anim = "hit3", dieAnim = "die";

  bool canTakeTurn() const;
  bool canMove() const;
  bool has(Status::Id id) const { return status[id] > 0; }

  void createGraphic(double x, double y, int layer = -1);  // its foot point stands at (x, y)
  // The same as somebody else's clip; a scale below 0 turns it round.
  void appearAs(const std::string& clip, double scaleX, double scaleY, double x, double y, int layer);
  void createStatusDisplay(int layer = -1);
  void removeGraphic();

  // A hit goes out scaled by the sender and reaches whom Battle::targetType names; the answer is the damage dealt.
  int sendHit(DamageObject& hit);
  int sendHit(DamageObject&& hit) { return sendHit(hit); }
  int takeHit(DamageObject& hit);
  void sendHeal(const DamageObject& hit);
  void getHeal(double damage, double randomness);
  void takeHeal(int amount);
  virtual void addLimit(int) {}

  void setHP();   // healthy again
  void buffHP();  // its most health has changed
  void addStatus(Status::Id id, int turns);
  void buff(Stats::Id id, double degree);
  void dispelBadStatus();
  void dispelGoodStatus();
  void dispelBadBuffs();
  void dispelGoodBuffs();
  void dispelAll();
  // Once a round: what statuses do, then they fade.
  void negativeEffects();
  void negativeEffectsFade();
  void positiveEffects();
  void positiveEffectsFade();

  void prepareCounter(double chance);
  void freeze();
  void unfreeze() { status[Status::FREEZE] = 0; }

  double getStat(Stats::Id id) const;
  virtual double getEquipsStat(Stats::Id) const { return 1; }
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
