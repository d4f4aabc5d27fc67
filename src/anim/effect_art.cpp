#include "anim/effect_art.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <set>

#include "anim/effect_reader.h"
#include "anim/poses.h"
#include "anim/svg.h"
#include "data/clips.h"
#include "data/reader.h"
#include "stage/sound.h"

namespace anim {

using stage::Canvas;
using stage::Matrix;
using stage::Point;
using Body = EffectScene::Body;
using Place = EffectPlace;
using Line = EffectArt::Line;

constexpr Point middleOfSide{560, 240}, middleOfParty{130, 240}, middleOfStage{350, 250};

static const EffectReader& everyEffect() {
  static const auto* reader = new EffectReader;
  return *reader;
}

const EffectArt* EffectArt::find(std::string_view name) {
  auto& all = everyEffect().effects;
  auto found = all.find(name);
  return found == all.end() ? nullptr : &found->second;
}

// ---------------------------------------------------------------- drawing

static EffectArt::Layer layerOf(const Line& line) {
  return line.over ? EffectArt::over : line.behind ? EffectArt::behind : EffectArt::front;
}

bool EffectArt::has(Layer layer) const {
  return std::any_of(lines.begin(), lines.end(), [&](const Line& line) { return layerOf(line) == layer; });
}

void EffectArt::draw(Canvas& canvas, double frame, const EffectScene& scene, Layer layer) const {
  for (const Line& line : lines) {
    if (layerOf(line) != layer || frame < line.from || frame >= line.to) continue;
    EffectBrush brush{canvas, line, scene, line.to - line.from};
    auto on = [&](const Body& body, Point where, int copy) {
      brush.frame = frame - line.from - copy * line.gap;
      if (brush.frame < 0) return;
      brush.copy = copy;
      brush.who = &body;
      brush.size = std::clamp(body.size() / 115, 0.75, 1.7);
      if (line.wounds) brush.size *= 0.5 + scene.wounds;
      brush.at = {where.x + line.at.by.x * brush.size, where.y + line.at.by.y * brush.size};
      line.block->draw(brush);
    };
    auto everybody = [&](const std::vector<Body>& all, const Body& otherwise) {
      if (all.empty()) on(otherwise, line.feet ? otherwise.foot : otherwise.middle, 0);
      int copy = 0;
      for (auto& body : all) on(body, line.feet ? body.foot : body.middle, copy++);
    };
    auto spot = [&](Point where, double ground = 0) {
      brush.frame = frame - line.from;
      if (line.feet) where.y += ground;
      brush.at = {where.x + line.at.by.x, where.y + line.at.by.y};
      line.block->draw(brush);
    };
    const Body& target = scene.target;
    switch (line.at.kind) {
      case Place::target:
        on(target, line.feet ? target.foot : target.middle, 0);
        break;
      case Place::foot:
        on(target, target.foot, 0);
        break;
      case Place::head:
        on(target, target.head, 0);
        break;
      case Place::caster:
        on(scene.caster, line.feet ? scene.caster.foot : scene.caster.middle, 0);
        break;
      case Place::hand:
        on(scene.caster, scene.caster.hand(), 0);
        break;
      case Place::foes:
        everybody(scene.foes, scene.target);
        break;
      case Place::friends:
        everybody(scene.friends, scene.caster);
        break;
      case Place::side:
        spot(middleOfSide, 60);
        break;
      case Place::party:
        spot(middleOfParty, 60);
        break;
      case Place::stage:
        spot(middleOfStage);
        break;
      case Place::spot:
        spot({0, 0});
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
