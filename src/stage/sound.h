// Music and sound effects. Tunes are content/music/NAME.abc, effects are lines of content/sounds.txt. Both are mixed on
// the sound card's own thread, and nothing here ever holds up a tick. Until openSound(), and without a sound card or a
// sound set, everything works the same, only silently.
#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace stage {

// Opens the sound card in the background; without one the game goes on silently, and the log says so. It is never
// closed, so that the program can end without waiting for it.
void openSound();

// An effect by its name: "heal", "30", "element fire". 11 is any strike, 12 any light one. The same name sounds once a
// tick, and an unknown one is logged.
void playSound(const std::string& name);
void soundVolume(double volume);  // 0 to 1
const std::vector<std::string>& soundNames();
// Which effects were played since this was last asked (the last thousand).
std::vector<std::string> soundsPlayed();

// Replaces the current tune. `from` is where to start, a share of its length (0 to 1); a loop continues from the
// beginning. `ended` is called when a tune that doesn't loop is over, but not if it was replaced or stopped.
void playMusic(const std::string& name, double from = 0, bool loop = true, std::function<void()> ended = {});
void stopMusic();
void musicVolume(double volume);  // 0 to 1
// The name of the tune, empty for none, and how long a tune takes in seconds, 0 for an unknown one.
const std::string& musicPlaying();
double musicLength(const std::string& name);

}  // namespace stage
