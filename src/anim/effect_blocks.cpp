#include "anim/effect_blocks.h"

#include <cmath>
#include <map>

#include "anim/icon_art.h"
#include "anim/svg.h"
#include "anim/wardrobe.h"
#include "stage/content.h"
#include "stage/easing.h"
#include "stage/stage.h"

namespace anim {

using stage::Blend;
using stage::Canvas;
using stage::ease;
using stage::Matrix;
using stage::Point;
using Line = EffectArt::Line;

namespace {

constexpr double pi = 3.14159265358979323846;
// More than the whole canvas, in the stage's units: the stage shakes, and some clips travel.
constexpr stage::Box everything{-1500, -600, 3700, 1700};

// ---------------------------------------------------------------- time

double slowing(double u) {
  u = 1 - std::clamp(u, 0.0, 1.0);
  return 1 - u * u * u;
}
double speeding(double u) {
  u = std::clamp(u, 0.0, 1.0);
  return u * u;
}
// Overshoots 1 a little, then settles on it.
double springing(double u) {
  u = std::clamp(u, 0.0, 1.0) - 1;
  return 1 + u * u * (2.9 * u + 1.9);
}
double between(double a, double b, double u) { return a + (b - a) * u; }
Point between(Point a, Point b, double u) { return {between(a.x, b.x, u), between(a.y, b.y, u)}; }
double sine(double turns) { return std::sin(2 * pi * turns); }
double cosine(double turns) { return std::cos(2 * pi * turns); }
// In degrees, 0 to the right and 90 down.
double direction(double x, double y) { return std::atan2(y, x) * 180 / pi; }

// Random numbers that stay the same from frame to frame for each copy of a line. Of a call's arguments only one may draw
// any: which is worked out first differs between machines.
class Dice {
 public:
  Dice(unsigned seed, int copy) : state(seed * 2654435761u ^ (unsigned(copy) + 1) * 40503u * 2246822519u) {
    part();
    part();
  }
  double part() {
    state ^= state << 13;
    state ^= state >> 17;
    state ^= state << 5;
    return double(state >> 8) / double(1 << 24);
  }
  double from(double low, double high) { return low + (high - low) * part(); }
  double either() { return from(-1, 1); }

 private:
  unsigned state;
};

// ---------------------------------------------------------------- shapes

struct Source {
  const svg::Element* shape = nullptr;
  const svg::Element* file = nullptr;
  bool icon = false;
};

// A shape of effects/*.svg, else one of icons/shapes.svg. Icons that are named like a colour are written "icon-leaf".
const Source* sourceOf(std::string_view name) {
  if (name.starts_with("icon-")) name.remove_prefix(5);
  static const auto* all = [] {
    auto* sources = new std::map<std::string_view, Source>;
    auto collect = [&](const std::string& path, bool icon) {
      const svg::Element& file = svg::file(path);
      for (const svg::Element* group : file.namedGroups())
        sources->try_emplace((*group)["id"], Source{group, &file, icon});
    };
    for (auto& file : stage::contentIn("effects/")) collect("effects/" + file, false);
    collect("icons/shapes.svg", true);
    return sources;
  }();
  auto found = all->find(name);
  return found == all->end() ? nullptr : &found->second;
}

// "flame" may be drawn several times: flame1, flame2 ...
std::vector<std::string> drawingsOf(std::string_view name) {
  std::vector<std::string> all;
  for (int i = 1; sourceOf(std::string(name) + std::to_string(i)); ++i)
    all.push_back(std::string(name) + std::to_string(i));
  if (all.empty() && sourceOf(name)) all.emplace_back(name);
  return all;
}

std::string paint(const Source& source, const std::vector<std::string>& colours) {
  svg::Dress dress;
  dress.file = source.file;
  for (std::size_t i = 0; i < 4; ++i) addIconTones(dress.colours, char('a' + i), colours[i]);
  svg::Sketch sketch;
  sketch.write("<g stroke-linejoin=\"round\" stroke-linecap=\"round\"");
  sketch.write(source.icon ? " transform=\"translate(-25 -25)\">" : ">");
  sketch.add(*source.shape, dress);
  sketch.write("</g>");
  return sketch.text(std::string((*source.shape)["data-view"]));  // pictures for `scenery` have a fixed edge
}

}  // namespace

stage::Picture EffectShape::drawing(int number) const {
  std::call_once(made, [this] {
    for (auto& name : names) {
      std::string key = "effect " + name;
      for (auto& colour : colours) key += ' ' + colour;
      drawings.push_back(stage::Picture::made(key, [&] { return paint(*sourceOf(name), colours); }));
    }
  });
  return drawings[std::size_t(number) % drawings.size()];
}

const EffectShape* effectShape(std::string_view name, std::vector<std::string> colours) {
  static auto* known = new std::map<std::string, EffectShape>;
  static constexpr std::string_view usual[] = {"flame", "sun", "sky", "white"};
  while (colours.size() < 4) colours.emplace_back(usual[colours.size()]);
  std::string key(name);
  for (auto& colour : colours) key += ' ' + colour;
  auto [found, fresh] = known->try_emplace(key);
  EffectShape& shape = found->second;
  if (fresh) {
    shape.names = drawingsOf(name);
    shape.colours = std::move(colours);
    if (!shape.names.empty()) {
      auto* drawn = sourceOf(shape.names[0])->shape;
      if (drawn->has("data-light")) {
        shape.light = true;
        shape.most = drawn->numbers("data-light")[0];
      }
      if (drawn->has("data-rim")) shape.rim = drawn->numbers("data-rim")[0];
    }
  }
  return shape.names.empty() ? nullptr : &shape;
}

bool hasEffectShape(std::string_view name) { return !drawingsOf(name).empty(); }

// Creatures that only spells show lie in a folder of their own.
Figure effectFigure(const std::string& name, int variant) {
  if (stage::hasContent("figures/summons/" + name + ".svg")) return Figure::summon(name, variant);
  return Figure::foe(name, variant);
}

namespace {

// EffectBrush with what the blocks share: motion, fading, scattering.
struct Brush : EffectBrush {
  explicit Brush(const EffectBrush& brush) : EffectBrush(brush) {}

