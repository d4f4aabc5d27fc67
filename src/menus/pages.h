// All pages of the field menu. Each stands in a file of its own and is known to the menu by the name of its button,
// which stands in BUTTONS (world/strip.cpp); other pages can open it, too, as counters do with the shop.
#pragma once

void addEquipsPage();
void addStatsPage();
void addSkillsPage();
void addForgePage();
void addItemsPage();
void addShopPage();
void addPartyPage();
void addGoalsPage();
void addMedalsPage();
void addWorldMapPage();
void addSystemPages();
void addQuitPage();

inline void addPages() {
  for (auto add : {addEquipsPage, addStatsPage, addSkillsPage, addForgePage, addItemsPage, addShopPage, addPartyPage,
                   addGoalsPage, addMedalsPage, addWorldMapPage, addSystemPages, addQuitPage})
    add();
}
