#include "anim/figure.h"

#include <algorithm>
#include <unordered_map>

#include "anim/figure_body.h"
#include "anim/svg.h"
#include "data/heroes.h"
#include "stage/log.h"

namespace anim {

using stage::Matrix;
using stage::Point;

// Parts are drawn larger than they are shown: their lines stay crisp while they move between whole pixels.
static constexpr double fineness = 1.4;

std::string Figure::Looks::key() const {
  std::string key = file + '|' + view + '|' + person + '|' + std::to_string(variant) + (head ? "h" : "");
  for (auto& [name, look] : worn) key += '|' + name + '=' + look;
  for (auto& part : hidden) key += "|-" + part;
  if (dyed > 0) key += '|' + std::to_string(dye.r << 16 | dye.g << 8 | dye.b) + '*' + std::to_string(dyed);
  return key;
}

const Figure::Body& Figure::body() const {
  if (made) return *made;
  static auto* known = new std::unordered_map<std::string, std::shared_ptr<const Body>>;
  static std::mutex lock;
  std::string key = looks.key();
  {
    std::lock_guard guard(lock);
    if (auto body = known->find(key); body != known->end()) made = body->second;
  }
  if (made) return *made;
  auto body = build(looks);  // without the lock, since it takes long
  std::lock_guard guard(lock);
  if (known->size() > 160) known->clear();
  made = known->emplace(key, body).first->second;
  return *made;
}

Figure Figure::drawnIn(const std::string& file, int variant) {
  Figure figure;
  figure.looks.file = file;
  figure.looks.variant = variant;
  return figure;
}

Figure Figure::foe(const std::string& name, int variant) {
  if (Heroes::numberOf(name)) return Figure::hero(name, true);
  // Without their machines the cat gods are drawn as their rider alone.
  if (name == "GodA" || name == "GodB") return foe("catgodnaked_1150", variant);
  return drawnIn("foes/" + name, variant);
}

Figure Figure::hero(const std::string& name, bool darkDouble) {
  if (!darkDouble) return drawnIn("heroes/" + name, 1);
  struct Dress {
    std::string_view hero;
    const char *weapon, *hat, *armour;
  };
  static constexpr Dress dark[] = {{"Zari", "sword 9", "hat-m 20", "armour-m 26"},
                                   {"Duzeror", "staff 20", "hat-f 30", "armour-f 51"},
                                   {"Zeviz", "gun 1", "hat-m 25", "armour-m 25"},
                                   {"Vuza", "bow 15", "hat-f 40", "armour-f 50"}};
  Figure figure = drawnIn("heroes/" + name, 2);
  for (auto& [hero, weapon, hat, armour] : dark)
    if (name == hero) figure.wear("weapon", weapon).wear("hat", hat).wear("armour", armour);
  return figure;
}

Figure Figure::animal(const std::string& name, int variant) { return drawnIn("animals/" + name, variant); }
Figure Figure::summon(const std::string& name, int variant) { return drawnIn("summons/" + name, variant); }

Figure Figure::person(const std::string& key) {
  Figure figure;
  if (!people().contains(key)) {
    stage::log("figures: nobody is called ", key);
    return figure;
  }
  figure.looks.person = key;
  figure.looks.view = "right";
  return figure;
}

Figure& Figure::wear(const std::string& name, const std::string& look) {
  auto same = std::find_if(looks.worn.begin(), looks.worn.end(), [&](auto& worn) { return worn.first == name; });
  if (same != looks.worn.end()) {
    if (same->second == look) return *this;
    same->second = look;
  } else {
    looks.worn.emplace_back(name, look);
  }
  made.reset();
  return *this;
}

Figure& Figure::mood(int number) { return wear("mood", number ? std::to_string(number) : ""); }

Figure& Figure::seenFrom(const std::string& side) {
  if (looks.view != side) {
    looks.view = side;
    made.reset();
  }
  return *this;
}

Figure& Figure::headOnly() {
  if (!looks.head) {
    looks.head = true;
    made.reset();
  }
  return *this;
}

Figure& Figure::hide(const std::string& part) {
  looks.hidden.push_back(part);
  made.reset();
  return *this;
}

Figure& Figure::dye(stage::Colour to, double share) {
  looks.dye = to;
  looks.dyed = share;
  made.reset();
  return *this;
}

void Figure::draw(stage::Canvas& canvas, double frame, const Pose& pose, const stage::Tint& tint) const {
  const Body& body = this->body();
  if (body.parts.empty()) return;
  const Moment now = body.moment(pose);
  const auto places = body.places(now, frame, body.idling(pose));
  canvas.push({}, tint);
  canvas.pushLayer(1);  // fades as a whole
  const double scale = canvas.drawnScale() * fineness;
  if (now.glow > 0) {
    static const auto light = stage::Picture::made(
        R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="-100 -100 200 200"><radialGradient id="g">)"
        R"(<stop offset="0" stop-color="#fffbd0"/><stop offset="1" stop-color="#b8ff9a" stop-opacity="0"/>)"
        R"(</radialGradient><circle r="100" fill='url(#g)'/></svg>)");
    const double height = headHeight();
    canvas.picture(light, Matrix::at(0, -height * 0.5, height * 0.008, height * 0.008), {float(0.85 * now.glow / 100)});
  }
  for (const auto& part : body.parts) {
    if (!part.isSeen(now.face)) continue;
    canvas.image(canvas.bitmap(part.picture, scale), body.placeOf(part.joint, places), {}, stage::Blend::normal, true);
  }
  if (body.rider) body.rider.draw(canvas, frame, pose);
  canvas.pop();
  canvas.pop();
}

