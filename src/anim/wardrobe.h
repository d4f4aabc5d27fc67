// What figures can put on: clothes, weapons, flairs, faces, things in their hands. A look is a row of
// figures/pieces/pieces.tsv ("hat-m 13"), an item by its icon ("icon 181"), or shapes and their colours written out
// ("hat-straw sun ember").
#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "anim/svg.h"
#include "data/reader.h"
#include "stage/picture.h"

namespace anim {

struct Wearer {
  svg::Colours colours;  // of skin and hair
  std::string view;      // the side from which it is seen on the map
  bool lashes = false;
  stage::Colour dye{};
  double dyed = 0;
};

class Wardrobe {
 public:
  explicit Wardrobe(const Wearer& wearer) : wearer(wearer) {}
  void putOn(const std::string& look, const std::string& flairPlace = "flair1");

  struct Worn {
    std::string shape, slot;
    const svg::Element* art;
    std::shared_ptr<const svg::Dress> dress;
    int icon = 0;  // number of the item in the hand; 0: any other piece
    void draw(svg::Sketch& sketch) const;
  };
  const std::vector<Worn>& all() const { return worn; }
  bool fills(std::string_view slot) const;
  bool hides(std::string_view part) const { return hidden.contains(part); }
  void draw(svg::Sketch& sketch, std::string_view slot) const;

 private:
  const Wearer& wearer;
  std::vector<Worn> worn;
  std::set<std::string, std::less<>> hidden;
};

// Whether anything to put on is called that, if only seen from one side.
bool isShape(const std::string& name);

// A look without a wearer, drawn about its own origin.
stage::Picture pieceAlone(const std::string& look);

// A table's rows by their first `cells` cells, joined by blanks. The table is never freed.
using Index = std::map<std::string, const data::Table::Row*, std::less<>>;
Index indexed(const std::string& file, int cells = 1);

}  // namespace anim
