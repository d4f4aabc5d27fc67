/*
 * Puts translated sentences together by replacing names in braces, and supplies the element's name
 * and the German and French joining pieces that spell descriptions pass as parts.
 */
#include "data/sentences.h"

namespace data {

std::string sentence(const std::string& pattern, std::initializer_list<Part> parts) {
  std::string result;
  for (std::size_t i = 0; i < pattern.size(); ++i) {
    auto end = pattern[i] == '{' ? pattern.find('}', i) : pattern.npos;
    // A brace that is never closed is copied as it stands, like any other letter.
    if (end == pattern.npos) {
      result += pattern[i];
      continue;
    }
    std::string_view name(pattern.data() + i + 1, end - i - 1);
    bool lower = name.starts_with("lower ");
    if (lower) name.remove_prefix(6);
    // A name that no part bears leaves nothing behind.
    for (auto& part : parts)
      if (part.name == name) result += lower ? lowerCase(part.text) : part.text;
    i = end;
  }
  return result;
}

std::string elementName(Element::Id element, int language) {
  return text("element." + std::string(value(element)), language);
}

std::string join(Element::Id element) {
  if (element == Element::NONE || element == Element::HEALING) return " ";
  return element == Element::BOMB ? "s" : "";
}

std::string article(Element::Id element) {
  if (element == Element::NONE) return "";
  return element == Element::BOMB || element == Element::WATER ? "d'" : "de ";
}

}  // namespace data
