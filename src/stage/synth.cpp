/*
 * Builds the samples of a sound effect by mixing the repeats of its layers into one growing
 * buffer, laying an echo over that and then bringing the whole to a common loudness. The order
 * matters: the echo lengthens the buffer, and the levelling has to measure what will be heard. The
 * random numbers come from one seed, set at the start of each rendering, so an added or dropped
 * draw changes the numbers after it.
 */
#include "stage/synth.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace stage {
namespace {

class Synthesiser {
 public:
  std::vector<float> render(const Effect& e) {
    std::vector<float> out;
    seed = 1;
    for (const Layer& l : e.layers)
      if (l.length > 0)
        for (int i = 0; i < l.times; i++) {
          // Drawn for the first repeat too, which isn't shifted, so that scatter doesn't change
          // how many numbers are used. With a gap of 0.1 s and a chance of 0.5, repeat 2 starts
          // 0.1 * (2 + 0.3) = 0.23 s after the delay.
          float chance = random();
          add(out, l, l.delay + l.gap * (i + (i && l.scatter ? chance * .6f : 0)),
              std::pow(l.step, i) * std::exp2(l.scatter * random() / 12), l.level * std::pow(.93f, i));
        }
    reverb(out, e.room);
    level(out, e.loud);
    return out;
  }

 private:
  std::uint32_t seed = 1;
  float random() {  // -1 to 1
    seed = seed * 1664525u + 1013904223u;
    return std::int32_t(seed) / 2147483648.f;
  }

  struct HighPass {  // of one pole: softens what lies below this frequency
    explicit HighPass(float hz) : share(1 - std::exp(-6.2832f * hz / soundRate)) {}
    float operator()(float x) {
      deep += (x - deep) * share;
      return x - deep;
    }
    float share, deep = 0;
  };

  // Makes all effects equally loud, except for their `loud`, and cuts off the silence at the end. The loudest 50 ms
  // decide, without the bass, which ears and small speakers hardly notice.
  static void level(std::vector<float>& out, float loud) {
    // Not zero, since both become divisors and an effect may be silent.
    float loudest = 1e-6f, peak = 1e-6f, sum = 0;
    constexpr std::size_t window = soundRate / 20;
    HighPass rumble(90), bass(300), restOfBass(300);
    std::vector<float> heard(out.size());
    for (std::size_t i = 0; i < out.size(); i++) {
      out[i] = rumble(out[i]);
      const float audible = restOfBass(bass(out[i]));
      heard[i] = audible * audible;
      // A running sum over the last 2205 samples: the newest comes in, the one that has left the
      // window goes out.
      sum += heard[i] - (i >= window ? heard[i - window] : 0);
      loudest = std::max(loudest, sum);
      peak = std::max(peak, std::abs(out[i]));
    }
    // Brings the loudest window to an RMS of 0.12 at `loud` 0 and about 0.24 at 6, unless a peak
    // would then pass 0.75.
    const float gain = std::min(.12f * std::pow(10.f, loud / 20) / std::sqrt(loudest / window), .75f / peak);
    while (!out.empty() && std::abs(out.back()) * gain < .0006f) out.pop_back();
    const std::size_t end = std::min<std::size_t>(out.size(), soundRate / 100);
    for (std::size_t i = 0; i < out.size(); i++) out[i] *= gain * std::min(1.f, float(out.size() - i) / end);
  }

  static float at(const Curve& c, float t, float turn) {  // glides softly from value to value
    const bool first = t < turn;
    t = first ? t / turn : (t - turn) / (1 - turn);
    t *= t * (3 - 2 * t);  // as stage::ease(), but rounded as floats are, or sounds would change
    // Glides by equal ratios: halfway from 200 to 800 Hz is 400, not 500. The start and the middle
    // are divisors and can't be 0.
    return first ? c.start * std::pow(c.middle / c.start, t) : c.middle * std::pow(c.end / c.middle, t);
  }

  struct Resonance {  // state variable filter, band pass
    float g = 0, k = 1, a = 0, b = 0;
    void tune(float hz, float ring) {
      // The tangent runs to infinity at half the sample rate, 22050 Hz, so the frequency is held
      // below that.
      g = std::tan(3.14159f * std::min(hz, 18000.f) / soundRate);
      k = 1 / ring;
    }
    float operator()(float x) {
      const float v = (a + g * (x - b)) / (1 + g * (g + k)), w = b + g * v;
      a = 2 * v - a;
      b = 2 * w - b;
      return v * k;
    }
  };

