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

// Positions on a stage 700 wide. The caster is always on the left and his target on the right: for a foe's spell both
// this scene and the drawing are mirrored.
struct EffectScene {
  struct Body {
    stage::Point foot, middle, head;
    std::optional<stage::Point> mouth{};  // or hand or barrel: where breath, shots and spells start
    Figure figure{};                      // as dressed now; `scale` is its size on the stage
    double scale = 1;
    std::string hat{};
    double size() const { return foot.y - head.y; }
    stage::Point hand() const { return mouth ? *mouth : stage::Point{middle.x + 45, middle.y - 5}; }
  };
  Body target{{560, 290}, {560, 235}, {560, 170}};  // whom the effect aims at
  Body former{};                                    // whom it aimed at before
  int turned = 0;                                   // lines that began until this frame stay on `former`
  Body caster{{130, 290}, {130, 235}, {130, 170}};
  std::vector<Body> foes, friends;            // the living ones; a foe's foes are the heroes
  std::array<Figure, 4> heroes;               // as dressed now, for effects in which heroes appear
  int variant = 1;                            // colours of creatures written as "Slime:own"
  double wounds = 0;                          // how much of his health the caster has lost, 0 to 1
  bool byHero = true;                         // foes spare their own side
  std::function<void(stage::Canvas&)> place;  // for `lens`: draws the battle with everybody in it; may be empty
  unsigned seed = 0;                          // differs from cast to cast
};

class EffectArt {
 public:
  // By the name of its clip; null if effects.txt doesn't have it.
  static const EffectArt* find(std::string_view name);

  enum Layer { behind, front, over };  // "front" is where the spell's clip lies; "over" is above everybody
  bool has(Layer layer) const;
  void draw(stage::Canvas& canvas, double frame, const EffectScene& scene, Layer layer) const;
  // Plays the sounds of this frame.
  void sound(int frame) const;
  int frames() const { return length; }
  stage::Colour colour() const { return first; }  // the first colour on the effect's first line
  // prepare() draws the pictures ahead on a worker thread, at the scale of the canvas last given to seenOn(). Without
  // one (a game without a window) it does nothing.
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
