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
  post(message, matters.count(message.name) ? [message] { missed.push_back(message); } : std::function<void()>());
}

void sendFile(const std::string& name) {
  const std::string& text = texts[name];
  auto failed = [name] { missedFiles.insert(name); };
  int index = 0;
  for (std::size_t at = 0; at < text.size(); at += pieceLength)
    post({"saveToMeow", Json::array({name, text.substr(at, pieceLength), index++})}, failed);
  post({"saveToMeow", Json::array({name, "", -1})}, failed);
}

void sendAgain() {
  auto messages = std::exchange(missed, {});
  auto isWindow = [](const Message& message) { return message.name == "toggleFullscreen"; };
  auto last = std::find_if(messages.rbegin(), messages.rend(), isWindow);
  for (auto one = messages.begin(); one != messages.end(); ++one) {
    if (isWindow(*one) && one != last.base() - 1) continue;
    if (one->name != "exitGame") log(isWindow(*one) ? " Resending fullscreen." : " Resending achievement.");
    sendOrKeep(*one);
  }
  for (auto& name : std::exchange(missedFiles, {})) {
    log(name == "medals" ? " Saving medals." : " Resending save data: " + name);
    sendFile(name);
  }
}

void delivered(bool arrived) {
  if (arrived == connected && !starting) return;
  if (arrived) {
    failures = 0;
    if (std::exchange(connected, true)) return;
    log("Connection regained.");
    sendAgain();
  } else if (std::exchange(connected, false)) {
    log("ERROR: Connection lost.");
  } else if (starting && ++failures == 2) {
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

void import(const std::string& name, const std::string& text) {
  const Json present = isSave(name)       ? SaveData::savedGame(name)
                       : name == "medals" ? stage::readStore("VDR4misc")["savedata"]
                                          : stage::readStore("VDR4options")["savedata"];
  if (!overwriting && present.size() > 0) return;
  auto record = SaveData::decode(text);
  bool good = false;
  if (!record) good = false;
  else if (name == "medals") good = Medals::loadMisc(*record);
  else if (name == "options") {
    const int chosen = language();
    good = Options::load(*record);
    if (!starting) setLanguage(chosen);  // they arrived after the player had chosen a language: keep that
  } else if ((good = SaveData::isTrustworthy(*record))) SaveData::keepGame(name, *record);
  if (!good) stage::log("the wrapper's ", name, " can't be used; nothing was changed");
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
  if (index == -1) import(name, std::exchange(incoming, {}).text);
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
