#include "state/events.h"

#include <algorithm>

#include "anim/script_player.h"
#include "battle/facts.h"
#include "data/lists.h"
#include "stage/log.h"

namespace Events {

std::vector<Event> ALL_EVENTS;

namespace {
void load() {
  if (!ALL_EVENTS.empty()) return;
  for (auto& name : data::list("ALL_EVENTS")) ALL_EVENTS.push_back({std::string(name.text), 0});
}

Event* search(std::string_view name) {
  load();
  auto found =
      std::find_if(ALL_EVENTS.begin(), ALL_EVENTS.end(), [&](const Event& event) { return event.name == name; });
  return found == ALL_EVENTS.end() ? nullptr : &*found;
}

Event& find(const std::string& name) {
  static Event unknown;
  if (Event* event = search(name)) return *event;
  stage::log("no event of the story is called ", name);
  unknown = {name, 0};
  return unknown;
}

class Victory : public ScriptPlayer {
 public:
  void run(const Script& script) { play(script); }

 private:
  double answer(const Ask& ask) override { return battleFact(ask, nullptr, nullptr); }
  void perform(const Step& step) override {
    performCommon(step, [&](std::size_t i, double otherwise) { return value(step, i, otherwise); });
  }
};
}  // namespace

bool isKnown(std::string_view name) { return search(name); }

void init() {
  load();
  for (Event& event : ALL_EVENTS) event.quantity = 0;
}

bool happened(const std::string& name) { return find(name).quantity > 0; }
void happen(const std::string& name, int quantity) { find(name).quantity = quantity; }

void run(const Script& script) { Victory().run(script); }

}  // namespace Events
