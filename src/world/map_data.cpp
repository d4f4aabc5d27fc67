#include "world/map_data.h"

#include <algorithm>

#include "battle/player.h"
#include "data/texts.h"
#include "interface/question.h"
#include "save/save_data.h"
#include "stage/log.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/bgm.h"
#include "state/debug.h"
#include "state/events.h"
#include "state/game.h"
#include "state/medals.h"
#include "world/dialogue.h"
#include "world/map_menu.h"
#include "world/maps.h"

namespace MapData {

// Saves hold the index (areaNo): add new areas at the end only.
const std::vector<Area>& areas() {
  static const std::vector<Area> all{{"town1", "GREENWOOD", "NOSTALGIA", nullptr, nullptr},
                                     {"ashwood", "ASHWOOD", "WESHDOOR_CONCERT", "enterashwood", nullptr},
                                     {"caverns", "CAVERNS", "CRYSTALIS_FANTASIA", "entercaverns", "OAK_DEFEATED"},
                                     {"town2", "WHITEFALL", "FIRST_SNOW", nullptr, nullptr},
                                     {"graveyard", "GRAVEYARD", "BLOODY_BLOODLUST", "entergraveyard", "GOLEM_DEFEATED"},
                                     {"factory", "PLANT", "DERELICT_FACTORY", "enterplant", nullptr},
                                     {"jungle", "JUNGLE", "FAERIE_BREEZE", "enterjungle", "PRAETORIAN_DEFEATED"},
                                     {"town3", "GOLDRENBRICK", "DUSTBLOWN_TRAVELS", nullptr, nullptr},
                                     {"temple", "TEMPLE", "OUTSIDE_BATTLEMENTS", "entertemple", nullptr},
                                     {"warp", "WARP", "ESTAVIUS_PIANO", nullptr, nullptr},
                                     {"extra", "EXTRA", "SILENCE", nullptr, nullptr}};
  return all;
}

void initMapVars() {
  for (auto& [number, screen] : Screens::all())
    for (auto& thing : screen.things)
      if (thing.kind == "ped" && !thing.says("empty")) FieldState::switchData[thing.whole(0)] = true;
}

// Tells the player when an autosave fails, once until one succeeds again: the disk may be full.
static void tellUnlessSaved(bool saved) {
  static bool told = false;
  if (!saved && !told && Game::maps) {
    stage::playSound("refused");
    Game::maps->menu.playScene({{"save.failed"}});
  }
  told = !saved;
}

static stage::Link<Question> asked;  // whether the autosave may be lost

void autosave() {
  static bool remind = false;  // the player has said no, and is told on the next screen what that means
  if (SaveData::saveGame("autosave", tellUnlessSaved) || !Game::maps) return;
  if (SaveData::mayReplace.has_value()) {
    if (std::exchange(remind, false)) Game::maps->menu.playScene({{"save.byHand"}});
    return;
  }
  auto answer = [](bool yes) {
    SaveData::mayReplace = yes;
    remind = !yes;
    if (yes) autosave();
    initScenes(*Game::maps);
  };
  Maps::keyIsDown.clear();  // a key that is still held would walk the hero on behind the question
  asked = Question::ask(
      Game::maps->menu, text("save.noRoom"), [answer] { answer(true); }, [answer] { answer(false); });
  asked->needsAim = true;  // whoever pages on after the last battle would else answer unread, and lose his victory
}

static void setArea(const MapScreen& screen, Maps& maps) {
  if (screen.border || screen.area == area) return;
  for (std::size_t i = 0; i < areas().size(); ++i) {
    const Area& entered = areas()[i];
    if (screen.area != entered.name) continue;
    areaNo = int(i) + 1;
    BGM::play(BGM::track(entered.music));
    if (entered.medal && (!entered.once || Events::happened(entered.once))) Medals::unlock(entered.medal);
    maps.menu.showBanner(entered.banner);
    if (!area.empty()) FieldState::respawnFoes();
  }
  area = screen.area;
}

void init(Maps& maps) {
  const MapScreen& screen = *maps.screen;
  maps.addGrid();
  for (int point : screen.warps)
    if (point >= 0 && point < 12) FieldState::warpData[std::size_t(point)] = true;
  if (screen.cave) FieldState::inCave = *screen.cave;
  Global::battleState = screen.catGods;  // every other screen resets the phase of the last battle
  if (!screen.arena.empty()) {
    Global::battleMode = screen.arena != "none";
    Global::battleSummit = screen.arena == "summit";
  }
  setArea(screen, maps);
  if (!std::exchange(Game::skipAutosave, false)) autosave();
  auto& [event, other] = screen.musicAfter;
  // A screen's own tune replaces the one that setArea() has asked for.
  if (!event.empty() && Events::happened(event)) BGM::play(BGM::track(other));
  else if (!screen.music.empty()) BGM::play(BGM::track(screen.music));
  if (!screen.medal.empty()) Medals::unlock(screen.medal);
  if (screen.joins == "Zari") Players::getZari();
  else if (screen.joins == "Duzeror") Players::getDuzeror();
  else if (screen.joins == "Zeviz") Players::getZeviz();
  if (!screen.joins.empty()) maps.menu.updatePlayerBars();
}

// Plays the scenes that start on entering. Scenes with the same number are alternatives: the first whose gate opens
// marks that number as seen.
void initScenes(Maps& maps) {
  if (!Debug::showCutscenes) return;
  if (asked) return;  // the answer comes first, or whoever closes the game in the ending loses his victory
  for (auto& scene : maps.screen->scenes) {
    if (!scene.cells.empty() || !scene.gate.opens() ||
        FieldState::mark(FieldState::sceneData, maps.screen->frame, scene.id))
      continue;
    FieldState::sceneData[maps.screen->frame][scene.id] = FieldState::DONE;
    maps.menu.playScene(Dialogue::scene(scene.dialogue));
  }
}

// ---------------------------------------------------------------- battles

const std::vector<battles::Wave>& battleOf(const MapScreen& screen, int number) {
  static const std::vector<battles::Wave> nobody;
  if (number == screen.endless) return battles::endlessMarathon();
  auto found = screen.battles.find(number);
  if (found != screen.battles.end()) return found->second;
  stage::log("screen ", screen.frame, " has no battle ", number);
  return nobody;
}

// The entry for this foe. The last one serves all that have none of their own.
template <class List>
static auto oneOf(const List& list, int number) {
  return list[std::min(std::size_t(number), list.size() - 1)];
}
int backgroundOf(const MapScreen& screen, int number) {
  return screen.backgrounds.empty() ? 11 : oneOf(screen.backgrounds, number);
}
std::string musicOf(const MapScreen& screen, int number) {
  return screen.battleMusic.empty() ? "VAN_AL_TAG_SHORT" : oneOf(screen.battleMusic, number);
}

bool returns(const MapScreen& screen, int number) {
  for (auto& thing : screen.things)
    if (thing.kind == "foe" && thing.number == number) return thing.says("returns");
  return false;
}

Landing landingOf(const MapScreen& screen, int cat) {
  for (auto& [number, other] : Screens::all())
    for (auto& thing : other.things)
      if (&other != &screen && thing.kind == "cat" && thing.number == cat)
        return {&other, {thing.whole(1), thing.whole(2)}};
  return {};
}

}  // namespace MapData
