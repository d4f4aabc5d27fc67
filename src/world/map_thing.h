// Everything that stands on the map: chests, blocks, people, foes. A thing marks its cell in the grid, and answers when
// the hero acts on it. things.h has all kinds.
//
// Things are built with their screen. What must outlast the visit is in FieldState. A thing that takes or gives goods
// marks itself there at once, not when its motion ends: the hero may leave or save in between. A thing that moves or
// falls adds one to Maps::busy, and must take it off again in every case.
#pragma once
#include <memory>

#include "stage/clip.h"
#include "world/screen.h"

class Maps;
class MapPlayer;
struct Item;

// What a cell holds; it decides whether the hero may enter.
enum Tile : int {
  FREE = 0,
  WALL = 1,
  LEDGE_SOUTH = 2,
  SIGN_SPOT = 3,
  PUSH_SPACE = 4,
  CLOSED_CHEST = 5,
  HELPER = 7,  // healing bunny, warp cat
  PUSH_BLOCK = 8,
  KEY_BLOCK = 9,
  LILY = 10,
  LAVA = 11,
  CLOUD = 12,
  SWITCH = 13,
  TORCH = 15,
  CAVE_ENTRANCE = 18,
  CAVE_EXIT = 19,
  LEDGE_EAST = 20,
  ROCK = 21,
  TREE = 22,
  PEDESTAL = 23,
  ICE_BLOCK = 25,
  LADDER = 26,
  FACED_SIGN = 30,
  COUNTER = 31,
  PERSON = 32,
  FOE = 33,
  ANIMAL = 35,
  SCENE_SPOT = 36,
  UNSEEN_FOE = 37
};

class MapThing : public stage::Clip {
 public:
  MapThing(Maps& maps, const MapScreen::Thing& plan);

  Maps& maps;
  const MapScreen::Thing& plan;
  const int number;
  Cell cell;
  int state = 0;  // 0 ready, 1 used

  // Marks its cell in the grid, and restores its state from FieldState.
  virtual void place() {}
  // The hero stands beside it, faces it and acts.
  virtual void use(MapPlayer&) {}
  // Whether it can be read or talked to: if `faced`, from beside it, else from its own cell.
  virtual bool speaks([[maybe_unused]] bool faced) const { return false; }
  virtual void talk(MapPlayer&) {}
  // The hero has stepped on its cell.
  virtual void arrive(MapPlayer&) {}
  // Called when switches, torches or blocks have changed, with whether its condition holds now.
  virtual void obey([[maybe_unused]] bool holds) {}

  void draw(stage::Canvas& canvas) const override;
  // Whether the thing is drawn at this point, relative to its foot: a press there selects it.
  virtual bool covers(stage::Point at) const { return picture && picture.box().contains(at); }

 protected:
  void show(const std::string& name);  // a picture of the theme
  void stand();                        // moves it to its cell
  void tile(Tile what);
  // Shows in a bubble what the hero lacks.
  void showMissing(const Item* item);
  stage::Picture picture;
};

std::unique_ptr<MapThing> makeThing(Maps& maps, const MapScreen::Thing& plan);

// A round white bubble with a picture (50 x 50), or a sign: "!", "...". Its tail points at its place.
void drawBubble(stage::Canvas& canvas, const stage::Picture& picture, const std::string& sign = {});
