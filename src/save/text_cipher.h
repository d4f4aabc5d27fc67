// Enciphers a save on its way from one copy of the game to another, so that a text that was cut, altered or made with
// another key is refused. It hides nothing from anybody who has the key.
//
// Layout: a random pad of 66 letters, each added to a letter of the key's digest; the digest of the text; the text,
// each letter added to one of the pad. Such a sum takes two symbols.
#pragma once
#include <optional>
#include <string>

namespace Encrypter {

// Empty if the text has a letter from U+1086 on: its sum wouldn't fit into two symbols.
std::optional<std::string> encrypt(const std::string& text, const std::string& key = "wobzit");
std::optional<std::string> decrypt(const std::string& cipher, const std::string& key = "wobzit");

}  // namespace Encrypter
