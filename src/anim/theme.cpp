/*
 * Reads the themes from JSON on first use and paints SVG groups in their colours. A picture's name
 * goes through library(), which knows its file, then dressFor(), which makes the theme's colour
 * table for that file, and ends up in a Sketch. The tables are function-local statics on the heap
 * that are not freed, so references into them stay valid. Two of them are keyed by a Theme's
 * address: a copied Theme would get entries of its own.
 */
#include "anim/theme.h"

#include <mutex>

#include "anim/svg.h"
#include "data/reader.h"
#include "stage/content.h"
#include "stage/json.h"
#include "stage/log.h"

namespace {

const std::vector<std::string> nothing;
const std::string noName;

// Where each picture stands: name -> file.
const std::map<std::string, std::string, std::less<>>& library() {
  // Searches the text instead of parsing it: a picture counts only if its group starts a line and
  // has its id as the first attribute. If two files use one name, emplace keeps the file met
  // first.
  static const auto* files = [] {
    auto* found = new std::map<std::string, std::string, std::less<>>;
    for (auto& name : stage::contentIn("places/tiles")) {
      if (!name.ends_with(".svg")) continue;
      std::string_view text = stage::content("places/tiles/" + name);
      constexpr std::string_view mark = "\n<g id=\"";
      for (std::size_t at = text.find(mark); at != text.npos; at = text.find(mark, at + 1)) {
        const std::size_t begin = at + mark.size();
        found->emplace(text.substr(begin, text.find('"', begin) - begin), "places/tiles/" + name);
      }
    }
    return found;
  }();
  return *files;
}

// Lets the JSON give a lone text where a list is expected: "a" and ["a"] both become a list of
// one.
std::vector<std::string> texts(const stage::Json& value) {
  if (value.isText()) return {value.text()};
  std::vector<std::string> all;
  for (auto& one : value) all.push_back(one.text());
  return all;
}

}  // namespace

struct Themes {
  std::map<std::string, Theme, std::less<>> byName;
  std::vector<std::string> names;

  Themes() {
    const std::string file = "places/tiles/themes.json";
    const std::string_view text = stage::content(file);
    std::size_t broken = 0;
    auto all = stage::Json::parse(text, &broken);
    if (!all) {
      data::mistakeAt(file, broken, "this is no valid JSON");
      return;
    }
    names = all->names();
    for (std::size_t i = 0; i < all->size(); ++i) {
      Theme& theme = byName[names[i]];
      // Copies the whole other theme before this one's own entries are read. byName holds only
      // what was met so far, so "like" can name a theme further up but not one further down.
      if (const std::string other = all->at(i)["like"].text(); byName.contains(other)) theme = byName[other];
      else if (!other.empty())
        data::mistakeAt(file, text.find('"' + other + '"'), "no theme " + other + " stands above this one");
      // Set after the copy, which brings the other theme's id along.
      theme.id = names[i];
      read(theme, all->at(i));
    }
  }
  // Numbers and plain lists replace what "like" brought under the same key; marks, patches and
  // roofs are added behind it.
  static void read(Theme& theme, const stage::Json& from) {
    for (std::size_t i = 0; i < from.size(); ++i) {
      const std::string& key = from.names()[i];
      const stage::Json& value = from.at(i);
      if (key == "like") continue;
      if (value.isNumber()) {
        theme.numbers[key] = value.number();
      } else if (key == "marks") {
        for (std::size_t k = 0; k < value.size(); ++k) {
          theme.marks.emplace_back(value.names()[k], value.at(k).whole());
          theme.markWeight += value.at(k).whole();
        }
      } else if (key == "stands") {
        // An entry "T low" inside "stands" becomes the list "stands T low", so that list() finds
        // it by one flat key.
        for (std::size_t k = 0; k < value.size(); ++k) theme.lists["stands " + value.names()[k]] = texts(value.at(k));
      } else if (key == "patches") {
        for (auto& group : value) theme.groundPatches.push_back(texts(group));
      } else if (key == "roofs") {
        for (auto& group : value) theme.roofColours.push_back(texts(group));
        theme.lists["roof"] = theme.roofColours.at(0);
      } else {
        theme.lists[key] = texts(value);
      }
    }
  }
  static const Themes& all() {
    static const auto* themes = new Themes;
    return *themes;
  }
};

const Theme& Theme::find(std::string_view name) {
  auto& all = Themes::all().byName;
  auto found = all.find(name);
  if (found != all.end()) return found->second;
  // An unknown name falls back to "town", so the JSON must have a theme of that name: at() throws
  // without it.
  stage::log("no theme ", std::string(name));
  return all.at("town");
}

