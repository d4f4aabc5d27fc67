// A hero's equipment. Pressing a slot lists its pieces; pointing at one previews it, in numbers and on the hero.
#include <algorithm>
#include <cmath>

#include "anim/icon_art.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "data/equips.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "menus/forge_page.h"
#include "menus/hero_page.h"
#include "menus/pages.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/medals.h"
#include "world/map_player.h"
#include "world/maps.h"

using stage::Box;

namespace {

int countBest(std::initializer_list<const std::vector<Equip*>*> lists) {
  int number = 0;
  for (auto* list : lists)
    for (const Equip* piece : *list)
      if (piece && piece->level == Equip::MAX_LEVEL) ++number;
  return number;
}

void unlockMedals() {
  using namespace Equips;
  const auto owned =
      std::count_if(ALL_EQUIPS.begin(), ALL_EQUIPS.end(), [](const Equip* piece) { return piece && piece->owned; });
  if (owned >= 145) Medals::unlock("equipmentcollector");
  if (countBest({&SWORDS, &STALVES, &GUNS, &BOWS}) >= Medals::find("masterblacksmith")->value)
    Medals::unlock("masterblacksmith");
  if (countBest({&MALE_HATS, &FEMALE_HATS, &FEMALE_ARMOR, &MALE_ARMOR}) >= Medals::find("dressupgame")->value)
    Medals::unlock("dressupgame");
}

class EquipsPage : public HeroPage {
 public:
  explicit EquipsPage(MapMenu& menu) : HeroPage(menu, 412) { unlockMedals(); }

 private:
  class List;
  HeroPanel* sheet = nullptr;
  HeroFigure* figure = nullptr;
  Equip* oldEquip = nullptr;  // what setEquip() last took out of the slot

  void show() override;
  void pointAt(Icon& icon) override {
    if (icon.param == Icon::IN_EQUIP_LIST) showStats(*std::get<Equip*>(icon.data));
  }
  void openForge(Equip& piece);
  void selectEquip(Equip& worn);
  void selectEquip2(Equip& piece);
  void setEquip(Equip& piece);
  void unsetEquip() { setEquip(*oldEquip); }
  void removeFlair();
  void showStats(Equip& piece);
  void hideStats();
};

// All pieces for one slot, each always in the same cell.
class EquipsPage::List : public kit::Panel, public ComparesEquips {
 public:
  List(EquipsPage& page, const Box& box, const char* called) : Panel(box), page(page) {
    name = called;
    onPress = [] {};  // keeps presses from the page below
  }
  void showStats(const Equip& piece) override { page.showStats(const_cast<Equip&>(piece)); }
  void hideStats() override { page.hideStats(); }

