// The screens of the world as content/maps tells them (FORMAT.md there): the layout, what stands on it, and what
// happens. Nothing in here changes while the game is played.
#pragma once
#include <array>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/battles.h"
#include "data/reader.h"
#include "data/texts.h"
#include "stage/matrix.h"
#include "world/cell.h"

// "lit !14 14^15": all of it must hold.
struct Condition {
  struct Term {
    enum Kind { lit, solved, on, off, either } kind;
    int first = 0, second = 0;  // numbers of switches
  };
  std::vector<Term> terms;
  bool given = false;
  bool asks(Term::Kind kind) const;
};

// "needs hammer", "until OAK_DEFEATED": an item in hand, or something that has happened.
struct Gate {
  std::string name;
  bool until = false;
  bool opens() const;
};

struct MapScreen {
  int frame = 0;  // its number
  Cell place;     // column and row in the world
  std::string name, area, theme, music;
  Texts title() const;                             // "Greenwood  2, 7", as the world map calls it
  bool border = false;                             // leaves the area as it was
  std::pair<std::string, std::string> musicAfter;  // event, tune
  std::vector<int> warps;                          // warp points that open here
  std::string joins, medal;
  std::optional<bool> cave;
  std::string arena;     // whose rules begin or end here: "mountain", "summit", "none"
  bool catGods = false;  // the last battle begins here

  std::vector<data::Piece> ways;  // "left: 90 row 6 behind hammer", for people; the layout is what counts
  std::array<std::string, ROWS> rows;
  data::Piece firstRow;
  // A row with its place in the file, for messages about mistakes.
  data::Piece row(int y) const { return {rows[std::size_t(y)], firstRow.file, firstRow.line + y}; }
  std::map<char, std::string> landmarks;
  std::vector<Cell> trail;     // cells with glittering paw prints, in walking order
  std::map<int, Cell> asleep;  // where a foe lies once he is beaten for good
  struct Roof {
    Cell from, to;
    bool built = false;  // of a building; all others are mountains
    bool covers(Cell cell) const { return cell.x >= from.x && cell.x <= to.x && cell.y >= from.y && cell.y <= to.y; }
  };
  std::vector<Roof> roofs;
  bool darkness = false;

  // "chest1 5 3 falls when lit": kind, number, cell, words without the condition.
  struct Thing {
    std::string kind;
    int number = 0;
    Cell cell;
    std::vector<data::Piece> words;
    Condition when;
    data::Piece line;

    std::string name() const { return kind + std::to_string(number); }
    std::string_view word(std::size_t i) const { return i < words.size() ? words[i].text : std::string_view(); }
    bool says(std::string_view word) const;
    int whole(std::size_t i) const { return i < words.size() ? words[i].whole() : 0; }
  };
  std::vector<Thing> things;
  int count(std::string_view kind) const;

  struct Scene {
    int id = 0;
    std::string dialogue;
    std::vector<Cell> cells;  // empty: the scene starts on entering
    Gate gate;
    data::Piece line;
  };
  std::vector<Scene> scenes;

  // What is set for good once the blocks stand on their goals, all torches burn, or a switch was turned.
  struct Deeds {
    std::vector<std::string> events;
    std::vector<int> switches;
    Condition when;
    data::Piece line;
  };
  Deeds solved, lit, switched;

  std::map<int, std::vector<battles::Wave>> battles;  // by the foe's number
  int endless = -1;                                   // the foe whose waves never end
  std::vector<int> backgrounds;
  std::vector<std::string> battleMusic;

  char at(Cell cell) const;  // ' ' outside
  // All cells of the landmark that this one belongs to: those that touch are one picture.
  std::vector<Cell> landmark(Cell cell) const;
  bool blocks(Cell cell) const { return WALLS.find(at(cell)) != WALLS.npos; }
  static constexpr std::string_view WALLS = "#RTb~AHDWCBPSGMfx123456789";
  MapScreen(int frame, std::string_view text, std::string_view file);
};

// The foot of a picture that fills these cells: in their middle, in the lowest row.
stage::Point footOf(const std::vector<Cell>& cells);

namespace Screens {

const MapScreen* find(int frame);
// Which screen lies at this place of the world; 0: none.
int at(Cell place);
const std::map<int, MapScreen>& all();
// For tests: the game has only the screens that were put, until clear().
void put(int frame, const std::string& text);
void clear();

}  // namespace Screens
