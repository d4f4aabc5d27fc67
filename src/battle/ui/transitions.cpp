/*
 * Runs one timeline with three separate stretches. The opening curtain parts and the clip rests at
 * frame 60; "fadeout" closes the curtain and ends the battle on frame 96; "gameover" starts the
 * night, which ends in the menus on frame 395. script() does the work that belongs to a frame,
 * while draw() paints from the frame number. The night's text and sleepers are gathered once, on
 * its first frame, and drawNight() uses them from then on.
 */
#include "battle/ui/transitions.h"

#include <cmath>

#include "battle/battle.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "data/texts.h"
#include "interface/panels.h"
#include "save/save_data.h"
#include "shell/main_menu.h"
#include "stage/easing.h"
#include "stage/stage.h"
#include "state/bgm.h"
#include "state/game.h"
#include "world/map_menu.h"

using stage::Canvas;
using stage::ease;
using stage::Matrix;

namespace {

// Frames of the timeline.
constexpr int opened = 26, fadeout = 68, faded = 96, night = 131, nightMusic = 176, morning = 395;
constexpr int told = 75, dawn = 20;  // ticks until a press can skip the night, and ticks that it takes to fade out
constexpr double wide = stage::canvasWidth, high = stage::canvasHeight;

// Slanting dark strips that part, in turn upwards and downwards. `closed`: 0 is open, 1 closed.
void drawCurtain(Canvas& canvas, double closed) {
  if (closed <= 0) return;
  if (closed >= 1) return canvas.fill({0, 0, wide, high}, stage::rgb(0x14122c));
  constexpr int strips = 8;
  constexpr double width = 170, slant = 150;
  // A strip is 172 wide but the next one starts after 170, so that no gap shows between closed
  // strips. It leans 150 to the left over its height of 580.
  static const auto strip = stage::Picture::made(
      R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 330 580">)"
      R"(<path d="M150 0H322L172 580H0Z" fill="#14122c"/><path d="M150 0H156L6 580H0Z" fill="#f0c878"/></svg>)");
  // Before easing, a half closed curtain has strip 0 open by 0.8 and strip 7 by 0.275. The factor
  // 1.6 leaves enough time for the last strip too: it reaches 1.075 when `closed` is 0.
  for (int i = 0; i < strips; ++i) {
    // From the left to the right, one a little after the other.
    const double open = ease((1 - closed) * 1.6 - 0.6 * i / strips);
    if (open >= 1) continue;
    // Odd strips go down and even ones up. The shift in x follows the lean of the strip, 150 to
    // the side for 580 in height, so each one slides along its own edge.
    const double way = (i % 2 ? 1 : -1) * open * (high + 40);
    canvas.picture(strip, Matrix::at(std::round(-slant + i * width - 20 - way * slant / 580), std::round(way - 10)));
  }
}

std::string sleepingSky() {
  std::string svg = R"svg(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1000 560"><defs>
<linearGradient id="n" x2="0" y2="1"><stop offset="0" stop-color="#0f0e2c"/>
<stop offset=".55" stop-color="#2a2a66"/><stop offset="1" stop-color="#54489a"/></linearGradient>
<radialGradient id="m"><stop offset="0" stop-color="#fff6c8" stop-opacity=".5"/>
<stop offset="1" stop-color="#fff6c8" stop-opacity="0"/></radialGradient>
<linearGradient id="h" x2="0" y2="1"><stop offset="0" stop-color="#3f4a86"/>
<stop offset="1" stop-color="#1d1f4a"/></linearGradient></defs>
<path d="M0 0H1000V560H0Z" fill="url(#n)"/><circle cx="850" cy="120" r="190" fill="url(#m)"/>
<path d="M872 62A62 62 0 1 0 908 158A52 52 0 1 1 872 62Z" fill="#fff2b8"/>)svg";
  // Scatters the stars by the fractional parts of multiples, so the sky is the same each time
  // without a random generator. Star 1 stands at x 618, y 249. The limit of 330 keeps them above
  // the hills.
  for (int i = 0; i < 90; ++i) {
    auto part = [&](double by) { return std::fmod(i * by, 1.0); };
    svg += "<circle cx=\"" + std::to_string(int(part(0.6180339) * 1000)) + "\" cy=\"" +
           std::to_string(int(part(0.7548776) * 330)) + "\" r=\"" + std::to_string(0.7 + part(0.318) * 1.6) +
           "\" fill=\"#fff\" fill-opacity=\"" + std::to_string(0.35 + part(0.47) * 0.6) + "\"/>";
  }
  return svg + R"svg(<path d="M0 400C160 352 300 380 460 396C640 414 800 356 1000 388V560H0Z" fill="#31356f"/>
<path d="M0 452C220 404 420 424 560 432C740 442 880 420 1000 434V560H0Z" fill="url(#h)"/></svg>)svg";
}

}  // namespace

Transitions::Transitions(BattleMenu& menu) : Clip("transitions"), menu(menu) {
  frames = morning;
  label("fadeout", fadeout);
  label("gameover", night);
  hitBox = {-stage::areaX, -stage::areaY, wide, high};
  hand = false;
  onPress = [this] { endNight(); };
}