  void add(std::vector<float>& out, const Layer& l, float when, float pitch, float level) {
    const std::size_t from = std::size_t(std::max(0.f, when) * soundRate), count = std::size_t(l.length * soundRate);
    // Time to ring out, set by the lower of the two final frequencies. A ring of 10 that ends at
    // 500 Hz gives 10 / 500 * 2.2 = 0.044 s.
    const std::size_t tail = l.ring > 0 ? std::size_t(l.ring / std::min(l.low.end, l.high.end) * 2.2f * soundRate) : 0;
    if (out.size() < from + count + tail) out.resize(from + count + tail);
    Resonance low, high;
    float phase = 0, swing = 0, step = 0;
    for (std::size_t i = 0; i < count + tail; i++) {
      const float t = std::min(1.f, float(i) / count), now = float(i) / soundRate;
      if (i % 16 == 0) {  // follow the curves, every 16 samples
        step = at(l.pitch, t, l.turn) * pitch * std::exp2(l.wobble * std::sin(6.2832f * l.wobbleRate * now) / 12) /
               soundRate;
        if (l.ring > 0) {
          low.tune(at(l.low, t, l.turn) * pitch, l.ring);
          high.tune(at(l.high, t, l.turn) * pitch, l.ring);
        }
      }
      float x = 0;
      if (i < count) {
        const float shape = std::min(1.f, i / (l.attack * soundRate + 1)) * std::pow(1 - t, l.fade) *
                            (1 - l.growl * (.5f + .5f * std::sin(6.2832f * l.growlRate * now)));
        phase += step;
        swing += step * l.ratio;
        phase -= std::floor(phase);
        swing -= std::floor(swing);
        const float tone = std::sin(6.2832f * phase + l.metal * (1 - t) * std::sin(6.2832f * swing));
        // A saw tooth without its sharpest edge, so that high tones don't whistle.
        float saw = 1 - 2 * phase;
        // Both sides of the jump bend towards 0 within one step: at phase 0 the saw is 1 - 1, just
        // before phase 1 it is -1 + 1.
        if (phase < step) saw -= (1 - phase / step) * (1 - phase / step);
        else if (phase > 1 - step) saw += (1 - (1 - phase) / step) * (1 - (1 - phase) / step);
        // A number is drawn even without noise, so changing one layer's noise leaves the random
        // numbers of the later layers as they are.
        x = ((tone + (saw - tone) * l.buzz) * (1 - l.noise) + random() * l.noise) * shape;
      }
      if (l.ring > 0) x = (low(x) + 1.1f * high(x)) * 2;
      out[from + i] += x * level;
    }
  }

  static void reverb(std::vector<float>& out, float room) {
    if (room <= 0) return;
    const std::size_t dry = out.size();
    out.resize(dry + std::size_t(soundRate * (.15f + room)));
    std::vector<float> wet(out.size());
    for (int delay : {1557, 1617, 1491, 1422}) {
      std::vector<float> comb(delay);
      float damp = 0;
      for (std::size_t i = 0; i < out.size(); i++) {
        float& c = comb[i % delay];
        wet[i] += c;
        damp += (c - damp) * .55f;
        // The feedback is 0.92 at a room of 1, still below 1, so the echo dies away.
        c = out[i] + damp * (.62f + .3f * room);
      }
    }
    // Two all-pass filters in a row make the echoes denser without favouring some pitches over
    // others.
    for (int delay : {225, 556}) {
      std::vector<float> pass(delay);
      for (std::size_t i = 0; i < wet.size(); i++) {
        float& p = pass[i % delay];
        const float x = wet[i], y = p - x * .5f;
        p = x + y * .5f;
        wet[i] = y;
      }
    }
    for (std::size_t i = 0; i < out.size(); i++) out[i] += wet[i] * room * .35f;
  }
};

}  // namespace

std::vector<float> render(const Effect& effect) { return Synthesiser().render(effect); }

}  // namespace stage
