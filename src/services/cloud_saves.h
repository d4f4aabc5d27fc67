// Cloud saves for players with an account: each save is also uploaded to the publisher's object store, under the
// account's number, and downloaded at the next login. An object holds one record, encoded like an exported save.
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

  static bool isOpen();  // whether the settings have its address and keys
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
  std::map<std::string, std::deque<Request>> waiting;  // by object; the first request has been sent
};

class VerifyGov {
 public:
  explicit VerifyGov(VerifyTool& tool);

  // saved(true): the upload succeeded. `name` is that of a save, "misc" or "options".
  void saveDataToService(const std::string& name, const stage::Json& record, std::function<void(bool)> saved = {});
  void deleteServiceData(const std::string& name);  // with the store's prefix: "VDR4file3"
  // After a login: downloads the account's saves one by one, then lets play begin.
  void startDownloadFiles();
  void startBackup();
  // After a logout: brings back those won on this machine without an account. The account's wait for its next login.
  void restoreMedals();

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
  bool wasHere = false;        // this account was the last one on this machine: the medals here are its own
  bool medalsMissing = false;  // the account has no medals yet, so those from this machine are uploaded
  int notDownloaded = 0;       // a bit for each cloud save that couldn't be downloaded: it must not be overwritten
  std::int64_t owner = 0;      // the account whose saves were downloaded last
};
