/*
 * Keeps twelve idols on the page and counts those that are hit. An idol lives by its own frames:
 * hidden, rising, standing or hopping, then falling after a press. During the fall it calls
 * addScore(); on its last frame death() empties its row and has life() put a new idol into a free
 * one. The score belongs to Minigame, and the counter reads it by reference.
 */
#include "shell/minigame.h"

#include <algorithm>

#include "anim/figure.h"
#include "interface/panels.h"
#include "stage/chance.h"
#include "stage/sound.h"
#include "stage/stage.h"

using stage::Canvas;
using stage::Clip;

namespace {

class Idol : public Clip {
 public:
  Idol(Minigame& game, int row)
      : Clip("idol" + std::to_string(row)),
        game(game),
        row(row),
        figure(anim::Figure::foe("Idols", 4 + stage::looks.below(12))) {
    frames = gone;
    label("stand", 62);
    label("hop", 85);
    label("die", hit);
    onPress = [this] {
      // From frame 120 on the fall is running, so a second press can't score the same idol twice.
      if (frame() < ready || frame() >= hit) return;
      go("die");
    };
    at(3, [this] { go(5 + stage::looks.below(50)); });  // how long it waits underground
    at(ready, [this] { hitBox = figure.box(); });
    // Passed once: the standing loop returns to 62, so an idol hops at most once.
    at(ready + 1, [this] {
      if (stage::looks.below(2)) go("hop");
    });
    at(84, [this] { go("stand"); });
    at(95, [] { stage::playSound("76"); });
    at(114, [this] { go("stand"); });
    at(130, [this] {
      touchable = false;
      stage::playSound("77");
      this->game.addScore();
    });
    at(gone, [this] {
      stop();
      this->game.death(this->row);
    });
  }

  void draw(Canvas& canvas) const override {
    if (frame() < 53) return;
    double out = std::min(1.0, (frame() - 52) / 8.0);  // how far it has risen out of the ground
    anim::Pose pose;
    if (frame() >= 85 && frame() < 114) pose = {"hop", (frame() - 85) / 29.0};
    if (frame() >= hit) pose = {"fall", (frame() - hit) / 24.0};
    // The height grows from 1/8 at frame 53 to full at 60. The alpha falls over the last ten
    // frames: 0.5 at 147.
    canvas.push(stage::Matrix::at(0, 0, 1, out), {float(std::min(1.0, (gone - frame()) / 10.0))});
    figure.draw(canvas, double(stage::ticks() + 37 * row), pose);
    canvas.pop();
  }

 private:
  static constexpr int ready = 60, hit = 120, gone = 152;
  Minigame& game;
  const int row;
  anim::Figure figure;
};

class Counter : public Clip {
 public:
  explicit Counter(const int& score) : Clip("score"), score(score) {
    frames = 10;
    touchable = false;
    at(1, [this] { stop(); });
    at(10, [this] { stop(); });
  }
  void draw(Canvas& canvas) const override {
    if (!score) return;
    // 1.48 at frame 2 and back to 1 at frame 8. Frame 1 is the rest position, without enlargement.
    double pop = 1 + std::max(0, 8 - frame()) * (frame() > 1 ? 0.08 : 0);
    canvas.push(stage::Matrix::at(0, 0, pop, pop));
    auto style = kit::heading(30);
    style.align = stage::TextStyle::centre;
    kit::write(canvas, 0, -20, std::to_string(score), style);
    canvas.pop();
  }

 private:
  const int& score;
};

}  // namespace

Minigame::Minigame() : Clip("minigame") {
  moveTo(-stage::areaX, -stage::areaY);
  counter = &make<Counter>(score);
  counter->moveTo(940, 60);
  for (int i = 0; i < most; ++i) life();
}

void Minigame::life() {
  // Ends because at most 12 of the 15 rows are taken: death() empties a row before it calls this.
  int row;
  do row = stage::looks.below(rows);
  while (foes[std::size_t(row)]);
  auto& idol = make<Idol>(*this, row);
  idol.scaleX = idol.scaleY = 0.6;
  idol.moveTo(40 + 920 * stage::looks.below(1000) / 1000.0, 440 + 7.5 * row);
  foes[std::size_t(row)] = idol;
  sortLayers();
}

// Idols further down are drawn in front, and the score on top.
void Minigame::sortLayers() {
  for (auto& idol : foes)
    if (idol) idol->toTop();
  counter->toTop();
}

void Minigame::addScore() {
  ++score;
  counter->go(2);
  if (score > 99) win = true;
}

void Minigame::death(int row) {
  if (auto& idol = foes[std::size_t(row)]) idol->remove();
  foes[std::size_t(row)] = {};
  life();
}
