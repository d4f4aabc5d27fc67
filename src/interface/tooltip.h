// The box that explains what lies under the pointer. Its kind decides what it tells and to which side it opens; it
// fills itself as soon as it is on the stage. Only one is open at a time: see GUI::showTooltip.
#pragma once
#include <string>
#include <vector>

#include "interface/panels.h"
#include "interface/thing.h"

class Icon;

// Things that explain themselves where the pointer rests: see RestingPointer.
class HasTooltip {
 public:
  virtual void showTooltip() = 0;

 protected:
  ~HasTooltip() = default;
};

class Tooltip : public stage::Clip {
 public:
  enum Kind {
    DEFAULT = 1,  // SPELL
    FOE = 3,      // a combatant's name and level
    STATUS_LEFT = 4,
    STATUS_RIGHT = 5,
    NAME = 6,
    WORDS = 7,  // name and sentence, as for all kinds without a form of their own
    DROP = 8,
    SUMMON = 9,
    EQUIP = 10,
    EQUIP_SHOP = 11,
    EQUIP_LEFT = 14,
    WORDS_LEFT = 12,
    WORDS_RIGHT = 13,
    NAME_LEFT = 15,
    NAME_RIGHT = 16,
    FOE_RIGHT = 17,
    FOE_LEFT = 18,
    QUEST_LEFT = 19,
    QUEST_RIGHT = 20,
    SPELL = 21,
    HINT = 22  // a sentence in a bubble
  };

  Tooltip(Thing data, int kind);
  const Thing data;
  const int goFrame;
  std::vector<Icon*> icons;  // what a quest wants
  const stage::Box& area() const { return box; }

  void script() override;
  void draw(stage::Canvas& canvas) const override;

 private:
  kit::Label& write(const std::string& name, std::string text, double x, const stage::TextStyle& style);
  void mark(const std::string& name, std::string_view of, double x, float alpha = 1);
  void title(const std::string& text);
  void body(const std::string& text);
  void nameAndWords();
  void spell();
  void equip();
  void quest();
  void place();
  stage::Box box;
  double down = 0;  // the y of the next line
};
