#include "state/options.h"

#include <algorithm>

#include "data/spells.h"
#include "services/facade.h"
#include "stage/log.h"
#include "stage/sound.h"
#include "stage/store.h"
#include "stage/window.h"
#include "state/wrapper.h"

namespace Options {

bool& learnAllSkills = Spells::learnAllSkills;

namespace {

constexpr std::string_view difficulties[] = {"zero", "easy", "normal", "hard", "epic"};
constexpr std::string_view qualities[] = {"low", "medium", "high"};
constexpr std::size_t SWITCHED = std::size(SWITCHES);
constexpr std::string_view format = "2.0";  // of the stored record; window sizes of another format don't count

template <class Names>
int indexOf(const Names& names, const std::string& name) {
  auto found = std::find(std::begin(names), std::end(names), name);
  return found == std::end(names) ? -1 : int(found - std::begin(names));
}

// Reads the values of a record. Counts the wrong ones and replaces them by the nearest allowed value or a default.
struct Reader {
  int wrong = 0;
  int whole(const stage::Json& value, int least, int most, int otherwise) {
    if (!value.isNumber()) {
      ++wrong;
      return otherwise;
    }
    int n = value.whole();
    if (n != value.number() || n < least || n > most) ++wrong;
    return std::clamp(n, least, most);
  }
  bool truth(const stage::Json& value, bool otherwise) {
    if (!value.isBool()) ++wrong;
    return value.truth(otherwise);
  }
  template <class Names>
  int named(const stage::Json& value, const Names& names, int otherwise) {
    int index = indexOf(names, value.text());
    if (index < 0) {
      ++wrong;
      return otherwise;
    }
    return index;
  }
};

struct Settings {
  int language = CHINESE, sound = 80, music = 80, quality = LOW, difficulty = NORMAL, windowSize = 1,
      fullscreenSize = 3;
  bool on[SWITCHED];
};

Settings present() {
  Settings now{language(), sound, music, quality, difficulty, windowSize, fullscreenSize, {}};
  for (std::size_t i = 0; i < SWITCHED; ++i) now.on[i] = *SWITCHES[i].on;
  return now;
}

Settings read(const stage::Json& record, Reader& reader) {
  Settings s = present();
  const stage::Json& all = record["everything"];
  if (!all.isNull()) {
    // The first version stored 15 values. Switches that a record doesn't have stay as they are.
    if (!all.isArray() || all.size() < 15 || all.size() > 5 + SWITCHED) ++reader.wrong;
    s.language = reader.whole(all.at(0), 0, LANGUAGES - 1, CHINESE);
    s.quality = reader.named(all.at(1), qualities, LOW);
    s.difficulty = reader.named(all.at(2), difficulties, NORMAL);
    s.sound = reader.whole(all.at(3), 0, 100, 80);
    s.music = reader.whole(all.at(4), 0, 100, 80);
    for (std::size_t i = 0; i < SWITCHED && 5 + i < all.size(); ++i) s.on[i] = reader.truth(all.at(5 + i), s.on[i]);
  }
  const stage::Json& window = record["windowSettings"];
  if (!window.isNull()) {
    bool known = record["version"].text() == format;
    s.windowSize = known ? reader.whole(window.at(1), 1, 6, 1) : 1;
    s.fullscreenSize = known ? reader.whole(window.at(2), 0, 7, 1) : 1;
  }
  return s;
}

stage::Json stored;  // as this copy of the game last read or wrote it

void apply(const Settings& s) {
  setLanguage(s.language);
  quality = Quality(s.quality);
  difficulty = Difficulty(s.difficulty);
  sound = s.sound;
  music = s.music;
  for (std::size_t i = 0; i < SWITCHED; ++i) *SWITCHES[i].on = s.on[i];
  keyboard = fullscreenMode = false;
  windowSize = s.windowSize;
  fullscreenSize = s.fullscreenSize;
  stage::soundVolume(sound / 100.0);
}

}  // namespace

// ---------------------------------------------------------------- cheats and challenges

const std::array<Cheat, 18>& cheats() {
  static const std::array<Cheat, 18> all{{
      {"superEffective", &superEffective, Cheat::cheat, &extraFoeResistance, 1},
      {"feebleFoes", &feebleFoes, Cheat::cheat, &bulkyFoes, 2},
      {"summoner", &summoner, Cheat::cheat, nullptr, 3},
      {"unlimited", &unlimited, Cheat::cheat, nullptr, 4},
      {"evenAwards", &evenAwards, Cheat::neither, nullptr, 17},
      {"preemptiveStrike", &preemptiveStrike, Cheat::cheat, &surpriseAttack, 5},
      {"learnAllSkills", &learnAllSkills, Cheat::cheat, nullptr, 6},
      {"extraAttacks", &extraAttacks, Cheat::cheat, nullptr, 7},
      {"autoScan", &autoScan, Cheat::neither, nullptr, 8},
      {"extraFoeResistance", &extraFoeResistance, Cheat::challenge, &superEffective, 9},
      {"bulkyFoes", &bulkyFoes, Cheat::challenge, &feebleFoes, 10},
      {"evasiveFoes", &evasiveFoes, Cheat::challenge, nullptr, 11},
      {"offensiveFoes", &offensiveFoes, Cheat::challenge, nullptr, 12},
      {"noRareFood", &noRareFood, Cheat::challenge, nullptr, 18},
      {"surpriseAttack", &surpriseAttack, Cheat::challenge, &preemptiveStrike, 13},
      {"noGrinding", &noGrinding, Cheat::challenge, nullptr, 14},
      {"noReviveTurn", &noReviveTurn, Cheat::challenge, nullptr, 15},
      {"noFoeHPbars", &noFoeHPbars, Cheat::challenge, nullptr, 16},
  }};
  return all;
}

void set(const Cheat& cheat, bool on) {
  *cheat.flag = on;
  if (on && cheat.clears) *cheat.clears = false;
}

bool cheatsOn() {
  return std::any_of(cheats().begin(), cheats().end(),
                     [](auto& one) { return one.group == Cheat::cheat && *one.flag; });
}
bool challengesOn() {
  return std::any_of(cheats().begin(), cheats().end(),
                     [](auto& one) { return one.group == Cheat::challenge && *one.flag; });
}
bool allChallenges() {
  return std::all_of(cheats().begin(), cheats().end(),
                     [](auto& one) { return one.group != Cheat::challenge || *one.flag; });
}
void clearCheats() {
  for (const Cheat& cheat : cheats()) *cheat.flag = false;
}

// ---------------------------------------------------------------- keeping them

void load() {
  Reader reader;
  setLanguage(CHINESE);
  const stage::Json kept = stage::readStore("VDR4options")["savedata"];
  apply(read(kept, reader));
  if (kept["windowSettings"].isNull()) windowSize = stage::fittingWindowSize();
  stored = record();
  if (reader.wrong) stage::log("the stored options had ", reader.wrong, " wrong values; they were put right");
}

bool load(const stage::Json& record) {
  Reader reader;
  Settings settings = read(record, reader);
  if (reader.wrong || !record.isObject()) return false;
  apply(settings);
  initWindow();
  return true;
}

stage::Json record() {
  stage::Json all = stage::Json::array({language(), qualities[quality], difficulties[difficulty], sound, music});
  for (auto& one : SWITCHES) all.add(*one.on);
  return stage::Json::object({{"everything", all},
                              {"windowSettings", stage::Json::array({fullscreenMode, windowSize, fullscreenSize})},
                              {"version", format}});
}

void save() {
  stage::soundVolume(sound / 100.0);
  stage::Json now = record();
  Wrapper::sendSave("options", now);
  VerifyTool::saveDataToService("options", now);
  if (!enableStores) return;
  const stage::Json before = std::exchange(stored, now), there = stage::readStore("VDR4options")["savedata"];
  // Only write what this copy of the game has changed: another running copy may have stored other options.
  for (auto* group : {"everything", "windowSettings"}) {
    stage::Json all = now[group];
    for (std::size_t i = 0; i < all.size() && i < there[group].size(); ++i)
      if (all.at(i) == before[group].at(i)) all.set(i, there[group].at(i));
    now.set(group, std::move(all));
  }
  stage::writeStore("VDR4options", stage::Json::object({{"savedata", std::move(now)}}));
}

// ---------------------------------------------------------------- switches

int getDifficulty() { return std::max(0, difficulty - EASY); }

void toggleSound() {
  if (sound) soundTemp = std::exchange(sound, 0);
  else sound = soundTemp;
  stage::soundVolume(sound / 100.0);
}

void toggleMusic() {
  if (music) musicTemp = std::exchange(music, 0);
  else music = musicTemp;
}

void toggleQuality() {
  if (quality != MEDIUM) quality = quality == LOW ? HIGH : LOW;
}

void toggleFullscreen() {
  fullscreenMode = !fullscreenMode;
  if (Wrapper::messagesEnabled) Wrapper::sendMessage("toggleFullscreen", {fsmode, fullscreenMode});
  else stage::setFullscreen(fullscreenMode);
}

void refreshResolution() {
  if (!fullscreenMode) return;
  toggleFullscreen();
  toggleFullscreen();
}

void initWindow() {
  if (Wrapper::messagesEnabled) Wrapper::sendMessage("setWindowSize" + std::to_string(windowSize));
  else stage::setWindowSize(windowSize);
}

void setWindowSize(int size) {
  windowSize = std::clamp(size, 1, 6);
  initWindow();
}

void setFullscreenResolution(int mode) { fsmode = mode; }
void exitGame() {
  Wrapper::sendMessage("exitGame");
  stage::leave();
}

void trackOptions() {
  auto either = [](bool yes, const char* on, const char* off) { return std::string(yes ? on : off); };
  for (const std::string& one : {std::string(difficulties[difficulty]), std::string(qualities[quality]),
                                 either(sound, "soundOn", "soundOff"), either(music, "musicOn", "musicOff"),
                                 either(keyboard, "keyboard", "mouse"), either(idleBackgrounds, "bgsOn", "bgsOff"),
                                 either(idleFoes, "foesOn", "foesOff"), either(idlePlayers, "playersOn", "playersOff")})
    Wrapper::count("Options", one);
}

}  // namespace Options
