// A value as JSON knows it, for stores, messages and replies. Reading never fails: what is missing or of another kind
// is null, and a value of the wrong kind gives the default.
//
//   Json record = Json::object({{"money", 200}, {"party", Json::array({4, 1})}, {"inGame", true}});
//   record["money"].number(0)         200
//   record["party"].at(1).whole(0)    1
//   record["derp"]["deeper"].text()   ""
//   record.set("money", 250);
#pragma once
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace stage {

class Json {
 public:
  enum class Kind { Null, Bool, Number, Text, Array, Object };

  Json() = default;
  Json(std::nullptr_t) {}
  Json(bool value) : is(Kind::Bool), amount(value) {}
  template <class Number, class = std::enable_if_t<std::is_arithmetic_v<Number> && !std::is_same_v<Number, bool>>>
  Json(Number value) : is(Kind::Number), amount(double(value)) {}
  Json(std::string value) : is(Kind::Text), words(std::move(value)) {}
  Json(std::string_view value) : is(Kind::Text), words(value) {}
  Json(const char* value) : is(Kind::Text), words(value) {}
  template <class Item>
  Json(const std::vector<Item>& values) : is(Kind::Array), items(values.begin(), values.end()) {}
  static Json array(std::initializer_list<Json> values = {});
  static Json object(std::initializer_list<std::pair<std::string_view, Json>> entries = {});

  Kind kind() const { return is; }
  bool isNull() const { return is == Kind::Null; }
  bool isBool() const { return is == Kind::Bool; }
  bool isNumber() const { return is == Kind::Number; }
  bool isText() const { return is == Kind::Text; }
  bool isArray() const { return is == Kind::Array; }
  bool isObject() const { return is == Kind::Object; }

  // The value, or the default when it is of another kind. whole() cuts the fraction and stays within an int.
  bool truth(bool otherwise = false) const { return isBool() ? amount != 0 : otherwise; }
  double number(double otherwise = 0) const { return isNumber() ? amount : otherwise; }
  int whole(int otherwise = 0) const;
  std::string text(std::string_view otherwise = {}) const { return isText() ? words : std::string(otherwise); }

  // Arrays and objects. Objects keep the order of their keys: names()[i] is the key of at(i).
  std::size_t size() const { return items.size(); }
  const Json& at(std::size_t i) const;
  const Json& operator[](std::string_view key) const;
  bool has(std::string_view key) const;
  const std::vector<std::string>& names() const { return keys; }
  auto begin() const { return items.begin(); }
  auto end() const { return items.end(); }

  // Changing one. A value of another kind becomes an object or an array first; set(i) fills a gap with null.
  Json& set(std::string_view key, Json value);
  Json& set(std::size_t i, Json value);
  Json& add(Json value);
  void remove(std::string_view key);

  bool operator==(const Json&) const = default;

  // Nothing for text that is broken, nested deeper than 100 levels, or with more than 2000 keys in one object.
  // `broken` then gets the place of the mistake.
  static std::optional<Json> parse(std::string_view text, std::size_t* broken = nullptr);
  // On one line. Infinite numbers become null, and invalid UTF-8 becomes U+FFFD.
  std::string write() const;

 private:
  Kind is = Kind::Null;
  double amount = 0;
  std::string words;
  std::vector<Json> items;
  std::vector<std::string> keys;
};

}  // namespace stage
