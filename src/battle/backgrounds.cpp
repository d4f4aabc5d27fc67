#include "battle/backgrounds.h"

#include <algorithm>
#include <cmath>

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "stage/stage.h"
#include "state/game.h"

using stage::Canvas;
using stage::Matrix;

namespace {

constexpr double wide = stage::canvasWidth, high = stage::canvasHeight;

// Covers the background with a pale colour and clears again; the number changes at frame 11.
class Fader : public stage::Clip {
 public:
  Fader() : Clip("fader") {
    frames = 22;
    stop();
  }
  void script() override {
    if (frame() == 1 || frame() == 22) stop();
    if (frame() == 11)
      if (auto* background = dynamic_cast<Background*>(parent())) background->go(background->nextBG, false);
  }
  void draw(Canvas& canvas) const override {
    if (frame() < 2 || frame() >= 22) return;
    const double closed = 1 - std::abs(frame() - 11.5) / 10.5;
    canvas.fill({-wide / 2, -high / 2 + 30, wide, high + 40},
                {255, 250, 226, std::uint8_t(255 * std::min(1.0, closed * 1.25))});
  }
};

std::string fileOf(int number) { return "places/backgrounds/" + std::to_string(number) + ".svg"; }

}  // namespace

Background::Background(int number) : Clip("background"), fader(make<Fader>()) {
  frames = Backgrounds::COUNT;
  moveTo(350, 200);
  go(number, false);
}

void Background::drawAhead(int number, double scale) {
  stage::drawAhead([file = fileOf(std::clamp(number, 1, Backgrounds::COUNT)), scale] { Scenery::get(file, scale); });
}

// The scenery is painted when it is first drawn, so battles without a window never paint it.
void Background::draw(Canvas& canvas) const {
  if (!Scenery::update(scenery, fileOf(frame()), canvas)) return;
  const double shaken = parent() ? parent()->y : 0;
  if (shaken != 0) {  // an unshaken copy behind it, so that no gap opens at the edge
    canvas.push(Matrix::at(0, -shaken));
    drawStill(canvas);
    canvas.pop();
  }
  canvas.push(Matrix::at(-wide / 2, -high / 2 + 50));
  scenery->draw(canvas);
  canvas.pop();
  drawSpells(canvas);
}

void Background::drawStill(Canvas& canvas) const {
  if (!scenery) return;
  canvas.push(Matrix::at(-wide / 2, -high / 2 + 50));
  scenery->drawStill(canvas);
  canvas.pop();
}

// The `behind` layers of spells and motions, which lie behind all combatants.
void Background::drawSpells(Canvas& canvas) const {
  if (!Battle::stage) return;
  anim::EffectArt::seenOn(canvas);
  canvas.push(place().inverse());
  for (auto& spell : Battle::stage->spellMCs) {
    if (!spell || !spell->visible) continue;
    canvas.push(spell->place());
    spell->draw(canvas, anim::EffectArt::behind);
    canvas.pop();
  }
  for (auto& body : Battle::stage->targetMCs)
    if (body && body->move()) body->move()->draw(canvas, anim::EffectArt::behind);
  canvas.pop();
}

void Backgrounds::createBackground(int number) {
  if (!Battle::stage) return;
  Battle::stage->make<Background>(std::clamp(number, 1, COUNT)).setDepth(0);
}

void Backgrounds::fadeTo(int number) {
  if (!Battle::stage || Game::mode != Game::BATTLE) return;
  auto* background = dynamic_cast<Background*>(Battle::stage->find("background"));
  if (!background) return;
  background->nextBG = std::clamp(number, 1, COUNT);
  background->fader.go(2);
}
