// What a piece of equipment does to its wearer: for whoever thinks of forging or buying it.
#pragma once
#include "stage/canvas.h"

struct Equip;

// On the left panel of a page, 240 wide and 137 high. With `next`, also what the next level adds.
void drawPiece(stage::Canvas& canvas, const Equip& piece, double top, bool next);
