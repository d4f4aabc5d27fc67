// The lines spoken in battle. Each is spoken once in a game; lines that come together are queued.
#pragma once
#include <string>

#include "anim/figure.h"
#include "data/script.h"

// The speaker of a line, with his present look.
struct Speaker {
  anim::Figure figure;
  std::string name;
  bool hero = false;
};

// Takes the name off a line like "Rafflesia: Silence!" and returns that foe. Without a foe's name the speaker is empty.
Speaker foeThatSays(std::string& line);

namespace Text {

constexpr Lines hints = Lines::hints, foes = Lines::foes, skills = Lines::skills, god = Lines::god;

inline bool lastSaid = false;

// Queues a line. False if it has no text yet, was spoken already, or its hero isn't in the battle or sleeps.
bool speech(Lines group, int index);
// Queues one of this hero's unspoken lines of a group: hits, hits2, deaths, revives, eats. Of each group only one is
// heard in a battle, since every line stops the fight until it is closed.
void own(Lines group, int playerNo);
void beginBattle();  // lets one line of each group be heard again

bool spoken(Lines group, int index);
void setSpoken(Lines group, int index, bool spoken);
int count(Lines group);
void resetText();  // all unspoken

}  // namespace Text
