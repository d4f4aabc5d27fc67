#include "interface/notice.h"

#include "interface/panels.h"
#include "stage/stage.h"

void notice(const std::string& text) {
  if (auto* old = stage::root().find("notice")) old->remove();
  auto style = kit::body(16);
  style.align = stage::TextStyle::centre;
  style.width = 420;
  const stage::Box lines = stage::measureText(text, style);
  const double wide = lines.width + 48, high = lines.height + 38;
  auto& box = stage::root().make<kit::Panel>(
      stage::Box{(stage::canvasWidth - wide) / 2 - stage::areaX, 245 - high / 2, wide, high});
  box.name = "notice";
  box.touchable = false;
  auto& words = box.make<kit::Label>(text, style);
  words.moveTo((wide - style.width) / 2, 19);
  stage::after(2500, [shown = stage::Link<stage::Clip>(box)] {
    if (shown) shown->remove();
  });
}
