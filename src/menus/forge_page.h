// The forge, which upgrades equipment for materials, without money.
#pragma once
#include <functional>

class MapMenu;
struct Equip;

// Opens the forge at this piece, or says why it can't be upgraded now. `goBack` opens the page to which "Back" leads.
void quickForge(MapMenu& menu, Equip& piece, std::function<void()> goBack);
