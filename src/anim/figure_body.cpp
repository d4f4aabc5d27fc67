#include "anim/figure_body.h"

#include <algorithm>
#include <optional>

#include "anim/svg.h"
#include "stage/content.h"
#include "stage/log.h"

namespace anim {

using stage::Matrix;
using stage::Point;
using svg::Element;

// ---- how it moves

const std::vector<Moment>* Figure::Body::rows(std::string_view pose) const {
  if (auto own = ownPoses.find(pose); own != ownPoses.end()) pose = own->second;
  return pose.empty() ? nullptr : rowsOf(pose);
}

Moment Figure::Body::moment(const Pose& pose) const {
  auto alone = [&](std::string_view name, double at) {
    const auto* all = rows(name);
    return all ? momentOf(*all, at) : resting;
  };
  const Moment now = alone(pose.name, pose.at);
  return pose.part > 0 ? mixed(now, alone(pose.next, pose.nextAt), pose.part) : now;
}

// Idle motions fade out while a pose begins and back in while it ends, if its first and last rows are at rest.
double Figure::Body::idling(const Pose& pose) const {
  auto alone = [&](std::string_view name, double at) {
    const auto* all = rows(name);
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

std::vector<Matrix> Figure::Body::places(const Moment& now, double frame, double idling) const {
  const Point middle = anchors.find("point2")->second;
  const double height = -anchors.find("point4")->second.y;
  const double dx = ahead.x * height * now.forward / 100, dy = ahead.y * height * now.forward / 100;
  const Matrix mirror{mirrored, 0, 0, 1, 0, 0};
  std::vector<Matrix> all(joints.size() + 2);
  all[joints.size()] =
      mirror * about({0, 0}, facing * now.lean, now.wide / 100, now.tall / 100, dx, dy - height * now.up / 100) *
      about(middle, facing * now.roll, 1, 1, 0, (-middle.y - height / 4) * now.drop / 100) *
      Matrix{wide, 0, 0, tall, 0, 0};
  const double shade = std::max(0.3, 1 - now.up / 60);  // the width of the shadow, which shrinks as the figure rises
  all[joints.size() + 1] = mirror * Matrix{shade, 0, 0, 1, dx, dy};
  for (std::size_t i = 0; i < joints.size(); ++i) {
    const Joint& joint = joints[i];
    Matrix m = placeOf(joint.on, all);
    if (joint.idle.kind && idling > 0) m = m * joint.idle.at(frame, joint.pivot, idling);
    if (now.arm != 0 && (joint.wind != 0 || joint.blow != 0))
      m = m * about(joint.pivot, (now.arm > 0 ? joint.blow : -joint.wind) * now.arm / 100);
    if (joint.raised != 0) m = m * about(joint.pivot, joint.raised);
    if (now.leg != 0 && (joint.step != 0 || joint.lift != 0))
      m = m * about(joint.pivot, joint.step * now.leg / 100, 1, 1, 0, -std::max(0.0, joint.lift * now.leg / 100));
    if (joint.wide != 1 || joint.tall != 1) m = m * about(joint.pivot, 0, joint.wide, joint.tall);
    all[i] = m;
  }
  return all;
}

// ---- building it

namespace {

const Index& moods() {
  static const auto* rows = new Index(indexed("figures/people/moods.tsv"));
  return *rows;
}
const Index& builds() {
  static const auto* rows = new Index(indexed("figures/people/builds.tsv"));
  return *rows;
}

const std::vector<std::string> calm{"eyes-open", "brows-calm", "mouth-smile"};

bool isNumber(const std::string& look) { return !look.empty() && std::isdigit(static_cast<unsigned char>(look[0])); }

// The shapes of a mood; "-" in its row keeps the figure's own.
std::string faceOf(const std::string& mood, const std::vector<std::string>& own) {
  auto row = moods().find(std::to_string(std::atoi(mood.c_str())));
  if (row == moods().end()) return {};
  constexpr std::string_view columns[] = {"eyes", "brows", "mouth", "extra"};
  std::string look;
  for (std::size_t i = 0; i < std::size(columns); ++i) {
    std::string_view shape = (*row->second)[columns[i]].text;
    if (shape == "-") shape = i < own.size() ? std::string_view(own[i]) : std::string_view();
    if (!shape.empty()) look += (look.empty() ? "" : " ") + std::string(shape);
  }
  return look;
}

}  // namespace

const Index& people() {
  static const auto* rows = new Index(indexed("figures/people/people.tsv"));
  return *rows;
}

class Figure::Builder {
 public:
  Builder(const Looks& looks, const Element& rig, const Element& root, const std::string& view)
      : looks(looks),
        rig(rig),
        root(root),
        view(view),
        onMap(!view.empty()),
        wearer{{}, view, {}, looks.dye, looks.dyed} {}

  std::shared_ptr<const Body> build() {
    body->found = true;
    if (looks.view == "left") body->mirrored = -1;
    chooseColours();
    if (!looks.person.empty()) beSomebody();
    putOn();
    mount();
    readMotions();
    for (const Element& child : rig.children)
      if (child.tag == "g" && !child.has("data-view")) groups[child["id"]] = &child;
    if (onMap && !looks.file.empty())
      for (const Element& child : root.children)
        if (child.tag == "g") drawn[child["id"]] = &child;
    for (const Element& child : rig.children)
      if (child.tag == "g" && !child.has("data-view")) draw(child);
    finishPicture();
    return body;
  }

 private:
  void wear(const std::string& name, const std::string& look) {
    auto same = std::find_if(worn.begin(), worn.end(), [&](auto& other) { return other.first == name; });
    if (same != worn.end()) same->second = look;
    else worn.emplace_back(name, look);
  }

  // What it has unless it is dressed otherwise: data-wears="toy:1 shield:3".
  void wearUsual(const Element& from) {
    for (auto& piece : svg::words(from["data-wears"]))
      if (const std::size_t colon = piece.find(':'); colon != piece.npos)
        wear(piece.substr(0, colon), piece.substr(0, colon) + ' ' + piece.substr(colon + 1));
  }

  void mount() {
    if (!root.has("data-rider")) return;
    body->rider = drawnIn("foes/" + std::string(root["data-rider"]), looks.variant);
    if (looks.dyed > 0) body->rider.dye(looks.dye, looks.dyed);
    body->rider.body();  // built now, since threads will share it
  }

  void chooseColours() {
    dress.file = &root;
    wearUsual(root);
    for (const Element& child : root.children)
      if (child.tag == "style") svg::addRules(dress.colours, child.text);
    for (const Element& child : root.children)
      if (child.tag == "metadata" && child["id"] == "v" + std::to_string(looks.variant)) {
        svg::addRules(dress.colours, child.text);
        wearUsual(child);
      }
    wearer.lashes = root.has("data-lashes");
  }

  // Somebody from people.tsv: build, skin, hair, face and clothes.
  void beSomebody() {
    const auto& row = *people().find(looks.person)->second;
    auto race = svg::words(row["race"].text);
    race.resize(2);
    if (auto build = builds().find(race[0]); build != builds().end()) {
      auto part = [&](std::string_view column) { return (*build->second)[column].number(100) / 100; };
      body->wide = part("wide");
      body->tall = part("tall");
      skull = part("head");
      wearer.lashes = (*build->second)["lashes"] == "yes";
    }
    sleepless = race[0] != "robot";
    constexpr std::string_view dyes[] = {"#cccccc", "#444444", "#ffcc99", "#ffcc33", "#ff9900", "#ff3300", "#ff6600",
                                         "#85502e", "#631414", "#8e0202", "#ef4b4b", "#cc0000", "#66ff00", "#ccffcc",
                                         "#00ffff", "#00ccff", "#0099ff", "#444b88", "#663366", "#fedf9a"};
    svg::addTones(dress.colours, 's', race[1]);
    svg::addTones(dress.colours, 'h', dyes[std::clamp(row["dye"].whole(), 0, 19)]);
    svg::addTones(dress.colours, 'e', "#4a6a8a");
    for (auto column : {"hair", "specs", "beard", "hat", "back", "item"})
      if (row[column].text != "-") worn.emplace_back(column, row[column].text);
    worn.emplace_back("body", std::string(row["shoes"].text) + ' ' + std::string(row["body"].text));
    worn.emplace_back("mood", row["face"].text);
  }

  void putOn() {
    for (auto& [name, look] : looks.worn) wear(name, look);
    for (auto& [name, look] : worn) {
      if (name != "mood") continue;
      if (isNumber(look)) look = faceOf(look, looks.person.empty() ? std::vector<std::string>{} : calm);
      if (sleepless && look.find("shade") == look.npos) look += " shade-bags";
      ownFace = looks.person.empty() && !look.empty();
    }
    if (looks.dyed > 0) svg::mix(dress.colours, looks.dye, looks.dyed);
    wearer.colours = dress.colours;

    int flairs = 0;
    for (auto& [name, look] : worn) {
      if (look.empty() || look == "-") continue;
      if (look.starts_with("flair")) ++flairs;
      // "flair2" names its place; otherwise flairs take the places in order.
      wardrobe.putOn(
          look, name.starts_with("flair") && name.size() > 5 ? name : "flair" + std::to_string(std::max(1, flairs)));
    }
    holds = wardrobe.fills("weapon") || wardrobe.fills("hold");
  }

  void readMotions() {
    body->burrows = root["data-way"] == "ground";
    body->sprouts = root["data-way"] == "sprout";
    body->facing = rig.number("data-face", -1);
    const auto ahead = rig.numbers("data-ahead");
    body->ahead = ahead.size() > 1 ? Point{ahead[0], ahead[1]} : Point{body->facing, 0};
    for (auto& pair : svg::words(root["data-poses"]))
      if (std::size_t colon = pair.find(':'); colon != pair.npos)
        body->ownPoses[pair.substr(0, colon)] = pair.substr(colon + 1);
    for (const Element& child : rig.children)
      if (child.tag == "circle" && child.has("id"))
        body->anchors[std::string(child["id"])] = {child.number("cx"), child.number("cy")};
  }

  // The joint of a part. A part that has no motion of its own shares the joint it sits on.
  int joint(std::string_view name) {
    if (auto known = jointOf.find(name); known != jointOf.end()) return known->second;
    jointOf[name] = Joint::figure;  // ends the recursion if parts sit on each other
    const auto found = groups.find(name);
    if (found == groups.end()) return Joint::figure;
    const Element& group = *found->second;
    auto two = [&](std::string_view attribute) {
      auto values = group.numbers(attribute);
      values.resize(2);
      return Point{values[0], values[1]};
    };
    Joint own;
    own.on = group.has("data-on") ? joint(group["data-on"]) : name == "shadow" ? Joint::ground : Joint::figure;
    own.pivot = two("data-pivot");
    own.idle = idleOf(group["data-move"]);
    own.wind = two("data-strike").x;
    own.blow = two("data-strike").y;
    const bool busy = holds && group.has("data-hold");  // an arm that holds something swings less
    own.raised = busy ? two("data-hold").x : 0;
    own.step = two("data-step").x * (busy ? 0.2 : 1);
    own.lift = two("data-step").y;
    if (name == "head") {
      own.wide = skull / body->wide;
      own.tall = skull / body->tall;
    }
    const bool moves = own.idle.kind || own.wind != 0 || own.blow != 0 || own.raised != 0 || own.step != 0 ||
                       own.lift != 0 || own.wide != 1 || own.tall != 1;
    int index = own.on;
    if (moves) {
      index = int(body->joints.size());
      body->joints.push_back(own);
    }
    jointOf[name] = index;
    return index;
  }

  // Whether a worn mood replaces this part of the face; it then stays the same in every pose.
  bool moody(std::string_view part) const {
    const auto group = groups.find(part);
    return ownFace && group != groups.end() && (*group->second)["data-on"] == "head" &&
           wardrobe.fills((*group->second)["data-slot"]);
  }

  // A bit for each face that a part is seen with: "mouth-hurt" stands in for "mouth" when it hurts.
  std::uint8_t facesOf(const std::string& name) const {
    if (moody(name)) return 255;
    const std::size_t dash = name.rfind('-');
    const std::string base = name.substr(0, dash);
    const bool isFace = dash != name.npos && groups.contains(base) &&
                        std::find(faces.begin() + 1, faces.end(), name.substr(dash + 1)) != faces.end();
    if (isFace && moody(base)) return 0;
    const bool closesEyes =
        std::any_of(groups.begin(), groups.end(), [](auto& group) { return group.first.ends_with("-shut"); });
    auto partFor = [&](const std::string& usual, std::size_t face) {
      std::string own = usual + '-' + std::string(faces[face]);
      if (groups.contains(own)) return own;
      if (faces[face] == "aim") own = usual + "-act";
      if (faces[face] == "asleep") own = usual + (closesEyes ? "-shut" : "-hurt");
      return groups.contains(own) ? own : usual;
    };
    std::uint8_t seen = 0;
    for (std::size_t i = 0; i < faces.size(); ++i)
      if (partFor(isFace ? base : name, i) == name) seen |= std::uint8_t(1 << i);
    return seen;
  }

  bool isShown(const Element& group) const {
    const std::string name(group["id"]);
    auto among = [](const std::vector<std::string>& all, const std::string& one) {
      return std::find(all.begin(), all.end(), one) != all.end();
    };
    if (group.has("data-variants") && !among(svg::words(group["data-variants"]), std::to_string(looks.variant)))
      return false;
    if (looks.head && name != "head" && group["data-on"] != "head") return false;
    if (name == "fx" && onMap && !looks.head) return false;
    if (wardrobe.hides(name) || among(looks.hidden, name)) return false;
    return !group.has("data-with") || wardrobe.fills(group["data-with"]);
  }

  // The part as this figure's own file draws it, else as the rig does.
  const Element& artOf(const Element& group) const {
    const std::string name(group["id"]);
    if (auto side = drawn.find(name + '-' + view); side != drawn.end()) return *side->second;
    if (auto usual = drawn.find(name); usual != drawn.end()) return *usual->second;
    return group;
  }

  void draw(const Element& group) {
    const std::string name(group["id"]);
    const std::uint8_t seenWith = facesOf(name);
    if (!seenWith || !isShown(group)) return;
    const Element& art = artOf(group);
    const std::string_view slot = group["data-slot"];
    const bool filled = !slot.empty() && wardrobe.fills(slot);
    if (!filled && art.children.empty()) return;

    const int at = joint(group["id"]);
    if (name == "head") body->head = at;
    const bool shadow = name == "shadow";
    if (!sketch || at != part.joint || seenWith != part.faces || shadow != part.shadow) {
      finishPicture();
      sketch.emplace();
      part = {at, seenWith, {}, {}, shadow};
    }
    // The transform is the rig's, all other attributes come from the figure's own drawing.
    sketch->write("<g transform=\"" + std::string(group["transform"]) + "\">");
    if (!filled) {
      sketch->add(art, dress, "transform=\"translate(0)\"");
    } else {
      sketch->open(art, dress, "transform=\"translate(0)\"");
      wardrobe.draw(*sketch, slot);
      sketch->write("</g>");
    }
    sketch->write("</g>");
  }

  // Parts that move together and lie next to each other become one picture.
  void finishPicture() {
    if (sketch && !sketch->empty()) {
      const std::string text = sketch->text();
      part.picture = stage::Picture::made(text);
      part.svg = sketch->inner("");
      body->parts.push_back(part);
    }
    sketch.reset();
  }

  const Looks& looks;
  const Element &rig, &root;  // the drawing with the joints, and the figure's own; one file except on the map
  const std::string view;
  const bool onMap;
  const std::shared_ptr<Body> body = std::make_shared<Body>();

  svg::Dress dress;
  std::vector<std::pair<std::string, std::string>> worn;
  Wearer wearer;
  Wardrobe wardrobe{wearer};
  bool sleepless = false;  // everybody but robots has bags under the eyes
  bool ownFace = false, holds = false;
  double skull = 1;  // scale of the head

  std::map<std::string_view, const Element*> groups, drawn;
  std::map<std::string_view, int> jointOf;
  std::optional<svg::Sketch> sketch;  // of the picture in the making
  Body::Part part{};
};

std::shared_ptr<const Figure::Body> Figure::build(const Looks& looks) {
  const std::string view = looks.view == "left" ? "right" : looks.view;  // the right side, mirrored
  const std::string source = "figures/" + looks.file + ".svg";
  if (!looks.file.empty() && !stage::hasContent(source)) {
    stage::log("figures: nobody has drawn ", looks.file);
    return std::make_shared<Body>();
  }
  const Element& rig = svg::file(view.empty() ? source : "figures/people/" + view + ".svg");
  return Builder(looks, rig, looks.file.empty() ? rig : svg::file(source), view).build();
}

}  // namespace anim
