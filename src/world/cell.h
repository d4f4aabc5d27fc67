// The grid of a screen: 14 x 10 cells of 50 x 40, and the four ways from each.
#pragma once
#include <string>
#include <string_view>

constexpr int COLUMNS = 14, ROWS = 10, CELL_WIDTH = 50, CELL_HEIGHT = 40;
constexpr int FOOT = 33;  // people and things stand this far down in their cell

struct Cell {
  int x = 0, y = 0;
  bool operator==(const Cell&) const = default;
  auto operator<=>(const Cell&) const = default;
  Cell operator+(Cell other) const { return {x + other.x, y + other.y}; }
  bool inside() const { return x >= 0 && y >= 0 && x < COLUMNS && y < ROWS; }
  int index() const { return y * COLUMNS + x; }
  static Cell at(int index) { return {index % COLUMNS, index / COLUMNS}; }
};

inline const std::string LEFT = "left", RIGHT = "right", UP = "up", DOWN = "down";
inline Cell stepTo(std::string_view side) {
  if (side == LEFT) return {-1, 0};
  if (side == RIGHT) return {1, 0};
  if (side == UP) return {0, -1};
  if (side == DOWN) return {0, 1};
  return {};
}
inline const std::string& opposite(std::string_view side) {
  if (side == LEFT) return RIGHT;
  if (side == RIGHT) return LEFT;
  return side == UP ? DOWN : UP;
}
