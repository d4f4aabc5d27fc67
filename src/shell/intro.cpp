// What comes before the title on the first evening: who made the game, and how it all began.
#include <algorithm>
#include <cmath>

#include "anim/figure.h"
#include "anim/story_picture.h"
#include "data/texts.h"
#include "shell/title.h"
#include "stage/stage.h"
#include "state/bgm.h"
#include "state/wrapper.h"

using stage::Canvas;
using stage::Clip;

namespace title {
namespace {

const stage::Box all{-stage::areaX, -stage::areaY, stage::canvasWidth, stage::canvasHeight};

// 0 to 1 and back again, in the first and the last frames of a stretch.
double shown(int frame, int first, int last, int fade) {
  return std::clamp(std::min(frame - first, last - frame) / double(fade), 0.0, 1.0);
}

// A slime hops in and falls asleep on the name.
class Splash : public Clip {
 public:
  explicit Splash(MainMenu& menu) : Clip("skip"), menu(menu), slime(anim::Figure::foe("Slime", 1)) {
    frames = 93;
    hitBox = all;
    onPress = [this] { this->menu.fadeTo(MainMenu::INTRO); };
    at(3, [] { Wrapper::loadAllFiles(false); });
    at(90, [this] { this->menu.fadeTo(MainMenu::INTRO); });
    at(93, [this] { stop(); });
  }
  void draw(Canvas& canvas) const override {
    canvas.fill(all, stage::rgb(0x14122c));
    static const stage::Picture valley("places/title/background.svg");
    const float seen = float(shown(frame(), 0, 92, 12));
    canvas.push({}, {seen});
    canvas.picture(valley, stage::Matrix::at(all.x, all.y));
    canvas.fill(all, stage::rgb(0x181a48, 0.8));
    auto style = kit::heading(34);
    style.align = stage::TextStyle::centre;
    kit::write(canvas, 350, 262, text("splash.maker"), style);
    const bool asleep = frame() > dozes;
    const double hop = frame() < arrives ? std::abs(std::sin(frame() / double(arrives) * 3 * 3.14159)) * 70 : 0;
    canvas.push(stage::Matrix::at(350 - std::max(0, arrives - frame()) * 11, 262 - hop, 1.25, 1.25));
    slime.draw(canvas, frame(), asleep ? anim::Pose{"doze", std::min(0.5, (frame() - dozes) / 60.0)} : anim::Pose{});
    canvas.pop();
    for (int z = 0; z < 3; ++z) {
      const int age = frame() - dozes - 4 - 9 * z;
      if (age <= 0) continue;
      style.size = 16 + 5 * z;
      style.colour = kit::text;
      kit::write(canvas, 412 + 18 * z + 3 * std::sin(age / 6.0), 146 - 24 * z - age * 0.3, "z", style);
    }
    canvas.pop();
  }

 private:
  static constexpr int arrives = 36, dozes = 46;  // frames
  MainMenu& menu;
  anim::Figure slime;
};

// Four pictures and a sentence to each, until the sky opens over the title.
class Intro : public Clip {
 public:
  explicit Intro(MainMenu& menu) : Clip("intro") {
    frames = 910;
    for (int i = 1; i <= 4; ++i) pictures.push_back(anim::storyPicture(i));
    at(904, [&menu] { menu.fadeTo(MainMenu::TITLE); });
    at(910, [this] { stop(); });
  }
  void draw(Canvas& canvas) const override {
    canvas.fill(all, stage::rgb(0x14122c));
    constexpr int length = 226;
    for (int i = 0; i < 4; ++i) {
      int from = i * length, to = from + length + (i < 3 ? 14 : 0);
      if (frame() < from || frame() > to) continue;
      canvas.push({}, {float(shown(frame(), from, to, 18))});
      // 700 x 400 are a little more than the canvas: one looks slowly from side to side.
      const double looked = (frame() - from) / double(to - from);
      canvas.picture(pictures[std::size_t(i)],
                     stage::Matrix::at(all.x - 50 * (i % 2 ? 1 - looked : looked), all.y - 20, 1.5, 1.5));
      canvas.fill({all.x, 448, all.width, 82}, stage::rgb(0x14122c, 0.72));
      auto style = kit::body(22);
      style.align = stage::TextStyle::centre;
      kit::write(canvas, 350, 474, text("intro." + std::to_string(i + 1)), style);
      canvas.pop();
    }
  }

 private:
  std::vector<stage::Picture> pictures;
};

}  // namespace

void addIntro() {
  MainMenu::page(MainMenu::SPLASH, [](MainMenu& menu, Clip& page) {
    BGM::play(BGM::TRAILER_THEME);
    page.make<Splash>(menu);
  });
  MainMenu::page(MainMenu::INTRO, [](MainMenu& menu, Clip& page) {
    page.make<Intro>(menu);
    button(page, "skip", {850, 18, 130, 36}, text("title.skip"), "blue", nullptr, [&menu] {
      menu.fadeTo(MainMenu::TITLE);
    }).textSize = 15;
  });
}

}  // namespace title
