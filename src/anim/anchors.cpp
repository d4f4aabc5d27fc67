#include "anim/anchors.h"

#include <cstdlib>
#include <map>

#include "stage/content.h"

namespace {

double attribute(std::string_view tag, std::string_view name, double otherwise) {
  auto at = tag.find(std::string(" ") + std::string(name) + "=\"");
  return at == std::string_view::npos ? otherwise : std::atof(std::string(tag.substr(at + name.size() + 3, 12)).c_str());
}

std::array<stage::Point, 5> read(const std::string& clip) {
  std::array<stage::Point, 5> points{{{0, 0}, {0, 0}, {0, -55}, {0, -60}, {0, -125}}};
  for (const char* folder : {"figures/foes/", "figures/heroes/"}) {
    std::string file = folder + clip + ".svg";
    if (!stage::hasContent(file)) continue;
    std::string_view svg = stage::content(file);
    for (int i = 1; i <= 4; ++i) {
      auto id = svg.find("id=\"point" + std::to_string(i) + "\"");
      if (id == std::string_view::npos) continue;
      auto begin = svg.rfind('<', id), end = svg.find('>', id);
      std::string_view tag = svg.substr(begin, end - begin);
      points[i] = {attribute(tag, "cx", points[i].x), attribute(tag, "cy", points[i].y)};
    }
    break;
  }
  return points;
}

}  // namespace

const std::array<stage::Point, 5>& figureAnchors(const std::string& clip) {
  static std::map<std::string, std::array<stage::Point, 5>> known;
  auto found = known.find(clip);
  if (found == known.end()) found = known.emplace(clip, read(clip)).first;
  return found->second;
}
