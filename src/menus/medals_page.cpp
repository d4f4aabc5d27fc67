// All medals in their case; what isn't won yet is only a shape.
#include <algorithm>

#include "data/medals.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "menus/menu_page.h"
#include "menus/pages.h"

namespace {

class MedalsPage : public MenuPage {
 public:
  explicit MedalsPage(MapMenu& menu) : MenuPage(menu) {
    const auto& all = Medals::MEDALS_DISPLAY;
    panel(WHOLE, text("strip.medals"));
    // Smaller cells, so that all of them are seen at once.
    constexpr double SIZE = 0.74;
    auto& box = content->make<stage::Clip>("medals");
    box.moveTo(34, 42);
    box.scaleX = box.scaleY = SIZE;
    GUI::createIconMatrix(GUI::createMedals(box), 13, 0, 0, 17, -15.5);
    const auto won = std::count_if(all.begin(), all.end(), [](Medal* medal) { return medal->unlocked; });
    auto style = kit::heading(17);
    style.outlineWidth = 0;
    write(24, BUTTON_Y + 5, std::to_string(won) + " / " + std::to_string(all.size()), style);
  }
};

}  // namespace

void addMedalsPage() {
  MapMenu::page("medals", [](MapMenu& menu, stage::Clip& place) { place.make<MedalsPage>(menu); });
}
