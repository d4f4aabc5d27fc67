#include "interface/tooltip.h"

#include "anim/icon_art.h"
#include "battle/battle.h"
#include "battle/player.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "interface/gui.h"
#include "stage/stage.h"

namespace {

constexpr double margin = 12, markSize = 18, lineHeight = 22, widest = 236;

bool opensLeft(int kind) {
  switch (kind) {
    case Tooltip::STATUS_LEFT:
    case Tooltip::WORDS_LEFT:
    case Tooltip::EQUIP_LEFT:
    case Tooltip::NAME_LEFT:
    case Tooltip::FOE_LEFT:
    case Tooltip::QUEST_LEFT:
      return true;
    default:
      return false;
  }
}

std::string written(double value) { return std::to_string(whole(value)); }

// Percentages may have one decimal.
std::string percent(double value) { return GUI::formatNumber(value, 1) + "%"; }

std::string_view markOf(Element::Id element) {
  if (element == Element::HEALING) return "regen";
  return element == Element::WEAPON ? "attack" : value(element);
}

std::string_view markOf(const Equip::Resistance& resistance) {
  if (resistance.of == Equip::Resistance::element) return value(Element::Id(resistance.id));
  if (resistance.of == Equip::Resistance::status) return value(Status::Id(resistance.id));
  return value(Stats::Id(resistance.id));
}

class Mark : public stage::Clip {
 public:
  Mark(std::string name, std::string_view of) : Clip(std::move(name)), of(of) {}
  void draw(stage::Canvas& canvas) const override {
    canvas.picture(anim::mark(of), stage::Matrix::at(0, 0, markSize / 50, markSize / 50));
  }

 private:
  std::string of;
};

stage::TextStyle figures(stage::Colour colour = kit::text) {
  auto style = kit::body(13);
  style.colour = colour;
  return style;
}

}  // namespace

Tooltip::Tooltip(Thing shown, int kind) : Clip("tooltip"), data(std::move(shown)), goFrame(kind) {
  frames = HINT;
  touchable = false;
}

// ---------------------------------------------------------------- pieces

kit::Label& Tooltip::write(const std::string& name, std::string text, double x, const stage::TextStyle& style) {
  auto& label = make<kit::Label>(std::move(text), style, name);
  label.moveTo(x, down);
  stage::Box size = stage::measureText(label.text, style);
  box.width = std::max(box.width, x + size.x + size.width + margin);
  return label;
}

void Tooltip::mark(const std::string& name, std::string_view of, double x, float alpha) {
  auto& mark = make<Mark>(name, of);
  mark.moveTo(x, down);
  mark.tint.alpha = alpha;
  box.width = std::max(box.width, x + markSize + margin);
}

void Tooltip::title(const std::string& text) {
  auto style = kit::heading(15);
  style.outlineWidth = 0;
  style.width = widest;
  style.lineHeight = 1.25;
  write("title", text, margin, style);
  down += stage::measureText(text, style).height + 1;
}

void Tooltip::body(const std::string& text) {
  if (text.empty()) return;
  auto style = kit::body(12.5);
  style.width = widest;
  write("body", text, margin, style);
  down += stage::measureText(text, style).height + 2;
}

void Tooltip::nameAndWords() {
  title(nameOf(data));
  body(descriptionOf(data));
}

// ---------------------------------------------------------------- what the kinds tell

void Tooltip::script() {
  if (frame() == 1) return go(goFrame == DEFAULT ? int(SPELL) : goFrame, false);
  down = 7;
  switch (frame()) {
    case FOE:
    case NAME: {
      std::string name = nameOf(data);
      if (auto* who = std::get_if<Target*>(&data)) name += " " + text("word.levelShort") + " " + written((*who)->level);
      title(name);
      break;
    }
    case NAME_LEFT:
    case NAME_RIGHT:
    case FOE_LEFT:
    case FOE_RIGHT:
      title(nameOf(data));
      break;
    case SUMMON:
    case SPELL:
      if (std::holds_alternative<Spell*>(data)) spell();
      else nameAndWords();
      break;
    case EQUIP:
    case EQUIP_SHOP:
    case EQUIP_LEFT:
      if (std::holds_alternative<Equip*>(data)) equip();
      else nameAndWords();
      break;
    case QUEST_LEFT:
    case QUEST_RIGHT:
      quest();
      break;
    case HINT: {
      std::string hint = descriptionOf(data);
      body(hint.empty() ? text("word.missingText") : hint);
      break;
    }
    default:
      nameAndWords();
  }
  box.height = down + 8;
  place();
}

