#include "battle/ui/battle_menu.h"

#include <algorithm>
#include <cmath>

#include "battle/foe.h"
#include "battle/player.h"
#include "battle/skills.h"
#include "battle/target_mc.h"
#include "battle/ui/command_menu.h"
#include "battle/ui/crosshair.h"
#include "battle/ui/icon_panel.h"
#include "battle/ui/speech_box.h"
#include "battle/ui/status_display.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "interface/gui.h"
#include "interface/panels.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/game.h"
#include "state/options.h"

// The arrow that bobs over the acting hero.
class PlayerArrow : public stage::Clip {
 public:
  PlayerArrow() : Clip("playerArrow") {
    frames = 80;
    label("intro", 2);
    label("middle", 13);
    label("outro", 73);
    touchable = visible = false;
    stop();
  }
  void script() override {
    if (frame() == 1) {
      stop();
      visible = false;
    }
    if (frame() == 4) visible = true;
    if (frame() == 72) go("middle");
  }
  void draw(stage::Canvas& canvas) const override {
    const int now = frame();
    double size = 1;
    if (now < 8) size = 0.5 + 0.125 * (now - 4);
    if (now >= 73) size = 1 - (now - 72) / 6.0;
    if (size > 0) kit::draw(canvas, "arrow", 0, 3 * std::sin(now * 6.283 / 20), size);
  }
};

namespace {

// A small arrow that points to the right.
class Pointer : public stage::Clip {
 public:
  Pointer(std::string name, double x, double size) : Clip(std::move(name)) {
    this->x = x;
    scaleX = scaleY = size;
    rotation = -90;
    visible = touchable = false;
  }
  void draw(stage::Canvas& canvas) const override { kit::draw(canvas, "arrow", 0, 0); }
};

constexpr double slotHeights[] = {368, 398, 428};

}  // namespace

BattleMenu::BattleMenu() : Clip("battleMenu") {
  Game::mode = Game::BATTLE;
  frames = 2;  // so that script() runs in every tick
  makeDisplays();
  pointer2 = &heroSide->make<Pointer>("pointer2", 10, 0.6);
  commandMenu = &make<CommandMenu>();
  skillMenuSmall = &make<IconPanel>("skillMenuSmall", 2);
  skillMenuBig = &make<IconPanel>("skillMenuBig", 3);
  skillMenuHuge = &make<IconPanel>("skillMenuHuge", 4, 7);
  equipMenu = &make<IconPanel>("equipMenu", 2, 3, 42);
  equipMenu2 = &make<IconPanel>("equipMenu2", 5, 4, 42);
  equipMenu3 = &make<IconPanel>("equipMenu3", 8, 5, 42);
  for (IconPanel* panel : {skillMenuHuge, equipMenu, equipMenu2, equipMenu3}) panel->y = 514 - panel->bottom();
  auto button = [this](IconPanel& panel, const char* name, const char* tone, double x, double width,
                       void (BattleMenu::*run)()) {
    auto& made = panel.make<kit::Button>(width, 36, text("battle." + std::string(name)), tone);
    made.name = name;
    made.moveTo(x, panel.bottom() - 50);
    made.onPress = [this, run] { (this->*run)(); };
    return &made;
  };
  accept = button(*equipMenu, "accept", "gold", 0, 101, &BattleMenu::acceptEquips);
  button(*equipMenu2, "cancel", "red", 0, 101, &BattleMenu::cancelEquipSelection);
  button(*equipMenu3, "cancel", "red", 0, 101, &BattleMenu::cancelEquipSelection);
  button(*equipMenu3, "remove", "blue", 110, 101, &BattleMenu::removeFlair);
  pointer = &make<Pointer>("pointer", 372, 0.8);
  playerArrow = &make<PlayerArrow>();
  speechBox = &make<SpeechBox>();
  makeOverlays();
  cursor = &GUI::createIcon(*this, {}, {}, {.mode = Icon::CURSOR});
  cursor->name = "cursor";
  cursor->scaleX = cursor->scaleY = 0.66;
  cursor->visible = false;
  pointerMoves = stage::listen(stage::Input::move, [this](const stage::Input&) { moveCursor(); });
  rightButton = stage::listen(stage::Input::rightPress, [this](const stage::Input&) { onRightClick(); });
}

