// Four sections: errands of the townsfolk, the bestiary of scanned foes, summons, and statistics of this game.
#include <algorithm>
#include <cmath>

#include "anim/icon_art.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "data/equips.h"
#include "data/foe_kinds.h"
#include "data/items.h"
#include "data/spells.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "menus/hero_page.h"
#include "menus/pages.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/dialogue.h"
#include "world/field_state.h"
#include "world/npcs.h"
#include "world/screen.h"

using stage::Box;
using stage::Canvas;
using stage::Matrix;

namespace {

constexpr double PORTRAIT = 40;

// Scenes that say where the story goes on, in its order. After each of them the quests say it again, in goals.SCENE.
constexpr const char* WAY[] = {"defeatedOak",     "golemAsleep", "whitefallJewel", "security", "praetorianDefeated",
                               "creeperDefeated", "finalJewel",  "ruinsIntro",     "upThere",  "heights",
                               "skyBridge"};

bool wasSeen(const std::string& scene) {
  for (auto& [number, screen] : Screens::all())
    for (auto& one : screen.scenes)
      if (one.dialogue == scene && FieldState::mark(FieldState::sceneData, number, one.id)) return true;
  return false;
}

// The last of these scenes that was seen in this round.
std::string lastScene() {
  std::string last = "story";
  for (const std::string scene : WAY) {
    if (wasSeen(scene)) last = scene;
    else if (scene == "finalJewel") break;  // the temple has a back way, but the last stone comes first
  }
  return last;
}

// The level that the heroes ask for in a scene; empty if they name none.
std::string levelNamedIn(const std::string& scene) {
  if (!Dialogue::has(scene)) return {};
  for (const Page& page : Dialogue::scene(scene))
    if (!page.value.empty()) return page.value;
  return {};
}

// How many of these pedestals hold something.
long filled(std::initializer_list<int> switches) {
  return std::count_if(switches.begin(), switches.end(), FieldState::on);
}

std::string wayOn() {
  std::string scene = lastScene();
  // Batteries in the sockets of treasure rooms can be taken back; the one that opens the factory's front door stays.
  const bool enoughBatteries = Items::battery->quantity + filled({660, 661, 662, 663, 664, 670, 671, 672}) >= 3;
  const bool enoughOrbs = Items::orb->quantity + filled({1170, 1171}) >= 2;
  // What was found since a scene, or left behind, changes where the story goes on. The first line that holds counts.
  const struct {
    std::string_view after;
    bool holds;
    const char* line;
  } changes[] = {
      {"security", filled({662, 663, 664}) == 3, "bossDoor"},
      {"security", enoughBatteries, "batteries"},
      {"praetorianDefeated", FieldState::mark(FieldState::rockData, 33, 0) == FieldState::DONE, "boulder"},
      {"praetorianDefeated", !Items::hammer->quantity, "hammer"},
      {"finalJewel", Items::stepladder->quantity > 0, "ladder"},
      {"ruinsIntro", filled({1170, 1171}) == 2, "templeDoor"},
      {"ruinsIntro", enoughOrbs, "orbs"},
      {"heights", true, "upThere"},  // who comes up the back way sees this one first
  };
  for (auto& [after, holds, line] : changes) {
    if (after != scene || !holds) continue;
    scene = line;
    break;
  }
  return text("goals." + scene, {levelNamedIn(scene)});
}

class GoalsPage : public MenuPage {
 public:
  explicit GoalsPage(MapMenu& menu) : MenuPage(menu) {
    const std::vector<Sections::Section> sections{{"p0", text("goals.quests"), {}, {}},
                                                  {"p1", text("goals.bestiary"), {}, {}},
                                                  {"p2", text("goals.summons"), {}, {}},
                                                  {"p4", text("goals.stats"), {}, {}}};
    goalsSelect = &frame->make<Sections>("goalsSelect", sections, [this](int section) {
      goalsSelect->light(section);
      if (section == 0) showQuests();
      else if (section == 1) initBestiary();
      else if (section == 2) showSummons();
      else showNumbers();
    });
  }

