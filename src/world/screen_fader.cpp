#include "world/screen_fader.h"

#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"

ScreenFader::ScreenFader(Maps& maps) : Clip("fader"), maps(maps) {
  frames = 86;
  label("fadeIn", 2);
  label("fadeOut", 14);
  label("fadeOut2", 26);
  // Frame 7 takes one off `busy`: when the field starts, it is added here; in a warp, the cat has added it.
  at(1, [this] {
    ++this->maps.busy;
    go("fadeIn");
  });
  at(2, [this] { this->maps.menu.fade("fadeIn"); });
  at(3, [this] {
    if (this->maps.player) this->maps.player->updatePosition();
  });
  at(7, [this] { --this->maps.busy; });
  at(13, [this] { home(); });
  at(14, [this] { this->maps.menu.fade("fadeOut"); });
  at(23, [this] { this->maps.nextMap(); });
  at(26, [this] {
    ++this->maps.busy;
    this->maps.menu.fade("fadeOut2");
  });
  at(35, [this] {
    stop();
    this->maps.startBattle(true);
  });
  slide(39, RIGHT);
  slide(51, LEFT);
  slide(63, UP);
  slide(75, DOWN);
}

// The old screen slides out, faster and faster, then the new one in.
void ScreenFader::slide(int first, const std::string& side) {
  label(side, first);
  const Cell out = stepTo(opposite(side));
  auto move = [this, out](int by) {
    maps.x += out.x * by;
    maps.y += out.y * by;
  };
  for (int i = 0; i < 5; ++i) {
    at(first + i, [this, i, side, move] {
      if (i == 0) maps.slideBeside(side);
      if (i == 1) ++maps.busy;
      move(10 + 10 * i);
    });
    at(first + 6 + i, [this, i, move] {
      if (i == 3) --maps.busy;
      move(50 - 10 * i);
    });
  }
  at(first + 5, [this, side, out] {
    maps.nextMap();
    maps.slideBeside(opposite(side));
    maps.moveTo(-out.x * SLID, -out.y * SLID);
  });
  at(first + 11, [this] {
    home();
    if (maps.player) maps.player->setCave();
  });
}

void ScreenFader::home() {
  stop();
  maps.x = maps.y = 0;
  maps.slideBeside("");
  maps.highlight();
}