void BattleMenu::script() { resting.watch(*this); }

void BattleMenu::tearDown() {
  speechBox->clear();
  stage::stopListening(rightButton);
  stage::stopListening(pointerMoves);
  GUI::removeIcons();
}

void BattleMenu::moveCursor() {
  const stage::Point there = fromCanvas(stage::pointer());
  cursor->moveTo(there.x - 12, there.y - 6);
  cursor->tint.alpha = commandMenu->goesBack() ? 0 : 1;  // the icon would hide the button's caption
}

void BattleMenu::emptyCursor() {
  cursor->show(Icon::EMPTY);
  cursor->visible = false;
}

// ---------------------------------------------------------------- a hero's turn

void BattleMenu::startTurn() {
  Player* hero = Battle::currentPlayer;
  if (Debug::trailerMode) visible = true;
  showSwapCrosshairs();
  selectedSkill = {};
  newEquips = {};
  equipFlag = false;
  showInfoBubbles();
  commandMenu->open();
  commandMenu->show(CommandMenu::COMMANDS);
  commandMenu->show(*hero);
  Skills::setUser(hero);
  hero->startTurn();
  openRecentMenu();
  if (!hero->slime && hero->graphic) {
    playerArrow->moveTo(hero->graphic->getX(4) - 5, hero->graphic->getY(4) - 40);
    if (hero->statusDisplay) playerArrow->y = std::min(playerArrow->y, hero->statusDisplay->top() - 10);
    playerArrow->go("intro");
  }
  for (std::size_t i = 0; i < Battle::players.size() && i < 3; ++i)
    if (hero == Battle::players[i]) {
      pointer2->y = slotHeights[i];
      pointer2->visible = true;
    }
}

void BattleMenu::selectSkill(Battle::Selected command) {
  hideStats();
  removeCrosshairs();
  cursor->show(Icon::EMPTY);
  if (command.spell) cursor->show(command.spell->icon);
  if (command.item) cursor->show(command.item->icon);
  cursor->visible = true;
  hideSkillMenus();
  commandMenu->show(CommandMenu::CANCEL);
  moveCursor();
  selectedSkill = command;
  if (command.target() == Target::AUTO) selectTarget(Battle::currentPlayer);
  else showCrosshairs(command.target());
  if (command.spell == Spells::flee) static_cast<Crosshair&>(*crosshairs.back()).question = text("battle.runAway");
  commandMenu->why = command.target() == Target::DEAD_ALLY && crosshairs.empty() ? text("battle.nobodyAsleep") : "";
  cursor->toTop();
  stage::ignoreDoubleClick();  // a double click doesn't also press what lies under the list
}

void BattleMenu::selectTarget(Target* target) {
  Player* hero = Battle::currentPlayer;
  if (!hero) return;
  if (Debug::trailerMode) visible = false;
  emptyCursor();
  if (hero->weapon) Global::element = hero->weapon->element;
  hideInfoBubbles();
  Battle::selectedTarget = target;
  hero->turnTaken = true;
  Spell* spell = selectedSkill.spell;
  if (spell && spell == Spells::defend) {
    if (hero->graphic) hero->graphic->animate("defend");
    ++hero->status[Status::DEFEND];
    addToRecent(spell);
  } else if (spell && spell == Spells::skip) {
    addToRecent(spell);
  } else if (spell && spell == Spells::swap) {
    hero->turnTaken = false;
    Battle::swapPlayer = static_cast<Player*>(target);
  } else if (spell && spell == Spells::standby) {
    hero->turnTaken = false;
    Battle::standbySwitch = true;
    if (target->graphic) target->graphic->animate(target->dead ? "dragout" : "hide");
  } else if (spell && spell == Spells::flee) {
    Battle::flee();
  } else if (currentMenu == "item" && selectedSkill.item) {
    hero->useItem(selectedSkill.item);
    --selectedSkill.item->quantity;
  } else if (currentMenu == "equip") {
    if (hero->graphic) hero->graphic->animate("equip");
  } else if (spell) {
    // After useSkill(), which sets the user: costs are read at his level.
    hero->useSkill(spell);
    int cost = whole(spell->getStats().MP);
    if (currentMenu == "summon") {
      Battle::SP -= cost;
    } else {
      hero->realMP -= cost;
      addToRecent(spell);
    }
  }
  endTurn();
}

