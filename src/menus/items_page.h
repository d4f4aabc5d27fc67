// What others need of the page of items.
#pragma once

class MapMenu;
class Player;

void openFood(MapMenu& menu);
// Everything that was eaten for good comes back, for all statistics at once.
void resetStatBoostingItems(Player& hero);
// How somebody looks with the health that is left: a face from figures/people/moods.tsv.
int moodOf(const Player& hero);
