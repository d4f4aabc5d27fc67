// Contact sheets of everything that the game draws: sheet DIRECTORY [NAME ...]
#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <future>
#include <map>
#include <mutex>

#include "anim/antics.h"
#include "anim/backdrop.h"
#include "anim/figure.h"
#include "anim/icon_art.h"
#include "anim/story_picture.h"
#include "anim/svg.h"
#include "anim/wardrobe.h"
#include "data/reader.h"
#include "data/texts.h"
#include "effect_sheet.h"
#include "interface/panels.h"
#include "pilot/pilot.h"
#include "pilot/temporary_profile.h"
#include "shell/main.h"
#include "stage/content.h"
#include "stage/stage.h"
#include "stage/text.h"
#include "state/debug.h"
#include "state/options.h"
#include "world/screen.h"

namespace {

using namespace stage;
using anim::Figure;
using anim::Pose;

// A sheet in the making: things are set side by side on common ground lines, each with its name below.
class Sheet {
 public:
  // Width and boxes are measured before zooming: foes() asks for 1870 at 0.8 and gets a picture
  // 1496 pixels wide. Things wait in a row, endRow() turns the row into drawing steps, and save()
  // carries these out.
  Sheet(double width, double zoom) : canvas(zoom), zoom(zoom), width(width) {}
  // Closes the open row first, or the things added before the heading would end up below it.
  void heading(const std::string& text) {
    endRow();
    write(text, 6, y, 13, TextStyle::left);
    y += 22;
  }
  // The box is the room around the drawing's own origin, so y is negative above the ground. A row
  // breaks when a box would go past the width, not when it just reaches it: in heroes() one hero
  // takes 125 + 4 * 150 = 725, and two fill the 1450 exactly. The function is called in save(), so
  // it must hold copies of what it draws.
  void add(const std::string& name, const Box& box, std::function<void(Canvas&)> draw) {
    if (x + box.width > width) endRow();
    row.push_back({name, box, std::move(draw), x});
    x += box.width;
  }
  void save(const std::string& file, Colour ground = rgb(0xa9d58c)) {
    // Without this the last row would be missing, and y would not yet give the full height.
    endRow();
    Screen screen(int(width * zoom), int((y + 4) * zoom));
    Canvas all(zoom);
    all.fill({0, 0, width, y + 4}, ground);
    for (auto& draw : drawn) draw(all);
    // One lock for all sheets, as it is static. It is released before the file is written, so
    // another sheet can render in the meantime.
    static std::mutex rendering;  // sheets are drawn at the same time, but rendered one after the other
    std::unique_lock guard(rendering);
    screen.render(all);
    guard.unlock();
    screen.save(file);
  }

