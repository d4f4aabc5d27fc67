// A set of cells, and its outline as a soft shape that doesn't show the grid.
#pragma once
#include <set>
#include <string>
#include <vector>

#include "stage/chance.h"
#include "world/cell.h"

using Cells = std::set<Cell>;

// How far a region's sides are moved inward, the radius of its corners, how uneven it is.
struct Outline {
  double north = 0, east = 0, south = 0, west = 0, round = 16, wave = 2.2;
  double inset(Cell side) const {
    if (side.y) return side.y < 0 ? north : south;
    return side.x > 0 ? east : west;
  }
};

class Region {
 public:
  explicit Region(Cells cells, int seed = 1);
  // As an SVG path.
  std::string path(const Outline& how = {}) const;
  // Whether the point lies in it, with `margin` on all sides.
  bool holds(double x, double y, double margin = 0) const;
  // Cells whose neighbour on that side doesn't belong to it, row by row.
  std::vector<Cell> edges(Cell side) const;
  std::vector<Cell> byRow() const;

  Cells cells;

 private:
  struct Stretch {
    Cell start, end, side;
  };
  int seed;
  std::vector<std::vector<Stretch>> loops;
};
