#include "anim/anchors.h"

#include <map>

#include "anim/svg.h"
#include "stage/content.h"

static std::array<stage::Point, 6> read(const std::string& clip) {
  std::array<stage::Point, 6> points{{{0, 0}, {0, 0}, {0, -55}, {0, -60}, {0, -125}, {0, -55}}};
  for (const char* folder : {"figures/foes/", "figures/heroes/"}) {
    const std::string file = folder + clip + ".svg";
    if (!stage::hasContent(file)) continue;
    for (std::size_t i = 1; i < points.size(); ++i)
      if (const svg::Element* mark = svg::file(file).find("point" + std::to_string(i)))
        points[i] = {mark->number("cx", points[i].x), mark->number("cy", points[i].y)};
    break;
  }
  return points;
}

const std::array<stage::Point, 6>& figureAnchors(const std::string& clip) {
  static std::map<std::string, std::array<stage::Point, 6>> known;
  auto found = known.find(clip);
  if (found == known.end()) found = known.emplace(clip, read(clip)).first;
  return found->second;
}
