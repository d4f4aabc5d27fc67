// The statuses and stat changes that float above a combatant's head, in two rows of small chips. Each tells what it is
// when the pointer rests on it. Over heads that reach out of the picture they hang as high as they can be seen.
#pragma once
#include <string_view>

#include "data/identifiers.h"
#include "stage/clip.h"

class Target;

class StatusDisplay : public stage::Clip {
 public:
  explicit StatusDisplay(stage::Point head);
  void update(const Target& of);
  void hideAll();
  double top() const { return y - height(); }  // on the stage
  // Where it has room for both rows.
  static double highest();

  // A chip. Its frame is what it shows: 2 to 21 statuses, 22 to 28 rises in the order of Buff::BUFFS, 29 to 35 falls.
  class Icon : public stage::Clip {
   public:
    explicit Icon(std::string name);
    std::string box;  // the number on it
    std::string_view mark;
    void draw(stage::Canvas& canvas) const override;
  };

 private:
  double height() const;
  // Made when first needed: most of a battle's 27 for each combatant never are.
  Icon& icon(const char* name, std::string_view mark, int frame, int number);
  void position(Icon& icon, double row);
  const stage::Point head;
  int p = 0, pp = 0;  // icons in the row being laid out, and the next one's place
};

// The picture of a status among the marks.
std::string_view markOf(Status::Id id);
