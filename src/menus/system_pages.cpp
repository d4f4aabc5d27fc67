// Options, cheats and saves as pages of the field menu.
#include "data/texts.h"
#include "menus/menu_page.h"
#include "menus/options_page.h"
#include "menus/pages.h"
#include "menus/save_menu.h"
#include "stage/stage.h"

namespace {

class SettingsPage : public MenuPage {
 public:
  explicit SettingsPage(MapMenu& menu) : MenuPage(menu) {
    back->hitBox.width = 57;
    showOptions();
  }

 private:
  // Shows one of two pages, with a button that leads to the other.
  template <class Page>
  void show(const char* title, const char* other, std::function<void()> changed, void (SettingsPage::*next)()) {
    clear();
    back->caption = text("word.back");
    panel(WHOLE, text(title));
    auto& all = content->make<Page>(std::move(changed));
    all.moveTo(20, 25);
    button(other, {37, BUTTON_Y, 254, 34}, text("option." + std::string(other)), "gold", [this, next] {
      stage::ignoreDoubleClick();  // the other page has a button here, too
      (this->*next)();
    }).textSize = 15;
  }
  void showOptions() {
    show<OptionsPage>(
        "option.title", "cheats", [this] { showOptions(); }, &SettingsPage::showCheats);
  }
  void showCheats() {
    show<CheatsPage>(
        "option.cheats", "title", [this] { menu.updatePlayerBars(); }, &SettingsPage::showOptions);
  }
};

class SavePage : public MenuPage {
 public:
  explicit SavePage(MapMenu& menu) : MenuPage(menu) {
    panel({9, 15, 683, 380}, text("save.title"));
    auto& slots = content->make<SaveMenu>();
    slots.moveTo(30, 24);
    back->y = 360;
    back->hitBox.height = 29;
    button("backup", {376, 360, 150, 29}, text("save.backup"), "teal", [this] { SaveMenu::exportFile(*this); });
  }
};

}  // namespace

void addSystemPages() {
  MapMenu::page("options", [](MapMenu& menu, stage::Clip& place) { place.make<SettingsPage>(menu); });
  MapMenu::page("save", [](MapMenu& menu, stage::Clip& place) { place.make<SavePage>(menu); });
}
