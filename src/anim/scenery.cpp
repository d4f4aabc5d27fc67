/*
 * Paints a background once for a file and scale, then draws it anew for each frame with its moving
 * parts. The constructor merges what stands still into one bitmap, and draw lays clouds, the land
 * that hides them, movers, rays and motes over it in that order. Positions follow from the tick
 * count and fixed numbers, so drawing changes nothing in the object and one instance can be
 * shared. get keeps finished ones under a lock; update fetches one for a canvas and leaves the
 * painting to another thread if the canvas takes the job.
 */
#include "anim/scenery.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <mutex>

#include "anim/backdrop.h"
#include "anim/svg.h"
#include "stage/stage.h"
#include "state/options.h"

using stage::Bitmap;
using stage::Canvas;
using stage::Matrix;
using stage::Picture;

namespace {

constexpr double wide = stage::canvasWidth, high = stage::canvasHeight;
constexpr double skyEnds = 290;  // no cloud hangs lower

// A fixed pseudo-random number from 0 to 1, so that nothing has to be remembered of each mote.
double scattered(int which, int seed) {
  // Subtracting the floor leaves a fraction that is never negative: -0.3 becomes 0.7.
  double v = std::sin(which * 127.1 + seed * 311.7) * 43758.5453;
  return v - std::floor(v);
}

// What of a picture lies within a shape that begins at the same corner and is as wide.
std::shared_ptr<const Bitmap> cutOut(const Bitmap& picture, const Bitmap& shape) {
  auto cut = std::make_shared<Bitmap>(shape);
  for (std::size_t i = 0; i < cut->pixels.size(); ++i) {
    // The shape's cover becomes the alpha, and the colours are multiplied by it: cover 128 turns a
    // channel of 200 into 100. The picture's own alpha is ignored.
    const std::uint32_t cover = cut->pixels[i] >> 24, seen = picture.pixels[i];
    auto part = [&](int shift) { return ((seen >> shift & 255) * cover / 255) << shift; };
    cut->pixels[i] = cover << 24 | part(16) | part(8) | part(0);
  }
  return cut;
}

}  // namespace

Scenery::Scenery(const std::string& file, double scale) : file(file), scale(scale) {
  const svg::Element& root = svg::file(file);
  auto together = [&](std::initializer_list<const char*> parts, double height) {
    Canvas canvas(scale);
    for (const char* part : parts)
      if (const Picture picture = backdrop(file, part)) canvas.image(picture.at(scale));
    return stage::compose(canvas, {0, 0, wide, height});
  };
  still = together({"sky", "land", "front"}, high);
  // The numbers must have no gap, as the search ends at the first one missing.
  for (int i = 1; root.find("cloud" + std::to_string(i)); ++i) {
    const Picture cloud = backdrop(file, "cloud" + std::to_string(i));
    clouds.push_back({cloud, cloud.box()});
  }
  // Clouds are drawn over `still`, so the land in front of them is needed a second time, but only
  // down to skyEnds.
  if (!clouds.empty()) skyline = cutOut(*still, *together({"land", "front"}, skyEnds));
  if (const svg::Element* moving = root.find("moving"))
    for (const svg::Element& one : moving->children) {
      auto pivot = one.numbers("data-pivot");
      pivot.resize(2);
      movers.push_back({backdrop(file, std::string(one["id"])), anim::idleOf(one["data-move"]), {pivot[0], pivot[1]}});
    }
  rays = backdrop(file, "rays");
  if (const svg::Element* flying = root.find("air")) {
    mote = backdrop(file, "air");
    const stage::Box box = mote.box();
    moteMiddle = {box.x + box.width / 2, box.y + box.height / 2};
    const std::string_view how = (*flying)["data-air"];
    if (how.starts_with("rise")) air = RISE;
    if (how.starts_with("float")) air = FLOAT;
    motes = int(flying->number("data-air"));
  }
}

