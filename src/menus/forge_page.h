// The forge, which upgrades equipment for materials, without money.
#pragma once
class MapMenu;
struct Equip;

// Opens the forge at this piece, from the equipment page; says why if it can't be upgraded now.
void quickForge(MapMenu& menu, Equip& piece);
