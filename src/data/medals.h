// The medals as records: what they are called, how they look and in which order they are kept and shown. What unlocking
// one does is the save's matter.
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
