#include "battle/speech.h"

#include <algorithm>
#include <array>
#include <set>
#include <vector>

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "battle/skills.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "data/heroes.h"
#include "data/reader.h"
#include "data/texts.h"
#include "interface/thing.h"
#include "stage/chance.h"
#include "state/game.h"

namespace Text {
namespace {

constexpr int GROUPS = int(Lines::eats) + 1;

struct Line {
  enum Who { nobody, hero, foe, caster, victim, bunny } who = nobody;
  int playerNo = 0;                   // a hero's line is only said while he is in the fight
  std::vector<const FoeKind*> kinds;  // a foe's line is said by one of these kinds
  bool spoken = false;
};

std::set<Lines> remarks;  // the groups of which own() has let a line be heard in this battle

std::string key(Lines group, int index) { return "line." + std::string(value(group)) + "." + std::to_string(index); }

void readSpeaker(const data::Piece& speaker, Line& line) {
  static constexpr std::pair<std::string_view, Line::Who> words[] = {
      {"-", Line::nobody}, {"caster", Line::caster}, {"victim", Line::victim}, {"bunny", Line::bunny}};
  for (auto& [word, who] : words)
    if (speaker == word) {
      line.who = who;
      return;
    }
  line.playerNo = Heroes::numberOf(speaker.text);
  if (line.playerNo) {
    line.who = Line::hero;
    return;
  }
  for (auto& name : speaker.split('|'))
    if (const FoeKind* kind = Foes::find(name.text)) {
      line.who = Line::foe;
      line.kinds.push_back(kind);
    } else {
      name.wrong("nobody is called " + std::string(name.text));
    }
}

std::array<std::vector<Line>, GROUPS>& lines() {
  static auto all = [] {
    std::array<std::vector<Line>, GROUPS> read;
    for (auto& row : data::Table("speakers.tsv")) {
      for (int group = 0; group < GROUPS; ++group) {
        if (value(Lines(group)) != row.key().text) continue;
        auto& there = read[group];
        std::size_t index = std::size_t(row["index"].whole());
        if (there.size() <= index) there.resize(index + 1);
        readSpeaker(row["speaker"], there[index]);
      }
    }
    return read;
  }();
  return all;
}

Line* find(Lines group, int index) {
  auto& there = lines()[int(group)];
  return index >= 0 && index < int(there.size()) ? &there[index] : nullptr;
}

// A fallen hero sleeps, and makes no remarks about foes.
bool canSay(int hero, Lines group) {
  return std::any_of(Battle::players.begin(), Battle::players.end(),
                     [&](const Player* one) { return one->playerNo == hero && !(one->dead && group == Lines::foes); });
}

Speaker speakerOf(Target* who) {
  if (!who) return {};
  if (who->isPlayer) return {dressedHero(static_cast<Player*>(who)->playerNo), nameOf(who), true};
  if (who->graphic) return {who->graphic->body(false).figure, nameOf(who)};
  return {anim::Figure::foe(who->graphicType, who->monster), nameOf(who)};
}

// The acting foe if it is of one of these kinds, else the first such foe in the battle, else one that isn't there: a
// voice from a bush or from inside a machine.
Speaker speakerOf(const std::vector<const FoeKind*>& kinds) {
  Foe* there = nullptr;
  auto consider = [&](Target* who) {
    auto* foe = who && !who->isPlayer ? static_cast<Foe*>(who) : nullptr;
    if (!there && foe && std::find(kinds.begin(), kinds.end(), &foe->kind) != kinds.end()) there = foe;
  };
  consider(Skills::user);
  for (Foe* foe : Battle::foes) consider(foe);
  const FoeKind& kind = there ? there->kind : *kinds.front();
  Speaker speaker = speakerOf(there);
  if (!there) speaker = {anim::Figure::foe(std::string(kind.clip->name.text()), kind.firstVariant), nameOf(&kind)};
  // Some speakers, such as the cat gods, have another name here than in the bestiary.
  const std::string own = "speaker." + std::string(kind.name.text());
  if (hasText(own) && !(there && there->nameless)) speaker.name = text(own);
  return speaker;
}

Speaker speakerOf(const Line& line) {
  switch (line.who) {
    case Line::hero:
      return speakerOf(Players::PLAYERS[std::size_t(line.playerNo - 1)]);
    case Line::foe:
      return speakerOf(line.kinds);
    case Line::caster:
      return speakerOf(Skills::user);
    case Line::victim:
      return speakerOf(Battle::selectedTarget);
    case Line::bunny:
      return {anim::Figure::animal("Bunny"), ""};
    default:
      return {};
  }
}

}  // namespace

bool speech(Lines group, int index) {
  lastSaid = false;
  Line* line = find(group, index);
  if (!line || line->spoken || !Battle::menu || Game::mode != Game::BATTLE) return false;
  const std::string& words = text(key(group, index));
  if (words.empty() || words == "-" || (line->playerNo && !canSay(line->playerNo, group))) return false;
  line->spoken = true;
  Battle::menu->say(words, speakerOf(*line));
  lastSaid = true;
  return true;
}

void beginBattle() { remarks.clear(); }

void own(Lines group, int playerNo) {
  if (remarks.contains(group)) return;
  auto& there = lines()[int(group)];
  std::vector<int> left;
  for (int i = 0; i < int(there.size()); ++i)
    if (there[i].playerNo == playerNo && !there[i].spoken) left.push_back(i);
  if (!left.empty() && speech(group, left[stage::looks.below(int(left.size()))])) remarks.insert(group);
}

bool spoken(Lines group, int index) {
  const Line* line = find(group, index);
  return line && line->spoken;
}
void setSpoken(Lines group, int index, bool spoken) {
  if (Line* line = find(group, index)) line->spoken = spoken;
}
int count(Lines group) { return int(lines()[int(group)].size()); }
void resetText() {
  for (auto& group : lines())
    for (Line& line : group) line.spoken = false;
}

}  // namespace Text

Speaker foeThatSays(std::string& line) {
  for (const FoeKind& kind : Foes::kinds()) {
    const std::string own = "speaker." + std::string(kind.name.text());
    const std::string& name = hasText(own) ? text(own) : kind.fname[std::size_t(language())];
    if (name.empty() || line.compare(0, name.size(), name)) continue;
    for (std::string_view colon : {"：", "\u00a0: ", " : ", ": "}) {
      if (line.compare(name.size(), colon.size(), colon)) continue;
      Speaker speaker{anim::Figure::foe(std::string(kind.clip->name.text()), kind.firstVariant), name};
      line.erase(0, name.size() + colon.size());
      return speaker;
    }
  }
  return {};
}
