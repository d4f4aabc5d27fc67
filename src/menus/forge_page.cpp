#include "menus/forge_page.h"

#include <algorithm>

#include "anim/icon_art.h"
#include "battle/player.h"
#include "data/equips.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "menus/menu_page.h"
#include "menus/pages.h"
#include "menus/piece_sheet.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/medals.h"
#include "world/splash.h"

using stage::Box;
using stage::Canvas;

namespace {

// Categories are counted from 1, in the order of the page's sections. Flairs fill the last two.
constexpr int CATEGORIES = 10;
std::vector<Equip*> listOf(int category) {
  using namespace Equips;
  const std::vector<Equip*>* lists[] = {&SWORDS,    &STALVES,    &GUNS,        &BOWS,
                                        &MALE_HATS, &MALE_ARMOR, &FEMALE_HATS, &FEMALE_ARMOR};
  if (category <= 8) return *lists[category - 1];
  const auto half = FLAIRS.begin() + 18;
  return category == 9 ? std::vector<Equip*>(FLAIRS.begin(), half) : std::vector<Equip*>(half, FLAIRS.end());
}

// Hats and armour occur twice, so the names of those who wear them are added.
std::string titleOf(int category) {
  static constexpr const char* kinds[] = {"kind.sword",  "kind.staff", "kind.gun",    "kind.bow",   "kind.hat",
                                          "kind.armour", "kind.hat",   "kind.armour", "kind.flair", "kind.flair"};
  const std::string& kind = text(kinds[category - 1]);
  if (category == 5 || category == 6) return kind + " (" + text("hero.1") + ", " + text("hero.3") + ")";
  if (category == 7 || category == 8) return kind + " (" + text("hero.4") + ", " + text("hero.2") + ")";
  return kind;
}

bool hasImprovable(int category) {
  auto pieces = listOf(category);
  return std::any_of(pieces.begin(), pieces.end(),
                     [](const Equip* piece) { return piece && piece->owned && piece->improvable(); });
}

// 9 for all flairs.
int categoryOf(const Equip& piece) {
  for (int category = 1; category <= 8; ++category) {
    auto list = listOf(category);
    if (std::find(list.begin(), list.end(), &piece) != list.end()) return category;
  }
  return 9;
}

class ForgePage : public MenuPage {
 public:
  explicit ForgePage(MapMenu& menu) : MenuPage(menu) {
    std::vector<Sections::Section> sections;
    for (int category = 1; category <= CATEGORIES; ++category)
      sections.push_back(
          {"p" + std::to_string(category - 1), "", anim::icon(listOf(category).front()->icon), titleOf(category)});
    forgeSelect = &frame->make<Sections>("forgeSelect", sections, [this](int number) { selectForge(number + 1); });
    selectForge(menu.previousChoice ? menu.previousChoice : categoryOf(*Game::party.front()->weapon));
  }
  void selectForge(int category);
  void selectForgeEquip(Equip& piece);

 private:
  Sections* forgeSelect;
  Equip* data = nullptr;  // what is to be upgraded

