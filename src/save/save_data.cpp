#include "save/save_data.h"

#include <glib.h>

#include <algorithm>
#include <filesystem>
#include <map>

#include "battle/player.h"
#include "battle/speech.h"
#include "data/constants.h"
#include "data/items.h"
#include "data/texts.h"
#include "save/record.h"
#include "services/facade.h"
#include "stage/clock.h"
#include "stage/digest.h"
#include "stage/log.h"
#include "stage/store.h"
#include "state/events.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/wrapper.h"
#include "world/map_data.h"
#include "world/map_menu.h"
#include "world/npcs.h"

using stage::Json;

namespace SaveData {
namespace {

void beginRound() {
  sessions = {{g_random_int()}};
  mayReplace.reset();
}

// The play time at which two games parted; 0 for different rounds.
int partedAt(const std::vector<Session>& one, const std::vector<Session>& other) {
  int time = 0;
  for (const Session& mine : one)
    for (const Session& theirs : other)
      if (mine.number == theirs.number) time = std::max(time, std::min(mine.end, theirs.end));
  return time;
}

// Whether the later game goes on from the earlier one, or is the same moment of it.
bool leadsTo(const std::vector<Session>& earlier, const std::vector<Session>& later) {
  return partedAt(earlier, later) >= earlier.back().end;
}

}  // namespace

void init() {
  playTime = playTimeAtLoad = playersWounded = foesDefeated = chestsOpened = secretsFound = stepsWalked = 0;
  maxDamage = 0;
  money = Constants::STARTING_MONEY;
  questNo = 1;
  beginRound();
  lastRound.clear();
}

// Levels, skills, equipment, food and materials stay. The map starts anew, since tempSave is empty.
void completeGame() {
  Medals::unlock("quest" + std::to_string(questNo));
  questNo = std::min(questNo + 1, 3);
  lastRound = sessions;
  lastRound.back().end = playTime;
  beginRound();
  MainMenu::gallery = true;
  MainMenu::loadFile = 0;
  Game::tempSave.clear();
  Items::clearKeyItems();
  NPCs::init();
  for (auto group :
       {Lines::skills, Lines::foes, Lines::god, Lines::hits, Lines::hits2, Lines::deaths, Lines::revives, Lines::eats})
    for (int i = 0; i < Text::count(group); ++i) Text::setSpoken(group, i, false);
  chestsOpened = secretsFound = 0;
  Events::init();
  Events::happen("CATGOD_DEFEATED");
  Global::battleState = 0;
  Game::skipAutosave = false;
  playTimeAtLoad = -120;  // the ending must be saved at once
}

// ---------------------------------------------------------------- slots

std::string nameOf(int slot) { return slot == autosave ? "autosave" : "file" + std::to_string(slot); }

static Json* listed(const std::string& name) {
  for (int slot = 1; slot <= autosave; ++slot)
    if (name == nameOf(slot)) return &saveDataList[std::size_t(slot)];
  return nullptr;
}

bool isFilled(int slot) { return savedGame(nameOf(slot))["party"].size() > 0; }

bool anyFilled() {
  for (int slot = 1; slot <= autosave; ++slot)
    if (isFilled(slot)) return true;
  return false;
}

constexpr int littlePlay = 120;  // seconds of play that may go unsaved
constexpr int halfAnHour = 30 * 60;

// The file into which the present autosave goes before this game saves itself.
constexpr int NOWHERE = 0;  // it isn't needed any more
constexpr int LOST = -1;    // it is needed, but all files are full
static int refugeFrom(const Json& record) {
  const Json older = savedGame(nameOf(autosave));
  const auto game = sessionsOf(record), last = sessionsOf(older);
  if (!older["party"].size() || last.back().end - partedAt(last, game) <= littlePlay) return NOWHERE;
  std::map<int, std::vector<Session>> saves{{autosave, last}};
  std::vector<int> copies;  // of the same round
  int free = LOST;
  int furthest = last.back().end;
  int reached = 0;  // the play time up to which the files have this game
  for (int slot = files; slot > 0; --slot) {
    const Json file = savedGame(nameOf(slot));
    if (!file["party"].size()) {
      free = slot;
      continue;
    }
    const auto& save = saves[slot] = sessionsOf(file);
    if (leadsTo(save, game)) reached = std::max(reached, save.back().end);
    if (!file["kept"].truth() || save.front().number != last.front().number) continue;
    copies.push_back(slot);
    furthest = std::max(furthest, save.back().end);
  }
  // The seconds of play that no other save has.
  auto own = [&](int slot) {
    int elsewhere = 0;
    for (auto& [other, save] : saves)
      if (other != slot) elsewhere = std::max(elsewhere, partedAt(saves[slot], save));
    return saves[slot].back().end - elsewhere;
  };
  if (own(autosave) <= littlePlay) return NOWHERE;
  int spare = LOST;
  int least = halfAnHour;  // the most that may be lost with a copy
  for (int slot : copies) {
    const int end = saves[slot].back().end, lost = own(slot);
    // Until this game is saved, a copy may be all that the disk has of it.
    if (end == reached && leadsTo(saves[slot], game)) continue;
    if (lost >= least || (lost && end == furthest)) continue;
    spare = slot;
    least = lost;
  }
  if (spare == LOST) spare = free;
  if (spare != LOST) return spare;
  return leadsTo(last, lastRound) && own(autosave) < halfAnHour ? NOWHERE : LOST;
}

bool costsAutosave(const Json& record) { return refugeFrom(record) == LOST; }

int fileOfLastRound() {
  const bool saved = sessionsOf(savedGame(nameOf(autosave))).front().number == sessions.front().number;
  if (lastRound.empty() || !saved) return 0;
  int found = 0, furthest = 0;
  for (int slot = 1; slot <= files; ++slot) {
    const auto save = sessionsOf(savedGame(nameOf(slot)));
    if (save.back().end <= furthest || !leadsTo(save, lastRound)) continue;
    found = slot;
    furthest = save.back().end;
  }
  return found;
}

// Keeps a record on the disk, with the wrapper and in the cloud, as far as this edition uses them.
static void write(const std::string& name, const Json& record, const Saved& saved) {
  auto told = [name, saved](bool done) {
    if (!done) stage::log(name, " couldn't be written; what was saved before is still there");
    if (saved) saved(done);
  };
  if (!Options::enableStores) {
    auto listIt = [name, record, told](bool done) {
      if (Json* there = listed(name); there && done) *there = record;
      told(done);
    };
    if (VerifyTool::Instance && VerifyTool::Instance->verifyGov)  // then the cloud confirms the save
      return VerifyTool::saveDataToService(name, record, listIt);
    return Wrapper::sendSave(name, record, listIt);
  }
  Wrapper::sendSave(name, record);
  keepGame(name, record, told);
}

bool saveGame(const std::string& name, Saved saved) {
  static std::string copying;  // the file to which an older autosave is on its way: in the cloud that takes seconds
  if (name != nameOf(autosave)) {
    if (name == copying) copying.clear();  // the player has chosen the same one
    MapMenu::completeTip(3);
    write(name, writeRecord(true), saved);
    return true;
  }
  if (playTime <= playTimeAtLoad + littlePlay) return true;
  const Json record = writeRecord(false);
  const int refuge = refugeFrom(record);
  if (refuge == LOST) {
    if (!mayReplace.value_or(false)) return false;
    lastRound.clear();  // its end may be lost, so no file is named
  }
  mayReplace.reset();
  if (refuge <= 0) {
    write(name, record, saved);
    return true;
  }
  const Json older = copyOf(savedGame(name));
  copying = nameOf(refuge);
  // The autosave is replaced only once its copy is safe. By then a later one may have been written.
  write(copying, older, [name, record, saved, file = copying](bool copied) {
    const bool later = leadsTo(sessionsOf(record), sessionsOf(savedGame(name)));
    if (copied && file == copying && !later) write(name, record, saved);
    else if (saved) saved(copied);
  });
  return true;
}

void keepGame(const std::string& name, const Json& record, Saved saved) {
  VerifyTool::saveDataToService(name, record);
  if (Options::enableStores)
    return stage::writeStore("VDR4" + name, Json::object({{"savedata", record}}), std::move(saved));
  if (Json* there = listed(name)) *there = record;
}

Json savedGame(const std::string& name) {
  const Json* there = Options::enableStores ? nullptr : listed(name);
  return there && there->has("spellLevels") ? *there : stage::readStore("VDR4" + name)["savedata"];
}

void deleteGame(int slot, Saved deleted) {
  saveDataList[std::size_t(slot)] = {};
  Wrapper::sendMessage("deleteMeow", {nameOf(slot) + ".meow"});
  stage::deleteStore("VDR4" + nameOf(slot), std::move(deleted));
  VerifyTool::deleteServiceData("VDR4" + nameOf(slot));
}

bool loadGame(const Json& record) {
  if (!isComplete(record)) return false;
  if (int faults = takeRecord(record)) stage::log("the save had ", faults, " wrong values; they were put right");
  playTimeAtLoad = playTime;
  sessions = sessionsOf(record);
  sessions.push_back({g_random_int()});
  MapData::area.clear();
  if (record["medals"].isArray()) Medals::addFrom(record);
  return true;
}

// ---------------------------------------------------------------- files

std::string exportFolder() {
  const char* documents = g_get_user_special_dir(G_USER_DIRECTORY_DOCUMENTS);
  return documents ? documents : g_get_home_dir();
}

std::set<std::string> importFolders() {
  std::set<std::string> folders;
  std::error_code none;
  // By their real paths, since several of them may be the same one.
  auto add = [&](const std::string& path) { folders.insert(std::filesystem::canonical(path, none)); };
  add(exportFolder());
  for (auto one : {G_USER_DIRECTORY_DOWNLOAD, G_USER_DIRECTORY_DESKTOP})
    if (const char* path = g_get_user_special_dir(one)) add(path);
  return folders;
}

std::string captionOf(const std::string& path) {
  constexpr int longest = 38;  // letters
  const std::string stem = path.substr(path.rfind('/') + 1, path.rfind('.') - path.rfind('/') - 1);
  char* readable = g_filename_display_name(stem.c_str());
  const bool cut = g_utf8_strlen(readable, -1) > longest;
  const std::string caption(readable,
                            g_utf8_offset_to_pointer(readable, cut ? longest - 1 : g_utf8_strlen(readable, -1)));
  g_free(readable);
  return cut ? caption + "…" : caption;
}

Json exportRecord() {
  Json record = writeRecord(true);
  record.set("medals", Medals::sendMedals());
  record.set("score", endlessBattlesScore);
  return record;
}

void exportGame(std::function<void(const std::string&)> saved) {
  MapMenu::completeTip(3);
  int level = 1;
  for (const Player* hero : Game::party) level = std::max(level, int(hero->level));
  const std::tm now = stage::localTime();
  char today[20];
  std::strftime(today, sizeof today, "%Y-%m-%d", &now);
  stage::writeNewFile(exportFolder(), text("save.exportName", {std::to_string(level), today}), ".meow",
                      encode(exportRecord()), [saved](const std::string& path) {
                        if (path.empty())
                          stage::log("ERROR: VDR4 does not have permission to create files. Is incognito mode on?");
                        saved(path);
                      });
}

std::string encode(const Json& record) { return stage::toBase64(record.write()); }

std::optional<Json> decode(const std::string& text) {
  auto plain = stage::fromBase64(text);
  auto record = plain ? Json::parse(*plain) : std::nullopt;
  if (record && !record->isObject()) record.reset();
  return record;
}

bool isTrustworthy(const Json& record) {
  const Json& medals = record["medals"];
  bool fine = medals.isNull() || (medals.isArray() && medals.size() <= Medals::MEDALS.size());
  for (const Json& medal : medals) fine &= medal.isBool() || medal.isNull();
  const Json& score = record["score"];
  fine &= score.isNull() || (score.isNumber() && score.number() == score.whole() && score.whole() >= 0);
  return fine && isComplete(record) && countFaults(record) == 0;
}

}  // namespace SaveData
