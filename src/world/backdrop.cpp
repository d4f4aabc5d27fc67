#include "world/backdrop.h"

#include <set>

#include "anim/svg.h"
#include "stage/content.h"
#include "world/theme.h"

stage::Picture backdrop(int number) {
  const std::string path = "places/backgrounds/" + std::to_string(number) + ".svg";
  return stage::Picture::made("backdrop " + path, [&]() -> std::string {
    std::string text(stage::content(path));
    const svg::Element& root = svg::file(path);
    if (!root.has("data-theme")) return text;
    // The file only says where things stand: <use href="#boulder" .../>.
    const Theme& theme = Theme::find(root["data-theme"]);
    svg::Sketch things;
    std::set<std::string_view> known;
    for (const svg::Element& child : root.children)
      if (child.tag == "use" && known.insert(child["href"]).second) {
        std::string name(child["href"].substr(1));
        theme.add(things, name, "id=\"" + name + '"');
      }
    text.insert(text.find("<defs>"), things.symbols());
    return text;
  });
}
