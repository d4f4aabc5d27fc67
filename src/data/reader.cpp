#include "data/reader.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <set>

#include "stage/content.h"
#include "stage/log.h"

namespace data {

static std::vector<std::string> mistakesTold, unfinishedTold;

// Keeps the names of files as long as the program runs, since pieces of content point to them.
static std::string_view keep(const std::string& name) {
  static std::set<std::string> names;
  return *names.insert(name).first;
}

static std::string told(std::string_view file, int line, const std::string& what) {
  return "content/" + std::string(file) + ":" + std::to_string(line) + ": " + what;
}

void mistake(std::string_view file, int line, const std::string& what) {
  const std::string text = told(file, line, what);
  if (std::find(mistakesTold.begin(), mistakesTold.end(), text) != mistakesTold.end()) return;
  mistakesTold.push_back(text);
  stage::log(text);
}
void mistakeAt(const std::string& file, std::size_t place, const std::string& what) {
  const std::string_view before = stage::content(file).substr(0, place);
  mistake(file, 1 + int(std::count(before.begin(), before.end(), '\n')), what);
}
void reportUnfinished(std::string_view file, int line, const std::string& what) {
  unfinishedTold.push_back(told(file, line, what));
}
const std::vector<std::string>& mistakes() { return mistakesTold; }
const std::vector<std::string>& unfinished() { return unfinishedTold; }

static bool read(std::string_view text, double& result) {
  if (text.starts_with('+')) text.remove_prefix(1);
  if (text == "inf") {
    result = std::numeric_limits<double>::infinity();
    return true;
  }
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), result);
  return error == std::errc() && end == text.data() + text.size();
}

double Piece::number(double ifEmpty) const {
  if (empty()) return ifEmpty;
  auto slash = text.find('/');
  double result = 0, by = 1;
  if (!read(text.substr(0, slash), result) || (slash != text.npos && !read(text.substr(slash + 1), by)) || by == 0) {
    wrong("\"" + std::string(text) + "\" is no number");
    return ifEmpty;
  }
  return result / by;
}

int Piece::whole(int ifEmpty) const {
  if (empty()) return ifEmpty;
  int result = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), result);
  if (error == std::errc() && end == text.data() + text.size()) return result;
  wrong("\"" + std::string(text) + "\" is no whole number");
  return ifEmpty;
}

std::vector<double> Piece::levels() const {
  std::vector<double> result;
  for (auto& part : split('/')) result.push_back(part.number());
  return result;
}

std::vector<int> Piece::wholeLevels() const {
  std::vector<int> result;
  for (auto& part : split('/')) result.push_back(part.whole());
  return result;
}

// Between two separators there may be an empty piece, but several blanks count as one.
std::vector<Piece> Piece::split(char at) const {
  std::vector<Piece> result;
  for (std::string_view rest = text; !rest.empty();) {
    auto end = at == ' ' ? rest.find_first_of(" \n") : rest.find(at);
    if (end || at != ' ') result.push_back(part(rest.substr(0, end)));
    if (end == rest.npos) break;
    rest.remove_prefix(end + 1);
    if (rest.empty() && at != ' ') result.push_back(part(rest));
  }
  return result;
}

std::pair<Piece, Piece> Piece::cut(char at) const {
  auto place = text.find(at);
  if (place == text.npos) return {*this, part({})};
  return {part(text.substr(0, place)), part(text.substr(place + 1))};
}

std::pair<Piece, Piece> Piece::cutHead() const {
  for (auto colon = text.find(':'); colon != text.npos; colon = text.find(':', colon + 1)) {
    auto rest = text.substr(colon + 1);
    if (!rest.empty() && rest[0] != ' ' && rest[0] != '\n') continue;
    rest.remove_prefix(std::min(rest.find_first_not_of(" \n"), rest.size()));
    return {part(text.substr(0, colon)), part(rest)};
  }
  return {part({}), *this};
}

// Calls see(line, number) for each line that isn't a comment.
template <class See>
static void eachLine(std::string_view content, See see) {
  int number = 0;
  while (!content.empty()) {
    auto end = content.find('\n');
    auto line = content.substr(0, end);
    content.remove_prefix(end == content.npos ? content.size() : end + 1);
    ++number;
    if (!line.empty() && line[0] != '#') see(line, number);
  }
}

Table::Table(const std::string& name) : file(keep(name)) {
  auto cells = [](std::string_view line) {
    std::vector<std::string_view> result;
    for (;;) {
      auto end = line.find('\t');
      result.push_back(line.substr(0, end));
      if (end == line.npos) return result;
      line.remove_prefix(end + 1);
    }
  };
  eachLine(stage::content(name), [&](std::string_view line, int number) {
    if (columns.empty()) {
      columns = cells(line);
      return;
    }
    Row row;
    row.table = this;
    row.cells = cells(line);
    row.line = number;
    if (row.cells.size() > columns.size())
      mistake(file, number,
              std::to_string(row.cells.size()) + " cells, but only " + std::to_string(columns.size()) + " columns");
    rows.push_back(std::move(row));
  });
}

Piece Table::Row::at(std::size_t column) const {
  return {column < cells.size() ? cells[column] : std::string_view(), table->file, line};
}

Piece Table::Row::operator[](std::string_view column) const {
  for (std::size_t i = 0; i < table->columns.size(); ++i)
    if (table->columns[i] == column) return at(i);
  mistake(table->file, 1, "no column " + std::string(column));
  return {{}, table->file, line};
}

std::vector<Line> lines(const std::string& name) {
  std::string_view file = keep(name);
  std::vector<Line> result;
  eachLine(stage::content(name), [&](std::string_view text, int number) {
    auto first = text.find_first_not_of(' ');
    if (first == text.npos || text[first] == '#') return;
    auto last = text.find_last_not_of(' ');
    if (first >= 4 && !result.empty()) {
      auto& whole = result.back().text;
      whole = {whole.data(), std::size_t(text.data() + last + 1 - whole.data())};
      return;
    }
    Line line;
    line.text = text.substr(first, last + 1 - first);
    line.file = file;
    line.line = number;
    line.indent = int(first);
    result.push_back(line);
  });
  return result;
}

}  // namespace data
