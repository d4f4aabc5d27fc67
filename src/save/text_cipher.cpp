/*
 * Turns a text into symbols that fit a web address, and back. encrypt() adds each UTF-16 unit to a
 * pad letter and writes the sum as a two-digit number in base 66; decrypt() subtracts in the same
 * order and compares the digest at the end. Both give an empty result if a step fails.
 */
#include "save/text_cipher.h"

#include <glib.h>

#include <algorithm>

#include "stage/chance.h"
#include "stage/digest.h"

namespace Encrypter {
namespace {

// These need no escaping in a web address. Both copies need them in the same order.
constexpr std::string_view ALPHABET = "-.0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ_abcdefghijklmnopqrstuvwxyz~";
constexpr std::size_t n = ALPHABET.size(), digest = 32, header = 2 * n, body = header + digest;
static_assert(n == 66);

using Letters = std::u16string;

template <class Text>
std::optional<Text> converted(std::string_view bytes, const char* to, const char* from) {
  // Counted in bytes, hence the division by the width of a letter below.
  gsize size = 0;
  char* made = g_convert(bytes.data(), gssize(bytes.size()), to, from, nullptr, &size, nullptr);
  if (!made) return {};
  Text text(size / sizeof(typename Text::value_type), 0);
  std::copy_n(made, size, reinterpret_cast<char*>(text.data()));
  g_free(made);
  return text;
}

// The high symbol comes first: 'A' + 'a' is 65 + 97 = 162 = 2 * 66 + 30, which gives "0S". The
// value must lie between 0 and 4355.
void write(std::string& out, int value) { out += {ALPHABET[std::size_t(value) / n], ALPHABET[std::size_t(value) % n]}; }

// Negative if one of the two symbols isn't in ALPHABET.
int read(std::string_view cipher, std::size_t at) {
  const auto high = ALPHABET.find(cipher[at]), low = ALPHABET.find(cipher[at + 1]);
  return high == ALPHABET.npos || low == ALPHABET.npos ? -1 : int(high * n + low);
}

}  // namespace

std::optional<std::string> encrypt(const std::string& text, const std::string& key) {
  // Two symbols reach 4355, and the largest pad letter, '~', takes 126 of that, which leaves 4229
  // for a letter.
  constexpr int most = n * n - 1 - '~';
  const auto letters = converted<Letters>(text, "UTF-16LE", "UTF-8");
  if (!letters || std::any_of(letters->begin(), letters->end(), [](char16_t letter) { return letter > most; }))
    return {};
  std::string pad, cipher;
  for (std::size_t i = 0; i < n; ++i) pad += ALPHABET[std::size_t(stage::looks.below(int(n)))];
  const std::string hidden = stage::md5(key);
  // The digest has 32 letters and the pad 66, so the digest starts again at 32 and at 64.
  for (std::size_t i = 0; i < n; ++i) write(cipher, pad[i] + hidden[i % digest]);
  cipher += stage::md5(text);
  for (std::size_t i = 0; i < letters->size(); ++i) write(cipher, (*letters)[i] + pad[i % n]);
  return cipher;
}

std::optional<std::string> decrypt(const std::string& cipher, const std::string& key) {
  if (cipher.size() < body || cipher.size() % 2) return {};
  const std::string hidden = stage::md5(key);
  std::string pad;
  for (std::size_t i = 0; i < n; ++i) {
    const int symbol = read(cipher, 2 * i) - hidden[i % digest];
    // An unreadable pair gives -1 and so a negative symbol. The last test catches values such as
    // 321, which a char would cut to 65, an 'A'.
    if (symbol <= 0 || ALPHABET.find(char(symbol)) == ALPHABET.npos || symbol > '~') return {};
    pad += char(symbol);
  }
  Letters letters;
  for (std::size_t at = body; at < cipher.size(); at += 2) {
    // letters.size() is the index of the letter being read, which keeps the pad in step.
    const int letter = read(cipher, at) - pad[letters.size() % n];
    if (letter < 0) return {};
    letters += char16_t(letter);
  }
  auto text =
      converted<std::string>({reinterpret_cast<const char*>(letters.data()), letters.size() * 2}, "UTF-8", "UTF-16LE");
  if (!text || stage::md5(*text) != cipher.substr(header, digest)) return {};
  return text;
}

}  // namespace Encrypter