void BattleMenu::quickSwapPlayer(Player& hero) {
  emptyCursor();
  if (Battle::currentPlayer) Battle::currentPlayer->turnTaken = false;
  Battle::selectedTarget = Battle::swapPlayer = &hero;
  hideSkillMenus();
  hideInfoBubbles();
  endTurn();
}

void BattleMenu::endTurn() {
  removeCrosshairs();
  commandMenu->close();
  turnStarted = false;
  if (playerArrow->visible) playerArrow->go("outro");
  else playerArrow->go(1, false);
  pointer2->visible = false;
  updatePlayerBars();
}

void BattleMenu::cancelSelection() {
  stage::ignoreDoubleClick();  // the commands lie under the same button
  Spell::SUMMON = false;
  emptyCursor();
  commandMenu->show(CommandMenu::COMMANDS);
  removeCrosshairs();
  showSwapCrosshairs();
  openRecentMenu();
}

// Goes one step back, whatever is open.
void BattleMenu::onRightClick() {
  hideStats();
  const bool commands = commandMenu->visible && commandMenu->page() == CommandMenu::COMMANDS;
  if (equipMenu2->visible || equipMenu3->visible) {
    cancelEquipSelection();
  } else if (!currentMenu.empty() && commands) {
    hideSkillMenus();
    currentMenu.clear();
    openRecentMenu();
  }
  if (commandMenu->visible && commandMenu->page() == CommandMenu::CANCEL) cancelSelection();
  if (speaking()) nextText();
}

// Keeps the six latest skills, newest first. Free ones are left out, except for the plain attack.
void BattleMenu::addToRecent(Spell* spell) {
  Player* hero = Battle::currentPlayer;
  bool plainAttack = !hero->skillsLimit.empty() && spell == hero->skillsLimit[0];
  if (!plainAttack && (spell->MP.empty() || spell->MP[0] == 0)) return;
  auto& recent = hero->recentSkills;
  std::erase(recent, spell);
  recent.insert(recent.begin(), spell);
  if (recent.size() > 6) recent.resize(6);
}

// ---------------------------------------------------------------- whom a command reaches

void BattleMenu::showCrosshair(Target& target, bool deadToo) {
  if ((target.dead && !deadToo) || !target.graphic) return;
  auto& mark = make<Crosshair>(&target);
  mark.moveTo(target.graphic->getX(2), target.graphic->getY(2));
  mark.scaleX = mark.scaleY = 1.2;
  if (target.isPlayer) mark.name = "on" + target.graphicType;
  crosshairs.emplace_back(mark);
  if (target.isPlayer) return;
  const auto foe = std::find(Battle::foes.begin(), Battle::foes.end(), &target);
  mark.name = "onFoe" + std::to_string(foe - Battle::foes.begin());
  // Its whole body answers like the mark, but lies under all marks, and under the bodies of foes drawn in front of it.
  const auto behind = std::count_if(Battle::foes.begin(), foe, [&](const Foe* other) {
    return other && !other->dead && other->graphic && other->graphic->depth() < target.graphic->depth();
  });
  auto& body = make<stage::Clip>();
  body.hitBox = target.graphic->seenBox();
  body.onEnter = mark.onEnter;
  body.onLeave = mark.onLeave;
  body.onPress = mark.onPress;
  body.onRelease = mark.onRelease;
  body.setDepth(int(behind));
  crosshairs.emplace_back(body);
}

