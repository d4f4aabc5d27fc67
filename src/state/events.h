// Story events by name ("GOLEM_DEFEATED"), and the scripts that run after a victory.
#pragma once
#include <string>
#include <vector>

#include "data/script.h"

struct Event {
  std::string name;
  int quantity = 0;  // 0: not yet
};

namespace Events {

// From content/lists.txt. Saves store the quantities in this order.
extern std::vector<Event> ALL_EVENTS;

void init();
bool isKnown(std::string_view name);
bool happened(const std::string& name);
void happen(const std::string& name, int quantity = 1);

// Runs a script that a FoeKind has for the time after its defeat (`victory`, `also`).
void run(const Script& script);

}  // namespace Events
