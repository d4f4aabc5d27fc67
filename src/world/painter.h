// Paints a screen from its layout: the ground with everything on it that never changes, and what hides the hero: crowns
// and roofs. Things that can be used are clips of their own (map_thing.h). All of it may run on worker threads.
#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "anim/theme.h"
#include "stage/canvas.h"
#include "world/screen.h"

// A picture that is painted once for each scale, and kept as long as anybody holds it: the field, or its small picture
// on a saved game.
class Painting {
 public:
  using Work = std::function<std::shared_ptr<const stage::Bitmap>(double scale)>;
  explicit Painting(Work work) : easel(std::make_shared<Easel>(std::move(work))) {}
  std::shared_ptr<const stage::Bitmap> at(double scale) const { return easel->paint(scale); }
  void draw(stage::Canvas& canvas) const;
  // The bitmap that draw() shows. Null: it is still being painted on another thread, and comes in a later frame.
  std::shared_ptr<const stage::Bitmap> ready(stage::Canvas& canvas) const;

 private:
  // Shared with worker threads, which may still be painting when the Painting itself is gone.
  struct Easel {
    explicit Easel(Work work) : work(std::move(work)) {}
    std::shared_ptr<const stage::Bitmap> paint(double scale);
    std::shared_ptr<const stage::Bitmap> find(double scale) const;
    const Work work;
    std::mutex lock;                                            // held while it is painted
    std::vector<std::shared_ptr<const stage::Bitmap>> painted;  // at the last three scales
  };
  std::shared_ptr<Easel> easel;
};

class ScreenArt {
  struct Layout;
  const std::shared_ptr<Layout> layout;

 public:
  explicit ScreenArt(const MapScreen& screen);
  const Painting ground, crowns, roofs;
  // On screens above an abyss: the ground without its sky, so that clouds can drift below it.
  const Painting land;
  // Paints all layers, at this scale.
  void prepare(double scale) const;
  // Where on the ground this picture stands: "chimney", "fountain".
  std::vector<stage::Point> places(std::string_view picture) const;
  // Pictures that move by themselves: the field makes clips of them (critters.cpp).
  struct Standing {
    std::string picture;
    stage::Point at;
  };
  const std::vector<Standing>& living() const;
  // Draws the parts of the ground's pictures that move (swings, fans), as they are at this tick.
  void drawMoving(stage::Canvas& canvas, double time) const;

  // The art of a screen, kept while it or a neighbour is shown.
  static std::shared_ptr<const ScreenArt> of(const MapScreen& screen);
};

// What a screen looks like, with the rim round it. As long as this is kept, the field finds both painted.
struct ScreenLook {
  explicit ScreenLook(const MapScreen& screen);
  const MapScreen* screen;
  std::shared_ptr<const ScreenArt> art;
  std::shared_ptr<const Painting> rim;
};

namespace art {

// Sun from the upper left, cool corners; 700 x 400.
stage::Picture light(const Theme& theme);
// The night of dark screens, with a hole in the middle; twice as large as the field. What lies under it is multiplied.
stage::Picture night(const Theme& theme);
stage::Picture torchlight();  // blended by addition
// The theme's own thicket or rock round the game area, darkened: fills the canvas.
std::shared_ptr<const Painting> rim(const Theme& theme);

}  // namespace art
