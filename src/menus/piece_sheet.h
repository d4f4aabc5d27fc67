// Draws the description and statistics of a piece of equipment, for the forge and the shop.
#pragma once
#include "stage/canvas.h"

struct Equip;

// On the left panel of a page, 240 wide. With `next`, also what the next level adds.
void drawPiece(stage::Canvas& canvas, const Equip& piece, const stage::Box& box, bool next);
