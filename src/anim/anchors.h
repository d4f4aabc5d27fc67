// The anchor points of every figure, as its picture marks them: where it stands, its middle, where marks go, the place
// above its head, and where breath, shots and spells leave it. The rules need them without drawing anything.
#pragma once
#include <array>
#include <string>

#include "stage/matrix.h"

// Index 1 to 5, in the order above; index 0 is unused.
const std::array<stage::Point, 6>& figureAnchors(const std::string& clip);
