// All pages of the field menu. Each stands in a file of its own and is known to the menu by the name of its button.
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
