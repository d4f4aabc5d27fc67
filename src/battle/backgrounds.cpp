#include "battle/backgrounds.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "stage/stage.h"

namespace {
// Looks for its picture when it is first drawn: battles without a window do without.
class Background : public stage::Clip {
 public:
  explicit Background(int number) : Clip("background"), number(number) {}
  void draw(stage::Canvas& canvas) const override {
    if (!picture) picture = stage::Picture("places/backgrounds/" + std::to_string(number) + ".svg");
    canvas.picture(picture);
  }

 private:
  int number;
  mutable stage::Picture picture;
};
}  // namespace

void Backgrounds::createBackground(int number) {
  if (!Battle::stage) return;
  auto& background = Battle::stage->make<Background>(std::clamp(number, 1, COUNT));
  background.x = -stage::areaX;
  background.y = -stage::areaY;
  background.setDepth(0);
}

void Backgrounds::fadeTo(int number) {
  if (!Battle::stage) return;
  if (auto* old = Battle::stage->find("background")) old->remove();
  createBackground(number);
}
