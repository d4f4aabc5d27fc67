#include "world/painter.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "anim/svg.h"
#include "world/region.h"

namespace {

using stage::Chance;

constexpr double W = CELL_WIDTH, H = CELL_HEIGHT;
constexpr std::string_view BACKDROP = "T#A";  // what may be covered by the scenery south of it
constexpr std::string_view ROCKS_AND_ROOFS = "A#";

bool in(char c, std::string_view chars) { return chars.find(c) != chars.npos; }
template <class List>
const auto& choice(Chance& chance, const List& list) {
  return list[std::size_t(chance.below(int(list.size())))];
}

// What a layer consists of: soft shapes, and pictures that are copied.
struct Mark {
  std::string shape, colour;  // or:
  std::string picture;
  double x = 0, y = 0, alpha = 1;
};
using Layer = std::vector<Mark>;

class ScreenPainter {
 public:
  explicit ScreenPainter(const MapScreen& screen) : screen(screen), theme(Theme::find(screen.theme)) {
    std::uint64_t seed = 7;  // a screen always looks the same
    for (auto& row : screen.rows)
      for (char c : row) seed = seed * 31 + std::uint64_t(c);
    chance.seed(seed);
    soil();
    paths();
    floors();
    liquids();
    pushSpaces();
    marks();
    stands(true);
    walls();
    ledges();
    houses();
    stands(false);
    layer = &crowns;
    for (Cell c : every("?")) picture(theme.first("leaves"), c.x * W + 25, c.y * H + FOOT);
    layer = &roofs;
    for (auto& roof : screen.roofs) cover(roof);
  }
  Layer ground, crowns, roofs;
  Layer sky;                      // the shape of the open sky, on screens above an abyss
  std::size_t marksBelowSky = 0;  // the number of marks in `ground` that lie below it
  std::vector<ScreenArt::Standing> living;

