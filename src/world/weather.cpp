#include "world/weather.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <map>

#include "stage/stage.h"
#include "state/options.h"
#include "world/maps.h"
#include "world/painter.h"

namespace {

struct Drift {
  std::vector<const char*> pictures;
  int count;
  double fall, side, turn;  // pixels and degrees a tick
  float alpha;
};

const Drift* driftOf(const std::string& theme) {
  static const std::map<std::string, Drift> all{{"town", {{"leaf1"}, 3, 0.9, -0.7, 2, 0.9f}},
                                                {"wood", {{"leaf1", "leaf2", "sporelet"}, 6, 0.7, -0.8, 2, 0.9f}},
                                                {"grave", {{"leaf2"}, 4, 0.8, -1.4, 3, 0.8f}},
                                                {"lava", {{"ember"}, 12, -0.9, 0.3, 0, 0.9f}},
                                                {"cave", {{"twinkle"}, 5, 0.15, 0.1, 0, 0.6f}},
                                                {"ice", {{"twinkle"}, 10, 0.5, -0.2, 0, 0.8f}},
                                                {"snow", {{"twinkle"}, 26, 1.3, -0.5, 0, 0.9f}},
                                                {"jungle", {{"leaf1", "sporelet"}, 6, 0.6, -0.4, 2, 0.9f}},
                                                {"skynight", {{"twinkle"}, 14, 0.25, 0.1, 0, 0.9f}},
                                                {"void", {{"twinkle"}, 8, -0.2, 0.1, 0, 0.7f}}};
  auto found = all.find(theme);
  return found == all.end() ? nullptr : &found->second;
}

// Chimneys smoke, fountains splash.
void drawSteam(stage::Canvas& canvas, const MapScreen& screen) {
  const Theme& theme = Theme::find(screen.theme);
  const auto art = ScreenArt::of(screen);
  const double now = double(stage::ticks());
  for (auto& chimney : art->places("chimney"))
    for (int i = 0; i < 5; ++i) {
      const double age = std::fmod(now / 130 + i / 5.0 + chimney.x * 0.37, 1), size = 0.35 + 0.9 * age;
      canvas.picture(theme.picture("puff"),
                     stage::Matrix::at(chimney.x + 20 + 20 * age * age + 3 * std::sin(age * 7 + i),
                                       chimney.y - 2 - 44 * age, size, size),
                     {float(std::min(1.0, 5 * age) * (1 - age) * 0.9)});
    }
  for (auto& fountain : art->places("fountain"))
    for (int i = 0; i < 12; ++i) {
      const double age = std::fmod(now / 26 + i * 0.37, 1), side = i % 2 ? 1 : -1;
      canvas.picture(theme.picture("drop"), stage::Matrix::at(fountain.x + side * (3 + (16 + i % 4 * 5) * age),
                                                              fountain.y - 70 - 34 * age + 82 * age * age));
    }
}

}  // namespace

void Weather::draw(stage::Canvas& canvas) const {
  if (!Options::idleBackgrounds || !maps.screen) return;
  const Drift* drift = driftOf(maps.screen->theme);
  if (!drift) return;
  const Theme& theme = Theme::find(maps.screen->theme);
  const double now = double(stage::ticks());
  auto within = [](double value, double size) { return value - std::floor(value / size) * size; };
  for (int i = 0; i < drift->count; ++i) {
    const double own = std::fmod(i * 0.618034, 1), speed = 0.7 + own * 0.6;
    double x = within(i * 271.3 + now * drift->side * speed + std::sin(now / 23 + i) * 9, 740) - 20;
    double y = within(i * 157.7 + now * drift->fall * speed, 440) - 20;
    // Each comes and goes, so that it never vanishes at once.
    float shown = float(std::min(1.0, 3 * std::abs(std::sin(now / 190 + i * 1.7))));
    canvas.picture(theme.picture(drift->pictures[std::size_t(i) % drift->pictures.size()]),
                   stage::Matrix::at(x, y, 1, 1, now * drift->turn * speed), {drift->alpha * shown});
  }
}

void drawSparks(stage::Canvas& canvas, const Theme& theme, double x, double y) {
  if (!Options::idleBackgrounds) return;
  for (int i = 0; i < 3; ++i) {
    const double age = std::fmod(double(stage::ticks()) / 34 + i / 3.0 + x * 0.37, 1), size = 1.1 - 0.6 * age;
    canvas.picture(theme.picture("ember"),
                   stage::Matrix::at(x + std::sin(age * 7 + i * 2 + x) * 5, y - 26 * age, size, size),
                   {float(1 - age * age)});
  }
}

void Waves::draw(stage::Canvas& canvas) const {
  if (!Options::idleBackgrounds || !maps.screen) return;
  drawSteam(canvas, *maps.screen);
  const Theme& theme = Theme::find(maps.screen->theme);
  const auto& ripples = theme.names("ripples");
  auto known = [&](const char* name) { return std::find(ripples.begin(), ripples.end(), name) != ripples.end(); };
  const bool boils = known("bubble"), open = !boils && !known("ripple1");  // the sky lies below
  const stage::Picture picture = theme.picture(boils ? "bubble" : "ripple1");
  constexpr long beat = 57;
  for (int i = 0; i < COLUMNS * ROWS; ++i) {
    const Cell cell = Cell::at(i);
    const char shown = maps.screen->at(cell);
    if (auto landmark = maps.screen->landmarks.find(shown);
        landmark != maps.screen->landmarks.end() && landmark->second == "camp fire")
      drawSparks(canvas, theme, cell.x * CELL_WIDTH + 25, cell.y * CELL_HEIGHT - 2);
    if (shown == 'o')  // marks for blocks pulse
      canvas.picture(theme.picture("goal"), stage::Matrix::at(cell.x * CELL_WIDTH, cell.y * CELL_HEIGHT),
                     {float(0.25 + 0.25 * std::sin(double(stage::ticks()) / 9 + i))}, stage::Blend::add);
    if (shown != '~' || open) continue;
    // Each time at another place, and only in some of the cells.
    const long now = stage::ticks() + i * 37;
    const auto draw = std::uint32_t(now / beat * 2654435761u + std::uint32_t(i) * 40503u) >> 8;
    if (draw % 5 > 1) continue;
    const double age = double(now % beat) / beat;
    const double x = cell.x * CELL_WIDTH + 17 + draw / 5 % 17,
                 y = cell.y * CELL_HEIGHT + (maps.screen->at(cell + stepTo(UP)) == '~' ? 15 : 23) + draw / 85 % 11;
    if (!boils)
      canvas.picture(picture, stage::Matrix::at(x + 6 * age, y, 0.6 + 0.5 * age, 1), {float(std::sin(age * M_PI))});
    else if (const double size = age < 0.8 ? 0.3 + 1.3 * age : 1.8; age < 0.9)
      canvas.picture(picture, stage::Matrix::at(x, y - 3 * age, size, size), {age < 0.8 ? 1.f : 0.4f});
  }
}
