// What happens as a screen is entered: area, banner and music, heroes who join, warp points that open, scenes, and the
// autosave. The battles of the screen are read here, too.
#pragma once
#include <string>
#include <vector>

#include "battle/battles.h"
#include "world/cell.h"

class Maps;
struct MapScreen;

namespace MapData {

inline std::string area;  // empty after a start or load: then the banner shows, and no foe returns
inline int areaNo = 0;    // as saves hold it, 1 to 11

struct Area {
  const char *name, *banner, *music;
  const char *medal, *once;  // the medal is won on entering, if this event has happened (null: always)
};
// By areaNo - 1.
const std::vector<Area>& areas();

void initMapVars();  // puts the items on the pedestals, for a new game
void init(Maps& maps);
void initScenes(Maps& maps);
void autosave();

// The battle with a foe of this screen: its waves, background and music, and whether the foe returns afterwards.
const std::vector<battles::Wave>& battleOf(const MapScreen& screen, int number);
int backgroundOf(const MapScreen& screen, int number);
std::string musicOf(const MapScreen& screen, int number);
bool returns(const MapScreen& screen, int number);

// Where a warp cat of this screen leads: beside the cat with the same number on another screen.
struct Landing {
  const MapScreen* screen = nullptr;
  Cell hero;
};
Landing landingOf(const MapScreen& screen, int cat);

}  // namespace MapData
