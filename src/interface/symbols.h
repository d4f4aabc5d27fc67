// The symbols of statistics, elements and statuses, as all sheets of numbers show them: heroes' and foes', in battle
// and between.
#pragma once
#include <string>
#include <string_view>

#include "data/identifiers.h"
#include "stage/clip.h"

// A statistic, an element, a status: its symbol tells the name under the pointer.
class Symbol : public stage::Clip {
 public:
  Symbol(std::string_view of, const stage::Box& box);
  void explain(std::string name, std::string sentence = {});

 protected:
  std::string of;
};

// How much of an element or a status somebody keeps off. Dim while it makes no difference.
class Resistance : public Symbol {
 public:
  explicit Resistance(Element::Id id);
  explicit Resistance(Status::Id id);
  explicit Resistance(Stats::Id id);  // against changes of a statistic
  // 1 is normal, above 1 it hurts more; below 0 elements heal.
  void set(double factor);
  std::string text;
  void draw(stage::Canvas& canvas) const override;
  static constexpr double WIDTH = 37, HEIGHT = 36, COLUMN = 40.3, ROW = 39;

 private:
  double factor = 1;
  bool heals = false;
};
