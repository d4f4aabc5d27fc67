/*
 * Shows marks over combatants and reports a press on one to Battle::menu. The clip's frames are
 * not an animation but its state: the pointer handlers jump to a frame of Looks, and draw() picks
 * image and size from it. A mark for a group has a null target, which is also what selectTarget
 * then receives.
 */
#include "battle/ui/crosshair.h"

#include <algorithm>

#include "battle/player.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "interface/gui.h"
#include "interface/panels.h"

namespace {
// Cancels the scale of 1.2 that marks for a single target have.
constexpr double drawn = 1 / 1.2;
}  // namespace

Crosshair::Crosshair(std::vector<Target*> all) : Crosshair(nullptr, std::move(all)) {}
// The group holds the single target too, so reaches() works alike for both kinds.
Crosshair::Crosshair(Target* aim) : Crosshair(aim, {aim}) {}
Crosshair::Crosshair(Target* aim, std::vector<Target*> all) : Clip("onAll"), target(aim), group(std::move(all)) {
  frames = 4;
  stop();
  hitBox = {-29, -29, 58, 58};
  if (target && target->isPlayer && target->dead) hitBox = {-85, -29, 114, 68};  // fallen heroes lie to the left
  onEnter = [this] {
    go(OVER, false);
    if (target && parent()) GUI::showTooltip(*parent(), x, y, target, target->isPlayer ? Tooltip::NAME : Tooltip::FOE);
  };
  onLeave = [this] {
    go(OUT, false);
    if (target) GUI::removeTooltip();
  };
  onPress = [this] {
    go(PRESSED, false);
    if (Battle::menu) Battle::menu->selectTarget(target);
  };
  onRelease = [this] { go(OVER, false); };
}

bool Crosshair::reaches(const Target& one) const { return std::find(group.begin(), group.end(), &one) != group.end(); }

// Call it after the mark has been placed and scaled, and only if each target has a graphic.
// Distances on the stage are divided by the scale because hitBox is in the mark's own units: a
// body 100 to the right needs 155 at scale 1, but 77.5 at scale 2.
void Crosshair::surround() {
  double left = hitBox.x, top = hitBox.y, right = -left, bottom = -top;
  for (const Target* one : group) {
    const TargetMC& body = *one->graphic;
    left = std::min(left, (body.getX(2) - x - 55) / scaleX);
    right = std::max(right, (body.getX(2) - x + 55) / scaleX);
    top = std::min(top, (body.getY(4) - y) / scaleY);
    bottom = std::max(bottom, (body.getY(1) - y) / scaleY);
  }
  hitBox = {left, top, right - left, bottom - top};
}

void Crosshair::draw(stage::Canvas& canvas) const {
  const char* look = frame() >= OVER ? "target-over" : "target";
  const double size = frame() == PRESSED ? drawn * 0.9 : drawn;
  kit::draw(canvas, look, 0, 0, size);
  if (target) return;
  // Dividing by the scale keeps the small marks on their bodies and equally large, about 0.67 at
  // rest, however far the group's mark is stretched.
  for (const Target* one : group)
    if (one->graphic)
      kit::draw(canvas, look, (one->graphic->getX(2) - x) / scaleX, (one->graphic->getY(2) - y) / scaleY,
                size * 0.8 / scaleX);
  if (question.empty()) return;
  // Undoes the mark's scale, so that the question keeps its text size.
  canvas.push(stage::Matrix::at(0, 0, 1 / scaleX, 1 / scaleY));
  kit::drawRibbon(canvas, 0, -166, question, 18);  // above the arrow over the first hero
  canvas.pop();
}

SwapMarker::SwapMarker(Player& hero) : Clip("swap" + hero.graphicType), target(hero) {
  frames = 4;
  stop();
  hitBox = {-15, -15, 30, 30};
  onEnter = onRelease = [this] { go(Crosshair::OVER, false); };
  onLeave = [this] { go(Crosshair::OUT, false); };
  onPress = [this] {
    go(Crosshair::PRESSED, false);
    if (Battle::menu) Battle::menu->quickSwapPlayer(target);
  };
}

void SwapMarker::draw(stage::Canvas& canvas) const {
  // There is no second image here, so size alone shows the state: about 0.83 at rest, 0.93 under
  // the pointer, 0.75 when pressed.
  double size = drawn;
  if (frame() == Crosshair::OVER) size *= 1.12;
  if (frame() == Crosshair::PRESSED) size *= 0.9;
  kit::draw(canvas, "swap", 0, 0, size);
}
