// Reads a file of content/maps; FORMAT.md there tells its words. Mistakes are told as file:line.
#pragma once
#include "world/screen.h"

void readScreen(MapScreen& screen, std::string_view text, std::string_view file);
