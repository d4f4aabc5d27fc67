/*
 * Changes songs by fading: play() only queues a track, and repeated calls of loop() lower the
 * volume to 0, begin the queued one and raise it again. A full fade takes about 25 calls.
 */
#include "shell/bgm.h"

#include "shell/options.h"
#include "stage/chance.h"
#include "stage/sound.h"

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
  if (thisSong == SILENCE) return stage::stopMusic();
  const bool once = thisSong == GAME_OVER || thisSong == VICTORY;
  // The exchange comes first, so a song played once also uses up the flag, though it starts at 0.
  const double from = std::exchange(randomize, false) && !once ? stage::looks.part() / 1.5 : 0;
  stage::playMusic(thisSong, from, !once);
}

}  // namespace

void play(const std::string& track) {
  // A track already on its way must not fade out and restart.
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
