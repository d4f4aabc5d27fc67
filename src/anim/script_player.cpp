/*
 * Walks a script by index, where jumps follow step.next and `each` has every player of everybody()
 * run the steps up to there. A script started within another saves and restores `left`, so leaving
 * it does not end the outer one.
 */
#include "anim/script_player.h"

#include <utility>

void ScriptPlayer::play(const Script& script) {
  bool outer = std::exchange(left, false);
  play(script, 0, int(script.size()));
  left = outer;
}

void ScriptPlayer::play(const Script& script, int first, int last) {
  for (int i = first; i < last && !left;) {
    const Step& step = script[i];
    switch (step.op) {
      case Op::test:
        i = test(step.tests) ? i + 1 : step.next;
        break;
      case Op::orElse:
        i = step.next;
        break;
      case Op::each:
        for (ScriptPlayer* one : everybody()) one->play(script, i + 1, step.next);
        i = step.next;
        break;
      case Op::next:
        ++i;
        break;
      default:
        perform(step);
        ++i;
    }
  }
}
