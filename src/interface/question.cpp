#include "interface/question.h"

#include <cmath>

#include "data/texts.h"
#include "interface/panels.h"
#include "interface/steering.h"
#include "stage/sound.h"
#include "stage/stage.h"

// The y of a box in the middle of the canvas. If its buttons, from `first` to `last` in the box, would lie under the
// pointer, it moves up, or else down: a slow double click on what has opened the box would press one unread.
static double besidePointer(const stage::Box& box, double first, double last) {
  constexpr double apart = 24, edge = 16;
  const stage::Point at = stage::pointer();
  const double middle = (stage::canvasHeight - box.height) / 2;
  const double above = at.y - apart - last, below = at.y + apart - first;
  if (at.x < box.x || at.x > box.x + box.width || middle <= above || middle >= below) return middle;
  if (above >= edge) return above;
  return below + box.height <= stage::canvasHeight - edge ? below : middle;
}

Question::Question(std::string title, const std::string& words, const std::vector<Choice>& choices, double width)
    : Clip("question"), openedAt(stage::pointer()) {
  hitBox = {0, 0, stage::canvasWidth, stage::canvasHeight};
  onPress = [] {};  // the page below doesn't hear it
  stage::ignoreHammering();
  stage::holdKeys(*this, [this](const stage::Input& key) { hear(key); });  // the hero can't walk on behind it
  auto style = kit::body(16);
  style.width = width - 48;
  style.align = stage::TextStyle::centre;
  if (words.size() > 400) {
    style.size = 14;
    style.align = stage::TextStyle::left;
  }
  const bool stacked = words.empty() || choices.size() > 3;
  const double count = double(choices.size());
  const double high = words.empty() ? 0 : stage::measureText(words, style).height, top = title.empty() ? 24 : 32;
  stage::Box box{(stage::canvasWidth - width) / 2, 0, width, top + high + (stacked ? 20 + 46 * count : 76)};
  double down = stacked ? top + high + 8 : box.height - 54;
  box.y = besidePointer(box, down, stacked ? down + 46 * count - 8 : down + 38);
  auto& panel = make<kit::Panel>(box, std::move(title));
  auto& label = panel.make<kit::Label>(words, style);
  label.moveTo(24, top);
  const double button = stacked ? width - 80 : 160;
  double left = stacked ? 40 : (width - button * count - 20 * (count - 1)) / 2;
  for (auto& choice : choices) {
    auto& made = panel.make<kit::Button>(button, 38, choice.caption, choice.tone);
    made.name = choice.name;
    made.moveTo(left, down);
    made.textSize = 16;
    made.onUse = [this, run = choice.run] {
      stage::ignoreHammering();
      remove();
      if (run) run();
    };
    if (choice.tone == "gold") usual = &made;
    if (stacked) down += 46;
    else left += button + 20;
  }
}

// Stays in the corner of the canvas, wherever its parent is.
void Question::script() {
  if (!parent()) return;
  stage::Point corner = parent()->fromCanvas({0, 0});
  moveTo(corner.x, corner.y);
}

// The enter key means the golden button unless the pointer was led to another one. One that has appeared under a
// resting pointer doesn't count: it may be "Yes".
void Question::hear(const stage::Input& key) {
  if (key.again) return;  // the key that opened the question may still be held
  const stage::Point now = stage::pointer();
  const bool moved = std::hypot(now.x - openedAt.x, now.y - openedAt.y) > 8;
  const bool chosen = moved && dynamic_cast<const kit::Button*>(stage::touchedAt(now));
  const bool answers = key.key == "return" || key.key == "space";
  if (needsAim && answers && !chosen) return stage::playSound("refused");
  needsAim = false;
  if (answers && !chosen && usual) usual->onClick();
  else steer(key);
}

void Question::draw(stage::Canvas& canvas) const { canvas.fill(hitBox, stage::rgb(0x14122c, 0.55)); }

Question& Question::ask(Clip& page, const std::string& words, std::function<void()> yes, std::function<void()> no,
                        const std::string& title) {
  return page.make<Question>(title, words,
                             std::vector<Choice>{{"yes", text("word.yes"), "red", std::move(yes)},
                                                 {"no", text("word.no"), "gold", std::move(no)}});
}

Question& Question::tell(Clip& page, const std::string& words, const std::string& title) {
  return page.make<Question>(title, words, std::vector<Choice>{{"ok", text("word.ok"), "gold", {}}},
                             words.size() > 400 ? 640 : 420);
}
