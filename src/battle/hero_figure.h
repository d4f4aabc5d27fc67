// What a hero looks like: everywhere he is seen in what he wears now, in battle, on the map and on the pages.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "anim/figure.h"

// What lies in each of his slots; an empty look takes off what was there.
std::vector<std::pair<std::string, std::string>> clothesOf(int playerNo);
// A hero (1 to 4) in these clothes, with his weapon.
anim::Figure dressedHero(int playerNo);
