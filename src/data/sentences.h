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

// The name of an element in a sentence of that language, with what joins it to its neighbours: German makes one word of
// "Feuer" and "attacke" (and needs an s in "Explosionsattacke") but keeps adjectives apart, French says "d'eau" and "de
// feu".
std::string elementName(Element::Id, int language);
std::string join(Element::Id);
std::string article(Element::Id);

}  // namespace data
