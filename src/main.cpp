#include "shell/main.h"
#include "stage/sound.h"
#include "stage/window.h"

int main() {
  return stage::play("Valdrune 4", [] {
    stage::openSound();
    Main::play();
  });
}
