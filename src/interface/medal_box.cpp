#include "interface/medal_box.h"

#include <algorithm>

#include "anim/icon_art.h"
#include "battle/battle.h"
#include "battle/ui/battle_menu.h"
#include "interface/panels.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/medals.h"

namespace {
constexpr int comes = 8, goes = 92, gone = 100;  // frames: it is there, begins to leave, is hidden
constexpr int seen = 40;                         // the frame by which the player has read it
constexpr double width = 132, height = 128;

// Whether somebody acts in battle: the notice would hide foes and the blows that strike them.
bool inTheWay() { return Battle::menu && !Battle::menu->turnStarted && !Battle::end; }
}  // namespace

void MedalBox::announce() {
  static int waiting = 0;  // the timer of a notice that is due when nobody acts; it shows the latest medal
  if (stage::runs(waiting)) return;
  if (inTheWay()) {
    waiting = stage::after(333, announce);
    return;
  }
  auto* box = static_cast<MedalBox*>(stage::root().find("medalBox"));
  if (!box) box = &stage::root().make<MedalBox>();
  box->medal = Medals::current;
  box->go(gone, false);
  box->go(2);
  box->toTop();
}

stage::Box MedalBox::covered() {
  for (auto& shown : stage::root().children())
    if (shown->name == "medalBox" && shown->visible) return {shown->x, -stage::areaY, width, height + 8};
  return {};
}

MedalBox::MedalBox() : Clip("medalBox") {
  frames = gone;
  x = stage::canvasWidth - width - 4 - stage::areaX;  // on the rim, where it hides nothing
  touchable = false;
}

void MedalBox::script() {
  visible = frame() > 1 && frame() < gone;
  if (frame() == 1 || frame() == gone) return stop();
  if (frame() == 2) stage::playSound("secret");
  if (frame() >= seen && frame() < goes && inTheWay()) go(goes);
  if (visible && depth() + 1 < int(parent()->children().size())) toTop();  // another screen was put on top
}

void MedalBox::draw(stage::Canvas& canvas) const {
  if (!medal) return;
  // How far it has still to come, or has already gone: 0 to 1.
  const double coming = std::clamp((comes - frame()) / double(comes - 2), 0.0, 1.0);
  const double out = coming + std::max(0, frame() - goes) / double(gone - goes);
  canvas.push(stage::Matrix::at(0, -stage::areaY + 8 - out * out * (height + 14)));
  kit::draw(canvas, "panel", {0, 0, width, height});
  canvas.picture(anim::icon(medal->icon), stage::Matrix::at((width - 50) / 2, 8));
  auto style = kit::heading(14);
  style.outlineWidth = 0;
  style.align = stage::TextStyle::centre;
  kit::writeIn(canvas, {8, 58, width - 16, 20}, text("splash.medal"), style);
  style = kit::body(15);
  style.align = stage::TextStyle::centre;
  kit::writeIn(canvas, {8, 78, width - 16, 42}, medal->name[std::size_t(language())], style);
  canvas.pop();
}
