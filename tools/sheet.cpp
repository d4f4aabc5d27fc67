// Contact sheets of everything that the game draws: sheet DIRECTORY [NAME ...]
#include <cstdio>
#include <filesystem>
#include <functional>

#include "anim/figure.h"
#include "anim/svg.h"
#include "data/reader.h"
#include "stage/content.h"
#include "stage/text.h"

namespace {

using namespace stage;
using anim::Figure;
using anim::Pose;

// A sheet in the making: things are set side by side on common ground lines, each with its name below.
class Sheet {
 public:
  Sheet(double width, double zoom) : canvas(zoom), zoom(zoom), width(width) {}
  void heading(const std::string& text) {
    endRow();
    write(text, 6, y, 13, TextStyle::left);
    y += 22;
  }
  void add(const std::string& name, const Box& box, std::function<void(Canvas&)> draw) {
    if (x + box.width > width) endRow();
    row.push_back({name, box, std::move(draw), x});
    x += box.width;
  }
  void save(const std::string& file, Colour ground = rgb(0xa9d58c)) {
    endRow();
    Screen screen(int(width * zoom), int((y + 4) * zoom));
    Canvas all(zoom);
    all.fill({0, 0, width, y + 4}, ground);
    for (auto& draw : drawn) draw(all);
    screen.render(all);
    screen.save(file);
  }

 private:
  struct Cell {
    std::string name;
    Box box;
    std::function<void(Canvas&)> draw;
    double x;
  };
  void write(const std::string& text, double at, double line, double size, TextStyle::Align align) {
    drawn.push_back([=, this](Canvas& all) {
      all.push(Matrix::at(at, line));
      drawText(all, text, {.size = size / zoom * 1.2, .colour = rgb(0x24402a), .align = align});
      all.pop();
    });
  }
  void endRow() {
    if (!row.empty()) {
      double top = 0, foot = 0;
      for (auto& cell : row) top = std::max(top, -cell.box.y), foot = std::max(foot, cell.box.y + cell.box.height);
      for (auto& cell : row) {
        drawn.push_back([cell, ground = y + top](Canvas& all) {
          all.push(Matrix::at(cell.x - cell.box.x, ground));
          cell.draw(all);
          all.pop();
        });
        if (!cell.name.empty()) write(cell.name, cell.x + cell.box.width / 2, y + top + foot, 9, TextStyle::centre);
      }
      y += top + foot + 16 / zoom;
    }
    row.clear(), x = 0;
  }
  Canvas canvas;
  double zoom, width, x = 0, y = 8;
  std::vector<Cell> row;
  std::vector<std::function<void(Canvas&)>> drawn;
};

const std::map<std::string, std::vector<std::string>> start{{"Zari", {"armour-m 4", "hat-m 2", "sword 2"}},
                                                            {"Duzeror", {"armour-f 8", "hat-f 3", "staff 2"}},
                                                            {"Zeviz", {"armour-m 10", "hat-m 15", "gun 2"}},
                                                            {"Vuza", {"armour-f 4", "hat-f 9", "bow 2"}}};

Figure dressed(const std::string& hero, const std::vector<std::string>& looks, bool dark = false) {
  Figure figure = Figure::hero(hero, dark);
  for (auto& look : looks) figure.wear(look.substr(0, look.find_first_of("- ")), look);
  return figure;
}

std::vector<int> variantsOf(const std::string& file) {
  std::vector<int> variants{1};
  for (auto& child : svg::file(file).children)
    if (child.tag == "metadata" && child["id"].starts_with("v")) variants.push_back(std::atoi(child["id"].data() + 1));
  return variants;
}

Box viewOf(const std::string& file) {
  auto view = svg::file(file).numbers("viewBox");
  view.resize(4);
  return {view[0], view[1], view[2], view[3]};
}

void foes(const std::string& to) {
  Sheet sheet(1870, 0.8);
  std::vector<std::pair<double, std::string>> files;
  for (auto& name : contentIn("figures/foes/")) files.push_back({viewOf("figures/foes/" + name).height, name});
  std::sort(files.begin(), files.end());
  for (auto& [height, name] : files)
    for (int variant : variantsOf("figures/foes/" + name)) {
      std::string stem = name.substr(0, name.size() - 4);
      Figure foe = Figure::foe(stem, variant);
      if (stem == "Bush" || stem == "Golem") foe.wear("flower", "flower " + std::to_string(variant % 6 + 1));
      sheet.add(stem + " " + std::to_string(variant), viewOf("figures/foes/" + name),
                [=](Canvas& c) { foe.draw(c, 10); });
    }
  sheet.save(to);
}

void heroes(const std::string& to) {
  Sheet sheet(1450, 1.15);
  const std::map<std::string, std::vector<std::vector<std::string>>> more{{"Zari",
                                                                           {{"armour-m 14", "hat-m 13", "sword 4"},
                                                                            {"armour-m 4", "hat-m 8", "sword 12"},
                                                                            {"armour-m 26", "hat-m 20", "sword 9"}}},
                                                                          {"Duzeror",
                                                                           {{"armour-f 12", "hat-f 17", "staff 14"},
                                                                            {"armour-f 8", "hat-f 4", "staff 4"},
                                                                            {"armour-f 51", "hat-f 30", "staff 20"}}},
                                                                          {"Zeviz",
                                                                           {{"armour-m 5", "hat-m 12", "gun 17"},
                                                                            {"armour-m 10", "hat-m 10", "gun 5"},
                                                                            {"armour-m 25", "hat-m 25", "gun 1"}}},
                                                                          {"Vuza",
                                                                           {{"armour-f 18", "hat-f 16", "bow 5"},
                                                                            {"armour-f 4", "hat-f 14", "bow 18"},
                                                                            {"armour-f 50", "hat-f 40", "bow 15"}}}};
  for (auto& [name, first] : start) {
    sheet.add(name, {-62, -165, 125, 175}, [hero = Figure::hero(name)](Canvas& c) { hero.draw(c, 0); });
    sheet.add("", {-62, -165, 150, 175}, [hero = dressed(name, first)](Canvas& c) { hero.draw(c, 0); });
    for (size_t i = 0; i < 3; ++i)
      sheet.add(i == 2 ? "dark double" : "", {-62, -165, 150, 175},
                [hero = dressed(name, more.at(name)[i], i == 2)](Canvas& c) { hero.draw(c, 0); });
  }
  sheet.save(to);
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2) return std::puts("sheet DIRECTORY [NAME ...]"), 1;
  std::filesystem::create_directories(arguments[1]);
  const std::pair<std::string, void (*)(const std::string&)> all[] = {{"foes", foes}, {"heroes", heroes}};
  for (auto& [name, draw] : all) {
    bool wanted = count == 2;
    for (int i = 2; i < count; ++i) wanted |= name == arguments[i];
    if (wanted) draw(std::string(arguments[1]) + '/' + name + ".png");
  }
}
