// Sentences that are put together from texts with names in braces: "May cast {SPELL} with certain skills."
#pragma once
#include "data/identifiers.h"
#include "data/texts.h"

namespace data {

struct Part {
  std::string_view name;
  std::string text;
};
// {SPELL} becomes the text of that name, {lower SPELL} the same in small letters.
std::string sentence(const std::string& pattern, std::initializer_list<Part> parts);

// Parts of a sentence that names an element. join() stands between element and noun in German: nothing in
// "Feuerattacke", an s in "Explosionsattacke", a blank after adjectives. article() is French: "d'eau", "de feu".
std::string elementName(Element::Id, int language);
std::string join(Element::Id);
std::string article(Element::Id);

}  // namespace data
