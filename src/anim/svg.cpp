/*
 * Reads SVG files into trees, turns the classes of their shapes into plain colour attributes and
 * writes the shapes out as one new drawing. A caller takes shapes from file(), fills a Dress with
 * rules or tones, may mix its colours, and adds the shapes to a Sketch. The sketch copies a
 * gradient when a shape first refers to it. It knows a Dress by its address, so a dress has to
 * stay in place and unchanged while the sketch is drawn with it. Parsed files are kept and shared
 * under a lock.
 */
#include "anim/svg.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <mutex>

#include "data/reader.h"
#include "stage/content.h"
#include "stage/log.h"

namespace svg {
namespace {

// Base colours, as the artists name them; the last four are skin.
constexpr std::pair<std::string_view, std::string_view> palette[] = {
    {"leaf", "#7fd04c"},  {"sky", "#4fb2ee"},   {"ice", "#a8e6f6"},   {"violet", "#9068d6"}, {"rose", "#f0688e"},
    {"ember", "#f0553c"}, {"sun", "#ffc93c"},   {"earth", "#b97f4a"}, {"stone", "#aab2b4"},  {"steel", "#b9cfe0"},
    {"cream", "#f5e6bd"}, {"night", "#4a4766"}, {"teal", "#4fd0c0"},  {"flame", "#ff9a3c"},  {"white", "#f4f6fc"},
    {"fair", "#f5c09a"},  {"tan", "#dc9a68"},   {"brown", "#a8673f"}, {"deep", "#7a4a32"}};

bool blank(char c) { return c == ' ' || c == '\n' || c == '\t' || c == '\r'; }

// The small part of XML that drawings need: tags, attributes, text; comments and declarations are skipped.
class Parser {
 public:
  explicit Parser(std::string_view text) : text(text) {}
  Element root() {
    Element all;
    inside(all);
    for (Element& element : all.children)
      if (element.tag == "svg") return std::move(element);
    return {};
  }

