// What spells, items and summons look like. content/effects.txt tells each effect in a few lines, made of some thirty
// building blocks; the shapes that they move lie in content/effects. A picture depends on nothing but the frame and on
// who stands where, so any frame can be drawn at any time.
#pragma once
#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "anim/figure.h"
#include "stage/canvas.h"

namespace anim {

// Who stands where, on a stage 700 wide as the caster sees it: he is on the left, whom he strikes on the right.
struct EffectScene {
  struct Body {
    stage::Point foot, middle, head;
    std::optional<stage::Point> mouth{};  // or hand or barrel: what leaves it begins there
    Figure figure{}, rider{};             // as it is dressed now, and as large as it stands there
    double scale = 1;
    std::string hat{};
    double size() const { return foot.y - head.y; }
    stage::Point hand() const { return mouth ? *mouth : stage::Point{middle.x + 45, middle.y - 5}; }
  };
  Body target{{560, 290}, {560, 235}, {560, 170}};  // whom the effect aims at
  Body caster{{130, 290}, {130, 235}, {130, 170}};
  std::vector<Body> foes, friends;            // who lives, as the caster sees them
  std::array<Figure, 4> heroes;               // dressed as they are, for those who act in an effect
  int variant = 1;                            // which colours a creature wears, where the rules draw them
  double wounds = 0;                          // how much of his health the caster has lost, 0 to 1
  std::function<void(stage::Canvas&)> place;  // draws where all this happens, whoever is hidden now; may be missing
  unsigned seed = 0;                          // no two casts look quite alike
};

class EffectArt {
 public:
  // By the name of its clip; null if nothing is told about it.
  static const EffectArt* find(std::string_view name);

  enum Layer { behind, front, over };  // "front" is where the spell's clip lies; "over" is above everybody
  bool has(Layer layer) const;
  void draw(stage::Canvas& canvas, double frame, const EffectScene& scene, Layer layer) const;
  // Plays what is to be heard on this frame.
  void sound(int frame) const;
  int frames() const { return length; }
  stage::Colour colour() const { return first; }  // the first on its first line
  // Draws its pictures on a worker thread, before they are needed, as large as those on this canvas; does nothing in
  // games that nobody sees.
  void prepare(const EffectScene& scene) const;
  static void seenOn(const stage::Canvas& canvas);

  struct Line;

 private:
  struct Sound {
    int frame;
    std::string_view name;
  };
  friend struct EffectReader;
  std::vector<Line> lines;
  std::vector<Sound> sounds;
  int length = 0;
  stage::Colour first;
};

}  // namespace anim
