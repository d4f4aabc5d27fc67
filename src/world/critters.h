// Pictures on the map that move by themselves but can't be used: wooden idols that hop, jungle plants that snap. The
// data-lives of a drawing makes it one.
#pragma once
#include <memory>

#include "stage/clip.h"
#include "world/painter.h"

std::unique_ptr<stage::Clip> makeCritter(const Theme& theme, const ScreenArt::Standing& standing);