void Figure::drawPortrait(stage::Canvas& canvas, double size, double frame) const {
  Figure head = *this;
  head.headOnly();
  // The middle of the head lies a little below the middle of the frame, however tall the figure is.
  const Body& body = head.body();
  const auto places = body.places(resting, 0, 0);
  const Matrix& on = body.placeOf(body.head, places);
  const Point middle = on * Point{3, -92};
  const double scale = size / 96 * 0.86 / std::max(0.1, std::abs(on.d));
  // Hats and buns may stand out above, but no braid hangs out below.
  const double brim = size * 0.7;
  for (const stage::Box& seen :
       {stage::Box{-size, -size * 2, size * 3, size * 2 + brim}, stage::Box{0, brim, size, size - brim}}) {
    canvas.pushClip(seen);
    canvas.push(Matrix::at(size * 48 / 96, size * 58 / 96, scale, scale) * Matrix{1, 0, 0, 1, -middle.x, -middle.y});
    head.draw(canvas, frame);
    canvas.pop();
    canvas.pop();
  }
}

void Figure::prepare(double canvasScale, double size) const {
  stage::Canvas canvas(canvasScale);
  canvas.push(Matrix::at(0, 0, size, size));
  for (const auto& part : body().parts) part.picture.at(canvas.drawnScale() * fineness);
  if (body().rider) body().rider.prepare(canvasScale, size);
}

Point Figure::anchor(std::string_view name) const {
  const Body& body = this->body();
  const auto known = body.anchors.find(name);
  if (known == body.anchors.end()) return {};
  return {known->second.x * body.wide * body.mirrored, known->second.y * body.tall};
}

Point Figure::anchor(std::string_view name, const Pose& pose) const {
  const Body& body = this->body();
  const auto known = body.anchors.find(name);
  if (known == body.anchors.end()) return {};
  return body.placeOf(Joint::figure, body.places(body.moment(pose), 0, 0)) * known->second;
}

stage::Box Figure::box() const {
  const Body& body = this->body();
  std::call_once(body.measured, [&] {
    double left = 1e9, top = 1e9, right = -1e9, bottom = -1e9;
    auto places = body.places(resting, 0, 0);
    for (const auto& part : body.parts) {
      if (part.shadow || !part.isSeen(resting.face)) continue;
      stage::Box box = part.picture.box();
      const Matrix& place = body.placeOf(part.joint, places);
      for (Point corner : {Point{box.x, box.y}, Point{box.x + box.width, box.y + box.height}}) {
        Point p = place * corner;
        left = std::min(left, p.x);
        right = std::max(right, p.x);
        top = std::min(top, p.y);
        bottom = std::max(bottom, p.y);
      }
    }
    if (body.rider) {
      const stage::Box box = body.rider.box();
      left = std::min(left, box.x);
      right = std::max(right, box.x + box.width);
      top = std::min(top, box.y);
    }
    if (right > left) body.box = {left, top, right - left, bottom - top};
  });
  return body.box;
}

bool Figure::burrows() const { return body().burrows; }
bool Figure::sprouts() const { return body().sprouts; }
double Figure::facing() const { return body().facing * body().mirrored; }
Figure::operator bool() const { return (!looks.file.empty() || !looks.person.empty()) && body().found; }

std::string Figure::svg(const Pose& pose, const std::string& idPrefix) const {
  const Body& body = this->body();
  const Moment now = body.moment(pose);
  const auto places = body.places(now, 0, 0);
  std::string all;
  int count = 0;
  for (const auto& part : body.parts) {
    if (!part.isSeen(now.face)) continue;
    std::string shapes = part.svg;
    svg::prefixIds(shapes, idPrefix + std::to_string(count) + '_');
    all += "<g " + svg::transform(body.placeOf(part.joint, places)) + '>' + shapes + "</g>";
    ++count;
  }
  return body.rider ? all + body.rider.svg(pose, idPrefix + "rider_") : all;
}

}  // namespace anim
