/*
 * Keeps an account's saves, medals and options in step with copies in a remote object store.
 * VerifyGov names the object and decides whether a transfer may happen; VerifySaveFileManager
 * queues the request under that name, signs it and sends it. A login runs startDownloadFiles(),
 * which walks the ten indexes in order through downloadFile() and ends in startUpdate(), where
 * uploads are let through again. A cloud save that failed to arrive leaves a bit in notDownloaded,
 * and saveDataToService() turns away writes to it until a later download or a deletion clears that
 * bit.
 */
#include "services/cloud_saves.h"

#include <cstdio>

#include "data/texts.h"
#include "save/save_data.h"
#include "services/device.h"
#include "services/facade.h"
#include "services/overlay.h"
#include "services/settings.h"
#include "services/words.h"
#include "shell/main.h"
#include "stage/chance.h"
#include "stage/clock.h"
#include "stage/digest.h"
#include "stage/mailbox.h"
#include "stage/store.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/wrapper.h"

using stage::HttpReply;
using stage::Json;

// ---------------------------------------------------------------- the object store

namespace {

// Goes out as the content type and, for a PUT, into the signed text. The two have to agree, or the
// signature doesn't match the request.
constexpr char type[] = "text/rtf";

// Requests are authorised by a signature over method, type, expiry time and object. The expiry is real Unix time.
std::string signedAddress(const std::string& method, const std::string& object) {
  const bool writes = method == "PUT";
  // An upload's address is valid for 300 seconds, any other for 120. send() signs a request only
  // when its turn comes, so time spent in the queue doesn't use this up.
  const std::string expires = std::to_string(stage::now() + (writes ? 300 : 120));
  // The order of these lines is fixed: method, a checksum left empty, type, expiry, then bucket
  // and object. The object is signed as it is and encoded only in the address.
  const std::string all =
      method + "\n\n" + (writes ? type : "") + "\n" + expires + "\n/" + Settings::value("bucket.name") + "/" + object;
  std::string address = Settings::value("bucket");
  if (!address.ends_with('/')) address += '/';
  return address + stage::urlEncoded(object) + "?" +
         stage::formEncoded({{"Expires", expires},
                             {"OSSAccessKeyId", Settings::value("bucket.key")},
                             {"Signature", stage::toBase64(stage::hmacSha1(Settings::value("bucket.secret"), all))}});
}

}  // namespace

VerifySaveFileManager::~VerifySaveFileManager() {
  // Only the first request of a queue has been sent, so it alone has a call to cancel; its reply
  // handler uses this object. front() is valid because a queue is erased together with its last
  // request.
  for (auto& [object, requests] : waiting) stage::cancelHttp(requests.front().call);
}

bool VerifySaveFileManager::isOpen() {
  for (auto* needed : {"bucket", "bucket.name", "bucket.key", "bucket.secret"})
    if (Settings::value(needed).empty()) return false;
  return true;
}

// A waiting write is replaced by a newer one; the callbacks of both hear the result.
void VerifySaveFileManager::ask(const std::string& object, Request request) {
  auto& requests = waiting[object];
  // The first request is already on its way and can't be withdrawn, hence the size check. With PUT
  // A sent and PUT B waiting, a PUT C removes B and takes over its callbacks, so A and C go out. A
  // waiting GET is never replaced, and a write behind it stays behind it.
  if (requests.size() > 1 && requests.back().method != "GET" && request.method != "GET") {
    auto& before = requests.back().told;
    request.told.insert(request.told.begin(), before.begin(), before.end());
    requests.pop_back();
  }
  requests.push_back(std::move(request));
  if (requests.size() == 1) send(object);
}

void VerifySaveFileManager::send(const std::string& object) {
  Request& request = waiting[object].front();
  request.call = stage::askHttp(
      {.url = signedAddress(request.method, object), .method = request.method, .body = request.text, .type = type},
      [this, object](const HttpReply& reply) {
        auto& requests = waiting[object];
        // The callbacks are moved out before pop_front() destroys their request. They run last,
        // when the queue is in order again, so that one of them may ask for the same object.
        const auto told = std::move(requests.front().told);
        requests.pop_front();
        if (requests.empty()) waiting.erase(object);
        else send(object);
        for (auto& one : told)
          if (one) one(reply);
      });
}

// ---------------------------------------------------------------- uploading and deleting

// This store keeps the medals won on this machine without an account ("medals"), the number of the last account that
// was here, and, once it has logged out, its medals ("left"), since they may not have been uploaded.
static constexpr char medalStore[] = "VDR5here";

// Without a record the present medals stay.
static void replaceMedals(const Json& record) {
  if (record.isNull()) return;
  // loadMisc() merges a record into the medals already there, so without this reset the old ones
  // would remain.
  Medals::resetMedals();
  Medals::loadMisc(record);
}

