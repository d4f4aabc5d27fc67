#include "data/medals.h"

#include "data/records.h"

namespace Medals {

std::vector<Medal*> MEDALS, MEDALS_DISPLAY;

static data::Records<Medal>& records() {
  static data::Records<Medal> medals("medals.tsv", "medal", [](Medal& medal, auto& row) {
    medal.id = row.key().text;
    auto key = "medal." + std::string(medal.id);
    medal.name = texts(key + ".name", row.key());
    medal.description = texts(key + ".d1", row.key());
    medal.icon = row["icon"].whole();
    medal.value = row["value"].whole();
    medal.epic = row["ace"] == "epic";
    medal.acable = row["ace"] == "yes";
  });
  return medals;
}

void load() {
  if (!MEDALS.empty()) return;
  for (auto& medal : records().all) {
    medal.ID = int(MEDALS.size());
    MEDALS.push_back(&medal);
  }
  MEDALS_DISPLAY = records().list("MEDALS_DISPLAY");
}

Medal* find(std::string_view id) { return records().find(id); }

}  // namespace Medals