 private:
  // What the layout shows at this cell. Outside the screen its border cells are repeated.
  char at(Cell c) const {
    c = {std::clamp(c.x, 0, COLUMNS - 1), std::clamp(c.y, 0, ROWS - 1)};
    char shown = screen.at(c);
    if (shown == '%') {  // a secret way looks like the wall beside it
      shown = '#';
      for (Cell near : {Cell{c.x - 1, c.y}, {c.x + 1, c.y}, {c.x, c.y - 1}, {c.x, c.y + 1}})
        if (char n = screen.at(near); in(n, "TbR#A")) {
          shown = n;
          break;
        }
    }
    return shown == 'x' ? '.' : shown;
  }
  // A landmark with water all round, like a ship.
  bool floats(Cell c) const {
    const char landmark = at(c);
    if (!std::isdigit((unsigned char)landmark)) return false;
    for (Cell step : {Cell{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) {
      Cell next = c + step;
      while (next.inside() && at(next) == landmark) next = next + step;
      if (at(next) != '~') return false;
    }
    return true;
  }
  // Whether this cell must stay visible: a path, a person, something to use.
  bool seen(Cell c) const { return c.y >= 0 && c.y < ROWS && !in(at(c), BACKDROP); }
  Region region(std::string_view chars, int seed) const {
    Cells cells;
    for (int y = -1; y <= ROWS; ++y)
      for (int x = -1; x <= COLUMNS; ++x)
        if (in(floats({x, y}) ? '~' : at({x, y}), chars)) cells.insert({x, y});
    return Region(std::move(cells), seed);
  }
  std::vector<Cell> every(std::string_view chars) const {
    std::vector<Cell> all;
    for (int y = 0; y < ROWS; ++y)
      for (int x = 0; x < COLUMNS; ++x)
        if (in(at({x, y}), chars)) all.push_back({x, y});
    return all;
  }

  void shape(const std::string& path, const std::string& colour, double alpha = 1) {
    if (!path.empty() && !colour.empty()) layer->push_back({path, colour, {}, 0, 0, alpha});
  }
  void picture(const std::string& name, double x, double y) {
    layer->push_back({{}, {}, name, std::round(x), std::round(y)});
  }
  std::string any(const char* name, int variants) { return name + std::to_string(chance.below(variants) + 1); }
  double draw(double low, double high) { return chance.between(low, high); }

  void soil() {
    shape("M0 0H700V400H0Z", theme.colour("ground", 1));
    for (int i = 0; i < 26; ++i) {
      double x = draw(0, 700);
      picture("patch" + std::to_string(i % 3 + 1), x, draw(0, 400));
    }
    if (theme.number("slabs")) slabs();
    Region wood = region("T", 5);
    for (int k = 0; k < 3; ++k)  // shade under the trees
      shape(wood.path({k * 5.0 - 9, k * 5.0 - 10, k * 5.0 - 14, k * 5.0 - 9, 24, 5}), theme.colour("shade"), 0.2);
  }

  // Built floors: a slab a cell, some are missing. The joints are one shape, since the edges of single cells would show
  // at scales where they lie between two pixels.
  void slabs() {
    std::string joints;
    Layer laid;
    for (int y = 0; y < ROWS; ++y)
      for (int x = 0; x < COLUMNS; ++x) {
        if (!chance.with(theme.number("slabs"))) continue;
        joints += 'M' + std::to_string(x * CELL_WIDTH) + ' ' + std::to_string(y * CELL_HEIGHT) + "h50v40h-50Z";
        laid.push_back({{}, {}, any("slab", 3), x * W, y * H});
      }
    shape(joints, theme.colour("floor", 2), 0.85);
    layer->insert(layer->end(), laid.begin(), laid.end());
  }

  void paths() {
    Region way = region("=+/un", 2);
    shape(way.path({-4, -4, -5, -4}), theme.colour("patch", 9), 0.8);
    shape(way.path(), theme.colour("path", 0));
    shape(way.path({4, 3, 2, 3}), theme.colour("path", 1));
    shape(way.path({11, 11, 9, 11, 14, 4}), theme.colour("path", 2), 0.7);
    const double paving = theme.number("paving");
    for (int j = -1; j <= 31; ++j)
      for (int i = -1; i <= 37; ++i) {
        double x = i * 19 + j % 2 * 9.5 + draw(-3, 3), y = j * 13 + draw(-2, 2);
        if (way.holds(x, y, 9) && chance.with(paving)) picture(any("stone", 7), x, y);
        else if (way.holds(x, y, 6) && chance.with(0.12)) picture(any("grit", 2), x, y);
      }
  }

  // Rooms: planks or slabs, one picture a cell.
  void floors() {
    shape(region("AHDW", 1).path({6, -13, -4, 4, 8, 0}), theme.colour("shade"), 0.3);  // the houses' shadow
    Region room(rooms(), 8);
    shape(room.path({-2, -3, -6, -3, 5, 0}), theme.colour("shade"), 0.3);
    shape(room.path({0, -2, -4, -2, 4, 0}), theme.colour("floor", 2));
    const std::string boards = theme.has("boards") ? theme.first("boards") : "slab";
    for (Cell c : room.byRow()) picture(any(boards.c_str(), 3), c.x * W, c.y * H);
  }
  // Floor cells, and the counters, shelves and machines that stand on the floor.
  Cells rooms() const {
    Cells cells;
    for (Cell c : every("-")) cells.insert(c);
    bool grows = true;
    while (grows) {
      grows = false;
      for (Cell c : every("CBM"))
        if (!cells.count(c) && (cells.count({c.x + 1, c.y}) || cells.count({c.x - 1, c.y}) ||
                                cells.count({c.x, c.y - 1}) || cells.count({c.x, c.y + 1}))) {
          cells.insert(c);
          grows = true;
        }
    }
    return cells;
  }

  void liquids() {
    const Theme& lava = Theme::find("lava");
    if (theme.colour("liquid") == lava.colour("liquid")) {
      liquid(region("~w+c^", 3), theme);
    } else {
      liquid(region("~w+c", 3), theme);
      liquid(region("^", 9), lava);
    }
    for (Cell c : every("+")) {
      const std::string way = axis(c, '+', "~^wc");
      picture("bridge-" + way, c.x * W, c.y * H + (way == "across" ? 6 : 0));  // people stand on its middle
    }
    for (Cell c : every("/")) picture("stairs-" + axis(c, '/', "#]T"), c.x * W, c.y * H);
    for (Cell c : every("w^c"))  // people stand on its middle, not at its lower edge
      picture(at(c) == 'w' ? "lily" : at(c) == '^' ? "plate" : "cloud", c.x * W + 25, c.y * H + FOOT + 9);
  }
  // Which way a bridge or a flight of stairs is walked: to where both its ends are open.
  std::string axis(Cell from, char own, std::string_view walls) const {
    auto open = [&](int dx, int dy) {
      Cell c = from;
      while (at(c) == own && c.x >= -1 && c.x <= COLUMNS && c.y >= -1 && c.y <= ROWS) c = {c.x + dx, c.y + dy};
      return int(!in(at(c), walls));
    };
    return open(1, 0) + open(-1, 0) > open(0, 1) + open(0, -1) ? "across" : "along";
  }
  void liquid(const Region& pool, const Theme& of) {
    if (pool.cells.empty()) return;
    if (of.has("glow"))
      for (double k : {36, 29, 22, 15, 8}) shape(pool.path({-k, -k, -k, -k, 30}), of.colour("glow"), 0.09);
    shape(pool.path({-5, -5, -5, -5}), of.colour("patch", 9), 0.8);
    shape(pool.path({-1, -1, -1, -1}), of.colour("bank", 0));
    shape(pool.path({2, 1, 1, 1}), of.colour("bank", 1));
    shape(pool.path({11, 4, 2, 4}), of.colour("liquid", 0));
    shape(pool.path({14, 6.5, 4.5, 6.5}), of.colour("liquid", 1));
    shape(pool.path({18, 12, 8, 12, 14}), of.colour("liquid", 2), 0.6);
    shape(pool.path({23, 18, 12, 18, 12}), of.colour("liquid", 3), 0.3);
    for (Cell c : pool.byRow())
      for (int i = 0; i < 2; ++i) {
        double x = c.x * W + draw(8, 42), y = c.y * H + draw(8, 34);
        if (pool.holds(x, y, 14)) picture(choice(chance, of.list("ripples")), x, y);
      }
    if (!of.number("abyss")) return;
    marksBelowSky = ground.size();
    sky.push_back({pool.path({2, 1, 1, 1}), "#fff", {}});
    for (Cell c : pool.edges({0, -1}))
      picture(of.first("cliff") + "-face1", c.x * W, c.y * H);  // the land's south face
  }

  void pushSpaces() {
    shape(region(":o", 7).path({-4, -4, -5, -4, 7, 0}), theme.colour("shade"), 0.3);
    for (Cell c : every(":o")) picture("space", c.x * W, c.y * H);
    for (Cell c : every("o")) picture("goal", c.x * W, c.y * H);
    for (Cell c : every("n")) picture("daylight", c.x * W, c.y * H);
  }

  struct Spot {
    double y, x;
    std::string name;
  };
  void put(std::vector<Spot>& spots) {
    std::stable_sort(spots.begin(), spots.end(), [](const Spot& a, const Spot& b) { return a.y < b.y; });
    for (auto& spot : spots)
      if (Theme::lifeOf(spot.name).empty()) picture(spot.name, spot.x, spot.y);
      else living.push_back({spot.name, {std::round(spot.x), std::round(spot.y)}});
  }

  // Small things that grow or lie on open ground; tufts that break the edges of paths and water.
  void marks() {
    std::vector<Spot> spots;
    Region built = region("=+/un~w^c:o-CBMH", 2);
    const double density = theme.number("density");
    for (Cell c : every(".,\"?TbRSfGP_]123456789")) {
      bool patch = at(c) == ',';
      std::vector<std::string> kinds =
          patch ? choice(chance, theme.patches()) : std::vector{theme.mark(chance), theme.mark(chance)};
      for (int i = 0; i < (patch ? 9 : 2); ++i) {
        double x = c.x * W + draw(5, 45), y = c.y * H + draw(8, 38);
        bool near = built.holds(x - 8, y - 3) || built.holds(x - 8, y + 8) || built.holds(x + 8, y - 3) ||
                    built.holds(x + 8, y + 8);
        if (!near && (patch || chance.with(density))) spots.push_back({y, x, choice(chance, kinds)});
      }
      if (at(c) == '"')
        for (int k = 0; k < 9; ++k)
          spots.push_back({c.y * H + 16 + k / 3 * 10 + draw(-2, 2),
                           c.x * W + 6 + k % 3 * 16 + k / 3 % 2 * 8 + draw(-2, 2), any("high", 2)});
    }
    Region way = region("=", 2), pool = region("~w", 3);
    for (Cell side : {Cell{0, 1}, {1, 0}, {-1, 0}})
      for (auto* edge : {&way, &pool})
        for (Cell c : edge->edges(side))
          if (chance.with(0.75) && in(at({c.x + side.x, c.y + side.y}), ".,\"TbRSfG")) {
            double x = (c.x + 0.5 + side.x * 0.5) * W + (side.y ? draw(-18, 18) : side.x * 2);
            double y = (c.y + 0.5 + side.y * 0.5) * H + (side.y ? 6 : draw(-12, 14));
            spots.push_back({y, x, theme.first("tuft")});
          }
    put(spots);
    prints();
  }
  // The paw prints of the trail, each turned towards the next one.
  void prints() {
    std::string side = RIGHT;
    for (std::size_t i = 0; i < screen.trail.size(); ++i) {
      const Cell here = screen.trail[i];
      if (i + 1 < screen.trail.size()) {
        const Cell next = screen.trail[i + 1];
        const int dx = next.x - here.x, dy = next.y - here.y;
        if (std::abs(dx) >= std::abs(dy)) side = dx < 0 ? LEFT : RIGHT;
        else side = dy < 0 ? UP : DOWN;
      }
      picture("paws-" + side, here.x * W + 25, here.y * H + FOOT);
    }
  }

  // The walls of a building are of metal, all others are what the land is made of.
  void walls() {
    Cells grown, built;
    for (Cell c : region("#", 4).cells) {
      Cell within{std::clamp(c.x, 0, COLUMNS - 1), std::clamp(c.y, 0, ROWS - 1)};
      bool inside = std::any_of(screen.roofs.begin(), screen.roofs.end(),
                                [&](auto& roof) { return roof.built && roof.covers(within); });
      (inside ? built : grown).insert(c);
    }
    rocks(Region(grown, 4), {}, theme.first("cliff"), theme);
    rocks(Region(built, 4), {}, "panel", Theme::find("plant"));  // no snow, no sand lies in there
  }
  // The roof over a cave or a building, which is drawn while the hero is outside.
  void cover(const MapScreen::Roof& roof) {
    Cells cells;
    std::vector<Cell> mouths;
    for (int x = roof.from.x; x <= roof.to.x; ++x)
      for (int y = roof.from.y; y <= roof.to.y; ++y) {
        cells.insert({x, y});
        if (at({x, y}) == 'n') mouths.push_back({x, y});
      }
    for (auto& thing : screen.things) {
      if (!thing.says("into")) continue;
      // A door is seen from outside; one at the side of the building with all of its wall.
      const int top = thing.cell.y == roof.to.y ? roof.to.y : roof.from.y;
      for (int y = top; y <= roof.to.y; ++y) cells.erase({thing.cell.x, y});
    }
    const Theme& surface = theme.has("roofing") ? Theme::find(theme.first("roofing")) : theme;
    rocks(Region(cells, 4), mouths, roof.built ? "panel" : theme.first("cliff"), surface);
    if (roof.built) works(roof, cells);
    else mountain(roof, cells);
  }
  // The mountain goes on above the cave.
  void mountain(const MapScreen::Roof& roof, const Cells& cells) {
    std::vector<Spot> spots;
    for (Cell c : cells) {
      const bool ridge = c.y <= roof.from.y + 1;
      if (c.y + 1 < roof.to.y && chance.with(ridge ? 0.85 : 0.2))
        spots.push_back({c.y * H + FOOT + draw(-6, 4), c.x * W + 25 + draw(-9, 9),
                         choice(chance, theme.list(ridge ? "stands T" : "stands b"))});
    }
    put(spots);
  }
  // A factory: lit windows to the south, skylights on the roof, chimneys, and the sign over the door. If there is no
  // door to the south, the sign hangs in the middle.
  void works(const MapScreen::Roof& roof, const Cells& cells) {
    int sign = (roof.from.x + roof.to.x + 1) / 2;
    for (int x = roof.from.x; x <= roof.to.x; ++x) {
      if (cells.count({x, roof.to.y})) picture(x % 3 ? "works-front1" : "works-front2", x * W, roof.to.y * H);
      else if (cells.count({x, roof.from.y})) sign = x;
      for (int y = roof.from.y + 1; y < roof.to.y - 1; ++y)
        if (cells.count({x, y})) picture("works-skylight", x * W, y * H + 6);
      if (x % 3 == 1) picture("works-chimney", x * W + 25, roof.from.y * H + 36);
    }
    picture("works-sign", sign * W + 25, roof.to.y * H - 2);
  }

  // High ground with a face to the south: 20 pixels of face, the rest is top.
  void rocks(const Region& high, const std::vector<Cell>& mouths, const std::string& cliff, const Theme& of) {
    if (high.cells.empty()) return;
    for (int k = 0; k < 3; ++k)  // it throws its shadow to the lower right
      shape(high.path({2, k * 4.0 - 12, k * 5.0 - 14, 2, 14}), theme.colour("shade"), 0.2);
    shape(high.path({0, 0, 0, 0, 9, 1}), of.colour("face", 2));
    for (Cell c : high.edges({0, 1}))
      picture(any((cliff + "-face").c_str(), cliff == "rock" ? 4 : 2), c.x * W, c.y * H + 12);
    shape(high.path({-4, 0, 19, 0, 11, 1}), of.colour("rock", 1), 0.4);
    shape(high.path({-5, -1, 22, -1, 11, 1}), of.colour("lip"));
    shape(high.path({-2, 2, 26, 2, 10, 1}), of.colour("top", 1));
    shape(high.path({4, 8, 32, 8, 12, 2}), of.colour("top", 0), 0.7);
    if (cliff == "rock")
      for (Cell c : high.edges({0, 1})) picture("fringe", c.x * W, c.y * H + 18);
    for (Cell c : high.byRow())
      if (high.cells.count({c.x, c.y + 1}) && chance.with(0.7)) {
        const double x = c.x * W + draw(10, 40), y = c.y * H + draw(12, 34);
        picture(of.mark(chance), x, y);
      }
    tops(high, of);
    for (Cell c : mouths) picture("mouth", c.x * W, c.y * H);
  }
  // What lies up there, where nobody walks: flat things ("top-..."), tall ones only with more rock behind them, and
  // runs of pipes from cell to cell.
  void tops(const Region& high, const Theme& of) {
    const auto& things = of.list("tops");
    const auto& runs = of.list("runs");
    if (things.empty()) return;
    auto flat = [&](Cell c) { return high.cells.count(c) && high.cells.count({c.x, c.y + 1}); };
    auto lay = [&](const std::string& name, Cell c) { picture(name, c.x * W + 25, c.y * H + 20); };
    int piped = -2;  // the row in which pipes go on
    for (Cell c : high.byRow()) {
      if (!flat(c)) continue;
      const bool begins = !flat({c.x - 1, c.y}), ends = !flat({c.x + 1, c.y});
      if (begins) piped = !ends && !runs.empty() && chance.with(0.25) ? c.y : -2;
      if (piped == c.y) {
        const std::string& pipe = choice(chance, runs);
        lay(begins ? pipe + "-left" : ends ? pipe + "-right" : pipe, c);
      } else if (chance.with(0.3)) {
        const std::string& thing = choice(chance, things);
        if (thing.starts_with("top-") || flat({c.x, c.y - 1})) lay(thing, c);
      }
    }
  }

  // Steps that nobody climbs: the land south or east of them lies lower.
  void ledges() {
    for (Cell c : every("_")) picture("ledge-south", c.x * W, c.y * H);
    for (Cell c : every("]")) picture("ledge-east", c.x * W, c.y * H);
  }

  // Fronts first, then roofs. A wall with more wall south of it is a wing, and lies under the roof.
  void houses() {
    for (Cell c : every("HDW")) {
      if (at({c.x, c.y + 1}) == 'H' && at(c) == 'H') continue;
      std::string wall = any("wall", 2);
      if (at(c) == 'D') wall = "wall-door";
      if (at(c) == 'W') wall = "wall-window";
      picture(wall, c.x * W, c.y * H);
    }
    const Cells floor = rooms();
    for (Cell c : every("CB")) {
      std::string piece = "counter";
      if (at(c) == 'B') piece = floor.count(c) ? "shelf-" + wares() + std::to_string((c.x + c.y) % 3 + 1) : "crates";
      picture(piece, c.x * W, c.y * H);
    }
    Cells left;
    for (Cell c : every("AH"))
      if (at(c) == 'A' || at({c.x, c.y + 1}) == 'H') left.insert(c);
    for (std::size_t colour = screen.things.size(); !left.empty(); ++colour)
      houseRoof(Region(connected(left), 1), theme.roofs()[colour % theme.roofs().size()]);
  }
  // The cells that hang together with the first; they are taken out of the set.
  static Cells connected(Cells& cells) {
    Cells group;
    std::vector<Cell> next{*cells.begin()};
    cells.erase(cells.begin());
    while (!next.empty()) {
      Cell c = next.back();
      next.pop_back();
      group.insert(c);
      for (Cell near : {Cell{c.x + 1, c.y}, {c.x - 1, c.y}, {c.x, c.y + 1}, {c.x, c.y - 1}})
        if (cells.erase(near)) next.push_back(near);
    }
    return group;
  }
  // What the shop of this screen sells.
  std::string wares() const {
    for (auto& thing : screen.things) {
      if (thing.kind != "shop") continue;
      if (thing.word(0).starts_with("EQUIP")) return "arms";
      return thing.word(0).starts_with("ITEM") ? "goods" : "food";
    }
    return "books";
  }
  void houseRoof(const Region& roof, const std::vector<std::string>& colours) {
    int top = ROWS;
    for (Cell c : roof.cells) top = std::min(top, c.y);
    std::vector<int> ridge;
    bool free = true;  // the ridge may rise over scenery only
    for (Cell c : roof.cells)
      if (c.y == top) {
        ridge.push_back(c.x);
        free &= !seen({c.x, top - 1});
      }
    double up = free ? -22 : -2;
    shape(roof.path({up, -7, 2, -7, 9, 0}), colours[2]);
    shape(roof.path({up, -7, 9, -7, 9, 0}), colours[0]);
    shape(roof.path({up + 6, -6, 9, -4, 7, 0}), colours[1]);
    for (Cell c : roof.byRow())
      picture(roof.cells.count({c.x, c.y + 1}) ? "shingles" : "shingles-low", c.x * W, c.y * H);
    picture("chimney", ridge.back() * W - 4, top * H);
    bool shop = wares() != "books" && std::any_of(ridge.begin(), ridge.end(), [&](int x) {
                  return in(at({x, top + 1}), "CB-");
                });
    if (shop) picture("emblem-" + wares(), (ridge.back() - 1) * W - 12, top * H + 8);
    else if (ridge.size() > 4 && roof.cells.count({ridge[1], top + 1}))
      for (std::size_t i = 1; i + 1 < ridge.size(); i += 2) picture("gable", ridge[i] * W, (top + 1) * H - 8);
  }

  // Trees, bushes, boulders, signs, landmarks. Tall ones only where nothing north of them must be seen.
  // `behind`: only those north of rocks and houses, which are painted over them.
  void stands(bool behind) {
    std::vector<Spot> out;
    for (int y = -1; y <= ROWS; ++y)
      for (int x = -1; x <= COLUMNS; ++x) {
        char c = at({x, y});
        if (in(at({x, y + 1}), ROCKS_AND_ROOFS) != behind) continue;
        double px = x * W + 25, py = y * H + FOOT - 2;
        if (c == 'f') {
          for (auto& [side, dx, dy] : {std::tuple{"-w", -1, 0}, {"-e", 1, 0}, {"-s", 0, 1}})
            if (at({x + dx, y + dy}) == 'f') out.push_back({py, px, theme.first("fence") + side});
          out.push_back({py, px, theme.first("fence") + "-post"});
          continue;
        }
        std::string key = std::string("stands ") + c;
        if (c != 'S' && !theme.has(key)) continue;
        bool low = seen({x, y - 1}) || y == 0;  // at the upper edge one would see trunks alone
        if (c == 'T') {
          auto keep = [&](int i) { return at({i, y}) != 'T' || at({i, y - 1}) != 'T'; };
          bool west = keep(x - 1), east = keep(x + 1);
          // Shifts trees out of line, but keeps their crowns off open cells beside them.
          if (west != east) px += draw(2, 12) * (west - east);
          else if (!west) px += draw(-5, 5) + std::abs(y % 2) * 18;
          py = y * H + FOOT + (low ? draw(1, 3) : draw(-5, 2));
        }
        if (c == 'S') out.push_back({py, px, "sign"});
        else out.push_back({py, px, choice(chance, theme.list(low && theme.has(key + " low") ? key + " low" : key))});
      }
    if (!behind)
      for (auto& [figure, what] : screen.landmarks) {
        Cells done;
        for (Cell c : every(std::string_view(&figure, 1))) {
          if (done.count(c)) continue;
          const auto all = screen.landmark(c);
          done.insert(all.begin(), all.end());
          const stage::Point foot = footOf(all);
          out.push_back({foot.y, foot.x, what});
        }
      }
    put(out);
  }

  const MapScreen& screen;
  const Theme& theme;
  Chance chance;
  Layer* layer = &ground;
};

// Puts a layer together: shapes that follow each other are drawn at once, pictures are copied.
std::shared_ptr<const stage::Bitmap> paint(const Layer& layer, const Theme& theme, double scale,
                                           const stage::Box& field) {
  if (layer.empty()) {
    auto nothing = std::make_shared<stage::Bitmap>();
    nothing->scale = scale;
    return nothing;
  }
  stage::Canvas canvas(scale);
  std::string shapes;
  auto finish = [&] {
    if (shapes.empty()) return;
    canvas.image(stage::drawSvg(
        "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 700 400\">" + shapes + "</svg>", field, scale));
    shapes.clear();
  };
  for (const Mark& mark : layer) {
    if (mark.picture.empty()) {
      shapes += "<path d=\"" + mark.shape + "\" fill=\"" + mark.colour + '"';
      if (mark.alpha < 1) shapes += " fill-opacity=\"" + svg::number(mark.alpha) + '"';
      shapes += "/>";
      continue;
    }
    finish();
    canvas.picture(theme.picture(mark.picture), stage::Matrix::at(mark.x, mark.y));
  }
  finish();
  return stage::compose(canvas, field);
}

constexpr stage::Box FIELD{0, 0, COLUMNS* W, ROWS* H};

}  // namespace

std::shared_ptr<const stage::Bitmap> Painting::Easel::paint(double scale) {
  std::lock_guard guard(lock);
  if (auto known = find(scale)) return known;
  if (painted.size() == 3) painted.erase(painted.begin());
  return painted.emplace_back(work(scale));
}

std::shared_ptr<const stage::Bitmap> Painting::Easel::find(double scale) const {
  for (auto& one : painted)
    if (one->scale == scale) return one;
  return nullptr;
}

std::shared_ptr<const stage::Bitmap> Painting::ready(stage::Canvas& canvas) const {
  const double scale = canvas.drawnScale();
  std::shared_ptr<const stage::Bitmap> known;
  if (std::unique_lock guard(easel->lock, std::try_to_lock); guard) known = easel->find(scale);
  if (known || canvas.defer([easel = easel, scale] { easel->paint(scale); })) return known;
  return at(scale);
}

void Painting::draw(stage::Canvas& canvas) const {
  if (auto painted = ready(canvas)) canvas.image(painted);
}

// The ground without its sky, but with everything that is drawn over the sky.
static std::shared_ptr<const stage::Bitmap> landAlone(const ScreenPainter& of, const Theme& theme, double scale) {
  if (of.sky.empty()) return paint({}, theme, scale, FIELD);
  auto land = std::make_shared<stage::Bitmap>(*paint(of.ground, theme, scale, FIELD));
  land->opaque = false;
  const auto sky = paint(of.sky, theme, scale, FIELD);
  const auto over = paint({of.ground.begin() + long(of.marksBelowSky), of.ground.end()}, theme, scale, FIELD);
  for (std::size_t i = 0; i < land->pixels.size(); ++i) {
    const std::uint32_t above = i < over->pixels.size() ? over->pixels[i] >> 24 : 0;
    const std::uint32_t cover = std::max(255 - (sky->pixels[i] >> 24), above);
    const std::uint32_t seen = land->pixels[i];
    auto part = [&](int shift) { return ((seen >> shift & 255) * cover / 255) << shift; };
    land->pixels[i] = part(24) | part(16) | part(8) | part(0);
  }
  return land;
}

// The layout is worked out once for all layers, by the first thread that paints one.
struct ScreenArt::Layout : std::enable_shared_from_this<Layout> {
  explicit Layout(const MapScreen& screen) : screen(screen) {}
  Painting layer(Layer ScreenPainter::*which) {
    return Painting([layout = shared_from_this(), which](double scale) {
      return paint(layout->all().*which, Theme::find(layout->screen.theme), scale, FIELD);
    });
  }
  Painting landAlone() {
    return Painting([layout = shared_from_this()](double scale) {
      return ::landAlone(layout->all(), Theme::find(layout->screen.theme), scale);
    });
  }
  const ScreenPainter& all() {
    std::call_once(once, [&] {
      painter = std::make_unique<ScreenPainter>(screen);
      const Theme& theme = Theme::find(screen.theme);
      for (const Mark& mark : painter->ground)
        if (!mark.picture.empty())
          for (auto& part : theme.moving(mark.picture)) parts.push_back({&part, {mark.x, mark.y}});
    });
    return *painter;
  }
  using Parts = std::vector<std::pair<const MovingPart*, stage::Point>>;
  const Parts& moving() {
    all();
    return parts;
  }

