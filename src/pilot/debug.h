// Operations for developers, which set a game up quickly: the words of the pilot's `debug WHAT`.
#pragma once

class Player;

namespace Debug {

void setLevel(int levels, Player& hero);
void getWarps(), getParty(), getItems(), getEquips(), maxEquips(), maxSkills(), getLevel(), getAP(), getMoney();
void toggleWalkThrough(), toggleBestiary(), toggleSpeed(), toggleWeakFoes(), fullScreen();
void incQuest();

}  // namespace Debug
