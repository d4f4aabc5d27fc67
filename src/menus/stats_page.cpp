// How each statistic of a hero is made up, and the hero's resistances.
#include <cmath>

#include "anim/icon_art.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "menus/hero_page.h"
#include "menus/pages.h"

namespace {

class StatsPage : public HeroPage {
 public:
  explicit StatsPage(MapMenu& menu) : HeroPage(menu, 337) { back->hitBox.width = 49; }

 private:
  void show() override {
    clear();
    auto& sheet = content->make<HeroPanel>();
    sheet.growth = true;
    sheet.display(hero());
    panel(RIGHT, text("stats.parts"));
    double top = 52;
    for (Stats::Id id : Stats::STATS) {
      auto& row = content->make<Symbol>(value(id), stage::Box{0, 0, 232, 28});
      row.name = std::string(value(id)) + "f";
      row.moveTo(300, top);
      const std::string name = Stats::getString(id), formula = this->formula(id);
      row.make<Drawn>([=](stage::Canvas& canvas) {
        kit::draw(canvas, "well", {0, 0, 232, 28});
        canvas.picture(anim::mark(value(id)), stage::Matrix::at(5, 4, 0.4, 0.4));
        auto right = kit::body(14.5);
        right.align = stage::TextStyle::right;
        kit::write(canvas, 224, 4, formula, right);
        kit::writeIn(canvas, {31, 3, 189 - stage::measureText(formula, right).width, 22}, name, kit::caption(13));
      });
      top += 32;
    }
    auto& figure = content->make<HeroFigure>(dressedHero(hero().playerNo), 0.8);
    figure.moveTo(600, 240);
  }
  std::string formula(Stats::Id id) const {
    const double own = std::floor(hero().base[id] * hero().bonus[id] / 10 + 1e-6) / 10;  // one decimal, cut
    return GUI::formatSum(own, 1) + " x " + GUI::formatNumber(hero().getEquipsStat(id));
  }
};

}  // namespace

void addStatsPage() {
  MapMenu::page("stats", [](MapMenu& menu, stage::Clip& place) { place.make<StatsPage>(menu); });
}
