// Random numbers, the same on every machine. `rules` and `looks` are separate generators, so that a new idle animation
// changes no battle. Never use the standard distributions: they differ between compilers. So does the order in which a
// call's arguments are worked out: only one of them may draw a number.
#pragma once
#include <cstdint>

namespace stage {

class Chance {
 public:
  void seed(std::uint64_t number) {
    state = number * 2 + 1;
    next();
    next();
  }
  // A whole number from 0 to n - 1; 0 when n is below 1.
  int below(int n) { return n < 1 ? 0 : int(std::uint64_t(next()) * std::uint64_t(n) >> 32); }
  // From 0 up to, but never, 1.
  double part() { return next() / 4294967296.0; }
  double between(double low, double high) { return low + part() * (high - low); }
  // True with this chance (0 to 1).
  bool with(double chance) { return part() < chance; }

 private:
  std::uint32_t next() {
    state = state * 6364136223846793005u + 1442695040888963407u;
    auto mixed = std::uint32_t(((state >> 18) ^ state) >> 27);
    auto turn = unsigned(state >> 59);
    return mixed >> turn | mixed << (-turn & 31);
  }
  std::uint64_t state = 0x853c49e6748fea9bu;
};

inline Chance rules, looks;

}  // namespace stage
