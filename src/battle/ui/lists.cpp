// The lists that the commands open: skills, tactics, summons, food, and the change of equipment. One is open at a time.

#include <algorithm>

#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/command_menu.h"
#include "battle/ui/icon_panel.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "interface/gui.h"
#include "interface/panels.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/options.h"
#include "world/map_menu.h"

namespace {

// The Player::slot() of each place in the equipment menu.
constexpr std::array<int, 6> slotOfPlace{1, 4, 2, 5, 3, 6};
// The order in which new ones are put on.
constexpr std::array<int, 6> puttingOn{0, 2, 4, 1, 3, 5};

// The menu is looked up at the click and not captured, since it may be gone by then. A Thing that
// is neither spell nor item is ignored.
Icon::OnClick command() {
  return [](const Thing& thing) {
    if (!Battle::menu) return;
    if (auto* spell = std::get_if<Spell*>(&thing)) Battle::menu->selectSkill(*spell);
    if (auto* item = std::get_if<Item*>(&thing)) Battle::menu->selectSkill(*item);
  };
}

std::vector<Spell*> learnt(const std::vector<Spell*>& all) {
  std::vector<Spell*> skills;
  for (Spell* skill : all)
    if (skill && skill->level != 0) skills.push_back(skill);
  return skills;
}

// Rounds up at three to a row: 7 skills take 3 rows, none take 0.
int rowsOf(const std::vector<Spell*>& skills) { return (int(skills.size()) + 2) / 3; }

}  // namespace

// SYPHON bars every skill, even one that costs nothing. There must be a current player.
bool BattleMenu::canAfford(Spell& skill) const {
  const Player& hero = *Battle::currentPlayer;
  return hero.realMP >= whole(skill.getStats().MP) && !hero.has(Status::SYPHON);
}

// Pieces chosen but not yet accepted survive while currentMenu is "equip", because the equipment
// panels call this between one another. They are dropped by the first call made while another menu
// is current.
void BattleMenu::hideSkillMenus() {
  if (currentMenu != "equip") {
    newEquips = {};
    equipFlag = false;
  }
  for (IconPanel* panel : {skillMenuSmall, skillMenuBig, skillMenuHuge, equipMenu, equipMenu2, equipMenu3})
    panel->close();
  GUI::removeIcons();
  GUI::removeTooltip();
  pointer->visible = false;
  commandMenu->light("");
  giveWay(0);
}

// The bars give way to the panel's right edge, so its size and place must be settled before this
// call. At x 386 with three columns the edge is 386 - 11 + 174 = 549.
void BattleMenu::openList(IconPanel& panel) {
  panel.open();
  stage::ignoreDoubleClick();  // a double click doesn't close it again
  giveWay(panel.x + panel.hitBox.x + panel.hitBox.width);
}

// Returns false if the command of the open list was given again: that list closes, the recent
// skills open instead, and the caller must stop. "recent" is excepted because openRecentMenu()
// comes back here and would otherwise call itself without end; "equip" because its menu reopens
// itself after each choice.
bool BattleMenu::switchTo(const std::string& menu) {
  const bool again = currentMenu == menu && menu != "equip" && menu != "recent";
  hideSkillMenus();
  Spell::SUMMON = menu == "summon";
  if (again) {
    openRecentMenu();
    return false;
  }
  currentMenu = menu;
  pointer->visible = menu != "recent";
  pointer->y = CommandMenu::heightOf(menu);
  commandMenu->light(menu);
  return true;
}

