// Plays the words in which clips and foes are told. Branches and loops are the same for all; what a step does and what
// a question is answered with is up to whoever plays.
#pragma once
#include "data/script.h"
#include "stage/chance.h"

class ScriptPlayer {
 public:
  virtual ~ScriptPlayer() = default;

 protected:
  void play(const Script& script);
  // Called by a step: what stands behind it is left out.
  void leave() { left = true; }

  virtual double answer(const Ask& ask) = 0;
  virtual void perform(const Step& step) = 0;
  // Whom the steps between `each` and `next` are played by.
  virtual std::vector<ScriptPlayer*> everybody() { return {}; }
  // Where draws come from: rules, unless only looks depend on them.
  virtual stage::Chance& chance() { return stage::rules; }

  double amount(const Amount& amount) {
    return amount.value([this](const Ask& ask) { return answer(ask); }, [this](int n) { return chance().below(n); });
  }
  double value(const Step& step, std::size_t i, double otherwise = 0) {
    return step.has(i) ? amount(step.values[i]) : otherwise;
  }
  bool test(const Tests& tests) {
    return holds(tests, [this](const Ask& ask) { return answer(ask); });
  }

 private:
  void play(const Script& script, int first, int last);
  bool left = false;
};
