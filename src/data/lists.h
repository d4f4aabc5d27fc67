// The lists of content/lists.txt: which records stand together, and in which order.
#pragma once
#include "data/reader.h"

namespace data {

// The keys of a list; an empty key for an empty place. A mistake if there is no such list.
const std::vector<Piece>& list(std::string_view name);

// The records of a list, found by find(key); null for an empty place.
template <class Record, class Find>
std::vector<Record*> records(std::string_view name, Find find) {
  std::vector<Record*> result;
  for (auto& key : list(name)) {
    Record* record = key.empty() ? nullptr : find(key.text);
    if (!key.empty() && !record) key.wrong("there is no " + std::string(key.text));
    if (key.empty() || record) result.push_back(record);
  }
  return result;
}

}  // namespace data
