#include "menus/menu_page.h"

#include <algorithm>

#include "data/texts.h"
#include "interface/gui.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/options.h"
#include "world/splash.h"

using stage::Box;

MenuPage::MenuPage(MapMenu& menu) : Clip("page"), menu(menu) {
  moveTo(83, -405);
  frames = 2;  // runs its script in every tick
  ground = &make<Clip>("ground");
  frame = &make<Clip>("frame");
  content = &make<Clip>("content");
  back = &frame->make<kit::Button>(63, 34, text("word.back"), "red");
  back->name = "back";
  back->moveTo(300, BUTTON_Y);
  back->onPress = [this, &menu] {
    stage::ignoreDoubleClick();  // the page that opens now has a back button, too
    if (goBack) return goBack();
    stage::playSound("press");
    menu.closeMenus();
  };
  if (Options::fades) tint.alpha = 0.1f;
}

void MenuPage::clear() {
  GUI::removeTooltip();
  GUI::removeIcons();
  ground->removeChildren();
  content->removeChildren();
  ground->hitBox = {};
}

void MenuPage::markChosen(Clip* icon) {
  if (mark) mark->remove();
  if (!icon) return;
  mark = icon->parent()->make<Drawn>([](stage::Canvas& canvas) { canvas.fill({-3, -3, 56, 56}, kit::gold, 12); });
  mark->moveTo(icon->x, icon->y);
  mark->setDepth(icon->depth());
}

kit::Panel& MenuPage::panel(const Box& box, const std::string& title, const std::string& look) {
  // One hit box over all panels, their ribbons and gaps, so that the field behind gets no presses there.
  double left = box.x, top = title.empty() ? box.y : box.y - 12;
  double right = box.x + box.width, foot = box.y + box.height;
  Box& all = ground->hitBox;
  if (!all.empty()) {
    left = std::min(left, all.x);
    top = std::min(top, all.y);
    right = std::max(right, all.x + all.width);
    foot = std::max(foot, all.y + all.height);
  }
  all = {left, top, right - left, foot - top};
  return ground->make<kit::Panel>(box, title, look);
}

kit::Label& MenuPage::write(double x, double y, const std::string& words, const stage::TextStyle& style) {
  auto& label = ground->make<kit::Label>(words, style);
  label.moveTo(x, y);
  return label;
}

void MenuPage::writeIn(const Box& box, const std::string& words, const stage::TextStyle& style) {
  ground->make<Drawn>([=](stage::Canvas& canvas) { kit::writeIn(canvas, box, words, style); });
}

kit::Button& MenuPage::button(const std::string& name, const Box& box, const std::string& caption,
                              const std::string& tone, std::function<void()> use) {
  auto& button = content->make<kit::Button>(box.width, box.height, caption, tone);
  button.name = name;
  button.moveTo(box.x, box.y);
  button.onPress = [&button, use = std::move(use)] {
    stage::playSound(button.enabled ? "press" : "refused");
    if (button.enabled) use();
  };
  return button;
}

void MenuPage::script() {
  if (tint.alpha < 1) tint.alpha = std::min(1.f, tint.alpha + 0.15f);
  if (Icon* icon = pointer.watch(*this)) pointAt(*icon);
}

void MenuPage::refuse(const std::string& why) { menu.splash->refuse(why); }

void MenuPage::draw(stage::Canvas& canvas) const {
  if (!ground->children().empty()) canvas.fill({0, 0, 700, 400}, kit::shade);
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

std::vector<double> shareRow(const std::vector<std::string>& captions, double room, double gap) {
  std::vector<double> widths;
  double spare = room - gap * double(captions.size() - 1);
  for (auto& caption : captions) {
    widths.push_back(stage::measureText(caption, kit::onButton("blue", 12)).width);
    spare -= widths.back();
  }
  for (double& width : widths) width += spare / double(captions.size());
  return widths;
}

Sections::Sections(const std::string& name, const std::vector<Section>& sections, std::function<void(int)> choose)
    : Clip(name) {
  moveTo(368, 340);
  hitBox = {0, 0, 320, 46};
  std::vector<std::string> captions;
  for (auto& section : sections) captions.push_back(section.caption);
  const auto widths = shareRow(captions, 302, 2);
  double left = 9;
  for (auto& section : sections) {
    const double width = widths[buttons.size()];
    auto& button = make<kit::Button>(width, 32, section.caption, "blue");
    button.name = section.name;
    button.icon = section.icon;
    button.textSize = 12;
    button.moveTo(left, 8);
    left += width + 2;
    if (!section.hint.empty()) {
      button.onEnter = [this, &button, note = Note{section.hint, {}}] {
        GUI::showTooltip(*this, button.x + 15, button.y - 45, note, Tooltip::NAME_LEFT, true);
      };
      button.onLeave = [] { GUI::removeTooltip(); };
    }
    button.onPress = [choose, number = int(buttons.size())] {
      stage::playSound("page");
      choose(number);
    };
    buttons.push_back(&button);
  }
}

void Sections::light(int section) {
  for (int i = 0; i < int(buttons.size()); ++i) buttons[std::size_t(i)]->tone = i == section ? "gold" : "blue";
}

void Sections::shine(int section, bool on) { buttons[std::size_t(section)]->tint.alpha = on ? 1 : 0.5f; }
