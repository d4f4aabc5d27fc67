#include "world/field_pointer.h"

#include "interface/panels.h"
#include "world/cell.h"
#include "world/map_thing.h"

// Four corners that mark a cell.
static stage::Picture cellCorners(const std::string& colour) {
  return stage::Picture::made("cell marker " + colour, [&] {
    std::string path = "M4 13V5Q4 3 6 3H15M35 3H44Q46 3 46 5V13M46 27V35Q46 37 44 37H35M15 37H6Q4 37 4 35V27";
    auto stroke = [&](const std::string& c, const char* width) {
      return "<path d=\"" + path + "\" fill=\"none\" stroke-linecap=\"round\" stroke=\"" + c + "\" stroke-width=\"" +
             width + "\"/>";
    };
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 50 40\">" + stroke("#1c1a38", "6") +
           stroke(colour, "3") + "</svg>";
  });
}

void CellMarker::draw(stage::Canvas& canvas) const {
  static const stage::Picture open = cellCorners("#fff3c4"), shut = cellCorners("#ff8a7a");
  canvas.picture(blocked ? shut : open, {}, {blocked ? 0.6f : 1.f});
}

Pointer::Look Pointer::arrowTo(const std::string& side) {
  if (side == LEFT) return TO_LEFT;
  if (side == RIGHT) return TO_RIGHT;
  return side == UP ? TO_UP : TO_DOWN;
}

void Pointer::draw(stage::Canvas& canvas) const {
  if (look == TALK) return drawBubble(canvas, {}, "...");
  if (look == ACT) return drawBubble(canvas, {}, "!");
  if (look < TO_LEFT) return;
  static constexpr double turns[] = {90, -90, 180, 0};  // the picture of the arrow points down
  canvas.push(stage::Matrix::at(0, 0, 0.8, 0.8, turns[look - TO_LEFT]));
  kit::draw(canvas, "arrow", 0, 0);
  canvas.pop();
}
