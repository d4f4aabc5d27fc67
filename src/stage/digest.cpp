#include "stage/digest.h"

#include <glib.h>

#include <memory>

namespace stage {
namespace {

std::string takeText(char* text) {
  const std::unique_ptr<char, decltype(&g_free)> owner(text, g_free);
  return text;
}

const guchar* raw(std::string_view bytes) { return reinterpret_cast<const guchar*>(bytes.data()); }

}  // namespace

std::string toBase64(std::string_view bytes) { return takeText(g_base64_encode(raw(bytes), bytes.size())); }

std::optional<std::string> fromBase64(std::string_view text) {
  std::string letters;
  for (const char c : text)
    if (!g_ascii_isspace(c)) letters += c;
  const std::size_t end = letters.find_last_not_of('=') + 1;
  for (std::size_t i = 0; i < end; i++)
    if (!g_ascii_isalnum(letters[i]) && letters[i] != '+' && letters[i] != '/') return {};
  if (letters.size() % 4 || letters.size() - end > 2) return {};
  if (letters.empty()) return letters;
  gsize size = 0;
  g_base64_decode_inplace(letters.data(), &size);
  letters.resize(size);
  return letters;
}

std::string md5(std::string_view bytes) {
  return takeText(g_compute_checksum_for_data(G_CHECKSUM_MD5, raw(bytes), bytes.size()));
}

std::string hmacSha1(std::string_view key, std::string_view bytes) {
  GHmac* hmac = g_hmac_new(G_CHECKSUM_SHA1, raw(key), key.size());
  g_hmac_update(hmac, raw(bytes), gssize(bytes.size()));
  guint8 digest[20];
  gsize size = sizeof digest;
  g_hmac_get_digest(hmac, digest, &size);
  g_hmac_unref(hmac);
  return {reinterpret_cast<char*>(digest), size};
}

}  // namespace stage
