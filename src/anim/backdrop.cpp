#include "anim/backdrop.h"

#include <set>

#include "anim/svg.h"
#include "anim/theme.h"

namespace {

// A thing that occurs several times is written as <use href="#boulder" .../>. Its shape comes from the file itself, or
// else from the theme.
void add(svg::Sketch& layer, svg::Sketch& things, std::set<std::string_view>& known, const Theme& theme,
         const svg::Element& shape, const svg::Dress& dress) {
  if (shape.tag == "use") {
    std::string name(shape["href"].substr(1));
    if (known.insert(shape["href"]).second) {
      if (const svg::Element* own = dress.file->find(name)) things.add(*own, dress, "id=\"" + name + '"');
      else theme.add(things, name, "id=\"" + name + '"');
    }
    layer.write("<use href=\"#thing-" + name + "\" transform=\"" + std::string(shape["transform"]) + "\"/>");
  } else if (shape.tag == "g") {
    layer.open(shape, dress);
    for (const svg::Element& child : shape.children) add(layer, things, known, theme, child, dress);
    layer.write("</g>");
  } else {
    layer.add(shape, dress);
  }
}

}  // namespace

stage::Picture backdrop(int number, const std::string& name) {
  return backdrop("places/backgrounds/" + std::to_string(number) + ".svg", name);
}

stage::Picture backdrop(const std::string& file, const std::string& name) {
  const svg::Element& root = svg::file(file);
  const svg::Element* group = root.find(name);
  if (!group) return {};
  return stage::Picture::made("backdrop " + file + ' ' + name, [&] {
    svg::Sketch layer, things;
    svg::Dress dress;
    dress.file = &root;
    std::set<std::string_view> known;
    add(layer, things, known, Theme::find(root.has("data-theme") ? root["data-theme"] : "town"), *group, dress);
    const bool whole = name == "sky" || name == "land" || name == "front";  // fills the canvas
    std::string text = layer.text(whole ? "0 0 1000 560" : "");
    text.insert(text.find('>') + 1, things.symbols("thing-"));
    return text;
  });
}