 private:
  EquipsPage& page;
};

void EquipsPage::show() {
  clear();
  stage::ignoreDoubleClick();
  sheet = &content->make<HeroPanel>();
  sheet->display(hero());
  panel(RIGHT, text("party.equips"));
  figure = &content->make<HeroFigure>(dressedHero(hero().playerNo), 0.9);
  figure->moveTo(588, 232);

  static constexpr const char* captions[] = {"kind.weapon", "kind.hat",   "kind.armour",
                                             "kind.flair",  "kind.flair", "kind.flair"};
  std::vector<Icon*> icons;
  for (int i = 0; i < 6; ++i) {
    Equip& piece = *hero().slot(i + 1);
    const double left = 309 + 74 * (i % 3), top = 69 + 118 * (i / 3);
    auto style = kit::caption(12);
    style.align = stage::TextStyle::centre;
    writeIn({left - 11, top - 21, 72, 18}, text(captions[i]), style);
    icons.push_back(&GUI::createIcon(*content, &piece,
                                     [this](const Thing& thing) { selectEquip(*std::get<Equip*>(thing)); },
                                     {.mode = Icon::EQUIP, .param = i + 1}));
    icons.back()->name = "slot" + std::to_string(i + 1);
    auto& forge = button("f" + std::to_string(i + 1), {left + 4, top + 53, 42, 22}, {}, "gold",
                         [this, &piece] { openForge(piece); });
    forge.icon = anim::mark("strip.forge");
    forge.visible = &piece != Equips::empty;
    if (!piece.improvable()) forge.tint.alpha = 0.15f;
  }
  GUI::createIconMatrix(icons, 3, 309, 69, 24, 44);
}

void EquipsPage::openForge(Equip& piece) {
  auto sameHero = [&menu = menu, &hero = hero(), before = goBack] { open(menu, "equips", hero, before); };
  quickForge(menu, piece, sameHero);
}

// ---------------------------------------------------------------- choosing

void EquipsPage::selectEquip(Equip& worn) {
  stage::ignoreDoubleClick();
  GUI::removeTooltip();
  GUI::removeIcons();
  const bool flair = worn.type == Equip::FLAIR;
  auto& list = content->make<List>(*this, flair ? Box{292, 44, 392, 282} : Box{294, 47, 271, 250},
                                   flair ? "equipList2" : "equipList");
  figure->visible = !flair;  // the wide list covers all of it but the tip of a weapon
  auto add = [&](const char* name, double x, const std::string& caption, const char* tone, auto use) {
    auto& button = list.make<kit::Button>(96, 30, caption, tone);
    button.name = name;
    button.moveTo(x, list.hitBox.height - 38);
    button.onPress = use;
  };
  add("cancel", 10, text("word.cancel"), "red", [this] {
    stage::playSound("press");
    show();
  });
  if (flair && &worn != Equips::empty) add("remove", 112, text("equips.unequip"), "violet", [this] { removeFlair(); });
  // Added after the buttons, so that tooltips of the cells cover them.
  auto& cells = list.make<stage::Clip>("cells");
  cells.x = cells.y = 10;
  if (flair) cells.scaleX = cells.scaleY = 0.9;
  std::vector<Icon*> icons = GUI::createWardrobe(
      cells, worn.type, [this](const Thing& thing) { selectEquip2(*std::get<Equip*>(thing)); },
      [](const Equip& piece) { return !piece.equipped(); }, Icon::IN_EQUIP_LIST);
  for (Icon* icon : icons)
    if (icon && icon->disabled)
      icon->onRefuse = [this, who = nameOf(Players::PLAYERS[std::size_t(icon->player - 1)])] {
        refuse(text("equips.wornBy", {who}));
      };
  const int columns = flair ? 8 : 5;
  icons.resize(std::size_t(flair ? 40 : 20), nullptr);
  const bool any = std::any_of(icons.begin(), icons.end(), [](Icon* icon) { return icon; });
  for (int i = 0; any && i < int(icons.size()); ++i) {
    if (icons[std::size_t(i)]) continue;
    auto& empty = cells.make<Drawn>([x = 51.0 * (i % columns), y = 51.0 * (i / columns)](stage::Canvas& canvas) {
      kit::draw(canvas, "slot-empty", {x, y, 50, 50});
    });
    empty.setDepth(0);
  }
  GUI::createIconMatrix(icons, columns, 0, 0, 1);
  markChosen(cells.find(worn.key));
  if (!any)
    list.make<Drawn>([](stage::Canvas& canvas) {
      auto style = kit::body(16);
      style.align = stage::TextStyle::centre;
      kit::writeIn(canvas, {40, 80, 312, 80}, text("equips.noFlair"), style);
    });
  sheet->comparing = true;
}

void EquipsPage::setEquip(Equip& piece) {
  MapMenu::completeTip(6);
  if (!Global::pos) return;
  oldEquip = std::exchange(hero().slot(Global::pos), &piece);
}

// Puts the piece on for a moment, to see what it changes.
void EquipsPage::showStats(Equip& piece) {
  if (!Global::pos) return;
  std::array<double, Stats::COUNT> before;
  for (Stats::Id id : Stats::STATS) before[id] = std::floor(hero().getStat(id));
  setEquip(piece);
  for (Stats::Id id : Stats::STATS) {
    const int change = whole(std::floor(hero().getStat(id) - before[id]));
    sheet->comparison[id] = change == 0 ? "" : (change > 0 ? "+" : "") + GUI::formatSum(change);
  }
  hero().setEquipGraphics();
  figure->figure = dressedHero(hero().playerNo);
  unsetEquip();
  hero().setEquipGraphics();
}

void EquipsPage::hideStats() {
  sheet->comparison = {};
  figure->figure = dressedHero(hero().playerNo);
}

void EquipsPage::selectEquip2(Equip& piece) {
  setEquip(piece);
  Global::pos = 0;
  hero().setEquipGraphics();
  show();
  hero().capHPMP();
  menu.updatePlayerBars();
  if (menu.maps->player) menu.maps->player->skin();
  stage::playSound("equip");
}

void EquipsPage::removeFlair() {
  setEquip(*Equips::empty);
  hero().capHPMP();
  Global::pos = 0;
  hero().setEquipGraphics();
  show();
  if (menu.maps->player) menu.maps->player->skin();
  stage::playSound("unequip");
}

}  // namespace

void addEquipsPage() {
  MapMenu::page("equips", [](MapMenu& menu, stage::Clip& place) { place.make<EquipsPage>(menu); });
}