 private:
  // A thing in the open row. Its x is known at once, its height on the sheet only when endRow()
  // has seen the whole row.
  struct Cell {
    std::string name;
    Box box;
    std::function<void(Canvas&)> draw;
    double x;
  };
  // Queues a text for save(). Dividing by the zoom keeps letters equally large on all sheets: size
  // 9 at zoom 0.6 becomes 18 units, at 1.5 it becomes 7.2, and both give 10.8 pixels. The step
  // holds a pointer to this sheet, so a sheet must not be moved once something is written on it.
  void write(const std::string& text, double at, double line, double size, TextStyle::Align align) {
    drawn.push_back([=, this](Canvas& all) {
      all.push(Matrix::at(at, line));
      drawText(all, text, {.size = size / zoom * 1.2, .colour = rgb(0x24402a), .align = align});
      all.pop();
    });
  }
  // Finds how far the row reaches above and below its ground line and puts all its things on that
  // line. A box from -165 with height 175 needs 165 above and 10 below. With an empty row nothing
  // moves down, so extra calls do no harm.
  void endRow() {
    if (!row.empty()) {
      double top = 0, foot = 0;
      for (auto& cell : row) {
        top = std::max(top, -cell.box.y);
        foot = std::max(foot, cell.box.y + cell.box.height);
      }
      for (auto& cell : row) {
        // The ground is worked out now and copied, because y has moved on by the time the step is
        // drawn.
        drawn.push_back([cell, ground = y + top](Canvas& all) {
          all.push(Matrix::at(cell.x - cell.box.x, ground));
          cell.draw(all);
          all.pop();
        });
        if (!cell.name.empty()) write(cell.name, cell.x + cell.box.width / 2, y + top + foot, 9, TextStyle::centre);
      }
      y += top + foot + 16 / zoom;
    }
    row.clear();
    x = 0;
  }
  Canvas canvas;
  double zoom, width, x = 0, y = 8;
  std::vector<Cell> row;
  std::vector<std::function<void(Canvas&)>> drawn;
};

// The order of the looks counts: clothes() takes the armour from the first place and moods() the
// hat from the second. The keys also tell poses() who is a hero and who is a foe.
const std::map<std::string, std::vector<std::string>> start{{"Zari", {"armour-m 4", "hat-m 2", "sword 2"}},
                                                            {"Duzeror", {"armour-f 8", "hat-f 3", "staff 2"}},
                                                            {"Zeviz", {"armour-m 10", "hat-m 15", "gun 2"}},
                                                            {"Vuza", {"armour-f 4", "hat-f 9", "bow 2"}}};

// Derives the slot from the look: "hat-m 2" goes to "hat", "armour-f 8" to "armour", and whatever
// begins otherwise to "weapon".
Figure dressed(const std::string& hero, const std::vector<std::string>& looks, bool dark = false) {
  Figure figure = Figure::hero(hero, dark);
  for (auto& look : looks) {
    bool clothes = look.starts_with("hat") || look.starts_with("armour");
    figure.wear(clothes ? look.substr(0, look.find('-')) : "weapon", look);
  }
  return figure;
}

// Variant 1 is in the list without being named in the file. Further ones come from metadata
// elements directly below the root, where an id of "v3" adds 3.
std::vector<int> variantsOf(const std::string& file) {
  std::vector<int> variants{1};
  for (auto& child : svg::file(file).children)
    if (child.tag == "metadata" && child["id"].starts_with("v")) variants.push_back(std::atoi(child["id"].data() + 1));
  return variants;
}

Box viewOf(const std::string& file) {
  auto view = svg::file(file).numbers("viewBox");
  // A missing or short viewBox is filled up with zeros, so the four reads below stay within the
  // list.
  view.resize(4);
  return {view[0], view[1], view[2], view[3]};
}

void foes(const std::string& to) {
  Sheet sheet(1870, 0.8);
  std::vector<std::pair<double, std::string>> files;
  for (auto& name : contentIn("figures/foes/")) files.push_back({viewOf("figures/foes/" + name).height, name});
  // Sorts by height, then by name. Foes of like height share a row, which wastes little room, and
  // the lowest comes first, as the test below needs it.
  std::sort(files.begin(), files.end());
  for (auto& [height, name] : files)
    for (int variant : variantsOf("figures/foes/" + name)) {
      // Cuts off the four characters of ".svg".
      std::string stem = name.substr(0, name.size() - 4);
      Figure foe = Figure::foe(stem, variant);
      // The measure is a third of the lowest view among all files: if that is 90 high, a body
      // under 30 is left out.
      if (foe.box().height < files.front().first / 3) continue;  // some bodies have no first look
      // Goes round the flowers 1 to 6: variant 1 wears flower 2, variant 6 wears flower 1.
      if (stem == "Bush" || stem == "Golem") foe.wear("flower", "flower " + std::to_string(variant % 6 + 1));
      sheet.add(stem + " " + std::to_string(variant), viewOf("figures/foes/" + name),
                [=](Canvas& c) { foe.draw(c, 10); });
    }
  sheet.save(to);
}

void heroes(const std::string& to) {
  Sheet sheet(1450, 1.15);
  const std::pair<std::string, std::vector<std::string>> more[] = {
      {"Zari", {"armour-m 14", "hat-m 13", "sword 4"}},  {"Zari", {"armour-m 4", "hat-m 8", "sword 12"}},
      {"Zari", {"armour-m 26", "hat-m 20", "sword 9"}},  {"Duzeror", {"armour-f 12", "hat-f 17", "staff 14"}},
      {"Duzeror", {"armour-f 8", "hat-f 4", "staff 4"}}, {"Duzeror", {"armour-f 51", "hat-f 30", "staff 20"}},
      {"Zeviz", {"armour-m 5", "hat-m 12", "gun 17"}},   {"Zeviz", {"armour-m 10", "hat-m 10", "gun 5"}},
      {"Zeviz", {"armour-m 25", "hat-m 25", "gun 1"}},   {"Vuza", {"armour-f 18", "hat-f 16", "bow 5"}},
      {"Vuza", {"armour-f 4", "hat-f 14", "bow 18"}},    {"Vuza", {"armour-f 50", "hat-f 40", "bow 15"}}};
  const Box box{-62, -165, 150, 175};
  for (auto& [name, first] : start) {
    sheet.add(name, {-62, -165, 125, 175}, [hero = Figure::hero(name)](Canvas& c) { hero.draw(c, 0); });
    sheet.add("", box, [hero = dressed(name, first)](Canvas& c) { hero.draw(c, 0); });
    int shown = 0;
    for (auto& [wearer, looks] : more) {
      if (wearer != name) continue;
      // Counts the sets of this hero alone. The third one in the table above is worn by the dark
      // double, so the order of the sets decides which it is.
      const bool dark = ++shown == 3;
      sheet.add(dark ? "dark double" : "", box, [hero = dressed(name, looks, dark)](Canvas& c) { hero.draw(c, 0); });
    }
  }
  sheet.save(to);
}

void clothes(const std::string& to) {
  Sheet sheet(1250, 0.6);
  const std::map<std::string, std::pair<const char*, const char*>> who{{"hat-m", {"Zari", "Zeviz"}},
                                                                       {"armour-m", {"Zeviz", "Zari"}},
                                                                       {"hat-f", {"Duzeror", "Vuza"}},
                                                                       {"armour-f", {"Vuza", "Duzeror"}}};
  std::string last;
  int count = 0;
  for (auto& row : data::Table("figures/pieces/pieces.tsv")) {
    std::string list(row.key().text), skin(row.at(1).text), look = list + ' ' + skin;
    // A heading comes with each change of list, so the rows of the table must be grouped by list,
    // or headings would repeat.
    if (list != last) sheet.heading(list);
    last = list;
    if (auto wearer = who.find(list); wearer != who.end()) {
      // Lets two heroes take turns as the wearer. The count runs on from list to list, so a list
      // may begin with the second of them.
      std::string name = ++count % 2 ? wearer->second.first : wearer->second.second;
      Figure figure = Figure::hero(name).wear("it", look);
      bool hat = list.starts_with("hat");
      // A hat is shown together with the hero's first armour. Its box reaches up to 205 above the
      // ground, where 152 is enough for armour.
      if (hat) figure.wear("armour", start.at(name)[0]);
      sheet.add(skin, {-62, hat ? -205.0 : -152.0, 124, hat ? 212.0 : 160.0},
                [figure](Canvas& c) { figure.draw(c, 0); });
    } else {
      // Pieces of a list without a wearer are shown by themselves, in a cell at least 30 wide to
      // leave room for the name.
      Picture piece = anim::pieceAlone(look);
      Box box = piece.box();
      sheet.add(skin, {box.x - 6, box.y - 4, std::max(30.0, box.width + 12), box.height + 12},
                [piece](Canvas& c) { c.picture(piece); });
    }
  }
  sheet.save(to);
}

void poses(const std::string& to) {
  Sheet sheet(2420, 0.62);
  const std::pair<const char*, const char*> shown[] = {
      {"Zari", "strike"},   {"Vuza", "shoot"},     {"Duzeror", "cast"}, {"Zeviz", "hurt"}, {"Zari", "fall"},
      {"Duzeror", "heal"},  {"Slime", "strike"},   {"Bat", "fall"},     {"Bush", "fall"},  {"Golem", "strike"},
      {"Dragon", "strike"}, {"Defender1", "fall"}, {"Oak1", "strike"}};
  for (auto& [name, pose] : shown) {
    bool hero = start.contains(name);
    Figure figure = hero ? dressed(name, start.at(name)) : Figure::foe(name);
    Box box = viewOf(std::string("figures/") + (hero ? "heroes/" : "foes/") + name + ".svg");
    // Four moments of each motion from early to its end, where 1.0 is the end. The name below
    // gives them in hundredths, as in "Zari strike 42".
    for (double at : {0.2, 0.42, 0.6, 1.0})
      sheet.add(std::string(name) + ' ' + pose + ' ' + std::to_string(int(at * 100)),
                {box.x - 60, box.y - 12, box.width + 90, box.height + 12}, [=, pose = pose](Canvas& c) {
                  figure.draw(c, 0, {pose, at});
                });
  }
  sheet.save(to);
}

void people(const std::string& to) {
  Sheet sheet(1150, 1.3);
  int count = 0;
  for (auto& row : data::Table("figures/people/people.tsv")) {
    std::string key(row.key().text);
    // Each person is drawn five frames later than the one before, so that they aren't all at the
    // same point of their movement.
    sheet.add(key, {-38, -112, 76, 118}, [figure = Figure::person(key), frame = 5 * count++](Canvas& c) {
      c.push(Matrix::at(0, 0, 0.56, 0.56));
      figure.draw(c, frame);
      c.pop();
    });
  }
  sheet.save(to);
}

// Everybody on the map: standing, two steps, opening something, and the animals.
void map(const std::string& to) {
  Sheet sheet(1010, 1.5);
  // The default frame is 0. Figures are scaled to 0.54, while the box is given in the units of the
  // sheet.
  auto add = [&](const Figure& figure, Pose pose, double frame = 0) {
    sheet.add("", {-32, -96, 64, 108}, [=](Canvas& c) {
      c.push(Matrix::at(0, 0, 0.54, 0.54));
      figure.draw(c, frame, pose);
      c.pop();
    });
  };
  for (auto& [name, looks] : start)
    for (auto side : {"down", "right", "up", "left"}) add(dressed(name, looks).seenFrom(side), {}, 9);
  for (auto& [name, side] :
       std::map<std::string, std::string>{{"Vuza", "right"}, {"Zari", "down"}, {"Duzeror", "left"}, {"Zeviz", "up"}}) {
    sheet.heading(name + " walks");
    // Pictures 0, 7 and 14 stand still, those between walk at i / 7: number 3 is at 0.43 of the
    // first step, number 10 at 0.43 of the second.
    for (int i = 0; i < 15; ++i)
      add(dressed(name, start.at(name)).seenFrom(side), i % 7 ? Pose{"walk", i / 7.0} : Pose{});
  }
  sheet.heading("Opening, being healed, warping away");
  for (auto side : {"right", "down", "up"}) add(dressed("Zari", start.at("Zari")).seenFrom(side), {"open", 0.6});
  add(dressed("Duzeror", start.at("Duzeror")).seenFrom("down"), {"heal", 0.4});
  // The moments lie closer together towards the end of the warp, so its last part is shown in
  // finer steps.
  for (double at : {0.3, 0.5, 0.66, 0.74, 0.8, 0.86})
    add(dressed("Zari", start.at("Zari")).seenFrom("down"), {"warp", at});
  sheet.heading("Animals");
  for (auto& file : contentIn("figures/animals/"))
    for (int variant : variantsOf("figures/animals/" + file))
      add(Figure::animal(file.substr(0, file.size() - 4), variant), {});
  sheet.save(to, rgb(0x98d069));
}

void moods(const std::string& to) {
  Sheet sheet(1404, 1);
  for (auto& [name, looks] : start)
    for (auto& row : data::Table("figures/people/moods.tsv")) {
      Figure figure = Figure::hero(name).wear("hat", looks[1]).mood(row.key().whole());
      // The portrait is 96 wide on a frame of 104 that begins 4 further out, which leaves an even
      // border.
      sheet.add(std::string(row.key().text) + ' ' + std::string(row.at(1).text), {-10, -30, 116, 132},
                [figure](Canvas& c) {
                  kit::draw(c, "portrait", {-4, -4, 104, 104});
                  figure.drawPortrait(c, 96);
                });
    }
  sheet.save(to);
}

// What heroes do while they wait, and how they take what happens to them.
void antics(const std::string& to) {
  Sheet sheet(1200, 1.2);
  const Box box{-70, -190, 150, 200};
  // Draws what belongs behind the figure, then the figure, then what stands beside it. The antics
  // are copied into the step, so the caller's own may go before save() is called.
  auto show = [&](const std::string& name, const Figure& figure, const anim::Antics& antics, const Pose& pose,
                  double frame) {
    sheet.add(name, box, [=](Canvas& c) {
      c.push(Matrix::at(0, 0, 0.84, 0.84));
      antics.drawBehind(c);
      figure.draw(c, frame, pose);
      antics.drawBeside(c);
      c.pop();
    });
  };
  // Gags are rare: one waits until each has been seen. What a gag shows follows the clock, so each is drawn at once.
  for (auto& [name, looks] : start) {
    Figure hero = dressed(name, looks);
    int seen = 0;
    for (int tries = 0; tries < 60 && seen < 3; ++tries) {
      anim::Antics antics;
      Pose pose;
      // Ticks until dress() names a pose, which is the sign that a gag has begun, but gives up
      // after 40000 ticks.
      for (int i = 0; i < 40000 && pose.name.empty(); ++i) {
        tick();
        antics.dress(hero, {name, "stand", 0, true}, pose);
      }
      // Goes 22 ticks further into the gag. The pose is emptied before each call, so that what it
      // holds afterwards comes from that call alone.
      for (int i = 0; i < 22; ++i) {
        tick();
        pose = {};
        antics.dress(hero, {name, "stand", 0, true}, pose);
      }
      // Draws into a canvas of its own right away, because the antics follow the clock and save()
      // comes much later. The origin is moved by 70, 190 to bring the whole box into the picture,
      // and the finished image is put back at the box's corner.
      Canvas canvas(1.5);
      canvas.push(Matrix::at(70, 190, 0.84, 0.84));
      antics.drawBehind(canvas);
      antics.dress(hero, {name, "stand", 0, true}, pose).draw(canvas, 0, pose);
      antics.drawBeside(canvas);
      auto picture = compose(canvas, {0, 0, box.width, box.height});
      sheet.add(name, box, [=](Canvas& c) { c.image(picture, Matrix::at(box.x, box.y)); });
      ++seen;
    }
  }
  const std::map<std::string, std::string_view> poseOf{
      {"die", "fall"}, {"hit", "hurt"}, {"cheer", "cheer"}, {"magic", "cast"}};
  for (auto& row : data::Table("figures/reactions.tsv")) {
    std::string name(row.key().text), motion(row["motions"].words()[0].text);
    for (bool dark : {false, true}) {
      anim::Antics antics;
      const bool dies = motion == "die";
      const auto known = poseOf.find(motion);
      // A motion that isn't in the map gets a pose without a name. Dying is shown at its end,
      // other motions while they are under way.
      Pose pose{known == poseOf.end() ? "" : known->second, dies ? 1 : 0.3};
      anim::Antics::Now now{name, motion, dies ? 1 : 0.5, false, dark};
      // Picks a grave from 2 to 9 by the length of the name: Zari gets 6, Duzeror 9.
      now.grave = 2 + int(name.size()) % 8;
      Figure figure = antics.dress(dressed(name, start.at(name), dark), now, pose);
      show(name + ' ' + motion, figure, antics, pose, 0);
    }
  }
  for (auto item : {181, 301}) {
    anim::Antics antics;
    Pose pose{"open", 0.6};
    anim::Antics::Now now{"Vuza", "itemeat", 0.5};
    now.item = item;
    show("Vuza itemeat", antics.dress(dressed("Vuza", start.at("Vuza")), now, pose), antics, pose, 0);
  }
  for (auto piece : {"zaribubble_1612", "nSymbol70_1545", "jTween5_1616", "duzerordsbubble_1659", "zeviznewspaper_1584",
                     "grave2_1552"}) {
    sheet.heading(piece);
    for (int frame = 1; frame <= 16; ++frame)
      sheet.add("", {-35, -64, 70, 70}, [sign = anim::signOf(piece, frame)](Canvas& c) {
        c.push(Matrix::at(0, 0, 0.7, 0.7));
        anim::drawSign(c, sign);
        c.pop();
      });
  }
  sheet.save(to);
}

void story(const std::string& to) {
  Sheet sheet(1420, 1);
  // The number of a picture is read from the start of its file name, so these files must be named
  // by number.
  for (auto& file : contentIn("figures/pictures/"))
    sheet.add(file, {-5, 0, 710, 405},
              [number = std::atoi(file.c_str())](Canvas& c) { c.picture(anim::storyPicture(number)); });
  sheet.save(to);
}

void backdrops(const std::string& to) {
  Sheet sheet(1530, 1);
  // Goes by the count of the files, so the backgrounds must be numbered from 1 without gaps.
  for (size_t i = 1; i <= contentIn("places/backgrounds/").size(); ++i)
    sheet.add(std::to_string(i), {-3, 0, 255, 143}, [i](Canvas& c) {
      // The order is that of drawing, from the sky at the back to the rays in front.
      for (auto layer : {"sky", "cloud1", "cloud2", "cloud3", "land", "front", "moving", "rays"})
        c.picture(backdrop(int(i), layer), Matrix::at(0, 0, 0.25, 0.25));
    });
  sheet.save(to);
}

void icons(const std::string& to) {
  Sheet sheet(1304, 1);
  for (auto& row : data::Table("icons/icons.tsv")) {
    std::string key(row.key().text);
    // Icons marked as tiles in the third column are drawn as they are; the others get a slot
    // beneath them.
    bool tile = row.at(2).text.starts_with("tile");
    Picture icon = anim::mark(key);
    sheet.add(key, {-2, -2, 54, 56}, [=](Canvas& c) {
      if (!tile) kit::draw(c, "slot", {0, 0, 50, 50});
      c.picture(icon);
    });
  }
  sheet.save(to, rgb(0xa7abd6));
}

// Every piece of the interface at work.
void interface(const std::string& to) {
  // The size is 1000 by 840 at a zoom of 1.5. If one of these changes, the others must follow.
  Screen screen(1500, 1260);
  Canvas c(1.5);
  c.fill({0, 0, 1000, 840}, rgb(0xcfe3d2));
  // Draws a clip that stands on no stage. Its place has to be given to the canvas as well, since
  // draw() itself doesn't apply it.
  auto put = [&](Clip&& clip, double x, double y) {
    clip.moveTo(x, y);
    c.push(Matrix::at(x, y));
    clip.draw(c);
    c.pop();
  };
  put(kit::Panel({0, 0, 270, 150}, "装备"), 24, 40);
  kit::write(c, 44, 62, "标题 20 px", kit::heading());
  kit::write(c, 44, 94, "正文 14 px  Body text", kit::body());
  kit::write(c, 44, 116, "说明 12 px  Captions", kit::caption());
  kit::write(c, 44, 140, "+23", {.size = 14, .colour = kit::good});
  kit::write(c, 84, 140, "-6", {.size = 14, .colour = kit::bad});
  double x = 320;
  for (auto tone : {"blue", "gold", "green", "red", "violet", "teal"}) {
    put(kit::Button(88, 35, tone, tone), x, 34);
    x += 100;
  }
  kit::Button off(88, 35, "确定"), lit(88, 35, "确定"), iconed(88, 35, "攻击", "red"),
      german(88, 35, "Ausrüstungen", "teal"), round(40, 40, "", "violet");
  off.enabled = false;
  lit.chosen = true;
  iconed.icon = anim::icon(196);
  german.icon = anim::mark("defence");
  round.icon = anim::mark("fire");
  x = 320;
  // The buttons are moved away here, so their looks must be set before this loop and they can't be
  // used after it.
  for (auto* button : {&off, &lit, &iconed, &german, &round}) {
    put(std::move(*button), x, 84);
    x += 100;
  }
  kit::draw(c, "button-pressed", {820, 84, 88, 35}, "blue");
  x = 320;
  double part = 0.92;
  for (auto kind : {"hp", "mp", "limit", "sp", "exp", "foe"}) {
    kit::Bar::drawBar(c, kind, {x, 134, 100, 16}, part, "85/120");
    kit::Bar::drawBar(c, kind, {x, 156, 61, 7}, part);
    // The cube makes this bar far emptier than the two above: 0.92 becomes about 0.23. The last
    // kinds show almost nothing, which tests the drawing of tiny amounts.
    kit::Bar::drawBar(c, kind, {x, 168, 100, 10}, part * part * part * 0.3);
    x += 110;
    part -= 0.16;
  }
  x = 370;
  for (auto mark : {"target", "target-over", "swap", "info", "arrow", "cursor", "stud", "next"}) {
    kit::draw(c, mark, x, 240);
    // The two target marks are the ones that begin with "t", and they are larger and need more
    // room.
    x += mark[0] == 't' ? 80 : 46;
  }
  for (auto piece : {"knob", "check", "check-on"}) {
    kit::draw(c, piece, x, 230);
    x += 34;
  }
  x = 700;
  for (auto name : {"HP", "attack", "magicAttack", "accuracy", "defence", "magicDefence", "evade", "burn", "regen"}) {
    // True from the eighth name on, where x is 882: burn and regen are statuses, with a count and
    // no arrow up or down.
    const bool status = x > 870;
    double y = 280;
    for (auto change : {anim::Change::rises, anim::Change::falls}) {
      c.push(Matrix::at(x, y));
      anim::drawChip(c, name, status ? anim::Change::none : change, status ? "3" : "25");
      c.pop();
      y += 24;
    }
    x += 26;
  }
  put(kit::Tip("火焰剑 Lv 3", "燃烧的剑刃，使敌人灼伤。"), 100, 370);
  put(kit::Tip("Flame Sword", "A burning blade that sets foes on fire, unless they are wet."), 450, 370);
  kit::Panel speech({0, 0, 640, 140}, "艾莉", "paper");
  speech.titleAt = 170;
  put(std::move(speech), 24, 400);
  kit::draw(c, "portrait", {44, 420, 104, 104});
  c.push(Matrix::at(44, 420));
  Figure::person("ellie").drawPortrait(c, 104);
  c.pop();
  auto talk = kit::paper();
  talk.width = 480;
  kit::write(c, 164, 426, "妈妈说，枕头底下放个松饼就能睡着。可是松饼都被我们吃光了……", talk);
  kit::draw(c, "next", 620, 508);
  kit::draw(c, "well", {700, 400, 200, 100});
  c.push(Matrix::at(30, 580, 0.5, 0.5));
  kit::drawFrame(c);
  c.pop();
  screen.render(c);
  screen.save(to);
}

// Every screen of the world as one enters it, three in a row.
void screens(const std::string& to) {
  // A screen is 700 by 400; the 6 more in each direction are the gap to the next one.
  constexpr double zoom = 0.9, wide = 706, high = 406;
  Main::start();
  Main::initState();
  // Cutscenes and tips are switched off before the first map is entered, as they would cover the
  // screens.
  Debug::showCutscenes = Options::showTips = false;
  setLanguage(ENGLISH);
  // Rounds up, so that a row that isn't full still gets its place: 7 screens make 3 rows.
  int rows = int(Screens::all().size() + 2) / 3, i = 0;
  Screen sheet(int(3 * wide * zoom), int(rows * high * zoom));
  Canvas all(zoom);
  for (auto& [number, screen] : Screens::all()) {
    pilot::Pilot().run("map " + std::to_string(number));
    // Brings the corner of the stage's area to the cell of this screen: number 4, counted from 0,
    // goes to 706, 406. The clip then cuts off what sticks out into the neighbours.
    all.push(Matrix::at(i % 3 * wide - areaX, i / 3 * high - areaY));
    all.pushClip({areaX, areaY, 700, 400});
    draw(all);
    all.pop();
    all.pop();
    all.push(Matrix::at(i % 3 * wide, i / 3 * high));
    drawText(all, std::to_string(number), {.size = 22, .outline = rgb(0x1c1a38), .outlineWidth = 3});
    all.pop();
    ++i;
  }
  sheet.render(all);
  sheet.save(to);
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2) {
    std::puts("sheet DIRECTORY [NAME ...]");
    return 1;
  }
  static const pilot::TemporaryProfile profile;
  std::filesystem::create_directories(arguments[1]);
  // The names serve both as arguments and as names of the files.
  const std::pair<std::string, void (*)(const std::string&)> all[] = {
      {"foes", foes},   {"heroes", heroes},       {"clothes", clothes}, {"poses", poses}, {"people", people},
      {"map", map},     {"moods", moods},         {"antics", antics},   {"story", story}, {"backdrops", backdrops},
      {"icons", icons}, {"interface", interface}, {"screens", screens}};
  std::vector<std::future<void>> sheets;
  for (auto& [name, draw] : all) {
    if (count > 2 && std::find(arguments + 2, arguments + count, name) == arguments + count) continue;
    // The sheets that use the stage are put off and run one after the other on the main thread,
    // when the loop below waits for them. The others run at the same time in threads of their own,
    // so they must not touch the stage or change anything shared.
    const bool onStage = draw == antics || draw == screens;  // there is only one stage
    sheets.push_back(std::async(onStage ? std::launch::deferred : std::launch::async, draw,
                                std::string(arguments[1]) + '/' + name + ".png"));
  }
  for (auto& sheet : sheets) sheet.wait();
  // "sheet DIRECTORY effects Fireball Nuke:240,250" draws only these, on the frames that say most or on those named.
  if (count == 2 || arguments[2] == std::string("effects"))
    EffectSheet({arguments + std::min(count, 3), arguments + count}).save(arguments[1] + std::string("/effects"));
}
