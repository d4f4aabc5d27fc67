// A foe. content/foes describes its kind and how it acts; this class scales it to its level, plays its turns and gives
// its rewards.
#pragma once
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "anim/script_player.h"
#include "battle/target.h"
#include "data/foe_kinds.h"

struct Item;

class Foe : public Target, public ScriptPlayer {
 public:
  // Also built outside battle, for its picture and its numbers: then it has no clip.
  Foe(const FoeKind& kind, int level, double x = 0, double y = 0, int scale = 0);

  const FoeKind& kind;
  int AP = 0, SP = 0, EXP = 0, gold = 0;
  std::vector<std::pair<Item*, double>> dropList;  // chance in percent
  bool gone = false;                               // its death has been played: a summoned foe may take its place
  bool unreplacable = false;                       // no summoned foe may take its place
  int difBonus = 0;
  bool isHard = false;
  int aggro = 0;
  bool nameless = false;  // shown as "???"

  void takeTurn();
  void takeTurn(const FoeKind::Outcome& outcome);  // with this outcome instead of a drawn one
  void counter2();
  void die();
  void castSpell(std::string_view clip);
  // Nameless foes count as scanned and are never recorded; asking about one unlocks a medal.
  bool isScanned() const;
  void scan();
  // Runs a routine of its kind that the clip calls: "attack1", "special1(2)". False if the kind has none of this name.
  bool call(Name routine, int argument);
  bool spawnFoe(const std::vector<const FoeKind*>& kinds, int level, int scale = 0);

  // Variables of the kind's scripts, kept between turns.
  std::map<int, double> fields;  // by Name::id

  static inline bool spawnedFoe = false;  // the foe being built is summoned: levelUp() skips the raise of later rounds

 private:
  void init(int level, double x, double y, int scale);
  void levelUp();
  void recalculateElementalResistance();
  void startTurn();
  void act(const FoeKind::Outcome& outcome);
  void makeFoe(int slot, const FoeKind& kind, int level, int scale);
  void climb(int ladder);

  double answer(const Ask& ask) override;
  void perform(const Step& step) override;
  void strike(const Step& step);
  bool aim(const Step& step);
  void moveTail(Name motion);
  std::vector<ScriptPlayer*> everybody() override;
  int argument = 0;        // of the call: special1(2)
  bool unspawned = false;  // the last summons found no place
};
