#include "anim/effect_art.h"

#include <algorithm>

#include "anim/effect_reader.h"
#include "stage/sound.h"

namespace anim {

using stage::Canvas;
using stage::Point;
using Body = EffectScene::Body;
using Place = EffectPlace;
using Line = EffectArt::Line;

const EffectArt* EffectArt::find(std::string_view name) {
  static const auto* reader = new EffectReader;
  const auto found = reader->effects.find(name);
  return found == reader->effects.end() ? nullptr : &found->second;
}

// ---------------------------------------------------------------- drawing

static EffectArt::Layer layerOf(const Line& line) {
  if (line.over) return EffectArt::over;
  return line.behind ? EffectArt::behind : EffectArt::front;
}

bool EffectArt::has(Layer layer) const {
  return std::any_of(lines.begin(), lines.end(), [&](const Line& line) { return layerOf(line) == layer; });
}

// Draws a line on a body, fitted to its size. Each further copy begins a little later.
static void drawOn(const Body& body, Point where, EffectBrush brush, int copy = 0) {
  const Line& line = brush.line;
  brush.frame -= copy * line.gap;
  if (brush.frame < 0) return;
  brush.copy = copy;
  brush.who = &body;
  brush.size = std::clamp(body.size() / 115, 0.75, 1.7);
  if (line.wounds) brush.size *= 0.5 + brush.scene.wounds;
  brush.at = {where.x + line.at.by.x * brush.size, where.y + line.at.by.y * brush.size};
  line.block->draw(brush);
}

static void drawOn(const Body& body, const EffectBrush& brush, int copy = 0) {
  drawOn(body, brush.line.feet ? body.foot : body.middle, brush, copy);
}

static void drawOnAll(const std::vector<Body>& bodies, const Body& ifNone, const EffectBrush& brush) {
  if (bodies.empty()) drawOn(ifNone, brush);
  for (std::size_t i = 0; i < bodies.size(); ++i) drawOn(bodies[i], brush, int(i));
}

// Draws a line once, on a spot of the stage.
static void drawAt(Point spot, EffectBrush brush) {
  const Line& line = brush.line;
  brush.at = {spot.x + line.at.by.x, spot.y + line.at.by.y};
  line.block->draw(brush);
}

void EffectArt::draw(Canvas& canvas, double frame, const EffectScene& scene, Layer layer) const {
  const Body& caster = scene.caster;
  for (const Line& line : lines) {
    if (layerOf(line) != layer || frame < line.from || frame >= line.to) continue;
    if (line.byHero && !scene.byHero) continue;
    const Body& target = line.begun <= scene.turned ? scene.former : scene.target;
    const EffectBrush brush{canvas, line, scene, line.to - line.from, frame - line.from};
    const double height = line.feet ? 300 : 240;  // of the middle of a side
    switch (line.at.kind) {
      case Place::target:
        drawOn(target, brush);
        break;
      case Place::foot:
        drawOn(target, target.foot, brush);
        break;
      case Place::head:
        drawOn(target, target.head, brush);
        break;
      case Place::caster:
        drawOn(caster, brush);
        break;
      case Place::hand:
        drawOn(caster, caster.hand(), brush);
        break;
      case Place::foes:
        drawOnAll(scene.foes, target, brush);
        break;
      case Place::friends:
        drawOnAll(scene.friends, caster, brush);
        break;
      case Place::side:
        drawAt({560, height}, brush);
        break;
      case Place::party:
        drawAt({130, height}, brush);
        break;
      case Place::stage:
        drawAt({350, 250}, brush);
        break;
      case Place::spot:
        drawAt({0, 0}, brush);
        break;
    }
  }
}

void EffectArt::sound(int frame) const {
  for (auto& sound : sounds)
    if (sound.frame == frame) stage::playSound(std::string(sound.name));
}

static double seenAt = 0;  // pixels per unit of the last canvas drawn on; 0: nothing is shown

void EffectArt::seenOn(const Canvas& canvas) { seenAt = canvas.pixelsPerUnit(); }

void EffectArt::prepare(const EffectScene& scene) const {
  if (seenAt == 0) return;
  stage::drawAhead([this, scene = scene, seenAt = seenAt]() mutable {
    scene.place = nullptr;  // it draws clips, which only the main thread may touch
    Canvas nowhere(seenAt);
    for (int frame = 1; frame <= length; frame += 2)
      for (Layer layer : {behind, front, over}) draw(nowhere, frame, scene, layer);
  });
}

}  // namespace anim
