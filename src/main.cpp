#include "shell/main.h"

#include "stage/sound.h"
#include "stage/stage.h"
#include "stage/window.h"

int main() {
  return stage::play("Valdrune 4", [] {
    Main::play();
    stage::after(100, stage::openSound);  // fetching the instruments would keep the first picture waiting
  });
}
