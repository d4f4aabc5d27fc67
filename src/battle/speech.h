// What is said in battle. Every line is spoken once in a game; several in one moment wait for each other.
#pragma once
#include <string>

#include "anim/figure.h"
#include "data/script.h"

// Whoever says a line, as he looks now.
struct Speaker {
  anim::Figure figure;
  std::string name;
  bool hero = false;
};

// The foe of a line like "Rafflesia: Silence!", whose name is taken off it; nobody if it is told by nobody.
Speaker foeThatSays(std::string& line);

namespace Text {

constexpr Lines hints = Lines::hints, foes = Lines::foes, skills = Lines::skills, god = Lines::god;

inline bool lastSaid = false;

// False, and the line stays unspoken, if it is a reserve, was spoken already, or its hero isn't in the fight.
bool speech(Lines group, int index);
// One of this hero's unspoken lines for the moment: hits, hits2, deaths, revives, eats.
void own(Lines group, int playerNo);

bool spoken(Lines group, int index);
void setSpoken(Lines group, int index, bool spoken);
int count(Lines group);
void resetText();  // all unspoken

}  // namespace Text
