#include "world/map_text.h"

#include <algorithm>
#include <cmath>

#include "anim/story_picture.h"
#include "battle/hero_figure.h"
#include "battle/speech.h"
#include "battle/ui/speech_box.h"
#include "data/texts.h"
#include "interface/panels.h"
#include "save/save_data.h"
#include "stage/content.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/events.h"
#include "world/map_data.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/npcs.h"

namespace {
constexpr double LOW = -107, HIGH = -342, BESIDE_PICTURE = -7;  // y of the box in the menu
constexpr stage::Box BOX{113, -35, 640, 125};
}  // namespace

MapText::MapText(MapMenu& menu) : Clip("textbox"), menu(menu) {
  visible = false;
  hitBox = BOX;
  onPress = [&menu] { menu.maps->clearText(); };
}

void MapText::show(const std::string& key, int emotion, const std::string& value, bool above) {
  if (!visible) {  // what was pressed before mustn't close it unread
    stage::ignoreDoubleClick();
    menu.maps->forgetPress();
  }
  visible = true;
  // The box moves up if it would cover the hero or what he faces. In scenes it stays down, since most speak of
  // something further up; the others ask for the box above.
  const MapPlayer* hero = menu.maps->player.get();
  const bool covers = !inScene && hero && std::max(hero->cell.y, hero->facedCell().y) > 6;
  if (picture) y = BESIDE_PICTURE;
  else y = above || covers ? HIGH : LOW;
  // In a scene a press anywhere on the field turns the page. Otherwise only one on the box does, since the field walks
  // the hero.
  hitBox = inScene ? stage::Box{83, -405 - y, 700, picture ? 500.0 : 400.0} : BOX;
  words = hasText(key) ? text(key, {value}) : text("word.missingText");
  since = stage::ticks();
  showSpeaker(emotion);
}

void MapText::showSpeaker(int emotion) {
  faced = emotion > 0;
  whole = false;
  speaker.clear();
  if (emotion == TALKING && NpcData) {
    portrait = anim::Figure::person(NpcData->key);
    speaker = NpcData->name[std::size_t(language())];
  } else if (int hero = heroOf(emotion)) {
    portrait = dressedHero(hero).mood(emotion - 1 - (hero - 1) * 24);
    speaker = text("hero." + std::to_string(hero));
  } else if (Speaker foe = foeThatSays(words); foe.figure) {
    faced = whole = true;
    portrait = foe.figure;
    speaker = foe.name;
  } else {
    faced = false;
  }
}

void MapText::scene(const std::vector<Page>& all) {
  if (all.empty()) return;
  if (inScene) return waiting.push_back(all);
  if (!menu.currentMenu.empty()) menu.closeMenus();  // a page would hide the scene
  inScene = true;
  ++menu.maps->busy;
  NpcData = nullptr;
  pages = all;
  page = 0;
  nextPage();
}

void MapText::nextPage() {
  const Page& now = pages[page];
  // A page whose picture isn't painted yet shows the field.
  picture = stage::hasContent("figures/pictures/" + std::to_string(now.picture) + ".svg") ? now.picture : 0;
  show(now.text, now.emotion, now.value, now.above);
  more = ++page < pages.size();
}

void MapText::talk(NPC& npc) {
  NpcData = &npc;
  page = 0;
  NpcTalk();
}

// People with an errand say one page per talk: the request, a reminder, thanks, and from then on the last page.
void MapText::NpcTalk() {
  NPC& npc = *NpcData;
  pages = npc.dialogue;
  auto give = [&] {
    if (!npc.rewards.empty()) {
      menu.showTreasure(npc.rewards, npc.quest.empty() ? MapMenu::GAIN : MapMenu::EXCHANGE, npc.wanted());
      stage::playSound("equip");
    }
    npc.flag = false;
  };
  if (!npc.quest.empty() && npc.flag && !npc.flag2) {
    npc.flag2 = true;
    menu.showTreasure(npc.wanted(), MapMenu::WANTED);
  } else if (npc.flag2) {
    pages = npc.dialogue2;
    if (!npc.flag) {
      page = 2;
    } else if (!npc.checkQuest()) {
      menu.showTreasure(npc.wanted(), MapMenu::WANTED);
      page = 0;
    } else {
      give();
      NPCs::countQuests();
      page = 1;
    }
  } else if (npc.happened()) {
    pages = npc.dialogue2;
    if (npc.flag && !npc.rewards.empty()) give();
    npc.flag = false;
  }
  if (page >= pages.size()) return;
  const bool single = npc.flag2;
  if (!pages[page].emotion) pages[page].emotion = TALKING;
  nextPage();
  if (single) more = false;
}

