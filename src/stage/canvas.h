// What a frame is drawn with. Clips note their images here, from back to front; render() then puts them together on
// all cores, and only where something changed since the frame before.
#pragma once
#include <memory>
#include <vector>

#include "stage/matrix.h"
#include "stage/picture.h"

namespace stage {

enum class Blend : std::uint8_t { normal, add, multiply };

class Canvas {
 public:
  // The window's pixels to a canvas unit.
  explicit Canvas(double scale = 1) : zoom(scale) {}

  // Everything until pop() is placed, tinted and cut like this. A tint with an alpha fades each image by itself.
  void push(const Matrix& place, const Tint& tint = {});
  void pushClip(const Box& only);
  // Everything until pop() is drawn by itself first, then faded as one.
  void pushLayer(float alpha);
  void pop();

  void picture(const Picture& what, Blend how = Blend::normal);
  void picture(const Picture& what, const Matrix& place, const Tint& tint = {}, Blend how = Blend::normal);
  void image(std::shared_ptr<const Bitmap> what, const Matrix& place = {}, const Tint& tint = {}, Blend how = Blend::normal);
  void fill(const Box& where, Colour colour, double round = 0);

  // Where the present place is on the canvas, and how large a unit is in window pixels.
  const Matrix& place() const { return states.empty() ? none : states.back().place; }
  double scale() const { return place().scale() * zoom; }

  struct Step {  // one image, or the begin or end of a layer
    enum Kind : std::uint8_t { draw, colour, layer, endLayer } kind = draw;
    Blend blend = Blend::normal;
    std::shared_ptr<const Bitmap> image;
    Matrix place;
    Tint tint;
    Colour plain;
    double round = 0;
    Box size, clip;
    bool operator==(const Step&) const;
  };
  const std::vector<Step>& steps() const { return list; }

 private:
  struct State {
    Matrix place;
    Tint tint;
    Box clip;
    bool layer = false;
  };
  static inline const Matrix none;
  double zoom;
  std::vector<State> states;
  std::vector<Step> list;
};

// A picture of the canvas that is kept from frame to frame (window surface, screenshot).
class Screen {
 public:
  Screen(int width, int height);
  // Draws what changed since the last frame, and answers where (in pixels); nothing, if nothing moved.
  std::vector<Box> render(Canvas canvas);
  int width() const { return wide; }
  int height() const { return high; }
  const std::uint32_t* pixels() const { return image.data(); }  // 0xAARRGGBB, rows without gaps
  bool save(const std::string& png) const;

 private:
  int wide, high;
  std::vector<std::uint32_t> image;
  std::vector<Canvas::Step> last;
  bool drawn = false;
};

}  // namespace stage
