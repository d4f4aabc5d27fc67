#include "anim/icon_art.h"

#include <algorithm>
#include <array>

#include "anim/wardrobe.h"
#include "stage/log.h"
#include "stage/text.h"

namespace anim {
namespace {

// The palette's tones as icons use them: light, middle, dark, outline; stronger than those of figures, since icons are
// small.
constexpr std::pair<std::string_view, std::array<std::string_view, 4>> palette[] = {
    {"leaf", {"#d8f78e", "#7fd04c", "#2f8f46", "#1b4f2e"}},  {"sky", {"#c4ecff", "#4fb2ee", "#2566b8", "#173a6e"}},
    {"ice", {"#f4ffff", "#a8e6f6", "#58a9d6", "#275a86"}},   {"violet", {"#dcc6ff", "#9068d6", "#54329a", "#2f1a5c"}},
    {"rose", {"#ffcbd8", "#f0688e", "#b4305f", "#661a3c"}},  {"ember", {"#ffb58c", "#f0553c", "#a8262e", "#5c1220"}},
    {"sun", {"#fff3a6", "#ffc93c", "#e08a1e", "#74400f"}},   {"earth", {"#f2cd9e", "#b97f4a", "#75472a", "#40241a"}},
    {"stone", {"#eef0ea", "#aab2b4", "#69737c", "#333c48"}}, {"steel", {"#f6fbff", "#b9cfe0", "#7390a8", "#2f4356"}},
    {"cream", {"#fffbe8", "#f5e6bd", "#d2b27c", "#6b4d33"}}, {"night", {"#8a86a8", "#4a4766", "#2a2842", "#151326"}},
    {"teal", {"#c9fff2", "#4fd0c0", "#1f8a98", "#124a5c"}},  {"flame", {"#ffe07a", "#ff9a3c", "#e04a2a", "#6b1c1c"}},
    {"white", {"#ffffff", "#f4f6fc", "#c3c9de", "#4a4f70"}}};

const svg::Element* shapeOf(std::string_view name) {
  static const auto* shapes = [] {
    auto* shapes = new std::map<std::string_view, const svg::Element*>;
    for (const svg::Element* group : svg::file("icons/shapes.svg").namedGroups()) (*shapes)[(*group)["id"]] = group;
    return shapes;
  }();
  auto found = shapes->find(name);
  return found == shapes->end() ? nullptr : found->second;
}

// Equipment as heroes wear it, laid out without its wearer.
void addPiece(svg::Sketch& sketch, Wardrobe& wardrobe) {
  auto isA = [](const Wardrobe::Worn& piece, std::string_view kind) {
    return piece.shape.substr(0, piece.shape.find('-')) == kind;
  };
  auto drawAt = [&](const Wardrobe::Worn& piece, const std::string& place) {
    sketch.write("<g transform=\"" + place + "\">");
    piece.draw(sketch);
    sketch.write("</g>");
  };
  for (auto sleeve : {"translate(17 -49) scale(-1 1) rotate(38)", "translate(-16 -49) rotate(38)"})
    for (auto& piece : wardrobe.all())
      if (isA(piece, "arm")) drawAt(piece, sleeve);
  constexpr std::string_view stringAndArrow =
      R"(<path d="M-10 -44L-17 0L-10 44" fill="none" stroke="#fffbe8" stroke-width="2.6"/>)"
      R"(<path d="M-24 0H36" stroke="#40241a" stroke-width="7"/>)"
      R"(<path d="M-24 0H34" stroke="#f2cd9e" stroke-width="3"/>)"
      R"(<path d="M32 -8L46 0L32 8ZM-30 -7L-20 0L-30 7L-34 0Z" fill="#f6fbff" stroke="#2f4356" stroke-width="3"/>)";
  for (auto& piece : wardrobe.all()) {
    if (isA(piece, "arm") || isA(piece, "leg") || isA(piece, "back")) continue;
    if (isA(piece, "bow")) sketch.write(std::string(stringAndArrow));
    // A staff's first piece is its pole. It is drawn short, so that the head stays large.
    if (isA(piece, "staff") && &piece == &wardrobe.all().front()) drawAt(piece, "translate(0 -39) scale(1 .35)");
    else piece.draw(sketch);
  }
}

// Has no colour for skin and hair, so that those parts of a piece aren't seen.
const Wearer& nobody() {
  static const Wearer wearer = [] {
    Wearer wearer;
    for (char role : {'s', 'h'}) {
      for (char tone : {'1', '2', '3', '4'})
        wearer.colours[std::string{role, tone}] = {{"fill", "none"}, {"stop-color", "none"}};
      for (char line : {'o', 's'}) wearer.colours[std::string{role, line}] = {{"stroke", "none"}};
    }
    return wearer;
  }();
  return wearer;
}

// `alone`: without its tile.
svg::Sketch drawing(const data::Table::Row& row, bool alone) {
  svg::Dress dress;
  dress.file = &svg::file("icons/shapes.svg");
  for (std::size_t i = 0; i < 4; ++i) {
    const data::Piece colour = row.at(3 + i);
    if (!colour.empty() && !svg::colour(colour.text).starts_with('#'))
      colour.wrong("no colour " + std::string(colour.text));
    addIconTones(dress.colours, char('a' + i), colour.empty() ? "steel" : colour.text);
  }
  svg::Sketch sketch;
  std::vector<std::unique_ptr<Wardrobe>> wardrobes;  // kept until the end: the sketch tells dresses by address
  const auto layers = row.at(2).words();
  const bool tile = !alone && std::any_of(layers.begin(), layers.end(), [](auto& layer) { return layer == "tile"; });
  const bool numbered = !row.key().empty() && row.key().text[0] >= '0' && row.key().text[0] <= '9';
  sketch.write("<g stroke-linejoin=\"round\" stroke-linecap=\"round\"");
  sketch.write(tile || !numbered ? ">" : " transform=\"translate(2.8 2.8) scale(.888)\">");
  for (auto& layer : layers) {
    if (alone && layer == "tile") continue;
    auto [name, place] = layer.cut('@');
    double at[4] = {25, 25, 1, 0};  // x, y, scale, turn
    const auto numbers = place.split(',');
    for (std::size_t i = 0; i < numbers.size() && i < 4; ++i) at[i] = numbers[i].number();
    const auto placed = stage::Matrix::at(at[0], at[1], at[2], at[2], at[3]);
    if (name.text.starts_with("piece:")) {
      std::string look(name.text.substr(6));
      std::replace(look.begin(), look.end(), '.', ' ');
      auto& wardrobe = *wardrobes.emplace_back(std::make_unique<Wardrobe>(nobody()));
      wardrobe.putOn(look);
      if (wardrobe.all().empty()) name.wrong("no piece of equipment " + look);
      sketch.write("<g stroke-linejoin=\"miter\" stroke-linecap=\"butt\" " + svg::transform(placed) + '>');
      addPiece(sketch, wardrobe);
    } else {
      sketch.write("<g " + svg::transform(placed * stage::Matrix{1, 0, 0, 1, -25, -25}) + '>');
      if (const svg::Element* shape = shapeOf(name.text)) sketch.add(*shape, dress);
      else name.wrong("no shape " + std::string(name.text));
    }
    sketch.write("</g>");
  }
  sketch.write("</g>");
  return sketch;
}

const Index& rows() {
  static const auto* rows = new Index(indexed("icons/icons.tsv"));
  return *rows;
}

}  // namespace

void addIconTones(svg::Colours& colours, char role, std::string_view base) {
  auto known = std::find_if(std::begin(palette), std::end(palette), [&](auto& entry) { return entry.first == base; });
  if (known == std::end(palette)) {
    svg::addTones(colours, role, base);
    return;
  }
  const auto& tones = known->second;
  auto key = [&](char kind) { return std::string{role, kind}; };
  for (std::size_t i = 0; i < tones.size(); ++i)
    colours[key(char('1' + i))] = {{"fill", std::string(tones[i])}, {"stop-color", std::string(tones[i])}};
  colours[key('o')] = {{"stroke", std::string(tones[3])}};
  colours[key('s')] = {{"stroke", std::string(tones[1])}};
}

stage::Picture icon(int number) { return mark(std::to_string(number)); }

stage::Picture emblem(int number) {
  auto row = rows().find(std::to_string(number));
  if (row == rows().end()) return icon(number);
  return stage::Picture::made("emblem " + row->first, [&] { return drawing(*row->second, true).text("0 0 50 50"); });
}

std::string emblemShapes(int number, const std::string& idPrefix) {
  auto row = rows().find(std::to_string(number));
  if (row == rows().end()) {
    stage::log("icons: nothing is called ", number);
    return {};
  }
  return drawing(*row->second, true).inner(idPrefix);
}

stage::Picture mark(std::string_view name) {
  auto row = rows().find(name);
  if (row == rows().end()) {
    stage::log("icons: nothing is called ", name);
    return {};
  }
  return stage::Picture::made("icon " + row->first, [&] { return drawing(*row->second, false).text("0 0 50 50"); });
}

bool hasMark(std::string_view name) { return rows().contains(name); }

void drawChip(stage::Canvas& canvas, std::string_view name, Change change, const std::string& number) {
  using stage::rgb;
  stage::Colour ground = rgb(0x2b2a4c);
  if (change == Change::rises) ground = rgb(0x2f6b45);
  if (change == Change::falls) ground = rgb(0x8a2c3c);
  canvas.fill({0, 0, 22, 22}, rgb(0x1c1a38), 5);
  canvas.fill({1.5, 1.5, 19, 19}, ground, 3.8);
  const bool numberBelow = change != Change::none && !number.empty();  // then the number has a line of its own
  if (numberBelow) {
    canvas.picture(mark(name), stage::Matrix::at(3.5, 0.2, 0.3, 0.3));
    canvas.fill({1, 13.5, 20, 7.5}, rgb(0x1c1a38), 3);
  } else {
    canvas.picture(mark(name), stage::Matrix::at(1.5, 1.5, 0.38, 0.38));
  }
  if (change != Change::none) {
    static const auto arrow = stage::Picture::made(
        R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="-5 -5 10 10">)"
        R"(<path d="M0 -3.6L3.8 0.4H1.5V3.6H-1.5V0.4H-3.8Z" fill="#fff" stroke="#1c1a38" stroke-width="1.4" )"
        R"(stroke-linejoin="round"/></svg>)");
    const bool up = change == Change::rises;
    canvas.picture(arrow, stage::Matrix::at(4.6, up && !numberBelow ? 5 : 17, 1, up ? 1 : -1));
  }
  if (number.empty()) return;
  canvas.push(stage::Matrix::at(numberBelow ? 21.5 : 22.5, numberBelow ? 10.5 : 9.5));
  stage::drawText(canvas, number,
                  {.size = numberBelow ? 9.5 : 11,
                   .colour = rgb(0xfff8e4),
                   .outline = rgb(0x1c1a38),
                   .outlineWidth = 1.6,
                   .align = stage::TextStyle::right});
  canvas.pop();
}

}  // namespace anim