// What is enabled depends on currentMenu, so switchTo() has to come first. `upToTwoRows` is the
// panel's y for one or two rows, where 0 means that the general formula holds for these as well.
void BattleMenu::openSkills(const std::vector<Spell*>& skills, IconPanel& panel, double top, double upToTwoRows) {
  std::vector<Icon*> icons;
  for (Spell* skill : skills) {
    Icon::Settings settings;
    if (currentMenu == "tactics") {
      settings.mode = Icon::TACTIC;
      if (skill == Spells::standby) settings.enabled = Battle::standbyPlayer && Battle::players.size() > 1;
      if (skill == Spells::flee) settings.enabled = Game::fleeable;
    } else if (currentMenu == "summon") {
      settings.mode = Icon::SUMMON;
      settings.enabled = Battle::SP >= whole(skill->getStats().MP);
    } else if (currentMenu != "attack") {
      settings.enabled = canAfford(*skill);
    }
    icons.push_back(&GUI::createIcon(panel, skill, command(), settings));
  }
  // Nothing opens for an empty list, so the pointer that switchTo() has just shown is hidden
  // again. currentMenu stays, and the same command given once more leads to the recent skills.
  if (icons.empty()) {
    pointer->visible = false;
    return;
  }
  const int rows = (int(icons.size()) - 1) / panel.columns + 1;
  GUI::createIconMatrix(icons, panel.columns, 0, top, 1, currentMenu == "summon" ? -1 : 0);
  panel.stretch(int(icons.size()), top);
  // Taller lists grow upwards: three rows start at 445 - 132 = 313, four at 269.
  panel.y = rows <= 2 && upToTwoRows ? upToTwoRows : 445 - rows * (currentMenu == "summon" ? 42.7 : 44);
  panel.title = currentMenu == "recent" ? text("battle.recent") : "";
  openList(panel);
}

void BattleMenu::openRecentMenu() {
  switchTo("recent");
  openSkills(Battle::currentPlayer->recentSkills, *skillMenuBig, 0, 401);  // low enough that two rows hide no hero
}

void BattleMenu::openAttackMenu() {
  if (!switchTo("attack")) return;
  Player& hero = *Battle::currentPlayer;
  if (hero.skillsLimit.empty()) return;
  // Unless the limit is at 100 and the hero has a limit skill, there is nothing to choose, and the
  // first attack is selected at once without a list.
  if (hero.limit != 100 || !hero.hasLimitSkill()) return selectSkill(hero.skillsLimit[0]);
  std::vector<Spell*> attacks;
  for (Spell* skill : hero.skillsLimit)
    if (skill && skill->level != 0 && skill->owned) attacks.push_back(skill);
  // Two attacks to a row, and each row lifts the panel by 22: three attacks give 277 - 44 = 233.
  openSkills(attacks, *skillMenuSmall, -60, 277 - (int(attacks.size()) + 1) / 2 * 22);
}

void BattleMenu::openTacticsMenu() {
  if (!switchTo("tactics")) return;
  openSkills({Spells::defend, Spells::skip, Spells::swap, Spells::standby, Spells::flee}, *skillMenuSmall, -50, 0);
}

void BattleMenu::openSkillMenu() {
  if (!switchTo("skill")) return;
  auto skills = learnt(Battle::currentPlayer->skillsMain);
  // Six skills make two rows and put the panel at 420 - 44 - 100 = 276. From three rows on
  // openSkills() disregards this value.
  openSkills(skills, *skillMenuBig, 0, 420 - rowsOf(skills) * 22 - 100);
}

void BattleMenu::openSpecialMenu() {
  if (!switchTo("special")) return;
  auto skills = learnt(Battle::currentPlayer->skillsSub);
  openSkills(skills, *skillMenuBig, 0, 440 - rowsOf(skills) * 22 - 80);
}

void BattleMenu::openSummonMenu() {
  if (!switchTo("summon")) return;
  std::vector<Spell*> owned;
  for (Spell* summon : Spells::summons)
    if (summon && summon->owned) owned.push_back(summon);
  openSkills(owned, *skillMenuBig, 0, 430 - rowsOf(owned) * 25 - 20);
}

