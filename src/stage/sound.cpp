#include "stage/sound.h"

#include <SDL.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <thread>
#include <utility>

#include "stage/chance.h"
#include "stage/content.h"
#include "stage/log.h"
#include "stage/mailbox.h"
#include "stage/music.h"
#include "stage/sound_effects.h"
#include "stage/stage.h"

namespace stage {
namespace {

constexpr std::size_t mostVoices = 24, remembered = 1000;
constexpr float headroom = .7f;  // leaves room for two heavy hits at once

// Shared by three threads, under `lock`: the sound card's mixes, keepSounding() loads and makes sounds, and the game's
// asks for them.
struct Mixer {
  std::mutex lock;
  bool open = false;             // there is a sound card; without one, effects are dropped
  std::unique_ptr<Track> track;  // none while the sound set is being read, or without one
  std::string_view midi;         // the tune that should play, empty for none
  double from = 0;
  bool loop = false;
  std::vector<std::vector<std::int16_t>> sounds;  // by their place in effects(); empty until they are made
  std::deque<std::size_t> asked;                  // played before they were made
  struct Voice {
    const std::vector<std::int16_t>* sound;
    std::size_t at;
    float strength;
  };
  std::vector<Voice> voices;

  std::atomic<float> musicVolume = 1, soundVolume = 1;
  float musicNow = 0, soundNow = 0;  // the volumes glide, or each change would click
  std::vector<float> buffer;

