// The one reader for content: tables (tab-separated, the first line names the columns) and indented records. Lines that
// begin with # are comments. Mistakes are logged once each, as "file:line: what"; any of them fails the build.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace data {

void mistake(std::string_view file, int line, const std::string& what);
// For files that aren't read by lines: `place` counts bytes from the beginning of the file.
void mistakeAt(const std::string& file, std::size_t place, const std::string& what);
// For what is only unfinished, such as a missing translation.
void reportUnfinished(std::string_view file, int line, const std::string& what);
const std::vector<std::string>& mistakes();
const std::vector<std::string>& unfinished();

// A piece of content with its file and line, so that any code that reads it can report a mistake there. The text points
// into the packed content, which lives as long as the program.
struct Piece {
  std::string_view text, file;
  int line = 0;

  bool empty() const { return text.empty(); }
  bool operator==(std::string_view other) const { return text == other; }
  void wrong(const std::string& what) const { mistake(file, line, what); }

  // Numbers may be fractions, kept as exact as a double can: "28/3".
  double number(double ifEmpty = 0) const;
  int whole(int ifEmpty = 0) const;
  // "10/20/30" has one value for each level.
  std::vector<double> levels() const;
  std::vector<int> wholeLevels() const;

  std::vector<Piece> split(char at) const;
  std::vector<Piece> words() const { return split(' '); }
  // "fire=20" -> "fire", "20"; without the sign the second is empty.
  std::pair<Piece, Piece> cut(char at) const;
  // "attack3 x2: pound:28/2" -> "attack3 x2", "pound:28/2": at the first colon with a blank behind it.
  std::pair<Piece, Piece> cutHead() const;
  Piece part(std::string_view of) const { return {of, file, line}; }
};

// A table's rows by the names of their columns: for (auto& row : Table("items.tsv")) row["cost"].whole();
class Table {
 public:
  class Row {
   public:
    Piece operator[](std::string_view column) const;
    // The record's key: the first column.
    Piece key() const { return at(0); }
    Piece at(std::size_t column) const;
    std::size_t size() const { return cells.size(); }

   private:
    friend class Table;
    const Table* table = nullptr;
    std::vector<std::string_view> cells;
    int line = 0;
  };

  explicit Table(const std::string& file);
  Table(const Table&) = delete;
  auto begin() const { return rows.begin(); }
  auto end() const { return rows.end(); }
  std::size_t size() const { return rows.size(); }

 private:
  std::string_view file;
  std::vector<std::string_view> columns;
  std::vector<Row> rows;
};

// A line of an indented file: its text without the blanks in front, and how many there were. A line that is indented by
// four or more goes on with the one before.
struct Line : Piece {
  int indent = 0;
};
std::vector<Line> lines(const std::string& file);

}  // namespace data
