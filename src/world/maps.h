// The field: one screen of the world, the hero on it, and what stands there. It shows one screen at a time; walking off
// an edge leads to the next one.
#pragma once
#include <array>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/constants.h"
#include "stage/clip.h"
#include "stage/stage.h"
#include "world/field_state.h"
#include "world/map_data.h"
#include "world/map_thing.h"
#include "world/painter.h"

class MapMenu;
class MapPlayer;
class ScreenFader;

class Maps : public stage::Clip, public FieldState {
 public:
  explicit Maps(MapMenu& menu);
  ~Maps() override { teardown(); }
  void script() override;  // its first call starts the field
  void teardown();

  MapMenu& menu;
  stage::Link<MapPlayer> player;
  stage::Link<ScreenFader> fader;

  // The number of activities that block the player's input. Each adds one as it starts and takes one off as it ends.
  int busy = 0;

  int mapX = Constants::MAP_X, mapY = Constants::MAP_Y;  // column and row of the screen in the world
  int pX = -1, pY = -1;  // the hero's cell as the field starts; -1: where a new game begins
  std::string moveMap;   // the edge that he is about to cross
  std::string interact;  // the side on which he is about to act
  const MapScreen* screen = nullptr;
  int screenNo() const { return screen ? screen->frame : 0; }

  // ---- the grid
  using Tiles = std::array<int, COLUMNS * ROWS>;
  Tiles grid{};
  int tileAt(Cell cell) const { return cell.inside() ? grid[std::size_t(cell.index())] : FREE; }
  void addTile(Tile code, Cell cell) {
    if (cell.inside()) grid[std::size_t(cell.index())] = code;
  }
  // Whether the hero may go from a cell to its neighbour on that side.
  bool tryNode(Cell from, const std::string& side) const;
  static bool open(const Tiles& grid, Cell from, const std::string& side);  // both cells must be inside

  // ---- what stands there
  std::vector<stage::Link<MapThing>> objectData;
  std::vector<stage::Link<stage::Clip>> critters;
  stage::Link<MapThing> speaker;     // the person or sign that was last read
  std::vector<Cell> blockPuzzle;     // goals for the blocks
  int darkLevel = 0, lightness = 0;  // torches, and how many burn
  bool isDark() const { return screen && screen->darkness && lightness < darkLevel; }
  bool holds(const Condition& condition) const;
  void turnSwitch();     // a switch or pedestal has changed
  void checkSwitches();  // doors, spikes and hidden chests obey their conditions
  void checkBlocks();
  void addLight();
  void updateNPCs();
  bool isSolved() const { return blockData.count(screenNo()); }  // the blocks stay once the screen is solved

  // ---- going on
  void nextMap();
  bool leads(const std::string& side) const;  // whether there is a screen on that side
  void startBattle(bool now = false);
  void warp();
  int warpID = -1;

  // ---- input
  static inline std::set<std::string> keyIsDown;
  static inline std::array<bool, 2> offered{};  // whether the player was asked to walk with the mouse, the keyboard
  void handleKeys();
  void clearText(bool advance = false);
  Cell pressedCell(stage::Point at) const;  // the cell that a press at this point selects
  int seenAt(Cell cell) const;              // the tile that the player takes the cell for
  void select(stage::Point at);             // a press on the field
  void highlight();                         // the pointer over a cell
  bool pointsAt(Cell cell) const;           // the pointer is on it; with the keyboard, the hero faces it
  std::vector<int> path;                    // cells to walk, the next one last
  void findPath(Cell to);
  bool isPath = false;  // whether the last search found a way
  void halt();          // the hero ends his step and forgets his path
  void forgetFight();   // he stays where he is if he was on the way to a foe
  // While the hero uses something, and while what he has set off moves, presses wait: the last one counts when all
  // rests.
  bool answerPress();  // false if none waits
  void forgetPress() { waitingPress.reset(); }
  bool delayed = false;  // the hero goes on when all rests
  // Whether this cell is a wall that nobody sees. From then on it is known.
  bool feelWall(Cell cell);

  void addGrid();  // shows or removes the grid, as Options::mapGrid says
  double roofAlpha() const { return roof; }

  // While two screens slide: draws the neighbour on this side, too; "" ends that.
  void slideBeside(const std::string& side);
  void drawRim(stage::Canvas& canvas) const;
  // Paints a screen and who stands there on worker threads.
  static void drawAhead(const ScreenLook& look, double scale);
  void draw(stage::Canvas& canvas) const override;

  // Sorted by their feet: things, people and the hero.
  stage::Link<stage::Clip> things;
  stage::Clip* rockRoof = nullptr;  // roof of a cave, sorted among `things`

 private:
  void build();
  void forgetOldBlocks();
  bool blocksStartAnew = false;  // those of a save don't fit this version's screen
  void layGround();
  void placeThings();
  void laySpaces();
  void takeDown();
  bool canLeave();
  void leaveWall();
  void prepareNeighbours();
  void paintNeighbours() const;
  int worldAt(const std::string& side) const;  // the number of the screen on that side; 0: none

  bool keyOf(std::string_view role) const;  // whether a key for this is down: a side, "close", "action"
  // Asks once whether the player wants to walk with the keyboard, or with the mouse again.
  void offer(bool keyboard);
  Cell entranceOf(Cell cell) const;
  bool isUnderRoof(Cell cell) const;  // of a roof that is shown
  bool isUnfelt(Cell cell) const;     // an unseen wall that the hero hasn't bumped into

  bool isSent() const { return !path.empty() || !interact.empty() || !moveMap.empty(); }
  void keepPress(stage::Point at);
  void endDelay();
  std::optional<stage::Point> waitingPress;

  // From the hero to all cells; with `anywhere` also through what blocks the way.
  void measureWays(bool anywhere = false);
  void layPath(Cell to);  // as measured
  void findPathBeside(Cell cell);
  void findPathTowards(Cell cell);

  void sortByFeet();
  bool isRoofOpen() const { return inCave && !screen->roofs.empty(); }
  void fadeRoof();  // one step towards open or closed
  void drawRoof(stage::Canvas& canvas) const;
  void drawLight(stage::Canvas& canvas) const;

  std::shared_ptr<const ScreenArt> art, besideArt;
  std::shared_ptr<const Painting> rim;
  // The screen that was left in the middle of this slide, and its rim.
  std::shared_ptr<const ScreenArt> leftArt;
  std::shared_ptr<const Painting> leftRim;
  std::vector<ScreenLook> ahead;  // the neighbouring screens
  std::string besideSide;
  std::vector<int> listeners;
  // Distances. What blocks the way counts far more than any walk, and a wall more than all other things.
  static constexpr int BLOCKED = 1000, WALLED = 100 * BLOCKED, UNREACHED = 1000 * WALLED;
  struct Node {
    int distance = UNREACHED, previous = -1;
    bool done = false;
  };
  std::array<Node, COLUMNS * ROWS> nodes;
  MapData::Landing warpTarget;
  const long begun = stage::ticks();  // when the field appeared
  bool space = true;                  // the action key was released since it last acted
  int secondTimer = 0;
  bool inMaze() const { return mapX == 0 && mapY == 0; }
  bool leadsOut(const std::string& side) const;  // of the maze
  int lostn = 0;                                 // correct steps in a row through the maze
  double roof = 1;
  static inline double drawnScale = 1;  // of the last frame; neighbours are painted at this scale
};
