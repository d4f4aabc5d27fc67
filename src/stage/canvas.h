// What a frame is drawn with. Clips note their images here, from back to front; render() then puts them together on
// all cores, and only where something changed since the frame before.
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
  // The window's pixels to a canvas unit.
  explicit Canvas(double scale = 1) : zoom(scale) {}

  // For the window, where no frame may take long: what nobody has drawn yet is left to other threads, and is missing in
  // this frame. leave() answers false where everything has to be there.
  void hurry() { hurries = true; }
  bool complete() const { return whole; }
  bool leave(std::function<void()> work);

  // Everything until pop() is placed, tinted and cut like this. A tint with an alpha fades each image by itself.
  void push(const Matrix& place, const Tint& tint = {});
  void pushClip(const Box& only);
  // Everything until pop() is drawn by itself first, then faded as one, together with the alpha that holds by now.
  void pushLayer(float alpha);
  void pop();

  // Pictures are drawn at one of a few sizes, and then scaled; where none is needed, they lie on whole pixels.
  void picture(const Picture& what, Blend how = Blend::normal) { picture(what, Matrix{}, {}, how); }
  void picture(const Picture& what, const Matrix& place, const Tint& tint = {}, Blend how = Blend::normal);
  // The picture's bitmap for image(); none if it is missing.
  std::shared_ptr<const Bitmap> bitmap(const Picture& of, double scale);
  // `smooth` lets an image lie between the pixels too: for what moves slowly, like the parts of a figure.
  void image(std::shared_ptr<const Bitmap> what, const Matrix& place = {}, const Tint& tint = {},
             Blend how = Blend::normal, bool smooth = false);
  void fill(const Box& where, Colour colour, double round = 0);

  // Where the present place is on the canvas, and how large a unit is in window pixels.
  const Matrix& place() const { return states.empty() ? none : states.back().place; }
  double scale() const { return place().scale() * zoom; }
  double pixelsPerUnit() const { return zoom; }
  // The pixels to a unit at which a picture should be asked for that is seen through this matrix.
  double drawnScale(const Matrix& place = {}) const;

  struct Step {  // one image, or the begin or end of a layer
    enum Kind : std::uint8_t { draw, colour, layer, endLayer } kind = draw;
    Blend blend = Blend::normal;
    std::shared_ptr<const Bitmap> image;
    Matrix place;  // from the image's pixels, or the fill's units, to the window's pixels
    Tint tint;
    Colour plain;
    double round = 0;
    Box size, clip;  // in units; in window pixels
    bool operator==(const Step&) const;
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

// Puts a canvas together into a new, see-through bitmap that covers this box of it: for what is made of many pictures
// but changes seldom. May be called from worker threads.
std::shared_ptr<const Bitmap> compose(const Canvas& canvas, const Box& where);

// A picture of the canvas that is kept from frame to frame (window surface, screenshot).
class Screen {
 public:
  Screen(int width, int height);
  // Draws what changed since the last frame, and answers where (in pixels); nothing, if nothing moved.
  std::vector<Box> render(const Canvas& canvas);
  int width() const { return wide; }
  int height() const { return high; }
  const std::uint32_t* pixels() const { return image.data(); }  // 0xAARRGGBB, rows without gaps
  // The same picture, `width` x `height` large, for a window of another size: only these boxes of it are made anew in
  // `to`. Answers where they lie there.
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
