// The medals as records: names, looks, and the orders in which they are saved and shown. state/medals.h unlocks them.
#pragma once
#include <vector>

#include "data/texts.h"

struct Medal {
  std::string_view id;
  Texts name, description;
  int icon = 0;
  bool epic = false, acable = false;
  int value = 0;  // threshold of a counting medal
  int ID = -1;    // place in MEDALS
  bool unlocked = false, aced = false;
};

namespace Medals {

extern std::vector<Medal*> MEDALS, MEDALS_DISPLAY;
// Fills the lists.
void load();
// By key ("firstkill"). An unknown one is logged and answered with null.
Medal* find(std::string_view id);

}  // namespace Medals
