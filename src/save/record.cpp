#include "save/record.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "battle/battle.h"
#include "battle/player.h"
#include "battle/speech.h"
#include "data/constants.h"
#include "data/equips.h"
#include "data/foe_kinds.h"
#include "data/items.h"
#include "data/spells.h"
#include "state/events.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/map_data.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/npcs.h"
#include "world/things.h"

using stage::Json;

namespace SaveData {
namespace {

constexpr int mostCounted = moneyMax, mostLevel = 99;  // the limit of every count, low enough to add to it

// Walks a record from its first value to its last. The same code writes, tests and takes each value, so that the three
// can't disagree.
class Pass {
 public:
  enum Kind { WRITE, TEST, TAKE } kind;
  explicit Pass(Kind kind) : kind(kind) {}
  int faults = 0;

  // The value under this key.
  template <class Run>
  void key(Json& record, std::string_view name, Run run) {
    Json value = kind == WRITE ? Json() : record[name];
    run(value);
    if (kind == WRITE) record.set(name, std::move(value));
  }
  // An array of `count` values. A shorter one comes from an older version of the game: what is missing counts as null.
  template <class Each>
  void list(Json& value, std::size_t count, Each each) {
    if (kind == WRITE) value = Json::array();
    else if (!value.isArray() || value.size() > count) ++faults;
    for (std::size_t i = 0; i < count; ++i) {
      Json entry = kind == WRITE || !value.isArray() ? Json() : value.at(i);
      each(i, entry);
      if (kind == WRITE) value.add(std::move(entry));
    }
  }

  template <class Number>
  void number(Json& value, Number& live, double least, double most, double missing) {
    if (kind == WRITE) {
      value = live;
      return;
    }
    const double read = value.number(missing);
    const bool allowed = read >= least && read <= most && (!std::is_integral_v<Number> || read == std::floor(read));
    if (!value.isNull() && !(value.isNumber() && allowed)) ++faults;
    if (kind == TAKE) live = Number(std::clamp(read, least, most));
  }
  template <class Flag>
  void flag(Json& value, Flag&& live, bool missing = false) {
    if (kind == WRITE) {
      value = bool(live);
      return;
    }
    if (!value.isBool() && !value.isNull()) ++faults;
    if (kind == TAKE) live = value.truth(missing);
  }
  // [x, y]
  void cell(Json& value, Cell& live) {
    list(value, 2,
         [&](std::size_t i, Json& one) { number(one, i ? live.y : live.x, 0, i ? ROWS - 1 : COLUMNS - 1, 0); });
  }

