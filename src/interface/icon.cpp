#include "interface/icon.h"

#include <array>
#include <cmath>
#include <map>
#include <mutex>

#include "anim/figure.h"
#include "anim/icon_art.h"
#include "battle/battle.h"
#include "battle/ui/battle_menu.h"
#include "data/equips.h"
#include "data/foe_kinds.h"
#include "data/items.h"
#include "data/medals.h"
#include "data/spells.h"
#include "interface/gui.h"
#include "interface/panels.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/game.h"

namespace {

// Shared by all icons, since only one can be pressed at a time.
int pressTimer = 0;
bool longPress = false;

template <class Record>
Record* as(const Thing& thing) {
  auto* held = std::get_if<Record*>(&thing);
  return held ? *held : nullptr;
}

std::string numberOf(const Thing& data, Icon::Mode mode, int given) {
  std::string shown;
  auto* item = as<Item>(data);
  auto* spell = as<Spell>(data);
  auto* equip = as<Equip>(data);
  if (mode == Icon::ITEM && item && item->quantity != 1) shown = std::to_string(item->quantity);
  if ((mode == Icon::SKILL || mode == Icon::SUMMON) && spell)
    if (int cost = whole(spell->getStats().MP)) shown = std::to_string(cost);
  if (mode == Icon::EQUIP && equip && equip != Equips::empty)
    shown = text("word.levelShort") + std::to_string(equip->level);
  if (given != 0 && given != 1) shown = std::to_string(given);
  return Icon::text.empty() ? shown : Icon::text;
}

anim::Figure figureOf(const FoeKind& kind) {
  static auto* figures = new std::map<const FoeKind*, anim::Figure>;
  static std::mutex lock;
  std::lock_guard guard(lock);
  auto [found, isNew] = figures->try_emplace(&kind);
  if (isNew) found->second = anim::Figure::foe(std::string(kind.clip->name.text()), kind.firstVariant);
  return found->second;
}

bool onMap() { return Game::mode == Game::MAP; }

// The page that compares a piece of its list with what the hero wears; null if the icon lies on another one.
ComparesEquips* comparingPage(const Icon& icon) {
  if (icon.mode != Icon::EQUIP || icon.param != Icon::IN_EQUIP_LIST || !onMap()) return nullptr;
  for (stage::Clip* above = icon.parent(); above; above = above->parent())
    if (auto* page = dynamic_cast<ComparesEquips*>(above)) return page;
  return nullptr;
}

}  // namespace

void drawFoe(stage::Canvas& canvas, const FoeKind& kind) {
  if (!kind.clip) return;
  const anim::Figure figure = figureOf(kind);
  if (!figure) return;
  const stage::Box body = figure.box();
  const double scale = std::min(40 / std::max(1.0, body.width), 40 / std::max(1.0, body.height));
  canvas.push(
      stage::Matrix::at(25 - (body.x + body.width / 2) * scale, 25 - (body.y + body.height / 2) * scale, scale, scale));
  figure.draw(canvas, 0);
  canvas.pop();
}

void drawHead(stage::Canvas& canvas, int playerNo, double x, double y, double size) {
  if (playerNo < 1 || playerNo > 4) return;
  static auto* heads = new std::array<anim::Figure, 4>;
  anim::Figure& head = (*heads)[playerNo - 1];
  if (!head) head = anim::Figure::hero(std::string(Heroes::record(playerNo).name));
  canvas.push(stage::Matrix::at(x, y));
  head.drawPortrait(canvas, size);
  canvas.pop();
}

Icon::Icon(Thing shown, OnClick choose, const Settings& settings)
    : Clip(keyOf(shown)),
      data(std::move(shown)),
      mode(settings.mode),
      onChoose(std::move(choose)),
      param(settings.param),
      tooltip(settings.tooltip),
      tooltipLayer(settings.tooltipLayer),
      disabled(!settings.enabled) {
  frames = 6;
  number = numberOf(data, mode, settings.number);
  hitBox = {0, 0, 50, 50};
  onPress = [this] { press(); };
  onRelease = [this] { release(); };
  onLeave = [this] { leave(); };
  picture = iconOf(data);
  if (mode == QUEST) picture = QUEST_PICTURE;
  if (mode == CURSOR) picture = EMPTY;
  if (Medal* medal = as<Medal>(data); medal && mode == MEDAL) {
    if (!medal->unlocked) picture = LOCKED_MEDAL;
    if (medal->aced) player = 8;
  }
  if (mode == BUBBLE) hitBox = {-13, -15, 26, 32};
  touchable = mode != CURSOR;
  hand = (!disabled && param != FOR_SHOW) || mode == EQUIP || (mode == SKILL && param == ON_SKILL_PAGE);
  go(disabled ? DISABLED : NORMAL, false);
}