  void draw(Canvas& canvas) const override {
    MenuPage::draw(canvas);
    // Foes and people are drawn ahead on other threads: the first time takes a while.
    if (drawnAhead) return;
    drawnAhead = true;
    for (const NPC* giver : NPCs::questList)
      if (giver->flag2)
        stage::drawAhead([who = anim::Figure::person(giver->key), size = canvas.pixelsPerUnit()] {
          Canvas aside(size);
          who.drawPortrait(aside, PORTRAIT);
        });
    for (const FoeKind* kind : Foes::FOES)
      if (Debug::bestiary || Foes::isScanned2(*kind))
        stage::drawAhead([kind, size = canvas.pixelsPerUnit()] {
          Canvas aside(size);
          drawFoe(aside, *kind);
        });
  }

 private:
  mutable bool drawnAhead = false;
  Sections* goalsSelect;
  bool bestiary = false;  // its grid is open
  std::unique_ptr<Foe> foe;

  void begin(const char* title) {
    clear();
    bestiary = false;
    panel(WHOLE, text(title));
  }
  void writeHint(const std::string& words, const Box& place) {
    auto style = kit::body(14);
    style.colour = kit::gold;
    style.width = place.width;
    style.shrinkTo = place.height;
    write(place.x, place.y, words, style).name = "hint";
  }
  void showQuests();
  void initBestiary();
  void showFoe(const FoeKind& kind);
  void drawStats(Canvas& canvas) const;
  void showSummons();
  void showNumbers();
};

void emptyCell(Canvas& canvas, double x, double y) { kit::draw(canvas, "slot-empty", {x, y, 50, 50}); }

// People whose errand has been heard; they are faint once it is done.
void GoalsPage::showQuests() {
  begin("goals.quests");
  std::vector<Icon*> icons;
  for (std::size_t i = 0; i < NPCs::questList.size(); ++i) {
    NPC& giver = *NPCs::questList[i];
    const double x = 29 + 66.0 * double(i % 10), y = 45 + 75.0 * double(i / 10);
    if (!giver.flag2) {
      icons.push_back(nullptr);
      ground->make<Drawn>([=](Canvas& canvas) { emptyCell(canvas, x, y); });
      continue;
    }
    Icon& icon = GUI::createIcon(*content, &giver, {}, {.mode = Icon::QUEST});
    icon.name = giver.key;
    icon.show(Icon::EMPTY);
    if (!giver.flag) {
      icon.tint.alpha = 0.5f;
      icon.touchable = false;
    }
    icons.push_back(&icon);
    icon.make<Drawn>([who = anim::Figure::person(giver.key)](Canvas& canvas) {
      canvas.push(Matrix::at(5, 3));
      who.drawPortrait(canvas, PORTRAIT);
      canvas.pop();
    });
    auto style = kit::body(11.5);
    style.align = stage::TextStyle::centre;
    if (!giver.flag) style.colour = kit::dim;
    writeIn({x - 7, y + 50, 64, 24}, giver.name[std::size_t(language())], style);
  }
  GUI::createIconMatrix(icons, 10, 29, 45, 16, 9);
  writeHint(wayOn(), {360, 268, 318, 76});  // beside the last row of people, which is half empty
}

// ---------------------------------------------------------------- foes

// Another press on its section turns the page.
void GoalsPage::initBestiary() {
  const int pages = (int(Foes::FOES.size()) + Foes::PAGE - 1) / Foes::PAGE;
  if (bestiary) menu.bpage = (menu.bpage + 1) % pages;
  begin("goals.bestiary");
  bestiary = true;
  std::vector<Icon*> icons;
  const int first = menu.bpage * Foes::PAGE, last = std::min(first + Foes::PAGE, int(Foes::FOES.size()));
  for (int i = first; i < last; ++i) {
    const FoeKind& kind = *Foes::FOES[std::size_t(i)];
    if (Debug::bestiary || Foes::isScanned2(kind)) {
      icons.push_back(&GUI::createIcon(*content, &kind,
                                       [this](const Thing& thing) { showFoe(*std::get<const FoeKind*>(thing)); },
                                       {.mode = Icon::FOE}));
      continue;
    }
    icons.push_back(nullptr);
    ground->make<Drawn>([x = 20 + 51.0 * ((i - first) % 13), y = 50 + 55.0 * ((i - first) / 13)](Canvas& canvas) {
      emptyCell(canvas, x, y);
    });
  }
  GUI::createIconMatrix(icons, 13, 20, 50, 1, 4);
  const bool empty = std::all_of(icons.begin(), icons.end(), [](Icon* icon) { return !icon; });
  if (empty) writeHint(text("goals.noFoes"), {140, BUTTON_Y - 2, 154, 38});
  button("next", {22, BUTTON_Y, 110, 34},
         text("goals.page", {std::to_string(menu.bpage + 1) + "/" + std::to_string(pages)}), "gold",
         [this] { initBestiary(); });
}

// The foe at the level at which the party would meet it now.
void GoalsPage::showFoe(const FoeKind& kind) {
  clear();
  bestiary = false;
  // An arena adds the party's level by itself.
  foe = std::make_unique<Foe>(kind, Global::battleMode ? 0 : whole(Players::getAverageLevel()));
  panel(LEFT);
  panel(RIGHT, kind.fname[std::size_t(language())]);
  ground->make<Drawn>([this](Canvas& canvas) { drawStats(canvas); });
  auto cell = [&](auto id, int i, double top) {
    auto& one = content->make<Resistance>(id);
    one.moveTo(22 + i % 6 * Resistance::COLUMN, top + i / 6 * Resistance::ROW);
    one.set(foe->getResistance(id));
  };
  for (int i = 0; i < Element::COUNT; ++i) cell(Element::ELEMENTS[std::size_t(i)], i, 131);
  for (int i = 0; i < 12; ++i) cell(Status::RESISTANCE[std::size_t(i)], i, 227);
  for (int i = 0; i < 6; ++i) cell(Buff::BUFFS_SHORT[std::size_t(i)], i, 323);

  auto style = kit::body(13.5);
  style.align = stage::TextStyle::centre;
  writeIn({304, 40, 368, 54}, kind.description[std::size_t(language())], style);
  auto& graphic = content->make<Drawn>(
      [figure = anim::Figure::foe(foe->graphicType, foe->monster), size = foe->graphicScale / 100.0](Canvas& canvas) {
        if (!figure) return;
        const Box box = figure.box();
        const double fit = std::min({size, 168 / std::max(1.0, box.height), 350 / std::max(1.0, box.width)});
        canvas.push(Matrix::at(488, 262, 1.25, 1));
        HeroFigure::drawStand(canvas);
        canvas.pop();
        canvas.push(Matrix::at(488 - (box.x + box.width / 2) * fit * 0.5, 264, fit, fit));
        figure.draw(canvas, Options::idleFoes ? double(stage::ticks()) : 0);
        canvas.pop();
      });
  graphic.name = "graphic";

  std::vector<Icon*> drops;
  for (auto& [item, chance] : foe->dropList) {
    Icon::text = std::to_string(whole(chance)) + "%";
    drops.push_back(&GUI::createIcon(*content, item, {}, {.mode = Icon::DROP}));
  }
  Icon::text.clear();
  const double width = 56.0 * double(drops.size()) - 6;
  GUI::createIconMatrix(drops, 10, 488 - width / 2, 286, 6);
}

// The foe's level and statistics, placed like those of heroes, and the captions of its resistances.
void GoalsPage::drawStats(Canvas& canvas) const {
  auto style = kit::body(16);
  style.colour = kit::gold;
  kit::write(canvas, 24, 32, text("word.level") + " " + std::to_string(whole(foe->level)), style);
  constexpr Stats::Id shown[] = {Stats::DEFENCE, Stats::MAGIC_DEFENCE, Stats::HP, Stats::EVADE};
  for (int i = 0; i < 4; ++i) {
    const Stats::Id id = shown[i];
    const double x = i % 2 ? 144 : 22, y = 60 + i / 2 * 26;
    kit::draw(canvas, "well", {x, y, 118, 23});
    canvas.picture(anim::mark(value(id)), Matrix::at(x + 2.5, y + 2, 0.38, 0.38));
    auto right = kit::body(14);
    right.align = stage::TextStyle::right;
    const std::string number = GUI::formatSum(id == Stats::HP ? foe->maxHP : std::lround(foe->getStat(id)));
    kit::write(canvas, x + 112, y + 1.5, number, right);
    kit::writeIn(canvas, {x + 24, y + 2, 85 - stage::measureText(number, right).width, 19},
                 text("stat." + std::string(value(id)) + ".short"), kit::caption(11.5));
  }
  kit::write(canvas, 24, 115, text("battle.elements"), kit::caption(12));
  kit::write(canvas, 24, 211, text("battle.statuses"), kit::caption(12));
  kit::write(canvas, 24, 307, text("battle.debuffs"), kit::caption(12));
}

// ---------------------------------------------------------------- summons and numbers

void GoalsPage::showSummons() {
  begin("goals.summons");
  std::vector<Icon*> icons;
  std::size_t place = 0;
  for (Spell* summon : Spells::summons) {
    // These three get no empty cell before they are owned.
    const bool secret = summon->key == "bombslime" || summon->key == "dragon2" || summon->key == "evilworm";
    if (!summon->owned && secret) continue;
    const double x = 37 + 82.0 * double(place % 8), y = 50 + 94.0 * double(place / 8);
    ++place;
    if (!summon->owned) {
      icons.push_back(nullptr);
      ground->make<Drawn>([=](Canvas& canvas) { emptyCell(canvas, x, y); });
      continue;
    }
    Icon::text = " ";
    icons.push_back(&GUI::createIcon(*content, summon, {}, {.mode = Icon::SUMMON}));
    Icon::text.clear();
    auto style = kit::body(12);
    style.align = stage::TextStyle::centre;
    writeIn({x - 15, y + 51, 80, 34}, summon->name[std::size_t(language())], style);
  }
  GUI::createIconMatrix(icons, 8, 37, 50, 32, 12);
}

void GoalsPage::showNumbers() {
  begin("goals.stats");
  const auto owned = std::count_if(Equips::ALL_EQUIPS.begin(), Equips::ALL_EQUIPS.end(),
                                   [](Equip* piece) { return piece && piece->owned; });
  const std::pair<const char*, std::string> numbers[] = {
      {"goals.chests", GUI::formatSum(SaveData::chestsOpened)},
      {"goals.secrets", GUI::formatSum(SaveData::secretsFound)},
      {"goals.equips", std::to_string(owned - 1)},
      {"goals.time", GUI::formatTime()},
      {"goals.steps", GUI::formatSum(std::max(0, SaveData::stepsWalked))},
      {"goals.foes", GUI::formatSum(SaveData::foesDefeated)},
      {"goals.wounded", GUI::formatSum(SaveData::playersWounded)},
      {"goals.maxDamage", GUI::formatSum(whole(SaveData::maxDamage))},
      {"goals.endless", std::to_string(SaveData::endlessBattlesScore)}};
  double top = 46;
  for (auto& [caption, number] : numbers) {
    ground->make<Drawn>([top, caption = text(caption), number](Canvas& canvas) {
      kit::draw(canvas, "well", {150, top, 400, 29});
      kit::writeIn(canvas, {166, top + 2, 240, 25}, caption, kit::caption(15));
      auto style = kit::body(16);
      style.align = stage::TextStyle::right;
      kit::write(canvas, 536, top + 4, number, style);
    });
    top += 32.5;
  }
}

}  // namespace

void addGoalsPage() {
  MapMenu::page("goals", [](MapMenu& menu, stage::Clip& place) { place.make<GoalsPage>(menu); });
}
