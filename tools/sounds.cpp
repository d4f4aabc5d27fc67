// sounds OUT.wav [NAME ...]: writes these sound effects, or all of them, one after the other into a file to listen to,
// and prints how long and how loud each is.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <fstream>

#include "stage/sound_effects.h"

int main(int count, char** words) {
  if (count < 2) {
    std::puts("sounds OUT.wav [NAME ...]");
    return 1;
  }
  std::vector<float> all;
  for (const auto& [name, effect] : stage::effects()) {
    if (count > 2 && std::find(words + 2, words + count, name) == words + count) continue;
    const std::vector<float> sound = stage::render(effect);
    float peak = 0, power = 0;
    for (const float wave : sound) {
      peak = std::max(peak, std::abs(wave));
      power += wave * wave;
    }
    std::printf("%-16s %.2f s  peak %.2f  mean %.3f\n", name.c_str(), double(sound.size()) / stage::soundRate, peak,
                std::sqrt(power / float(sound.size())));
    all.insert(all.end(), sound.begin(), sound.end());
    all.resize(all.size() + stage::soundRate / 2);
  }
  std::ofstream file(words[1], std::ios::binary);
  const auto put = [&](std::uint32_t value, int bytes) { file.write(reinterpret_cast<char*>(&value), bytes); };
  const auto size = std::uint32_t(all.size() * 2);
  file << "RIFF";
  put(36 + size, 4);
  file << "WAVEfmt ";
  put(16, 4);
  put(1, 2);
  put(1, 2);
  put(stage::soundRate, 4);
  put(stage::soundRate * 2, 4);
  put(2, 2);
  put(16, 2);
  file << "data";
  put(size, 4);
  for (const float wave : all) put(std::uint16_t(std::int16_t(wave * 32767)), 2);
  return !file;
}
