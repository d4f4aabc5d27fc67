#include "services/marked_text.h"

#include <algorithm>

#include "data/texts.h"
#include "interface/panels.h"
#include "services/words.h"

namespace {

// Characters and line breaks: an endless text from a service must not freeze the game.
constexpr std::size_t longest = 2000, mostBreaks = 40;

// The value of an attribute, with or without quotation marks.
std::string valueOf(std::string_view mark, std::string_view name) {
  auto at = lowerCase(mark).find(" " + std::string(name) + "=");
  if (at == mark.npos) return {};
  mark.remove_prefix(at + name.size() + 2);
  const char quote = mark.empty() ? 0 : mark[0];
  if (quote != '"' && quote != '\'') return std::string(mark.substr(0, mark.find(' ')));
  mark.remove_prefix(1);
  return std::string(mark.substr(0, mark.find(quote)));
}

// Takes the first character off the text; "&amp;" and the like count as one.
char character(std::string_view& text) {
  static constexpr std::pair<std::string_view, char> known[] = {{"&lt;", '<'},   {"&gt;", '>'},    {"&amp;", '&'},
                                                                {"&quot;", '"'}, {"&apos;", '\''}, {"&#39;", '\''},
                                                                {"&nbsp;", ' '}};
  for (auto& [name, letter] : known)
    if (text.starts_with(name)) {
      text.remove_prefix(name.size());
      return letter;
    }
  const char letter = text[0];
  text.remove_prefix(1);
  return letter;
}

}  // namespace

MarkedText::MarkedText(std::string_view marked, const stage::TextStyle& style) : style(style) {
  read(marked.substr(0, 16 * longest));
  text = StringUtils::shortened(text, longest);
  for (Link& link : links) addAreas(link);
}

void MarkedText::read(std::string_view marked) {
  std::vector<stage::TextPart> open;  // <font> tags not closed yet
  std::size_t line = std::string::npos, breaks = 0;
  auto breakLine = [&] {
    ++breaks;
    if (breaks <= mostBreaks) text += '\n';
  };
  auto close = [&](const std::string& name) {
    if (name == "/font" && !open.empty()) {
      open.back().to = text.size();
      colours.push_back(open.back());
      open.pop_back();
    } else if (name == "/u" && line != text.npos) {
      underlined.emplace_back(line, text.size());
      line = text.npos;
    } else if (name == "/a" && !links.empty() && !links.back().to) {
      links.back().to = text.size();
    }
  };
  while (!marked.empty()) {
    const auto end = marked[0] == '<' ? marked.find('>') : marked.npos;
    if (end == marked.npos) {
      const char letter = character(marked);
      if (letter == '\n') breakLine();
      else text += letter;
      continue;
    }
    const std::string_view mark = marked.substr(1, end - 1);
    marked.remove_prefix(end + 1);
    const std::string name = lowerCase(mark.substr(0, mark.find_first_of(" /", 1)));
    if (name == "br") {
      breakLine();
    } else if (name == "u") {
      line = std::min(line, text.size());
    } else if (name == "a") {
      close("/a");
      links.push_back({text.size(), 0, valueOf(mark, "href")});
    } else if (name == "font") {
      const std::string colour = valueOf(mark, "color");
      const bool whole = colour.size() == 7 && colour[0] == '#' &&
                         colour.find_first_not_of("0123456789abcdefABCDEF", 1) == colour.npos;
      open.push_back({text.size(), 0,
                      whole ? stage::rgb(std::uint32_t(std::strtoul(colour.c_str() + 1, nullptr, 16))) : style.colour});
    } else {
      close(name);
    }
  }
  for (auto* name : {"/a", "/u"}) close(name);
  while (!open.empty()) close("/font");
}

void MarkedText::addAreas(Link& link) {
  link.area = &make<Clip>("link" + std::to_string(&link - links.data()));
  for (const stage::Box& box : stage::textBoxes(text, style, link.from, link.to)) {
    auto& part = link.area->make<Clip>();
    part.hitBox = box;
    part.onClick = [this, where = link.where] {
      if (auto run = onLink) run(where);
    };
  }
}

void MarkedText::draw(stage::Canvas& canvas) const {
  std::vector<stage::TextPart> parts;  // the first one that holds a letter counts
  std::vector<std::pair<std::size_t, std::size_t>> lines = underlined;
  for (const Link& link : links) {
    const bool over = std::any_of(link.area->children().begin(), link.area->children().end(),
                                  [](auto& part) { return kit::pointed(*part); });
    parts.push_back({link.from, link.to, over ? kit::gold : kit::rune});
    lines.emplace_back(link.from, link.to);
  }
  parts.insert(parts.end(), colours.begin(), colours.end());
  stage::drawText(canvas, text, style, parts);
  for (auto& [from, to] : lines) {
    stage::Colour colour = style.colour;
    for (auto part = parts.rbegin(); part != parts.rend(); ++part)
      if (part->from <= from && part->to >= to) colour = part->colour;
    for (const stage::Box& box : stage::textBoxes(text, style, from, to)) {
      const double size = box.height / style.lineHeight;
      canvas.fill({box.x, box.y + box.height / 2 + size * 0.6, box.width, std::max(1.0, size * 0.11)}, colour, 1);
    }
  }
}
