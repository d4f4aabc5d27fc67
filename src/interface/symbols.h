// Symbols of statistics, elements and statuses for the sheets of a hero, in battle and on the pages between.
#pragma once
#include <string>
#include <string_view>

#include "data/identifiers.h"
#include "interface/tooltip.h"
#include "stage/clip.h"

// The symbol of a statistic, an element or a status. Its name is shown under the pointer.
class Symbol : public stage::Clip, public HasTooltip {
 public:
  Symbol(std::string_view of, const stage::Box& box);
  void explain(std::string name, std::string sentence = {});
  void showTooltip() override;

 protected:
  std::string of;

 private:
  Note note;
};

// A resistance to an element or a status, in percent; dim for factor 1.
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
