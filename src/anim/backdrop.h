// Battle backgrounds (content/places/backgrounds), which fill the canvas. Plants and things on them are taken from the
// map's themes, so that a battle looks like the place where it began.
#pragma once
#include <string>

#include "stage/picture.h"

// One layer of a background: "sky", "cloud1" ..., "land", "rays", "air", "front". Empty if there is no such layer.
stage::Picture backdrop(const std::string& file, const std::string& layer);
stage::Picture backdrop(int number, const std::string& layer);
