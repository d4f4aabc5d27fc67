#include "stage/music.h"

#include <climits>

#include "stage/synth.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace stage {

Track::Track(const char* soundSet) {
#ifdef __SANITIZE_ADDRESS__
  const __lsan::ScopedDisabler unwatched;  // FluidSynth's library for sound sets loses some memory when it starts
#endif
  // Silence FluidSynth's own messages; hasInstruments() tells whether the sound set was loaded.
  for (const int level : {FLUID_PANIC, FLUID_ERR, FLUID_WARN, FLUID_INFO, FLUID_DBG})
    fluid_set_log_function(
        level, [](int, const char*, void*) {}, nullptr);
  settings = new_fluid_settings();
  fluid_settings_setnum(settings, "synth.sample-rate", soundRate);
  fluid_settings_setnum(settings, "synth.gain", 1);  // the tunes are balanced for this gain
  synth = new_fluid_synth(settings);
  instruments = *soundSet && fluid_synth_sfload(synth, soundSet, 1) != FLUID_FAILED;
}

Track::~Track() {
  stop();
  delete_fluid_synth(synth);
  delete_fluid_settings(settings);
}

void Track::play(std::string_view midi, double from, bool loop) {
  stop();
  player = new_fluid_player(synth);
  looping = loop;
  end = INT_MAX;
  fluid_player_set_playback_callback(player, event, synth);
  fluid_player_set_tick_callback(player, tick, this);
  fluid_player_add_mem(player, midi.data(), midi.size());
  fluid_player_play(player);
  float nothing[2 * 64];
  render(nothing, 64);  // the player reads the file, and so learns its length, only while the synth renders
  end = fluid_player_get_total_ticks(player) / 240 * 240;  // the file itself ends a little after its last bar
  if (from > 0) fluid_player_seek(player, int(from * end));
}

void Track::stop() {
  if (player) delete_fluid_player(player);
  player = nullptr;
  fluid_synth_system_reset(synth);  // silence, and no pedal or volume left over for the next tune
}

double Track::seconds() const { return player ? double(end) * fluid_player_get_midi_tempo(player) / 480'000'000 : 0; }

void Track::render(float* stereo, int frames) { fluid_synth_write_float(synth, frames, stereo, 0, 2, stereo, 1, 2); }

// The loop is a seek back to the beginning. The player's own loop would come 26 ticks late, since the file ends there.
int Track::tick(void* self, int now) {
  auto& track = *static_cast<Track*>(self);
  if (track.looping && now >= track.end) fluid_player_seek(track.player, 1);  // the first notes stand on tick 1
  return FLUID_OK;
}

// Drops the "all sound off" that a seek sends to every channel, so that the last notes ring on when the tune loops.
int Track::event(void* synth, fluid_midi_event_t* event) {
  constexpr int controlChange = 0xB0, allSoundOff = 120;
  if (fluid_midi_event_get_type(event) == controlChange && fluid_midi_event_get_control(event) == allSoundOff)
    return FLUID_OK;
  return fluid_synth_handle_midi_event(synth, event);
}

}  // namespace stage
