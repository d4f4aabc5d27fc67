#include "world/map_thing.h"

#include <algorithm>
#include <cmath>

#include "anim/icon_art.h"
#include "data/items.h"
#include "interface/panels.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "stage/text.h"
#include "world/maps.h"
#include "world/things.h"

namespace {

// A bubble that shows for a second and a half what the hero lacks.
class Wish : public stage::Clip {
 public:
  explicit Wish(stage::Picture picture) : Clip("wish"), picture(std::move(picture)) {
    frames = 46;
    touchable = false;
    at(46, [this] { remove(); });
  }
  void draw(stage::Canvas& canvas) const override {
    double grown = std::min(1.0, frame() / 5.0);
    canvas.push(stage::Matrix::at(0, std::sin(frame() / 4.0) * 1.5, grown, grown),
                {frame() > 40 ? float(46 - frame()) / 6 : 1.f});
    drawBubble(canvas, picture);
    canvas.pop();
  }

 private:
  stage::Picture picture;
};

}  // namespace

void drawBubble(stage::Canvas& canvas, const stage::Picture& picture, const std::string& sign) {
  kit::draw(canvas, "bubble", 0, 0);
  if (picture) canvas.picture(picture, stage::Matrix::at(-12, -37, 0.48, 0.48));
  if (sign.empty()) return;
  canvas.push(stage::Matrix::at(0, sign == "!" ? -37.0 : -40.0));
  stage::drawText(
      canvas, sign,
      {.size = 19, .colour = stage::rgb(sign == "!" ? 0xe0552c : 0x3a5fb0), .align = stage::TextStyle::centre});
  canvas.pop();
}

MapThing::MapThing(Maps& maps, const MapScreen::Thing& plan)
    : Clip(plan.name()), maps(maps), plan(plan), number(plan.number), cell(plan.cell) {
  touchable = false;
  stop();
  stand();
}

void MapThing::stand() { moveTo(cell.x * CELL_WIDTH + CELL_WIDTH / 2, cell.y * CELL_HEIGHT + FOOT); }

void MapThing::show(const std::string& name) {
  picture = name.empty() ? stage::Picture() : Theme::find(maps.screen->theme).picture(name);
}
void MapThing::tile(Tile what) { maps.addTile(what, cell); }

void MapThing::showMissing(const Item* item) {
  if (find("wish")) return;
  stage::playSound("refused");
  make<Wish>(anim::icon(item ? item->icon : 140)).y = -38;
}

void MapThing::draw(stage::Canvas& canvas) const {
  if (picture) canvas.picture(picture);
}

template <class Kind>
static std::unique_ptr<MapThing> make(Maps& maps, const MapScreen::Thing& plan) {
  return std::make_unique<Kind>(maps, plan);
}

std::unique_ptr<MapThing> makeThing(Maps& maps, const MapScreen::Thing& plan) {
  static constexpr std::pair<std::string_view, std::unique_ptr<MapThing> (*)(Maps&, const MapScreen::Thing&)> kinds[] =
      {{"npc", make<Townsperson>}, {"shop", make<ShopCounter>},   {"sign", make<Sign>},      {"chest", make<Chest>},
       {"ped", make<Pedestal>},    {"switch", make<Lever>},       {"key", make<KeyBlock>},   {"door", make<Barrier>},
       {"spikes", make<Barrier>},  {"torch", make<Torch>},        {"tree", make<Obstacle>},  {"rock", make<Obstacle>},
       {"ladder", make<Obstacle>}, {"bunny", make<HealingBunny>}, {"push", make<PushBlock>}, {"animal", make<Animal>},
       {"cat", make<WarpCat>},     {"foe", make<MapFoe>}};
  for (auto& [name, build] : kinds)
    if (name == plan.kind) return build(maps, plan);
  return std::make_unique<SceneSpot>(maps, plan, maps.screen->scenes[std::size_t(plan.number)]);
}

Creature::Creature(Maps& maps, const MapScreen::Thing& plan, anim::Figure figure)
    : MapThing(maps, plan), figure(std::move(figure)) {}

// An ellipse, since in the corners of its box one sees what is behind the figure.
bool Creature::covers(stage::Point at) const {
  if (!figure || (at.y > -CELL_HEIGHT && std::abs(at.x) > 0.8 * CELL_WIDTH)) return false;
  const stage::Box all = figure.box();
  const double wide = all.width / 2, high = all.height / 2;
  return std::hypot((at.x / size - all.x - wide) / wide, (at.y / size - all.y - high) / high) < 0.85;
}

void Creature::drawFigure(stage::Canvas& canvas, double start, const anim::Pose& pose) const {
  canvas.push(stage::Matrix::at(0, 0, size, size));
  figure.draw(canvas, double(stage::ticks()) + start, pose);
  canvas.pop();
}
