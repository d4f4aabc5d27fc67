// What lives on the map without being of any use: wooden idols that hop about, plants of the jungle that snap. Which
// pictures do, their drawings say (data-lives).
#pragma once
#include <memory>

#include "stage/clip.h"
#include "world/painter.h"

std::unique_ptr<stage::Clip> makeCritter(const Theme& theme, const ScreenArt::Standing& standing);
