/*
 * Builds all buttons once and afterwards only switches their visibility. The page and the hero are
 * set by two separate calls, which may come in either order, since both work out the limit button
 * from `shown` and `limit`. A press goes through Battle::menu to the method in the command's table
 * row, and the row's name links an open list back to its button.
 */
#include "battle/ui/command_menu.h"

#include <algorithm>

#include "anim/icon_art.h"
#include "battle/battle.h"
#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "data/equips.h"
#include "interface/icon.h"
#include "interface/panels.h"

namespace {

constexpr double left = 272, width = 88, height = 36;

struct Command {
  const char *name, *tone, *mark;
  double middle;
  void (BattleMenu::*open)();
};
// The order matters: commands[0] must be attack, since it lends its handler to the limit button
// and shows the hero's weapon. The number is the y of the button's middle: with a height of 36,
// attack reaches from 202 to 238.
constexpr Command commandList[] = {
    {"attack", "red", "attack", 220, &BattleMenu::openAttackMenu},
    {"tactics", "gold", "button-tactics", 264, &BattleMenu::openTacticsMenu},
    {"skill", "blue", "button-skills", 303, &BattleMenu::openSkillMenu},
    {"special", "violet", "magicAttack", 344, &BattleMenu::openSpecialMenu},
    {"summon", "green", "button-summons", 386, &BattleMenu::openSummonMenu},
    {"equip", "teal", "button-equips", 428, &BattleMenu::openEquipMenu},
    {"item", "blue", "button-items", 469, &BattleMenu::openItemMenu},
};

}  // namespace

double CommandMenu::heightOf(const std::string& menu) {
  for (const Command& command : commandList)
    if (command.name == menu) return command.middle;
  // A name without a button, such as "recent", ends up below the lowest one, which is at 469.
  return 1000;
}

CommandMenu::CommandMenu() : Popup("commandMenu") {
  for (const Command& command : commandList) {
    auto& button = make<kit::Button>(width, height, text("battle." + std::string(command.name)), command.tone);
    button.name = command.name;
    button.moveTo(left, command.middle - 18);
    button.icon = anim::mark(command.mark);
    button.onPress = [open = command.open] {
      if (Battle::menu) (*Battle::menu.*open)();
    };
    commands.push_back(&button);
  }
  limitButton = &make<stage::Clip>("limit");
  limitButton->hitBox = {left, 161, width, 36};
  limitButton->onPress = commands[0]->onPress;  // opens the attack list, which holds the limit breaks
  // All captions get the text size at which the longest one fits.
  double size = 14;
  for (kit::Button* button : commands) {
    // The words have 88 - 38 = 50 units, so a caption 70 wide at size 14 asks for 14 * 50 / 70 =
    // 10. Wider ones stay at 10 and may exceed the room.
    const double room = width - 38, wide = stage::measureText(button->caption, {.size = 14}).width;
    size = std::min(size, 14 * room / wide);
  }
  for (kit::Button* button : commands) button->textSize = std::max(size, 10.0);
  cancel = &make<kit::Button>(width, 40, text("battle.cancel"), "red");
  cancel->name = "cancel";
  cancel->moveTo(left, 207);
  cancel->textSize = 16;
  cancel->onUse = [] {
    if (Battle::menu) Battle::menu->cancelSelection();
  };
  show(COMMANDS);
}

void CommandMenu::show(Page page) {
  shown = page;
  for (kit::Button* button : commands) button->visible = page == COMMANDS;
  cancel->visible = page == CANCEL;
  limitButton->visible = page == COMMANDS && limit;
}

void CommandMenu::show(const Player& hero) {
  playerNo = hero.playerNo;
  // A full gauge is not enough: without a limit skill the usual caption stays.
  limit = hero.limit == 100 && hero.hasLimitSkill();
  limitButton->visible = shown == COMMANDS && limit;
  if (hero.weapon) commands[0]->icon = anim::icon(hero.weapon->icon);
}

bool CommandMenu::goesBack() const { return cancel->visible && kit::pointed(*cancel); }

void CommandMenu::light(const std::string& menu) {
  // A name that fits no button, such as "", puts out all lights.
  for (kit::Button* button : commands) button->chosen = button->name == menu;
}

void CommandMenu::draw(stage::Canvas& canvas) const {
  if (!playerNo) return;
  if (page() == CANCEL && !why.empty()) {
    auto style = kit::body(15);
    style.outline = kit::ink;
    style.outlineWidth = 2.5;
    kit::write(canvas, left + width + 12, cancel->y + 10, why, style);
  }
  // The same box as limitButton's hit area, so a press on the head lands there; change both
  // together.
  kit::draw(canvas, "portrait", {left, 161, width, 36});
  drawHead(canvas, playerNo, left + 1, 156, 40);
  auto style = kit::number(limit ? 15 : 13);
  if (limit) style.colour = kit::gold;
  style.align = stage::TextStyle::centre;
  kit::writeIn(canvas, {left + 38, 163, 44, 32}, text(limit ? "battle.limit" : "hero." + std::to_string(playerNo)),
               style);
}