 private:
  // Reads up to the closing tag of `parent`, whose name is not compared, and leaves `at` behind
  // it.
  void inside(Element& parent) {
    while (at < text.size()) {
      size_t open = text.find('<', at);
      if (open == text.npos) {
        at = text.size();
        return;
      }
      if (parent.text.empty()) parent.text = text.substr(at, open - at);
      at = open + 1;
      // Asked before other declarations, since a comment may contain a ">" that would end the skip
      // too early.
      if (text.substr(at, 3) == "!--") {
        skip("-->");
      } else if (next() == '!' || next() == '?') {
        skip(">");
      } else if (next() == '/') {
        skip(">");
        return;
      } else {
        element(parent);
      }
    }
  }
  void element(Element& parent) {
    // The reference holds while the children are read, because only the vector inside `fresh`
    // grows then, not the one it lies in.
    Element& fresh = parent.children.emplace_back();
    fresh.tag = word();
    while (at < text.size()) {
      while (at < text.size() && blank(text[at])) ++at;
      if (next() == '/') {
        skip(">");
        return;
      }
      if (next() == '>') {
        ++at;
        return inside(fresh);
      }
      std::string_view name = word();
      size_t quote = text.find_first_of("\"'", at);
      if (quote == text.npos) break;
      // The quote that began the value also ends it, so the other kind may occur inside. If it is
      // missing, the value runs to the end of the text.
      size_t end = std::min(text.find(text[quote], quote + 1), text.size());
      fresh.attributes.emplace_back(name, text.substr(quote + 1, end - quote - 1));
      at = std::min(end + 1, text.size());
    }
  }
  // The letter at this place, or 0 at the end of a file that was cut off.
  char next() const { return at < text.size() ? text[at] : '\0'; }
  // Goes on behind the next `mark`, or to the end of the file if there is none.
  void skip(std::string_view mark) {
    const size_t found = text.find(mark, at);
    at = found == text.npos ? text.size() : found + mark.size();
  }
  std::string_view word() {
    size_t begin = at;
    while (at < text.size() && !blank(text[at]) && text[at] != '=' && text[at] != '>' && text[at] != '/') ++at;
    return text.substr(begin, at - begin);
  }
  std::string_view text;
  size_t at = 0;
};

struct Hsv {
  double h, s, v;
};

Hsv hsvOf(stage::Colour c) {
  const double r = c.r / 255.0, g = c.g / 255.0, b = c.b / 255.0;
  const double most = std::max({r, g, b}), range = most - std::min({r, g, b});
  if (range == 0) return {0, 0, most};
  // Counted in sixths of the circle: red is 0, green 2, blue 4. For 255, 0, 128 red leads and
  // gives -0.50, which is -0.084 of a turn, and floor wraps that to 0.916.
  double h = 4 + (r - g) / range;
  if (most == r) h = (g - b) / range;
  else if (most == g) h = 2 + (b - r) / range;
  h /= 6;
  return {h - std::floor(h), range / most, most};
}

std::string hex(int r, int g, int b) {
  char out[8];
  std::snprintf(out, sizeof out, "#%02x%02x%02x", r, g, b);
  return out;
}

std::string hex(Hsv c) {
  double part = (c.h - std::floor(c.h)) * 6, f = part - std::floor(part);
  double p = c.v * (1 - c.s), q = c.v * (1 - c.s * f), t = c.v * (1 - c.s * (1 - f)), v = c.v;
  const std::array<std::array<double, 3>, 6> sides{{{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}}};
  // The whole part picks one of the six sides of the colour circle, and f is the way along it. A
  // hue a hair below 0 can round to a full 6, which the remainder brings back to side 0.
  auto& [r, g, b] = sides[size_t(part) % 6];
  auto whole = [](double value) { return int(std::lround(std::clamp(value, 0.0, 1.0) * 255)); };
  return hex(whole(r), whole(g), whole(b));
}

// The four tones of a base colour, from light to outline: light ones lean to yellow, dark ones to violet.
std::array<std::string, 4> tones(std::string_view base) {
  auto [h, s, v] = hsvOf(parsed(base));
  if (s < 0.05) h = 0.62;  // greys and white shade to blue
  // Moves h by at most 0.03, the shorter way round. From 0.98 toward 0.15, `way` is -0.33 with the
  // fraction 0.67; less 0.5 that is 0.17, cut to 0.03, and hex() wraps the resulting 1.01 to 0.01.
  // h is copied here, so the correction for greys has to come first.
  auto toward = [h = h](double hue) {
    double way = hue - h + 0.5;
    return h + std::clamp(way - std::floor(way) - 0.5, -0.03, 0.03);
  };
  // With s = 0.5 and v = 0.6 the brightness of the four is 0.9, 0.6, 0.432 and 0.206. The second
  // tone is the base text itself, which therefore has to be a hex code already.
  return {hex({toward(0.15), s * 0.5, 1 - (1 - v) * 0.25}), std::string(base),
          hex({toward(0.70), std::min(1.0, s * 1.1 + 0.08), v * 0.72}),
          hex({toward(0.70), std::min(1.0, s + 0.12), v * (0.26 + 0.1 * s) + 0.02})};
}

// The attributes of a shape as it is drawn: those of its classes instead of the classes. Those that `given` sets are
// left out.
std::vector<std::pair<std::string_view, std::string_view>> dressed(const Element& shape, const Dress& dress,
                                                                   const std::string& given) {
  std::vector<std::pair<std::string_view, std::string_view>> all;
  // The blank before the name matters: a given stroke-width does not count as width.
  auto isGiven = [&](std::string_view name) {
    const size_t at = given.find(std::string(name) + "=\"");
    return at != given.npos && (at == 0 || given[at - 1] == ' ');
  };
  auto set = [&](std::string_view name, std::string_view value) {
    auto known = std::find_if(all.begin(), all.end(), [&](auto& attribute) { return attribute.first == name; });
    if (known == all.end()) all.emplace_back(name, value);
    else known->second = value;
  };
  for (auto& [name, value] : shape.attributes)
    if (name != "class" && name != "id" && name != "display" && !name.starts_with("data-") && !isGiven(name))
      set(name, value);
  // Runs after the attributes, so a class wins over them, and a later class over an earlier one. A
  // gradient stop takes only stop-color and other shapes take the rest, so one class can serve
  // both.
  for (std::string_view classes = shape["class"]; !classes.empty();) {
    const std::string_view one = classes.substr(0, classes.find(' '));
    classes.remove_prefix(std::min(classes.size(), one.size() + 1));
    const auto rule = dress.colours.find(one);
    if (rule == dress.colours.end()) continue;
    for (auto& [property, value] : rule->second)
      if ((property == "stop-color") == (shape.tag == "stop")) set(property, value);
  }
  return all;
}

}  // namespace

std::string_view Element::operator[](std::string_view name) const {
  for (auto& [key, value] : attributes)
    if (key == name) return value;
  return {};
}

bool Element::has(std::string_view name) const {
  return std::any_of(attributes.begin(), attributes.end(), [&](auto& attribute) { return attribute.first == name; });
}

std::vector<double> Element::numbers(std::string_view name) const {
  std::vector<double> values;
  std::string_view text = (*this)[name];
  // Whatever is no number is stepped over one character at a time, so separators do not matter:
  // "M-8 -9 L8" gives -8, -9 and 8.
  for (const char *at = text.data(), *end = at + text.size(); at < end;) {
    double value;
    auto [next, error] = std::from_chars(at, end, value);
    if (error == std::errc()) values.push_back(value);
    at = error == std::errc() ? next : at + 1;
  }
  return values;
}

double Element::number(std::string_view name, double otherwise) const {
  const auto all = numbers(name);
  return all.empty() ? otherwise : all[0];
}

// Goes depth first, in file order. An empty id matches the first element that has none, often this
// one.
const Element* Element::find(std::string_view id) const {
  if ((*this)["id"] == id) return this;
  for (const Element& child : children)
    if (const Element* found = child.find(id)) return found;
  return nullptr;
}

std::vector<const Element*> Element::namedGroups() const {
  std::vector<const Element*> all;
  if (tag == "g" && has("id")) all.push_back(this);
  for (const Element& child : children) {
    const auto inner = child.namedGroups();
    all.insert(all.end(), inner.begin(), inner.end());
  }
  return all;
}

const Element& file(std::string_view path) {
  static auto* files = new std::map<std::string, Element>;
  static std::mutex lock;
  // Held during the parse too, so a second caller for the same path waits for the whole tree. The
  // reference stays good after unlocking, as entries of a map do not move and none is erased here.
  std::lock_guard guard(lock);
  auto [known, fresh] = files->try_emplace(std::string(path));
  if (fresh) known->second = Parser(stage::content(known->first)).root();
  return known->second;
}

void addRules(Colours& colours, std::string_view css) {
  size_t close = 0;
  // Continues at the closing brace, so the point in a value such as 0.5 does not start a class.
  for (size_t at = css.find('.'); at != css.npos; at = css.find('.', close)) {
    const size_t open = css.find('{', at);
    close = css.find('}', open);
    if (close == css.npos) return;
    std::string_view name = css.substr(at + 1, open - at - 1);
    while (!name.empty() && blank(name.back())) name.remove_suffix(1);
    auto& rule = colours[std::string(name)];
    // A class that is named again starts afresh instead of keeping its earlier properties.
    rule.clear();
    for (std::string_view rest = css.substr(open + 1, close - open - 1); !rest.empty();) {
      std::string_view one = rest.substr(0, rest.find(';'));
      rest.remove_prefix(std::min(rest.size(), one.size() + 1));
      size_t colon = one.find(':');
      if (colon == one.npos) continue;
      std::string property(one.substr(0, colon)), value(one.substr(colon + 1));
      std::erase_if(property, blank);
      std::erase_if(value, blank);
      rule.emplace_back(property, value);
    }
  }
}

void addTones(Colours& colours, char role, std::string_view base) {
  auto tone = tones(colour(base));
  auto name = [&](char kind) { return std::string{role, kind}; };
  // Each tone is both fill and stop-color; dressed() picks the one that suits the element. Entries
  // that already have these names are replaced.
  for (size_t i = 0; i < 4; ++i) colours[name(char('1' + i))] = {{"fill", tone[i]}, {"stop-color", tone[i]}};
  colours[name('o')] = {{"stroke", tone[3]}};
  colours[name('s')] = {{"stroke", tone[1]}};
}

void mix(Colours& colours, stage::Colour to, double share) {
  for (auto& [name, rule] : colours)
    for (auto& [property, value] : rule) {
      if (value.size() < 4 || value[0] != '#') continue;
      const stage::Colour own = parsed(value);
      // 200 moved toward 100 with a share of 0.25 gives 175. A share from 0 to 1 keeps the result
      // within the two digits that hex() writes.
      auto between = [&](int a, int b) { return int(std::lround(a * (1 - share) + b * share)); };
      value = hex(between(own.r, to.r), between(own.g, to.g), between(own.b, to.b));
    }
}

std::string colour(std::string_view name) {
  for (auto& [known, hex] : palette)
    if (known == name) return std::string(hex);
  return std::string(name);
}

stage::Colour parsed(std::string_view hex) {
  if (hex.starts_with('#')) hex.remove_prefix(1);
  std::uint32_t value = 0;
  // Text that does not begin with a hex digit leaves 0, which is black. Three digits are doubled
  // below: fa3 becomes ffaa33.
  std::from_chars(hex.data(), hex.data() + hex.size(), value, 16);
  if (hex.size() == 3) value = (value >> 8) * 0x110000 | (value >> 4 & 15) * 0x1100 | (value & 15) * 0x11;
  return stage::rgb(value);
}

std::vector<std::string> words(std::string_view text) {
  std::vector<std::string> all;
  for (auto& word : data::Piece{text, {}, 0}.words()) all.emplace_back(word.text);
  return all;
}

std::string number(double value) {
  char out[32];
  // Five significant digits, with a point in any locale: 12.34567 becomes 12.346.
  return {out, std::to_chars(out, std::end(out), value, std::chars_format::general, 5).ptr};
}

std::string transform(const stage::Matrix& m) {
  return "transform=\"matrix(" + number(m.a) + ' ' + number(m.b) + ' ' + number(m.c) + ' ' + number(m.d) + ' ' +
         number(m.e) + ' ' + number(m.f) + ")\"";
}

// With the prefix s0_ the id d1 and a reference to it both become s0_d1. Each search goes on
// behind the inserted prefix; from the mark itself it would find the same place for ever.
void prefixIds(std::string& drawing, const std::string& prefix) {
  for (std::string_view mark : {" id=\"", "url(#"})
    for (size_t at = drawing.find(mark); at != drawing.npos; at = drawing.find(mark, at + mark.size() + prefix.size()))
      drawing.insert(at + mark.size(), prefix);
}

void Sketch::add(const Element& shape, const Dress& dress, const std::string& attributes) {
  write(shape, dress, attributes, Ink{}, body);
}

void Sketch::open(const Element& shape, const Dress& dress, const std::string& attributes) {
  Ink ink;
  writeTag(shape, dress, attributes, ink, body);
  body += '>';
}

void Sketch::write(const Element& shape, const Dress& dress, const std::string& attributes, Ink ink, std::string& out) {
  writeTag(shape, dress, attributes, ink, out);
  if (shape.children.empty()) {
    out += "/>";
    return;
  }
  out += '>';
  for (const Element& child : shape.children) {
    // Only children are checked: the shape handed to add() is drawn even if it bears such a mark.
    const bool leftOut =
        std::any_of(dress.without.begin(), dress.without.end(), [&](auto mark) { return child.has(mark); });
    if (!leftOut) write(child, dress, {}, ink, out);
  }
  out += "</" + std::string(shape.tag) + '>';
}

// Writes the opening tag without its ">". `ink` comes from the parent, and is passed on to the children.
void Sketch::writeTag(const Element& shape, const Dress& dress, const std::string& attributes, Ink& ink,
                      std::string& out) {
  const auto all = dressed(shape, dress, attributes);
  // A pass of its own, because opacity may stand before the fill or stroke that decides how it is
  // written.
  for (auto& [name, value] : all) {
    if (name == "fill") ink.fill = value != "none";
    if (name == "stroke") ink.stroke = value != "none";
  }
  out += '<';
  out += shape.tag;
  if (!attributes.empty()) out += ' ' + attributes;
  for (auto& [name, value] : all) {
    out += ' ';
    // Written as the opacity of fill and stroke: with `opacity` librsvg gets the size of a drawing wrong, and is
    // slower.
    if (name == "opacity" && shape.children.empty()) {
      // A shape with both inks needs the value twice, once for each.
      if (ink.fill && ink.stroke) out += "stroke-opacity=\"" + std::string(value) + "\" ";
      out += ink.fill ? "fill-opacity" : "stroke-opacity";
    } else {
      out += name;
    }
    out += "=\"";
    if (const size_t at = value.find("url(#"); at == value.npos) out += value;
    else out += "url(#" + reference(value.substr(at + 5, value.find(')', at) - at - 5), dress) + ')';
    out += '"';
  }
}

// Takes a gradient over from the shape's file, once for each dress. Returns its id in this drawing.
std::string Sketch::reference(std::string_view id, const Dress& dress) {
  auto [known, fresh] = ids.try_emplace({&dress, std::string(id)});
  if (!fresh) return known->second;
  const std::string own = "d" + std::to_string(ids.size());
  // Entered before the gradient is written, so that a reference back to it finds the id instead of
  // recursing without end. The count includes the new entry and no entry is removed, so the ids
  // run d1, d2 and on without repeating.
  known->second = own;
  const Element* source = dress.file ? dress.file->find(id) : nullptr;
  if (!source) {
    stage::log("drawing: no gradient ", std::string(id));
    return own;
  }
  std::string gradient;  // not written into `defs` at once: it may refer to another one, which goes there first
  write(*source, dress, "id=\"" + own + '"', Ink{}, gradient);
  defs += gradient;
  return own;
}

std::string Sketch::text(const std::string& view) const {
  return "<svg xmlns=\"http://www.w3.org/2000/svg\"" + (view.empty() ? "" : " viewBox=\"" + view + '"') + "><defs>" +
         defs + "</defs>" + body + "</svg>";
}

std::string Sketch::symbols(const std::string& prefix) const {
  // Shapes within definitions do not show by themselves. The prefix goes into a copy, so the
  // sketch can be written again under another one.
  std::string all = "<defs>" + defs + body + "</defs>";
  prefixIds(all, prefix);
  return all;
}

std::string Sketch::inner(const std::string& prefix) const {
  std::string all = "<defs>" + defs + "</defs>" + body;
  prefixIds(all, prefix);
  return all;
}

}  // namespace svg
