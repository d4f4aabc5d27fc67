// A picture that fills the canvas, with what moves in it: clouds behind the trees, wandering light, leaves, snow or
// embers in the air. Battle backgrounds and the valley behind the title are drawn with it.
//
// Its groups by id: "sky", "clouds" with "cloud1", "cloud2" ... in it, "land" in front of them, "front"; "moving",
// whose parts have a data-move each (see anim/idle.h); "rays"; and "air", one thing that flies about, with
// data-air="fall 20" (or rise, float) and how many there are.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "anim/idle.h"
#include "stage/canvas.h"
#include "stage/picture.h"

class Scenery {
 public:
  Scenery(const std::string& file, double scale);
  void draw(stage::Canvas& canvas) const;
  void drawStill(stage::Canvas& canvas) const { canvas.image(still); }

  // The scenery of a file of content/ at this scale. With `onlyKnown`, null if it hasn't been painted yet.
  static std::shared_ptr<const Scenery> get(const std::string& file, double scale, bool onlyKnown = false);
  // Makes `held` the scenery for this canvas. False: it is still being painted on another thread, so leave it out now.
  static bool update(std::shared_ptr<const Scenery>& held, const std::string& file, stage::Canvas& canvas);

 private:
  void drawAir(stage::Canvas& canvas, double now) const;

  std::string file;
  double scale;
  std::shared_ptr<const stage::Bitmap> still;    // all that never moves
  std::shared_ptr<const stage::Bitmap> skyline;  // what of it stands in front of the clouds
  struct Cloud {
    stage::Picture picture;
    stage::Box box;
  };
  std::vector<Cloud> clouds;
  // Sails that turn, swings that sway, eyes that blink.
  struct Mover {
    stage::Picture picture;
    anim::Idle idle;
    stage::Point pivot;
  };
  std::vector<Mover> movers;
  stage::Picture rays, mote;
  stage::Point moteMiddle;
  enum Air { FALL, RISE, FLOAT } air = FALL;
  int motes = 0;
};
