#include "world/weather.h"

#include <cmath>
#include <map>

#include "shell/options.h"
#include "stage/stage.h"
#include "world/maps.h"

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
