#include "state/bgm.h"

#include <map>

#include "stage/chance.h"
#include "stage/content.h"
#include "stage/log.h"
#include "stage/sound.h"
#include "state/options.h"

namespace BGM {
namespace {

constexpr double step = 0.04, top = 1;
bool fadesIn = false;
double volume = 0, songVolume = 1;
std::string nextSong, thisSong = " ";

void begin() {
  thisSong = std::exchange(nextSong, "");
  songVolume = thisSong == NOSTALGIA ? 0.6 : 0.8;
  volume = step;
  fadesIn = true;
  const bool anywhere = std::exchange(randomize, false);  // silence counts: the tune after it begins at its start
  if (thisSong == SILENCE) return stage::stopMusic();
  const bool once = thisSong == GAME_OVER || thisSong == VICTORY;
  const double from = anywhere && !once ? stage::looks.part() / 1.5 : 0;
  stage::playMusic(thisSong, from, !once);
}

}  // namespace

static const std::string* find(std::string_view name) {
#define TUNE(name) \
  { #name, &name }
  static const std::map<std::string_view, const std::string*> tunes{TUNE(SILENCE),
                                                                    TUNE(BLOODY_BLOODLUST),
                                                                    TUNE(BLEEDING_FIGHT),
                                                                    TUNE(FIRST_SNOW),
                                                                    TUNE(NOSTALGIA),
                                                                    TUNE(NOSTALGIA_PIANO),
                                                                    TUNE(CRYSTALIS_FANTASIA),
                                                                    TUNE(DERELICT_FACTORY),
                                                                    TUNE(DUSTBLOWN_TRAVELS),
                                                                    TUNE(ELFIN),
                                                                    TUNE(ESTAVIUS_PIANO),
                                                                    TUNE(FAERIE_BREEZE),
                                                                    TUNE(FALLEN_BLOOD),
                                                                    TUNE(GLITCH_THEME),
                                                                    TUNE(INTO_COMBAT),
                                                                    TUNE(OUTSIDE_BATTLEMENTS),
                                                                    TUNE(THE_ABANDONED),
                                                                    TUNE(VAN_AL_TAG_SHORT),
                                                                    TUNE(VAN_AL_TAG_LONG),
                                                                    TUNE(WESHDOOR_CONCERT),
                                                                    TUNE(GAME_OVER),
                                                                    TUNE(VICTORY),
                                                                    TUNE(TRAILER_THEME),
                                                                    TUNE(ALT_BOSS_THEME),
                                                                    TUNE(MEGA_BOSS_THEME),
                                                                    TUNE(BATTLE_AREA),
                                                                    TUNE(DARK_PLAYERS),
                                                                    TUNE(OLD_BOSS_THEME),
                                                                    TUNE(HYDRA_THEME)};
#undef TUNE
  auto found = tunes.find(name);
  return found == tunes.end() ? nullptr : found->second;
}

static bool isFile(std::string_view name) { return stage::hasContent("music/" + std::string(name) + ".mid"); }
bool isKnown(std::string_view name) {
  auto* tune = find(name);
  return (tune && *tune == SILENCE) || isFile(tune ? *tune : name);
}

std::string track(std::string_view name) {
  if (auto* tune = find(name)) return *tune;
  if (isFile(name)) return std::string(name);
  stage::log("there is no tune ", name);
  return SILENCE;
}

void play(const std::string& track) {
  if (fadesIn && (track == thisSong || track == nextSong)) return;
  fadesIn = false;
  nextSong = track;
}

void loop() {
  if (fadesIn && volume < top) volume += step;
  if (!fadesIn && volume > 0) volume -= step;
  if (volume <= 0 && !nextSong.empty()) begin();
  setVolume();
}

void setVolume() { stage::musicVolume(std::max(0.0, volume) * Options::music / 130 * songVolume); }
void stop() { stage::stopMusic(); }
void pause() {
  volume = 0.2;
  setVolume();
}
void resume() {
  volume = top;
  setVolume();
}

}  // namespace BGM
