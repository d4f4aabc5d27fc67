// The splash screen and the intro, which come before the title when the program starts.
#include <algorithm>
#include <cmath>

#include "anim/figure.h"
#include "anim/scenery.h"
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

// The opacity at `frame`: rises from 0 to 1 after `first`, and falls back to 0 before `last`.
double opacity(int frame, int first, int last, int fade) {
  return std::clamp(std::min(frame - first, last - frame) / double(fade), 0.0, 1.0);
}

// A slime hops in and falls asleep on the name.
class Splash : public Clip {
 public:
  Splash() : Clip("skip"), slime(anim::Figure::foe("Slime", 1)) {
    frames = 93;
    hitBox = all;
    onPress = [] { MainMenu::fadeTo(MainMenu::INTRO); };
    at(3, [] { Wrapper::loadAllFiles(false); });
    at(90, [] { MainMenu::fadeTo(MainMenu::INTRO); });
    at(93, [this] { stop(); });
  }
  void draw(Canvas& canvas) const override {
    canvas.fill(all, stage::rgb(0x14122c));
    static const stage::Picture valley("places/title/background.svg");
    const float seen = float(opacity(frame(), 0, 92, 12));
    canvas.push({}, {seen});
    canvas.picture(valley, stage::Matrix::at(all.x, all.y));
    canvas.fill(all, stage::rgb(0x181a48, 0.8));
    auto style = kit::heading(34);
    style.align = stage::TextStyle::centre;
    kit::write(canvas, 350, 262, text("splash.maker"), style);
    const bool asleep = frame() > dozes;
    const double hop = frame() < arrives ? std::abs(std::sin(frame() / double(arrives) * 3 * M_PI)) * 70 : 0;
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
  anim::Figure slime;
};

// Four scenes with a sentence each, then the title.
class Intro : public Clip {
 public:
  Intro() : Clip("intro") {
    frames = 910;
    at(904, [] { MainMenu::fadeTo(MainMenu::TITLE); });
    at(910, [this] { stop(); });
    auto foe = [](const char* name, int variant = 1) { return anim::Figure::foe(name, variant); };
    // The same cast in three scenes: asleep, awake, and awake with Vuza, who sleeps on.
    std::vector<Extra> cast{{foe("Bee"), 165, 372, 0.8},     {foe("Slime"), 400, 384, 0.72},
                            {foe("Flower"), 632, 380, 0.78}, {foe("Tree"), 868, 384, 0.82},
                            {foe("Dog"), 290, 430, 0.86},    {foe("Bear", 2), 752, 434, 0.95}};
    scenes = {{41, cast, ASLEEP}, {36, {}, EYES}, {41, cast, AWAKE}};
    cast.push_back({anim::Figure::hero("Vuza").wear("armour", "armour-f 4"), 520, 440, 0.95, true});
    scenes.push_back({41, cast, AWAKE});
    for (int i = 0; i < 4; ++i) thieves.push_back({foe("Cat"), -82.0 * i, 304, 0.42});
  }
  void draw(Canvas& canvas) const override {
    canvas.fill(all, stage::rgb(0x14122c));
    constexpr int length = 226, both = 14;  // frames; a scene and the next are both seen for a moment
    for (int i = 0; i < 4; ++i) {
      int from = i * length, to = from + length + (i < 3 ? both : 0);
      if (frame() < from || frame() > to) continue;
      canvas.pushLayer(float(opacity(frame(), from, to, 18)));
      canvas.push(stage::Matrix::at(all.x, all.y));
      drawScene(canvas, scenes[std::size_t(i)], frame() - from);
      canvas.pop();
      canvas.fill({all.x, 448, all.width, 82}, stage::rgb(0x14122c, 0.72));
      auto style = kit::body(22);
      style.align = stage::TextStyle::centre;
      canvas.push({}, {float(opacity(frame(), from + both / 2, to - both / 2, both / 2))});  // one caption at a time
      kit::write(canvas, 350, 474, text("intro." + std::to_string(i + 1)), style);
      canvas.pop();
      canvas.pop();
    }
  }

