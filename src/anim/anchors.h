// The four anchor points of every figure, as its picture marks them: where it stands, its middle, where marks go, and
// the place above its head. The rules need them without drawing anything.
#pragma once
#include <array>
#include <string>

#include "stage/matrix.h"

// By number, 1 to 4; 0 is unused.
const std::array<stage::Point, 5>& figureAnchors(const std::string& clip);
