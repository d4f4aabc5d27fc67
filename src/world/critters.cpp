#include "world/critters.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "state/options.h"

namespace {

using stage::looks;
using stage::Matrix;

class Critter : public stage::Clip {
 public:
  Critter(const Theme& theme, const ScreenArt::Standing& standing)
      : Clip("critter"), picture(theme.picture(standing.picture)) {
    touchable = false;
    moveTo(standing.at.x, standing.at.y);
  }

 protected:
  // How far it is between two frames, from 0 to 1.
  double through(int first, int last) const { return double(frame() - first) / (last - first); }
  const stage::Picture picture;
};

// Stands for a while, then hops and jumps until it falls over, and stays lying there.
class WoodenIdol : public Critter {
 public:
  WoodenIdol(const Theme& theme, const ScreenArt::Standing& standing)
      : Critter(theme, standing), shade(theme.picture("idol-shade")) {
    frames = FELL;
    at(1, [this] { go(STAND + looks.below(STOOD - STAND)); });
    at(STOOD, [this] { go(Options::idleBackgrounds && looks.with(1 / 12.0) ? HOP : STAND); });
    at(HOPPED, [this] { any({JUMP, HOP, STAND}); });
    at(JUMPED, [this] { any({JUMP, HOP, FLIP}); });
    at(FLIP, [this] {
      if (looks.with(0.25)) go(FALL);
    });
    at(FLIPPED, [this] { any({JUMP, HOP}); });
    at(FELL, [this] { stop(); });
  }

  void draw(stage::Canvas& canvas) const override {
    const int now = frame();
    double up = 0, flat = 0, turned = 0;
    // `t`: the progress of the leap. The idol is squashed before and after it.
    auto leap = [&](double t, double height) {
      if (t > 0.2 && t < 0.85) up = height * (1 - std::pow((t - 0.525) / 0.325, 2));
      else flat = 0.14 * std::sin(M_PI * (t < 0.2 ? t / 0.2 : (t - 0.85) / 0.15));
    };
    if (now >= FALL) {
      const double t = through(FALL, FELL), down = std::min(1.0, t * t / 0.2);
      turned = 84 * down - (t > 0.45 ? 7 * std::sin(M_PI * std::min(1.0, (t - 0.45) / 0.3)) : 0);
    } else if (now >= FLIP) {
      const double t = through(FLIP, FLIPPED);
      up = 44 * 4 * t * (1 - t);
      turned = 360 * t;
    } else if (now >= JUMP) {
      leap(through(JUMP, JUMPED), 38);
    } else if (now >= HOP) {
      leap(std::fmod(2 * through(HOP, HOPPED + 1), 1), 11);  // two small ones
    }
    constexpr double middle = -20;  // in the air it turns about its middle, else about its foot
    const stage::Point about{0, now >= FLIP && now < FALL ? middle : -2};
    canvas.picture(shade, Matrix::at(0, 0, 1 - up / 90, 1 - up / 90));
    canvas.picture(picture, Matrix::at(about.x, about.y - up, 1 + flat / 2, 1 - flat, turned) *
                                Matrix{1, 0, 0, 1, -about.x, -about.y});
  }

 private:
  enum Moves {
    STAND = 3,
    STOOD = 13,
    HOP = 14,
    HOPPED = 44,
    JUMP = 45,
    JUMPED = 87,
    FLIP = 88,
    FLIPPED = 106,
    FALL = 107,
    FELL = 140
  };
  void any(std::initializer_list<Moves> moves) { go(moves.begin()[looks.below(int(moves.size()))]); }
  const stage::Picture shade;
};

// Plays one of three loops at random: waits with its mouth ajar, snaps, chews.
class SnappingPlant : public Critter {
 public:
  SnappingPlant(const Theme& theme, const ScreenArt::Standing& standing)
      : Critter(theme, standing),
        upper(theme.picture(standing.picture + "-upper")),
        lower(theme.picture(standing.picture + "-lower")),
        ends(standing.picture == "snapper1" ? Ends{1, 30, 52, 74} : Ends{1, 32, 57, 82}) {
    frames = ends[CHEW + 1];
    at(1, [this] { go(ends[std::size_t(looks.below(3))] + 1); });
    for (int loop : {WAIT, SNAP, CHEW})
      at(ends[std::size_t(loop) + 1], [this, loop] {
        const bool other = looks.with(0.3) && Options::idleBackgrounds;
        go(ends[std::size_t(other ? looks.below(3) : loop)] + 1);
      });
  }

  void draw(stage::Canvas& canvas) const override {
    std::size_t loop = WAIT;
    while (loop < CHEW && frame() > ends[loop + 1]) ++loop;
    const double t = Options::idleBackgrounds ? through(ends[loop] + 1, ends[loop + 1]) : 0,
                 wave = std::sin(2 * M_PI * t);
    double open = 12 + 4 * wave, nod = 3 * wave, forth = 0;
    if (loop == SNAP) {
      if (t < 0.55) {  // draws back with its mouth wide open
        open = 12 + 34 * t / 0.55;
        nod = -14 * t / 0.55;
      } else {
        open = t < 0.65 ? 46 * (0.65 - t) / 0.1 : 12 * (t - 0.65) / 0.35;
        nod = t < 0.7 ? 12 : 12 * (1 - t) / 0.3;
      }
      forth = t > 0.55 && t < 0.85 ? 4 : 0;
    } else if (loop == CHEW) {
      open = 9 * std::abs(std::sin(3 * M_PI * t));
      nod = 4 * std::sin(6 * M_PI * t);
    }
    canvas.push(Matrix::at(0, 0, int(x) / 50 % 2 ? -1 : 1, 1));
    canvas.picture(picture);
    // The jaws hinge where the stalk ends.
    canvas.push(Matrix::at(forth, -25, 1, 1, nod));
    canvas.picture(lower, Matrix::at(0, 0, 1, 1, open / 2));
    canvas.picture(upper, Matrix::at(0, 0, 1, 1, -open));
    canvas.pop();
    canvas.pop();
  }

 private:
  enum Loops { WAIT, SNAP, CHEW };
  using Ends = std::array<int, 4>;
  const stage::Picture upper, lower;
  const Ends ends;  // loop i runs from ends[i] + 1 to ends[i + 1]
};

}  // namespace

std::unique_ptr<stage::Clip> makeCritter(const Theme& theme, const ScreenArt::Standing& standing) {
  if (Theme::lifeOf(standing.picture) == "snaps") return std::make_unique<SnappingPlant>(theme, standing);
  return std::make_unique<WoodenIdol>(theme, standing);
}
