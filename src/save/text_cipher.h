// How a save is written while it goes from one copy of the game to another: what was cut, altered or made with another
// key is noticed. It hides nothing from anybody who has the key.
//
// A pad of 66 symbols is drawn anew for each text. First comes the pad, hidden under the key's digest, then the digest
// of the text, then the text, hidden under the pad: two symbols for each letter.
#pragma once
#include <optional>
#include <string>

namespace Encrypter {

// Nothing if there is a letter in it that two symbols can't hold, from U+1086 on.
std::optional<std::string> encrypt(const std::string& text, const std::string& key = "wobzit");
std::optional<std::string> decrypt(const std::string& cipher, const std::string& key = "wobzit");

}  // namespace Encrypter
