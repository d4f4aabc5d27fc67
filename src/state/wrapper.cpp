#include "state/wrapper.h"

#include <algorithm>
#include <deque>
#include <map>
#include <memory>
#include <set>

#include "save/save_data.h"
#include "shell/main_menu.h"
#include "stage/channel.h"
#include "stage/log.h"
#include "stage/mailbox.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "state/medals.h"
#include "state/options.h"

using stage::Json;

namespace Wrapper {
namespace {

const std::string fromWrapper = "VDR4toGame", toWrapper = "app#Valdrune4:VDR4toWrapper";
constexpr std::size_t pieceLength = 35000;

std::unique_ptr<stage::Channel> receiver;
bool starting = false;  // until startGame(): two failures now mean that there is no wrapper
int failures = 0, testing = 0;

// To be resent when the connection is back: messages in their order, and files by name, with their newest text.
struct Message {
  std::string name;
  Json arguments;
};
std::deque<Message> missed;
std::map<std::string, std::string> texts;
std::set<std::string> missedFiles;

// Saves that the wrapper hasn't confirmed yet.
struct Pending {
  std::string name;
  std::function<void(bool)> saved;
  int patience;  // the timer that gives up on it
};
std::deque<Pending> pending;

// ---------------------------------------------------------------- sending

void delivered(bool arrived);

void post(const Message& message, const std::function<void()>& failed = {}) {
  stage::sendMessage(toWrapper, message.name, message.arguments, [failed](bool arrived) {
    if (!messagesEnabled) return;
    if (!arrived && failed) failed();
    delivered(arrived);
  });
}

void sendOrKeep(const Message& message) {
  static const std::set<std::string> matters{"unlockMedal", "toggleFullscreen", "exitGame"};
  if (matters.count(message.name)) post(message, [message] { missed.push_back(message); });
  else post(message);
}

void sendFile(const std::string& name) {
  const std::string& text = texts[name];
  auto failed = [name] { missedFiles.insert(name); };
  int index = 0;
  for (std::size_t at = 0; at < text.size(); at += pieceLength)
    post({"saveToMeow", Json::array({name, text.substr(at, pieceLength), index++})}, failed);
  post({"saveToMeow", Json::array({name, "", -1})}, failed);
}

// Of several switches to or from fullscreen, only the last one is sent.
void sendAgain() {
  const auto messages = std::exchange(missed, {});
  const Message* lastSwitch = nullptr;
  for (const Message& message : messages)
    if (message.name == "toggleFullscreen") lastSwitch = &message;
  for (const Message& message : messages) {
    if (message.name == "toggleFullscreen") {
      if (&message != lastSwitch) continue;
      log(" Resending fullscreen.");
    } else if (message.name == "unlockMedal") {
      log(" Resending achievement.");
    }
    sendOrKeep(message);
  }
  for (auto& name : std::exchange(missedFiles, {})) {
    log(name == "medals" ? " Saving medals." : " Resending save data: " + name);
    sendFile(name);
  }
}

void delivered(bool arrived) {
  const bool before = std::exchange(connected, arrived);
  if (arrived) {
    failures = 0;
    if (before) return;
    log("Connection regained.");
    sendAgain();
  } else if (before) {
    log("ERROR: Connection lost.");
  } else if (starting) {
    ++failures;
    if (failures < 2) return;
    close();
    Options::enableStores = true;
    log("-----DISABLING WRAPPER MESSAGES: NO WRAPPER DETECTED-----");
    Medals::loadMisc();
  }
}

// Reports to the oldest pending save whether the wrapper has it.
void settle(bool saved) {
  if (pending.empty()) return;
  const Pending done = std::move(pending.front());
  pending.pop_front();
  stage::stopTimer(done.patience);
  if (!saved) missedFiles.erase(done.name);  // not resent: the player is told that the old save is still there
  done.saved(saved);
}

// ---------------------------------------------------------------- receiving

struct Incoming {
  std::string name, text;
  int next = 0;
} incoming;
bool filesRequested = false, overwriting = false;

bool isSave(const std::string& name) {
  for (int slot = 1; slot <= SaveData::autosave; ++slot)
    if (name == SaveData::nameOf(slot)) return true;
  return false;
}

// What the game has already under a file's name; null if there is nothing.
Json present(const std::string& name) {
  if (isSave(name)) return SaveData::savedGame(name);
  return stage::readStore(name == "medals" ? "VDR4misc" : "VDR4options")["savedata"];
}

// False, and nothing changed, if the record can't be trusted.
bool take(const std::string& name, const Json& record) {
  if (name == "medals") return Medals::loadMisc(record);
  if (name == "options") {
    const int chosen = language();
    const bool good = Options::load(record);
    if (!starting) setLanguage(chosen);  // they arrived after the player had chosen a language: keep that
    return good;
  }
  if (!SaveData::isTrustworthy(record)) return false;
  SaveData::keepGame(name, record);
  return true;
}

void takeFile(const std::string& name, const std::string& text) {
  if (!overwriting && present(name).size() > 0) return;
  const auto record = SaveData::decode(text);
  if (!record || !take(name, *record)) stage::log("the wrapper's ", name, " can't be used; nothing was changed");
}

// A file arrives in pieces numbered from 0; an empty piece with the number -1 ends it. Any other order drops the file.
void takePiece(const std::string& piece, const std::string& name, int index) {
  constexpr std::size_t largest = 1 << 20;
  if (index == 0) incoming = {name, "", 0};
  bool known = name == "medals" || name == "options" || isSave(name);
  if (!known || name != incoming.name || (index != incoming.next && index != -1) || incoming.text.size() > largest) {
    incoming = {};
    return;
  }
  log("VDR4 got " + name + " // part: " + std::to_string(index));
  incoming.text += piece;
  ++incoming.next;
  if (index == -1) takeFile(name, std::exchange(incoming, {}).text);
}

void received(const std::string& name, const Json& arguments) {
  if (name == "meowToStore") {
    takePiece(arguments.at(0).text(), arguments.at(1).text(), arguments.at(2).whole(-2));
  } else if (name == "loadCallback") {
    MainMenu::beginWith(arguments.at(0).text());
  } else if (name == "confirmSave") {
    log(" Save confirmed! ");
    settle(true);
  } else if (name == "confirmLoad") {
    log(" Loading finished! ");
    filesComplete = true;
  }
}

}  // namespace

void open() {
  if (!Options::applicationFeatures) return;
  receiver = std::make_unique<stage::Channel>(fromWrapper, received);
  messagesEnabled = starting = true;
  connected = filesRequested = filesComplete = overwriting = false;
  failures = 0;
  sendMessage("loadOptions");
  stage::onLog([](const std::string& line) {
    stage::post([line] { log(line); });  // in a later tick: stage::log may be called on any thread
  });
  testing = stage::every(1000, [] { sendMessage("testConnection"); });
}

void startGame() { starting = false; }

void close() {
  messagesEnabled = connected = starting = false;
  missed.clear();
  missedFiles.clear();
  texts.clear();
  for (const Pending& one : std::exchange(pending, {})) stage::stopTimer(one.patience);
  stage::onLog({});
  stage::stopTimer(testing);
  receiver.reset();
}

void sendMessage(const std::string& name, std::initializer_list<Json> arguments) {
  if (messagesEnabled) sendOrKeep({name, Json::array(arguments)});
}

void log(const std::string& line) {
  if (connected || starting) sendMessage("traceLog", {line});
}

void count(const std::string& group, const std::string& what) { log("Metric " + group + ": " + what); }

void sendSave(const std::string& name, const Json& record, std::function<void(bool)> saved) {
  if (saved) pending.push_back({name, std::move(saved), stage::after(10000, [] { settle(false); })});
  if (!messagesEnabled) return;
  texts[name] = SaveData::encode(record);
  sendFile(name);
}

void loadAllFiles(bool overwrite) {
  overwriting = overwrite;
  if (!messagesEnabled || (filesRequested && !overwrite)) return;
  filesRequested = true;
  log("Loading all save files...");
  sendMessage("loadAllFiles");
}

}  // namespace Wrapper