  void showList(const char* hint = "forge.pick");  // what is said while nothing is chosen
  void showData();
  void upgrade();
};

void ForgePage::selectForge(int category) {
  menu.previousChoice = category;
  data = nullptr;
  showList();
}

void ForgePage::showList(const char* hint) {
  clear();
  const int category = menu.previousChoice;
  forgeSelect->light(category - 1);
  for (int i = 0; i < CATEGORIES; ++i) forgeSelect->shine(i, i + 1 == category || hasImprovable(i + 1));
  panel(RIGHT, titleOf(category));
  panel(LEFT);
  std::vector<Icon*> icons;
  for (Equip* piece : listOf(category)) {
    if (!piece) continue;
    if (!piece->owned) {
      icons.push_back(nullptr);
      continue;
    }
    Icon& icon = GUI::createIcon(
        *content, piece, [this](const Thing& thing) { selectForgeEquip(*std::get<Equip*>(thing)); },
        {.enabled = piece->hasMaterials(), .mode = Icon::EQUIP, .tooltip = Tooltip::EQUIP_SHOP, .tooltipLayer = true});
    icon.showWearer();
    if (!piece->upgradable()) icon.tint.alpha = 0.5f;
    icons.push_back(&icon);
  }
  for (int i = 0; i < int(icons.size()); ++i)
    if (!icons[std::size_t(i)])
      ground->make<Drawn>([at = Box{347 + 58.0 * (i % 5), 52 + 58.0 * (i / 5), 50, 50}](Canvas& canvas) {
        kit::draw(canvas, "slot-empty", at);
      });
  GUI::createIconMatrix(icons, 5, 347, 52, 8);
  if (data) {
    markChosen(content->find(data->key));
    showData();
    return;
  }
  auto style = kit::body(15);
  style.align = stage::TextStyle::centre;
  writeIn({30, 105, 224, 180}, text(hint), style);
}

void ForgePage::selectForgeEquip(Equip& piece) {
  data = piece.upgradable() ? &piece : nullptr;
  showList("forge.max");
}

// What the next level brings, and what it costs.
void ForgePage::showData() {
  Equip& piece = *data;
  Icon& icon =
      GUI::createIcon(*content, &piece, {}, {.mode = Icon::EQUIP, .x = 22, .y = 38, .tooltip = Tooltip::EQUIP_SHOP});
  icon.name = "piece";
  auto style = kit::body(16);
  style.colour = kit::gold;
  const std::string& name = piece.name[std::size_t(language())];
  writeIn({82, 34, 182, 58}, text("menu.upgrade", {name, std::to_string(piece.level + 1)}), style);
  ground->make<Drawn>([&piece](Canvas& canvas) { drawPiece(canvas, piece, {22, 92, 240, 193}, true); });

  bool enoughItems = true;
  std::vector<Icon*> materials;
  for (auto& [item, count] : piece.materials[std::size_t(piece.level - 1)]) {
    Icon::text = std::to_string(item->quantity) + "/" + std::to_string(count);
    if (item->quantity < count) enoughItems = false;
    materials.push_back(&GUI::createIcon(*content, item, {}, {.enabled = item->quantity >= count, .mode = Icon::ITEM}));
  }
  Icon::text.clear();
  GUI::createIconMatrix(materials, 4, 22, 292, 6);
  auto& button = this->button("upgrade", {22, BUTTON_Y, 240, 34}, text("forge.upgrade"), enoughItems ? "gold" : "grey",
                              [this] { upgrade(); });
  button.textSize = 17;
}

void ForgePage::upgrade() {
  stage::ignoreDoubleClick();  // a double click must not upgrade twice
  if (!data->forge()) {
    menu.splash->refuse(text("splash.noitems"), true);  // the counts are above
    return;
  }
  if (data->level == Equip::MAX_LEVEL) Medals::unlock("blacksmith");
  menu.splash->go("equipup");
  MapMenu::completeTip(1);
  if (!data->upgradable()) data = nullptr;
  showList("forge.max");
  menu.updatePlayerBars();
}

}  // namespace

void quickForge(MapMenu& menu, Equip& piece, std::function<void()> goBack) {
  if (!piece.upgradable()) return menu.splash->refuse(text("forge.max"));
  if (!piece.hasMaterials()) return menu.splash->refuse(text("splash.noitems"));
  menu.previousChoice = categoryOf(piece);
  if (!menu.openMenu("forge")) return;
  auto& page = *static_cast<ForgePage*>(menu.openPage());
  page.goBack = std::move(goBack);
  page.selectForgeEquip(piece);
}

void addForgePage() {
  MapMenu::page("forge", [](MapMenu& menu, stage::Clip& place) { place.make<ForgePage>(menu); });
}