VerifyGov::VerifyGov(VerifyTool& tool) : tool(tool), panels(tool.verifyPanels) {
  panels.onStartGame = [this] { startDownloadFiles(); };
  panels.onBackup = [this] { startBackup(); };
}

std::string VerifyGov::nameOf(int index) {
  if (index == 0) return SaveData::nameOf(SaveData::autosave);
  if (index == MISC) return "misc";
  if (index == OPTIONS) return "options";
  return SaveData::nameOf(index);
}

std::string VerifyGov::objectOf(const std::string& name) const {
  // Account 42 and "file3" give "VDR5_42_VDR5file3.txt". The number keeps accounts apart, and
  // downloadFileId() also relies on it to notice a change of account.
  return "VDR5_" + std::to_string(panels.getUserId()) + "_VDR5" + name + ".txt";
}

void VerifyGov::saveDataToService(const std::string& name, const Json& record, std::function<void(bool)> saved) {
  // The refusal is posted, not called directly, so the caller never hears it before
  // saveDataToService() has returned.
  auto refuse = [&] {
    if (saved) stage::post([saved] { saved(false); });
  };
  if (!panels.isLoggedIn || downloading || !VerifySaveFileManager::isOpen()) return refuse();
  for (int index = 0; index <= FileCount; ++index)
    if (name == nameOf(index) && notDownloaded >> index & 1) {
      VerifyTool::appDebug("not written over: " + name);
      // Medals are merged: downloading the cloud's also uploads the sum of both.
      if (index == MISC) downloadFileId(index, {});
      return refuse();
    }
  cloudFileManager.uploadData(objectOf(name), SaveData::encode(record), [name, saved](const HttpReply& reply) {
    VerifyTool::appDebug((reply.good() ? "onUploadComplete:" : "onUploadIoError:") + name);
    if (saved) saved(reply.good());
  });
}

void VerifyGov::deleteServiceData(const std::string& local) {
  if (!panels.isLoggedIn || !VerifySaveFileManager::isOpen()) return;
  // Cuts off as many characters as the prefix has: "VDR4file3" becomes "file3". The min() keeps
  // substr() from throwing on a shorter name.
  const std::string name = local.substr(std::min(local.size(), std::string_view("VDR4").size()));
  for (int index = 0; index <= FileCount; ++index)
    if (name == nameOf(index)) notDownloaded &= ~(1 << index);
  cloudFileManager.deleteData(objectOf(name), [name](const HttpReply& reply) {
    VerifyTool::appDebug((reply.good() ? "onDeleteComplete:" : "onDeleteIoError:") + name);
  });
}

// ---------------------------------------------------------------- after a login

void VerifyGov::startDownloadFiles() {
  if (!VerifySaveFileManager::isOpen()) return startUpdate();
  downloading = true;
  downloadError = false;
  notDownloaded = 0;
  const auto id = panels.getUserId();
  if (id != owner) SaveData::saveDataList = {};
  owner = id;
  // Another player may have quit without logging out: their medals go. Those of this player stay, since they may not
  // have been uploaded yet.
  Json here = stage::readStore(medalStore);
  // If this account was the last one here, "left" holds its medals from its logout; after a quit
  // without logout there is no "left" and the present medals stay. For another account, the medals
  // won without one come back and are stored again under the new number.
  wasHere = here["account"].number() == double(id);
  replaceMedals(here[wasHere ? "left" : "medals"]);
  if (!wasHere) here = Json::object({{"account", id}, {"medals", Medals::record()}});
  // Once used, "left" has to go. Otherwise, after a quit without logout, the next login would put
  // these older medals in place of newer ones.
  here.remove("left");
  stage::writeStore(medalStore, here);
  // A bit for each index tells which saves the account has. With none set there is nothing to
  // fetch, and the local copies are cleared at once.
  if (panels.getUserSavetxt()) {
    panels.openLoadingFilePanel();
    panels.showProcess(true);
    return downloadFile(0);
  }
  for (int index = 0; index <= FileCount; ++index) deleteLocalFile(index);
  startUpdate();
}

// Calls itself with the next index, either directly or from the reply, so one save is handled at a
// time. Each index stands for ten percent: index 3 starts at 30.
void VerifyGov::downloadFile(int index) {
  if (index > FileCount) return startUpdate();
  panels.setProcessText(
      StringUtils::formate(text("account.download"), {std::to_string(index * 10 + stage::looks.below(10))}));
  if (!(panels.getUserSavetxt() >> index & 1)) {
    deleteLocalFile(index);
    return downloadFile(index + 1);
  }
  downloadFileId(index, [this, index](bool arrived) {
    downloadError |= !arrived;
    downloadFile(index + 1);
  });
}

