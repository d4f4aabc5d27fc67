// Everything that stands on the map: chests, blocks, people, foes. A thing has a cell, says there what the hero may do,
// and answers when he acts on it. Each kind is a class of its own in a file named after it.
//
// Things are placed as their screen is built. What becomes of them for good stands in FieldState, nothing else of them
// outlasts the visit. Whoever moves or falls keeps the field busy meanwhile: one added, one taken off, on every road.
#pragma once
#include <memory>

#include "stage/clip.h"
#include "world/screen.h"

class Maps;
class MapPlayer;
struct Item;

// What a cell holds, and so who may enter it.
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

  // Writes its cell into the grid, and takes up its state.
  virtual void place() {}
  // The hero stands beside it, faces it and acts.
  virtual void use(MapPlayer&) {}
  // It is read or talked to, from beside it or from its own cell.
  virtual bool speaks(bool faced) const { return (void)faced, false; }
  virtual void talk(MapPlayer&) {}
  // He has arrived on its cell.
  virtual void arrive(MapPlayer&) {}
  // Its condition holds, or no longer.
  virtual void obey(bool holds) { (void)holds; }

  void draw(stage::Canvas& canvas) const override;
  // Whether one sees it at this point, told from its foot: whoever presses there means it.
  virtual bool covers(stage::Point at) const { return picture && picture.box().contains(at); }

 protected:
  void show(const std::string& name);  // a picture of the theme
  void stand();                        // on its cell
  void tile(Tile what);
  // The hero lacks something: it appears in a bubble for a while.
  void wish(const Item* item);
  stage::Picture picture;
};

std::unique_ptr<MapThing> makeThing(Maps& maps, const MapScreen::Thing& plan);

// A round white bubble with a picture (50 x 50), or a sign: "!", "...". Its tail points at its place.
void drawBubble(stage::Canvas& canvas, const stage::Picture& picture, const std::string& sign = {});