void MapText::moreText() {
  picture = 0;
  menu.hideTreasure();
  stage::playSound("talk");
  if (more && NpcData) return NpcTalk();
  if (more) return nextPage();
  const bool wasScene = std::exchange(inScene, false);
  if (wasScene) --menu.maps->busy;
  page = 0;
  NpcData = nullptr;
  visible = false;
  if (Events::happened("CATGOD_DEFEATED")) {  // the ending has been read: clear the event that starts it
    Events::happen("CATGOD_DEFEATED", 0);
    SaveData::playTimeAtLoad = -120;  // saves at once, or a game that was closed in the ending begins with it each time
    if (waiting.empty()) MapData::autosave();  // else it has just failed, which is told first
    if (const int file = SaveData::fileOfLastRound())
      waiting.push_back({{.text = "save.ended", .value = std::to_string(file)}});
  }
  if (!waiting.empty()) {
    auto next = waiting.front();
    waiting.pop_front();
    return scene(next);
  }
  if (wasScene) menu.maps->forgetFight();  // it may have been a warning, so a fight needs a press of its own
}

bool MapText::fillsTop() const { return picture || (visible && y == HIGH); }

void MapText::attention() {
  shaken = stage::ticks();
  stage::playSound("refused");
}

void MapText::draw(stage::Canvas& canvas) const {
  if (picture) {
    canvas.push(stage::Matrix::at(83, -398));
    canvas.pushClip({0, 0, 700, 400});
    canvas.picture(anim::storyPicture(picture));
    canvas.pop();
    canvas.pop();
    canvas.fill({83, 7, 700, 93}, stage::rgb(0x34366c));  // covers the strip below the picture
  }
  // Each page grows a little as it opens.
  const double age = double(stage::ticks() - since), grown = std::min(1.0, 0.9 + age / 40);
  static constexpr int shakes[] = {0, -9, 8, -7, 6, -5, 4, -3, 3, -2};
  const std::size_t shaking = std::size_t(stage::ticks() - shaken);
  const int shake = shaking < std::size(shakes) ? shakes[shaking] : 0;
  canvas.push(stage::Matrix::at((1 - grown) * 433, (1 - grown) * 27 + shake, grown, grown));
  kit::draw(canvas, "paper", BOX);
  double left = BOX.x + 30;
  if (faced) {
    const stage::Box frame{BOX.x + 16, BOX.y + 12, 100, 100};
    kit::draw(canvas, "portrait", frame);
    if (whole) {
      drawWhole(canvas, portrait, {frame.x + 7, frame.y + 7, 86, 86});
    } else {
      canvas.push(stage::Matrix::at(frame.x + 4, frame.y + 4));
      portrait.drawPortrait(canvas, 92, NpcData ? double(stage::ticks()) : heroTicks());
      canvas.pop();
    }
    left = frame.x + 122;
  }
  auto style = kit::paper();
  style.width = BOX.x + BOX.width - 34 - left;
  kit::writeIn(canvas, {left, BOX.y + 14, style.width, BOX.height - 26}, words, style);
  if (!speaker.empty()) kit::drawRibbon(canvas, BOX.x + 190, BOX.y - 12, speaker);
  const double right = BOX.x + BOX.width, bottom = BOX.y + BOX.height;
  if (more) kit::draw(canvas, "next", right - 30, bottom - 24 + std::sin(double(stage::ticks()) / 4) * 2);
  else kit::draw(canvas, "end", right - 28, bottom - 25);
  canvas.pop();
}