// Ignores early presses: they were meant for the battle.
void Transitions::endNight() {
  // Presses count from frame 206 to 374. The music starts on 176, so a skip cannot jump over it.
  if (frame() < night + told || frame() >= morning - dawn) return;
  // Remembers the jump so that drawNight() can take it off again: a press on frame 250 skips 125,
  // and on frame 375 the night still stands at 119, as before. Without it the sleepers would jump.
  skipped = morning - dawn - frame();
  go(morning - dawn);
}

void Transitions::script() {
  const int now = frame();
  // From frame 26 to 67 presses go through to the battle, although the clip's hit box covers the
  // whole canvas.
  touchable = now < opened || now >= fadeout;
  if (now == 2) menu.updatePlayerBars();
  if (now <= opened) menu.slideBars(ease((now - 6) / double(opened - 6)));
  // The opening waits at 60 until the clip is sent to a label. The stop at 130 lies right before
  // the night, so the closing stretch cannot run on into a game over.
  if (now == 60 || now == 130) stop();
  if (now == night) menu.slideBars(1);
  if (now == faded) {
    stop();
    Game::endBattle();
  } else if (now == night) {
    BGM::play(BGM::SILENCE);
    moral = text(SaveData::anyFilled() ? "battle.gameOverText" : "battle.gameOverUnsaved");
    std::vector<const Player*> party(Battle::players.begin(), Battle::players.end());
    if (Battle::standbyPlayer) party.push_back(Battle::standbyPlayer);
    // Only figures are kept, not the players, so drawing the night does not go back to the
    // battle's list. The standby player sleeps last in the row.
    for (const Player* hero : party) sleepers.push_back(dressedHero(hero->playerNo).mood(27));
  } else if (now == nightMusic) {
    BGM::play(BGM::GAME_OVER);
  } else if (now == morning) {
    stop();
    MapMenu::quitFromGameOver();
    if (SaveData::anyFilled()) MainMenu::show(MainMenu::CONTINUE);
    stage::ignoreHammering();  // presses that were to skip the night would load a file
  }
}

void Transitions::draw(Canvas& canvas) const {
  const int now = frame();
  canvas.push(Matrix::at(-stage::areaX, -stage::areaY));
  // Frames 2 to 26 open the curtain, with frame 14 at half. On the way back it is shut by frame
  // 92, four frames before the battle ends, and it stays shut up to the night.
  if (now < opened) drawCurtain(canvas, 1 - (now - 2) / double(opened - 2));
  else if (now >= fadeout && now < night) drawCurtain(canvas, (now - fadeout) / double(faded - 4 - fadeout));
  else if (now >= night) drawNight(canvas);
  canvas.pop();
}

void Transitions::drawNight(Canvas& canvas) const {
  // Times below count from the first night frame: the dark comes over 40 frames, the sky from 30
  // to 60, the heading from 55 to 80 and the text from 95 to 120.
  const double now = frame() - night - skipped, dark = ease(now / 40), there = ease((now - 30) / 30);
  canvas.fill({0, 0, wide, high}, stage::rgb(0x14122c, dark));
  if (there > 0) {
    static const auto sky = stage::Picture::made(sleepingSky());
    canvas.push({}, {float(there)});
    canvas.picture(sky);
    // Centres the row: three sleepers start 150 left of the middle, four start 225. The size is
    // turned into a double before 1 is taken off, since an unsigned 0 would wrap round.
    const double apart = 150, left = wide / 2 - apart * (double(sleepers.size()) - 1) / 2;
    for (std::size_t i = 0; i < sleepers.size(); ++i) {
      canvas.push(Matrix::at(left + apart * double(i), 470 + (i % 2 ? 14 : 0), 0.95, 0.95));
      // Each sleeper is 0.3 of a 90 frame breath ahead of the one before, so they do not move in
      // step.
      sleepers[i].draw(canvas, now + 40.0 * double(i), {"doze", std::fmod(now / 90 + 0.3 * double(i), 1)});
      canvas.pop();
    }
    canvas.pop();
  }
  const double seen = ease((now - 55) / 25);
  if (seen > 0) {
    canvas.push({}, {float(seen)});
    auto style = kit::heading(44);
    style.align = stage::TextStyle::centre;
    kit::write(canvas, wide / 2, 96 - 14 * (1 - seen), text("battle.gameOver"), style);
    style = kit::body(19);
    style.align = stage::TextStyle::centre;
    style.width = 620;
    if (now > 95) {
      canvas.push({}, {float(ease((now - 95) / 25))});
      kit::write(canvas, wide / 2 - 310, 172, moral, style);
      canvas.pop();
    }
    canvas.pop();
  }
  // Fades to dark from frame 375 and is done on 393, two before the menus take over. It uses the
  // true frame, not the night's shortened time, so it runs the same after a skip.
  canvas.fill({0, 0, wide, high}, stage::rgb(0x14122c, ease((frame() - morning + dawn) / (dawn - 2.0))));
}
