#include "world/weather.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "stage/stage.h"
#include "state/options.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/painter.h"

namespace {

// Chimneys smoke, fountains splash.
void drawSteam(stage::Canvas& canvas, const MapScreen& screen, const ScreenArt& art) {
  const Theme& theme = Theme::find(screen.theme);
  const double now = double(stage::ticks());
  for (auto& chimney : art.places("chimney"))
    for (int i = 0; i < 5 && !screen.darkness; ++i) {  // nobody is at home in a dark house
      const double age = std::fmod(now / 130 + i / 5.0 + chimney.x * 0.37, 1), size = 0.35 + 0.9 * age;
      canvas.picture(theme.picture("puff"),
                     stage::Matrix::at(chimney.x + 20 + 20 * age * age + 3 * std::sin(age * 7 + i),
                                       chimney.y - 2 - 44 * age, size, size),
                     {float(std::min(1.0, 5 * age) * (1 - age) * 0.9)});
    }
  for (auto& fountain : art.places("fountain"))
    for (int i = 0; i < 12; ++i) {
      const double age = std::fmod(now / 26 + i * 0.37, 1), side = i % 2 ? 1 : -1;
      canvas.picture(theme.picture("drop"), stage::Matrix::at(fountain.x + side * (3 + (16 + i % 4 * 5) * age),
                                                              fountain.y - 70 - 34 * age + 82 * age * age));
    }
}

// The cells of the trail glint one after the other.
void drawTrail(stage::Canvas& canvas, const Theme& theme, const std::vector<Cell>& trail) {
  constexpr long beat = 13, length = 26;
  const long now = stage::ticks() % (long(trail.size()) * beat + 120);
  for (std::size_t i = 0; i < trail.size(); ++i) {
    const double age = double(now - long(i) * beat) / length;
    if (age <= 0 || age >= 1) continue;
    const double size = 3.2 * std::sin(age * M_PI);
    canvas.picture(theme.picture("twinkle"),
                   stage::Matrix::at(trail[i].x * CELL_WIDTH + 25 + 8 * (age - 0.5),
                                     trail[i].y * CELL_HEIGHT + FOOT - 12, size, size, age * 80));
  }
}

// Whether a part of this area lies in a room: on floor, shelves or counters, or where the roof is open because the hero
// is inside.
bool isIndoors(const Maps& maps, const stage::Box& area) {
  const auto& roofs = maps.screen->roofs;
  const Cell last{int(area.x + area.width) / CELL_WIDTH, int(area.y + area.height) / CELL_HEIGHT};
  for (int y = int(area.y) / CELL_HEIGHT; y <= last.y; ++y)
    for (int x = int(area.x) / CELL_WIDTH; x <= last.x; ++x) {
      const bool roofed = std::any_of(roofs.begin(), roofs.end(), [&](auto& roof) { return roof.covers({x, y}); });
      const bool furnished = std::string_view("-BC").find(maps.screen->at({x, y})) != std::string_view::npos;
      if (roofed ? maps.roofAlpha() < 1 : furnished) return true;
    }
  return false;
}

// Now and then a gust goes by: a line that draws itself across the field and is gone.
void drawGusts(stage::Canvas& canvas, const Theme& theme, const Maps& maps, double now) {
  const auto& kinds = theme.list("gusts");
  constexpr double length = 75;
  for (std::size_t i = 0; i < kinds.size(); ++i) {
    const double pause = theme.number("gusts each", 200), own = now + double(i) * pause * 0.37;
    const auto turn = std::uint32_t(own / pause);
    const double age = (own - turn * pause) / length;
    if (age > 1) continue;
    const auto draw = [&](std::uint32_t below) {
      return (turn * 2654435761u + std::uint32_t(i) * 40503u) / 64 % below;
    };
    const stage::Picture picture = theme.picture(kinds[i]);
    const stage::Box box = picture.box();
    const double x = draw(560), y = 40 + draw(89) * 3.6, from = std::max(0.0, 2 * age - 1), to = std::min(1.0, 2 * age);
    if (isIndoors(maps, {x - 60 + box.x, y + box.y, 120 + box.width, box.height})) continue;
    canvas.push(stage::Matrix::at(x - 60 + 120 * age, y));
    canvas.pushClip({box.x + box.width * from, box.y, box.width * (to - from), box.height});
    canvas.picture(picture, {}, {float(std::sin(age * M_PI))});
    canvas.pop();
    canvas.pop();
  }
}

// The trail's prints shine in the dark, but fade near the hero.
void drawShine(stage::Canvas& canvas, const Theme& theme, const ScreenArt& art, stage::Point hero) {
  for (auto* side : {"paws-left", "paws-right", "paws-up", "paws-down"})
    for (auto& at : art.places(side))
      canvas.picture(theme.picture(side), stage::Matrix::at(at.x, at.y),
                     {float(std::clamp((std::hypot(at.x - hero.x, at.y - hero.y) - 60) / 90, 0.0, 0.6))});
}

void drawDrift(stage::Canvas& canvas, const Theme& theme, const Maps& maps, double now) {
  const auto& pictures = theme.list("drifts");
  if (pictures.empty()) return;
  const double fall = theme.number("drifts down"), side = theme.number("drifts right"),
               turn = theme.number("drifts turn");
  auto within = [](double value, double size) { return value - std::floor(value / size) * size; };
  for (int i = 0; i < int(theme.number("drifting", 6)); ++i) {
    const double own = std::fmod(i * 0.618034, 1), speed = 0.7 + own * 0.6;
    double x = within(i * 271.3 + now * side * speed + std::sin(now / 23 + i) * 9, 740) - 20;
    double y = within(i * 157.7 + now * fall * speed, 440) - 20;
    if (isIndoors(maps, {x, y, 0, 0})) continue;
    // Each comes and goes, so that it never vanishes at once.
    float shown = float(std::min(1.0, 3 * std::abs(std::sin(now / 190 + i * 1.7))));
    canvas.picture(theme.picture(pictures[std::size_t(i) % pictures.size()]),
                   stage::Matrix::at(x, y, 1, 1, now * turn * speed), {0.9f * shown});
  }
}

// Clouds that drift below the land.
void drawClouds(stage::Canvas& canvas, const Theme& theme, const ScreenArt& art, double now) {
  const auto& kinds = theme.list("clouds");
  const auto land = kinds.empty() ? nullptr : art.land.ready(canvas);
  if (!land) return;
  for (int i = 0; i < 7; ++i) {
    const double size = 1.1 + 0.5 * (i % 3), way = 960, speed = 0.3 + 0.13 * (i % 3);
    const double x = std::fmod(i * 397.0 + now * speed, way) - 130;
    canvas.picture(theme.picture(kinds[std::size_t(i) % kinds.size()]),
                   stage::Matrix::at(x, 20 + i * 61 % 400, size, size), {0.75f});
  }
  canvas.image(land);
}

void drawWater(stage::Canvas& canvas, const Theme& theme, const MapScreen& screen) {
  const auto& ripples = theme.list("ripples");
  auto known = [&](const char* name) { return std::find(ripples.begin(), ripples.end(), name) != ripples.end(); };
  const bool boils = known("bubble"), open = !boils && !known("ripple1");  // above an abyss `~` is the sky
  const stage::Picture picture = theme.picture(boils ? "bubble" : "ripple1");
  constexpr long beat = 57;
  for (int i = 0; i < COLUMNS * ROWS; ++i) {
    const Cell cell = Cell::at(i);
    const char shown = screen.at(cell);
    if (shown == 'o')  // marks for blocks pulse
      canvas.picture(theme.picture("goal"), stage::Matrix::at(cell.x * CELL_WIDTH, cell.y * CELL_HEIGHT),
                     {float(0.25 + 0.25 * std::sin(double(stage::ticks()) / 9 + i))}, stage::Blend::add);
    if (shown != '~' || open) continue;
    // The place changes each time, and only some cells show one.
    const long now = stage::ticks() + i * 37;
    const auto draw = std::uint32_t(now / beat * 2654435761u + std::uint32_t(i) * 40503u) >> 8;
    if (draw % 5 > 1) continue;
    const double age = double(now % beat) / beat;
    const double x = cell.x * CELL_WIDTH + 17 + draw / 5 % 17,
                 y = cell.y * CELL_HEIGHT + (screen.at(cell + stepTo(UP)) == '~' ? 15 : 23) + draw / 85 % 11;
    if (!boils) {
      canvas.picture(picture, stage::Matrix::at(x + 6 * age, y, 0.6 + 0.5 * age, 1), {float(std::sin(age * M_PI))});
    } else if (age < 0.9) {  // a bubble grows, then bursts
      const bool bursts = age >= 0.8;
      const double size = bursts ? 1.8 : 0.3 + 1.3 * age;
      canvas.picture(picture, stage::Matrix::at(x, y - 3 * age, size, size), {bursts ? 0.4f : 1.f});
    }
  }
}

}  // namespace

void Weather::draw(stage::Canvas& canvas) const {
  if (!maps.screen) return;
  const Theme& theme = Theme::find(maps.screen->theme);
  const bool dark = maps.isDark();
  if (dark && maps.player) drawShine(canvas, theme, *ScreenArt::of(*maps.screen), maps.player->middle());
  if (!Options::idleBackgrounds) return;
  const double now = double(stage::ticks());
  if (dark) drawTrail(canvas, theme, maps.screen->trail);
  else drawGusts(canvas, theme, maps, now);
  drawDrift(canvas, theme, maps, now);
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
  if (!maps.screen) return;
  const Theme& theme = Theme::find(maps.screen->theme);
  const auto art = ScreenArt::of(*maps.screen);
  const double time = Options::idleBackgrounds ? double(stage::ticks()) : 0;
  if (time) drawClouds(canvas, theme, *art, time);
  art->drawMoving(canvas, time);
  if (!Options::idleBackgrounds) return;
  drawSteam(canvas, *maps.screen, *art);
  for (auto& fire : art->places("camp-fire")) drawSparks(canvas, theme, fire.x, fire.y - 35);
  if (!maps.isDark()) drawTrail(canvas, theme, maps.screen->trail);
  drawWater(canvas, theme, *maps.screen);
}