const std::vector<std::string>& Theme::names() { return Themes::all().names; }

const std::vector<std::string>& Theme::list(std::string_view key) const {
  auto found = lists.find(key);
  return found == lists.end() ? nothing : found->second;
}

const std::string& Theme::colour(std::string_view key, std::size_t tone) const {
  auto& tones = list(key);
  // A tone past the end gives the last one: with three tones, tone 7 becomes min(7, 2) = 2.
  return tones.empty() ? noName : tones[std::min(tone, tones.size() - 1)];
}
const std::string& Theme::first(std::string_view key) const { return colour(key); }

double Theme::number(std::string_view key, double otherwise) const {
  auto found = numbers.find(key);
  return found == numbers.end() ? otherwise : found->second;
}

const std::string& Theme::mark(stage::Chance& chance) const {
  // Walks along the weights until the draw falls inside one. With weights 3 and 1, draws of 0 to 2
  // give the first mark; a draw of 3 becomes 0 after the subtraction and gives the second. The
  // theme needs at least one mark.
  int draw = chance.below(markWeight);
  for (auto& [name, weight] : marks) {
    if (draw < weight) return name;
    draw -= weight;
  }
  return marks.front().first;
}

stage::Picture Theme::picture(std::string_view name) const {
  return stage::Picture::made("tile " + id + ' ' + std::string(name), [&] {
    svg::Sketch sketch;
    add(sketch, name);
    return sketch.text();
  });
}

const std::vector<MovingPart>& Theme::moving(std::string_view name) const {
  static std::mutex lock;
  static auto* known = new std::map<std::pair<const Theme*, std::string>, std::vector<MovingPart>>;
  std::lock_guard guard(lock);
  // The entry is made even without a "-moves" group, so later calls return the stored list, empty
  // or not. Map nodes don't move, which keeps the returned reference valid when other pictures are
  // added. The lock is held until the parts are complete, so no other thread gets a half-filled
  // list.
  auto [place, fresh] = known->try_emplace({this, std::string(name)});
  std::vector<MovingPart>& parts = place->second;
  auto file = library().find(std::string(name) + "-moves");
  if (!fresh || file == library().end()) return parts;
  const svg::Dress& dress = dressFor(file->second);
  for (const svg::Element& one : dress.file->find(file->first)->children) {
    auto pivot = one.numbers("data-pivot");
    pivot.resize(2);
    auto picture = stage::Picture::made("moving " + id + ' ' + file->first + std::to_string(parts.size()), [&] {
      svg::Sketch sketch;
      sketch.add(one, dress);
      return sketch.text();
    });
    parts.push_back({picture, anim::idleOf(one["data-move"]), {pivot[0], pivot[1]}});
  }
  return parts;
}

std::string_view Theme::lifeOf(std::string_view name) {
  static const auto* lives = [] {
    auto* found = new std::map<std::string, std::string_view, std::less<>>;
    for (auto& [picture, file] : library())
      if (auto life = (*svg::file(file).find(picture))["data-lives"]; !life.empty()) found->emplace(picture, life);
    return found;
  }();
  auto found = lives->find(name);
  return found == lives->end() ? std::string_view() : found->second;
}

void Theme::add(svg::Sketch& sketch, std::string_view name, const std::string& attributes) const {
  auto file = library().find(name);
  if (file == library().end()) {
    stage::log("no picture ", std::string(name), " yet, a boulder takes its place");
    // The tiles must hold a "boulder", as the result of this second search is used as it is.
    file = library().find("boulder");
  }
  const svg::Dress& dress = dressFor(file->second);
  if (auto* shape = dress.file->find(file->first)) sketch.add(*shape, dress, attributes);
}

// The theme's colours for the pictures of a file: "path3" is the fourth tone of `path`, "path3o" the same as a line.
const svg::Dress& Theme::dressFor(const std::string& file) const {
  static auto* dresses = new std::map<std::pair<const Theme*, std::string>, svg::Dress>;
  static std::mutex lock;
  std::lock_guard guard(lock);
  auto [known, fresh] = dresses->try_emplace({this, file});
  svg::Dress& dress = known->second;
  if (!fresh) return dress;
  dress.file = &svg::file(file);
  for (auto& [colours, tones] : lists)
    for (std::size_t i = 0; i < tones.size(); ++i) {
      // The first entry that isn't a colour ends its list, so lists of names add nothing here.
      if (!tones[i].starts_with('#')) break;
      std::string tone = colours + std::to_string(i);
      dress.colours[tone] = {{"fill", tones[i]}, {"stop-color", tones[i]}};
      dress.colours[tone + 'o'] = {{"stroke", tones[i]}};
    }
  return dress;
}
