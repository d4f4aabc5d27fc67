#include "pilot/state.h"

#include <map>

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/medals.h"
#include "data/spells.h"
#include "services/overlay.h"
#include "stage/log.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/events.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"

namespace pilot {
namespace {

std::string write(const std::string& value) { return value; }
std::string write(bool value) { return value ? "true" : "false"; }
std::string write(double value) {
  std::string text = std::to_string(value);
  while (text.back() == '0') text.pop_back();
  if (text.back() == '.') text.pop_back();
  return text;
}

#define STATE(name, value)            \
  {                                   \
    name, [] { return write(value); } \
  }
const std::map<std::string, std::string (*)()>& names() {
  static const std::map<std::string, std::string (*)()> all{
      STATE("Game.mode", Game::mode),
      STATE("Game.mapNo", double(Game::mapNo)),
      STATE("Game.battleNo", double(Game::battleNo)),
      STATE("Game.win", Game::win),
      STATE("Game.party", double(Game::party.size())),
      STATE("Maps.x", double(Game::maps && Game::maps->player ? Game::maps->player->cell.x : -1)),
      STATE("Maps.y", double(Game::maps && Game::maps->player ? Game::maps->player->cell.y : -1)),
      STATE("Maps.screen", double(Game::maps ? Game::maps->screenNo() : 0)),
      STATE("Maps.busy", double(Game::maps ? Game::maps->busy : 0)),
      STATE("Maps.facing", Game::maps && Game::maps->player ? Game::maps->player->facing : std::string()),
      STATE("Maps.talking", Game::maps && Game::maps->menu.isTalking()),
      STATE("SaveData.money", double(SaveData::money)),
      STATE("SaveData.playTime", double(SaveData::playTime)),
      STATE("SaveData.questNo", double(SaveData::questNo)),
      STATE("SaveData.foesDefeated", double(SaveData::foesDefeated)),
      STATE("SaveData.inGame", SaveData::inGame),
      STATE("Battle.wave", double(Battle::wave)),
      STATE("Battle.turnPhase", double(Battle::turnPhase)),
      STATE("Battle.end", Battle::end),
      STATE("Battle.SP", double(Battle::SP)),
      STATE("Battle.foes", double(Battle::foeCount())),
      STATE("Battle.heroes", double(Battle::playerCount())),
      STATE("Battle.turnStarted", Battle::menu && Battle::menu->turnStarted),
      STATE("Battle.speaking", Battle::menu && Battle::menu->speaking()),
      STATE("Options.sound", double(Options::sound)),
      STATE("Options.music", double(Options::music)),
      STATE("Options.language", double(language())),
      STATE("Options.difficulty", double(Options::difficulty)),
      STATE("Overlay.panel", VerifyPanels::Instance ? std::string(VerifyPanels::Instance->currentLabel()) : "none"),
      STATE("music", stage::musicPlaying()),
      STATE("log", double(stage::logCount())),
      STATE("ticks", double(stage::ticks())),
  };
  return all;
}
#undef STATE

std::optional<std::string> ofHero(const Player& hero, const std::string& what) {
  if (what == "level") return write(hero.level);
  if (what == "HP") return write(double(hero.realHP));
  if (what == "maxHP") return write(double(hero.maxHP));
  if (what == "MP") return write(double(hero.realMP));
  if (what == "maxMP") return write(double(hero.maxMP));
  if (what == "AP") return write(double(hero.AP));
  if (what == "EXP") return write(hero.EXP);
  if (what == "limit") return write(hero.limit);
  if (what == "dead") return write(hero.dead);
  if (what == "weapon") return std::string(hero.weapon ? hero.weapon->key : "");
  if (what == "hat") return std::string(hero.hat ? hero.hat->key : "");
  if (what == "armor") return std::string(hero.armor ? hero.armor->key : "");
  return {};
}

}  // namespace

std::string states() {
  std::string all;
  for (auto& [name, value] : names()) all += name + ' ';
  return all + "Vuza.HP Items.kiwi Equips.nimbus Spells.gust.level Events.OAK_DEFEATED Medals.art foe.0.HP";
}

std::optional<std::string> state(const std::string& name) {
  if (auto found = names().find(name); found != names().end()) return found->second();
  auto dot = name.find('.');
  if (dot == std::string::npos) return {};
  const std::string first = name.substr(0, dot), rest = name.substr(dot + 1);
  for (const Player* hero : Players::PLAYERS)
    if (hero && hero->graphicType == first) return ofHero(*hero, rest);
  dot = rest.find('.');
  const std::string second = rest.substr(0, dot), last = dot == std::string::npos ? "" : rest.substr(dot + 1);
  if (first == "Items")
    if (const Item* item = Items::find(second)) return write(double(item->quantity));
  if (first == "Equips")
    if (const Equip* piece = Equips::find(second))
      return last == "level" ? write(double(piece->level)) : write(piece->owned);
  if (first == "Spells")
    if (const Spell* spell = Spells::find(second))
      return last == "owned" ? write(spell->owned) : write(double(spell->level));
  if (first == "Events") return write(Events::happened(second));
  if (first == "Medals")
    if (const Medal* medal = Medals::find(second)) return write(medal->unlocked);
  if (first == "foe") {
    const std::size_t slot = std::size_t(std::atoi(second.c_str()));
    if (slot >= Battle::foes.size() || !Battle::foes[slot]) return "none";
    const Foe& foe = *Battle::foes[slot];
    if (last == "HP") return write(double(foe.realHP));
    return last == "level" ? write(foe.level) : std::string(foe.kind.name.text());
  }
  return {};
}

}  // namespace pilot
