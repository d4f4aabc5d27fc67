#include "shell/main.h"

#include <cstdlib>
#include <random>

#include "stage/chance.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "stage/window.h"

int main() {
  // Otherwise every start would roll the same dice. Tools and tests seed their own.
  std::random_device dice;
  stage::rules.seed(dice());
  stage::looks.seed(dice());
  const int status = stage::play("Valdrune 4", [] {
    Main::play();
    stage::after(100, stage::openSound);  // fetching the instruments would keep the first picture waiting
  });
  Main::end();
  std::_Exit(status);  // without waiting for a sound server that may never answer
}