  // Marks by number: {"3": 2, "5": 1}. `known` tells whether there is such a number.
  template <class Value, class Known, class Each>
  void numbered(Json& value, std::map<int, Value>& live, Known known, Each each) {
    if (kind == WRITE) {
      value = Json::object();
      for (auto& [number, mark] : live) {
        Json entry;
        each(entry, mark);
        value.set(std::to_string(number), std::move(entry));
      }
      return;
    }
    if (kind == TAKE) live.clear();
    if (!value.isObject()) {
      ++faults;
      return;
    }
    for (std::size_t i = 0; i < value.size(); ++i) {
      const std::string& name = value.names()[i];
      int number = std::atoi(name.substr(0, 6).c_str());
      if (std::to_string(number) != name || !known(number)) {
        ++faults;
        continue;
      }
      Json entry = value.at(i);
      Value nowhere{};
      each(entry, kind == TAKE ? live[number] : nowhere);
    }
  }
};

bool isScreen(int number) { return Screens::all().count(number); }
bool isThing(int number) { return number >= 0 && number < 2000; }  // switch 1084 stands on screen 108

void marks(Pass& pass, Json& value, FieldState::Marks& live) {
  pass.numbered(value, live, isScreen, [&](Json& screen, std::map<int, int>& there) {
    pass.numbered(screen, there, isThing, [&](Json& mark, int& state) { pass.number(mark, state, 1, 3, 0); });
  });
}

// Ten places by the blocks' numbers, null for none.
void blocks(Pass& pass, Json& value, std::map<int, Cell>& live) {
  if (pass.kind == Pass::TAKE) live.clear();
  pass.list(value, 10, [&](std::size_t i, Json& block) {
    if (pass.kind == Pass::WRITE ? !live.count(int(i)) : block.isNull()) return;
    Cell nowhere;
    pass.cell(block, pass.kind == Pass::TEST ? nowhere : live[int(i)]);
  });
}

std::map<int, Cell> presentBlocks() {
  std::map<int, Cell> there;
  if (const Maps* field = Game::maps.get())
    for (auto& thing : field->objectData)
      if (dynamic_cast<const PushBlock*>(thing.get()) && thing->number < 10) there[thing->number] = thing->cell;
  return there;
}

void field(Pass& pass, Json& record) {
  pass.key(record, "mapData", [&](Json& value) {
    constexpr Cell first{Constants::MAP_X, Constants::MAP_Y};
    Cell screen = first, hero{Constants::PLAYER_X, Constants::PLAYER_Y};
    if (const Maps* maps = Game::maps.get(); maps && maps->player) {
      screen = {maps->mapX, maps->mapY};
      hero = maps->player->cell;
    } else if (Game::tempSave.size() == 4) {
      screen = {Game::tempSave[0], Game::tempSave[1]};
      hero = {Game::tempSave[2], Game::tempSave[3]};
    }
    // A hero who is walking off the screen stands outside its grid.
    hero = {std::clamp(hero.x, 0, COLUMNS - 1), std::clamp(hero.y, 0, ROWS - 1)};
    pass.list(value, 19, [&](std::size_t i, Json& entry) {
      switch (i) {
        case 0:
          return pass.number(entry, screen.x, 0, 99, 1);
        case 1:
          if (pass.kind != Pass::WRITE && !Screens::at({value.at(0).whole(), value.at(1).whole()})) ++pass.faults;
          return pass.number(entry, screen.y, 0, 99, 6);
        case 2:
          return pass.number(entry, hero.x, 0, COLUMNS - 1, Constants::PLAYER_X);
        case 3:
          return pass.number(entry, hero.y, 0, ROWS - 1, Constants::PLAYER_Y);
        case 4:
          return pass.numbered(entry, FieldState::blockData, isScreen,
                               [&](Json& one, std::map<int, Cell>& live) { blocks(pass, one, live); });
        case 5:
          return marks(pass, entry, FieldState::bushData);
        case 6:
          return marks(pass, entry, FieldState::chestData);
        case 7:
          return marks(pass, entry, FieldState::foeData);
        case 8:
          return marks(pass, entry, FieldState::keyData);
        case 9:
          return marks(pass, entry, FieldState::ladderData);
        case 10:
          return pass.list(entry, FieldState::mapVisits.size(), [&](std::size_t y, Json& row) {
            auto& live = FieldState::mapVisits[y];
            pass.list(row, live.size(), [&](std::size_t x, Json& visit) { pass.flag(visit, live[x]); });
          });
        case 11:
          return marks(pass, entry, FieldState::rockData);
        case 12:
          return marks(pass, entry, FieldState::sceneData);
        case 13:
          return pass.numbered(entry, FieldState::switchData, isThing,
                               [&](Json& one, bool& on) { pass.flag(one, on); });
        case 14:
          return marks(pass, entry, FieldState::torchData);
        case 15:
          return pass.list(entry, FieldState::warpData.size(),
                           [&](std::size_t n, Json& open) { pass.flag(open, FieldState::warpData[n]); });
        case 16:
          return pass.flag(entry, FieldState::inCave);
        default: {
          auto& tips = i == 17 ? MapMenu::tipCompleteFlag : MapMenu::tipStartFlag;
          pass.list(entry, tips.size(), [&](std::size_t n, Json& tip) { pass.flag(tip, tips[n]); });
        }
      }
    });
    if (pass.kind != Pass::TAKE) return;
    if (!Screens::at(screen)) screen = first;
    Game::tempSave = {screen.x, screen.y, hero.x, hero.y};  // Maps::script() starts there
  });
}

// ---------------------------------------------------------------- heroes

// A hero's entry in the record. giveTo() raises the hero to it, level by level.
struct Hero {
  int level = 1, AP = 0;
  double EXP = 0, limit = 0;
  std::array<double, Buff::BUFFS.size()> bonus;
  std::array<Equip*, 6> worn;
  std::vector<int> sub, limits;  // places in BONUS_SKILLS
};

Hero entryOf(const Player& player) {
  Hero hero{.level = int(player.level),
            .AP = player.AP,
            .EXP = player.EXP,
            .limit = player.limit,
            .bonus{},
            .worn = player.worn(),
            .sub{},
            .limits{}};
  for (std::size_t i = 0; i < hero.bonus.size(); ++i) hero.bonus[i] = player.bonus[Buff::BUFFS[i]];
  for (std::size_t i = 0; i < player.skillsSub.size(); ++i)
    if (player.skillsSub[i]) hero.sub.push_back(int(i));
  for (std::size_t i = 3; i < player.skillsLimit.size(); ++i)
    if (player.skillsLimit[i]) hero.limits.push_back(int(i) - 3);
  return hero;
}

void giveTo(Player& player, const Hero& hero) {
  while (player.level < hero.level) {
    player.EXP = player.EXPnext;
    player.levelUp();
  }
  for (std::size_t i = 0; i < hero.bonus.size(); ++i) player.bonus[Buff::BUFFS[i]] = hero.bonus[i];
  player.limit = hero.limit;
  std::tie(player.weapon, player.armor, player.hat, player.flair1, player.flair2, player.flair3) =
      std::tuple_cat(hero.worn);
  player.EXP = std::min(hero.EXP, player.EXPnext - 1);
  player.AP = hero.AP;
  player.skillsSub.clear();
  player.skillsLimit.resize(std::min<std::size_t>(player.skillsLimit.size(), 3));
  for (auto* places : {&hero.sub, &hero.limits})
    for (int place : *places) Spells::placeBonusSpell(player, place);
  player.setEquipGraphics();
  player.setHPMP();
}

// A worn piece, by its index in ALL_EQUIPS. One that is unknown or doesn't fit is replaced by `usual`: the hero's first
// one, or the empty flair.
void piece(Pass& pass, Json& value, Equip*& live, Equip* usual) {
  if (pass.kind == Pass::WRITE) {
    value = (live ? live : usual)->ID;
    return;
  }
  live = nullptr;
  if (value.isNumber() && value.number() >= 0 && value.number() < double(Equips::ALL_EQUIPS.size()))
    live = Equips::ALL_EQUIPS[std::size_t(value.whole())];
  if (live && live->type == usual->type) return;
  ++pass.faults;
  live = usual;
}

// Places in BONUS_SKILLS, either of limit breaks or of the others.
void learnt(Pass& pass, Json& value, std::vector<int>& live, bool limits) {
  if (pass.kind == Pass::WRITE) {
    value = Json(live);
    return;
  }
  if (!value.isArray()) ++pass.faults;
  for (const Json& place : value) {
    bool known = place.isNumber() && place.number() >= 0 && place.number() < double(Spells::BONUS_SKILLS.size()) &&
                 place.number() == place.whole() &&
                 Spells::BONUS_SKILLS[std::size_t(place.whole())]->limitType() == limits &&
                 std::find(live.begin(), live.end(), place.whole()) == live.end();
    if (known) live.push_back(place.whole());
    else ++pass.faults;
  }
}

std::vector<Player*> party(Pass& pass, Json& record) {
  std::vector<Player*> members = Game::party;
  pass.key(record, "party", [&](Json& value) {
    if (pass.kind == Pass::WRITE) {
      value = Json::array();
      for (const Player* hero : members) value.add(hero->playerNo);
      return;
    }
    members.clear();
    for (const Json& number : value) {
      const int hero = number.whole();
      const bool known = number.isNumber() && number.number() == hero && hero >= 1 && hero <= 4;
      Player* player = known ? Players::PLAYERS[std::size_t(hero - 1)] : nullptr;
      if (player && std::find(members.begin(), members.end(), player) == members.end()) members.push_back(player);
      else ++pass.faults;
    }
    if (members.empty()) members = {Players::player4};
    if (pass.kind == Pass::TAKE) Game::party = members;
  });
  return members;
}

void entry(Pass& pass, Json& value, Hero& hero, const HeroRecord& first) {
  pass.list(value, 8, [&](std::size_t i, Json& part) {
    switch (i) {
      case 0:
        return pass.number(part, hero.level, 1, mostLevel, 1);
      case 1:
        return pass.list(part, hero.bonus.size(),
                         [&](std::size_t n, Json& one) { pass.number(one, hero.bonus[n], 1, 1e6, 100); });
      case 2:
        return pass.number(part, hero.limit, 0, 100, 0);
      case 3:
        return pass.list(part, 6, [&](std::size_t n, Json& one) {
          Equip* usual[] = {first.weapon, first.armor, first.hat};
          piece(pass, one, hero.worn[n], n < 3 ? usual[n] : Equips::empty);
        });
      case 4:
        return learnt(pass, part, hero.sub, false);
      case 5:
        return pass.number(part, hero.EXP, 0, std::floor(90 * std::pow(Constants::expGrowth, hero.level)), 0);
      case 6:
        return pass.number(part, hero.AP, 0, mostCounted, 0);
      case 7:
        return learnt(pass, part, hero.limits, true);
    }
  });
}

void heroes(Pass& pass, Json& record) {
  const std::vector<Player*> members = party(pass, record);
  pass.key(record, "playerData", [&](Json& value) {
    if (pass.kind != Pass::WRITE && value.size() != members.size()) ++pass.faults;
    pass.list(value, members.size(), [&](std::size_t i, Json& one) {
      Player& player = *members[i];
      Hero hero = pass.kind == Pass::WRITE ? entryOf(player) : Hero();
      // TEST reads the values, too: the limits of some depend on those before them.
      Pass own(pass.kind == Pass::TEST ? Pass::TAKE : pass.kind);
      entry(own, one, hero, Heroes::record(player.playerNo));
      pass.faults += own.faults;
      if (pass.kind == Pass::TAKE) giveTo(player, hero);
    });
  });
}

// ---------------------------------------------------------------- what the party has and knows

void cheats(Pass& pass, Json& record) {
  pass.key(record, "cheats", [&](Json& value) {
    if (pass.kind != Pass::WRITE && value.isNull()) return;
    pass.list(value, Options::cheats().size(),
              [&](std::size_t i, Json& on) { pass.flag(on, *Options::cheats()[i].flag); });
  });
}

void equips(Pass& pass, Json& record) {
  auto& pieces = Equips::ALL_EQUIPS;
  auto eachPiece = [&](std::string_view name, auto each) {
    pass.key(record, name, [&](Json& value) {
      pass.list(value, pieces.size(), [&](std::size_t i, Json& entry) {
        if (pieces[i]) each(*pieces[i], entry);
      });
    });
  };
  eachPiece("equipLevels", [&](Equip& piece, Json& value) { pass.number(value, piece.level, 1, piece.maxLevel(), 1); });
  eachPiece("equipOwnage", [&](Equip& piece, Json& value) { pass.flag(value, piece.owned); });
  eachPiece("equipUsage", [&](Equip& piece, Json& value) { pass.number(value, piece.uses, 0, mostCounted, 0); });
}

void townsfolk(Pass& pass, Json& record) {
  pass.key(record, "npcFlags", [&](Json& value) {
    pass.list(value, NPCs::ALL_NPCS.size(), [&](std::size_t i, Json& entry) {
      if (pass.kind != Pass::WRITE && entry.isNull()) return;
      pass.list(entry, 2, [&](std::size_t which, Json& flag) {
        pass.flag(flag, which ? NPCs::ALL_NPCS[i].flag2 : NPCs::ALL_NPCS[i].flag, !which);
      });
    });
  });
}

void items(Pass& pass, Json& record) {
  auto eachItem = [&](std::string_view name, std::vector<Item*>& all, int Item::*what) {
    pass.key(record, name, [&](Json& value) {
      pass.list(value, all.size(), [&](std::size_t i, Json& entry) {
        if (all[i]) pass.number(entry, all[i]->*what, 0, mostCounted, 0);
      });
    });
  };
  eachItem("itemQuantities", Items::ALL_ITEMS, &Item::quantity);
  eachItem("rareItemCosts", Items::RARE_FOOD_SHOP, &Item::purchased);
}

void spells(Pass& pass, Json& record) {
  auto eachSpell = [&](std::string_view name, auto each) {
    pass.key(record, name, [&](Json& value) {
      pass.list(value, Spells::ALL_SPELLS.size(),
                [&](std::size_t i, Json& entry) { each(*Spells::ALL_SPELLS[i], entry); });
    });
  };
  eachSpell("spellLevels",
            [&](Spell& spell, Json& value) { pass.number(value, spell.level, 0, std::max(1, spell.levels()), 0); });
  eachSpell("spellOwnage", [&](Spell& spell, Json& value) { pass.flag(value, spell.owned); });
  eachSpell("spellUsage", [&](Spell& spell, Json& value) { pass.number(value, spell.uses, 0, mostCounted, 0); });
}

void events(Pass& pass, Json& record) {
  pass.key(record, "eventData", [&](Json& value) {
    pass.list(value, Events::ALL_EVENTS.size(), [&](std::size_t i, Json& entry) {
      pass.number(entry, Events::ALL_EVENTS[i].quantity, 0, mostCounted, 0);
    });
  });
}

void spokenLines(Pass& pass, Json& record) {
  pass.key(record, "textFlags", [&](Json& value) {
    static constexpr Lines groups[] = {Lines::hits,   Lines::hits2, Lines::deaths, Lines::revives, Lines::eats,
                                       Lines::skills, Lines::foes,  Lines::hints,  Lines::god};
    if (pass.kind != Pass::WRITE && value.isNull()) return;
    pass.list(value, 16, [&](std::size_t i, Json& lines) {
      if (i >= std::size(groups)) {  // no longer used
        if (!lines.isNull()) ++pass.faults;
        return;
      }
      pass.list(lines, std::size_t(Text::count(groups[i])), [&](std::size_t line, Json& spoken) {
        bool said = Text::spoken(groups[i], int(line));
        pass.flag(spoken, said);
        if (pass.kind == Pass::TAKE) Text::setSpoken(groups[i], int(line), said);
      });
    });
  });
}

void scans(Pass& pass, Json& record) {
  pass.key(record, "scans", [&](Json& value) {
    if (pass.kind == Pass::WRITE) {
      value = Json(Foes::scannedFoes);
      return;
    }
    if (!value.isArray()) ++pass.faults;
    if (pass.kind == Pass::TAKE) Foes::scannedFoes.clear();
    for (const Json& name : value) {
      const FoeKind* kind =
          name.text().starts_with("foes::") ? Foes::find(std::string_view(name.text()).substr(6)) : nullptr;
      if (!kind) ++pass.faults;
      else if (pass.kind == Pass::TAKE) Foes::addScan(*kind);
    }
  });
}

constexpr double mostRandom = std::numeric_limits<unsigned>::max();
constexpr std::size_t mostSessions = 200;

// Writes or tests the sessions with the rest of the record. Only sessionsOf() takes them.
void past(Pass& pass, Json& record, std::vector<Session>& live) {
  pass.key(record, "sessions", [&](Json& value) {
    if (pass.kind != Pass::WRITE) {
      live.resize(std::min(value.size(), mostSessions));
      if (value.isNull()) return;  // an earlier version: see sessionsOf()
    }
    pass.list(value, live.size(), [&](std::size_t i, Json& session) {
      pass.list(session, 2, [&](std::size_t part, Json& entry) {
        if (part) pass.number(entry, live[i].end, 0, mostCounted, 0);
        else pass.number(entry, live[i].number, 0, mostRandom, 0);
      });
    });
  });
}

void statistics(Pass& pass, Json& record) {
  pass.key(record, "gameStats", [&](Json& value) {
    int* const counts[] = {&chestsOpened, &secretsFound, &stepsWalked, &foesDefeated, &playersWounded};
    pass.list(value, 7, [&](std::size_t i, Json& entry) {
      if (i < 5) pass.number(entry, *counts[i], i == 2 ? -3 : 0, mostCounted, 0);
      else if (i == 5) pass.number(entry, maxDamage, 0, std::numeric_limits<int>::max(), 0);
      else pass.number(entry, playTime, 0, mostCounted, 0);
    });
  });
  pass.key(record, "questNo", [&](Json& value) { pass.number(value, questNo, 1, 3, 1); });
  std::vector<Session> all = sessions;
  all.back().end = playTime;
  // The first one stands for the round. Those after it are forgotten first.
  if (all.size() > mostSessions) all.erase(all.begin() + 1, all.end() - (mostSessions - 1));
  past(pass, record, all);
  pass.key(record, "area",
           [&](Json& value) { pass.number(value, MapData::areaNo, 0, double(MapData::areas().size()), 0); });
}

void points(Pass& pass, Json& record) {
  pass.key(record, "misc", [&](Json& value) {
    pass.list(value, 4, [&](std::size_t i, Json& entry) {
      switch (i) {
        case 0:
          return pass.number(entry, Battle::SP, 0, 1e6, 0);
        case 1:
          return pass.number(entry, Battle::maxSP, 1, 1e6, Constants::spmStarting);
        case 2:
          return pass.number(entry, money, 0, moneyMax, 0);
        case 3:
          return pass.number(entry, summonPower, 0, 1e12, Constants::defaultSummonPower);
      }
    });
  });
}

// ---------------------------------------------------------------- the whole record

void go(Pass& pass, Json& record) {
  cheats(pass, record);
  equips(pass, record);
  townsfolk(pass, record);
  items(pass, record);
  spells(pass, record);
  field(pass, record);
  events(pass, record);
  spokenLines(pass, record);
  heroes(pass, record);
  if (pass.kind == Pass::TAKE) Spells::verifySkills();
  scans(pass, record);
  statistics(pass, record);
  points(pass, record);  // last, since raising the heroes changes them
}

}  // namespace

Json writeRecord(bool withBlocks) {
  Pass pass(Pass::WRITE);
  Json record = Json::object();
  if (withBlocks) {
    auto there = presentBlocks();
    pass.key(record, "blocks", [&](Json& value) { blocks(pass, value, there); });
  }
  go(pass, record);
  return record;
}

bool isComplete(const Json& record) {
  for (auto* key : {"equipLevels", "equipOwnage", "npcFlags", "itemQuantities", "rareItemCosts", "spellLevels",
                    "spellOwnage", "spellUsage", "mapData", "eventData", "scans", "gameStats", "misc"})
    if (!record[key].isArray()) return false;
  return record["party"].size() > 0 && record["playerData"].size() > 0;
}

static int readWith(Pass pass, Json record) {
  std::map<int, Cell> there;
  pass.key(record, "blocks", [&](Json& value) {
    if (!value.isNull()) blocks(pass, value, there);
  });
  // Saves without sessions are older than the layout of some screens. A cell outside fits none, so blocks start anew.
  if (!record.has("sessions"))
    for (auto& [number, cell] : there) cell = {-1, -1};
  if (pass.kind == Pass::TAKE) FieldState::blockDataLoad = there;
  go(pass, record);
  return pass.faults;
}

int countFaults(const Json& record) { return readWith(Pass(Pass::TEST), record); }
int takeRecord(const Json& record) { return readWith(Pass(Pass::TAKE), record); }

std::vector<Session> sessionsOf(const Json& record) {
  std::vector<Session> all;
  Pass pass(Pass::TAKE);
  Json known = Json::object({{"sessions", record["sessions"]}});
  past(pass, known, all);
  if (!all.empty()) return all;
  // Earlier versions wrote one number for each round, the first ones none.
  const int time = record["gameStats"].at(6).whole();
  Json story = record["story"];
  unsigned round = 0;
  pass.number(story, round, 0, mostRandom, time);
  // What they kept in a file by themselves was another attempt than what they went on saving.
  if (record["kept"].truth()) return {{round, 0}, {round + unsigned(time), time}};
  return {{round, time}};
}

Json copyOf(Json record) {
  std::vector<Session> all = sessionsOf(record);
  Pass pass(Pass::WRITE);
  past(pass, record, all);  // for a save of an earlier version
  record.set("kept", true);
  return record;
}

}  // namespace SaveData
