// Saves in the cloud, for players with an account: each save is copied into the publisher's object store under their
// number, and fetched again when they log in. An object holds one record, written as a file for friends is.
#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "stage/http.h"
#include "stage/json.h"

class VerifyPanels;
class VerifyTool;

// The object store: signed requests, one at a time for each object, so that none overtakes another.
class VerifySaveFileManager {
 public:
  using Told = std::function<void(const stage::HttpReply&)>;
  VerifySaveFileManager() = default;
  ~VerifySaveFileManager();
  VerifySaveFileManager(const VerifySaveFileManager&) = delete;
  VerifySaveFileManager& operator=(const VerifySaveFileManager&) = delete;

  static bool isOpen();  // the settings tell where it is and how to sign
  void uploadData(const std::string& object, const std::string& text, Told told) { ask(object, {"PUT", text, {told}}); }
  void downloadData(const std::string& object, Told told) { ask(object, {"GET", "", {told}}); }
  void deleteData(const std::string& object, Told told) { ask(object, {"DELETE", "", {told}}); }

 private:
  struct Request {
    std::string method, text;
    std::vector<Told> told;
    stage::HttpCall call = 0;
  };
  void ask(const std::string& object, Request request);
  void send(const std::string& object);
  std::map<std::string, std::deque<Request>> waiting;  // by object; the first one is on its way
};

class VerifyGov {
 public:
  explicit VerifyGov(VerifyTool& tool);

  // saved(true) follows when it is safe there. `name` is that of a save, "misc" or "options".
  void saveDataToService(const std::string& name, const stage::Json& record, std::function<void(bool)> saved = {});
  void deleteServiceData(const std::string& name);  // "VDR4file3"
  // After a login: one after the other, then play begins.
  void startDownloadFiles();
  void startBackup();
  void restoreMedals();  // those of this machine, after a logout

  static std::string formatTime(int seconds);  // 725: 00-12

 private:
  static constexpr int FileCount = 9, MISC = 8, OPTIONS = 9;  // 0 is the autosave, 1 to 7 the files
  static std::string nameOf(int index);
  std::string objectOf(const std::string& name) const;
  void downloadFile(int index);
  void downloadFileId(int index, std::function<void(bool)> done);
  bool take(int index, const stage::Json& record);
  void deleteLocalFile(int index);
  void startUpdate();

  VerifyTool& tool;
  VerifyPanels& panels;
  VerifySaveFileManager cloudFileManager;
  bool downloading = false, downloadError = false;
  int unseen = 0;          // a bit for each file that is there but didn't arrive: nothing is written over it
  std::int64_t owner = 0;  // of the saves that were fetched last
};
