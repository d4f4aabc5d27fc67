// String functions for the services.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "stage/json.h"

namespace StringUtils {

inline bool IsNullOrEmpty(std::string_view text) { return text.empty(); }
// Strips everything but A-Z, a-z, 0-9 and _ from both ends.
std::string Trim(std::string_view text);
// Strips white space from both ends.
std::string getValidString(std::string_view text);
// Replaces {0}, {1} ... in this order, also where an earlier value has brought in such a mark.
std::string formate(std::string text, const std::vector<std::string>& values);

inline bool isNumber(char c) { return c >= '0' && c <= '9'; }
inline bool isAlphabet(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
inline bool isAlphanumeric(char c) { return isAlphabet(c) || isNumber(c); }
// Whether all characters are such; true for an empty text. Never logs the text: passwords are tested here.
bool isNumberString(std::string_view text);
bool isAlphabetString(std::string_view text);
bool isAlphanumericString(std::string_view text);

// getJsonArray: "[a,b]" gives a and b. getJsonPairValue: "a:b" gives b.
std::vector<std::string> getJsonArray(std::string_view text);
std::optional<std::string> getJsonPairValue(std::string_view text);
// Percent-encoded for an address, after conversion to this character set.
std::string stringEncode(const std::string& text, const std::string& characterSet);
// The whole value as an indented tree, for people to read.
std::string getObjectString(const stage::Json& value, const std::string& indent = {});

// Services send numbers as 100 or "100". Any other kind of value reads as an empty text, or 0.
std::string written(const stage::Json& value);
int number(const stage::Json& value);
// At most this many characters, then "…": texts from outside must not fill the memory or the screen.
std::string shortened(std::string text, std::size_t letters);

}  // namespace StringUtils
