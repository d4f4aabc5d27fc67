// Places and colours on the canvas. Lengths are canvas pixels (the canvas is 1000 x 560), angles are degrees.
#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>

namespace stage {

struct Point {
  double x = 0, y = 0;
};

struct Box {
  double x = 0, y = 0, width = 0, height = 0;
  bool contains(Point p) const { return p.x >= x && p.y >= y && p.x < x + width && p.y < y + height; }
  bool empty() const { return width <= 0 || height <= 0; }
  bool operator==(const Box&) const = default;
};

// As in SVG: (a b c d e f) takes (x, y) to (a x + c y + e, b x + d y + f).
struct Matrix {
  double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

  static Matrix at(double x, double y, double scaleX = 1, double scaleY = 1, double turned = 0) {
    double angle = turned * 3.14159265358979323846 / 180, cosine = std::cos(angle), sine = std::sin(angle);
    return {cosine * scaleX, sine * scaleX, -sine * scaleY, cosine * scaleY, x, y};
  }
  // Applies `m` first, then this one.
  Matrix operator*(const Matrix& m) const {
    return {a * m.a + c * m.b, b * m.a + d * m.b,     a * m.c + c * m.d,
            b * m.c + d * m.d, a * m.e + c * m.f + e, b * m.e + d * m.f + f};
  }
  Point operator*(Point p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
  Matrix inverse() const {
    double area = a * d - b * c;
    if (area == 0) return {0, 0, 0, 0, 0, 0};
    return {d / area, -b / area, -c / area, a / area, (c * f - d * e) / area, (b * e - a * f) / area};
  }
  // How much larger things get: the square root of the change in area.
  double scale() const { return std::sqrt(std::abs(a * d - b * c)); }
  bool operator==(const Matrix&) const = default;
};

struct Colour {
  std::uint8_t r = 0, g = 0, b = 0, a = 255;
  bool operator==(const Colour&) const = default;
};
// rgb(0x7fd04c), rgb(0x201e42, 0.55)
constexpr Colour rgb(std::uint32_t hex, double alpha = 1) {
  return {std::uint8_t(hex >> 16), std::uint8_t(hex >> 8), std::uint8_t(hex), std::uint8_t(alpha * 255 + 0.5)};
}

// Changes colours: first mixed with `to` by `share` (0 to 1), then faded to `alpha`.
struct Tint {
  float alpha = 1;
  float share = 0;
  Colour to{255, 255, 255, 255};
  // A parent's tint over a child's: the alphas multiply, and the parent's colour wins.
  Tint operator*(const Tint& inner) const {
    Tint out = share > 0 ? *this : inner;
    out.alpha = alpha * inner.alpha;
    return out;
  }
  bool operator==(const Tint&) const = default;
};

}  // namespace stage
