// What has happened in the story, by name ("GOLEM_DEFEATED"), and what a victory brings.
#pragma once
#include <string>
#include <vector>

#include "data/foe_kinds.h"

struct Event {
  std::string name;
  int quantity = 0;  // 0: not yet
};

namespace Events {

// In the order in which saves hold them. They stand in content/lists.txt.
extern std::vector<Event> ALL_EVENTS;

void init();
bool isKnown(std::string_view name);
bool happened(const std::string& name);
void happen(const std::string& name, int quantity = 1);

// Carries out what a foe's kind tells of the time after its defeat.
void celebrate(const FoeKind& kind, const Script& script);

}  // namespace Events
