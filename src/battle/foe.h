// A foe. What its kind is made of and how it acts stands in content/foes; this class makes it grow to its level, plays
// its turns and gives its rewards.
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
  bool gone = false;                               // its death is done with, its place may be taken
  bool unreplacable = false;                       // but not this one's
  int difBonus = 0;
  bool isHard = false;
  int aggro = 0;
  bool nameless = false;  // "???"

  void takeTurn();
  void takeTurn(const FoeKind::Outcome& outcome);  // one that it would have drawn
  void counter2();
  void die();
  void castSpell(const std::string& clip);
  // What the party knows of it. The nameless count as scanned, and are never recorded.
  bool isScanned() const;
  void scan();
  // A routine that its clip asks for: "attack1", "special1(2)". False if the kind has none.
  bool call(Name routine, int argument);
  bool spawnFoe(const std::vector<const FoeKind*>& kinds, int level, int scale = 0);

  // Numbers that a kind keeps for itself between its turns.
  std::map<int, double> fields;  // by Name::id

  static inline bool spawnedFoe = false;  // the one being built was called by another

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
  std::vector<ScriptPlayer*> everybody() override;
  int argument = 0;        // of the call: special1(2)
  bool unspawned = false;  // the last summons found no place
};
