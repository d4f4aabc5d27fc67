// A hero's figure in his present clothes, as battle, map and pages show it.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "anim/figure.h"

// The slots and looks for Figure::wear(). An empty look takes off what was there.
std::vector<std::pair<std::string, std::string>> clothesOf(int playerNo);
// A hero (1 to 4) in these clothes, with his weapon.
anim::Figure dressedHero(int playerNo);
// The time by which heroes fidget outside battle, in ticks. It stands still if the player has switched that off.
double heroTicks();