void Tooltip::spell() {
  Spell& spell = *std::get<Spell*>(data);
  const Player* hero = Battle::currentPlayer;
  title(nameOf(data));
  SpellStats stats = spell.getStats();
  const int cost = whole(stats.MP);
  Element::Id element = spell.element;
  std::string degree = element == Element::NONE ? "" : written(stats.elementDegree) + "%";
  if (element == Element::WEAPON && hero && hero->weapon) {
    element = hero->weapon->element;
    degree = written(stats.elementDegree * hero->weapon->elementDegree / 100) + "%";
    if (element == Element::NONE) degree.clear();
  }
  if (&spell == Spells::rapture && frame() == SPELL) {
    element = Element::NONE;
    degree.clear();
  }

  std::string_view type;
  if (spell.type != Stats::NONE) type = spell.type == Stats::MAGIC_ATTACK ? "magicAttack" : "attack";
  else if (stats.damage != 0) type = "HP";  // it heals
  double x = margin;
  if (!type.empty()) {
    mark("type", type, x);
    x += markSize + 4;
    auto& power = write("power", written(stats.damage), x, figures());
    x += stage::measureText(power.text, power.style).width + 14;
  }
  if (element != Element::NONE) {
    mark("element", markOf(element), x);
    x += markSize + 4;
    auto& share = write("degree", degree, x, figures());
    x += stage::measureText(share.text, share.style).width + 14;
  }
  if (cost) {
    const bool summon = frame() == SUMMON;
    const bool affordable = summon ? Battle::SP >= cost : !hero || hero->realMP >= cost;
    auto& caption = write("", text(summon ? "word.sp" : "word.mp"), x, figures(kit::dim));
    x += stage::measureText(caption.text, caption.style).width + 4;
    write(affordable ? "mp" : "mp2", written(cost), x, figures(affordable ? kit::rune : kit::bad));
  }
  if (x > margin) down += lineHeight;
  body(descriptionOf(data));
}

void Tooltip::equip() {
  Equip& piece = *std::get<Equip*>(data);
  title(nameOf(data) + "  " + text("word.levelShort") + " " + std::to_string(piece.level));
  body(descriptionOf(data));

  // Eight statistics in two rows; those that the piece doesn't change are dim.
  static constexpr Stats::Id order[] = {Stats::HP, Stats::ATTACK,       Stats::DEFENCE,       Stats::ACCURACY,
                                        Stats::MP, Stats::MAGIC_ATTACK, Stats::MAGIC_DEFENCE, Stats::EVADE};
  for (int i = 0; i < 8; ++i) {
    const double amount = piece.getStat(order[i]), x = margin + i % 4 * 63;
    const std::string name(value(order[i]));
    mark(name + "i", name, x, amount == 0 ? 0.3f : 1);
    if (amount > 0) write(name, "+" + written(amount) + "%", x + markSize + 2, figures(kit::good));
    if (amount < 0) write(name + "2", written(amount) + "%", x + markSize + 2, figures(kit::bad));
    if (i % 4 == 3) down += lineHeight;
  }

  // After a sword, what it lends to attacks; after a shield, up to three things that it keeps off.
  down += 4;
  if (piece.element != Element::NONE) {
    mark("lends", "attack", margin);
    mark("element", markOf(piece.element), margin + markSize + 10);
    write("degree", piece.elementDegree ? std::to_string(piece.elementDegree) + "%" : "", margin + 2 * markSize + 13,
          figures(kit::gold));
    down += lineHeight;
  }
  const auto resistances = piece.getResistance();
  if (resistances.empty()) return;
  mark("keepsOff", "defence", margin);
  double x = margin + markSize + 10;
  for (int i = 0; i < int(resistances.size()) && i < 3; ++i) {
    const auto& resistance = resistances[i];
    const std::string name = "resistance" + std::to_string(i + 1);
    mark(name, markOf(resistance), x);
    write(name, percent(resistance.value), x + markSize + 3,
          figures(resistance.value < 0 ? stage::rgb(0xff0000) : kit::text));
    x += 60;
  }
  down += lineHeight;
}

void Tooltip::quest() {
  const Quest* giver = std::get<const Quest*>(data);
  if (!giver || !giver->flag) {
    visible = false;
    return;
  }
  title(nameOf(data));
  auto small = kit::caption(12);
  small.width = widest;
  write("location", giver->location[language()], margin, small);
  down += stage::measureText(giver->location[language()], small).height;
  std::vector<std::string> names;
  for (auto& [item, wanted] : giver->quest) names.push_back(nameOf(item));
  auto words = figures();
  words.width = widest;
  const std::string wish = text("word.quest") + ' ' + listed(names);
  write("quest", wish, margin, words);
  down += stage::measureText(wish, words).height + 5;
  for (auto& [item, wanted] : giver->quest) {
    Icon::text = std::to_string(item->quantity) + "/" + std::to_string(wanted);
    icons.push_back(&GUI::createIcon(*this, item, {}, {.enabled = item->quantity >= wanted, .mode = Icon::ITEM}));
    Icon::text.clear();
  }
  GUI::createIconMatrix(icons, 3, margin, down, 6);
  down += 56.0 * ((int(icons.size()) + 2) / 3);
  box.width = std::max(box.width, margin * 2 + 56 * 3 - 6);
}

// ---------------------------------------------------------------- where it opens

// Beside the pointer, to the side that its kind asks for; it never leaves the canvas, and never hides what it explains.
void Tooltip::place() {
  if (frame() == HINT) {
    box.x = -45;
    box.y = -box.height - 11;
  } else {
    box.x = opensLeft(frame()) ? -box.width - 14 : 14;
    box.y = 14;
  }
  stage::Point corner = toCanvas({box.x, box.y});
  box.x -= std::max(0.0, corner.x + box.width - stage::canvasWidth + 6) + std::min(0.0, corner.x - 6);
  if (corner.y + box.height > stage::canvasHeight - 6) box.y = -box.height - 14;
  if (double top = toCanvas({0, box.y}).y; top < 6) box.y += 6 - top;
  for (auto& child : children()) {
    child->x += box.x;
    child->y += box.y;
  }
}

void Tooltip::draw(stage::Canvas& canvas) const {
  if (box.height <= 0) return;
  kit::draw(canvas, "tip", box);
  if (frame() != HINT) return;
  canvas.push(stage::Matrix::at(-9, -14));
  kit::draw(canvas, "tip-tail", 0, 0);
  canvas.pop();
}
