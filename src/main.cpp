#include "shell/main.h"

#include <cstdlib>

#include "stage/mailbox.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "stage/window.h"

int main() {
  const int status = stage::play("Valdrune 4", [] {
    Main::play();
    stage::after(100, stage::openSound);  // fetching the instruments would keep the first picture waiting
  });
  stage::awaitReplies(1);  // what was last said to a wrapper or a service
  stage::finishStores();
  std::_Exit(status);  // without waiting for a sound server that may never answer
}
