#include "world/region.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <tuple>

#include "stage/matrix.h"

using stage::Chance;

static constexpr double W = CELL_WIDTH, H = CELL_HEIGHT;

static std::string number(double value) {
  char text[24];
  std::snprintf(text, sizeof text, "%.1f", value);
  return text;
}

// A closed, smooth curve through the points.
static void addCurve(std::string& path, const std::vector<stage::Point>& points) {
  std::size_t n = points.size();
  auto put = [&](double x, double y) { path += number(x) + ' ' + number(y) + ' '; };
  path += 'M';
  put(points[0].x, points[0].y);
  for (std::size_t i = 0; i < n; ++i) {
    auto &a = points[(i + n - 1) % n], &b = points[i], &c = points[(i + 1) % n], &e = points[(i + 2) % n];
    path += 'C';
    put(b.x + (c.x - a.x) / 6, b.y + (c.y - a.y) / 6);
    put(c.x - (e.x - b.x) / 6, c.y - (e.y - b.y) / 6);
    put(c.x, c.y);
  }
  path += 'Z';
}

Region::Region(Cells all, int seed) : cells(std::move(all)), seed(seed) {
  struct Edge {
    Cell end, side;
  };
  std::map<Cell, std::vector<Edge>> edges;  // by the corner where they start
  for (auto [x, y] : cells)
    for (auto& [side, from, to] : {std::tuple<Cell, Cell, Cell>{{0, -1}, {x, y}, {x + 1, y}},
                                   {{1, 0}, {x + 1, y}, {x + 1, y + 1}},
                                   {{0, 1}, {x + 1, y + 1}, {x, y + 1}},
                                   {{-1, 0}, {x, y + 1}, {x, y}}})
      if (!cells.count({x + side.x, y + side.y})) edges[from].push_back({to, side});
  while (!edges.empty()) {
    const Cell first = edges.begin()->first;
    Cell corner = first;
    std::vector<Stretch> loop;
    do {
      auto& out = edges[corner];
      std::size_t next = 0;
      if (out.size() > 1 && !loop.empty()) {  // cells that touch by a corner stay apart
        Cell side = loop.back().side;
        next = out[0].side == Cell{-side.y, side.x} ? 0 : 1;
      }
      Edge edge = out[next];
      out.erase(out.begin() + long(next));
      if (out.empty()) edges.erase(corner);
      if (!loop.empty() && loop.back().side == edge.side) loop.back().end = edge.end;
      else loop.push_back({corner, edge.end, edge.side});
      corner = edge.end;
    } while (corner != first);
    if (loop.size() > 1 && loop.front().side == loop.back().side) {
      loop.front().start = loop.back().start;
      loop.pop_back();
    }
    loops.push_back(std::move(loop));
  }
}

std::string Region::path(const Outline& how) const {
  std::string all;
  for (std::size_t i = 0; i < loops.size(); ++i) {
    auto& loop = loops[i];
    Chance chance;
    chance.seed(std::uint64_t(seed) * 97 + i);
    std::size_t n = loop.size();
    std::vector<stage::Point> corner(n), points;  // where each stretch ends
    for (std::size_t j = 0; j < n; ++j) {
      double x = loop[j].end.x * W, y = loop[j].end.y * H;
      for (Cell side : {loop[j].side, loop[(j + 1) % n].side}) {
        const double move = how.inset(side);
        x -= side.x * move;
        y -= side.y * move;
      }
      corner[j] = {x, y};
    }
    for (std::size_t j = 0; j < n; ++j) {
      auto a = corner[(j + n - 1) % n], b = corner[j], c = corner[(j + 1) % n];
      double length = std::max(1.0, std::hypot(b.x - a.x, b.y - a.y));
      double after = std::max(1.0, std::hypot(c.x - b.x, c.y - b.y));
      double ux = (b.x - a.x) / length, uy = (b.y - a.y) / length;
      double q = std::min(how.round, length * 0.45);  // left free for the corners
      int steps = std::max(2, int((length - 2 * q) / 20 + 1.5));
      for (int t = 0; t < steps; ++t) {
        double off = chance.between(-how.wave, how.wave) * (t > 0 && t < steps - 1 ? 1 : 0.4);
        double along = q + (length - 2 * q) * t / (steps - 1);
        points.push_back({a.x + ux * along - uy * off, a.y + uy * along + ux * off});
      }
      double bend = std::min({how.round, after * 0.45, length * 0.45}) * 0.27;
      points.push_back({b.x + ((c.x - b.x) / after - ux) * bend, b.y + ((c.y - b.y) / after - uy) * bend});
    }
    addCurve(all, points);
  }
  return all;
}

bool Region::holds(double x, double y, double margin) const {
  for (double i : {-margin, margin})
    for (double j : {-margin, margin})
      if (!cells.count({int(std::floor((x + i) / W)), int(std::floor((y + j) / H))})) return false;
  return true;
}

std::vector<Cell> Region::edges(Cell side) const {
  std::vector<Cell> all;
  for (Cell c : byRow())
    if (!cells.count({c.x + side.x, c.y + side.y})) all.push_back(c);
  return all;
}

std::vector<Cell> Region::byRow() const {
  std::vector<Cell> all(cells.begin(), cells.end());
  std::sort(all.begin(), all.end(), [](Cell a, Cell b) { return std::pair(a.y, a.x) < std::pair(b.y, b.x); });
  return all;
}
