// What a piece of equipment says of itself, and what it does to its wearer: for whoever thinks of forging or buying it.
#pragma once
#include "stage/canvas.h"

struct Equip;

// On the left panel of a page, 240 wide. With `next`, also what the next level adds.
void drawPiece(stage::Canvas& canvas, const Equip& piece, const stage::Box& box, bool next);
