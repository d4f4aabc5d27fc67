// Puts drawings together from shapes of several SVG files, each in its own colours. All pictures that the game composes
// (figures, icons, panels) are made with it.
#pragma once
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "stage/matrix.h"

namespace svg {

// An SVG file as a tree. Its texts point into the packed content.
struct Element {
  std::string_view tag, text;
  std::vector<std::pair<std::string_view, std::string_view>> attributes;
  std::vector<Element> children;

  std::string_view operator[](std::string_view name) const;
  bool has(std::string_view name) const;
  std::vector<double> numbers(std::string_view name) const;
  double number(std::string_view name, double otherwise = 0) const;  // the first one
  const Element* find(std::string_view id) const;                    // itself or whatever lies in it
  std::vector<const Element*> namedGroups() const;                   // likewise, outer groups before inner ones
};

// A file of content/, read once.
const Element& file(std::string_view path);

// What the classes of a drawing stand for: "a1" -> fill and stop colour.
using Colours = std::map<std::string, std::vector<std::pair<std::string, std::string>>, std::less<>>;
void addRules(Colours& colours, std::string_view css);
// The tones of a base colour for the role `a`: classes a1 to a4 from light to outline, ao and as for strokes.
void addTones(Colours& colours, char role, std::string_view base);
// All colours moved toward another.
void mix(Colours& colours, stage::Colour to, double share);

// The hex code of a name in the palette ("leaf"); any other text is returned as it is.
std::string colour(std::string_view nameOrHex);
stage::Colour parsed(std::string_view hex);

// The words of an attribute.
std::vector<std::string> words(std::string_view text);
std::string number(double value);
std::string transform(const stage::Matrix& matrix);
// Puts the prefix before all ids of a drawing, and before its references to them.
void prefixIds(std::string& drawing, const std::string& prefix);

// How a shape is dressed: the file with its gradients, its colours, and what is left out.
struct Dress {
  const Element* file = nullptr;
  Colours colours;
  std::set<std::string_view> without;  // shapes with one of these attributes ("data-front") are left out
};

// One drawing in the making.
class Sketch {
 public:
  // `attributes` come before the shape's own and win over them.
  void add(const Element& shape, const Dress& dress, const std::string& attributes = {});
  // Only the shape's tag, to be closed with "</g>"; for shapes that are filled by others.
  void open(const Element& shape, const Dress& dress, const std::string& attributes = {});
  void write(const std::string& text) { body += text; }
  bool empty() const { return body.empty(); }
  // Without a `view` ("0 0 50 50") the picture is as large as its ink.
  std::string text(const std::string& view = {}) const;
  // As definitions for another drawing, which shows them with <use href="#PREFIXid"/>.
  std::string symbols(const std::string& prefix) const;
  // As shapes to be inserted into another drawing; ids get the prefix.
  std::string inner(const std::string& prefix) const;

 private:
  struct Ink {
    bool fill = true, stroke = false;
  };
  void write(const Element& shape, const Dress& dress, const std::string& attributes, Ink ink, std::string& out);
  void writeTag(const Element& shape, const Dress& dress, const std::string& attributes, Ink& ink, std::string& out);
  std::string reference(std::string_view id, const Dress& dress);
  std::string defs, body;
  std::map<std::pair<const Dress*, std::string>, std::string> ids;  // of gradients: in the file -> in this drawing
};

}  // namespace svg
