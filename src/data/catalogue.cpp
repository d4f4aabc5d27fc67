/*
 * Loads items, spells, equipment, medals, heroes and foes in turn; clips are read when first asked
 * for.
 */
#include "data/catalogue.h"

void data::load() {
  Items::load();
  Spells::load();
  Equips::load();
  Medals::load();
  Heroes::records();
  Foes::init();
}
