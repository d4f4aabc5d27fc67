// Canvas: a frame's list of images, from back to front, as the clips add them. Screen::render() composites them on all
// cores and redraws only what has changed since the last frame.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "stage/matrix.h"
#include "stage/picture.h"

namespace stage {

enum class Blend : std::uint8_t { normal, add, multiply };

class Canvas {
 public:
  // `scale`: window pixels per canvas unit.
  explicit Canvas(double scale = 1) : zoom(scale) {}

  // After hurry(), leave() hands work to worker threads and the frame lacks its result: complete() is then false.
  // Without hurry(), leave() returns false and the caller has to draw at once.
  void hurry() { hurries = true; }
  bool complete() const { return whole; }
  bool defer(std::function<void()> work);

  // Apply until pop(). push() places and tints; its alpha fades each image separately. pushClip() clips to this box.
  void push(const Matrix& place, const Tint& tint = {});
  void pushClip(const Box& only);
  // Until pop(), everything is drawn into a layer, which is then faded as a whole: `alpha` times the current alpha.
  void pushLayer(float alpha);
  void pop();

  // Draws the bitmap of the next larger standard scale, scaled down. Without scaling it is snapped to whole pixels.
  void picture(const Picture& what, Blend how = Blend::normal) { picture(what, Matrix{}, {}, how); }
  void picture(const Picture& what, const Matrix& place, const Tint& tint = {}, Blend how = Blend::normal);
  // The picture's bitmap, for image(). Null after hurry() if it isn't drawn yet.
  std::shared_ptr<const Bitmap> bitmap(const Picture& of, double scale);
  // `smooth` lets an image lie between the pixels too: for what moves slowly, like the parts of a figure.
  void image(std::shared_ptr<const Bitmap> what, const Matrix& place = {}, const Tint& tint = {},
             Blend how = Blend::normal, bool smooth = false);
  void fill(const Box& where, Colour colour, double round = 0);

  // place(): the current place on the canvas. scale(): window pixels per unit there; pixelsPerUnit(): per canvas unit.
  const Matrix& place() const { return states.empty() ? none : states.back().place; }
  double scale() const { return place().scale() * zoom; }
  double pixelsPerUnit() const { return zoom; }
  // The scale for bitmap() when the picture is drawn through this matrix.
  double drawnScale(const Matrix& place = {}) const;

  struct Step {  // an image, a fill, or the start or end of a layer
    enum Kind : std::uint8_t { draw, colour, layer, endLayer } kind = draw;
    Blend blend = Blend::normal;
    std::shared_ptr<const Bitmap> image;
    Matrix place;  // from the image's pixels, or the fill's units, to the window's pixels
    Tint tint;
    Colour plain;
    double round = 0;
    Box size, clip;  // size: of a fill, in its units; clip: in window pixels
    bool operator==(const Step&) const = default;
  };
  const std::vector<Step>& steps() const { return list; }

 private:
  struct State {
    Matrix place;
    Tint tint;
    Box clip{-1e6, -1e6, 2e6, 2e6};
    bool layer = false;
  };
  static inline const Matrix none;
  State state() const { return states.empty() ? State{} : states.back(); }
  double zoom;
  bool hurries = false, whole = true;
  std::vector<State> states;
  std::vector<Step> list;
};

// Composites this box of a canvas into a new transparent bitmap: for things made of many pictures that seldom change.
// May be called from worker threads.
std::shared_ptr<const Bitmap> compose(const Canvas& canvas, const Box& where);

// The composited frame, kept so that the next one redraws only what has changed (window, screenshots).
class Screen {
 public:
  Screen(int width, int height);
  // Redraws what has changed since the last frame. Returns those boxes in pixels, none if nothing has changed.
  std::vector<Box> render(const Canvas& canvas);
  int width() const { return wide; }
  int height() const { return high; }
  const std::uint32_t* pixels() const { return image.data(); }  // 0xAARRGGBB, rows without gaps
  // Scales these boxes into `to`, an image of this size for the window. Returns where they lie in it.
  std::vector<Box> stretch(const std::vector<Box>& boxes, std::vector<std::uint32_t>& to, int width, int height) const;
  bool save(const std::string& png) const;

 private:
  int wide, high;
  std::vector<std::uint32_t> image;
  std::vector<Canvas::Step> last;
  bool drawn = false;
};

// How many threads put a frame together; the pixels are the same with any number.
void drawingThreads(int count);

}  // namespace stage