  double u() const { return frame / length; }  // progress through the line, 0 to 1
  int copies() const { return std::max(1, int(line.n)); }
  // The place where the line begins; without from= this one.
  Point start(Point otherwise) const {
    return line.start ? Point{at.x + line.start->x * size, at.y + line.start->y * size} : otherwise;
  }
  // The present place of a thing that moves (from= or to=).
  Point here() const {
    if (line.goal) return between(at, *line.goal, speeding(u()));
    return between(start(at), at, line.still ? u() : ease(u()));
  }
  Dice dice(int i) const { return Dice(line.seed + scene.seed * 977 + unsigned(copy) * 131, i); }
  double seen() const {
    return fade(line.in ? line.in : 3, line.out ? line.out : 6) * between(line.alpha, line.alphaTo, u());
  }
  double fade(double in, double out) const { return fade(frame, length, in, out); }
  static double fade(double frame, double length, double in, double out) {
    return std::clamp(std::min((frame + 1) / in, (length - frame) / out), 0.0, 1.0);
  }
  double grown() const { return size * between(line.size, line.sizeTo, u()); }

  void put(Point where, double wide, double high, double turned, double alpha, int drawing = 0) const {
    put(*line.shape, where, wide, high, turned, alpha, drawing);
  }
  void put(const EffectShape& shape, Point where, double wide, double high, double turned, double alpha,
           int drawing = 0) const {
    put(shape, Matrix::at(where.x, where.y, wide, high, turned), std::max(std::abs(wide), std::abs(high)), alpha,
        drawing);
  }
  // Things are drawn in few sizes, since most of them grow.
  void put(const EffectShape& shape, const Matrix& place, double scale, double alpha, int drawing = 0) const {
    if (alpha < 0.01 || scale < 0.01) return;
    double fine = 0.25;
    while (fine < scale * 0.9 && fine < shape.most) fine *= 2;
    canvas.image(canvas.bitmap(shape.drawing(drawing), fine * canvas.pixelsPerUnit()), place,
                 {float(std::min(1.0, alpha))}, shape.light || line.add ? Blend::add : Blend::normal, true);
  }
  // A random point of the ellipse wide= by high= round the place.
  Point spread(Dice& dice) const {
    const double a = dice.part(), r = std::sqrt(dice.part());
    return {at.x + cosine(a) * r * line.wide * size / 2, at.y + sine(a) * r * line.high * size / 2};
  }
  // Calls draw(copy, frame, length) for each copy that is visible now. The n= copies start one after the other while
  // the line lasts.
  template <class Draw>
  void stream(double last, Draw&& draw) const {
    last = std::min(line.last ? line.last : last, length);
    const int n = copies();
    for (int i = 0; i < n; ++i) {
      const double begin = n > 1 ? (length - last) * i / (n - 1) : 0;
      const double now = frame - begin;
      if (now >= 0 && now < last) draw(i, now, last);
    }
  }
  // The same for copies that start `gap` frames apart and stay until the line ends.
  template <class Draw>
  void row(Draw&& draw) const {
    const int n = copies();
    for (int i = 0; i < n; ++i) {
      const double begin = line.gap * i;
      if (frame >= begin && begin < length) draw(i, frame - begin, length - begin);
    }
  }
};

// ---------------------------------------------------------------- the blocks

// One thing that appears, perhaps moves, and goes.
void show(Brush& b) {
  const Line& l = b.line;
  const double pop = l.still ? 1 : springing((b.frame + 1) / 6);
  double s = b.grown() * pop;
  if (l.beat) s *= 1 + 0.08 * std::abs(sine(b.frame / 24));
  Point p = b.here();
  if (l.bob) p.y += 5 * sine(b.frame / 40);
  double turn = between(l.turn, l.turnTo, l.turns ? b.u() : 0);
  const int drawing = int(l.n) > 1 ? int(b.frame / 3) : 0;
  b.put(p, l.flip ? -s : s, s, turn, b.seen(), drawing);
}

// Flies to its place and is there when the line ends; `far` is how high it is thrown.
void fly(Brush& b) {
  const Line& l = b.line;
  const int n = b.copies();
  const double each = b.length - l.gap * (n - 1);
  for (int i = 0; i < n; ++i) {
    const double now = b.frame + 1 - l.gap * i;
    if (now <= 0 || now > each) continue;
    Dice dice = b.dice(i);
    Point from = b.start(b.scene.caster.hand()), to = b.at;
    from.x += dice.either() * l.wide / 2;
    from.y += dice.either() * l.high / 2;
    if (n > 1) {
      to.x += dice.either() * 18 * b.size;
      to.y += dice.either() * 18 * b.size;
    }
    if (l.back) std::swap(from, to);
    auto place = [&](double u) {
      Point p = between(from, to, u);
      p.y -= l.far * 4 * u * (1 - u);
      return p;
    };
    const double u = std::pow(now / each, 1.25), s = b.size * between(l.size, l.sizeTo, u);
    for (int trail = 3; trail >= 0; --trail) {  // three pale copies behind the thing itself
      const double then = u - trail * 0.05;
      if (then < 0) continue;
      const Point p = place(then), next = place(then + 0.02);
      double wide = s;
      if (!l.start && !l.back && !l.turns) {  // the tail doesn't reach back behind the hand
        constexpr double tail = 90;
        wide *= std::min(1.0, std::hypot(p.x - from.x, p.y - from.y) / (tail * s));
      }
      const double turn = l.turns ? l.turn + (l.turnTo - l.turn) * then : direction(next.x - p.x, next.y - p.y);
      b.put(p, wide, s, turn, trail ? 0.26 - 0.06 * trail : std::min(1.0, now / 2), int(b.frame / 2));
    }
  }
}

// Many things that fall on a place.
void fall(Brush& b) {
  const Line& l = b.line;
  b.stream(9, [&](int i, double now, double last) {
    Dice dice = b.dice(i);
    const Point to = b.spread(dice);
    const double s = b.grown() * dice.from(0.8, 1.15), high = l.far ? l.far : 330;
    const double down = last - 3;  // the frame on which it lands
    const double u = std::min(1.0, (now + 0.5) / down), landed = std::max(0.0, now - down) / 3;
    const Point p{to.x - l.lean * (1 - u), to.y - high * (1 - u)};
    double turn = 0;
    if (l.aim) turn = direction(l.lean, high);
    else if (l.turns) turn = between(l.turn, l.turnTo, now / last) + dice.from(0, 90);
    else turn = dice.from(-6, 6);
    b.put(p, s, s * (1 - 0.3 * landed), turn, std::min(1.0, (now + 1) / 2) * (1 - landed) * l.alpha, i);
    if (l.splash && now >= down) {
      const double r = 0.12 + 0.3 * (now - down) / 3;
      static const EffectShape& ripple = *effectShape("ripple", {"white"});
      b.put(ripple, to, r * s, r * s, 0, 0.8 * (1 - landed));
    }
  });
}

// One heavy thing, or several: falls on the ground, gives way a little, lies there.
void drop(Brush& b) {
  const Line& l = b.line;
  const double down = l.last ? l.last : 5;
  b.row([&](int i, double now, double length) {
    Dice dice = b.dice(i);
    const double s = b.grown(), side = l.n > 1 ? (i % 2 ? 1 : -1) * dice.from(0.2, 0.5) * l.wide : 0;
    const double u = speeding((now + 1) / down), since = now - down;
    const double bump = since > 0 ? std::exp(-since / 3.5) * sine(since / 9) : 0;
    const Point p{b.at.x + side * b.size - l.lean * (1 - u), b.at.y - 400 * (1 - u) - std::max(0.0, bump) * 16};
    const double turn = l.turns ? between(l.turn, l.turnTo, std::min(1.0, now / down)) : 0;
    b.put(p, (l.flip ? -1 : 1) * s * (1 + bump * 0.1), s * (1 - bump * 0.14), turn,
          Brush::fade(now, length, 2, l.out ? l.out : 7) * l.alpha, i);
  });
}

// Things that shoot out of the ground one after the other, and sink again.
void grow(Brush& b) {
  const Line& l = b.line;
  const int n = b.copies();
  b.row([&](int i, double now, double length) {
    Dice dice = b.dice(i);
    double place = n > 1 ? (i + 0.5) / n * 2 - 1 : 0;
    if (n > 2) place = ((i * 2 % n) + 0.5) / n * 2 - 1;  // not from left to right in turn
    const double s = b.grown() * (n > 1 ? dice.from(0.82, 1.12) : 1), up = springing((now + 1) / 5);
    const double sunk = std::clamp((length - now) / 6, 0.0, 1.0);
    const Point p{b.at.x + place * l.wide * b.size / 2, b.at.y + dice.either() * l.high * b.size / 2};
    const double turn = l.turns ? l.turn : place * l.lean + (l.bob ? 5 * sine(now / 16 + dice.part()) : 0);
    const double wide = s * (0.6 + 0.4 * up) * (l.flip != (l.aim && place < 0) ? -1 : 1);
    b.put(p, wide, s * up * ease(sunk), turn, std::min(1.0, sunk * 2) * l.alpha, i);
    if (l.shape->rim == 0) return;
    // The clods that it has pushed up lie before its foot.
    static const EffectShape& clods = *effectShape("rim", {"earth"});
    const double broken = std::abs(wide) * l.shape->rim / 100;
    b.put(clods, p, broken, std::min(broken, std::sqrt(broken)) * ease((now + 1) / 4), 0,
          std::min(1.0, sunk * 3) * l.alpha, i);
  });
}

// Out from the place on all sides; `far` how wide, `lean` how much they fall.
void burst(Brush& b) {
  const Line& l = b.line;
  const double far = (l.far ? l.far : 110) * b.size;
  for (int i = 0; i < int(l.n); ++i) {
    Dice dice = b.dice(i);
    const double a = (i + dice.from(0, 0.8)) / l.n, r = far * dice.from(0.55, 1.1);
    const double u = slowing((b.frame + 2) / (b.length + 1));
    const double y =
        sine(a) * r * u * (l.feet ? 0.5 : 1) - (l.feet ? r * 0.7 * u : 0) + l.lean * b.u() * b.u() * b.size;
    const Point p{b.at.x + cosine(a) * r * u, b.at.y + y};
    const double s = b.grown() * dice.from(0.7, 1.2) * (1 - 0.5 * b.u()) * std::min(1.0, 0.4 + 0.25 * b.frame);
    double turn = 0;
    if (l.aim) turn = direction(cosine(a), sine(a));
    else if (l.turns) turn = dice.from(0, 360) + (l.turnTo - l.turn) * b.u() * dice.either();
    b.put(p, s, s, turn, b.fade(1, b.length * 0.45) * l.alpha, i);
  }
}

// In towards the place.
void gather(Brush& b) {
  const Line& l = b.line;
  const double far = (l.far ? l.far : 130) * b.size;
  b.stream(14, [&](int i, double now, double last) {
    Dice dice = b.dice(i);
    const double u = speeding(now / last);
    const double a = dice.part() + 0.12 * u, r = far * dice.from(0.7, 1.1) * (1 - u);
    const double s = b.grown() * dice.from(0.7, 1.2) * (1 - 0.4 * u);
    b.put({b.at.x + cosine(a) * r, b.at.y + sine(a) * r}, s, s, l.aim ? a * 360 + 180 : 0,
          std::min(1.0, now / 4) * l.alpha, i);
  });
}

// Up from round the place, swaying.
void rise(Brush& b) {
  const Line& l = b.line;
  b.stream(20, [&](int i, double now, double last) {
    Dice dice = b.dice(i);
    const Point p = b.spread(dice);
    const double u = now / last, far = (l.far ? l.far : 90) * b.size * dice.from(0.8, 1.2);
    const double sway = l.lean * sine(u * 1.2 + dice.part());
    const double s = b.grown() * dice.from(0.75, 1.15) * springing((now + 1) / 5);
    b.put({p.x + sway, p.y - far * slowing(u * 0.8)}, s, s, l.turns ? between(l.turn, l.turnTo, u) : sway,
          Brush::fade(now, last, 2, last * 0.4) * l.alpha, i);
  });
}

// Things that circle round the place; those behind are smaller and paler.
void orbit(Brush& b) {
  const Line& l = b.line;
  double turns = l.turns ? (l.turnTo - l.turn) / 360 : b.length / 40, open = slowing((b.frame + 1) / 10);
  if (l.back) open *= 1 - speeding(b.u());
  const int n = int(l.n);
  for (bool front : {false, true})
    for (int i = 0; i < n; ++i) {
      const double a = double(i) / n + turns * b.u(), near = sine(a);
      if ((near > 0) != front) continue;
      const double s = b.grown() * (1 + 0.22 * near);
      Point p{b.at.x + cosine(a) * l.wide / 2 * b.size * open, b.at.y + near * l.high / 2 * b.size * open};
      if (l.lean) p.y -= l.lean * b.size * b.u();
      b.put(p, l.flip && near > 0 ? -s : s, s, l.aim ? a * 360 + 90 : 0, b.seen() * (front ? 1 : 0.6), i);
    }
}

// Across the place from left to right.
void drift(Brush& b) {
  const Line& l = b.line;
  const double far = l.far ? l.far : 420;
  b.stream(18, [&](int i, double now, double last) {
    Dice dice = b.dice(i);
    const double u = now / last, y = b.at.y + dice.either() * l.high / 2;
    const double s = b.grown() * dice.from(0.7, 1.2);
    const Point p{b.at.x + far * (u - 0.5) + dice.either() * l.wide / 2, y + l.lean * sine(u + dice.part())};
    b.put(p, s, s, l.turns ? between(l.turn, l.turnTo, u) + dice.from(0, 180) : 0,
          Brush::fade(now, last, 3, 5) * l.alpha, i + int(now / 3));
  });
}

// Out of the caster's mouth or hand, or from `from`, to the place and beyond it, wider and wider.
void breath(Brush& b) {
  const Line& l = b.line;
  const Point from = l.start ? Point{b.at.x + l.start->x, b.at.y + l.start->y} : b.scene.caster.hand();
  b.stream(13, [&](int i, double now, double last) {
    Dice dice = b.dice(i);
    const Point to{b.at.x + l.far, b.at.y + dice.either() * l.high / 2};
    const double u = now / last, s = b.grown() * dice.from(0.8, 1.15) * (0.25 + 0.75 * u);
    const double turn = l.aim ? direction(to.x - from.x, to.y - from.y) : dice.either() * 40;
    b.put(between(from, to, u), s, s, turn, Brush::fade(now, last, 1, 4) * l.alpha, i + int(now / 3));
  });
}

// A circle put together from short bars: however wide it gets, its line stays thin, and only the line is drawn.
void hoop(Brush& b, Point at, double radius, bool flat, double alpha) {
  if (alpha < 0.01 || radius < 1) return;
  const int bars = std::clamp(int(radius / 3), 24, 84);
  const double thick = std::clamp(0.32 + radius / 700, 0.32, 0.8);
  const double wide = (2 * radius * std::tan(pi / bars) + 0.3) / 100;
  const Matrix place = Matrix::at(at.x, at.y, 1, flat ? 0.36 : 1);
  for (int i = 0; i < bars; ++i) {
    const double turn = 360.0 * i / bars;
    const Point p{radius * cosine(turn / 360), radius * sine(turn / 360)};
    b.put(*b.line.shape, place * Matrix::at(p.x, p.y, wide, thick, turn + 90), 1, alpha);
  }
}

// A ring that widens; `back` closes it, `flat` lays it on the ground.
void ring(Brush& b) {
  const Line& l = b.line;
  b.row([&](int, double now, double length) {
    const double open = l.back ? 1 - speeding(now / length) : 0.15 + 0.85 * slowing((now + 1) / length);
    const double s = b.grown() * open;
    hoop(b, b.at, 96 * s, l.flat, Brush::fade(now, length, l.back ? 4 : 1, length * 0.6) * l.alpha);
  });
}

// Light that swells up and dies down.
void glow(Brush& b) {
  const Line& l = b.line;
  const double s = b.grown() * (0.55 + 0.45 * slowing(b.frame / 5)) * (1 + 0.04 * sine(b.frame / 5));
  b.put(b.here(), s * (l.wide ? l.wide : 1), s * (l.high ? l.high : 1), l.turns ? between(l.turn, l.turnTo, b.u()) : 0,
        b.fade(l.in ? l.in : 3, l.out ? l.out : b.length * 0.6) * between(l.alpha, l.alphaTo, b.u()));
}

void fillAll(const Brush& b, double alpha) {
  stage::Colour colour = b.line.colour;
  colour.a = std::uint8_t(std::clamp(alpha, 0.0, 1.0) * 255);
  b.canvas.fill(everything, colour);
}

// The whole picture in one colour, at once there and soon gone.
void flash(Brush& b) {
  const Line& l = b.line;
  fillAll(b, l.alpha * b.fade(l.in ? l.in : 1, l.out ? l.out : b.length));
}

// The place goes dark, or into another light, and comes back.
void dark(Brush& b) {
  const Line& l = b.line;
  fillAll(b, l.alpha * ease(b.fade(l.in ? l.in : 8, l.out ? l.out : 10)));
}

// A picture before or behind everything.
void scenery(Brush& b) {
  const Line& l = b.line;
  const double s = between(l.size, l.sizeTo, b.u());
  b.put(b.here(), s, s, between(l.turn, l.turnTo, b.u()), ease(b.fade(l.in ? l.in : 8, l.out ? l.out : 8)) * l.alpha,
        int(b.frame / 4));
}

// The battle itself with everybody in it, enlarged as by a camera. The view never leaves the picture.
void lens(Brush& b) {
  constexpr stage::Box seen{-150, -30, stage::canvasWidth, stage::canvasHeight};
  const double s = std::max(1.0, between(b.line.size, b.line.sizeTo, ease(b.u())));
  const double wide = seen.width / 2, high = seen.height / 2;
  const Point middle{seen.x + wide, seen.y + high};
  const double x = std::clamp(b.at.x, middle.x - wide * (1 - 1 / s), middle.x + wide * (1 - 1 / s));
  const double y = std::clamp(b.at.y, middle.y - high * (1 - 1 / s), middle.y + high * (1 - 1 / s));
  b.canvas.push(Matrix::at(middle.x - x * s, middle.y - y * s, s, s));
  if (b.scene.place) {
    b.scene.place(b.canvas);
  } else {  // called by EffectArt::prepare(): only the figures take long to draw
    for (auto* bodies : {&b.scene.foes, &b.scene.friends})
      for (auto& body : *bodies) {
        b.canvas.push(Matrix::at(body.foot.x, body.foot.y, body.scale, body.scale));
        if (body.figure) body.figure.draw(b.canvas, 0);
        b.canvas.pop();
      }
  }
  b.canvas.pop();
}

// Tongues that lick up and flicker.
void flames(Brush& b) {
  const Line& l = b.line;
  const int n = b.copies();
  for (int i = 0; i < n; ++i) {
    Dice dice = b.dice(i);
    const double place = n > 1 ? double(i) / (n - 1) * 2 - 1 : 0;
    const double now = b.frame - std::abs(place) * 2;  // the outer ones begin later
    if (now < 0) continue;
    const double up = springing((now + 1) / 6) * ease((b.length - b.frame) / 8);
    const double s = b.grown() * (1.05 - 0.4 * std::abs(place)) * (1 + 0.1 * sine(b.frame / 7 + dice.part()));
    const Point p{b.at.x + place * l.wide * b.size / 2, b.at.y + (i % 2 ? 6 : 0) * b.size};
    b.put(p, s * (0.8 + 0.2 * up), s * up, place * 10 + 3 * sine(b.frame / 9 + dice.part()), l.alpha,
          int(b.frame / 3) + i);
  }
}

// Light that stands on the place, up to the sky.
void pillar(Brush& b) {
  const Line& l = b.line;
  const double open = slowing((b.frame + 1) / 6) * ease((b.length - b.frame) / 7), s = b.grown();
  b.put(b.at, s * open * (1 + 0.05 * sine(b.frame / 4)), std::max(1.0, s), 0, l.alpha);
}

// A beam from its start to the right, or to its end.
void beam(Brush& b) {
  const Line& l = b.line;
  const Point to = b.at, from = b.start(b.scene.caster.hand());
  const double far = std::hypot(to.x - from.x, to.y - from.y) + l.far;
  const double way = direction(to.x - from.x, to.y - from.y);
  const double reach = std::min(1.0, (b.frame + 1) / 3);
  const double open = ease((b.length - b.frame) / 6) * (1 + 0.12 * sine(b.frame / 3));
  const double s = between(l.size, l.sizeTo, b.u());
  b.put(*l.shape, Matrix::at(from.x, from.y, far * reach / 400, s * open, way), s, l.alpha);
  for (double end : {0.0, far * reach}) {
    const double turn = way * pi / 180;
    b.put(*l.spark, {from.x + end * std::cos(turn), from.y + end * std::sin(turn)}, s * 0.62, s * 0.62 * open, way,
          l.alpha);
  }
}

// Lightning out of the sky, another fork every other frame.
void bolt(Brush& b) {
  const Line& l = b.line;
  b.row([&](int i, double now, double length) {
    const double last = std::min(length, l.last ? l.last : 8);
    if (now >= last) return;
    Dice dice = b.dice(i * 16 + int(now / 2));
    Dice place = b.dice(i);
    Point p = b.at;
    if (l.n > 1) {
      p.x += place.either() * l.wide / 2;
      p.y += place.either() * l.high / 2;
    }
    const double s = b.grown(), high = std::max(0.5, (p.y + 50) / 460);
    const double lit = now < 1 || int(now) % 3 ? 1 : 0.55;  // it flickers
    const int fork = int(dice.part() * 3);
    b.put(p, (dice.part() < 0.5 ? -s : s) * (now < 2 ? 1.25 : 1), high, 0, lit * ease((last - now) / 4) * l.alpha,
          fork);
  });
}

// Small discharges that jump about on a body.
void arcs(Brush& b) {
  const Line& l = b.line;
  for (int i = 0; i < int(l.n); ++i) {
    Dice dice = b.dice(i * 64 + int(b.frame / 2));
    const Point p = b.spread(dice);
    const double s = b.grown() * dice.from(0.5, 1.1);
    const int fork = int(dice.part() * 3);
    const double lit = dice.from(0.5, 1);
    b.put(p, s, s, dice.from(0, 180), b.seen() * lit, fork);
  }
}

// A cut: thin, wide, thin again.
void slash(Brush& b) {
  const Line& l = b.line;
  b.row([&](int i, double now, double length) {
    const double last = std::min(length, l.last ? l.last : 9), u = now / last;
    if (u >= 1) return;
    const double turn = l.turn + (l.turns ? i * (l.turnTo - l.turn) : 0);
    const double s = b.grown(), open = slowing((now + 1) / 3);
    const double thick = s > 1.5 ? 1.5 + (s - 1.5) * 0.4 : s;
    b.put(b.at, s * open, thick * (1 - u * u) * (l.flip && i % 2 ? -1 : 1), turn, (1 - speeding(u)) * l.alpha, i);
  });
}

// Rolls over the ground from the caster's side to behind the foes.
void wave(Brush& b) {
  const Line& l = b.line;
  const int n = b.copies();
  const double far = l.far ? l.far : 560;
  for (int i = n - 1; i >= 0; --i) {
    const double u = (b.frame - l.gap * i + 1) / (b.length - l.gap * (n - 1));
    if (u <= 0 || u > 1) continue;
    const double s = b.grown() * (1 - 0.12 * i), up = slowing(u * 4) * ease((1 - u) * 5);
    const Point p{b.at.x + far * (u - 0.62), b.at.y + 14 * i + 3 * sine(b.frame / 12)};
    b.put(p, s * (0.7 + 0.3 * up), s * up, 0, std::min(1.0, (1 - u) * 6) * l.alpha, i + int(b.frame / 3));
  }
}

// Clouds that close in under the sky.
void clouds(Brush& b) {
  const Line& l = b.line;
  const int n = b.copies();
  for (int i = 0; i < n; ++i) {
    Dice dice = b.dice(i);
    const double in = ease((b.frame + 1) / 12) * ease((b.length - b.frame) / 10), side = i % 2 ? 1 : -1;
    const double x = b.at.x + ((i + 0.5) / n - 0.5) * l.wide;
    const double s = b.grown() * dice.from(0.85, 1.25);
    b.put({x + side * 160 * (1 - in) + 6 * sine(b.frame / 90 + dice.part()), b.at.y + dice.either() * l.high / 2}, s, s,
          0, in * l.alpha, i);
  }
}

// A storm funnel of turning slices, wider towards the top.
void whirl(Brush& b) {
  const Line& l = b.line;
  constexpr int slices = 9;
  const double up = slowing((b.frame + 1) / 8) * ease((b.length - b.frame) / 7), s = b.grown();
  const double cross = l.far ? l.far * (b.u() - 0.5) : 0;
  for (int i = 0; i < slices; ++i) {
    const double k = double(i) / (slices - 1), wide = s * (0.35 + 0.95 * k) * (0.5 + 0.5 * up);
    const double sway = 13 * s * k * sine(b.frame / 18 - k * 0.6);
    const Point p{b.at.x + cross + sway + 4 * sine(b.frame / 5 + k * 3), b.at.y - 8 - 158 * s * k * up};
    b.put(p, int(b.frame / 2 + i) % 2 ? wide : -wide, s * (0.8 + 0.6 * k), 5 * sine(b.frame / 18 - k), up * l.alpha, 0);
  }
}

// Puffs that swell, rise and dissolve.
void smoke(Brush& b) {
  const Line& l = b.line;
  b.stream(std::min(b.length, 22.0), [&](int i, double now, double last) {
    Dice dice = b.dice(i);
    const Point p = b.spread(dice);
    const double u = now / last, s = b.grown() * dice.from(0.6, 1.05) * (0.3 + 0.75 * slowing(u));
    const double out = dice.either() * 46 * b.size;
    b.put({p.x + out * slowing(u), p.y - (l.far ? l.far : 46) * b.size * u}, s, s, dice.from(-30, 30) * u,
          Brush::fade(now, last, 2, last * 0.75) * 0.9 * l.alpha, i);
  });
}

// Light that fans out and turns.
void rays(Brush& b) {
  const Line& l = b.line;
  const int n = std::max(3, int(l.n));
  for (int i = 0; i < n; ++i) {
    Dice dice = b.dice(i);
    const double s = b.grown() * dice.from(0.7, 1.15) * slowing((b.frame + 1) / 8);
    const double turn = 360.0 * i / n + between(l.turn, l.turnTo, b.u()) + dice.either() * 8;
    const double lit = 0.6 + 0.4 * sine(b.frame / 14 + dice.part());
    b.put(b.at, s * dice.from(0.6, 1.3), s, turn, b.seen() * lit, 0);
  }
}

// A sign that lies on the ground and turns.
void sigil(Brush& b) {
  const Line& l = b.line;
  const double s = b.grown() * slowing((b.frame + 1) / 7);
  const double turn = l.turns ? between(l.turn, l.turnTo, b.u()) : b.frame * 3;
  b.put(*l.shape, Matrix::at(b.at.x, b.at.y, 1, 0.36) * Matrix::at(0, 0, s, s, turn), s, b.seen());
}

// Links from the start to the place, drawn tight.
void chain(Brush& b) {
  const Line& l = b.line;
  const Point from = b.start(b.scene.caster.middle);
  const double s = b.grown(), link = (l.wide ? l.wide : 30) * s;
  const int n = std::max(2, int(std::hypot(b.at.x - from.x, b.at.y - from.y) / link));
  const double way = direction(b.at.x - from.x, b.at.y - from.y);
  const double there = slowing((b.frame + 1) / 7);             // how far the chain has got
  const double flow = l.back ? std::fmod(b.frame / 6, 1) : 0;  // its links move on
  for (int i = 0; i <= n; ++i) {
    const double u = (i + flow) / n;
    if (u > there) break;
    Point p = between(from, b.at, u);
    p.y += 10 * std::exp(-b.frame / 7) * sine(b.frame / 8 + u * 2) + l.lean * 4 * u * (1 - u);
    b.put(p, s, s, way, b.seen(), i);
  }
}

// Thin lights that stream up along a body.
void aura(Brush& b) {
  const Line& l = b.line;
  for (int i = 0; i < int(l.n); ++i) {
    Dice dice = b.dice(i);
    const double u = std::fmod(b.frame / 14 + dice.part(), 1), x = dice.either() * l.wide / 2 * b.size;
    const double s = b.grown() * dice.from(0.7, 1.2);
    b.put({b.at.x + x, b.at.y - u * l.high * b.size}, s, s * (0.6 + sine(u / 2)), l.turn, b.seen() * sine(u / 2),
          i + int(b.frame / 3));
  }
}

// Centred on the origin, so that the hat turns about its own middle.
void drawHat(Canvas& canvas, const std::string& look) {
  if (look.empty()) return;
  const stage::Picture hat = pieceAlone(look);
  const stage::Box box = hat.box();
  canvas.picture(hat, Matrix::at(-box.x - box.width / 2, -box.y - box.height / 2));
}

// A creature or hero: each line is one thing that it does on its way from one place to the next.
void body(Brush& b) {
  const Line& l = b.line;
  const bool inBattle = l.who != Line::figureItself;  // a body of the scene, dressed and scaled as it stands there
  const EffectScene::Body& who = l.who == Line::caster || !b.who ? b.scene.caster : *b.who;
  Figure figure = l.figure;
  if (l.hero) figure = b.scene.heroes[std::size_t(l.hero - 1)];
  if (inBattle) figure = who.figure;
  if (!l.creature.empty()) figure = effectFigure(l.creature, b.scene.variant);
  if (!l.holds.empty()) figure.wear(l.slot, l.holds);
  if (!figure) return;
  double s = between(l.size, l.sizeTo, b.u()) * (inBattle ? who.scale : 1);
  if (figure.facing() < 0) s = -s;
  if (l.flip) s = -s;
  const double in = l.in ? std::clamp((b.frame + 1) / l.in, 0.0, 1.0) : 1;
  const double out = l.out ? std::min(1.0, (b.length - b.frame) / l.out) : 1;
  stage::Tint tint;
  tint.alpha = float(in * out * l.alpha);
  if (l.dye > 0) {
    tint.to = l.colour;
    tint.share = float(l.dye);
  }
  Point p = b.here();
  if (l.far) p.y -= l.far * 4 * b.u() * (1 - b.u());
  if (l.bob) p.y += 6 * sine(b.frame / 30);
  double way = l.pose == "walk" ? std::fmod(b.frame / 7, 2) : std::min(1.0, b.u());
  double now = b.scene.seed % 100 + l.from + b.frame;
  if (l.stiff) {
    way = 0.4;
    now = 0;
  }
  const Pose pose = l.pose.empty() ? Pose{} : Pose{l.pose, way};
  const bool rises = !inBattle && figure.burrows() && p.y > b.at.y;  // out of the ground, which hides the rest
  if (rises) b.canvas.pushClip({p.x - 500, b.at.y - 1000, 1000, 1012});
  b.canvas.push(Matrix::at(p.x, p.y, s * l.wide, std::abs(s) * l.high, between(l.turn, l.turnTo, l.turns ? b.u() : 0)),
                tint);
  if (l.who == Line::hat) {
    drawHat(b.canvas, who.hat);
  } else {
    figure.draw(b.canvas, now, pose);
  }
  b.canvas.pop();
  if (rises) b.canvas.pop();
}

// ---------------------------------------------------------------- the table

// Lets EffectBlock, which doesn't know Brush, call a block.
template <void (*block)(Brush&)>
void with(EffectBrush& plain) {
  Brush brush(plain);
  block(brush);
}

constexpr EffectBlock blocks[] = {
    {"show", with<show>, "", 1, 0, 0},
    {"fly", with<fly>, "comet", 1, 0, 0},
    {"fall", with<fall>, "", 12, 190, 70, true},
    {"drop", with<drop>, "rock", 1, 90, 0, true},
    {"grow", with<grow>, "spire", 1, 90, 14, true},
    {"burst", with<burst>, "streak", 12, 0, 0},
    {"gather", with<gather>, "dot", 16, 0, 0},
    {"rise", with<rise>, "twinkle", 12, 90, 60},
    {"orbit", with<orbit>, "twinkle", 6, 130, 44},
    {"drift", with<drift>, "gust", 6, 60, 130},
    {"breath", with<breath>, "puff", 24, 0, 190},
    {"ring", with<ring>, "bar", 1, 0, 0},
    {"glow", with<glow>, "glow", 1, 0, 0},
    {"flash", with<flash>, "", 1, 0, 0, false, EffectBlock::flash},
    {"dark", with<dark>, "", 1, 0, 0, false, EffectBlock::dark},
    {"scenery", with<scenery>, "", 1, 0, 0, false, EffectBlock::scenery},
    {"lens", with<lens>, "", 1, 0, 0, false, EffectBlock::lens},
    {"flames", with<flames>, "tongue", 3, 70, 0, true},
    {"pillar", with<pillar>, "shaft", 1, 0, 0, true},
    {"beam", with<beam>, "beam", 1, 0, 0},
    {"bolt", with<bolt>, "bolt", 1, 90, 20, true},
    {"arcs", with<arcs>, "arc", 5, 100, 120},
    {"slash", with<slash>, "cut", 1, 0, 0},
    {"wave", with<wave>, "crest", 1, 0, 0, true},
    {"clouds", with<clouds>, "storm", 5, 760, 30},
    {"whirl", with<whirl>, "whirl", 1, 0, 0, true},
    {"smoke", with<smoke>, "puff", 7, 70, 40},
    {"rays", with<rays>, "ray", 9, 0, 0},
    {"sigil", with<sigil>, "runes", 1, 0, 0, true},
    {"chain", with<chain>, "link", 1, 0, 0},
    {"aura", with<aura>, "streak", 14, 100, 120, true},
    {"body", with<body>, "", 1, 1, 1, true, EffectBlock::body},
};

}  // namespace

const EffectBlock* effectBlock(std::string_view name) {
  auto found = std::find_if(std::begin(blocks), std::end(blocks), [&](auto& one) { return one.name == name; });
  return found == std::end(blocks) ? nullptr : found;
}

}  // namespace anim
