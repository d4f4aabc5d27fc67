/*
 * Turns a table row and a frame number into a kind and a motif, and draws the two as a base
 * picture with an icon, a text or a shape on top. What signOf returns goes to drawSign, which
 * draws nothing for an empty sign. Both tables are read on first use and then kept. Snores and
 * breathing depend on their arguments alone, so the caller's clock drives them.
 */
#include "anim/signs.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "anim/icon_art.h"
#include "anim/wardrobe.h"
#include "data/reader.h"
#include "data/texts.h"
#include "stage/chance.h"
#include "stage/log.h"
#include "stage/text.h"

namespace anim {

using stage::Matrix;

namespace {

struct Piece {
  int first;  // the frame of the first choice
  std::string kind, darkDouble;
  std::vector<std::string> shows;
};

const std::map<std::string, Piece, std::less<>>& pieces() {
  static const auto* all = [] {
    auto* pieces = new std::map<std::string, Piece, std::less<>>;
    for (auto& row : data::Table("figures/signs.tsv")) {
      Piece& piece = (*pieces)[std::string(row.key().text)];
      piece.first = row["first"].whole(1);
      piece.kind = row["as"].text;
      piece.darkDouble = row["double"].text;
      // Only a word that begins with a digit is a range: "178-188" becomes eleven numbers, while
      // "glyph-moon" stays one shape in spite of its dash.
      for (auto& word : row["shows"].words()) {
        auto [from, to] = word.cut('-');
        if (!to.empty() && std::isdigit(static_cast<unsigned char>(from.text[0])))  // "178-188"
          for (int number = from.whole(); number <= to.whole(); ++number) piece.shows.push_back(std::to_string(number));
        else piece.shows.emplace_back(word.text);
      }
    }
    return pieces;
  }();
  return *all;
}

const Index& boardTexts() {
  static const auto* rows = new Index(indexed("figures/words.tsv"));
  return *rows;
}

// A text of boardTexts() in the current language, in two lines.
void writeOnBoard(stage::Canvas& canvas, const data::Table::Row& row) {
  std::string text(row.at(std::size_t(1 + language())).text);
  std::replace(text.begin(), text.end(), '|', '\n');
  stage::TextStyle style{.size = 17,
                         .colour = stage::rgb(0xfff8e4),
                         .align = stage::TextStyle::centre,
                         .width = 62,
                         .lineHeight = 1.1,
                         .shrinkTo = 38};
  // Half the width of 62 to the left and half the measured height up, so that the text is centred
  // on the origin.
  canvas.push(Matrix::at(-31, -stage::measureText(text, style).height / 2));
  stage::drawText(canvas, text, style);
  canvas.pop();
}

}  // namespace

Sign signOf(std::string_view name, int frame, bool darkDouble) {
  auto found = pieces().find(name);
  if (found == pieces().end() || found->second.shows.empty()) {
    if (name != "-") stage::log("signs: no piece ", name);
    return {};
  }
  const Piece& piece = found->second;
  if (darkDouble && piece.darkDouble == "hidden") return {};
  if (darkDouble && piece.darkDouble != "-") return {piece.kind, piece.darkDouble};
  const int most = int(piece.shows.size());
  // With first = 3 and four choices, frame 5 gives index 2 and frame 9 stays on the last, index 3.
  // Clamping needs at least one choice, which the check at the top ensures.
  const int which = frame > 0 ? std::clamp(frame - piece.first, 0, most - 1) : stage::looks.below(most);
  return {piece.kind, piece.shows[std::size_t(which)]};
}

void drawSign(stage::Canvas& canvas, const Sign& sign) {
  if (!sign) return;
  if (sign.kind == "circle") {
    canvas.picture(pieceAlone(sign.what + (sign.what == "circle-2" ? " sun" : " violet")));
    return;
  }
  double x = 0, y = -45, scale = 0.86;
  std::string base = "bubble-" + sign.kind;
  if (sign.kind == "board") {
    base = "board-arch earth #8a5a34 leaf";
    x = 1;
    y = -54;
    scale = 0.84;
  }
  if (sign.kind == "news") {
    base = "item-news";
    x = -43;
    y = -14;
    scale = 0.62;
  }
  canvas.picture(pieceAlone(base));
  canvas.push(Matrix::at(x, y, scale, scale));
  // The order decides: a leading digit means an icon, then the table of texts is asked, and the
  // rest are shapes. There is a first character to look at, because an empty `what` has already
  // returned.
  if (std::isdigit(static_cast<unsigned char>(sign.what[0])))
    canvas.picture(emblem(std::atoi(sign.what.c_str())), Matrix{1, 0, 0, 1, -25, -25});
  else if (auto row = boardTexts().find(sign.what); row != boardTexts().end()) writeOnBoard(canvas, *row->second);
  else canvas.picture(pieceAlone(sign.what));
  canvas.pop();
}

void drawSnores(stage::Canvas& canvas, stage::Point head, double since, double size, double mirrored) {
  static const auto letter =
      stage::Picture::made(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="-16 -16 32 32">)"
                           R"(<g fill="none" stroke-linejoin="round" stroke-linecap="round">)"
                           R"(<path d="M-8 -9 L8 -9 L-8 9 L8 9" stroke="#34518a" stroke-width="10"/>)"
                           R"(<path d="M-8 -9 L8 -9 L-8 9 L8 9" stroke="#fffdf0" stroke-width="5"/></g></svg>)");
  // One rise takes 3 * 24 = 72 ticks and then starts again. At since = 60 the letters are 60, 36
  // and 12 ticks old, so 5/6, 1/2 and 1/6 of the way up.
  constexpr int letters = 3, apart = 24;
  canvas.push(Matrix::at(head.x, head.y, size, size));
  for (int i = 0; i < letters; ++i) {
    const double age = since - i * apart;
    if (age < 0) break;
    const double way = std::fmod(age / (letters * apart), 1), grown = 0.5 + 0.9 * way;
    // The opacity is full after a sixth of the way and fades over the last third.
    canvas.picture(letter,
                   Matrix::at(8 + 34 * way + 6 * std::sin(way * 9), -10 - 84 * way, grown * mirrored, grown,
                              12 * std::sin(way * 7)),
                   {float(std::min({1.0, way * 6, (1 - way) * 3}))});
  }
  canvas.pop();
}

Matrix breath(double now) {
  // One breath takes 2 * pi * 19, about 119 ticks. At its fullest the figure is 1.025 times as
  // tall and 0.9875 times as wide; the origin does not move.
  const double deep = 0.025 * std::sin(now / 19);
  return Matrix::at(0, 0, 1 - deep / 2, 1 + deep);
}

}  // namespace anim