  void begin(std::size_t sound) {
    // In quick succession the same sound would pile up far above a single one.
    const bool repeated = std::any_of(voices.begin(), voices.end(), [&](const Voice& voice) {
      return voice.sound == &sounds[sound] && voice.at < soundRate / 4;
    });
    if (voices.size() == mostVoices) voices.erase(voices.begin());
    voices.push_back({&sounds[sound], 0, repeated ? .5f : 1});
  }
  void mix(float* out, int frames);
};

void Mixer::mix(float* out, int frames) {
  std::lock_guard guard(lock);
  const auto samples = std::size_t(frames) * 2;
  std::fill_n(out, samples, 0.f);
  buffer.assign(samples, 0);
  if (track && !midi.empty()) track->render(buffer.data(), frames);
  const float musicStep = (musicVolume - musicNow) / float(frames);
  const float soundStep = (soundVolume - soundNow) / float(frames);
  for (Voice& voice : voices) {
    const std::size_t count = std::min(std::size_t(frames), voice.sound->size() - voice.at);
    for (std::size_t i = 0; i < count; i++) out[2 * i] += (*voice.sound)[voice.at + i] * voice.strength / 32767.f;
    voice.at += count;
  }
  std::erase_if(voices, [](const Voice& voice) { return voice.at == voice.sound->size(); });
  for (std::size_t i = 0; i < samples; i += 2) {
    musicNow += musicStep;
    soundNow += soundStep;
    const float effect = out[i] * soundNow * headroom;
    for (const std::size_t side : {i, i + 1}) {
      // Above this many sounds at once press together instead of crackling.
      constexpr float soft = .8f;
      const float wave = effect + buffer[side] * musicNow, over = std::abs(wave) - soft;
      out[side] = over <= 0 ? wave : std::copysign(soft + (1 - soft) * std::tanh(over / (1 - soft)), wave);
    }
  }
}

// Never destroyed, since the sound card may ask for more until the very end.
Mixer& mixer() {
  static auto& made = *new Mixer;
  return made;
}

void report(const std::string& line) {
  post([line] { log(line); });
}

std::unique_ptr<Track> trackWithInstruments() {
  for (const char* soundSet : {"/usr/share/sounds/sf2/TimGM6mb.sf2", "/usr/share/sounds/sf2/default-GM.sf2"})
    if (SDL_RWops* file = SDL_RWFromFile(soundSet, "rb")) {
      SDL_RWclose(file);
      if (auto track = std::make_unique<Track>(soundSet); track->hasInstruments()) return track;
    }
  report("no sound set, so there is no music (package timgm6mb-soundfont)");
  return nullptr;
}

void makeSound(std::size_t number) {
  const std::vector<float> waves = render(effects()[number].effect);
  std::vector<std::int16_t> sound(waves.size());
  std::transform(waves.begin(), waves.end(), sound.begin(), [](float wave) { return std::int16_t(wave * 32767); });
  std::lock_guard guard(mixer().lock);
  mixer().sounds[number] = std::move(sound);
}

// With `listed`, only if the system lists a sound card: ALSA prints eight lines for each attempt without one.
bool openDevice(SDL_AudioDeviceID& device, bool listed) {
  SDL_AudioSpec wanted{};
  wanted.freq = soundRate;
  wanted.format = AUDIO_F32SYS;
  wanted.channels = 2;
  wanted.samples = 1024;
  wanted.callback = [](void*, Uint8* out, int size) {
    mixer().mix(reinterpret_cast<float*>(out), size / int(2 * sizeof(float)));
  };
  if (SDL_InitSubSystem(SDL_INIT_AUDIO)) return false;
  device = listed && !SDL_GetNumAudioDevices(0) ? 0 : SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
  if (device) SDL_PauseAudioDevice(device, 0);
  else SDL_QuitSubSystem(SDL_INIT_AUDIO);
  return device;
}

// Fetches the instruments and makes all effects, those first that were already asked for.
void prepare() {
  auto track = trackWithInstruments();
  {
    std::lock_guard guard(mixer().lock);
    mixer().track = std::move(track);
    if (mixer().track && !mixer().midi.empty()) mixer().track->play(mixer().midi, mixer().from, mixer().loop);
  }
  auto& sounds = mixer().sounds;
  for (std::size_t next = 0;;) {
    std::unique_lock guard(mixer().lock);
    if (!mixer().asked.empty()) {
      const std::size_t number = mixer().asked.front();
      mixer().asked.pop_front();
      guard.unlock();
      if (sounds[number].empty()) makeSound(number);
      guard.lock();
      mixer().begin(number);
    } else if (next < sounds.size()) {
      guard.unlock();
      if (sounds[next].empty()) makeSound(next);
      next++;
    } else {
      return;
    }
  }
}

void setOpen(bool open) {
  std::lock_guard guard(mixer().lock);
  mixer().open = open;
  if (!open) {
    mixer().voices.clear();
    mixer().asked.clear();
  }
}

// The thread that opens the sound card as soon as there is one, and opens it again when the sound server comes back.
// Calls to SDL may hang here without holding up the game.
void keepSounding() {
  using std::chrono::seconds;
  for (bool prepared = false, told = false;;) {
    SDL_AudioDeviceID device = 0;
    while (!openDevice(device, told)) {
      if (!std::exchange(told, true))
        report(std::string("MUSIC ERROR: Possible sound devices missing? ") + SDL_GetError());
      std::this_thread::sleep_for(seconds(5));
    }
    setOpen(true);
    if (!std::exchange(prepared, true)) prepare();
    while (SDL_GetAudioDeviceStatus(device) != SDL_AUDIO_STOPPED) std::this_thread::sleep_for(seconds(1));
    setOpen(false);
    SDL_CloseAudioDevice(device);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }
}

// Effects by name: their places in effects(). From here on, everything belongs to the game's thread.
std::map<std::string, std::size_t> numbers() {
  std::map<std::string, std::size_t> found;
  for (std::size_t i = 0; i < effects().size(); i++) found[effects()[i].name] = i;
  return found;
}

std::set<std::string> missing;  // logged once each
void logMissing(const std::string& what) {
  if (missing.insert(what).second) log("no ", what);
}

std::deque<std::string> played;
std::map<std::string, std::int64_t> lastTick;
std::string tune;
int tunesPlayed = 0;

}  // namespace

void openSound() {
  static bool opened = false;
  if (opened) return;
  opened = true;
  mixer().sounds.resize(effects().size());
  std::thread(keepSounding).detach();
}

void playSound(const std::string& name) {
  static const auto known = numbers();
  const std::int64_t now = ticksBegun();
  if (const auto last = lastTick.find(name); last != lastTick.end() && last->second == now) return;
  lastTick[name] = now;
  std::string chosen = name;
  if (name == "11") chosen = std::to_string(13 + looks.below(10));
  else if (name == "12") chosen = std::to_string(13 + looks.below(3));
  const auto effect = known.find(chosen);
  if (effect == known.end()) return logMissing("sound " + name);
  played.push_back(chosen);
  if (played.size() > remembered) played.pop_front();
  std::lock_guard guard(mixer().lock);
  if (!mixer().open) return;
  if (mixer().sounds[effect->second].empty()) mixer().asked.push_back(effect->second);
  else mixer().begin(effect->second);
}

void soundVolume(double volume) { mixer().soundVolume = float(std::clamp(volume, 0., 1.)); }

const std::vector<std::string>& soundNames() {
  static const auto names = [] {
    std::vector<std::string> found;
    for (const NamedEffect& effect : effects()) found.push_back(effect.name);
    return found;
  }();
  return names;
}

std::vector<std::string> soundsPlayed() {
  std::vector<std::string> all(played.begin(), played.end());
  played.clear();
  return all;
}

void playMusic(const std::string& name, double from, bool loop, std::function<void()> ended) {
  stopMusic();
  const std::string path = "music/" + name + ".mid";
  if (!hasContent(path)) return logMissing("tune " + name);
  tune = name;
  // Counted in ticks, with and without a sound card, so that the game always goes the same way.
  if (!loop && ended)
    post(
        [ended = std::move(ended), number = tunesPlayed] {
          if (number == tunesPlayed) ended();
        },
        int(musicLength(name) * (1 - from) * ticksPerSecond));
  std::lock_guard guard(mixer().lock);
  mixer().midi = content(path);
  mixer().from = from;
  mixer().loop = loop;
  if (mixer().track) mixer().track->play(mixer().midi, from, loop);
}

void stopMusic() {
  tunesPlayed++;
  tune.clear();
  std::lock_guard guard(mixer().lock);
  mixer().midi = {};
  if (mixer().track) mixer().track->stop();
}

void musicVolume(double volume) { mixer().musicVolume = float(std::clamp(volume, 0., 1.)); }

const std::string& musicPlaying() { return tune; }

double musicLength(const std::string& name) {
  static std::map<std::string, double> lengths;
  if (const auto known = lengths.find(name); known != lengths.end()) return known->second;
  const std::string path = "music/" + name + ".mid";
  if (!hasContent(path)) return 0;
  Track silent("");
  silent.play(content(path), 0, false);
  return lengths.emplace(name, silent.seconds()).first->second;
}

}  // namespace stage
