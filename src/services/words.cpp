/*
 * Cleans, splits, encodes and reads texts for the services. The functions keep no state and return
 * new values. Texts count as UTF-8 but are handled byte by byte, so only shortened() and the wide
 * blank take notice of longer characters. Odd input gives a plain fallback, such as the unchanged
 * text, an empty one or 0.
 */
#include "services/words.h"

#include <iconv.h>

#include <algorithm>
#include <cstring>

namespace StringUtils {
namespace {

// The UTF-8 bytes as they are if the character set is unknown or lacks a character.
std::string bytesIn(const std::string& text, const std::string& characterSet) {
  const iconv_t change = iconv_open(characterSet.c_str(), "UTF-8");
  if (change == iconv_t(-1)) return text;
  // iconv wants a writable pointer, hence the copy. There is room for four bytes per byte of input
  // and a few more.
  std::string from = text, to(4 * text.size() + 8, 0);
  char *in = from.data(), *out = to.data();
  std::size_t left = from.size(), room = to.size();
  // A character that can't be converted makes the call fail. The whole original then goes back,
  // not the half that was done.
  const bool done = iconv(change, &in, &left, &out, &room) != std::size_t(-1);
  iconv_close(change);
  // iconv has lowered room to the bytes left over.
  to.resize(to.size() - room);
  return done ? to : text;
}

}  // namespace

// "--a b!" becomes "a b". Bytes of letters outside ASCII are stripped, too, so a purely Chinese
// text ends up empty.
std::string Trim(std::string_view text) {
  const auto isLetter = [](char c) { return isAlphanumeric(c) || c == '_'; };
  while (!text.empty() && !isLetter(text.front())) text.remove_prefix(1);
  while (!text.empty() && !isLetter(text.back())) text.remove_suffix(1);
  return std::string(text);
}

std::string getValidString(std::string_view text) {
  // The wide blank of Chinese keyboards counts, too.
  constexpr std::string_view wide = "\u3000";
  // Repeats until a round removes nothing, because both kinds of blank may alternate: space, wide
  // blank, space takes two rounds and a third to notice the end.
  for (std::size_t before = 0; before != text.size();) {
    before = text.size();
    while (!text.empty() && std::strchr(" \t\r\n\f\v", text.front())) text.remove_prefix(1);
    while (!text.empty() && std::strchr(" \t\r\n\f\v", text.back())) text.remove_suffix(1);
    if (text.starts_with(wide)) text.remove_prefix(wide.size());
    if (text.ends_with(wide)) text.remove_suffix(wide.size());
  }
  return std::string(text);
}

std::string formate(std::string text, const std::vector<std::string>& values) {
  for (std::size_t i = 0; i < values.size(); ++i) {
    const std::string place = "{" + std::to_string(i) + "}";
    // The search goes on behind the inserted value, or a value containing its own mark would be
    // replaced for ever. "{0}{1}" with "{1}" and "x" gives "xx".
    for (auto at = text.find(place); at != text.npos; at = text.find(place, at + values[i].size()))
      text.replace(at, place.size(), values[i]);
  }
  return text;
}

bool isNumberString(std::string_view text) { return std::all_of(text.begin(), text.end(), isNumber); }
bool isAlphabetString(std::string_view text) { return std::all_of(text.begin(), text.end(), isAlphabet); }
bool isAlphanumericString(std::string_view text) { return std::all_of(text.begin(), text.end(), isAlphanumeric); }

// The first and last characters are dropped unseen, and all quotes as well. A comma splits even
// inside quotes, and "[]" gives one empty part, not none.
std::vector<std::string> getJsonArray(std::string_view text) {
  std::vector<std::string> parts(1);
  if (text.size() < 3) return parts;
  for (char c : text.substr(1, text.size() - 2)) {
    if (c == ',') parts.emplace_back();
    else if (c != '"') parts.back() += c;
  }
  return parts;
}

// Nothing without a colon, an empty text for "a:", and "b" for "a:b:c".
std::optional<std::string> getJsonPairValue(std::string_view text) {
  const auto colon = text.find(':');
  if (colon == text.npos) return {};
  text.remove_prefix(colon + 1);
  return std::string(text.substr(0, text.find(':')));
}

std::string stringEncode(const std::string& text, const std::string& characterSet) {
  std::string out;
  for (const char c : bytesIn(text, characterSet)) {
    constexpr char digits[] = "0123456789ABCDEF";
    // A plain char may be negative and would then index outside the digits.
    const auto byte = static_cast<unsigned char>(c);
    // The test for zero is needed because strchr also finds the end of its list. A space becomes
    // %20.
    if (isAlphanumeric(c) || (c && std::strchr("@*_+-./", c))) out += c;
    else out += {'%', digits[byte >> 4], digits[byte & 15]};
  }
  return out;
}

// Each level adds "|__" to the indent: an object whose member a is 1 gives a line break and then
// "|__a=>1 (n)".
std::string getObjectString(const stage::Json& value, const std::string& indent) {
  using Kind = stage::Json::Kind;
  switch (value.kind()) {
    case Kind::Array:
    case Kind::Object: {
      std::string out = "\n";
      for (std::size_t i = 0; i < value.size(); ++i) {
        const std::string deeper = indent + "|__";
        out += deeper + (value.isObject() ? value.names()[i] : std::to_string(i)) + "=>" +
               getObjectString(value.at(i), deeper);
      }
      return out;
    }
    case Kind::Number:
      return value.write() + " (n)\n";
    case Kind::Text:
      return value.text() + " (s)\n";
    case Kind::Bool:
      return value.write() + " (b)\n";
    case Kind::Null:
      break;
  }
  return value.write() + " (e)\n";
}

std::string written(const stage::Json& value) { return value.isNumber() ? value.write() : value.text(); }

int number(const stage::Json& value) {
  if (!value.isText()) return value.whole();
  const std::string text = value.text();
  char* end = nullptr;
  const double number = std::strtod(text.c_str(), &end);
  // The text has to be a number to its end: "12" gives 12, but "12a" gives 0.
  return *end ? 0 : stage::Json(number).whole();
}

std::string shortened(std::string text, std::size_t letters) {
  std::size_t count = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if ((text[i] & 0xC0) == 0x80) continue;  // a further byte of the same letter
    // Cuts only where a letter begins, so no character is split. With 2 letters, "abc" becomes
    // "ab…" and "ab" stays.
    if (count == letters) return text.substr(0, i) + "…";
    ++count;
  }
  return text;
}

}  // namespace StringUtils
