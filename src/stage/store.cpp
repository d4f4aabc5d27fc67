#include "stage/store.h"

#include <fcntl.h>
#include <gio/gio.h>
#include <glib/gstdio.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <condition_variable>
#include <cstdlib>
#include <ctime>
#include <deque>
#include <map>
#include <mutex>
#include <set>
#include <thread>

#include "stage/log.h"
#include "stage/mailbox.h"

namespace stage {
namespace {

struct Job {
  std::string name;
  std::optional<Json> record;  // none: delete it
  std::function<void(bool)> saved;
  Ticket ticket;
};

struct Shelf {
  std::mutex lock;
  std::condition_variable work, idle;
  std::deque<Job> jobs;  // the first one is being written
  std::string folder;
  std::set<std::string> readable;  // or not there: these stores may be written over
  std::set<std::string> putAside;
};

// Never destroyed, since the thread that writes lives until the very end.
Shelf& shelf() {
  static auto& made = *new Shelf;
  return made;
}

bool allowed(const std::string& name) {
  const bool good = !name.empty() && name.size() <= 64 && std::all_of(name.begin(), name.end(), [](char c) {
    return g_ascii_isalnum(c) || c == '_' || c == '-';
  });
  if (!good) log("not a name for a store: ", name);
  return good;
}

std::string pathOf(const std::string& name) { return storeFolder() + "/" + name + ".json"; }

// Logs on the game's thread, since onLog()'s listener may use the game's state.
void report(const std::string& line) {
  post([line] { log(line); });
}

// Renames a store that can't be read.
bool putAside(const std::string& name) {
  for (int number = 1; number < 1000; number++) {
    const std::string aside = storeFolder() + "/" + name + ".broken-" + std::to_string(number) + ".json";
    if (g_file_test(aside.c_str(), G_FILE_TEST_EXISTS)) continue;
    if (g_rename(pathOf(name).c_str(), aside.c_str())) break;
    report("store " + name + " can't be read; kept as " + aside);
    std::lock_guard guard(shelf().lock);
    shelf().putAside.insert(name);
    return true;
  }
  report("store " + name + " can't be read, and can't be put aside");
  return false;
}

// Reads a store from the disk; null if there is none, or if it had to be put aside.
Json readFromDisk(const std::string& name) {
  constexpr std::size_t largest = 16 << 20;  // bytes; a thousand times the save of a long game
  const std::string path = pathOf(name);
  GStatBuf about;
  const bool missing = g_lstat(path.c_str(), &about) && errno == ENOENT;
  const auto text = missing ? std::nullopt : readFile(path, largest);
  const auto record = text ? Json::parse(*text) : std::nullopt;
  if (!missing && !record && !putAside(name)) return {};
  std::lock_guard guard(shelf().lock);
  shelf().readable.insert(name);
  return record.value_or(Json());
}

bool isReadable(const std::string& name) {
  std::lock_guard guard(shelf().lock);
  return shelf().readable.count(name);
}

bool carryOut(const Job& job) {
  if (!isReadable(job.name)) readFromDisk(job.name);
  if (!isReadable(job.name)) return false;
  const std::string path = pathOf(job.name);
  if (!job.record) return g_unlink(path.c_str()) == 0 || !g_file_test(path.c_str(), G_FILE_TEST_EXISTS);
  g_mkdir_with_parents(storeFolder().c_str(), 0700);
  GError* error = nullptr;
  const std::string text = job.record->write();
  const bool done = g_file_set_contents_full(path.c_str(), text.data(), gssize(text.size()),
                                             G_FILE_SET_CONTENTS_CONSISTENT, 0600, &error);
  if (!done) {
    report("store " + job.name + " isn't written: " + error->message);
    g_error_free(error);
  }
  return done;
}

// Deletes the half-written files of games that were killed while writing, "NAME.json.AB12CD". One that is younger than
// an hour may belong to another game that is writing now.
void sweep() {
  GDir* folder = g_dir_open(storeFolder().c_str(), 0, nullptr);
  if (!folder) return;
  while (const char* name = g_dir_read_name(folder)) {
    const std::string path = storeFolder() + "/" + name;
    GStatBuf about;
    if (g_pattern_match_simple("*.json.??????", name) && !g_lstat(path.c_str(), &about) &&
        about.st_mtime + 3600 < time(nullptr))
      g_unlink(path.c_str());
  }
  g_dir_close(folder);
}

void writeStores() {
  sweep();
  std::unique_lock guard(shelf().lock);
  for (;;) {
    shelf().work.wait(guard, [] { return !shelf().jobs.empty(); });
    const Job& job = shelf().jobs.front();  // stays in place while others are added behind it
    guard.unlock();
    const bool done = carryOut(job);
    guard.lock();
    // Removed before the answer: its receiver may read the store, which after a failure still holds the old record.
    const Job finished = std::move(shelf().jobs.front());
    shelf().jobs.pop_front();
    answer(finished.ticket, finished.saved ? Letter([saved = finished.saved, done] { saved(done); }) : Letter());
    shelf().idle.notify_all();
  }
}

void write(Job job) {
  if (!allowed(job.name)) {
    if (job.saved) post([saved = std::move(job.saved)] { saved(false); });
    return;
  }
  static std::once_flag started;
  std::call_once(started, [] {
    std::thread(writeStores).detach();
    std::atexit(finishStores);
  });
  job.ticket = expect();
  std::lock_guard guard(shelf().lock);
  shelf().jobs.push_back(std::move(job));
  shelf().work.notify_one();
}

// Creates an empty file, so that no other program takes its name: "NAME.END", "NAME (2).END" and so on. Its path is
// empty if that fails.
std::string createFile(const std::string& folder, const std::string& name, const std::string& end) {
  std::string path = folder + "/" + name + end;
  for (int number = 2;; number++) {
    const int file = g_open(path.c_str(), O_CREAT | O_EXCL | O_WRONLY, 0644);
    if (file >= 0) {
      close(file);
      return path;
    }
    if (errno != EEXIST) return {};
    path = folder + "/" + name + " (" + std::to_string(number) + ")" + end;
  }
}

}  // namespace

Json readStore(const std::string& name) {
  if (!allowed(name)) return {};
  {
    std::lock_guard guard(shelf().lock);
    const auto& jobs = shelf().jobs;
    const auto newest = std::find_if(jobs.rbegin(), jobs.rend(), [&](const Job& job) { return job.name == name; });
    if (newest != jobs.rend()) return newest->record.value_or(Json());
  }
  return readFromDisk(name);
}

std::filesystem::file_time_type writtenAt(const std::string& name) {
  std::error_code missing;
  return std::filesystem::last_write_time(pathOf(name), missing);
}

bool takeBroken(const std::string& name) {
  std::lock_guard guard(shelf().lock);
  return shelf().putAside.erase(name) > 0;
}

void writeStore(const std::string& name, const Json& record, std::function<void(bool)> saved) {
  write({name, record, std::move(saved), 0});
}

void deleteStore(const std::string& name, std::function<void(bool)> deleted) {
  write({name, {}, std::move(deleted), 0});
}

void finishStores() {
  std::unique_lock guard(shelf().lock);
  shelf().idle.wait(guard, [] { return shelf().jobs.empty(); });
}

void storeFolder(const std::string& folder) {
  finishStores();
  std::lock_guard guard(shelf().lock);
  shelf().folder = folder;
  shelf().readable.clear();
  shelf().putAside.clear();
}

const std::string& storeFolder() {
  static const auto& usual = *new std::string(std::string(g_get_user_data_dir()) + "/valdrune4");
  return shelf().folder.empty() ? usual : shelf().folder;
}

std::optional<std::string> readFile(const std::string& path, std::size_t limit) {
  // A pipe or a device would keep the game waiting for ever, so only ordinary files.
  GStatBuf about;
  if (g_stat(path.c_str(), &about) || !S_ISREG(about.st_mode) || std::size_t(about.st_size) > limit) return {};
  char* found = nullptr;
  gsize size = 0;
  if (!g_file_get_contents(path.c_str(), &found, &size, nullptr)) return {};
  std::string text(found, size);
  g_free(found);
  return text;
}

bool writeFile(const std::string& path, std::string_view text) {
  return g_file_set_contents_full(path.c_str(), text.data(), gssize(text.size()), G_FILE_SET_CONTENTS_CONSISTENT, 0644,
                                  nullptr);
}

void writeNewFile(const std::string& folder, const std::string& name, const std::string& end, std::string text,
                  std::function<void(const std::string&)> saved) {
  std::thread([=, text = std::move(text), ticket = expect()] {
    g_mkdir_with_parents(folder.c_str(), 0755);
    std::string path = createFile(folder, name, end);
    if (!path.empty() && !writeFile(path, text)) {
      g_unlink(path.c_str());
      path.clear();
    }
    answer(ticket, [saved, path] { saved(path); });
  }).detach();
}

}  // namespace stage
