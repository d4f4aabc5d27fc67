/*
 * Records what a frame shows as a list of steps, then turns the list into pixels. Canvas keeps a
 * stack of states (place, tint, clip), and image(), fill() and pushLayer() append steps that
 * already hold canvas pixels. Screen::render() compares the list with the last frame's, marks the
 * fields that differ and has several threads redraw just those; compose() draws a list into a new
 * bitmap instead. Both turn steps into jobs and run drawArea(), which works row by row. Pixels are
 * 32 bits with alpha on top and colours multiplied by it, a rule that the blending relies on.
 */
#include "stage/canvas.h"

#include <cairo.h>

#include <array>
#include <atomic>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <thread>

#include "stage/log.h"

namespace stage {

// ---- recording steps

namespace {

// The scales at which pictures are drawn; for others the next larger bitmap is scaled down, so that a growing picture
// isn't drawn anew for every frame. Figures stand at 0.54 on the map and at 0.72 in battle.
constexpr std::array sizes{0.04, 0.06, 0.09, 0.13, 0.19, 0.27, 0.38, 0.46, 0.54,
                           0.62, 0.72, 0.86, 1.0,  1.2,  1.45, 1.7,  2.0};

// The smallest listed size that is enough: 0.5 gives 0.54. The 0.2 % of tolerance keeps a size
// such as 0.5401 from jumping to 0.62 through rounding. Above 2.0 the largest bitmap is scaled up.
double drawnSize(double seen) {
  for (double size : sizes)
    if (seen <= size * 1.002) return size;
  return sizes.back();
}

// Takes all four corners, since after a rotation or a mirroring each of them may be the outermost.
Box boundsOf(const Matrix& m, const Box& box) {
  double left = 1e9, top = 1e9, right = -1e9, bottom = -1e9;
  for (Point corner : {Point{box.x, box.y}, Point{box.x + box.width, box.y}, Point{box.x, box.y + box.height},
                       Point{box.x + box.width, box.y + box.height}}) {
    Point there = m * corner;
    left = std::min(left, there.x);
    right = std::max(right, there.x);
    top = std::min(top, there.y);
    bottom = std::max(bottom, there.y);
  }
  return {left, top, right - left, bottom - top};
}

// Boxes that don't meet give a width or height of 0, not a negative one, so that empty() can tell.
Box common(const Box& a, const Box& b) {
  double x = std::max(a.x, b.x), y = std::max(a.y, b.y);
  return {x, y, std::max(0.0, std::min(a.x + a.width, b.x + b.width) - x),
          std::max(0.0, std::min(a.y + a.height, b.y + b.height) - y)};
}

}  // namespace

void Canvas::push(const Matrix& place, const Tint& tint) {
  State next = state();
  next.place = next.place * place;
  next.tint = next.tint * tint;
  // The mark belongs to the one state that opened a layer. If it were inherited, pop() would close
  // that layer twice.
  next.layer = false;
  states.push_back(next);
}

// Clips are upright boxes in whole canvas pixels; a rotated one becomes the box around it. The
// edges are rounded, not the width, so that neighbouring clips meet: x = 10.4 with width 5.2 runs
// from 10 to 16, and the next one begins at 16.
void Canvas::pushClip(const Box& only) {
  State next = state();
  Matrix pixels = Matrix{zoom, 0, 0, zoom, 0, 0} * next.place;
  Box box = boundsOf(pixels, only);
  double x = std::round(box.x), y = std::round(box.y);
  next.clip = common(next.clip, {x, y, std::round(box.x + box.width) - x, std::round(box.y + box.height) - y});
  next.layer = false;
  states.push_back(next);
}

// Fades a group as one picture, so that overlapping parts don't show through each other. The alpha
// moves from the contents to the layer: 0.5 within a tint of 0.5 records a layer of 0.25 and
// contents of 1. For an invisible group the contents get alpha 0, and image() and fill() then
// record nothing.
void Canvas::pushLayer(float alpha) {
  State next = state();
  Step step;
  step.kind = Step::layer;
  step.clip = next.clip;
  step.tint.alpha = next.tint.alpha * alpha;
  next.tint.alpha = step.tint.alpha > 0.002f ? 1 : 0;
  next.layer = step.tint.alpha > 0.002f && step.tint.alpha < 0.998f;  // no layer if opaque or invisible
  if (next.layer) list.push_back(step);
  states.push_back(next);
}

void Canvas::pop() {
  if (states.empty()) return;
  if (states.back().layer) {
    Step step;
    step.kind = Step::endLayer;
    list.push_back(step);
  }
  states.pop_back();
}

// The longer of the two transformed axes counts, so a picture stretched one way stays sharp. The
// zoom is applied after the choice: a place of 0.5 at zoom 1.5 gives 1.5 * 0.54 = 0.81.
double Canvas::drawnScale(const Matrix& inner) const {
  Matrix m = place() * inner;
  return zoom * drawnSize(std::max(std::hypot(m.a, m.b), std::hypot(m.c, m.d)));
}

void Canvas::picture(const Picture& what, const Matrix& inner, const Tint& tint, Blend how) {
  if (what && state().tint.alpha * tint.alpha > 0.002f) image(bitmap(what, drawnScale(inner)), inner, tint, how);
}

// False means that nothing was queued and the caller must do the work itself. Otherwise the frame
// is noted as incomplete and the work is left for later.
bool Canvas::defer(std::function<void()> work) {
  if (!hurries) return false;
  whole = false;
  drawNext(std::move(work));
  return true;
}

// In a hurry this may return null: the bitmap is then queued, and image() skips the picture in
// this frame.
std::shared_ptr<const Bitmap> Canvas::bitmap(const Picture& of, double scale) {
  if (!hurries) return of.at(scale);
  auto known = of.ready(scale);
  if (!known) defer([of, scale] { of.at(scale); });
  return known;
}

void Canvas::image(std::shared_ptr<const Bitmap> what, const Matrix& inner, const Tint& tint, Blend how, bool smooth) {
  if (!what || what->width <= 0 || what->height <= 0) return;
  State now = state();
  Step step;
  step.tint = now.tint * tint;
  step.blend = how;
  step.clip = now.clip;
  if (step.tint.alpha <= 0.002f || now.clip.empty()) return;
  double shrink = 1 / what->scale;
  // Read from the right: bitmap pixels become the picture's units, then go through the inner
  // matrix and the current place, and at last the zoom makes them canvas pixels.
  step.place = Matrix{zoom, 0, 0, zoom, 0, 0} * now.place * inner * Matrix{shrink, 0, 0, shrink, what->left, what->top};
  Matrix& m = step.place;
  auto near = [](double a, double b) { return std::abs(a - b) < 1e-4; };
  // An unscaled, upright bitmap is moved to a whole pixel, which lets prepareImage() choose the
  // fast and sharp copy. With `smooth` that happens only if it is there already, so slow movements
  // don't jump. The extra 1e-6 sends 10.4999995 to 11 just like 10.5, so rounding errors don't
  // make a picture tremble.
  if (near(m.a, 1) && near(m.d, 1) && near(m.b, 0) && near(m.c, 0) &&
      (!smooth || (near(m.e, std::round(m.e)) && near(m.f, std::round(m.f)))))
    m = {1, 0, 0, 1, std::floor(m.e + 0.5 + 1e-6), std::floor(m.f + 0.5 + 1e-6)};
  step.image = std::move(what);
  list.push_back(std::move(step));
}

void Canvas::fill(const Box& where, Colour colour, double round) {
  State now = state();
  float alpha = now.tint.alpha * float(colour.a) / 255;
  if (alpha <= 0.002f || where.empty() || now.clip.empty()) return;
  // Moves a channel towards the tint's colour: 100 towards 200 with a share of 0.25 gives 125.
  auto mixed = [&](int own, int to) { return std::uint8_t(own + std::lround(float(to - own) * now.tint.share)); };
  Step step;
  step.kind = Step::colour;
  step.clip = now.clip;
  step.size = where;
  step.plain = {mixed(colour.r, now.tint.to.r), mixed(colour.g, now.tint.to.g), mixed(colour.b, now.tint.to.b),
                std::uint8_t(std::lround(alpha * 255))};
  step.place = Matrix{zoom, 0, 0, zoom, 0, 0} * now.place;
  // A radius above half a side would make the corners overlap: a box of 20 by 50 with radius 30
  // gets 10.
  step.round = std::min({round, where.width / 2, where.height / 2});
  list.push_back(step);
}

// ---- compositing

namespace {

using Pixel = std::uint32_t;
constexpr Pixel pairs = 0x00ff00ff;  // two of a pixel's four channels, with 8 free bits above each

// Right and bottom are exclusive. The default, all zeros, therefore holds no area that has a
// pixel.
struct Area {
  int left, top, right, bottom;
  bool empty() const { return left >= right || top >= bottom; }
  bool meets(const Area& o) const { return left < o.right && o.left < right && top < o.bottom && o.top < bottom; }
  Area inside() const { return {left + 1, top + 1, right - 1, bottom - 1}; }  // without its blurred edge
  bool holds(const Area& o) const { return left <= o.left && top <= o.top && right >= o.right && bottom >= o.bottom; }
};

// A step prepared for drawing by rows. Places are counted from the target's corner, so that a pixel never depends on
// which rows or areas are drawn together.
struct Job {
  // The order matters: jobsOf() takes everything before `layer` for something with an area of its
  // own.
  enum Kind { copy, sample, plain, layer, endLayer } kind = copy;
  Blend blend = Blend::normal;
  Area area{};
  const Bitmap* image = nullptr;
  int dx = 0, dy = 0;  // copy: the image's corner
  // sample: where the centre of pixel (0, 0) lies in the image, and how that changes per column and row, in 65536ths
  std::int64_t u = 0, v = 0, ux = 0, uy = 0, vx = 0, vy = 0;
  bool tinted = false, solid = false;
  Area hides{};  // where nothing below it can be seen
  // Shares and alpha are in 256ths, so 256 means all of it. The tint's colour is kept in pairs of
  // channels, already multiplied by the share.
  Pixel share = 0, toRedBlue = 0, toAlphaGreen = 0, alpha = 256;
  // plain: a rounded box
  Matrix inverse;
  double middleX = 0, middleY = 0, halfX = 0, halfY = 0, round = 0, unit = 1;
  Pixel colour = 0;
  bool upright = false;
};

// The pixels that a step may touch, within its clip; possibly empty. Layer marks have no bounds,
// since their contents decide. The limit of a million keeps the conversion to int in range, and
// the tolerance of 1e-3 keeps an edge at 10.0005 from taking one more column.
Area areaOf(const Canvas::Step& step) {
  constexpr Area everywhere{-1 << 28, -1 << 28, 1 << 28, 1 << 28};
  if (step.kind == Canvas::Step::layer || step.kind == Canvas::Step::endLayer) return everywhere;
  Box box =
      step.kind == Canvas::Step::draw ? Box{0, 0, double(step.image->width), double(step.image->height)} : step.size;
  box = common(boundsOf(step.place, box), {-1e6, -1e6, 2e6, 2e6});
  auto low = [](double v) { return int(std::floor(v + 1e-3)); };
  auto high = [](double v) { return int(std::ceil(v - 1e-3)); };
  return {std::max(low(box.x), low(step.clip.x)), std::max(low(box.y), low(step.clip.y)),
          std::min(high(box.x + box.width), high(step.clip.x + step.clip.width)),
          std::min(high(box.y + box.height), high(step.clip.y + step.clip.height))};
}

// `place` takes the fill's units to the target's pixels.
void prepareFill(Job& job, const Canvas::Step& step, const Matrix& place) {
  job.kind = Job::plain;
  // fill() has put the alpha into the colour already; the job's own would apply it a second time.
  job.alpha = 256;
  job.inverse = place.inverse();
  job.halfX = step.size.width / 2;
  job.halfY = step.size.height / 2;
  job.middleX = step.size.x + job.halfX;
  job.middleY = step.size.y + job.halfY;
  job.round = step.round;
  job.unit = place.scale();
  job.upright = place.b == 0 && place.c == 0;
  Pixel a = step.plain.a;
  // Multiplies by alpha, as blendRow() expects: 200 at alpha 128 becomes 100.
  auto value = [&](Pixel c) { return (c * a + 127) / 255; };
  job.colour = a << 24 | value(step.plain.r) << 16 | value(step.plain.g) << 8 | value(step.plain.b);
  // Rounded, turned or translucent boxes hide nothing for certain. The outermost pixels are left
  // out because they may be covered just in part.
  if (a == 255 && job.round == 0 && job.upright) job.hides = job.area.inside();
}

// `place` takes the image's pixels to the target's.
void prepareImage(Job& job, const Canvas::Step& step, const Matrix& place) {
  job.image = step.image.get();
  if (step.tint.share > 0) {
    job.share = Pixel(std::lround(std::clamp(step.tint.share, 0.f, 1.f) * 256));
    auto part = [&](Pixel c) { return c * job.share / 256; };
    job.toRedBlue = part(step.tint.to.r) << 16 | part(step.tint.to.b);
    job.toAlphaGreen = part(255) << 16 | part(step.tint.to.g);
  }
  job.tinted = job.share > 0 || job.alpha < 256;
  // Only such an image may overwrite what is below it instead of being blended.
  const bool covers = step.image->opaque && !job.tinted && step.blend == Blend::normal;
  // Exact comparison is enough, since image() stores exact values when it snaps and compose()
  // shifts by whole pixels.
  if (place.a == 1 && place.d == 1 && place.b == 0 && place.c == 0 && place.e == std::floor(place.e) &&
      place.f == std::floor(place.f)) {
    job.kind = Job::copy;
    job.dx = int(place.e);
    job.dy = int(place.f);
    job.solid = covers;
    if (covers) job.hides = job.area;
    return;
  }
  job.kind = Job::sample;
  Matrix back = place.inverse();
  auto fixed = [](double v) { return std::int64_t(std::llround(std::clamp(v, -1e8, 1e8) * 65536)); };
  job.ux = fixed(back.a);
  job.uy = fixed(back.c);
  job.vx = fixed(back.b);
  job.vy = fixed(back.d);
  // Pixel centres lie at 0.5 in both grids, hence the halves before and the 0.5 after. Then a
  // whole u is exactly an image column. For an image drawn twice as large back.a is 0.5, and the
  // first u is 0.25 - 0.5 = -0.25, stored as -16384.
  job.u = fixed(back.a / 2 + back.c / 2 + back.e - 0.5);
  job.v = fixed(back.b / 2 + back.d / 2 + back.f - 0.5);
  if (back.a * back.d - back.b * back.c == 0) job.area = {};  // squashed flat: nothing to see
  if (covers && job.uy == 0 && job.vx == 0) job.hides = job.area.inside();
}

// (left, top) is the place of the target's corner on the canvas, in pixels.
Job jobOf(const Canvas::Step& step, double left, double top) {
  // The place is moved to the target's corner here, but the area still counts from the canvas;
  // jobsOf() moves it.
  Job job;
  job.area = areaOf(step);
  job.blend = step.blend;
  job.alpha = Pixel(std::lround(std::clamp(step.tint.alpha, 0.f, 1.f) * 256));
  Matrix place = step.place;
  place.e -= left;
  place.f -= top;
  switch (step.kind) {
    case Canvas::Step::draw:
      prepareImage(job, step, place);
      break;
    case Canvas::Step::colour:
      prepareFill(job, step, place);
      break;
    case Canvas::Step::layer:
      job.kind = Job::layer;
      break;
    case Canvas::Step::endLayer:
      job.kind = Job::endLayer;
      break;
  }
  return job;
}

// Narrows [from, to) to the columns x with low <= start + x * step < high.
void narrow(std::int64_t start, std::int64_t step, std::int64_t low, std::int64_t high, int& from, int& to) {
  auto inside = [&](int x) { return start + x * step >= low && start + x * step < high; };
  if (from < to && inside(from) && inside(to - 1)) return;  // spares two slow divisions
  // Division in C++ rounds towards zero: -7 / 2 is -3, but here -4 is needed.
  auto floorOf = [](std::int64_t a, std::int64_t b) { return a / b - (a % b != 0 && (a < 0) != (b < 0)); };
  std::int64_t first = from, last = to;
  if (step == 0) {
    if (start < low || start >= high) last = first;
  } else if (step > 0) {
    // Minus the floor of the negated quotient is the ceiling, so this is the first column at or
    // above `low`. With start -100000, step 65536 and low -32768 the floor is -2, so the first is
    // 2: column 1 would still be at -34464.
    first = -floorOf(start - low, step);
    last = -floorOf(start - high, step);
  } else {
    first = floorOf(start - high, -step) + 1;
    last = floorOf(start - low, -step) + 1;
  }
  // Clamping to the old range means that it can only shrink. The second line uses the new `from`,
  // so an empty result has both ends equal.
  from = int(std::clamp<std::int64_t>(first, from, to));
  to = int(std::clamp<std::int64_t>(last, from, to));
}

// The row loops must be inlined into drawRowWide(): as functions of their own they would be
// compiled without AVX2.
#define INLINE [[gnu::always_inline]] inline

INLINE Pixel mix(Pixel p00, Pixel p10, Pixel p01, Pixel p11, Pixel x, Pixel y) {
  // The four weights add up to 256 whatever is lost in the shift; x = y = 128 gives 64 each. A
  // channel thus reaches at most 255 * 256 + 128 = 65408, which stays below its neighbour's bits.
  // The added 0x800080 rounds both channels.
  Pixel w11 = x * y >> 8, w10 = x - w11, w01 = y - w11, w00 = 256 - x - y + w11;
  Pixel redBlue = (p00 & pairs) * w00 + (p10 & pairs) * w10 + (p01 & pairs) * w01 + (p11 & pairs) * w11 + 0x800080;
  Pixel alphaGreen = (p00 >> 8 & pairs) * w00 + (p10 >> 8 & pairs) * w10 + (p01 >> 8 & pairs) * w01 +
                     (p11 >> 8 & pairs) * w11 + 0x800080;
  return (redBlue >> 8 & pairs) | (alphaGreen & ~pairs);
}

// Samples the image bilinearly into one row of `line`. Narrows [from, to) to the columns that the image covers.
INLINE void sampleRow(const Job& job, int y, int& from, int& to, Pixel* __restrict line) {
  const Bitmap& image = *job.image;
  std::int64_t u = job.u + y * job.uy, v = job.v + y * job.vy;
  std::int64_t right = std::int64_t(image.width) << 16, bottom = std::int64_t(image.height) << 16;
  // 32768 is half a pixel: columns count if their centre falls on the image, whose pixels reach
  // half a pixel beyond the outermost centres.
  narrow(u, job.ux, -32768, right - 32768, from, to);
  narrow(v, job.vx, -32768, bottom - 32768, from, to);
  if (from < to && !image.ink.empty()) {  // skip columns that are transparent in all image rows sampled here
    // The row only climbs or only falls along the line, so its two ends give the extremes. One
    // more image row is included below because mixing reads the next one too.
    const auto [low, high] = std::minmax({int((v + from * job.vx) >> 16), int((v + (to - 1) * job.vx) >> 16)});
    int first = image.width, end = 0;
    for (int row = std::max(low, 0); row <= std::min(high + 1, image.height - 1); ++row)
      if (image.ink[size_t(row)].second) {
        first = std::min(first, image.ink[size_t(row)].first);
        end = std::max(end, image.ink[size_t(row)].second);
      }
    // It begins one column before the first ink, since a sample there already mixes it in. Without
    // any ink, first = width and end = 0 leave an empty range.
    narrow(u, job.ux, std::int64_t(first - 1) * 65536, std::int64_t(end) * 65536, from, to);
  }
  int inFrom = from, inTo = to;
  // The inner part, where the right and lower neighbours exist and can be read unchecked. The
  // columns outside it go through edge(), which repeats the border pixels; if there is no inner
  // part, that is all of them.
  narrow(u, job.ux, 0, right - 65536, inFrom, inTo);
  narrow(v, job.vx, 0, bottom - 65536, inFrom, inTo);
  if (inFrom >= inTo) inFrom = inTo = to;
  const Pixel* __restrict pixels = image.pixels.data();
  int width = image.width, height = image.height;
  auto edge = [&](int x) {
    int a = int(u + x * job.ux), b = int(v + x * job.vx), col = a >> 16, row = b >> 16;
    int col0 = std::max(col, 0), row0 = std::max(row, 0);
    int col1 = std::min(col + 1, width - 1), row1 = std::min(row + 1, height - 1);
    line[x] = mix(pixels[row0 * width + col0], pixels[row0 * width + col1], pixels[row1 * width + col0],
                  pixels[row1 * width + col1], Pixel(a >> 8 & 255), Pixel(b >> 8 & 255));
  };
  for (int x = from; x < inFrom; ++x) edge(x);
  for (int x = inTo; x < to; ++x) edge(x);
  // A run of pixels is fetched with its neighbours before it is mixed: without fetching in between, the compiler mixes
  // eight at a time.
  constexpr int run = 64;
  Pixel p00[run], p10[run], p01[run], p11[run];
  const int ux = int(job.ux), vx = int(job.vx);
  for (int begin = inFrom; begin < inTo; begin += run) {
    const int count = std::min(run, inTo - begin), a0 = int(u + begin * job.ux), b0 = int(v + begin * job.vx);
    for (int x = 0; x < count; ++x) {
      const Pixel* at = pixels + ((b0 + x * vx) >> 16) * width + ((a0 + x * ux) >> 16);
      p00[x] = at[0];
      p10[x] = at[1];
      p01[x] = at[width];
      p11[x] = at[width + 1];
    }
    for (int x = 0; x < count; ++x)
      line[begin + x] =
          mix(p00[x], p10[x], p01[x], p11[x], Pixel((a0 + x * ux) >> 8 & 255), Pixel((b0 + x * vx) >> 8 & 255));
  }
}

INLINE void tintRow(const Job& job, const Pixel* __restrict from, Pixel* __restrict to, int count) {
  // The tint's colour is multiplied by the pixel's own alpha, so transparent pixels stay
  // transparent and the result is a valid premultiplied pixel. With a share of 0 and alpha 256 a
  // pixel comes out unchanged. Closed layers pass through here too, for their alpha.
  Pixel keep = 256 - job.share, alpha = job.alpha, toRedBlue = job.toRedBlue, toAlphaGreen = job.toAlphaGreen;
  for (int x = 0; x < count; ++x) {
    Pixel p = from[x], a = p >> 24;
    // Always rounded down, so that no colour ever gets brighter than its alpha allows.
    Pixel redBlue = ((p & pairs) * keep >> 8 & pairs) + (toRedBlue * a >> 8 & pairs);
    Pixel alphaGreen = ((p >> 8 & pairs) * keep >> 8 & pairs) + (toAlphaGreen * a >> 8 & pairs);
    if (keep == 256) {
      redBlue = p & pairs;
      alphaGreen = p >> 8 & pairs;
    }
    to[x] = (redBlue * alpha >> 8 & pairs) | (alphaGreen * alpha & ~pairs);
  }
}

INLINE Pixel times(Pixel p, Pixel part) {  // scales two packed channels by part / 255, rounded
  Pixel t = p * part + 0x800080;
  return (t + (t >> 8 & pairs)) >> 8 & pairs;
}

INLINE void blendRow(Blend how, const Pixel* __restrict from, Pixel* __restrict to, int count) {
  if (how == Blend::normal) {
    for (int x = 0; x < count; ++x) {
      // Source over target. The plain sum can't carry into the next channel, because a colour is
      // at most its alpha: 128 at alpha 128 over 255 gives 128 + 127 = 255.
      Pixel s = from[x], d = to[x], rest = 255 - (s >> 24);
      to[x] = s + (times(d & pairs, rest) | times(d >> 8 & pairs, rest) << 8);
    }
  } else if (how == Blend::add) {
    // Channels are added one by one and stop at 255, which a sum of whole pixels would not do.
    auto* a = reinterpret_cast<const std::uint8_t*>(from);
    auto* b = reinterpret_cast<std::uint8_t*>(to);
    for (int x = 0; x < count * 4; ++x) b[x] = std::uint8_t(std::min(255, a[x] + b[x]));
  } else {
    auto* a = reinterpret_cast<const std::uint8_t*>(from);
    auto* b = reinterpret_cast<std::uint8_t*>(to);
    for (int x = 0; x < count; ++x)
      for (int c = 0; c < 4; ++c) {
        // Multiplies, with transparency counted as white: 100 at alpha 200 is a factor of 155, so
        // 200 becomes 122. For the alpha channel the factor is 255, which keeps the target's
        // alpha.
        int t = b[4 * x + c] * (a[4 * x + c] + 255 - a[4 * x + 3]) + 128;
        b[4 * x + c] = std::uint8_t((t + (t >> 8)) >> 8);
      }
  }
}

// A box with rounded corners. A pixel's coverage depends on how far its centre is from the edge, within half a pixel.
INLINE void plainRow(const Job& job, int y, int from, int to, Pixel* line) {
  auto value = [&](int x) -> Pixel {
    Point at = job.inverse * Point{x + 0.5, y + 0.5};
    double outX = std::abs(at.x - job.middleX) - job.halfX + job.round;
    double outY = std::abs(at.y - job.middleY) - job.halfY + job.round;
    double farX = std::max(outX, 0.0), farY = std::max(outY, 0.0);
    // The distance to the rounded edge in the box's units, negative inside. `unit` turns it into
    // pixels: a centre a quarter of a pixel inside gets 0.75, which is 191 of 255.
    double away = std::min(std::max(outX, outY), 0.0) + std::sqrt(farX * farX + farY * farY) - job.round;
    Pixel part = Pixel(std::clamp(0.5 - away * job.unit, 0.0, 1.0) * 255 + 0.5);
    return times(job.colour & pairs, part) | times(job.colour >> 8 & pairs, part) << 8;
  };
  int x = from;
  if (job.upright) {
    // Past the corners and the soft edge the coverage is the same along the row, so it is computed
    // once and filled in. A radius of 5 at 1.5 pixels per unit leaves 8 + 2 columns at either end
    // to be computed singly.
    int edge = int(std::ceil(job.round * job.unit)) + 2;
    for (; x < std::min(to, job.area.left + edge); ++x) line[x] = value(x);
    int last = std::min(to, job.area.right - edge);
    if (x < last) {
      std::fill(line + x, line + last, value(x));
      x = last;
    }
  }
  for (; x < to; ++x) line[x] = value(x);
}

INLINE void drawRow(const Job& job, int y, int from, int to, Pixel* row, Pixel* line) {
  from = std::max(from, job.area.left);
  to = std::min(to, job.area.right);
  if (from >= to) return;
  const Pixel* source = line;
  if (job.kind == Job::copy) {
    // Shifted so that source[x] belongs to target column x, as it does in `line`. Both can then be
    // used alike below.
    source = job.image->pixels.data() + std::ptrdiff_t(y - job.dy) * job.image->width - job.dx;
    if (job.solid) {
      std::memcpy(row + from, source + from, size_t(to - from) * 4);
      return;
    }
  } else if (job.kind == Job::sample) {
    sampleRow(job, y, from, to, line);
    if (from >= to) return;
  } else {
    plainRow(job, y, from, to, line);
  }
  if (job.tinted) {
    tintRow(job, source + from, line + from, to - from);
    source = line;
  }
  blendRow(job.blend, source + from, row + from, to - from);
}

// The same loops compiled twice: for any processor, and for those with AVX2, which take eight pixels at a time.
using RowDrawer = void (*)(const Job&, int, int, int, Pixel*, Pixel*);
void drawRowPlain(const Job& job, int y, int from, int to, Pixel* row, Pixel* line) {
  drawRow(job, y, from, to, row, line);
}
#ifdef __x86_64__
[[gnu::target("avx2")]] void drawRowWide(const Job& job, int y, int from, int to, Pixel* row, Pixel* line) {
  drawRow(job, y, from, to, row, line);
}
const RowDrawer drawnRow = __builtin_cpu_supports("avx2") ? drawRowWide : drawRowPlain;
#else
const RowDrawer drawnRow = drawRowPlain;
#endif

// Pixels to draw on, found by their place on the canvas. `corner` is where the canvas' own (0, 0) would lie.
struct Surface {
  Pixel* corner;
  int stride;
  Pixel* row(int y) const { return corner + std::ptrdiff_t(y) * stride; }
};

// Draws one area.
void drawArea(const std::vector<Job>& jobs, const Area& area, const Surface& target) {
  int width = area.right - area.left, height = area.bottom - area.top;
  thread_local std::vector<Pixel> line;
  // The buffer is indexed by the target's column and not by the area's, so its length follows the
  // right edge. It is kept per thread and only grows.
  if (int(line.size()) < area.right + 8) line.resize(size_t(area.right) + 8);
  // Begin with the last job that covers the whole area: nothing below it can be seen.
  size_t first = 0;
  // Only jobs outside a layer may hide others: a layer can be translucent as a whole. Starting
  // there also means that no layer is left half open.
  int depth = 0;
  for (size_t i = 0; i < jobs.size(); ++i) {
    if (jobs[i].kind == Job::layer) ++depth;
    if (jobs[i].kind == Job::endLayer) --depth;
    if (!depth && jobs[i].hides.holds(area)) first = i;
  }
  struct Layer {
    std::vector<Pixel> pixels;  // of the area
    const Job* job;
    bool used;  // something was drawn into it
  };
  thread_local std::vector<Layer> layers;
  size_t open = 0;
  // The innermost open layer, or the target.
  auto present = [&]() -> Surface {
    if (!open) return target;
    Layer& layer = layers[open - 1];
    // A layer is cleared when something is first drawn into it. One without contents in this area
    // costs nothing and is skipped when it closes.
    if (!layer.used) {
      layer.pixels.assign(size_t(width) * height, 0);
      layer.used = true;
    }
    // Shifted so that the layer, which holds just this area, is addressed by the target's rows and
    // columns.
    return {layer.pixels.data() - std::ptrdiff_t(area.top) * width - area.left, width};
  };
  for (size_t i = first; i < jobs.size(); ++i) {
    const Job& job = jobs[i];
    if (job.kind == Job::layer) {
      if (layers.size() <= open) layers.emplace_back();
      layers[open].job = &job;
      layers[open].used = false;
      ++open;
    } else if (job.kind == Job::endLayer) {
      if (!open) continue;
      Layer& done = layers[--open];
      if (!done.used) continue;
      // The layer is off the stack by now, so this is the surface around it: an outer layer, which
      // then counts as used, or the target.
      const Surface below = present();
      for (int y = 0; y < height; ++y) {
        tintRow(*done.job, &done.pixels[size_t(y) * width], line.data(), width);
        blendRow(Blend::normal, line.data(), below.row(area.top + y) + area.left, width);
      }
    } else if (job.area.meets(area)) {
      const Surface surface = present();
      for (int y = std::max(area.top, job.area.top); y < std::min(area.bottom, job.area.bottom); ++y)
        drawnRow(job, y, area.left, area.right, surface.row(y), line.data());
    }
  }
}

// The threads that composite a frame together: share() runs work(0) to work(count - 1) on them and waits.
class Hands {
 public:
  // Starts one thread fewer than `count`, because the caller of share() works too. With 1 there
  // are none.
  explicit Hands(int count) {
    for (int i = 1; i < count; ++i) threads.emplace_back([this] { help(); });
  }
  ~Hands() {
    {
      std::lock_guard guard(lock);
      closed = true;
    }
    begin.notify_all();
    for (auto& thread : threads) thread.join();
  }
  void share(int count, const std::function<void(int)>& work) {
    if (threads.empty() || count < 2) {
      for (int i = 0; i < count; ++i) work(i);
      return;
    }
    {
      // Set under the lock, so that a waking thread sees a complete task. Every thread counts as
      // busy, even if no work is left for it: share() must not return while one may still use
      // `work`. For the same reason one share() must end before the next begins.
      std::lock_guard guard(lock);
      next = 0;
      all = count;
      job = &work;
      busy = int(threads.size());
      ++round;
    }
    begin.notify_all();
    takePart(count, work);
    std::unique_lock guard(lock);
    end.wait(guard, [this] { return busy == 0; });
  }

