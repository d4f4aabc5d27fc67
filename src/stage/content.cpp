#include "stage/content.h"

#include <gio/gio.h>

#include <algorithm>
#include <list>
#include <map>
#include <mutex>

#include "stage/log.h"

// The packed file itself, placed between two marks by the assembler. Unless they are global, 64-bit ARM takes both for
// the same place, and link-time optimisation doesn't find them.
asm(".globl contentBegin, contentEnd\n.section .rodata\n.balign 16\ncontentBegin:\n.incbin \"" CONTENT_PACK
    "\"\ncontentEnd:\n.byte 0\n.previous\n");
extern "C" const char contentBegin[], contentEnd[];

namespace stage {
namespace {

// For the messages in which GLib names each file that comes from G_RESOURCE_OVERLAYS.
void ignore(const char*, GLogLevelFlags, const char*, void*) {}

void registerPack() {
  static std::once_flag registered;
  std::call_once(registered, [] {
    g_log_set_handler("GLib-GIO", G_LOG_LEVEL_MESSAGE, ignore, nullptr);
    GBytes* bytes = g_bytes_new_static(contentBegin, size_t(contentEnd - contentBegin));
    GError* error = nullptr;
    if (GResource* pack = g_resource_new_from_data(bytes, &error)) g_resources_register(pack);
    else log("content: ", error->message);
  });
}

const std::string root = "/valdrune4/";

// A text may have been saved on Windows, where lines end with two characters.
std::string_view withPlainLineEnds(std::string_view text) {
  static std::list<std::string> kept;
  if (text.find('\r') == text.npos) return text;
  std::erase(kept.emplace_back(text), '\r');
  return kept.back();
}

}  // namespace

std::string_view content(const std::string& path) {
  static std::map<std::string, std::string_view> read;
  static std::mutex lock;
  registerPack();
  std::lock_guard guard(lock);
  if (auto known = read.find(path); known != read.end()) return known->second;
  GBytes* bytes = g_resources_lookup_data((root + path).c_str(), G_RESOURCE_LOOKUP_FLAGS_NONE, nullptr);
  if (!bytes) {
    log("no content ", path);
    return {};
  }
  // Never destroyed: memory checkers look after all static objects are gone, and would report each file as lost.
  static auto& kept = *new std::vector<GBytes*>;
  kept.push_back(bytes);
  gsize size = 0;
  auto* data = static_cast<const char*>(g_bytes_get_data(bytes, &size));
  const std::string_view whole(data, size);
  return read.emplace(path, path.ends_with(".mid") ? whole : withPlainLineEnds(whole)).first->second;
}

bool hasContent(const std::string& path) {
  registerPack();
  return g_resources_get_info((root + path).c_str(), G_RESOURCE_LOOKUP_FLAGS_NONE, nullptr, nullptr, nullptr);
}

std::vector<std::string> contentIn(const std::string& folder) {
  registerPack();
  std::vector<std::string> names;
  char** found = g_resources_enumerate_children((root + folder).c_str(), G_RESOURCE_LOOKUP_FLAGS_NONE, nullptr);
  for (char** name = found; name && *name; ++name) names.push_back(*name);
  g_strfreev(found);
  std::sort(names.begin(), names.end());
  names.erase(std::unique(names.begin(), names.end()), names.end());
  return names;
}

}  // namespace stage