void BattleMenu::groupCrosshair(double x, double y, double size, std::vector<Target*> group) {
  std::erase_if(group, [](const Target* one) { return !one || one->dead || !one->graphic; });
  auto& mark = make<Crosshair>(std::move(group));
  mark.moveTo(x, y);
  mark.scaleX = mark.scaleY = size;
  mark.surround();
  mark.setDepth(0);
  crosshairs.emplace_back(mark);
}

bool BattleMenu::aimsAt(const Target& one) const {
  return std::any_of(crosshairs.begin(), crosshairs.end(), [&](auto& mark) {
    auto* aim = dynamic_cast<const Crosshair*>(mark.get());
    return aim && aim->frame() >= Crosshair::OVER && aim->reaches(one);
  });
}

void BattleMenu::showCrosshairs(Target::Kind kind) {
  if (kind == Target::ONE_ENEMY || kind == Target::CENTER_ENEMY || kind == Target::ONE_ANY)
    for (Foe* foe : Battle::foes)
      if (foe) showCrosshair(*foe);
  std::vector<Target*> everybody;
  for (Player* hero : Battle::players) {
    if (selectedSkill.item && !hero->canEat()) continue;
    everybody.push_back(hero);
    if (hero->canBeChosen(kind)) showCrosshair(*hero, true);
  }
  if (kind == Target::ALL_ALLY) groupCrosshair(150, 200, 3, everybody);
  if (kind == Target::ALL_ENEMY) groupCrosshair(550, 230, 3, {Battle::foes.begin(), Battle::foes.end()});
  everybody.insert(everybody.end(), Battle::foes.begin(), Battle::foes.end());
  if (kind == Target::ALL) groupCrosshair(350, 240, 4.5, everybody);
}

void BattleMenu::showSwapCrosshairs() {
  for (Player* hero : Battle::players) {
    if (hero == Battle::currentPlayer || !hero->canTakeTurn() || !hero->graphic) continue;
    auto& mark = make<SwapMarker>(*hero);
    mark.moveTo(hero->graphic->getX(2) - 5, hero->graphic->getY(2) + 15);
    mark.scaleX = mark.scaleY = 1.2;
    mark.setDepth(0);
    crosshairs.emplace_back(mark);
  }
}

void BattleMenu::removeCrosshairs() {
  for (auto& mark : std::exchange(crosshairs, {}))
    if (mark) mark->remove();
}

void BattleMenu::showInfoBubbles() {
  for (std::size_t i = 0; i < Battle::foes.size(); ++i) {
    Foe* foe = Battle::foes[i];
    if (!foe || foe->dead || !foe->graphic) continue;
    if (!foe->isScanned() && !Debug::bestiary && !Options::autoScan) continue;
    auto& bubble =
        make<Bubble>(foe, [this](const Thing& thing) { showFoeStats(*static_cast<Foe*>(std::get<Target*>(thing))); });
    bubble.name = "infoFoe" + std::to_string(i);
    bubble.moveTo(foe->graphic->getX(4) + 35, std::max(foe->graphic->getY(4), StatusDisplay::highest()) + 25);
    bubble.setDepth(0);
    bubbles.emplace_back(bubble);
  }
}

void BattleMenu::hideInfoBubbles() {
  for (auto& bubble : std::exchange(bubbles, {}))
    if (bubble) bubble->remove();
}

// ---------------------------------------------------------------- speech

void BattleMenu::say(const std::string& words, const Speaker& speaker) {
  hideStats();
  speechBox->say(words, speaker);
}

bool BattleMenu::speaking() const { return speechBox->busy(); }
void BattleMenu::nextText() { speechBox->nextText(); }
