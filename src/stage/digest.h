// Base64, MD5 and HMAC-SHA1.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace stage {

std::string toBase64(std::string_view bytes);
// Line breaks and blanks are skipped; nothing if the text isn't Base64.
std::optional<std::string> fromBase64(std::string_view text);
// 32 hexadecimal digits in small letters.
std::string md5(std::string_view bytes);
// The 20 bytes themselves: toBase64(hmacSha1(secret, text)) is what services ask for.
std::string hmacSha1(std::string_view key, std::string_view bytes);

}  // namespace stage