 private:
  enum Mood { ASLEEP, AWAKE, EYES };
  struct Extra {
    anim::Figure figure;
    double x, y, size;
    bool soundly = false;  // sleeps through everything
  };
  struct Scene {
    int place;  // the number of a battle background
    std::vector<Extra> cast;
    Mood mood;
    mutable std::shared_ptr<const Scenery> scenery = nullptr;
  };
  void drawScene(Canvas& canvas, const Scene& scene, int now) const {
    if (Scenery::update(scene.scenery, "places/backgrounds/" + std::to_string(scene.place) + ".svg", canvas))
      scene.scenery->draw(canvas);
    canvas.fill({0, 0, all.width, all.height}, stage::rgb(0x181a48, 0.2));
    if (scene.mood == EYES) return drawEyes(canvas, now);
    if (scene.cast.back().soundly)
      for (auto& thief : thieves) {
        const double x = thief.x + now * 5.6 - 100, hop = 9 * std::abs(std::sin(x / 21));
        canvas.push(stage::Matrix::at(x, thief.y - hop, -thief.size, thief.size));
        thief.figure.draw(canvas, now);
        canvas.pop();
      }
    for (std::size_t i = 0; i < scene.cast.size(); ++i) {
      const Extra& one = scene.cast[i];
      const bool asleep = scene.mood == ASLEEP || one.soundly;
      const double own = now + 37.0 * double(i), hop = asleep ? 0 : 6 * std::max(0.0, std::sin(own / 9));
      canvas.push(stage::Matrix::at(one.x, one.y - hop, one.size, one.size));
      one.figure.draw(canvas, own, asleep ? anim::Pose{"doze", std::fmod(own / 90, 1)} : anim::Pose{});
      canvas.pop();
      for (int z = 0; z < 3 && asleep; ++z) {
        const double age = std::fmod(own / 100 + z / 3.0, 1);
        auto style = kit::heading(std::round(14 + 14 * age));
        style.colour = kit::text;
        canvas.push({}, {float(std::sin(age * M_PI))});
        kit::write(canvas, one.x + 30 + 40 * age, one.y - 100 * one.size - 70 * age, "z", style);
        canvas.pop();
      }
    }
  }
  // A giant looks over the edge of the clouds, and blinks.
  static void drawEyes(Canvas& canvas, int now) {
    static const std::string file = "places/title/giant.svg";
    static const stage::Picture head(file, "head"), eye(file, "eye"), cloud(file, "cloud");
    constexpr stage::Point drawn{382, 154};  // where the eye lies in the drawing
    const double risen = std::clamp((now - 10) / 60.0, 0.0, 1.0), low = 130 * std::pow(1 - risen, 2);
    const double opened = std::clamp((now - 62) / 12.0, 0.0, 1.0);
    const bool blinks = (now > 130 && now < 136) || (now > 146 && now < 152);
    canvas.pushClip({0, 0, all.width, 234});
    canvas.picture(head, stage::Matrix::at(0, low));
    for (int side : {-1, 1})
      canvas.picture(eye, stage::Matrix::at(480 + 98 * side, drawn.y + low, 1, blinks ? 0.1 : opened, 8 * side) *
                              stage::Matrix::at(-drawn.x, -drawn.y));
    canvas.pop();
    canvas.picture(cloud);
  }

  std::vector<Scene> scenes;
  std::vector<Extra> thieves;  // cats that run past behind Vuza
};

}  // namespace

void splash(Clip& page) {
  BGM::play(BGM::TRAILER_THEME);
  page.make<Splash>();
}

void intro(Clip& page) {
  page.make<Intro>();
  button(page, "skip", {850, 18, 130, 36}, text("title.skip"), "blue", nullptr, [] {
    MainMenu::fadeTo(MainMenu::TITLE);
  }).textSize = 15;
}

}  // namespace title
