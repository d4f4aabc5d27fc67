#include "menus/menu_page.h"

#include "data/texts.h"
#include "interface/gui.h"
#include "stage/stage.h"
#include "state/options.h"

using stage::Box;

MenuPage::MenuPage(MapMenu& menu) : Clip("page"), menu(menu) {
  x = 83, y = -405;
  frames = 2;  // runs its script in every tick
  ground = &make<Clip>("ground");
  frame = &make<Clip>("frame");
  content = &make<Clip>("content");
  back = &frame->make<kit::Button>(63, 34, text("word.back"), "red");
  back->name = "back";
  back->x = 300, back->y = LINE;
  back->onPress = [&menu] { menu.closeMenus(); };
  if (Options::fades) tint.alpha = 0.1f;
}

void MenuPage::clear() {
  GUI::removeTooltip();
  GUI::removeIcons();
  ground->removeChildren();
  content->removeChildren();
}

void MenuPage::markChosen(Clip* icon) {
  if (mark) mark->remove();
  if (!icon) return;
  mark = icon->parent()->make<Drawn>([](stage::Canvas& canvas) { canvas.fill({-3, -3, 56, 56}, kit::gold, 12); });
  mark->x = icon->x, mark->y = icon->y;
  mark->setDepth(icon->depth());
}

kit::Panel& MenuPage::panel(const Box& box, const std::string& title) { return ground->make<kit::Panel>(box, title); }

kit::Label& MenuPage::write(double x, double y, const std::string& words, const stage::TextStyle& style) {
  auto& label = ground->make<kit::Label>(words, style);
  label.x = x, label.y = y;
  return label;
}

void MenuPage::writeIn(const Box& box, const std::string& words, const stage::TextStyle& style) {
  ground->make<Drawn>([=](stage::Canvas& canvas) { kit::writeIn(canvas, box, words, style); });
}

kit::Button& MenuPage::button(const std::string& name, const Box& box, const std::string& caption,
                              const std::string& tone, std::function<void()> use) {
  auto& button = content->make<kit::Button>(box.width, box.height, caption, tone);
  button.name = name;
  button.x = box.x, button.y = box.y;
  button.onPress = [&button, use = std::move(use)] {
    if (!button.enabled) return;
    auto run = use;  // a copy: pages are often made anew by it
    run();
  };
  return button;
}

void MenuPage::script() {
  if (tint.alpha < 1) tint.alpha = std::min(1.f, tint.alpha + 0.15f);
  // A press means to use a thing, not to read about it: only a pointer that comes to rest by moving asks.
  const stage::Point now = stage::pointer();
  if (stage::pressed()) used = true;
  else if (now.x != pointer.x || now.y != pointer.y) used = false, rested = 0;
  pointer = now;
  Icon* under = nullptr;
  for (Clip* one = stage::touchedAt(now); one && one != this && !under; one = one->parent())
    under = dynamic_cast<Icon*>(one);
  if (under && !used && pointed.get() != under) {
    rested = 0;
    pointAt(*under);
  }
  if (under && !used && under->frame() == Icon::NORMAL) under->go(Icon::HIGHLIGHTED, false);
  pointed = under;
  if (under && !used && ++rested == 8 && !GUI::tooltip) under->showTooltip();
}

void MenuPage::draw(stage::Canvas& canvas) const {
  if (!ground->children().empty()) canvas.fill({0, 0, 700, 400}, stage::rgb(0x14122c, 0.45));
}

void drawGauge(stage::Canvas& canvas, std::string_view kind, const Box& box, int percent, const std::string& words) {
  kit::Bar::drawBar(canvas, kind, box, std::clamp(percent - 1, 0, 100) / 100.0);
  if (words.empty()) return;
  auto style = kit::number(12);
  style.align = stage::TextStyle::centre;
  if (double width = stage::measureText(words, style).width; width > box.width - 8)
    style.size *= (box.width - 8) / width;
  kit::write(canvas, box.x + box.width / 2, box.y + box.height / 2 - style.size * 0.67, words, style);
}

void drawRail(stage::Canvas& canvas, const Box& b) {
  canvas.fill({b.x + 1, b.y + 3, b.width, b.height}, stage::rgb(0x1c1a38, 0.35), 12);
  canvas.fill(b, kit::ink, 12);
  canvas.fill({b.x + 2, b.y + 2, b.width - 4, b.height - 4}, stage::rgb(0xf0c878), 10);
  canvas.fill({b.x + 4.5, b.y + 4.5, b.width - 9, b.height - 9}, kit::ink, 8);
  canvas.fill({b.x + 5.5, b.y + 5.5, b.width - 11, b.height - 11}, stage::rgb(0x35366e), 7);
}

Sections::Sections(const std::string& called, const std::vector<Section>& sections, std::function<void(int)> choose)
    : Clip(called) {
  x = 368, y = 340;
  hitBox = {0, 0, 320, 46};
  onPress = [] {};
  const double width = 304.0 / double(sections.size());
  for (auto& section : sections) {
    auto& button = make<kit::Button>(width - 2, 32, section.caption, "blue");
    button.name = section.name;
    button.icon = section.icon;
    button.textSize = 12;
    button.x = 9 + width * double(buttons.size()), button.y = 8;
    if (!section.hint.empty()) {
      button.onEnter = [this, &button, note = Note{section.hint, {}}] {
        GUI::showTooltip(*this, button.x + 15, button.y - 45, note, Tooltip::NAME_LEFT, true);
      };
      button.onLeave = [] { GUI::removeTooltip(); };
    }
    button.onPress = [choose, number = int(buttons.size())] { choose(number); };
    buttons.push_back(&button);
  }
}

void Sections::light(int section) {
  for (int i = 0; i < int(buttons.size()); ++i) buttons[std::size_t(i)]->tone = i == section ? "gold" : "blue";
}
