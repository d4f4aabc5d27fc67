// The hero on the map: the party's leader. He walks from cell to cell, turns, and acts on what he faces.
#pragma once
#include <array>
#include <string>

#include "anim/figure.h"
#include "stage/clip.h"
#include "world/cell.h"

class Maps;

class MapPlayer : public stage::Clip {
 public:
  MapPlayer(Maps& maps, Cell cell);

  Maps& maps;
  Cell cell;
  bool busy = false;  // in a step or a gesture
  std::string facing = RIGHT;

  void skin();  // takes the leader's looks; call it again when leader or clothes change

  // Whatever is to be done next: a held key, the next cell of a path, the edge of the screen, something to act on.
  void move();
  void step(const std::string& side);
  bool face(const std::string& side);  // false if he looks that way already
  Cell facedCell() const { return cell + stepTo(facing); }
  void interact();
  void gesture();  // toward what he faces
  bool isGesturing() const { return busy && frame() >= GESTURE && frame() <= GESTURED; }
  bool isUsing(Cell thing) const;  // until his gesture is over, and what it has set off
  void updatePosition();
  void countStep();  // for every step, gesture and change of screen
  void setCave();
  void passiveHeal();

  void getHeal();  // from the slime bunny
  void getWarp();  // by a slime cat

  void script() override;
  void draw(stage::Canvas& canvas) const override;
  stage::Point middle() const;  // the centre of his light on dark screens

 private:
  enum Frames {
    REST = 1,
    STEP = 2,
    STEPPED = 8,
    GESTURE = 9,
    GESTURED = 18,
    HEAL = 19,
    HEALED = 48,
    WARP = 49,
    WARPED = 66
  };
  void animate(Frames from);
  void done();
  void place();
  void hintAtUse();
  void showBubble();
  std::array<anim::Figure, 4> views;
  Cell used{-1, -1};  // where his last gesture went
  int strides = 0;    // counts steps, since the legs alternate
  bool bubble = false, shownBubble = false;
};
