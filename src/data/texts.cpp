/*
 * Reads all text files into one map at the first lookup and answers from it by key and language.
 * Lookups without a language use the current one, which setLanguage() changes. Missing texts are
 * reported with the file they probably belong in, and small helpers fill in values, join names and
 * make small letters.
 */
#include "data/texts.h"

#include <algorithm>
#include <set>
#include <unordered_map>

#include "data/reader.h"
#include "stage/content.h"
#include "stage/log.h"

namespace {

int current = CHINESE;
// In the order of Language, whose values index it; the names head the columns of the files.
constexpr std::string_view COLUMNS[LANGUAGES] = {"zh", "en", "es", "pt", "de", "fr"};

const std::unordered_map<std::string_view, Texts>& all() {
  static const auto texts = [] {
    std::unordered_map<std::string_view, Texts> result;
    result.reserve(4096);
    for (auto& name : stage::contentIn("texts")) {
      data::Table table("texts/" + name);
      for (auto& row : table) {
        // A key that stands twice is reported, and its later cells overwrite the earlier ones.
        auto [place, isNew] = result.try_emplace(row.key().text);
        if (!isNew) row.key().wrong("the text " + std::string(row.key().text) + " stands here twice");
        if (row.size() <= LANGUAGES) row.key().wrong("a tab is missing: there is one before each language");
        // English has to be read before it can stand in for Chinese, which comes first, hence a
        // second loop. A cell with - isn't empty, so that loop leaves it alone.
        for (int i = 0; i < LANGUAGES; ++i) {
          auto cell = row[COLUMNS[i]];
          if (cell == "-") continue;  // empty on purpose
          place->second[i] = cell.text;
          if (cell.empty())
            data::reportUnfinished(cell.file, cell.line,
                                   std::string(row.key().text) + " is missing in " + std::string(COLUMNS[i]));
        }
        // Until it is translated, English stands in.
        for (int i = 0; i < LANGUAGES; ++i)
          if (row[COLUMNS[i]].empty()) place->second[i] = place->second[ENGLISH];
      }
    }
    return result;
  }();
  return texts;
}

// The file in which a missing text belongs: the one with most keys that begin with the same word.
std::string fileOf(std::string_view key) {
  // For shop.price this is "shop." with its dot. A key without a dot gives an empty beginning,
  // which fits every key, so the largest file wins.
  auto kind = key.substr(0, key.find('.') + 1);
  std::string best = "texts";
  long most = 0;
  for (auto& name : stage::contentIn("texts")) {
    data::Table table("texts/" + name);
    auto here = std::count_if(table.begin(), table.end(), [&](auto& row) { return row.key().text.starts_with(kind); });
    if (here > most) {
      most = here;
      best = "texts/" + name;
    }
  }
  return best;
}

}  // namespace

int language() { return current; }
// A number out of range, such as the -1 of languageNamed(), means Chinese.
void setLanguage(int number) { current = number >= 0 && number < LANGUAGES ? number : int(CHINESE); }

int languageNamed(std::string_view name) {
  const auto* found = std::find(std::begin(COLUMNS), std::end(COLUMNS), name.substr(0, name.find_first_of("_.@")));
  return found == std::end(COLUMNS) ? -1 : int(found - COLUMNS);
}

bool hasText(std::string_view key) { return all().count(key); }
const std::string& text(std::string_view key) { return text(key, current); }

// The language must be in range, as it is used as an index unchecked. The reference stays good
// while the program runs: the map and the set of missing keys are both static.
const std::string& text(std::string_view key, int language) {
  auto found = all().find(key);
  if (found != all().end()) return found->second[language];
  // Logged once. The key itself is shown, so that players can report it.
  static std::set<std::string, std::less<>> missing;
  auto known = missing.find(key);
  if (known == missing.end()) {
    known = missing.emplace(key).first;
    stage::log("no text ", key);
  }
  return *known;
}

Texts texts(std::string_view key) {
  Texts result;
  for (int i = 0; i < LANGUAGES; ++i) result[i] = text(key, i);
  return result;
}

Texts texts(std::string_view key, const data::Piece& record) {
  // Asked first, because text() would put the key itself in all six languages; here they stay
  // empty.
  if (hasText(key)) return texts(key);
  reportMissing(key, record);
  return Texts();
}

void reportMissing(std::string_view key, const data::Piece& record) {
  record.wrong("there is no text " + std::string(key) + " in " + fileOf(key));
}

std::string text(std::string_view key, std::initializer_list<std::string_view> values) {
  return fill(text(key), values);
}

std::string listed(const std::vector<std::string>& names) {
  const std::string comma = language() == CHINESE ? "、" : ", ";
  std::string list;
  for (auto& name : names) {
    if (!list.empty()) list += comma;
    list += name;
  }
  return list;
}

std::string fill(std::string_view pattern, std::initializer_list<std::string_view> values) {
  std::string result;
  for (std::size_t i = 0; i < pattern.size(); ++i) {
    // Takes one digit, so {1} to {9}. With two values, {3} is left as written, and braces inside a
    // value aren't replaced in turn.
    const bool braces = i + 2 < pattern.size() && pattern[i] == '{' && pattern[i + 2] == '}';
    const int number = braces ? pattern[i + 1] - '0' : 0;
    if (number >= 1 && number <= int(values.size())) {
      result += values.begin()[number - 1];
      i += 2;
    } else {
      result += pattern[i];
    }
  }
  return result;
}

// Works on UTF-8 bytes and keeps the length: É, C3 89, becomes é, C3 A9.
std::string lowerCase(std::string_view text) {
  std::string result(text);
  for (std::size_t i = 0; i < result.size(); ++i) {
    auto c = (unsigned char)result[i];
    if (c >= 'A' && c <= 'Z') {
      result[i] = char(c + 32);
    } else if (c == 0xC3 && i + 1 < result.size()) {
      // À to Þ are the bytes C3 80 to C3 9E, their small letters lie 32 behind; × in between is no letter.
      ++i;
      auto next = (unsigned char)result[i];
      if (next >= 0x80 && next <= 0x9E && next != 0x97) result[i] = char(next + 32);
    }
  }
  return result;
}
