// The pictures behind the battles, by number (content/places/backgrounds).
#pragma once

namespace Backgrounds {

constexpr int COUNT = 43;
void createBackground(int number);  // at the back of the battle stage

void fadeTo(int number);             // in the middle of a battle

}  // namespace Backgrounds
