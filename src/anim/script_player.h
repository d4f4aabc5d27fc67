// Runs the scripts of clips and foes. Branches and loops are handled here; subclasses perform the steps and answer the
// questions.
#pragma once
#include "data/script.h"
#include "stage/chance.h"

class ScriptPlayer {
 public:
  virtual ~ScriptPlayer() = default;

 protected:
  void play(const Script& script);
  // Called by a step to skip the rest of the script.
  void leave() { left = true; }

  virtual double answer(const Ask& ask) = 0;
  virtual void perform(const Step& step) = 0;
  // The players that run the steps between `each` and `next`.
  virtual std::vector<ScriptPlayer*> everybody() { return {}; }
  // The source of random numbers: stage::rules, or stage::looks where only looks depend on them.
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
