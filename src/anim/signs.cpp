#include "anim/signs.h"

#include <algorithm>
#include <map>

#include "anim/figure.h"
#include "anim/icon_art.h"
#include "anim/wardrobe.h"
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
    for (auto& [name, row] : indexed("figures/signs.tsv")) {
      Piece& piece = (*pieces)[name];
      piece.first = (*row)["first"].whole(1);
      piece.kind = (*row)["as"].text, piece.darkDouble = (*row)["double"].text;
      for (auto& word : (*row)["shows"].words()) {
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

// Words on a board, in two lines.
bool drawWords(stage::Canvas& canvas, const std::string& key) {
  static const auto* words = new Index(indexed("figures/words.tsv"));
  auto row = words->find(key);
  if (row == words->end()) return false;
  std::string text(row->second->at(std::size_t(1 + language())).text);
  std::replace(text.begin(), text.end(), '|', '\n');
  stage::TextStyle style{.size = 17,
                         .colour = stage::rgb(0xfff8e4),
                         .align = stage::TextStyle::centre,
                         .width = 62,
                         .lineHeight = 1.1,
                         .shrinkTo = 38};
  canvas.push(Matrix::at(-31, -stage::measureText(text, style).height / 2));
  stage::drawText(canvas, text, style);
  canvas.pop();
  return true;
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
  int most = int(piece.shows.size()),
      which = frame > 0 ? std::clamp(frame - piece.first, 0, most - 1) : stage::looks.below(most);
  return {piece.kind, piece.shows[std::size_t(which)]};
}

void drawSign(stage::Canvas& canvas, const Sign& sign) {
  if (!sign) return;
  if (sign.kind == "circle")
    return canvas.picture(pieceAlone(sign.what + (sign.what == "circle-2" ? " sun" : " violet")));
  double x = 0, y = -45, scale = 0.86;
  std::string base = "bubble-" + sign.kind;
  if (sign.kind == "board") base = "board-arch earth #8a5a34 leaf", x = 1, y = -54, scale = 0.84;
  if (sign.kind == "news") base = "item-news", x = -43, y = -14, scale = 0.62;
  canvas.picture(pieceAlone(base));
  canvas.push(Matrix::at(x, y, scale, scale));
  if (std::isdigit(static_cast<unsigned char>(sign.what[0])))
    canvas.picture(emblem(std::atoi(sign.what.c_str())), Matrix{1, 0, 0, 1, -25, -25});
  else if (!drawWords(canvas, sign.what)) canvas.picture(pieceAlone(sign.what));
  canvas.pop();
}

}  // namespace anim
