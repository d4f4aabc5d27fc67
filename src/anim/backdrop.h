// Where battles are fought: the pictures of content/places/backgrounds, which fill the canvas. What grows or stands
// there is taken from the pictures of the field's themes, so that a battle looks like the place where it began.
#pragma once
#include <string>

#include "stage/picture.h"

// A layer of it: "sky", "cloud1" ..., "land", "rays", "air", "front". Nothing, if it has no such layer.
stage::Picture backdrop(const std::string& file, const std::string& layer);
stage::Picture backdrop(int number, const std::string& layer);
