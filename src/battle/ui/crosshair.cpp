#include "battle/ui/crosshair.h"

#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "interface/gui.h"
#include "interface/panels.h"

namespace {
// The marks are drawn for their smallest size on the stage, which is 1.2.
constexpr double drawn = 1 / 1.2;
}  // namespace

Crosshair::Crosshair(Target* aim) : Clip("onAll"), target(aim) {
  frames = 4;
  stop();
  hitBox = {-29, -29, 58, 58};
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

void Crosshair::draw(stage::Canvas& canvas) const {
  kit::draw(canvas, frame() >= OVER ? "target-over" : "target", 0, 0, frame() == PRESSED ? drawn * 0.9 : drawn);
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
  kit::draw(canvas, "swap", 0, 0,
            drawn * (frame() == Crosshair::OVER      ? 1.12
                     : frame() == Crosshair::PRESSED ? 0.9
                                                     : 1));
}
