#include "interface/panels.h"

#include <charconv>
#include <cmath>
#include <mutex>

#include "anim/svg.h"
#include "stage/log.h"
#include "stage/sound.h"
#include "stage/stage.h"

namespace kit {

using stage::Box;
using stage::Canvas;
using stage::Matrix;
using stage::Picture;
using stage::TextStyle;
using svg::Element;

namespace {

const Element& file() { return svg::file("interface/kit.svg"); }

const svg::Dress& dressOf(std::string_view tone) {
  static auto* dresses = new std::map<std::string, svg::Dress, std::less<>>;
  static std::mutex lock;
  std::lock_guard guard(lock);
  if (auto known = dresses->find(tone); known != dresses->end()) return known->second;
  svg::Dress& dress = (*dresses)[std::string(tone)];
  dress.file = &file();
  for (const Element& child : file().children)
    if (child.tag == "style" || (child.tag == "metadata" && child["id"] == tone))
      svg::addRules(dress.colours, child.text);
  return dress;
}

// Stretches coordinates along one axis: the margins `near` and `far` keep their size, the middle between them gives.
struct Stretch {
  double from, to, near, far;
  double operator()(double v) const {
    if (v <= near) return v;
    if (v >= from - far) return v + to - from;
    return near + (v - near) * (to - near - far) / (from - near - far);
  }
};

std::string stretchedPath(std::string_view path, const Stretch& x, const Stretch& y) {
  std::string out;
  char command = 'M';
  int count = 0;  // numbers since the command
  for (const char *at = path.data(), *end = at + path.size(); at < end;) {
    if (std::isalpha(static_cast<unsigned char>(*at))) {
      command = *at;
      count = 0;
      out += command;
      ++at;
      continue;
    }
    double value;
    const auto [next, error] = std::from_chars(at, end, value);
    if (error != std::errc()) {
      ++at;
      continue;
    }
    at = next;
    const int place = command == 'A' ? count % 7 - 5 : count % 2;  // an arc's radii and flags come before its end
    if (command == 'H' || (command != 'V' && place == 0)) value = x(value);
    else if (command == 'V' || place == 1) value = y(value);
    if (count > 0) out += ' ';
    out += svg::number(value);
    ++count;
  }
  return out;
}

// One shape of a piece with its new measures.
void addStretched(svg::Sketch& sketch, const Element& shape, const svg::Dress& dress, const Stretch& x,
                  const Stretch& y) {
  auto written = [](std::string_view name, double number) {
    return std::string(name) + "=\"" + svg::number(number) + "\" ";
  };
  if (y.to < shape.number("data-from")) return;  // too fine for small ones
  std::string measures;
  if (shape.tag == "rect") {
    const double left = x(shape.number("x")), right = x(shape.number("x") + shape.number("width"));
    const double top = y(shape.number("y")), foot = y(shape.number("y") + shape.number("height"));
    measures = written("x", left) + written("y", top) + written("width", std::max(0.0, right - left)) +
               written("height", std::max(0.0, foot - top));
    if (shape.has("rx"))
      measures += written("rx", std::max(0.0, std::min({shape.number("rx"), (right - left) / 2, (foot - top) / 2})));
  } else if (shape.tag == "circle" || shape.tag == "ellipse") {
    measures = written("cx", x(shape.number("cx"))) + written("cy", y(shape.number("cy")));
  } else if (shape.tag == "path") {
    measures = "d=\"" + stretchedPath(shape["d"], x, y) + '"';
  } else if (shape.tag == "g" && shape.has("transform")) {  // moves as it is
    auto numbers = shape.numbers("transform");
    numbers.resize(std::max<size_t>(numbers.size(), 3), 1);
    measures = "transform=\"translate(" + svg::number(x(numbers[0])) + ' ' + svg::number(y(numbers[1])) + ") scale(" +
               svg::number(numbers[2]) + ")\"";
  }
  sketch.add(shape, dress, measures);
}

// With a width of 0 the piece has its own size.
Picture pieceOf(std::string_view name, double width, double height, std::string_view tone) {
  std::string key =
      "kit " + std::string(name) + ' ' + svg::number(width) + ' ' + svg::number(height) + ' ' + std::string(tone);
  return Picture::made(key, [&] {
    const Element* piece = file().find(name);
    svg::Sketch sketch;
    if (!piece) {
      stage::log("interface: no piece ", name);
      return sketch.text();
    }
    auto size = piece->numbers("data-size"), keep = piece->numbers("data-keep");
    size.resize(2);
    keep.resize(4);
    if (width <= 0) {
      width = size[0];
      height = size[1];
    }
    const double shrinkX = std::min(1.0, width / std::max(1.0, keep[0] + keep[2]));
    const double shrinkY = std::min(1.0, height / std::max(1.0, keep[1] + keep[3]));
    const Stretch x{size[0], width, keep[0] * shrinkX, keep[2] * shrinkX};
    const Stretch y{size[1], height, keep[1] * shrinkY, keep[3] * shrinkY};
    const svg::Dress& dress = dressOf(tone);
    for (const Element& child : piece->children) addStretched(sketch, child, dress, x, y);
    return sketch.text();
  });
}

}  // namespace

TextStyle heading(double size) { return {.size = size, .colour = gold, .outline = ink, .outlineWidth = size * 0.125}; }
TextStyle body(double size) { return {.size = size, .colour = text}; }
TextStyle caption(double size) { return {.size = size, .colour = dim}; }
TextStyle paper(double size) { return {.size = size, .colour = onPaper, .lineHeight = 28.0 / 17}; }
TextStyle number(double size) { return {.size = size, .colour = text, .outline = ink, .outlineWidth = size * 0.145}; }

TextStyle onButton(std::string_view tone, double size) {
  stage::Colour lip = ink;
  const auto& colours = dressOf(tone).colours;
  if (auto rule = colours.find("t4"); rule != colours.end()) lip = svg::parsed(rule->second.front().second);
  return {.size = size,
          .colour = text,
          .outline = lip,
          .outlineWidth = size * 0.15,
          .align = TextStyle::centre,
          .lineHeight = 1.1};
}

void draw(Canvas& canvas, std::string_view piece, const Box& box, std::string_view tone) {
  canvas.picture(pieceOf(piece, box.width, box.height, tone), Matrix{1, 0, 0, 1, box.x, box.y});
}

void draw(Canvas& canvas, std::string_view piece, double x, double y, double scale) {
  canvas.picture(pieceOf(piece, 0, 0, {}), Matrix::at(x, y, scale, scale));
}

void write(Canvas& canvas, double x, double y, const std::string& text, const TextStyle& style) {
  canvas.push(Matrix{1, 0, 0, 1, x, y});
  stage::drawText(canvas, text, style);
  canvas.pop();
}

void writeIn(Canvas& canvas, const Box& box, const std::string& text, TextStyle style) {
  style.width = box.width;
  style.shrinkTo = box.height;
  write(canvas, box.x, box.y + (box.height - stage::measureText(text, style).height) / 2, text, style);
}

static TextStyle onRibbon(double size) {
  return {.size = size, .colour = stage::rgb(0x5a2c14), .align = TextStyle::centre};
}

double ribbonWidth(const std::string& words, double size) {
  return std::ceil(stage::measureText(words, onRibbon(size)).width) + 2 * size;
}

void drawRibbon(Canvas& canvas, double middle, double top, const std::string& words, double size) {
  const double width = ribbonWidth(words, size);
  draw(canvas, "ribbon", {std::round(middle - width / 2), top, width, size + 10});
  write(canvas, middle, top + 2, words, onRibbon(size));
}

void drawFrame(Canvas& canvas) { draw(canvas, "frame", 0, 0); }

bool isOnTop(const stage::Clip& clip, stage::Point there) {
  const stage::Clip* top = stage::touchedAt(there);
  while (top && top != &clip) top = top->parent();
  return top != nullptr;
}

bool pointed(const stage::Clip& clip) {
  return clip.hitBox.contains(clip.fromCanvas(stage::pointer())) && isOnTop(clip, stage::pointer());
}

Panel::Panel(const Box& box, std::string title, std::string look) : title(std::move(title)), look(std::move(look)) {
  moveTo(box.x, box.y);
  hitBox = {0, 0, box.width, box.height};
}

void Panel::draw(Canvas& canvas) const {
  kit::draw(canvas, look, hitBox);
  if (!title.empty()) drawRibbon(canvas, titleAt > 0 ? titleAt : hitBox.width / 2, -11, title);
}

Button::Button(double width, double height, std::string caption, std::string tone)
    : caption(std::move(caption)), tone(std::move(tone)) {
  hitBox = {0, 0, width, height};
  onClick = [this] {
    if (!enabled || !onUse) return;
    stage::playSound("press");
    onUse();
  };
}

void Button::draw(Canvas& canvas) const {
  const bool over = enabled && hand && pointed(*this), down = over && stage::pressed();
  std::string_view look = "button", ground = tone;
  if (over || chosen) look = "button-over";
  if (down) look = "button-pressed";
  if (!enabled) {
    look = "button-off";
    ground = "grey";
  }
  kit::draw(canvas, look, hitBox, ground);
  // The face lies above the lip, and sinks by 3 when pressed.
  const double top = down ? 4 : 1, high = hitBox.height - 6;
  Box room{4, top, hitBox.width - 8, high};  // for the caption
  if (icon) {
    const double size = iconSize ? iconSize : std::min(high - 2, hitBox.width - 8);
    double left = iconSize ? 14 : 4;
    if (caption.empty()) left = (hitBox.width - size) / 2;
    canvas.picture(icon, Matrix::at(left, top + (high - size) / 2 + 0.5, size / 50, size / 50),
                   {enabled ? 1.f : 0.45f});
    const double taken = iconSize ? size + 12 : size - 2;
    room.x += taken;
    room.width -= taken + (iconSize ? 12 : 0);
  }
  if (caption.empty()) return;
  TextStyle style = onButton(ground, textSize);
  if (!enabled) style.colour = stage::rgb(0xe9e9f2);
  if (iconSize)  // one line beside a large icon
    if (double wide = stage::measureText(caption, style).width; wide > room.width)
      style.size *= 0.96 * room.width / wide;
  writeIn(canvas, room, caption, style);
}

void Dots::draw(Canvas& canvas) const {
  constexpr double size = 2.2, pitch = 46;
  for (int i = 0; i < 3; ++i) {
    const double hop = std::max(0.0, std::sin((frame() / 5.0 - i * 0.8) * M_PI / 3)) * 22;
    kit::draw(canvas, "stud", pitch * (i - 1) - 10 * size, -10 * size - hop, size);
  }
}

void Bar::drawBar(Canvas& canvas, std::string_view kind, const Box& box, double part, const std::string& text) {
  kit::draw(canvas, "bar", box);
  double length = std::round(std::clamp(part, 0.0, 1.0) * (box.width - 3) * 2) / 2 + 1.5;
  if (part > 0) {
    // Drawn as its left and its right half, moved together, so that it stays round at both ends at any length.
    length = std::max(length, 4.0);
    for (bool right : {false, true}) {
      canvas.pushClip({box.x + (right ? length / 2 : 0), box.y, length / 2, box.height});
      kit::draw(canvas, "fill", {box.x + (right ? length + 1.5 - box.width : 0), box.y, box.width, box.height}, kind);
      canvas.pop();
    }
  }
  if (text.empty()) return;
  TextStyle style = kit::number(box.height * 0.92);
  style.align = TextStyle::centre;
  write(canvas, box.x + box.width / 2, box.y + box.height / 2 - style.size * 0.65, text, style);
}

Tip::Tip(std::string title, std::string text, double width) : title(std::move(title)), text(std::move(text)) {
  touchable = false;
  titleStyle = heading(15);
  textStyle = kit::body(13);
  titleStyle.outlineWidth = 0;
  titleStyle.width = textStyle.width = width - 24;
  const Box head = stage::measureText(this->title, titleStyle), rest = stage::measureText(this->text, textStyle);
  const double wide = std::max({head.width, rest.width, 50.0}) + 24, high = head.height + rest.height + 18;
  bubble = {-tailAt, -high - 11, wide, high};
}

void Tip::draw(Canvas& canvas) const {
  Box box = bubble;
  box.x = -std::min(tailAt, box.width / 2);
  // Kept on the canvas: it slides along its tail, and hangs below its place when there is no room above.
  stage::Point corner = toCanvas({box.x, box.y});
  box.x -= std::max(0.0, corner.x + box.width - stage::canvasWidth + 4) + std::min(0.0, corner.x - 4);
  bool below = corner.y < 4;
  if (below) box.y = 11;
  kit::draw(canvas, "tip", box);
  canvas.push(Matrix{1, 0, 0, below ? -1.0 : 1.0, -9, below ? 14.0 : -14.0});
  kit::draw(canvas, "tip-tail", 0, 0);
  canvas.pop();
  write(canvas, box.x + 12, box.y + 8, title, titleStyle);
  if (!text.empty())
    write(canvas, box.x + 12, box.y + 8 + stage::measureText(title, titleStyle).height, text, textStyle);
}

}  // namespace kit
