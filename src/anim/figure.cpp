#include "anim/figure.h"

#include <array>
#include <map>
#include <mutex>
#include <unordered_map>

#include "anim/idle.h"
#include "anim/svg.h"
#include "anim/wardrobe.h"
#include "data/reader.h"
#include "stage/content.h"
#include "stage/log.h"
#include "world/theme.h"

namespace anim {

using stage::Matrix;
using stage::Point;
using svg::Element;

static const std::string folder = "figures/";

namespace {

// ---- tables

struct Moment {  // a row of poses.tsv: lengths in percent, angles in degrees
  double at, forward, up, lean, roll, drop, wide, tall, arm, glow, leg;
  int face;
};
constexpr Moment resting{0, 0, 0, 0, 0, 0, 100, 100, 0, 0, 0, 0};

// Parts are drawn a little larger than seen, since hardly one ever stands still on whole pixels: so lines stay crisp.
constexpr double fineness = 1.4;

// Who has no part for taking aim acts instead.
constexpr std::array<std::string_view, 5> faces{"-", "hurt", "shut", "act", "aim"};

const std::map<std::string, std::vector<Moment>, std::less<>>& poses() {
  static const auto* all = [] {
    auto* poses = new std::map<std::string, std::vector<Moment>, std::less<>>;
    static const data::Table table(folder + "poses.tsv");
    for (auto& row : table) {
      auto value = [&](std::string_view column) { return row[column].number(); };
      int face = int(std::find(faces.begin(), faces.end(), row["face"].text) - faces.begin());
      if (face == int(faces.size())) row["face"].wrong("no such face"), face = 0;
      (*poses)[std::string(row["pose"].text)].push_back(
          {value("at") / 100, value("forward"), value("up"), value("lean"), value("roll"), value("drop"), value("wide"),
           value("tall"), value("arm"), value("glow"), value("leg"), face});
    }
    return poses;
  }();
  return *all;
}

double eased(double k) { return k * k * (3 - 2 * k); }

Moment mixed(const Moment& a, const Moment& b, double k) {
  auto mix = [&](double Moment::*value) { return a.*value * (1 - k) + b.*value * k; };
  return {mix(&Moment::at),   mix(&Moment::forward), mix(&Moment::up),   mix(&Moment::lean),
          mix(&Moment::roll), mix(&Moment::drop),    mix(&Moment::wide), mix(&Moment::tall),
          mix(&Moment::arm),  mix(&Moment::glow),    mix(&Moment::leg),  k > 0.5 ? b.face : a.face};
}

// From 1 to 2 the same with legs exchanged.
Moment momentOf(const std::vector<Moment>& rows, double at) {
  double side = at > 1 ? -1 : 1;
  if (at > 1) at -= 1;
  size_t next = 0;
  while (next + 1 < rows.size() && rows[next].at < at) ++next;
  const Moment &a = rows[next ? next - 1 : 0], &b = rows[next];
  double k = b.at > a.at ? eased(std::clamp((at - a.at) / (b.at - a.at), 0.0, 1.0)) : 1;
  Moment now = mixed(a, b, k);
  now.leg *= side;
  return now;
}

const Index& people() {
  static const auto* rows = new Index(indexed("figures/people/people.tsv"));
  return *rows;
}
const Index& moods() {
  static const auto* rows = new Index(indexed("figures/people/moods.tsv"));
  return *rows;
}
const Index& builds() {
  static const auto* rows = new Index(indexed("figures/people/builds.tsv"));
  return *rows;
}

std::string face(int number, const std::vector<std::string>& own) {
  auto row = moods().find(std::to_string(number));
  if (row == moods().end()) return {};
  std::string look;
  size_t i = 0;
  for (auto part : {"eyes", "brows", "mouth", "extra"}) {
    std::string_view shape = (*row->second)[part].text;
    if (shape == "-") shape = i < own.size() ? std::string_view(own[i]) : std::string_view();
    if (!shape.empty()) look += (look.empty() ? "" : " ") + std::string(shape);
    ++i;
  }
  return look;
}

std::vector<std::string> words(std::string_view text) {
  std::vector<std::string> all;
  for (auto& word : data::Piece{text, {}, 0}.words()) all.emplace_back(word.text);
  return all;
}

}  // namespace

// ---- building a body

struct Figure::Joint {
  static constexpr int figure = -1, ground = -2;
  int on = figure;
  Point pivot;
  Idle idle;
  double wind = 0, blow = 0;  // degrees at the wind-up and at the blow
  double step = 0, lift = 0;  // in a step
  double raised = 0;          // an arm that holds something
  double wide = 1, tall = 1;  // a head that doesn't grow with the body
};

struct Figure::Body {
  std::vector<Joint> joints;  // each after the one that it sits on
  struct Part {
    int joint;
    std::uint8_t faces;  // a bit for each face with which it is seen
    stage::Picture picture;
    std::string svg;
    bool shadow;
  };
  std::vector<Part> parts;  // from back to front
  std::map<std::string, Point, std::less<>> anchors;
  std::map<std::string, std::string, std::less<>> ownPoses;  // a slime hops instead of lunging
  double facing = -1, wide = 1, tall = 1, mirrored = 1;
  bool burrows = false;
  Point ahead;               // where a step forward leads
  int head = Joint::figure;  // the joint that it sits on
  bool found = false;
  mutable std::once_flag measured;
  mutable stage::Box box;

