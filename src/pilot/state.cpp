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

const std::map<std::string, std::string (*)()>& names() {
  static const std::map<std::string, std::string (*)()> all{
      {"Game.mode", [] { return write(Game::mode); }},
      {"Game.mapNo", [] { return write(double(Game::mapNo)); }},
      {"Game.battleNo", [] { return write(double(Game::battleNo)); }},
      {"Game.win", [] { return write(Game::win); }},
      {"Game.party", [] { return write(double(Game::party.size())); }},
      {"Maps.x", [] { return write(double(Game::maps && Game::maps->player ? Game::maps->player->cell.x : -1)); }},
      {"Maps.y", [] { return write(double(Game::maps && Game::maps->player ? Game::maps->player->cell.y : -1)); }},
      {"Maps.screen", [] { return write(double(Game::maps ? Game::maps->screenNo() : 0)); }},
      {"Maps.busy", [] { return write(double(Game::maps ? Game::maps->busy : 0)); }},
      {"Maps.facing",
       [] { return write(Game::maps && Game::maps->player ? Game::maps->player->facing : std::string()); }},
      {"Maps.talking", [] { return write(Game::maps && Game::maps->menu.isTalking()); }},
      {"SaveData.money", [] { return write(double(SaveData::money)); }},
      {"SaveData.playTime", [] { return write(double(SaveData::playTime)); }},
      {"SaveData.questNo", [] { return write(double(SaveData::questNo)); }},
      {"SaveData.foesDefeated", [] { return write(double(SaveData::foesDefeated)); }},
      {"SaveData.inGame", [] { return write(SaveData::inGame); }},
      {"Battle.wave", [] { return write(double(Battle::wave)); }},
      {"Battle.turnPhase", [] { return write(double(Battle::turnPhase)); }},
      {"Battle.end", [] { return write(Battle::end); }},
      {"Battle.SP", [] { return write(double(Battle::SP)); }},
      {"Battle.foes", [] { return write(double(Battle::foeCount())); }},
      {"Battle.heroes", [] { return write(double(Battle::playerCount())); }},
      {"Battle.turnStarted", [] { return write(Battle::menu && Battle::menu->turnStarted); }},
      {"Battle.speaking", [] { return write(Battle::menu && Battle::menu->speaking()); }},
      {"Options.sound", [] { return write(double(Options::sound)); }},
      {"Options.music", [] { return write(double(Options::music)); }},
      {"Options.language", [] { return write(double(language())); }},
      {"Options.difficulty", [] { return write(double(Options::difficulty)); }},
      {"Overlay.panel",
       [] { return write(VerifyPanels::Instance ? std::string(VerifyPanels::Instance->currentLabel()) : "none"); }},
      {"music", [] { return write(stage::musicPlaying()); }},
      {"log", [] { return write(double(stage::logCount())); }},
      {"ticks", [] { return write(double(stage::ticks())); }},
  };
  return all;
}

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
