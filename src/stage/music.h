// One tune at a time, played by FluidSynth from its MIDI file with a sound set.
#pragma once
#include <fluidsynth.h>

#include <string_view>

namespace stage {

class Track {
 public:
  // An empty path is a player without instruments, which still knows how long a tune is.
  explicit Track(const char* soundSet);
  ~Track();
  Track(const Track&) = delete;
  Track& operator=(const Track&) = delete;
  bool hasInstruments() const { return instruments; }

  // From a part of the whole tune on (0 to 1). A looping one goes on from its beginning afterwards.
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
  int end = 0;  // in the file's own ticks
  bool looping = false, instruments = false;
};

}  // namespace stage
