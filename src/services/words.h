// Small things that services do with texts.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "stage/json.h"

namespace StringUtils {

inline bool IsNullOrEmpty(std::string_view text) { return text.empty(); }
// Without what stands around it and is no letter from A to Z, digit or underscore.
std::string Trim(std::string_view text);
// Without white space around it.
std::string getValidString(std::string_view text);
// {0}, {1} ... replaced one after the other: what one value brings in, the next one may fill.
std::string formate(std::string text, const std::vector<std::string>& values);

inline bool isNumber(char c) { return c >= '0' && c <= '9'; }
inline bool isAlphabet(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
inline bool isAlphanumeric(char c) { return isAlphabet(c) || isNumber(c); }
// Of every letter; true for an empty text. They tell nobody which one it was, since passwords are tested here.
bool isNumberString(std::string_view text);
bool isAlphabetString(std::string_view text);
bool isAlphanumericString(std::string_view text);

// [a,b] as its parts, and what stands behind the first colon of a:b.
std::vector<std::string> getJsonArray(std::string_view text);
std::optional<std::string> getJsonPairValue(std::string_view text);
// Escaped for an address, in this character set.
std::string stringEncode(const std::string& text, const std::string& characterSet);
// All that is in a value, a line each, to be read by people.
std::string getObjectString(const stage::Json& value, const std::string& indent = {});

// Services write 100 or "100". Whatever else it is reads as nothing, or 0.
std::string written(const stage::Json& value);
int number(const stage::Json& value);
// Cut after so many letters, and marked as cut: nothing from outside fills the memory or the screen.
std::string shortened(std::string text, std::size_t letters);

}  // namespace StringUtils
