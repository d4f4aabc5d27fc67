#include "menus/system_pages.h"

#include "anim/panels.h"
#include "data/texts.h"
#include "menus/map_menu.h"
#include "save/save_menu.h"
#include "shell/options_page.h"

using stage::Clip;

namespace {

// In the menu's own units, over the field.
const stage::Box ground{93, -393, 680, 382};

void showCheats(MapMenu& menu, Clip& page);

kit::Button& corner(Clip& panel, const char* name, const std::string& caption, double x, double width, const char* tone, std::function<void()> use) {
  auto& made = panel.make<kit::Button>(width, 34, caption, tone);
  made.name = name;
  made.x = x, made.y = 337;
  made.textSize = 15;
  made.onUse = std::move(use);
  return made;
}

void showOptions(MapMenu& menu, Clip& page) {
  page.removeChildren();
  auto& panel = page.make<kit::Panel>(ground, text("option.title"));
  auto& all = panel.make<OptionsPage>([&menu, &page] { showOptions(menu, page); });
  all.x = 10, all.y = 6;
  corner(panel, "cheats", text("option.cheats"), 28, 306, "gold", [&menu, &page] { showCheats(menu, page); });
}

void showCheats(MapMenu& menu, Clip& page) {
  page.removeChildren();
  auto& panel = page.make<kit::Panel>(ground, text("option.cheats"));
  auto& all = panel.make<CheatsPage>([&menu] { menu.updatePlayerBars(); });
  all.x = 10, all.y = 6;
  corner(panel, "back", text("word.back"), 510, 140, "red", [&menu, &page] { showOptions(menu, page); });
}

void showSaves(MapMenu&, Clip& page) {
  auto& panel = page.make<kit::Panel>(ground, text("save.title"));
  auto& slots = panel.make<SaveMenu>();
  slots.x = 20, slots.y = 16;
  auto& out = panel.make<kit::Button>(150, 28, text("save.backup"), "teal");
  out.name = "backup";
  out.x = 265, out.y = 350;
  out.onUse = [&page] { SaveMenu::exportFile(page); };
}

}  // namespace

void menus::addSystemPages() {
  MapMenu::page("options", showOptions);
  MapMenu::page("save", showSaves);
}
