#include "data/lists.h"

#include <map>

namespace data {

static const std::map<std::string_view, std::vector<Piece>>& all() {
  static const auto lists = [] {
    std::map<std::string_view, std::vector<Piece>> result;
    std::vector<Piece>* current = nullptr;
    for (auto& line : lines("lists.txt")) {
      if (!line.indent) {
        if (result.count(line.text)) line.wrong("the list " + std::string(line.text) + " stands here twice");
        current = &result[line.text];
        continue;
      }
      if (!current) continue;
      for (auto& key : line.words()) current->push_back(key == "-" ? key.part({}) : key);
    }
    return result;
  }();
  return lists;
}

bool hasList(std::string_view name) { return all().count(name); }

const std::vector<Piece>& list(std::string_view name) {
  static const std::vector<Piece> none;
  auto found = all().find(name);
  if (found != all().end()) return found->second;
  mistake("lists.txt", 1, "there is no list " + std::string(name));
  return none;
}

}  // namespace data
