// Drawings. A Picture is a light handle to something that librsvg can draw: a whole SVG file of content/, one group of
// it, or SVG text put together by the game. It is drawn once for each size in which it is seen, into a cached bitmap.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "stage/matrix.h"

namespace stage {

// Pixels ready to be put on the canvas: premultiplied ARGB, `scale` pixels to a unit, the first at (left, top) units.
struct Bitmap {
  int width = 0, height = 0;
  double left = 0, top = 0, scale = 1;
  std::vector<std::uint32_t> pixels;
  bool opaque = false;
  // For each row, the columns [first, end) outside which all is transparent; empty if unknown.
  std::vector<std::pair<int, int>> ink{};
};

class Picture {
 public:
  Picture() = default;
  // Picture("places/title/background.svg"), Picture("figures/foes/Bat.svg", "body"). `style` replaces what the file's
  // <style> says of the classes that it names (".a1{fill:#7fd04c}").
  explicit Picture(const std::string& file, const std::string& id = {}, const std::string& style = {});
  // A drawing put together by the game; `svg` is only asked when `key` isn't known yet. Without a viewBox it is as
  // large as its ink.
  static Picture made(const std::string& key, const std::function<std::string()>& svg);
  // The same with the text itself as the key.
  static Picture made(const std::string& svg) {
    return made(svg, [&] { return svg; });
  }

  explicit operator bool() const { return source != nullptr; }
  // What it covers, in its own units: a file's viewBox, a group's ink.
  Box box() const;
  // The bitmap for this many pixels to a unit. May be called from worker threads to draw ahead.
  std::shared_ptr<const Bitmap> at(double scale) const;
  // The same if it has been drawn already, else null.
  std::shared_ptr<const Bitmap> ready(double scale) const;
  bool operator==(const Picture&) const = default;

 private:
  friend void pictureMemory(std::size_t most);
  struct Source;
  std::shared_ptr<Source> source;
};

// Draws SVG text once, without caching it. `box` is its viewBox. For worker threads too.
std::shared_ptr<const Bitmap> drawSvg(const std::string& svg, const Box& box, double scale);

// Limits the memory of cached bitmaps, in bytes. The least recently used are dropped first.
void pictureMemory(std::size_t most);
// Counts a bitmap that is kept outside the cache towards that limit, as long as it is in use.
std::shared_ptr<const Bitmap> countMemory(std::shared_ptr<Bitmap> kept);
// Draws on a worker thread what will be needed soon. Does nothing until the first frame is drawn.
void drawAhead(std::function<void()> work);
// The same for what the current frame lacks, before all else. awaitNext() waits for that: false if it takes longer.
void drawNext(std::function<void()> work);
bool awaitNext(int milliseconds);
// Waits until all of that is done (loading screens, tests).
void finishDrawing();
// Drops all work that still waits. Call it before the program ends, which destroys objects that the workers use.
void stopDrawing();

}  // namespace stage
