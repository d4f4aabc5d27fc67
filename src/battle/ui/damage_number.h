// The numbers and words over a combatant: damage, healing, misses, statuses and stat changes. They remove themselves.
// Many numbers over one head stand in a column: each new one pushes the others up, and the oldest away. The more
// combatants are struck at once, the smaller and fewer they are, so that everybody can still be seen.
#pragma once
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "data/identifiers.h"
#include "stage/clip.h"

class Target;

class DamageNumber : public stage::Clip {
 public:
  // Numbers of the styles: those from 9 on are words for statuses, from 30 on for stat changes.
  enum Style {
    DAMAGE = 1,
    HEAL = 2,
    CRITICAL = 3,
    MISS = 4,
    HEAL_MP = 5,
    LOSE_MP = 6,
    DEATH = 7,
    LIMIT = 8,
    STATUS = 9,
    BUFF = 30,
    DEBUFF = 37,
    SP = 44,
    SCAN = 45,
    SUPER_EFFECTIVE = 48,
    NOT_EFFECTIVE = 49
  };

  static void displayDamage(int style, double amount, Target& over);
  static void displayStatus(Status::Id status, Target& over);
  static void displayBuff(Stats::Id stat, bool up, Target& over);

  DamageNumber(int style, double amount);
  const int style;
  const std::string number;
  stage::Point home;  // the middle of its drawing on the stage; the clip's own x and y lie elsewhere
  void script() override;
  void draw(stage::Canvas& canvas) const override;
  double top() const { return home.y + moved.y + room().first; }  // once it has landed

 private:
  const Target* over = nullptr;
  stage::Point head;              // of the combatant, when it was made
  stage::Point moved, seen;       // offset that keeps them apart: the goal, and the present one
  double size = 1, seenSize = 1;  // the goal, which never grows, and the present one
  double half = 0;                // of its width at size 1
  int late = 0;                   // ticks until it is seen
  int leaving = 0;                // ticks since it was pushed away
  bool inColumn = false;          // other numbers stand over the same head
  bool isSign = false;            // a word that is shown as a sign in a row of them
  mutable std::shared_ptr<const stage::Bitmap> drawn;
  mutable double drawnFor = 0;  // the scale of `drawn`

  static std::vector<DamageNumber*> all();  // on the stage, the oldest first
  static int countStruck();                 // the combatants over whom something new is written
  static void standInRow(const std::vector<DamageNumber*>& words);
  void appearOver(const Target& one);
  void goHome();
  void findPlace();
  void standInColumn();
  bool meets(const DamageNumber& other, stage::Point offset) const;  // if it is moved there
  double highest() const;                                            // the upper edge of what can be seen there
  double age() const;
  bool waits() const;  // a word, for a foe who has been called and is still on his way
  bool isNumber() const { return style <= DEATH || style >= SUPER_EFFECTIVE; }  // leaps; words rise
  bool isStatus() const { return style >= STATUS && style < BUFF + 14; }        // a status or a statistic
  // Its upper and lower edge, relative to its own y.
  std::pair<double, double> room() const;
  void drawSign(stage::Canvas& canvas) const;
};
