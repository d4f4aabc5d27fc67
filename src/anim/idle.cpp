#include "anim/idle.h"

#include <cmath>

#include "data/reader.h"
#include "stage/log.h"

using stage::Matrix;
using stage::Point;

namespace anim {

Idle idleOf(std::string_view text) {
  struct Default {
    std::string_view name;
    Idle idle;
  };
  static constexpr Default defaults[] = {
      {"breathe", {Idle::breathe, 2.5, 60, 0}}, {"squash", {Idle::squash, 7, 40, 0}},
      {"sway", {Idle::turn, 3, 90, 0}},         {"flap", {Idle::turn, 25, 16, 0}},
      {"hover", {Idle::hover, 5, 50, 0}},       {"blink", {Idle::blink, 100, 110, 0}},
      {"spin", {Idle::spin, 360, 120, 0}}};
  const auto parts = data::Piece{text, {}, 0}.words();
  if (parts.empty()) return {};
  for (auto& [name, idle] : defaults)
    if (name == parts[0].text) {
      Idle own = idle;
      if (parts.size() > 1) own.much = parts[1].number();
      if (parts.size() > 2) own.period = std::max(1.0, parts[2].number());
      if (parts.size() > 3) own.phase = parts[3].number();
      return own;
    }
  stage::log("figures: no motion ", std::string(parts[0].text));
  return {};
}

Matrix about(Point p, double turned, double wide, double tall, double dx, double dy) {
  return Matrix::at(p.x + dx, p.y + dy, wide, tall, turned) * Matrix{1, 0, 0, 1, -p.x, -p.y};
}

Matrix Idle::at(double frame, Point pivot, double share) const {
  constexpr double round = 2 * 3.14159265358979323846;
  double t = std::fmod(frame + phase, period);
  if (t < 0) t += period;
  double wave = std::sin(round * t / period) * much * share;
  switch (kind) {
    case Idle::breathe:
      return about(pivot, 0, 1 - wave / 250, 1 + wave / 100);
    case Idle::squash:
      return about(pivot, 0, 1 - wave / 130, 1 + wave / 100);
    case Idle::turn:
      return about(pivot, wave);
    case Idle::hover:
      return about(pivot, 0, 1, 1, 0, wave);
    case Idle::blink: {
      constexpr double closed[] = {0.5, 0.92, 0.92, 0.6};
      double left = period - t;
      return left < 4 ? about(pivot, 0, 1, 1 - much / 100 * closed[int(std::max(0.0, left - 0.001))]) : Matrix{};
    }
    case Idle::spin:
      return about(pivot, much * t / period);
    case Idle::none:
      break;
  }
  return {};
}

}  // namespace anim
