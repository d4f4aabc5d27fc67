/*
 * Turns text into Json values and back, and looks up and changes their parts. Parsing lets
 * nlohmann's SAX reader call a Builder, which keeps the open containers on a stack and hands each
 * finished one to its parent. Writing walks the value recursively and leaves the escaping of
 * strings to the same library. An object is a pair of parallel vectors, keys and items, so
 * whatever changes one must change the other at the same index.
 */
#include "stage/json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <nlohmann/json.hpp>

namespace stage {
namespace {

// Lookups that miss return a reference to this null, so a chain of them needs no checks and
// creates no entries.
const Json nothing;
constexpr std::size_t deepest = 100;
// Each new key is compared with all before it, which takes quadratic time. A save has some hundred.
constexpr std::size_t mostKeys = 2000;

// Builds the value while the text is read.
class Builder {
 public:
  Json result;
  std::size_t broken = 0;

  bool null() { return place(nullptr); }
  bool boolean(bool value) { return place(value); }
  bool number_integer(std::int64_t value) { return place(value); }
  bool number_unsigned(std::uint64_t value) { return place(value); }
  bool number_float(double value, const std::string&) { return place(value); }
  bool string(std::string& value) { return place(std::move(value)); }
  bool binary(std::vector<std::uint8_t>&) { return false; }
  bool start_array(std::size_t) { return open(Json::array()); }
  bool start_object(std::size_t) { return open(Json::object()); }
  // The name waits in its object's level until the value is complete. A nested container gets a
  // level of its own, so its keys can't overwrite this one.
  bool key(std::string& name) {
    levels.back().key = std::move(name);
    return true;
  }
  bool end_array() { return close(); }
  bool end_object() { return close(); }
  bool parse_error(std::size_t place, const std::string&, const nlohmann::detail::exception&) {
    broken = place;
    return false;
  }

 private:
  struct Level {
    Json value;
    std::string key;
  };
  std::vector<Level> levels;

  // Puts a finished value where it belongs: into the innermost open container, or into `result` if
  // none is open. A repeated key replaces the earlier value and doesn't count again. False, at the
  // 2001st different key, makes the reader stop.
  bool place(Json value) {
    if (levels.empty()) result = std::move(value);
    else if (levels.back().value.isArray()) levels.back().value.add(std::move(value));
    else levels.back().value.set(levels.back().key, std::move(value));
    return levels.empty() || levels.back().value.isArray() || levels.back().value.size() <= mostKeys;
  }
  bool open(Json value) {
    // The outermost container is level 1, so the 101st nested one is refused.
    if (levels.size() >= deepest) return false;
    levels.push_back({std::move(value), {}});
    return true;
  }
  bool close() {
    // Taken off the stack before place() runs, since place() must find the parent as the last
    // level.
    Json value = std::move(levels.back().value);
    levels.pop_back();
    return place(std::move(value));
  }
};

void writeText(std::string& out, const std::string& text) {
  // The `replace` handler matters: by default dump() throws on invalid UTF-8.
  out += nlohmann::json(text).dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

void write(std::string& out, const Json& value) {
  switch (value.kind()) {
    case Json::Kind::Null:
      out += "null";
      break;
    case Json::Kind::Bool:
      out += value.truth() ? "true" : "false";
      break;
    case Json::Kind::Text:
      writeText(out, value.text());
      break;
    case Json::Kind::Number: {
      char digits[32];
      // JSON has no infinity or NaN. to_chars() gives the shortest digits that read back as the
      // same double, so 200.0 becomes 200; it adds no final zero byte, hence the append up to
      // `ptr`.
      if (std::isfinite(value.number()))
        out.append(digits, std::to_chars(digits, digits + sizeof digits, value.number()).ptr);
      else out += "null";
      break;
    }
    case Json::Kind::Array:
    case Json::Kind::Object: {
      out += value.isArray() ? '[' : '{';
      for (std::size_t i = 0; i < value.size(); i++) {
        if (i) out += ',';
        if (value.isObject()) {
          writeText(out, value.names()[i]);
          out += ':';
        }
        write(out, value.at(i));
      }
      out += value.isArray() ? ']' : '}';
    }
  }
}

}  // namespace

Json Json::array(std::initializer_list<Json> values) {
  Json made;
  made.is = Kind::Array;
  made.items = values;
  return made;
}

Json Json::object(std::initializer_list<std::pair<std::string_view, Json>> entries) {
  Json made;
  made.is = Kind::Object;
  for (const auto& [key, value] : entries) made.set(key, value);
  return made;
}

int Json::whole(int otherwise) const {
  // clamp() would let NaN through, and converting that to int is undefined.
  if (!isNumber() || std::isnan(amount)) return otherwise;
  using Limits = std::numeric_limits<int>;
  // Clamped while still a double, because converting a number outside int's range is undefined
  // too: 1e12 gives 2147483647, and -2.7 gives -2.
  return int(std::clamp(amount, double(Limits::min()), double(Limits::max())));
}

const Json& Json::at(std::size_t i) const { return i < items.size() ? items[i] : nothing; }

const Json& Json::operator[](std::string_view key) const {
  const auto known = std::find(keys.begin(), keys.end(), key);
  return known == keys.end() ? nothing : items[std::size_t(known - keys.begin())];
}

bool Json::has(std::string_view key) const { return std::find(keys.begin(), keys.end(), key) != keys.end(); }

Json& Json::set(std::string_view key, Json value) {
  if (!isObject()) *this = object();
  const auto place = std::size_t(std::find(keys.begin(), keys.end(), key) - keys.begin());
  // An index equal to the size means that the key is new. Otherwise the value is replaced and the
  // key keeps its place in the order.
  if (place == keys.size()) {
    keys.emplace_back(key);
    items.emplace_back();
  }
  items[place] = std::move(value);
  return items[place];
}

Json& Json::set(std::size_t i, Json value) {
  if (!isArray()) *this = array();
  // Setting index 3 of a one-item array leaves nulls at 1 and 2.
  if (i >= items.size()) items.resize(i + 1);
  items[i] = std::move(value);
  return items[i];
}

Json& Json::add(Json value) {
  if (!isArray()) *this = array();
  return items.emplace_back(std::move(value));
}

void Json::remove(std::string_view key) {
  const auto place = std::find(keys.begin(), keys.end(), key) - keys.begin();
  if (std::size_t(place) == keys.size()) return;
  keys.erase(keys.begin() + place);
  items.erase(items.begin() + place);
}

std::optional<Json> Json::parse(std::string_view text, std::size_t* broken) {
  Builder builder;
  // False for a syntax error as well as when the Builder refuses something; text after the value
  // is also an error.
  const bool whole = nlohmann::json::sax_parse(text.begin(), text.end(), &builder);
  if (broken) *broken = builder.broken;
  if (!whole) return {};
  return std::move(builder.result);
}

std::string Json::write() const {
  std::string out;
  stage::write(out, *this);
  return out;
}

}  // namespace stage