// Each kind of food has a cell of its own, which stays empty while the party has none.
void BattleMenu::openItemMenu() {
  if (!switchTo("item")) return;
  std::vector<Icon*> icons;
  for (Item* food : Items::FOOD_LIST) {
    // The empty place is added before the check, so each food keeps the cell of its index in
    // FOOD_LIST whatever else has run out.
    icons.push_back(nullptr);
    if (!food || food->quantity <= 0) continue;
    const bool rare =
        food == Items::pizza || food == Items::sauce || food == Items::burger || food == Items::orangejuice;
    icons.back() = &GUI::createIcon(*skillMenuHuge, food, command(),
                                    {.enabled = !(rare && Options::noRareFood), .mode = Icon::ITEM});
  }
  GUI::createIconMatrix(icons, skillMenuHuge->columns);
  openList(*skillMenuHuge);
}

// ---------------------------------------------------------------- equipment

void BattleMenu::openEquipMenu() {
  // The result can be ignored, as "equip" never counts as given again.
  switchTo("equip");
  Player& hero = *Battle::currentPlayer;
  std::vector<Icon*> icons;
  for (int place = 0; place < 6; ++place) {
    // A piece waiting to be accepted is shown before the one worn, and a bare slot as
    // Equips::empty, so the icon always gets a piece.
    Equip* piece = newEquips[place] ? newEquips[place] : hero.slot(slotOfPlace[place]);
    icons.push_back(&GUI::createIcon(*equipMenu, piece ? piece : Equips::empty,
                                     [this](const Thing& thing) { selectEquip(*std::get<Equip*>(thing)); },
                                     {.mode = Icon::EQUIP, .param = place}));
  }
  GUI::createIconMatrix(icons, equipMenu->columns);
  accept->enabled = equipFlag;
  openList(*equipMenu);
}

void BattleMenu::selectEquip(Equip& worn) {
  hideSkillMenus();
  // hideSkillMenus() has just hidden the pointer, though the equipment is still being chosen.
  pointer->visible = true;
  IconPanel& panel = worn.type == Equip::FLAIR ? *equipMenu3 : *equipMenu2;
  const auto icons = GUI::createWardrobe(
      panel, worn.type, [this](const Thing& thing) { selectEquip2(std::get<Equip*>(thing)); },
      [this](const Equip& piece) { return !piece.equipped2(newEquips, *Battle::currentPlayer); });
  GUI::createIconMatrix(icons, panel.columns);
  openList(panel);
}

// Null in newEquips means no change. Choosing what the hero already wears therefore takes back an
// earlier choice, and equipFlag falls once no place holds a new piece.
void BattleMenu::selectEquip2(Equip* piece) {
  const Equip* worn = Battle::currentPlayer->slot(slotOfPlace[equipPos]);
  newEquips[equipPos] = piece == (worn ? worn : Equips::empty) ? nullptr : piece;
  equipFlag = std::any_of(newEquips.begin(), newEquips.end(), [](const Equip* chosen) { return chosen; });
  openEquipMenu();
}

// The empty piece is passed, not null, since taking something off is a change like any other.
void BattleMenu::removeFlair() { selectEquip2(Equips::empty); }
void BattleMenu::cancelEquipSelection() { openEquipMenu(); }

void BattleMenu::acceptEquips() {
  selectedSkill = {};
  if (!equipFlag) return stage::playSound("refused");
  // Copied because newEquips is cleared by hideSkillMenus() as soon as another menu is current,
  // while the pieces are put on only after the calls below.
  const auto chosen = newEquips;
  Player& hero = *Battle::currentPlayer;
  hideSkillMenus();
  selectTarget(&hero);
  // In this order slots 1, 2 and 3 are filled before 4, 5 and 6, although the menu shows them
  // alternately.
  for (int place : puttingOn)
    if (chosen[place]) hero.slot(slotOfPlace[place]) = chosen[place];
  MapMenu::completeTip(6);
  hero.buffHP();
  hero.buffMP();
}
