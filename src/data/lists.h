// The lists of content/lists.txt: which records stand together, and in which order.
#pragma once
#include "data/reader.h"

namespace data {

// The keys of a list; an empty key for an empty place. A mistake if there is no such list.
const std::vector<Piece>& list(std::string_view name);
bool hasList(std::string_view name);

}  // namespace data
