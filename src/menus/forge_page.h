// Where equipment gets better: each step costs materials, and no money.
#pragma once
class MapMenu;
struct Equip;

// From the equipment page: at once to this piece, if it can be forged now.
void quickForge(MapMenu& menu, Equip& piece);