 private:
  const MapScreen& screen;
  std::once_flag once;
  std::unique_ptr<const ScreenPainter> painter;
  Parts parts;
};

ScreenArt::ScreenArt(const MapScreen& screen)
    : layout(std::make_shared<Layout>(screen)),
      ground(layout->layer(&ScreenPainter::ground)),
      crowns(layout->layer(&ScreenPainter::crowns)),
      roofs(layout->layer(&ScreenPainter::roofs)),
      land(layout->landAlone()) {}

void ScreenArt::prepare(double scale) const {
  for (const Painting* layer : {&ground, &crowns, &roofs, &land}) layer->at(scale);
}

const std::vector<ScreenArt::Standing>& ScreenArt::living() const { return layout->all().living; }

void ScreenArt::drawMoving(stage::Canvas& canvas, double time) const {
  for (auto& [part, at] : layout->moving())
    canvas.picture(part->picture, stage::Matrix::at(at.x, at.y) * part->idle.at(time + at.x, part->pivot));
}

std::vector<stage::Point> ScreenArt::places(std::string_view picture) const {
  std::vector<stage::Point> found;
  for (const Mark& mark : layout->all().ground)
    if (mark.picture == picture) found.push_back({mark.x, mark.y});
  return found;
}

std::shared_ptr<const ScreenArt> ScreenArt::of(const MapScreen& screen) {
  static std::mutex lock;
  static auto* known = new std::map<const MapScreen*, std::weak_ptr<const ScreenArt>>;
  std::lock_guard guard(lock);
  auto& there = (*known)[&screen];
  auto art = there.lock();
  if (!art) there = art = std::make_shared<ScreenArt>(screen);
  return art;
}

ScreenLook::ScreenLook(const MapScreen& screen)
    : screen(&screen), art(ScreenArt::of(screen)), rim(art::rim(Theme::find(screen.theme))) {}

namespace art {
namespace {

std::string glow(const std::string& id, const std::string& place, const std::string& colour,
                 std::initializer_list<std::pair<double, double>> stops) {
  std::string out = "<radialGradient id=\"" + id + "\" " + place + '>';
  for (auto [at, alpha] : stops)
    out += "<stop offset=\"" + svg::number(at) + "\" stop-color=\"" + colour + "\" stop-opacity=\"" +
           svg::number(alpha) + "\"/>";
  return out + "</radialGradient>";
}
std::string filled(const std::string& box, const std::string& id) {
  return "<rect " + box + " fill=\"url(#" + id + ")\"/>";
}

}  // namespace

stage::Picture light(const Theme& theme) {
  return stage::Picture::made("light " + theme.id, [&] {
    const std::string field = "width=\"700\" height=\"400\"";
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 700 400\">" +
           glow("c", "cx=\".42\" cy=\".4\" r=\".75\"", theme.colour("light", 1), {{0.55, 0}, {1, 0.34}}) +
           glow("s", "cx=\".2\" cy=\"0\" r=\"1\"", theme.colour("light", 0), {{0, 0.24}, {0.55, 0}}) +
           filled(field, "c") + filled(field, "s") + "</svg>";
  });
}

stage::Picture night(const Theme& theme) {
  return stage::Picture::made("night " + theme.id, [&] {
    const std::string all = "x=\"-720\" y=\"-420\" width=\"1440\" height=\"840\"",
                      lamp = "gradientUnits=\"userSpaceOnUse\" cx=\"0\" cy=\"0\" r=\"190\"";
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"-720 -420 1440 840\">" +
           glow("a", lamp, "#6f76ad", {{0.3, 0}, {0.6, 0.5}, {1, 1}}) +
           glow("b", lamp, theme.colour("void"), {{0.4, 0}, {1, 0.62}}) + filled(all, "a") + filled(all, "b") +
           "</svg>";
  });
}

stage::Picture torchlight() {
  return stage::Picture::made("<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"-130 -130 260 260\">" +
                              glow("t", "gradientUnits=\"userSpaceOnUse\" cx=\"0\" cy=\"0\" r=\"130\"", "#ffb45c",
                                   {{0, 0.36}, {0.35, 0.18}, {1, 0}}) +
                              filled("x=\"-130\" y=\"-130\" width=\"260\" height=\"260\"", "t") + "</svg>");
}

std::shared_ptr<const Painting> rim(const Theme& theme) {
  static std::mutex lock;
  static auto* known = new std::map<std::string, std::weak_ptr<const Painting>>;
  std::lock_guard guard(lock);
  auto& there = (*known)[theme.id];
  if (auto kept = there.lock()) return kept;
  auto made = std::make_shared<Painting>([&theme](double scale) {
    constexpr double larger = 1.44;
    MapScreen thicket(0, "", "rim");
    thicket.theme = theme.id;
    for (auto& row : thicket.rows) row.assign(COLUMNS, 'T');
    stage::Canvas canvas(scale);
    canvas.push(stage::Matrix::at(0, 0, larger, larger));
    canvas.image(paint(ScreenPainter(thicket).ground, theme, scale * larger, FIELD));
    canvas.pop();
    canvas.picture(stage::Picture::made("rim " + theme.id, [&] {
      return "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 1000 560\">" +
             glow("r", "cx=\".5\" cy=\".45\" r=\".66\"", theme.colour("void"), {{0.5, 0.45}, {1, 0.95}}) +
             filled("width=\"1000\" height=\"560\"", "r") + "</svg>";
    }));
    return stage::compose(canvas, {0, 0, 1000, 560});
  });
  there = made;
  return made;
}

}  // namespace art
