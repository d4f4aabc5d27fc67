// One tune at a time, played by FluidSynth from its MIDI file with a sound set.
#pragma once
#include <fluidsynth.h>

#include <string_view>

namespace stage {

class Track {
 public:
  // With an empty path it has no instruments: enough to measure a tune.
  explicit Track(const char* soundSet);
  ~Track();
  Track(const Track&) = delete;
  Track& operator=(const Track&) = delete;
  bool hasInstruments() const { return instruments; }

  // Starts at `from`, a share of the tune's length (0 to 1). A loop continues from the tune's beginning.
  void play(std::string_view midi, double from, bool loop);
  void stop();
  double seconds() const;
  void render(float* stereo, int frames);

 private:
  static int tick(void* self, int now);
  static int event(void* synth, fluid_midi_event_t* event);

  fluid_settings_t* settings;
  fluid_synth_t* synth;
  fluid_player_t* player = nullptr;
  int end = 0;  // the tune's length in MIDI ticks
  bool looping = false, instruments = false;
};

}  // namespace stage
