#include "battle/backgrounds.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "stage/stage.h"

void Backgrounds::createBackground(int number) {
  if (!Battle::stage) return;
  stage::Picture picture("places/backgrounds/" + std::to_string(std::clamp(number, 1, COUNT)) + ".svg");
  auto& background = Battle::stage->make<stage::Image>(picture, "background");
  background.x = -stage::areaX;
  background.y = -stage::areaY;
  background.setDepth(0);
}

void Backgrounds::fadeTo(int number) {
  if (!Battle::stage) return;
  if (auto* old = Battle::stage->find("background")) old->remove();
  createBackground(number);
}
