// A hero: levels, magic, limit gauge, skills, six pieces of equipment and their effects, and all actions in battle.
#pragma once
#include <array>
#include <string>
#include <utility>

#include "battle/target.h"
#include "data/heroes.h"

struct Equip;
struct Item;
struct Spell;

class Player : public Target, public HeroKit {
 public:
  explicit Player(int playerNo);  // 1 Zari, 2 Duzeror, 3 Zeviz, 4 Vuza; at level 1, in their first clothes

  double EXP = 100, EXPnext = 100;
  int realMP = 0, maxMP = 0;
  double limit = 0;  // 0 to 100
  enum Slime { HERO = 0, SLIME_FORM = 1, TURNING_BACK = 2, LANDED = 4 };
  int slime = HERO;
  int position = 0;

  Equip*& slot(int pos);  // 1 weapon, 2 hat, 3 armour, 4 to 6 flairs

  // Growing.
  void setStats();
  void setHPMP();
  void capHPMP();
  void levelUp();
  void gainLevels(int count);              // with the experience that they cost
  std::pair<int, int> addExp(int amount);  // percent of the way to the next level, before and after
  static void calculateSP();
  void setEquipGraphics();
  bool inParty() const;

  int equipsPercent(Stats::Id) const override;
  double getResistance(Element::Id) const override;
  double getResistance(Status::Id) const override;
  double getResistance(Stats::Id) const override { return 1; }

  // On the battle stage.
  void initBattle(int position, int layer = -1);
  void positionGraphic(int layer = -1);
  void clearBattleVars();
  void slimify(int mode = 0);
  void unslimify();
  void createSlimeGraphic(double x = 0, double y = 0, int layer = 0);

  std::string getMp() const;
  int getMpPercent() const;
  int getExpPercent() const;
  int getLimitPercent() const;

  // Acting. The hero's clip calls castSpell, passItem, throwItem and eatItem at the right frame of the motion.
  bool canBeChosen(Kind kind) const;  // as the target of a command of this kind
  bool canEat() const { return slime != SLIME_FORM; }
  void startTurn() { drainableDamage = 0; }
  void useSkill(Spell* spell);
  void castSpell();
  void useItem(Item* item);
  bool eatItem(Item* item = nullptr);  // whether it had an effect
  void passItem();
  void throwItem();
  void revive(double percent = 33);
  void getHealMP(double damage, double randomness);
  void outsideHeal(int amount);
  void outsideHealMP(int amount);
  void buffMP();
  // Sends the hit that the hero's clip calls: "quickslash", "legend(2)" ... False if he has no such step.
  bool hitStep(const std::string& step, int stage);
  static bool isHitStep(std::string_view step);

  // The limit gauge.
  void addLimit(int damage) override;
  bool hasLimit() const { return skillsLimit.size() > 1; }
  bool hasLimitSkill() const;
  void resetLimit();

  // Effects of equipment.
  void bonusSpell(double percent);
  bool autoSpell();
  void autoBuff();
  void autoStatus();
  double elementalBoost(Element::Id element) const;
  void combineWeaponEffects(DamageObject& hit) const;
  Spell* getCounterSkill() const;
  // Takes back a part of the damage dealt if the weapon drains; `bySkill`: in any case. False if it doesn't.
  bool drain(bool bySkill = false);
  void drainHP();
  void drainMP();
};

// The four heroes and how they join.
namespace Players {

inline Player *player1 = nullptr, *player2 = nullptr, *player3 = nullptr, *player4 = nullptr;
inline std::array<Player*, 4> PLAYERS{};
// Skin numbers of what they wear, by hero number: weapon, hat, armour, three flairs.
inline std::array<std::array<int, 6>, 5> equips{};

void init();
double getAverageLevel();
void getZari();
void getDuzeror();
void getZeviz();

}  // namespace Players