void Icon::show(int number) { picture = number; }

void Icon::showWearer() {
  Equip* piece = as<Equip>(data);
  for (const HeroKit* hero : Heroes::kits)
    if (hero && piece)
      for (Equip* worn : hero->worn())
        if (worn == piece) player = hero->playerNo;
}

// ---------------------------------------------------------------- how it looks

void Icon::draw(stage::Canvas& canvas) const {
  if (mode == BUBBLE) {
    const bool down = frame() == PRESSED;
    kit::draw(canvas, "info", 0, down ? 1 : 0, down ? 0.92 : 1);
    return;
  }
  if (mode == CURSOR) {
    if (picture != EMPTY) canvas.picture(anim::icon(picture));
    return;
  }
  const bool dim = frame() == DISABLED || frame() == PRESSED_DISABLED;
  const bool down = frame() == PRESSED || frame() == PRESSED_DISABLED;
  std::string_view slot = "slot";
  if (down) slot = "slot-pressed";
  else if (dim) slot = "slot-off";
  else if (frame() == HIGHLIGHTED) slot = "slot-chosen";
  kit::draw(canvas, slot, hitBox);
  canvas.push(down ? stage::Matrix::at(1.5, 2.5, 0.94, 0.94) : stage::Matrix{}, {dim ? 0.45f : 1.f});
  if (auto kind = std::get_if<const FoeKind*>(&data)) drawFoe(canvas, **kind);
  else if (picture && picture != EMPTY) canvas.picture(anim::icon(picture));
  canvas.pop();
  if (!number.empty() && number != " ") {
    auto style = kit::number(13);
    style.align = stage::TextStyle::right;
    const double width = stage::measureText(number, style).width;
    if (width > 54) style.size *= 54 / width;
    // A long word, like the kind of a piece, stands in the middle.
    if (width > 45) style.align = stage::TextStyle::centre;
    kit::write(canvas, width > 45 ? 25 : 47, 47 - style.size * 1.14, number, style);
  }
  if (player >= 1 && player <= 4) {
    canvas.fill({-8, -8, 23, 23}, kit::ink, 11.5);
    canvas.fill({-6, -6, 19, 19}, stage::rgb(0xf0c878), 9.5);
    canvas.fill({-4.5, -4.5, 16, 16}, stage::rgb(0x6d86d6), 8);
    drawHead(canvas, player, -6.5, -7, 20);
  } else if (player == 8) {
    canvas.picture(anim::mark("button-skills"), stage::Matrix::at(-6, -6, 0.44, 0.44));
  }
}

// ---------------------------------------------------------------- what it answers

void Icon::press() {
  // Some that can't be chosen still sink in, as they answer with a tooltip or a message.
  const bool givesWay = (mode == EQUIP && param != IN_EQUIP_LIST) || (mode == SKILL && param == ON_SKILL_PAGE);
  if (!disabled && param != FOR_SHOW) go(PRESSED, false);
  if (disabled && givesWay) go(PRESSED_DISABLED, false);
  pressedHere = true;
  longPress = false;
  stage::stopTimer(pressTimer);
  // Not stopped when the pointer leaves: a long press that slips off still opens the tooltip.
  pressTimer = stage::after(333, [pressed = stage::Link<Icon>(this)] {
    longPress = true;
    if (pressed) pressed->showTooltip();
  });
}

void Icon::release() {
  unhighlight();
  if (!pressedHere) return;
  pressedHere = false;
  stage::stopTimer(pressTimer);
  if (mode == BUBBLE) {
    if (onChoose) onChoose(data);
    return;
  }
  if (longPress) return;
  if (onChoose) choose();
  else showTooltip();
}

void Icon::leave() {
  pressedHere = false;
  unhighlight();
  hideTooltip();
}

void Icon::unhighlight() {
  const Quest* quest = as<const Quest>(data);
  const bool done = mode == QUEST && quest && !quest->flag;
  go(disabled || done ? DISABLED : NORMAL, false);
}

