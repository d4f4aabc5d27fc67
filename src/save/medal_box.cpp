#include "save/medal_box.h"

#include <algorithm>

#include "anim/icon_art.h"
#include "anim/panels.h"
#include "save/medals.h"
#include "stage/sound.h"
#include "stage/stage.h"

namespace {
constexpr int comes = 8, goes = 92, gone = 100;  // frames
constexpr double width = 300, height = 66;
}  // namespace

void MedalBox::announce() {
  auto* box = stage::root().find("medalBox");
  if (!box) box = &stage::root().make<MedalBox>();
  box->go(gone, false);
  box->go(2);
  box->toTop();
}

MedalBox::MedalBox() : Clip("medalBox") {
  frames = gone;
  x = (stage::canvasWidth - width) / 2 - stage::areaX;
  touchable = false;
}

void MedalBox::script() {
  visible = frame() > 1 && frame() < gone;
  if (frame() == 1 || frame() == gone) return stop();
  if (frame() == 2) stage::playSound("secret");
  if (visible && depth() + 1 < int(parent()->children().size())) toTop();  // a new screen has come
}

void MedalBox::draw(stage::Canvas& canvas) const {
  if (!Medals::current) return;
  double out =
      std::clamp((comes - frame()) / double(comes - 2), 0.0, 1.0) + std::max(0, frame() - goes) / double(gone - goes);
  canvas.push(stage::Matrix::at(0, -stage::areaY + 8 - out * out * (height + 14)));
  kit::draw(canvas, "panel", {0, 0, width, height});
  canvas.picture(anim::icon(Medals::current->icon), stage::Matrix::at(10, 8));
  auto title = kit::heading(14);
  title.outlineWidth = 0;
  kit::write(canvas, 70, 10, text("splash.medal"), title);
  kit::writeIn(canvas, {70, 28, width - 80, 28}, Medals::current->name[std::size_t(language())], kit::body(17));
  canvas.pop();
}
