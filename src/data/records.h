// What the catalogues have in common: records that live as long as the program and are found by their key.
#pragma once
#include <string_view>
#include <unordered_map>
#include <vector>

#include "data/lists.h"
#include "data/reader.h"
#include "stage/log.h"

namespace data {

template <class Record>
class Records {
 public:
  // Makes a record for each row of the file; read(record, row) fills it.
  template <class Read>
  Records(const char* file, const char* what, Read read) : file(file), what(what) {
    Table table(file);
    all.resize(table.size());
    auto* record = all.data();
    for (auto& row : table) {
      if (!byKey.emplace(row.key().text, record).second)
        row.key().wrong("this " + std::string(what) + " stands here twice");
      read(*record++, row);
    }
  }

  // Null, and a line in the log, if there is none.
  Record* find(std::string_view key) const {
    auto found = byKey.find(key);
    if (found != byKey.end()) return found->second;
    stage::log("no ", what, " ", key);
    return nullptr;
  }
  // The same for a key in content: reports an unknown one at its line.
  Record* find(const Piece& key) const {
    auto found = byKey.find(key.text);
    if (found != byKey.end()) return found->second;
    key.wrong("there is no " + std::string(what) + " " + std::string(key.text));
    return nullptr;
  }
  std::vector<Record*> list(std::string_view name) const {
    std::vector<Record*> result;
    for (auto& key : data::list(name))
      if (key.empty()) result.push_back(nullptr);
      else if (auto* record = find(key)) result.push_back(record);
    return result;
  }
  // Fills in the records that the game's rules ask for by name.
  void name(std::initializer_list<std::pair<std::string_view, Record**>> places) const {
    for (auto& [key, place] : places)
      if (auto found = byKey.find(key); found != byKey.end()) *place = found->second;
      else mistake(file, 1, "the game needs the " + std::string(what) + " " + std::string(key));
  }

  std::vector<Record> all;

 private:
  std::string_view file, what;
  std::unordered_map<std::string_view, Record*> byKey;
};

// A cell that names a statistic, status ...; a mistake if there is no such thing.
template <class Id>
Id identifier(const Piece& cell, Id ifEmpty) {
  if (!cell.empty() && !find(cell.text, ifEmpty)) cell.wrong("what is \"" + std::string(cell.text) + "\"?");
  return ifEmpty;
}

}  // namespace data
