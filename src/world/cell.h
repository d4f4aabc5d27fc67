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
  return side == LEFT    ? Cell{-1, 0}
         : side == RIGHT ? Cell{1, 0}
         : side == UP    ? Cell{0, -1}
         : side == DOWN  ? Cell{0, 1}
                         : Cell{};
}
inline const std::string& opposite(std::string_view side) {
  return side == LEFT ? RIGHT : side == RIGHT ? LEFT : side == UP ? DOWN : UP;
}
