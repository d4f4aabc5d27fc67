// Asks before leaving for the title.
#include "data/texts.h"
#include "menus/menu_page.h"
#include "menus/pages.h"

void addQuitPage() {
  MapMenu::page("quit", [](MapMenu& menu, stage::Clip& place) {
    struct QuitPage : MenuPage {
      explicit QuitPage(MapMenu& menu) : MenuPage(menu) {
        back->remove();
        panel({150, 110, 400, 170}, text("strip.quit"));
        auto style = kit::body(16);
        style.align = stage::TextStyle::centre;
        writeIn({176, 134, 348, 76}, text("quit.ask"), style);
        button("b1", {178, 218, 164, 40}, text("quit.yes"), "red", [&menu] { menu.quit(true); }).textSize = 16;
        button("b2", {358, 218, 164, 40}, text("quit.no"), "gold", [&menu] { menu.quit(false); }).textSize = 16;
      }
    };
    place.make<QuitPage>(menu);
  });
}
