// All pages of the field menu, each in a file of its own. The menu knows a page by the name of its button in BUTTONS
// (world/strip.cpp). Others can open a page by name, too, as shop counters do.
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
