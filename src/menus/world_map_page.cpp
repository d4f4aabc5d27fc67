// The world as the party knows it: every screen that was visited, as it looks from far above.
#include <cmath>
#include <map>
#include <memory>
#include <mutex>

#include "anim/svg.h"
#include "anim/theme.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "menus/menu_page.h"
#include "menus/pages.h"
#include "stage/stage.h"
#include "state/game.h"
#include "world/maps.h"
#include "world/painter.h"
#include "world/screen.h"

using stage::Box;
using stage::Canvas;
using stage::Matrix;

namespace {

constexpr int ACROSS = 11, DOWN = 10;
constexpr double WIDTH = 60, HEIGHT = 29.6;

// A small picture of a screen. It is drawn on a worker thread, and fades in when it is there.
class Miniature {
 public:
  explicit Miniature(const MapScreen& screen) {
    stage::drawAhead([&screen, here = made] {
      const ScreenArt art(screen);
      Canvas canvas;
      canvas.push(Matrix::at(0, 0, WIDTH * 2 / 700, HEIGHT * 2 / 400));
      art.ground.draw(canvas);
      art.crowns.draw(canvas);
      art.roofs.draw(canvas);
      canvas.pop();
      auto picture = stage::compose(canvas, {0, 0, WIDTH * 2, HEIGHT * 2});
      std::lock_guard guard(here->lock);
      here->picture = picture;
    });
  }
  std::shared_ptr<const stage::Bitmap> picture() const {
    std::lock_guard guard(made->lock);
    return made->picture;
  }
  static const Miniature& of(const MapScreen& screen) {
    static std::map<int, Miniature> all;
    return all.try_emplace(screen.frame, screen).first->second;
  }

 private:
  struct Made {
    std::mutex lock;
    std::shared_ptr<const stage::Bitmap> picture;
  };
  std::shared_ptr<Made> made = std::make_shared<Made>();
};

class MapTile : public stage::Clip, public HasTooltip {
 public:
  enum Looks { UNKNOWN = 1, VISITED, HERE };
  MapTile(int column, int row, Looks look) : Clip("tile" + std::to_string(column) + "_" + std::to_string(row)) {
    moveTo(20 + WIDTH * column, 42 + HEIGHT * row);
    hitBox = {0, 0, WIDTH, HEIGHT};
    frames = HERE;
    go(look, false);
    const int number = Screens::at({column, row});
    screen = number ? Screens::find(number) : nullptr;
    const bool named = look != UNKNOWN && screen && !screen->name.empty();
    mapName = named ? screen->title()[std::size_t(language())] : text("map.unknown");
    hand = false;
    onLeave = [] { GUI::removeTooltip(); };
  }
  std::string mapName;
  void showTooltip() override {
    if (frame() == UNKNOWN) return;
    GUI::showTooltip(*parent(), x + WIDTH / 2, y + HEIGHT / 2, Note{mapName, {}},
                     x > 330 ? Tooltip::NAME_LEFT : Tooltip::NAME_RIGHT, true);
  }
  void draw(Canvas& canvas) const override {
    if (frame() == UNKNOWN || !screen)
      return canvas.fill({1.5, 1.5, WIDTH - 3, HEIGHT - 3}, stage::rgb(0x8a6a44, 0.18), 4);
    canvas.fill({0, 0, WIDTH, HEIGHT}, stage::rgb(0x4a3428), 3);
    // Until the picture is there, the tile has the colour of its land.
    auto picture = Miniature::of(*screen).picture();
    if (!picture) waited = stage::ticks();
    const float there = std::min(1.f, float(stage::ticks() - waited) / 8);
    if (there < 1)
      canvas.fill({1, 1, WIDTH - 2, HEIGHT - 2}, svg::parsed(Theme::find(screen->theme).colour("ground", 1)), 2);
    if (picture) {
      canvas.pushClip({1, 1, WIDTH - 2, HEIGHT - 2});
      canvas.push(Matrix::at(0, 0, 0.5, 0.5), {there});
      canvas.image(picture);
      canvas.pop();
      canvas.pop();
    }
    if (kit::pointed(*this)) canvas.fill({1, 1, WIDTH - 2, HEIGHT - 2}, stage::rgb(0xffffff, 0.25), 2);
  }

 private:
  const MapScreen* screen;
  mutable long waited = -100;  // the last tick without the picture
};

// A pin over a cell of the map, whose middle this is, with the head of the party's first hero. Below the uppermost row,
// where there is no room above, it hangs upside down.
void drawPin(Canvas& canvas, double x, double y, bool hangs) {
  const double hop = 4 * std::abs(std::sin(double(stage::ticks()) / 9));
  canvas.push(Matrix::at(x, hangs ? y + hop : y - hop));
  canvas.push(Matrix::at(0, 0, 1, hangs ? -1 : 1));
  kit::draw(canvas, "here", 0, 0);
  canvas.pop();
  canvas.push(Matrix::at(-19, hangs ? 14 : -56));
  dressedHero(Game::party.front()->playerNo).drawPortrait(canvas, 38);
  canvas.pop();
  canvas.pop();
}

class WorldMapPage : public MenuPage {
 public:
  explicit WorldMapPage(MapMenu& menu) : MenuPage(menu) {
    panel(WHOLE, text("strip.minimap"), "paper");
    const Maps& field = *menu.maps;
    for (int row = 0; row < DOWN; ++row)
      for (int column = 0; column < ACROSS; ++column) {
        auto look = MapTile::UNKNOWN;
        if (field.mapVisits[std::size_t(row)][std::size_t(column)]) look = MapTile::VISITED;
        if (column == field.mapX && row == field.mapY) look = MapTile::HERE;
        content->make<MapTile>(column, row, look);
      }
    if (field.mapX >= ACROSS) return;  // Mount Draft isn't on the map
    const double x = 20 + WIDTH * (field.mapX + 0.5), y = 42 + HEIGHT * (field.mapY + 0.5);
    content->make<Drawn>([x, y, hangs = field.mapY == 0](Canvas& canvas) {
      const double beat = 1.5 * std::sin(double(stage::ticks()) / 5);
      const Box box{x - WIDTH / 2 - 1 - beat, y - HEIGHT / 2 - 1 - beat, WIDTH + 2 + 2 * beat, HEIGHT + 2 + 2 * beat};
      for (auto& side : {Box{box.x, box.y, box.width, 3}, Box{box.x, box.y + box.height - 3, box.width, 3},
                         Box{box.x, box.y, 3, box.height}, Box{box.x + box.width - 3, box.y, 3, box.height}})
        canvas.fill(side, stage::rgb(0xf0553c), 1.5);
      drawPin(canvas, x, y, hangs);
    });
  }
};

}  // namespace

void addWorldMapPage() {
  MapMenu::page("minimap", [](MapMenu& menu, stage::Clip& place) { place.make<WorldMapPage>(menu); });
}
