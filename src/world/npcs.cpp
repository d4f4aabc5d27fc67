#include "world/npcs.h"

#include <algorithm>

#include "data/items.h"
#include "data/texts.h"
#include "stage/log.h"
#include "state/events.h"
#include "state/medals.h"
#include "world/screen.h"

Goods NPC::wanted() const {
  Goods goods;
  for (auto [item, count] : quest) goods.push_back({.item = item, .count = count});
  return goods;
}

bool NPC::happened() const { return !event.empty() && Events::happened(event); }

std::string NPC::sign() {
  if (!flag) return "";
  if (happened() || (flag2 && checkQuest(false))) return "!";
  return flag2 ? "..." : "";
}

bool NPC::checkQuest(bool take) {
  if (quest.empty()) return false;
  for (auto [item, count] : quest)
    if (item->quantity < count) return false;
  if (take)
    for (auto [item, count] : quest) item->quantity -= count;
  return true;
}

namespace NPCs {

std::deque<NPC> ALL_NPCS;
std::vector<NPC*> questList;

static void readPeople() {
  for (auto& line : data::lines("townsfolk.txt")) {
    auto words = line.words();
    if (line.indent == 0) {
      NPC& npc = ALL_NPCS.emplace_back();
      npc.key = words[0].text;
      npc.line = line;
      continue;
    }
    if (ALL_NPCS.empty()) continue;
    NPC& npc = ALL_NPCS.back();
    std::vector<data::Piece> rest(words.begin() + 1, words.end());
    if (words[0] == "wants") {
      for (auto& good : readGoods(rest))
        if (good.item) npc.quest.emplace_back(good.item, good.count);
        else line.wrong("only items can be wanted");
    } else if (words[0] == "gives") {
      npc.rewards = readGoods(rest);
    } else if (words[0] == "after") {
      npc.event = words.at(1).text;
    } else {
      line.wrong("people want, give or change after something");
    }
  }
}

static void findTexts(NPC& npc) {
  npc.name = texts("person." + npc.key + ".name", npc.line);
  auto page = [&](const std::string& what) { return Page{"person." + npc.key + '.' + what, 0, 0}; };
  if (npc.quest.empty()) {
    npc.dialogue = {page("1")};
    for (int i = 2; hasText(page(std::to_string(i)).text); ++i) npc.dialogue.push_back(page(std::to_string(i)));
    if (!npc.event.empty()) npc.dialogue2 = {page("after")};
  } else {
    npc.dialogue = {page("asks")};
    npc.dialogue2 = {page("reminds"), page("thanks"), page("after")};
  }
  for (auto* pages : {&npc.dialogue, &npc.dialogue2})
    for (auto& one : *pages)
      if (!hasText(one.text)) reportMissing(one.text, npc.line);
}

void load() {
  if (!ALL_NPCS.empty()) return;
  readPeople();
  for (auto& [number, screen] : Screens::all())
    for (auto& thing : screen.things)
      for (NPC& npc : ALL_NPCS)
        if (thing.kind == "npc" && thing.word(0) == npc.key && hasText(screen.name)) npc.location = screen.title();
  for (NPC& npc : ALL_NPCS) {
    findTexts(npc);
    if (!npc.quest.empty()) questList.push_back(&npc);
  }
}

static NPC* search(std::string_view key) {
  load();
  auto found = std::find_if(ALL_NPCS.begin(), ALL_NPCS.end(), [&](auto& npc) { return npc.key == key; });
  return found == ALL_NPCS.end() ? nullptr : &*found;
}
bool isKnown(std::string_view key) { return search(key); }

NPC* find(std::string_view key) {
  if (NPC* npc = search(key)) return npc;
  stage::log("nobody is called ", std::string(key));
  return nullptr;
}

void init() {
  load();
  for (NPC& npc : ALL_NPCS) npc.init();
}

void countQuests() {
  auto done = std::count_if(questList.begin(), questList.end(), [](NPC* npc) { return !npc->flag; });
  if (done >= 10) Medals::unlock("NPChelper");
  if (done >= 20) Medals::unlock("NPCservant");
  if (done >= 30) Medals::unlock("NPChero");
}

}  // namespace NPCs
