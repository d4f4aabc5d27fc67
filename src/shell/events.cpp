#include "shell/events.h"

#include <algorithm>

#include "anim/script_player.h"
#include "battle/facts.h"
#include "data/spells.h"

namespace Events {

std::vector<Event> ALL_EVENTS;

namespace {
Event& find(const std::string& name) {
  auto found = std::find_if(ALL_EVENTS.begin(), ALL_EVENTS.end(), [&](const Event& event) { return event.name == name; });
  if (found != ALL_EVENTS.end()) return *found;
  ALL_EVENTS.push_back({name, 0});
  return ALL_EVENTS.back();
}

class Victory : public ScriptPlayer {
 public:
  void celebrate(const Script& script) { play(script); }

 private:
  double answer(const Ask& ask) override { return battleFact(ask, nullptr, nullptr); }
  void perform(const Step& step) override {
    performCommon(step, [&](std::size_t i, double otherwise) { return value(step, i, otherwise); });
  }
};
}  // namespace

void init() {
  for (Event& event : ALL_EVENTS) event.quantity = 0;
}

bool happened(const std::string& name) { return find(name).quantity > 0; }
void happen(const std::string& name, int quantity) { find(name).quantity = quantity; }

void celebrate(const FoeKind&, const Script& script) { Victory().celebrate(script); }

}  // namespace Events
