// The list of sound effects, read from content/sounds.txt, where they are described in families: a squeak, a knock on
// wood.
#pragma once
#include <string>
#include <vector>

#include "stage/synth.h"

namespace stage {

struct NamedEffect {
  std::string name;
  Effect effect;
};

// Mistakes are logged as file:line: what is wrong.
const std::vector<NamedEffect>& effects();

}  // namespace stage
