/*
 * Passes a play-through between two running copies over two named channels. The name still free
 * when the object is built decides the roles, and texts travel enciphered. sendGameFile() sends
 * the present game as JSON; at the other end receiveMessage() checks the deciphered text, adds the
 * medals and fills the autosave. openTransfer() has to come first, since nothing is sent without
 * the object.
 */
#include "save/save_transfer.h"

#include "save/save_data.h"
#include "save/text_cipher.h"
#include "services/links.h"
#include "services/settings.h"
#include "stage/channel.h"
#include "stage/log.h"
#include "state/debug.h"
#include "state/medals.h"

using stage::Json;

namespace {

// A copy on the player's own machine counts as the host "localhost".
bool isAllowed() { return (" " + Settings::value("transfer.hosts") + " ").find(" localhost ") != std::string::npos; }

// Set by the first usable save and cleared by closeTransfer(), so a new openTransfer() can accept
// one again.
bool gotData = false;

}  // namespace

FarloweSaveTransfer::FarloweSaveTransfer(std::function<void(const std::string&)> received) {
  if (!isAllowed()) return;
  auto hear = [this, received = std::move(received)](const std::string& name, const Json& arguments) {
    if (name == "readyMessage") isReadyToTransfer = true;
    if (name != "receiveMessage") return;
    if (auto text = Encrypter::decrypt(arguments.at(0).text(), Settings::value("transfer.key"))) received(*text);
  };
  receiver = std::make_unique<stage::Channel>(channelA, hear);
  if (receiver->isOpen()) return;
  std::swap(channelA, channelB);
  receiver = std::make_unique<stage::Channel>(channelA, hear);
  isSender = false;
  if (!receiver->isOpen()) return;
  // A taken name shows that the other copy is there already, so this one is ready at once and just
  // has to announce itself.
  isReadyToTransfer = true;
  stage::sendMessage(channelB, "readyMessage", Json::array({"1"}));
}

FarloweSaveTransfer::~FarloweSaveTransfer() = default;

void FarloweSaveTransfer::sendMessage(const std::string& text) {
  if (!isReadyToTransfer) return;
  if (const auto cipher = Encrypter::encrypt(text, Settings::value("transfer.key")))
    stage::sendMessage(channelB, "receiveMessage", Json::array({*cipher}));
}

void SaveData::openTransfer() {
  // Frees the channel held by an earlier object; otherwise the new one would find the name taken
  // and mistake it for another copy.
  closeTransfer();
  if (!Debug::pellhamGames && !Debug::tavri)
    farlSaveTransfer = std::make_unique<FarloweSaveTransfer>(SaveData::receiveMessage);
}

void SaveData::closeTransfer() {
  farlSaveTransfer.reset();
  gotData = false;
}

void SaveData::sendGameFile() {
  if (farlSaveTransfer) farlSaveTransfer->sendMessage(exportRecord().write());
}

void SaveData::receiveMessage(const std::string& text) {
  if (!Links::onFarl || gotData) return;
  const Json record = Json::parse(text).value_or(Json());
  if (!isTrustworthy(record)) return stage::log("another copy of the game has sent a save that can't be used");
  // Set after the check, so that an unusable save doesn't use up the one chance.
  gotData = true;
  Medals::addFrom(record);
  // keepGame() stores a record unchanged, so just the parts listed here are copied, and absent
  // ones are skipped.
  Json save = Json::object();
  for (auto* key :
       {"blocks",      "equipLevels", "equipOwnage", "equipUsage", "npcFlags", "itemQuantities", "rareItemCosts",
        "spellLevels", "spellOwnage", "spellUsage",  "playerData", "mapData",  "eventData",      "textFlags",
        "party",       "scans",       "gameStats",   "questNo",    "area",     "misc",           "sessions"})
    if (record.has(key)) save.set(key, record[key]);
  keepGame("autosave", save);
}