std::shared_ptr<const Scenery> Scenery::get(const std::string& file, double scale, bool onlyKnown) {
  // The last three are kept, since battles return to the same places.
  static std::mutex lock;
  static std::deque<std::shared_ptr<const Scenery>> known;
  std::unique_lock guard(lock);
  for (auto& one : known)
    if (one->file == file && one->scale == scale) return one;
  if (onlyKnown) return nullptr;
  // Painting goes on without the lock, so that other threads can fetch known sceneries meanwhile.
  guard.unlock();
  auto painted = std::make_shared<const Scenery>(file, scale);
  guard.lock();
  known.push_front(painted);
  if (known.size() > 3) known.pop_back();
  return painted;
}

bool Scenery::update(std::shared_ptr<const Scenery>& held, const std::string& file, Canvas& canvas) {
  const double scale = canvas.drawnScale();
  if (held && held->file == file && held->scale == scale) return true;
  auto painted = get(file, scale, true);
  // The job leaves its result in the cache of get, where a later call finds it. It holds copies of
  // file and scale, since it may run after this call has returned. If defer refuses, the next line
  // paints at once.
  if (!painted && canvas.defer([file, scale] { get(file, scale); })) return false;
  held = painted ? painted : get(file, scale);
  return true;
}

void Scenery::draw(Canvas& canvas) const {
  const double now = Options::idleBackgrounds ? double(stage::ticks()) : 400;
  canvas.image(still);
  for (std::size_t i = 0; i < clouds.size(); ++i) {
    const Cloud& cloud = clouds[i];
    const double way = wide + cloud.box.width + 40, speed = 0.11 + 0.05 * double(i % 3);
    // A cloud leaves 20 beyond the right edge and comes back 20 beyond the left: one that is 100
    // wide runs from -120 to wide + 20, a way of wide + 140.
    const double left = std::fmod(cloud.box.x + cloud.box.width + 20 + now * speed, way) - cloud.box.width - 20;
    canvas.picture(cloud.picture, Matrix::at(std::round((left - cloud.box.x) * scale) / scale, 0));
  }
  if (skyline) canvas.image(skyline);
  for (auto& mover : movers) canvas.picture(mover.picture, mover.idle.at(now, mover.pivot));
  if (rays) {
    const double wave = std::sin(now / 55);
    // The wave in sixths, divided by 4, gives an opacity from 0.5 to 1.
    canvas.picture(rays, Matrix::at(std::round(10 * std::sin(now / 130)), 0),
                   {float(0.75 + std::round(wave * 6) / 24)});
  }
  drawAir(canvas, now);
}

void Scenery::drawAir(Canvas& canvas, double now) const {
  for (int i = 0; i < motes; ++i) {
    const double speed = 0.5 + scattered(i, 1), own = scattered(i, 2) * 1000;
    const double size = 0.6 + 0.7 * scattered(i, 5);
    double x = scattered(i, 3) * wide, y = scattered(i, 4) * high;
    double alpha = 0.9, turned = 0;
    const double sway = std::sin((now + own) / (30 + 20 * speed));
    if (air == FLOAT) {
      x += 26 * sway;
      y = 150 + y * 0.65 + 14 * std::sin((now + own) / 47);
      // A negative sine counts as 0, so each mote is unseen for about half of the time.
      alpha = std::max(0.0, std::sin((now * speed + own) / 33)) * 0.9;
    } else {
      // The way is 60 longer than the canvas is high, so motes appear and vanish 30 outside it.
      const double way = high + 60, gone = std::fmod((now + own) * speed * 0.9 + y, way);
      y = air == FALL ? gone - 30 : high + 30 - gone;
      x = std::fmod(x + 18 * sway + (air == FALL ? gone * 0.35 : 0), wide);
      if (air == FALL) turned = 50 * sway;
      // Full strength for the first 14% of the way, then fading to nothing at 84%, before the mote
      // reaches the top.
      if (air == RISE) alpha *= std::clamp(1.2 - gone / (way * 0.7), 0.0, 1.0);
    }
    alpha = std::round(alpha * 8) / 8;
    // The right-hand matrix acts first: it brings the mote's middle to the origin, so that it
    // grows and turns about itself.
    canvas.picture(mote,
                   Matrix::at(std::round(x), std::round(y), size, size, std::round(turned / 10) * 10) *
                       Matrix{1, 0, 0, 1, -moteMiddle.x, -moteMiddle.y},
                   {float(alpha)});
  }
}
