// What other pages use of the items page.
#pragma once
#include <functional>

class MapMenu;
class Player;

// `goBack` opens the page to which "Back" leads.
void openFood(MapMenu& menu, std::function<void()> goBack);
// Takes back the effect of all boosters that the hero has eaten, and returns them to the party.
void resetStatBoostingItems(Player& hero);
// The face for the health that the hero has left: a row of figures/people/moods.tsv.
int moodOf(const Player& hero);
