// What other pages use of the items page.
#pragma once

class MapMenu;
class Player;

void openFood(MapMenu& menu);
// Takes back the effect of all boosters that the hero has eaten, and returns them to the party.
void resetStatBoostingItems(Player& hero);
// The face for the health that the hero has left: a row of figures/people/moods.tsv.
int moodOf(const Player& hero);
