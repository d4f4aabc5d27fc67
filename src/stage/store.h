// Saved data: named stores in the player's data folder, NAME.json each. A thread writes them in order, and an
// interrupted write leaves the old store intact. A store that can't be read is renamed, never overwritten.
#pragma once
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "stage/json.h"

namespace stage {

// What was written last, even if it isn't on the disk yet; null when there is no such store.
Json readStore(const std::string& name);
// When it was last written to the disk; the earliest possible time if it isn't there.
std::filesystem::file_time_type writtenAt(const std::string& name);
// Whether this store couldn't be read and was renamed. True only once, so that the player is told once.
bool takeBroken(const std::string& name);
// saved(true) follows at the start of a later tick when the store is safe, saved(false) when that failed.
void writeStore(const std::string& name, const Json& record, std::function<void(bool)> saved = {});
// The same for deleting: false while the store is still there.
void deleteStore(const std::string& name, std::function<void(bool)> deleted = {});
// Waits until everything is on the disk. exit() does that too, but not std::_Exit().
void finishStores();

// $XDG_DATA_HOME/valdrune4 unless another folder is set: a profile of its own for a test or a second player.
void storeFolder(const std::string& folder);
const std::string& storeFolder();

// Files that the player chose, wherever they lie. Nothing if it can't be read or is larger than the limit in bytes.
std::optional<std::string> readFile(const std::string& path, std::size_t limit = 1 << 20);
bool writeFile(const std::string& path, std::string_view text);
// A new file, without waiting for the disk: "NAME (2).END" if there is a "NAME.END" already, and so on.
// saved(its path) follows in a later tick, saved("") if it couldn't be written.
void writeNewFile(const std::string& folder, const std::string& name, const std::string& end, std::string text,
                  std::function<void(const std::string&)> saved);

}  // namespace stage
