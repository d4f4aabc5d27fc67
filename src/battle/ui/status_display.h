// The statuses and stat changes above a combatant's head, in two rows of small chips with tooltips. They stay on the
// canvas, however high the head is.
#pragma once
#include <string_view>

#include "data/identifiers.h"
#include "interface/tooltip.h"
#include "stage/clip.h"

class Target;

class StatusDisplay : public stage::Clip {
 public:
  explicit StatusDisplay(stage::Point head);
  void update(const Target& of);
  void hideAll();
  double top() const { return y - height(); }  // on the stage
  // The smallest y at which both rows fit on the canvas.
  static double highest();

  // A chip. Its frame is what it shows: 2 to 21 statuses, 22 to 28 rises in the order of Buff::BUFFS, 29 to 35 falls.
  class Icon : public stage::Clip, public HasTooltip {
   public:
    explicit Icon(std::string name);
    void showTooltip() override;
    std::string box;  // the number on it
    std::string_view mark;
    void draw(stage::Canvas& canvas) const override;
  };

 private:
  double height() const;  // of what is shown now, above the display's own y
  // Made when first needed: most of a battle's 27 for each combatant never are.
  Icon& icon(std::string_view name, std::string_view mark, int frame, int number);
  void position(Icon& icon, double row);  // beside the last one
  const stage::Point head;
  int p = 0, pp = 0;  // the number of icons in the row being laid out, and the next one's place
};

// The name of a status's picture, for anim::mark().
std::string_view markOf(Status::Id id);
