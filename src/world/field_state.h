// The state of the map that outlasts a visit: which chests are open, which foes are beaten, and so on. Things read it
// when their screen is built, and write it when they change; a save holds all of it.
#pragma once
#include <array>
#include <map>

#include "world/cell.h"

struct FieldState {
  // By screen, then by the thing's number.
  using Marks = std::map<int, std::map<int, int>>;
  enum Mark {
    DROPPED = 1,        // a hidden chest has fallen into view
    DONE = 2,           // opened, lit, smashed, cut, placed, beaten, seen
    BEATEN_FOR_NOW = 3  // a foe that is beaten until the next change of area
  };
  static inline Marks chestData, keyData, torchData, rockData, bushData, ladderData, foeData, sceneData;
  // Unseen walls that the hero has bumped into, by screen and by the cell's index. Not saved.
  static inline Marks feltWalls;
  // Where the blocks of solved screens stand, by screen and block; those of a loaded game's first screen, by block.
  static inline std::map<int, std::map<int, Cell>> blockData;
  static inline std::map<int, Cell> blockDataLoad;
  static inline std::map<int, bool> switchData;
  static inline std::array<bool, 12> warpData{};                   // open warp points
  static inline std::array<std::array<bool, 14>, 10> mapVisits{};  // by row and column of the world
  static inline bool inCave = false;

  static int mark(const Marks& marks, int screen, int number);
  static bool on(int switchId);

  static void newGame();
  // Called at each change of area: foes marked BEATEN_FOR_NOW come back.
  static void respawnFoes();
};