 private:
  void takePart(int count, const std::function<void(int)>& work) {
    // The atomic counter gives out each index once, so a quick thread simply takes more of them.
    for (int i = next++; i < count; i = next++) work(i);
  }
  void help() {
    int seen = 0;
    std::unique_lock guard(lock);
    while (true) {
      // The round number tells a new task from one already done. A thread that arrives after the
      // notification still sees the difference and doesn't sleep through it.
      begin.wait(guard, [&] { return closed || round != seen; });
      if (closed) return;
      seen = round;
      const auto* work = job;
      int count = all;
      guard.unlock();
      takePart(count, *work);
      guard.lock();
      --busy;
      if (busy == 0) end.notify_all();
    }
  }

  std::vector<std::thread> threads;
  std::mutex lock;
  std::condition_variable begin, end;
  std::atomic<int> next{0};
  const std::function<void(int)>* job = nullptr;
  int all = 0, busy = 0, round = 0;
  bool closed = false;
};

// Null until drawingThreads() or the first render() makes the threads.
std::unique_ptr<Hands>& hands() {
  static std::unique_ptr<Hands> own;
  return own;
}

std::vector<Job> jobsOf(const std::vector<Canvas::Step>& steps, double left = 0, double top = 0) {
  std::vector<Job> jobs;
  jobs.reserve(steps.size());
  for (const auto& step : steps) {
    Job job = jobOf(step, left, top);
    // Layer marks stay even if nothing of their contents does, since they must remain in pairs.
    // Other jobs are dropped when empty. The corner must be whole pixels, as compose() makes it,
    // or area and place would drift apart.
    if (job.kind < Job::layer) {
      int x = int(left), y = int(top);
      job.area = {job.area.left - x, job.area.top - y, job.area.right - x, job.area.bottom - y};
      if (job.area.empty()) continue;
    }
    jobs.push_back(job);
  }
  return jobs;
}

// The canvas in small fields; those where something changed are drawn anew.
struct Fields {
  static constexpr int wide = 40, high = 16;
  int across, down;
  std::vector<char> changed;
  Fields(int width, int height)
      : across((width + wide - 1) / wide), down((height + high - 1) / high), changed(size_t(across) * down) {}
  void mark(const Area& area) {
    if (area.empty()) return;
    // Works with the exclusive bottom: rows 10 to 32 of pixels, given as 10 and 33, mark the
    // fields 0, 1 and 2.
    for (int y = std::max(0, area.top / high); y < down && y * high < area.bottom; ++y)
      for (int x = std::max(0, area.left / wide); x < across && x * wide < area.right; ++x)
        changed[size_t(y) * across + x] = 1;
  }
};

// Marks what is not in both frames, or not in the same order.
void compare(const std::vector<Canvas::Step>& before, const std::vector<Canvas::Step>& now, Fields& fields) {
  // A number for each step's layers and their alpha: a step also counts as changed if its layer has changed.
  auto layersOf = [](const std::vector<Canvas::Step>& steps) {
    std::vector<double> inside(steps.size());
    std::vector<double> open{0};
    int count = 0;
    for (size_t i = 0; i < steps.size(); ++i) {
      // Nesting, the count so far and the alpha all enter the number: a first layer of alpha 0.5
      // gets 0 * 7 + 1 + 0.25 = 1.25.
      if (steps[i].kind == Canvas::Step::layer)
        open.push_back(open.back() * 7 + ++count + double(steps[i].tint.alpha) / 2);
      inside[i] = open.back();
      if (steps[i].kind == Canvas::Step::endLayer && open.size() > 1) open.pop_back();
    }
    return inside;
  };
  auto layersBefore = layersOf(before), layersNow = layersOf(now);
  auto equal = [&](size_t i, size_t k) {
    return i < before.size() && k < now.size() && before[i] == now[k] && layersBefore[i] == layersNow[k];
  };
  auto mark = [&](const Canvas::Step& step) {
    if (step.kind < Canvas::Step::layer) fields.mark(areaOf(step));
  };
  // Walks through both lists at once. Steps that match are passed over; the others mark their
  // areas, the old place as well as the new one, so that a moved picture is also erased where it
  // was.
  size_t i = 0, k = 0;
  while (i < before.size() && k < now.size()) {
    if (equal(i, k)) {
      ++i;
      ++k;
      continue;
    }
    // Either frame may have some steps more than the other. If that doesn't explain it, this step was replaced.
    size_t endBefore = i + 1, endNow = k + 1;
    // Looks up to 31 steps ahead in either list. If a new step X comes before A and B, the old A
    // is found one step on, and just X is marked. The limit keeps very different frames from
    // taking too long.
    for (size_t more = 1; more < 32; ++more) {
      if (equal(i, k + more)) {
        endBefore = i;
        endNow = k + more;
        break;
      }
      if (equal(i + more, k)) {
        endBefore = i + more;
        endNow = k;
        break;
      }
    }
    while (i < endBefore) mark(before[i++]);
    while (k < endNow) mark(now[k++]);
  }
  while (i < before.size()) mark(before[i++]);
  while (k < now.size()) mark(now[k++]);
}

}  // namespace

// `count` includes the calling thread. Earlier threads are joined when they are replaced, so this
// must not run during a share().
void drawingThreads(int count) { hands() = std::make_unique<Hands>(count); }

std::shared_ptr<const Bitmap> compose(const Canvas& canvas, const Box& where) {
  auto map = std::make_shared<Bitmap>();
  double scale = canvas.pixelsPerUnit();
  // The corner is moved to a whole pixel, so that images can still be copied instead of sampled.
  // The 1e-6 takes up rounding errors, which would otherwise add a row or column.
  double left = std::floor(where.x * scale + 1e-6), top = std::floor(where.y * scale + 1e-6);
  map->scale = scale;
  map->left = left / scale;
  map->top = top / scale;
  map->width = std::max(0, int(std::ceil((where.x + where.width) * scale - left - 1e-6)));
  map->height = std::max(0, int(std::ceil((where.y + where.height) * scale - top - 1e-6)));
  map->pixels.resize(size_t(map->width) * map->height);
  auto jobs = jobsOf(canvas.steps(), left, top);
  // Strips keep the layers' buffers small and let each strip skip what is hidden in it. All of
  // them run on the calling thread, without the shared ones.
  for (int y = 0; y < map->height; y += 64)
    drawArea(jobs, {0, y, map->width, std::min(y + 64, map->height)}, {map->pixels.data(), map->width});
  map->opaque = std::all_of(map->pixels.begin(), map->pixels.end(), [](Pixel p) { return p >> 24 == 255; });
  return countMemory(map);
}

Screen::Screen(int width, int height) : wide(width), high(height), image(size_t(width) * size_t(height), 0xff000000) {}

std::vector<Box> Screen::render(const Canvas& canvas) {
  // The processor count may be reported as 0 if unknown, hence the lower limit.
  if (!hands()) drawingThreads(std::clamp(int(std::thread::hardware_concurrency()), 1, 8));
  Fields fields(wide, high);
  // The first frame has nothing to be compared with, so everything is drawn.
  if (drawn) compare(last, canvas.steps(), fields);
  else fields.mark({0, 0, wide, high});
  drawn = true;

  // Neighbouring fields are drawn together, one row of fields at a time.
  std::vector<Area> areas;
  for (int y = 0; y < fields.down; ++y)
    for (int x = 0; x < fields.across; ++x) {
      if (!fields.changed[size_t(y) * fields.across + x]) continue;
      int begin = x;
      while (x < fields.across && fields.changed[size_t(y) * fields.across + x]) ++x;
      areas.push_back({begin * Fields::wide, y * Fields::high, std::min(wide, x * Fields::wide),
                       std::min(high, (y + 1) * Fields::high)});
    }
  std::vector<Box> changes;
  if (!areas.empty()) {
    auto jobs = jobsOf(canvas.steps());
    // The areas don't overlap and the jobs are only read, so the threads need no lock for the
    // pixels.
    hands()->share(int(areas.size()), [&](int i) {
      const Area& area = areas[size_t(i)];
      // Old pixels must go first, because most steps blend with what is there.
      for (int y = area.top; y < area.bottom; ++y)
        std::fill_n(&image[size_t(y) * wide + area.left], area.right - area.left, 0xff000000);
      drawArea(jobs, area, {image.data(), wide});
    });
    for (const Area& area : areas) {
      Box box{double(area.left), double(area.top), double(area.right - area.left), double(area.bottom - area.top)};
      // Joins boxes of equal width that lie directly below one another: two of 80 by 16 at y = 0
      // and 16 become one of 80 by 32. Fewer boxes are then left for the caller.
      auto above = std::find_if(changes.rbegin(), changes.rend(), [&](const Box& other) {
        return other.x == box.x && other.width == box.width && other.y + other.height == box.y;
      });
      if (above != changes.rend()) above->height += box.height;
      else changes.push_back(box);
    }
  }
  // Kept for the next comparison. The steps share ownership of their bitmaps, which therefore live
  // at least until then.
  last = canvas.steps();
  return changes;
}

// Source pixels are found by a pixel's place in the whole image: found by its place in the box, they would leave seams.
std::vector<Box> Screen::stretch(const std::vector<Box>& boxes, std::vector<Pixel>& to, int width, int height) const {
  const double across = double(wide) / width, down = double(high) / height;
  struct Source {
    int first, second;
    unsigned share;  // weight of the second, in 256ths
  };
  auto source = [](int at, double step, int count) {
    // Centres are mapped to centres. At twice the size the step is 0.5, so pixel 1 lies at 0.25:
    // column 0 with 64 of 256 parts of column 1. At the borders the place is clamped, and the
    // outermost pixel is repeated.
    const double place = std::clamp((at + 0.5) * step - 0.5, 0.0, count - 1.0);
    const int first = int(place);
    return Source{first, std::min(first + 1, count - 1), unsigned((place - first) * 256)};
  };
  auto mix = [](Pixel a, Pixel b, unsigned share) {
    const Pixel even = 0xff00ff;
    return (((a & even) * (256 - share) + (b & even) * share) >> 8 & even) |
           (((a >> 8 & even) * (256 - share) + (b >> 8 & even) * share) & ~even);
  };
  std::vector<Source> columns(static_cast<size_t>(width));
  for (int x = 0; x < width; ++x) columns[size_t(x)] = source(x, across, wide);

  constexpr int rows = 32;
  std::vector<Area> parts;
  std::vector<Box> changed;
  for (const Box& box : boxes) {  // one pixel larger, since its edge is mixed with its neighbours
    const Area area{std::max(0, int((box.x - 1) / across)), std::max(0, int((box.y - 1) / down)),
                    std::min(width, int(std::ceil((box.x + box.width + 1) / across))),
                    std::min(height, int(std::ceil((box.y + box.height + 1) / down)))};
    changed.push_back(
        {double(area.left), double(area.top), double(area.right - area.left), double(area.bottom - area.top)});
    for (int y = area.top; y < area.bottom; y += rows)
      parts.push_back({area.left, y, area.right, std::min(area.bottom, y + rows)});
  }
  // Only the changed parts are written below, so `to` must still hold the last picture of the same
  // size.
  to.resize(size_t(width) * size_t(height));
  // Uses the threads that render() or drawingThreads() has made; one of them must have run before.
  hands()->share(int(parts.size()), [&](int i) {
    const Area& part = parts[size_t(i)];
    // Just the source columns that this part needs. They are mixed vertically once per row, and
    // the horizontal mixing then reads them from `line`.
    const int begin = columns[size_t(part.left)].first, end = columns[size_t(part.right - 1)].second + 1;
    std::vector<Pixel> line(size_t(end - begin));
    for (int y = part.top; y < part.bottom; ++y) {
      const Source row = source(y, down, high);
      const Pixel *above = &image[size_t(row.first) * wide + begin], *below = &image[size_t(row.second) * wide + begin];
      for (size_t x = 0; x < line.size(); ++x) line[x] = mix(above[x], below[x], row.share);
      Pixel* out = &to[size_t(y) * width];
      for (int x = part.left; x < part.right; ++x) {
        const Source& from = columns[size_t(x)];
        out[x] = mix(line[size_t(from.first - begin)], line[size_t(from.second - begin)], from.share);
      }
    }
  });
  return changed;
}

bool Screen::save(const std::string& png) const {
  // Cairo asks for writable memory, though writing a PNG only reads it. The surface borrows the
  // pixels and doesn't free them. RGB24 ignores the top byte, so the file has no transparency. If
  // the surface can't be made, the write reports that error.
  auto* data = reinterpret_cast<unsigned char*>(const_cast<Pixel*>(image.data()));
  cairo_surface_t* surface = cairo_image_surface_create_for_data(data, CAIRO_FORMAT_RGB24, wide, high, wide * 4);
  cairo_status_t status = cairo_surface_write_to_png(surface, png.c_str());
  cairo_surface_destroy(surface);
  if (status != CAIRO_STATUS_SUCCESS) log("can't save ", png, ": ", cairo_status_to_string(status));
  return status == CAIRO_STATUS_SUCCESS;
}

}  // namespace stage
