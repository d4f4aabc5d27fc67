// Every text that players read, in six languages, by key. They stand in content/texts, all files read together.
#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace data {
struct Piece;
}

enum Language { CHINESE, ENGLISH, SPANISH, PORTUGUESE, GERMAN, FRENCH };
constexpr int LANGUAGES = 6;
// One text in all languages.
using Texts = std::array<std::string, LANGUAGES>;

int language();
void setLanguage(int);
// "pt_BR" is Portuguese; -1 if it is none of the six.
int languageNamed(std::string_view name);

// In the current language, or in a given one. An unknown key is logged once and reads as the key itself; a text that
// still waits for its translation reads as the English one.
const std::string& text(std::string_view key);
const std::string& text(std::string_view key, int language);
bool hasText(std::string_view key);
// With {1}, {2} ... replaced: text("shop.price", {"300"}).
std::string text(std::string_view key, std::initializer_list<std::string_view> values);
Texts texts(std::string_view key);
// For a record of content: reports a missing text at the record's line.
Texts texts(std::string_view key, const data::Piece& record);
// Reports a missing text at the record's line, and names the file in which it belongs.
void reportMissing(std::string_view key, const data::Piece& record);

// "Cheese, Wool"
std::string listed(const std::vector<std::string>& names);

std::string fill(std::string_view pattern, std::initializer_list<std::string_view> values);
// Small letters, also accented ones ("Ténèbres").
std::string lowerCase(std::string_view);
