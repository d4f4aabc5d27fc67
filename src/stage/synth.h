// A small synthesiser for sound effects. Each sound is a few layers: a tone, a reed, a hiss or a struck metal whose
// pitch glides through three values, and which may ring in a body, growl, wobble and repeat.
#pragma once
#include <array>
#include <vector>

namespace stage {

constexpr int soundRate = 44100;  // samples a second, in everything that sounds

struct Curve {
  float start = 0, middle = 0, end = 0;
};

struct Layer {
  Curve pitch{440, 440, 440};        // Hz
  float length = 0, turn = .3f;      // seconds (0: no layer); where the curves have their middle (share of length)
  float attack = .004f, fade = 2;    // seconds; how steeply it dies away (0 not at all)
  float buzz = 0, noise = 0;         // 0 to 1: from a pure tone to a reed; from a tone to a hiss
  float metal = 0, ratio = 1.41f;    // frequency modulation: strength, its pitch against the tone's
  float wobble = 0, wobbleRate = 6;  // the pitch swings by so many semitones, so many times a second
  float growl = 0, growlRate = 35;   // the level swings: depth 0 to 1, times a second
  Curve low{}, high{};               // two resonances in Hz: the mouth, the body of a stone ...
  float ring = 0;                    // how long they ring; 0: no resonances
  int times = 1;                     // repeats:
  float gap = .1f, step = 1, scatter = 0;  // distance in seconds, pitch factor, random semitones and gaps
  float delay = 0, level = 1;
};

struct Effect {
  std::array<Layer, 4> layers;
  float room = .12f;  // echo of a room, 0 to 1
  float loud = 0;     // decibels against the other effects
};

// Samples from -1 to 1, always the same for the same effect. All effects are equally loud, except for their `loud`.
std::vector<float> render(const Effect& effect);

}  // namespace stage
