// All kinds of things on the map, by the .cpp file that holds them.
#pragma once
#include "anim/figure.h"
#include "stage/stage.h"
#include "world/goods.h"
#include "world/map_thing.h"

struct NPC;

// ---- map_thing.cpp
class Creature : public MapThing {  // people, animals and foes
 public:
  Creature(Maps& maps, const MapScreen::Thing& plan, anim::Figure figure = {});
  // Beside the feet a press means the ground, however far the arms reach.
  bool covers(stage::Point at) const override;

 protected:
  void drawFigure(stage::Canvas& canvas, double start, const anim::Pose& pose = {}) const;
  anim::Figure figure;
  double size = 0.54;  // scale of its drawing
};

// ---- blocks.cpp
class PushBlock : public MapThing {  // an icy one slides until something stops it
 public:
  PushBlock(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  void use(MapPlayer& hero) override;
  void script() override;
  void draw(stage::Canvas& canvas) const override;

 private:
  void land();
  const bool ice;
  Cell way;
};

class KeyBlock : public MapThing {
 public:
  KeyBlock(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  void use(MapPlayer& hero) override;
  void draw(stage::Canvas& canvas) const override;

 private:
  void open();
  Item* item;
};

// ---- chest.cpp
class Chest : public MapThing {
 public:
  Chest(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  void use(MapPlayer& hero) override;
  void obey(bool holds) override;
  void script() override;
  void draw(stage::Canvas& canvas) const override;
  bool covers(stage::Point at) const override { return !secret && MapThing::covers(at); }

 private:
  enum { HIDDEN = -1, CLOSED, OPENED };
  const bool secret;
};

// ---- mechanisms.cpp
class Barrier : public MapThing {  // doors and spikes: they obey their condition
 public:
  Barrier(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  void obey(bool holds) override;
  void script() override;
  void draw(stage::Canvas& canvas) const override;

 private:
  const bool door;
  const long placed = stage::ticks();  // when its screen was built
  std::string look;
  stage::Picture open;
};

class Lever : public MapThing {
 public:
  Lever(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  void use(MapPlayer& hero) override;

 private:
  const int id;
};

class Pedestal : public MapThing {
 public:
  Pedestal(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  void use(MapPlayer& hero) override;
  void draw(stage::Canvas& canvas) const override;
  bool covers(stage::Point at) const override;

 private:
  const int id;
  const bool takeOnly;
  Item* item;
};

class Torch : public MapThing {
 public:
  Torch(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  void use(MapPlayer& hero) override;
  void draw(stage::Canvas& canvas) const override;
};

// ---- obstacles.cpp
class Obstacle : public MapThing {  // tree, cracked rock, ladder spot: a tool clears them for good
 public:
  Obstacle(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  void use(MapPlayer& hero) override;
  void draw(stage::Canvas& canvas) const override;
  struct Kind;

 private:
  void clear();
  const Kind& kind;
  stage::Picture cleared;
};

// ---- animals.cpp
class Animal : public Creature {  // chickens and pigs
 public:
  Animal(Maps& maps, const MapScreen::Thing& plan);
  void place() override { tile(::ANIMAL); }
  void use(MapPlayer& hero) override;
  void draw(stage::Canvas& canvas) const override;

 private:
  const bool chicken;
};

class HealingBunny : public Creature {
 public:
  HealingBunny(Maps& maps, const MapScreen::Thing& plan);
  void place() override { tile(HELPER); }
  void use(MapPlayer& hero) override;
  void draw(stage::Canvas& canvas) const override;
};

class WarpCat : public Creature {
 public:
  WarpCat(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  void use(MapPlayer& hero) override;
  void draw(stage::Canvas& canvas) const override;
};

// ---- map_foe.cpp
class MapFoe : public Creature {
 public:
  // The figure of a foe on the map, and its scale: large ones shrink so that one sees what is behind them.
  static anim::Figure look(std::string_view kind);
  static double sizeOf(const anim::Figure& figure);
  MapFoe(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  void use(MapPlayer& hero) override;
  void arrive(MapPlayer& hero) override;
  void draw(stage::Canvas& canvas) const override;

 private:
  void fight(MapPlayer& hero);
  const bool unseen;
  bool asleep = false;  // beaten for good: lies where `asleep` of the screen says
  int start = 0;
};

// ---- people.cpp
class Townsperson : public Creature {
 public:
  static anim::Figure look(const std::string& key, const std::string& side) {
    return anim::Figure::person(key).seenFrom(side);
  }
  Townsperson(Maps& maps, const MapScreen::Thing& plan);
  void place() override;
  bool speaks(bool faced) const override { return faced; }
  void talk(MapPlayer& hero) override;
  void draw(stage::Canvas& canvas) const override;

 private:
  void turn(const std::string& side);
  NPC* npc;
  std::string sign;
  int start = 0;
};

class ShopCounter : public MapThing {
 public:
  ShopCounter(Maps& maps, const MapScreen::Thing& plan) : MapThing(maps, plan) { show("shop"); }
  void place() override { tile(COUNTER); }
  void use(MapPlayer& hero) override;
};

class Sign : public MapThing {
 public:
  Sign(Maps& maps, const MapScreen::Thing& plan);
  void place() override { tile(face ? FACED_SIGN : SIGN_SPOT); }
  bool speaks(bool faced) const override { return faced == face; }
  void talk(MapPlayer& hero) override;
  bool covers(stage::Point at) const override { return board.contains(at); }

 private:
  const bool face;  // it is read from beside it, by facing it
  stage::Box board;
};

class SceneSpot : public MapThing {
 public:
  SceneSpot(Maps& maps, const MapScreen::Thing& plan, const MapScreen::Scene& scene);
  void place() override;
  void arrive(MapPlayer& hero) override;

 private:
  const MapScreen::Scene& scene;
};