// A record that doesn't arrive or can't be used changes nothing on this machine.
void VerifyGov::downloadFileId(int index, std::function<void(bool)> done) {
  const std::string name = nameOf(index), object = objectOf(name);
  cloudFileManager.downloadData(object, [this, index, name, object, done](const HttpReply& reply) {
    // The object's name contains the account's number, so a different login is noticed, too. done
    // is not called here, which ends the old chain of downloads.
    if (!panels.isLoggedIn || object != objectOf(name)) return;  // the player has logged out meanwhile
    const auto record = reply.good() ? SaveData::decode(reply.body) : std::nullopt;
    notDownloaded &= ~(1 << index);
    const bool gone = reply.status == 404, arrived = record && take(index, *record);
    // A 404 leaves the bit clear, because there is nothing in the cloud to protect and a later
    // upload may create the object. Any other failure, including a record that can't be decoded or
    // is refused by take(), blocks uploads of this name.
    if (!arrived && !gone) notDownloaded |= 1 << index;
    VerifyTool::appDebug((arrived ? "onDownloadComplete:" : "onDownloadIoError:") + name);
    if (!arrived) {
      if (done) done(false);
      return;
    }
    // The record is already in memory; done waits until it is stored as well. The link keeps done
    // from running after the panels are gone.
    stage::writeStore("VDR5" + name, Json::object({{"savedata", *record}}),
                      [done, here = stage::Link<VerifyPanels>(panels)](bool written) {
                        if (done && here) done(written);
                      });
  });
}

bool VerifyGov::take(int index, const Json& record) {
  if (index == MISC) return Medals::loadMisc(record);
  if (index == OPTIONS) return Options::load(record);
  if (!SaveData::isTrustworthy(record)) return false;
  SaveData::saveDataList[std::size_t(index ? index : SaveData::autosave)] = record;
  return true;
}

// For saves that the account doesn't have: the copy on this machine goes, too. Options stay, and so do medals that this
// account won here and couldn't upload.
void VerifyGov::deleteLocalFile(int index) {
  if (index == OPTIONS) return;
  stage::deleteStore("VDR5" + nameOf(index));
  // The upload can't happen yet, since saveDataToService() refuses while downloading is set.
  // startUpdate() does it later.
  if (index == MISC && wasHere) medalsMissing = true;
  else if (index == MISC) Medals::resetMedals();
  else SaveData::saveDataList[std::size_t(index ? index : SaveData::autosave)] = {};
}

void VerifyGov::startUpdate() {
  // downloading must be cleared before the medals are uploaded below, or that upload would be
  // refused. Both flags are reset as they are read, so neither message nor upload is repeated.
  if (std::exchange(downloading, false) && downloadError)
    tool.javaContext->showToastMessage(text("account.downloadFailed"));
  if (std::exchange(medalsMissing, false)) saveDataToService("misc", Medals::record());
  Wrapper::filesComplete = true;
  Main::backToTitle();  // the downloaded options may have changed the language
  panels.openBlankPanel();
  panels.startUpdate();
}

void VerifyGov::restoreMedals() {
  Json here = stage::readStore(medalStore);
  if (here.isNull()) return;
  // The account's medals must be recorded before replaceMedals() resets them.
  here.set("left", Medals::record());
  stage::writeStore(medalStore, here);
  replaceMedals(here["medals"]);
}

// ---------------------------------------------------------------- backups

std::string VerifyGov::formatTime(int seconds) {
  if (seconds == -1) return "0-0";
  char text[32];
  // 7384 seconds give "02-03": two full hours, and 123 minutes modulo 60. Leftover seconds are
  // dropped.
  std::snprintf(text, sizeof text, "%02d-%02d", seconds / 3600, seconds / 60 % 60);
  return text;
}

void VerifyGov::startBackup() {
  VerifyTool::appDebug("备份存档");
  tool.javaContext->showToastMessage(text("account.backingUp"));
  // Counts in SaveData's own slots, where the autosave comes last, not in the indexes of nameOf(),
  // where it is 0.
  for (int slot = 1; slot <= SaveData::autosave; ++slot) {
    const Json save = SaveData::savedGame(SaveData::nameOf(slot));
    if (!save["party"].size()) continue;
    const int seconds = save["gameStats"].at(6).whole();
    // Play time, level and map are part of the name, so a backup made after more play gets an
    // object of its own and leaves the earlier one alone.
    saveDataToService("(gameseconds=" + std::to_string(seconds) + ",gametime=" + formatTime(seconds) +
                          ",level=" + std::to_string(save["playerData"].at(0).at(0).whole(1)) +
                          ",map=" + std::to_string(save["area"].whole()) + ")",
                      save);
  }
}