  const std::vector<Moment>* rows(std::string_view pose) const {
    if (auto own = ownPoses.find(pose); own != ownPoses.end()) pose = own->second;
    auto known = poses().find(pose);
    return known == poses().end() ? nullptr : &known->second;
  }
  Moment moment(const Pose& pose) const {
    auto alone = [&](std::string_view name, double at) {
      const auto* all = name.empty() ? nullptr : rows(name);
      return all ? momentOf(*all, at) : resting;
    };
    Moment now = alone(pose.name, pose.at);
    return pose.part > 0 ? mixed(now, alone(pose.next, pose.nextAt), pose.part) : now;
  }
  // Idle motions die down while a pose begins, and come back if it ends as it began.
  double idling(const Pose& pose) const {
    auto alone = [&](std::string_view name, double at) {
      const auto* all = name.empty() ? nullptr : rows(name);
      if (!all) return 1.0;
      auto still = [](const Moment& m) {
        return m.lean == 0 && m.roll == 0 && m.arm == 0 && m.wide == 100 && m.tall == 100 && m.up == 0 && m.leg == 0;
      };
      if (at > 1) at -= 1;
      if (at < 0.15 && still(all->front())) return 1 - at / 0.15;
      return at > 0.85 && still(all->back()) ? (at - 0.85) / 0.15 : 0;
    };
    const double own = alone(pose.name, pose.at);
    return pose.part > 0 ? own + (alone(pose.next, pose.nextAt) - own) * pose.part : own;
  }
  // Where each joint is; the last two are the whole figure and the ground.
  std::vector<Matrix> places(const Moment& now, double frame, double idling) const;
};

std::vector<Matrix> Figure::Body::places(const Moment& p, double frame, double idling) const {
  Point middle = anchors.find("point2")->second;
  double height = -anchors.find("point4")->second.y, f = facing;
  double dx = ahead.x * height * p.forward / 100, dy = ahead.y * height * p.forward / 100;
  std::vector<Matrix> all(joints.size() + 2);
  Matrix& figure = all[joints.size()];
  figure = Matrix{mirrored, 0, 0, 1, 0, 0} *
           about({0, 0}, f * p.lean, p.wide / 100, p.tall / 100, dx, dy - height * p.up / 100) *
           about(middle, f * p.roll, 1, 1, 0, (-middle.y - height / 4) * p.drop / 100) * Matrix{wide, 0, 0, tall, 0, 0};
  double shade = std::max(0.3, 1 - p.up / 60);
  all[joints.size() + 1] = Matrix{mirrored, 0, 0, 1, 0, 0} * Matrix{shade, 0, 0, 1, dx, dy};
  for (size_t i = 0; i < joints.size(); ++i) {
    const Joint& joint = joints[i];
    Matrix m = joint.on >= 0 ? all[size_t(joint.on)] : all[joints.size() + (joint.on == Joint::ground ? 1 : 0)];
    if (joint.idle.kind && idling > 0) m = m * joint.idle.at(frame, joint.pivot, idling);
    if (p.arm != 0 && (joint.wind != 0 || joint.blow != 0))
      m = m * about(joint.pivot, (p.arm > 0 ? joint.blow : -joint.wind) * p.arm / 100);
    if (joint.raised != 0) m = m * about(joint.pivot, joint.raised);
    if (p.leg != 0 && (joint.step != 0 || joint.lift != 0))
      m = m * about(joint.pivot, joint.step * p.leg / 100, 1, 1, 0, -std::max(0.0, joint.lift * p.leg / 100));
    if (joint.wide != 1 || joint.tall != 1) m = m * about(joint.pivot, 0, joint.wide, joint.tall);
    all[i] = m;
  }
  return all;
}

std::string Figure::Looks::key() const {
  std::string key = file + '|' + view + '|' + person + '|' + std::to_string(variant) + (head ? "h" : "");
  for (auto& [name, look] : worn) key += '|' + name + '=' + look;
  for (auto& part : hidden) key += "|-" + part;
  if (dyed > 0) key += '|' + std::to_string(dye.r << 16 | dye.g << 8 | dye.b) + '*' + std::to_string(dyed);
  return key;
}

std::shared_ptr<const Figure::Body> Figure::build(const Looks& looks) {
  auto body = std::make_shared<Body>();
  body->anchors = {{"point1", {0, 0}}, {"point2", {0, -50}}, {"point3", {0, -60}}, {"point4", {0, -110}}};
  std::string view = looks.view == "left" ? "right" : looks.view;
  bool onMap = !view.empty();
  if (looks.view == "left") body->mirrored = -1;
  const std::string source = folder + looks.file + ".svg";
  if (!looks.file.empty() && !stage::hasContent(source)) {
    stage::log("figures: nobody has drawn ", looks.file);
    return body;
  }
  const Element& rig = svg::file(onMap ? folder + "people/" + view + ".svg" : source);
  const Element& root = looks.file.empty() ? rig : svg::file(source);
  body->found = true;

  // Who it is: colours, build and looks.
  svg::Dress dress;
  dress.file = &root;
  for (const Element& child : root.children)
    if (child.tag == "style") svg::addRules(dress.colours, child.text);
  for (const Element& child : root.children)
    if (child.tag == "metadata" && child["id"] == "v" + std::to_string(looks.variant))
      svg::addRules(dress.colours, child.text);
  std::vector<std::pair<std::string, std::string>> worn;
  bool lashes = root.has("data-lashes"), robot = false;
  double skull = 1;
  if (!looks.person.empty()) {
    const auto& row = *people().find(looks.person)->second;
    auto race = words(row["race"].text);
    race.resize(2);
    if (auto build = builds().find(race[0]); build != builds().end()) {
      auto part = [&](std::string_view column) { return (*build->second)[column].number(100) / 100; };
      body->wide = part("wide"), body->tall = part("tall"), skull = part("head");
      lashes = (*build->second)["lashes"] == "yes";
    }
    robot = race[0] == "robot";
    constexpr std::string_view dyes[] = {"#cccccc", "#444444", "#ffcc99", "#ffcc33", "#ff9900", "#ff3300", "#ff6600",
                                         "#85502e", "#631414", "#8e0202", "#ef4b4b", "#cc0000", "#66ff00", "#ccffcc",
                                         "#00ffff", "#00ccff", "#0099ff", "#444b88", "#663366", "#fedf9a"};
    svg::addTones(dress.colours, 's', race[1]);
    svg::addTones(dress.colours, 'h', dyes[std::clamp(row["dye"].whole(), 0, 19)]);
    svg::addTones(dress.colours, 'e', "#4a6a8a");
    for (auto column : {"hair", "specs", "beard", "hat", "back", "item"})
      if (row[column].text != "-") worn.emplace_back(column, row[column].text);
    worn.emplace_back("body", std::string(row["shoes"].text) + ' ' + std::string(row["body"].text));
    std::string own(row["face"].text);
    if (!own.empty() && std::isdigit(static_cast<unsigned char>(own[0])))
      own = face(std::atoi(own.c_str()), {"eyes-open", "brows-calm", "mouth-smile"});
    worn.emplace_back("mood", own);
  }
  for (auto& [name, look] : looks.worn) {
    auto same = std::find_if(worn.begin(), worn.end(), [&, key = name](auto& other) { return other.first == key; });
    if (same != worn.end()) same->second = look;
    else worn.emplace_back(name, look);
  }
  for (auto& [name, look] : worn)
    if (name == "mood" && !look.empty() && std::isdigit(static_cast<unsigned char>(look[0])))
      look = face(std::atoi(look.c_str()), looks.person.empty()
                                               ? std::vector<std::string>{}
                                               : std::vector<std::string>{"eyes-open", "brows-calm", "mouth-smile"});
  if (!looks.person.empty() && !robot)  // nobody has slept for ten nights
    for (auto& [name, look] : worn)
      if (name == "mood" && look.find("shade") == look.npos) look += " shade-bags";
  if (looks.dyed > 0) svg::mix(dress.colours, looks.dye, looks.dyed);

  const Wearer wearer{dress.colours, view, lashes, looks.dye, looks.dyed};
  Wardrobe wardrobe(wearer);
  int flairs = 0;
  for (auto& [name, look] : worn) {
    if (look.empty() || look == "-") continue;
    bool flair = look.starts_with("flair");
    if (flair) ++flairs;
    // "flair2" says itself where it belongs.
    std::string place =
        name.starts_with("flair") && name.size() > 5 ? name : "flair" + std::to_string(std::max(1, flairs));
    wardrobe.putOn(look, place);
  }
  bool ownFace = looks.person.empty() && std::any_of(worn.begin(), worn.end(), [](auto& one) {
                   return one.first == "mood" && !one.second.empty();
                 });
  bool holds = wardrobe.fills("weapon") || wardrobe.fills("hold");

  // How the whole moves.
  body->burrows = root["data-way"] == "ground";
  body->facing = rig.has("data-face") ? rig.numbers("data-face").front() : -1;
  auto ahead = rig.numbers("data-ahead");
  body->ahead = ahead.size() > 1 ? Point{ahead[0], ahead[1]} : Point{body->facing, 0};
  for (auto& pair : words(root["data-poses"]))
    if (size_t colon = pair.find(':'); colon != pair.npos)
      body->ownPoses[pair.substr(0, colon)] = pair.substr(colon + 1);
  for (const Element& child : rig.children)
    if (child.tag == "circle" && child.has("id"))
      body->anchors[std::string(child["id"])] = {child.numbers("cx").empty() ? 0 : child.numbers("cx")[0],
                                                 child.numbers("cy").empty() ? 0 : child.numbers("cy")[0]};

  // Joints: one for each part that moves by itself; the others go with what they sit on.
  std::map<std::string_view, const Element*> groups, drawn;
  std::vector<const Element*> order;
  for (const Element& child : rig.children)
    if (child.tag == "g" && !child.has("data-view")) groups[child["id"]] = &child, order.push_back(&child);
  if (onMap && !looks.file.empty())
    for (const Element& child : root.children)
      if (child.tag == "g") drawn[child["id"]] = &child;
  std::map<std::string_view, int> jointOf;
  auto joint = [&](auto& self, std::string_view name) -> int {
    if (auto known = jointOf.find(name); known != jointOf.end()) return known->second;
    jointOf[name] = Joint::figure;  // in case that parts sit on each other
    const Element* group = groups.contains(name) ? groups[name] : nullptr;
    if (!group) return Joint::figure;
    Joint own;
    own.on = group->has("data-on") ? self(self, (*group)["data-on"]) : name == "shadow" ? Joint::ground : Joint::figure;
    auto two = [&](std::string_view attribute) {
      auto values = group->numbers(attribute);
      values.resize(2);
      return Point{values[0], values[1]};
    };
    own.pivot = two("data-pivot");
    own.idle = idleOf((*group)["data-move"]);
    own.wind = two("data-strike").x, own.blow = two("data-strike").y;
    bool busy = holds && group->has("data-hold");  // an arm that holds something swings less
    own.raised = busy ? two("data-hold").x : 0;
    own.step = two("data-step").x * (busy ? 0.2 : 1), own.lift = two("data-step").y;
    if (name == "head") own.wide = skull / body->wide, own.tall = skull / body->tall;
    bool moves = own.idle.kind || own.wind != 0 || own.blow != 0 || own.raised != 0 || own.step != 0 || own.lift != 0 ||
                 own.wide != 1 || own.tall != 1;
    int index = own.on;
    if (moves) index = int(body->joints.size()), body->joints.push_back(own);
    return jointOf[name] = index;
  };

  // Parts that move together and lie next to each other become one picture.
  std::unique_ptr<svg::Sketch> sketch;
  int onJoint = 0;
  std::uint8_t withFaces = 0;
  bool isShadow = false;
  auto finish = [&] {
    if (sketch && !sketch->empty()) {
      std::string text = sketch->text();
      auto key = "figure " + std::to_string(text.size()) + ' ' + std::to_string(std::hash<std::string>()(text));
      body->parts.push_back(
          {onJoint, withFaces, stage::Picture::made(key, [&] { return text; }), sketch->inner(""), isShadow});
    }
    sketch.reset();
  };
  for (const Element* group : order) {
    std::string name((*group)["id"]);
    std::uint8_t seenWith = 0;
    // A mood that is worn stays on whatever the pose.
    auto moody = [&](std::string_view part) {
      auto eyes = groups.find(part);
      return ownFace && eyes != groups.end() && (*eyes->second)["data-on"] == "head" &&
             wardrobe.fills((*eyes->second)["data-slot"]);
    };
    size_t dash = name.rfind('-');
    auto last = dash == name.npos ? faces.end()
                                  : std::find(faces.begin() + 1, faces.end(), std::string_view(name).substr(dash + 1));
    const std::string base = name.substr(0, dash);
    // The part that shows this face in place of the base.
    auto partFor = [&](const std::string& usual, size_t face) {
      std::string own = usual + '-' + std::string(faces[face]);
      if (faces[face] == "aim" && !groups.contains(own)) own = usual + "-act";
      return groups.contains(own) ? own : usual;
    };
    const bool isFace = last != faces.end() && groups.contains(base);
    if (moody(name)) seenWith = 255;
    else if (!isFace || !moody(base))
      for (size_t i = 0; i < faces.size(); ++i)
        if (partFor(isFace ? base : name, i) == name) seenWith |= std::uint8_t(1 << i);
    if (!seenWith) continue;
    if (group->has("data-variants")) {
      auto variants = words((*group)["data-variants"]);
      if (std::find(variants.begin(), variants.end(), std::to_string(looks.variant)) == variants.end()) continue;
    }
    if (looks.head && name != "head" && (*group)["data-on"] != "head") continue;
    if (name == "fx" && onMap && !looks.head) continue;
    if (wardrobe.hides(name) || std::find(looks.hidden.begin(), looks.hidden.end(), name) != looks.hidden.end())
      continue;
    if (group->has("data-with") && !wardrobe.fills((*group)["data-with"])) continue;

    const Element* art = group;
    if (auto side = drawn.find(name + '-' + view); side != drawn.end()) art = side->second;
    else if (auto usual = drawn.find(name); usual != drawn.end()) art = usual->second;
    std::string_view slot = (*group)["data-slot"];
    bool filled = !slot.empty() && wardrobe.fills(slot);
    if (!filled && art->children.empty()) continue;

    int at = joint(joint, (*group)["id"]);
    if (name == "head") body->head = at;
    bool shadow = name == "shadow";
    if (!sketch || at != onJoint || seenWith != withFaces || shadow != isShadow) {
      finish();
      sketch = std::make_unique<svg::Sketch>();
      onJoint = at, withFaces = seenWith, isShadow = shadow;
    }
    // It stands where the rig says, with the strokes of its own drawing.
    sketch->write("<g transform=\"" + std::string((*group)["transform"]) + "\">");
    if (!filled) {
      sketch->add(*art, dress, "transform=\"translate(0)\"");
    } else {
      sketch->open(*art, dress, "transform=\"translate(0)\"");
      wardrobe.draw(*sketch, slot);
      sketch->write("</g>");
    }
    sketch->write("</g>");
  }
  finish();
  return body;
}

const Figure::Body& Figure::body() const {
  if (made) return *made;
  static auto* known = new std::unordered_map<std::string, std::shared_ptr<const Body>>;
  static std::mutex lock;
  std::string key = looks.key();
  {
    std::lock_guard guard(lock);
    if (auto body = known->find(key); body != known->end()) return *(made = body->second);
  }
  auto body = build(looks);
  std::lock_guard guard(lock);
  if (known->size() > 600) known->clear();
  return *(made = known->emplace(key, body).first->second);
}

// ---- what is asked of a figure

Figure Figure::foe(const std::string& name, int variant) {
  for (const char* hero : {"Zari", "Duzeror", "Zeviz", "Vuza"})
    if (name == hero) return Figure::hero(name, true);
  // Without their machines the cat gods have no body but the one that rides.
  if (name == "GodA" || name == "GodB") return foe("catgodnaked_1150", variant);
  Figure figure;
  figure.looks.file = "foes/" + name, figure.looks.variant = variant;
  return figure;
}

Figure Figure::hero(const std::string& name, bool darkDouble) {
  Figure figure;
  figure.looks.file = "heroes/" + name, figure.looks.variant = darkDouble ? 2 : 1;
  if (!darkDouble) return figure;
  struct Dress {
    const char *hero, *weapon, *hat, *armour;
  };
  for (auto& [hero, weapon, hat, armour] :
       {Dress{"Zari", "sword 9", "hat-m 20", "armour-m 26"}, Dress{"Duzeror", "staff 20", "hat-f 30", "armour-f 51"},
        Dress{"Zeviz", "gun 1", "hat-m 25", "armour-m 25"}, Dress{"Vuza", "bow 15", "hat-f 40", "armour-f 50"}})
    if (name == hero) figure.wear("weapon", weapon).wear("hat", hat).wear("armour", armour);
  return figure;
}

Figure Figure::animal(const std::string& name, int variant) {
  Figure figure;
  figure.looks.file = "animals/" + name, figure.looks.variant = variant;
  return figure;
}

Figure Figure::summon(const std::string& name, int variant) {
  Figure figure;
  figure.looks.file = "summons/" + name, figure.looks.variant = variant;
  return figure;
}

Figure Figure::person(const std::string& key) {
  Figure figure;
  if (!people().contains(key)) {
    stage::log("figures: nobody is called ", key);
    return figure;
  }
  figure.looks.person = key, figure.looks.view = "right";
  return figure;
}

Figure& Figure::wear(const std::string& name, const std::string& look) {
  auto same = std::find_if(looks.worn.begin(), looks.worn.end(), [&](auto& worn) { return worn.first == name; });
  if (same != looks.worn.end()) {
    if (same->second == look) return *this;
    same->second = look;
  } else {
    if (look.empty() && looks.person.empty()) return *this;
    looks.worn.emplace_back(name, look);
  }
  made.reset();
  return *this;
}

Figure& Figure::mood(int number) { return wear("mood", number ? std::to_string(number) : ""); }

Figure& Figure::seenFrom(const std::string& side) {
  if (looks.view != side) looks.view = side, made.reset();
  return *this;
}

Figure& Figure::headOnly() {
  if (!looks.head) looks.head = true, made.reset();
  return *this;
}

Figure& Figure::hide(const std::string& part) {
  looks.hidden.push_back(part), made.reset();
  return *this;
}

Figure& Figure::dye(stage::Colour to, double share) {
  looks.dye = to, looks.dyed = share, made.reset();
  return *this;
}

void Figure::draw(stage::Canvas& canvas, double frame, const Pose& pose, const stage::Tint& tint) const {
  const Body& body = this->body();
  if (body.parts.empty()) return;
  Moment now = body.moment(pose);
  auto places = body.places(now, frame, body.idling(pose));
  canvas.push({}, tint);
  canvas.pushLayer(1);  // fades as a whole
  const double scale = canvas.drawnScale() * fineness;
  if (now.glow > 0) {
    static const auto light = stage::Picture::made("figure glow", [] {
      return "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"-100 -100 200 200\"><radialGradient id=\"g\"><stop "
             "offset=\"0\" "
             "stop-color=\"#fffbd0\"/><stop offset=\"1\" stop-color=\"#b8ff9a\" stop-opacity=\"0\"/></radialGradient>"
             "<circle r=\"100\" fill=\"url(#g)\"/></svg>";
    });
    double height = headHeight();
    canvas.picture(light, Matrix::at(0, -height * 0.5, height * 0.008, height * 0.008), {float(0.85 * now.glow / 100)});
  }
  for (const auto& part : body.parts) {
    if (!(part.faces >> now.face & 1)) continue;
    size_t at = part.joint >= 0 ? size_t(part.joint) : body.joints.size() + (part.joint == Joint::ground ? 1 : 0);
    canvas.image(canvas.bitmap(part.picture, scale), places[at], {}, stage::Blend::normal, true);
  }
  canvas.pop();
  canvas.pop();
}

void Figure::drawPortrait(stage::Canvas& canvas, double size, double frame) const {
  Figure head = *this;
  head.headOnly();
  // The middle of the head lies a little below the middle of the frame, however tall the figure is.
  const Body& body = head.body();
  auto places = body.places(resting, 0, 0);
  const Matrix& on = places[body.head >= 0 ? size_t(body.head) : body.joints.size()];
  Point middle = on * Point{3, -92};
  double scale = size / 96 * 0.86 / std::max(0.1, std::abs(on.d));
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
}

Point Figure::anchor(std::string_view name) const {
  const Body& body = this->body();
  auto known = body.anchors.find(name);
  if (known == body.anchors.end()) return {};
  return {known->second.x * body.wide * body.mirrored, known->second.y * body.tall};
}

stage::Box Figure::box() const {
  const Body& body = this->body();
  std::call_once(body.measured, [&] {
    double left = 1e9, top = 1e9, right = -1e9, bottom = -1e9;
    auto places = body.places(resting, 0, 0);
    for (const auto& part : body.parts) {
      if (part.shadow || !(part.faces & 1)) continue;
      stage::Box box = part.picture.box();
      const Matrix& place = places[part.joint >= 0 ? size_t(part.joint) : body.joints.size()];
      for (Point corner : {Point{box.x, box.y}, Point{box.x + box.width, box.y + box.height}}) {
        Point p = place * corner;
        left = std::min(left, p.x), right = std::max(right, p.x), top = std::min(top, p.y),
        bottom = std::max(bottom, p.y);
      }
    }
    if (right > left) body.box = {left, top, right - left, bottom - top};
  });
  return body.box;
}

bool Figure::burrows() const { return body().burrows; }
double Figure::facing() const { return body().facing * body().mirrored; }
Figure::operator bool() const { return (!looks.file.empty() || !looks.person.empty()) && body().found; }

std::string Figure::svg(const Pose& pose, const std::string& idPrefix) const {
  const Body& body = this->body();
  Moment now = body.moment(pose);
  auto places = body.places(now, 0, 0);
  std::string all;
  int count = 0;
  for (const auto& part : body.parts) {
    if (!(part.faces >> now.face & 1)) continue;
    size_t at = part.joint >= 0 ? size_t(part.joint) : body.joints.size() + (part.joint == Joint::ground ? 1 : 0);
    std::string own = part.svg, prefix = idPrefix + std::to_string(count++) + '_';
    for (std::string_view mark : {std::string_view(" id=\""), std::string_view("url(#")})
      for (size_t i = 0; (i = own.find(mark, i)) != own.npos; i += mark.size()) own.insert(i + mark.size(), prefix);
    all += "<g " + svg::transform(places[at]) + '>' + own + "</g>";
  }
  return all;
}

const std::vector<std::string>& poseNames() {
  static const auto* names = [] {
    auto* names = new std::vector<std::string>;
    for (auto& [name, rows] : poses()) names->push_back(name);
    return names;
  }();
  return *names;
}

stage::Picture pieceAlone(const std::string& look) {
  return stage::Picture::made("piece " + look, [&] {
    const Wearer nobody{{}, "", true};
    Wardrobe wardrobe(nobody);
    wardrobe.putOn(look);
    svg::Sketch sketch;
    for (auto& piece : wardrobe.all()) piece.draw(sketch);
    return sketch.text();
  });
}

stage::Picture storyPicture(int number) {
  std::string path = folder + "pictures/" + std::to_string(number) + ".svg";
  if (!stage::hasContent(path)) {
    stage::log("figures: no story picture ", number);
    return {};
  }
  return stage::Picture::made("story " + path, [&] {
    // The groups marked data-figure, data-look or data-tile are empty; what they name is written into them.
    std::string text(stage::content(path));
    int count = 0;
    for (size_t at = 0; (at = text.find("<g", at)) != text.npos; ++at) {
      size_t end = text.find('>', at);
      std::string tag = text.substr(at, end + 1 - at);
      if (tag.find("data-figure=") == tag.npos && tag.find("data-look=") == tag.npos &&
          tag.find("data-tile=") == tag.npos)
        continue;
      auto get = [&](const std::string& name) -> std::string {
        size_t begin = tag.find("data-" + name + "=\"");
        if (begin == tag.npos) return {};
        begin += name.size() + 7;
        return tag.substr(begin, tag.find('"', begin) - begin);
      };
      auto dyes = words(get("tint"));
      dyes.resize(2);
      stage::Colour dye = svg::parsed(svg::colour(dyes[0]));
      double dyed = std::atof(dyes[1].c_str());
      std::string who = get("figure"), prefix = "s" + std::to_string(++count) + '_', art;
      if (auto tile = words(get("tile")); tile.size() == 2) {  // a picture of the field's themes: "snow pine-snow"
        svg::Sketch sketch;
        Theme::find(tile[0]).add(sketch, tile[1]);
        art = sketch.inner(prefix);
      } else if (who.empty()) {
        const Wearer nobody{{}, "", true, dye, dyed};
        Wardrobe wardrobe(nobody);
        wardrobe.putOn(get("look"));
        svg::Sketch sketch;
        for (auto& piece : wardrobe.all()) piece.draw(sketch);
        art = sketch.inner(prefix);
      } else {
        std::string pose = get("pose");
        size_t colon = pose.find(':');
        bool hero = stage::hasContent(folder + "heroes/" + who + ".svg");
        auto isA = [&](const std::string& kind) { return stage::hasContent(folder + kind + "/" + who + ".svg"); };
        const int variant = std::max(1, std::atoi(get("variant").c_str()));
        Figure figure = hero             ? Figure::hero(who)
                        : isA("foes")    ? Figure::foe(who, variant)
                        : isA("animals") ? Figure::animal(who, variant)
                                         : Figure::person(who);
        if (std::string view = get("view"); !view.empty()) figure.seenFrom(view);
        std::string looks = get("look");
        int place = 0;
        for (size_t from = 0; from < looks.size();) {
          size_t comma = std::min(looks.find(',', from), looks.size());
          while (looks[from] == ' ') ++from;
          std::string look = looks.substr(from, comma - from);
          // A townsman's new hat takes the place of his own.
          figure.wear(hero ? "look" + std::to_string(++place) : look.substr(0, look.find('-')), look);
          from = comma + 1;
        }
        if (std::string mood = get("mood"); !mood.empty()) figure.wear("mood", mood);
        for (auto& part : words(get("hide"))) figure.hide(part);
        if (dyed > 0) figure.dye(dye, dyed);
        art = figure.svg(
            {std::string_view(pose).substr(0, colon), colon == pose.npos ? 0 : std::atof(pose.c_str() + colon + 1)},
            prefix);
      }
      if (tag.ends_with("/>")) {
        text.replace(end - 1, 2, ">" + art + "</g>");
      } else {
        text.insert(end + 1, art);
      }
      at = end + art.size();
    }
    return text;
  });
}

}  // namespace anim
