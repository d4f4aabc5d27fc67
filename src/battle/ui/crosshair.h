// The marks that the player presses to choose a target, or to let another hero act first.
#pragma once
#include <string>
#include <vector>

#include "battle/target.h"
#include "stage/clip.h"

class Player;

class Crosshair : public stage::Clip {
 public:
  explicit Crosshair(Target* target);
  // For a whole group: it has no target, and a small mark on each of them.
  explicit Crosshair(std::vector<Target*> group);
  Target* const target;
  std::string question;  // written over the mark of a group, unless empty
  bool reaches(const Target& one) const;
  // Enlarges the touchable area until it covers the whole group.
  void surround();
  enum Looks { FIRST = 1, OUT = 2, OVER = 3, PRESSED = 4 };
  void draw(stage::Canvas& canvas) const override;

 private:
  Crosshair(Target* target, std::vector<Target*> group);
  const std::vector<Target*> group;
};

class SwapMarker : public stage::Clip {
 public:
  explicit SwapMarker(Player& target);
  Player& target;
  void draw(stage::Canvas& canvas) const override;
};