void Icon::choose() {
  const bool can = !disabled || (mode == EQUIP && param != IN_EQUIP_LIST && param != IN_SHOP && onMap()) ||
                   (mode == SKILL && param == ON_SKILL_PAGE);
  if (!can || (mode == SKILL && param == FOR_SHOW)) {
    if (auto refuse = onRefuse) refuse();
    else stage::playSound("refused");
    return;
  }
  if (mode == EQUIP && param != -1) {
    if (Battle::menu) Battle::menu->equipPos = param;
    else if (param < 8) Global::pos = param;
  }
  if (!onChoose) return;
  if (onMap()) stage::playSound("press");
  const auto run = onChoose;  // copies: the callback may remove this icon
  const Thing chosen = data;
  run(chosen);
}

// The kind of tooltip that suits what it shows; 0: none.
int Icon::usualTooltip() const {
  const bool left = x < 400;  // tooltips open toward the screen's middle
  switch (mode) {
    case ITEM:
    case TACTIC:
      return Tooltip::WORDS;
    case DROP:
      return Tooltip::DROP;
    case SUMMON:
      return Tooltip::SUMMON;
    case EQUIP:
      return as<Equip>(data) == Equips::empty ? 0 : Tooltip::EQUIP;
    case FOE:
      return left ? Tooltip::FOE_RIGHT : Tooltip::FOE_LEFT;
    case MEDAL:
      return left ? Tooltip::WORDS_RIGHT : Tooltip::WORDS_LEFT;
    case QUEST:
      return left ? Tooltip::QUEST_RIGHT : Tooltip::QUEST_LEFT;
    case SKILL:
      if (param == ON_SKILL_PAGE) return 0;
      return param == FOR_SHOW ? Tooltip::NAME_LEFT : Tooltip::SPELL;
    case TREASURE:
      return Tooltip::SPELL;
    case BUBBLE:
    case CURSOR:
      break;
  }
  return 0;
}

void Icon::showTooltip() {
  if (!parent()) return;
  if (Equip* piece = as<Equip>(data))
    if (auto* page = comparingPage(*this)) page->showStats(*piece);
  if (mode == BUBBLE) {
    if (onChoose) onChoose(data);
    return;
  }
  const int kind = tooltip ? tooltip : usualTooltip();
  if (!kind) return;
  const double below = !tooltip && (mode == FOE || mode == MEDAL || mode == QUEST) ? 30 : 25;
  GUI::showTooltip(*parent(), x + 25, y + below, data, kind, tooltipLayer);
}

void Icon::hideTooltip() {
  if (mode == BUBBLE) {
    if (Battle::menu) Battle::menu->hideFoeStats();
    return;
  }
  if (auto* page = comparingPage(*this)) page->hideStats();
  GUI::removeTooltip();
}

// ---------------------------------------------------------------- resting on it

Icon* RestingPointer::watch(const stage::Clip& page) {
  constexpr double tremble = 4;  // a pressing hand moves the mouse by less, keys by more
  const stage::Point now = stage::pointer();
  const bool rests = now.x == at.x && now.y == at.y;
  at = now;
  if (!rests) rested = 0;
  if (std::hypot(now.x - since.x, now.y - since.y) >= tremble) waits = used = false;

  stage::Clip* under = stage::touchedAt(now);
  while (under && under != &page && !dynamic_cast<HasTooltip*>(under)) under = under->parent();
  if (under == &page) under = nullptr;
  auto* icon = dynamic_cast<Icon*>(under);
  const bool appeared = under && !over && rests, isUsed = stage::pressed() && (icon || !under);
  over = under != nullptr;
  if (appeared || isUsed) {
    waits = true;
    since = now;
  }
  used |= isUsed;
  if (icon && !used && icon->frame() == Icon::NORMAL) icon->go(Icon::HIGHLIGHTED, false);
  if (!under) answered = nullptr;
  if (!under || waits) return nullptr;

  const bool isNew = answered.get() != under;
  answered = under;
  if (!icon) {
    if (isNew) dynamic_cast<HasTooltip&>(*under).showTooltip();
    return nullptr;
  }
  if (isNew) rested = 0;
  ++rested;
  if (rested == 8 && !GUI::tooltip && icon->mode != Icon::BUBBLE) icon->showTooltip();
  return isNew ? icon : nullptr;
}
