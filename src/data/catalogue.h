// All catalogues at once.
#pragma once
#include "data/clips.h"
#include "data/equips.h"
#include "data/foe_kinds.h"
#include "data/heroes.h"
#include "data/items.h"
#include "data/medals.h"
#include "data/spells.h"

namespace data {
// Reads the content of all catalogues; a second call does nothing.
void load();
}  // namespace data
