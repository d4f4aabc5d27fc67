#include "battle/ui/damage_number.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "anim/icon_art.h"
#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/target.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/speech_box.h"
#include "battle/ui/status_display.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "interface/medal_box.h"
#include "interface/panels.h"
#include "stage/chance.h"
#include "stage/easing.h"
#include "stage/stage.h"

using stage::Canvas;
using stage::Colour;
using stage::ease;
using stage::Matrix;
using stage::rgb;

namespace {

constexpr double signWidth = 31;
constexpr int fade = 8;  // ticks in which a number that was pushed away goes

struct Look {
  std::string words, mark, caption;
  Colour light, deep, rim;  // the letters from top to bottom, and the line round them
  double size = 19;
};

constexpr Colour cream = rgb(0xfffbe0);

Look lookOf(int style, const std::string& amount) {
  using D = DamageNumber;
  const std::string number = amount.size() < 6 ? amount : GUI::formatSum(std::stoll(amount));
  auto word = [](bool good, std::string words, std::string_view mark) {
    if (good) return Look{std::move(words), std::string(mark), "", cream, rgb(0xa6ec7a), rgb(0x22683c)};
    return Look{std::move(words), std::string(mark), "", cream, rgb(0xffa6b4), rgb(0x8a2450)};
  };
  switch (style) {
    case D::DAMAGE:
      return {number, "", "", cream, rgb(0xffae2e), rgb(0xb0262e), 34};
    case D::HEAL:
      return {"+" + number, "", "", cream, rgb(0x8ce45a), rgb(0x1f6b3c), 30};
    case D::CRITICAL:
      return {number, "", text("battle.critical"), rgb(0xfffff0), rgb(0xffd21e), rgb(0xd8400e), 44};
    case D::MISS:
      return {text("battle.miss"), "", "", rgb(0xffffff), rgb(0xb4cbe4), rgb(0x3d5580), 22};
    case D::HEAL_MP:
      return {"+" + number + " " + text("word.mp"), "", "", rgb(0xffffff), rgb(0x7ad0ff), rgb(0x1f4f9c), 25};
    case D::LOSE_MP:
      return {"-" + number + " " + text("word.mp"), "", "", rgb(0xffffff), rgb(0xc4a0ff), rgb(0x4c2c94), 25};
    case D::DEATH:
      return {text("battle.death"), "death", "", rgb(0xffffff), rgb(0xd0a8f4), rgb(0x3c1f64), 27};
    case D::LIMIT:
      return {text("battle.limitBreak"), "", "", rgb(0xffffd8), rgb(0xffb81e), rgb(0xa04410), 27};
    case D::SP:
      return {"+" + number + " " + text("word.sp"), "", "", rgb(0xffffff), rgb(0xd2b0ff), rgb(0x5a36a4), 22};
    case D::SCAN:
      return {text("battle.scan"), "", "", rgb(0xffffff), rgb(0x86f0e0), rgb(0x1b6078), 21};
    case D::SUPER_EFFECTIVE:
      return {number, "", text("battle.weak"), rgb(0xfffbc0), rgb(0xff7a1e), rgb(0x9c1428), 42};
    case D::NOT_EFFECTIVE:
      return {number, "", text("battle.resist"), rgb(0xffffff), rgb(0xb9c2d4), rgb(0x4a5270), 26};
  }
  if (style >= D::BUFF && style < D::BUFF + 14) {
    const int buff = style - D::BUFF;
    return word(style < D::DEBUFF, Buff::getString(buff), value(Buff::BUFFS[buff % 7]));
  }
  if (style >= D::STATUS && style < D::STATUS + int(Status::LIST.size())) {
    const Status::Id id = Status::LIST[style - D::STATUS];
    return word(Status::good(id), Status::getString(id), markOf(id));
  }
  return {};
}

// Colours white letters from light above to deep below.
void shade(stage::Bitmap& letters, const Look& look, double scale) {
  for (int y = 0; y < letters.height; ++y) {
    const double at = (y + 0.5) / scale + letters.top, mix = ease(at / look.size / 0.76 + 0.5);
    auto tone = [&](int light, int deep) { return std::uint32_t(light + (deep - light) * mix + 0.5); };
    const std::uint32_t r = tone(look.light.r, look.deep.r), g = tone(look.light.g, look.deep.g),
                        b = tone(look.light.b, look.deep.b);
    for (int x = 0; x < letters.width; ++x) {
      std::uint32_t& pixel = letters.pixels[std::size_t(y) * letters.width + x];
      const std::uint32_t a = pixel >> 24;
      pixel = a << 24 | (r * a / 255) << 16 | (g * a / 255) << 8 | b * a / 255;
    }
  }
  letters.opaque = false;
}

// Letters in two tones within a coloured and a dark line, as one image: it may then be turned and stretched at will.
// `size` is that at which it will be drawn: small numbers keep a legible caption.
std::shared_ptr<const stage::Bitmap> paint(const Look& look, double size, double scale) {
  stage::TextStyle letters{.size = look.size, .colour = rgb(0xffffff), .align = stage::TextStyle::centre};
  const double left = look.mark.empty() ? 0 : look.size * 0.62, high = look.size * letters.lineHeight;
  const double wide = stage::measureText(look.words, letters).width, half = wide / 2 + look.size + 30;
  const double line = 1.2 + look.size * 0.075, small = std::max(15.0, 12 / size);
  const stage::Box box{-half, -high, 2 * half, high * 2 + 8};

  auto written = [&](Canvas& canvas, double down, Colour colour, double outline) {
    auto style = letters;
    style.colour = colour;
    if (outline > 0) {
      style.outline = colour;
      style.outlineWidth = outline;
    }
    kit::write(canvas, left, down - high / 2, look.words, style);
  };
  Canvas face(scale);
  written(face, 0, rgb(0xffffff), 0);
  auto shaded = std::make_shared<stage::Bitmap>(*stage::compose(face, box));
  shade(*shaded, look, scale);

  Canvas all(scale);
  written(all, 1.6, kit::ink, line + 1.9);
  written(all, 0, look.rim, line);
  all.image(shaded);
  if (!look.mark.empty()) {
    const double size = look.size * 1.3 / 50;
    const Matrix place = Matrix::at(left - wide / 2 - look.size * 1.45, -look.size * 0.65, size, size);
    all.picture(anim::mark(look.mark), place);
  }
  double widest = wide;
  if (!look.caption.empty()) {
    stage::TextStyle style{.size = small,
                           .colour = look.light,
                           .outline = look.rim,
                           .outlineWidth = 2.6,
                           .align = stage::TextStyle::centre};
    widest = std::max(wide, stage::measureText(look.caption, style).width);
    kit::write(all, 0, -high / 2 - small * 0.75, look.caption, style);
  }
  // Cropped closely, since it is scaled in every tick.
  const double edge = line + 4, up = look.size * 0.62 + edge + (look.caption.empty() ? 0 : small),
               down = look.size * 0.5 + edge;
  const double side = widest / 2 + edge, mark = look.mark.empty() ? 0 : look.size * 1.45;
  return stage::compose(all, {left - side - mark, -up, 2 * side + mark, up + down});
}

// Where and how large a number is drawn at an age in ticks.
struct Motion {
  double x = 0, y = 0, wide = 1, tall = 1, alpha = 1;
};

// Numbers leap up to one side, land, bounce once, and fade.
Motion leap(double age, double life, double side, double up) {
  Motion now;
  const double jump = 15, bounce = 10;
  auto arc = [](double part) { return 4 * part * (1 - part); };
  if (age < jump) now.y = -up * arc(age / jump);
  else if (age < jump + bounce) now.y = -up * 0.28 * arc((age - jump) / bounce);
  now.x = side * std::min(age, jump + bounce) * 0.5;
  const double grown = ease(0.35, 1.3, age / 4), settled = ease(grown, 1, (age - 4) / 5);
  now.wide = now.tall = age < 4 ? grown : settled;
  // Squeezed for a moment where it lands.
  const double press = std::max(0.0, 1 - std::abs(age - jump) / 2.5) * 0.2;
  now.wide *= 1 + press;
  now.tall *= 1 - press;
  now.alpha = 1 - ease((age - life + 12) / 12);
  now.y -= ease(0, 10, (age - life + 12) / 12);
  return now;
}

// Words rise, stay, and fade.
Motion rise(double age, double life) {
  Motion now;
  now.y = 10 - ease(0, 10, age / 10) - age * 0.1;
  now.wide = now.tall = age < 6 ? ease(0.5, 1.15, age / 6) : ease(1.15, 1, (age - 6) / 5);
  now.alpha = std::min(ease(0.2, 1, age / 4), 1 - ease((age - life + 12) / 12));
  return now;
}

}  // namespace

DamageNumber::DamageNumber(int style, double amount)
    : Clip("damageNumber"), style(style), number(std::to_string(whole(amount))) {
  frames = 121;
  touchable = false;
}

void DamageNumber::displayDamage(int style, double amount, Target& over) {
  if (!Battle::stage || !over.graphic) return;  // nothing is written over a hero who waits beside the stage
  auto& made = Battle::stage->make<DamageNumber>(style, amount);
  made.appearOver(over);
  std::vector<DamageNumber*> together;
  for (DamageNumber* other : all()) {
    if (other->over != &over || other->leaving) continue;
    if (other->style == style && !made.isNumber() && other != &made) {
      other->leaving = 1;  // the same word once more takes its place
      continue;
    }
    if (other->isNumber() != made.isNumber() && other->age() < 10) {
      DamageNumber& word = made.isNumber() ? *other : made;
      word.late = 12;  // it waits until the number that came with it has landed
    }
    if (made.isStatus() && other->isStatus() && other->age() < 3) together.push_back(other);
  }
  if (together.size() > 1) {
    standInRow(together);
  } else {
    made.findPlace();
    if (made.isNumber()) made.standInColumn();
  }
  made.seen = made.moved;
}

std::vector<DamageNumber*> DamageNumber::all() {
  std::vector<DamageNumber*> found;
  for (auto& child : Battle::stage->children())
    if (auto* one = dynamic_cast<DamageNumber*>(child.get())) found.push_back(one);
  return found;
}

void DamageNumber::appearOver(const Target& one) {
  over = &one;
  const Look look = lookOf(style, number);
  half = stage::measureText(look.words, {.size = look.size}).width / 2 + (look.mark.empty() ? 4 : look.size);
  const double crowded = std::clamp(1.15 - 0.14 * countStruck(), 0.6, 1.0);
  for (DamageNumber* other : all()) other->size = std::min(other->size, crowded);
  seenSize = size;
  const double sideways = stage::looks.part(), down = stage::looks.part();
  head = {one.graphic->getX(4), one.graphic->getY(4)};
  moveTo(head.x - 610 + 60 * sideways + (one.isPlayer ? 40 : 0), head.y - 10 + 25 * down);
  if (!one.isPlayer) head.y = std::min(head.y, one.graphic->seenBox().y);  // hats and horns stand higher
  goHome();
}

// Over a foe's head, but behind a hero's, where nobody else stands.
void DamageNumber::goHome() {
  home = over->isPlayer ? stage::Point{head.x - 24 - half * size, head.y + 22} : stage::Point{head.x, head.y - 4};
}

int DamageNumber::countStruck() {
  std::set<const Target*> struck;
  for (const DamageNumber* one : all())
    if (one->age() < 20 && !one->waits()) struck.insert(one->over);
  return int(struck.size());
}

// Two or more words at once become a row of signs, like those in the status display.
void DamageNumber::standInRow(const std::vector<DamageNumber*>& words) {
  for (DamageNumber* one : words) {
    one->isSign = true;
    one->size = 1;
    one->half = -1000;  // covers nothing until the row has its place
  }
  DamageNumber& row = *words[0];  // looks for a place as wide as all of them
  row.half = signWidth / 2 * double(words.size());
  row.goHome();
  row.findPlace();
  const stage::Point place = row.moved;
  double middle = row.home.x - row.half + signWidth / 2;
  for (DamageNumber* one : words) {
    one->half = signWidth / 2;
    one->home = {middle, row.home.y};
    one->moved = place;
    middle += signWidth;
  }
}

// Moves it to the nearest free place; if there is none, over the numbers of other combatants rather than its own.
void DamageNumber::findPlace() {
  std::vector<const DamageNumber*> others;
  for (const DamageNumber* other : all()) {
    const bool sameColumn = isNumber() && other->isNumber() && other->over == over;
    if (other != this && !other->leaving && !sameColumn) others.push_back(other);
  }
  const double upper = home.y + room().first, limit = highest();
  const double face = over->isPlayer ? 0 : 60;  // what is lower covers a foe's face
  double least = 1e9;
  for (double down = -180; down <= 180; down += 6)
    for (double right : {0, -45, 45, -80, 80}) {
      if (upper + down < limit) continue;
      double cost = std::abs(down) + std::abs(right) + (down > 0 ? face : 0);
      for (const DamageNumber* other : others)
        if (meets(*other, {right, down})) cost += other->over == over ? 1000 : 100;
      if (cost < least) {
        least = cost;
        moved = {right, down};
      }
    }
}

bool DamageNumber::meets(const DamageNumber& other, stage::Point offset) const {
  const double bounce = other.isNumber() == isNumber() ? 0 : 9;
  const auto [above, below] = room();
  const auto [otherAbove, otherBelow] = other.room();
  const stage::Point here{home.x + offset.x, home.y + offset.y},
      there{other.home.x + other.moved.x, other.home.y + other.moved.y};
  return std::abs(there.x - here.x) < other.half * other.size + half * size &&
         here.y + above < there.y + otherBelow + bounce && here.y + below > there.y + otherAbove - bounce;
}

// Stacks all numbers over this combatant, the newest at the bottom, and lets the oldest go if there are too many.
void DamageNumber::standInColumn() {
  std::vector<DamageNumber*> column;  // from below
  for (DamageNumber* one : all())
    if (one->isNumber() && !one->leaving && one->over == over) column.insert(column.begin(), one);
  const int least = over->isPlayer ? 2 : 1;  // a pizza gives each hero health and magic at once
  const int most = std::max(least, 4 - countStruck());
  inColumn = column.size() > 1;
  while (int(column.size()) > most) {
    column.back()->leaving = 1;
    column.pop_back();
  }
  double edge = 1e9, hidden = 0;
  for (DamageNumber* one : column) {
    if (one != column.front()) one->size = std::min(one->size, 0.7 * column.front()->size);
    const auto [above, below] = one->room();
    one->moved.y = std::min(one->moved.y, edge - below - one->home.y);
    edge = one->home.y + one->moved.y + above;
    hidden = std::max(hidden, one->highest() - edge);
  }
  for (DamageNumber* one : column) one->moved.y += hidden;
}

double DamageNumber::highest() const {
  double limit = 4 - stage::areaY;
  const double at = home.x + moved.x;
  for (const stage::Box& box :
       {Battle::menu && Battle::menu->speaking() ? SpeechBox::area : stage::Box{}, MedalBox::covered()})
    if (at + half * size > box.x && at - half * size < box.x + box.width)
      limit = std::max(limit, box.y + box.height + 4);
  return limit;
}

std::pair<double, double> DamageNumber::room() const {
  if (style == CRITICAL || style == SUPER_EFFECTIVE) return {-40 * size, 22 * size};
  if (style == NOT_EFFECTIVE) return {-28 * size, 14 * size};
  const double half = style <= DEATH ? 20 : 13;
  return {-half * size, half * size};
}

void DamageNumber::displayStatus(Status::Id status, Target& over) {
  displayDamage(STATUS + Status::listIndex(status), 0, over);
}

void DamageNumber::displayBuff(Stats::Id stat, bool up, Target& over) {
  displayDamage((up ? BUFF : DEBUFF) + Buff::index(stat), 0, over);
}

// Styles up to DEATH play frames 1 to 70, without 23 to 29; the others play frames 71 to 121.
void DamageNumber::script() {
  if (leaving) ++leaving;
  if (leaving > fade) return remove();
  // Moves away if a speech box or a medal notice has come up over it.
  if (over && !isSign && top() < highest() - 1) {
    if (isNumber()) standInColumn();
    else findPlace();
  }
  seen.x += (moved.x - seen.x) / 3;
  seen.y += (moved.y - seen.y) / 3;
  seenSize += (size - seenSize) / 3;
  switch (frame()) {
    case 1:
    case 2:
      if (style > DEATH) go(71);
      break;
    case 23:
      go(30);
      break;
    case 72:
      if (waits()) go(71);
      break;
    case 70:
    case 121:
      stop();
      remove();
  }
}

bool DamageNumber::waits() const { return !isNumber() && over && over->graphic && over->graphic->arrives(); }

// In ticks. Numbers jump from frame 23 to 30.
double DamageNumber::age() const {
  if (frame() > 70) return frame() - 71;
  return frame() >= 30 ? frame() - 8 : frame() - 1;
}

// A status or a stat change as a small sign, with its middle at (0, 0).
void DamageNumber::drawSign(Canvas& canvas) const {
  auto change = anim::Change::none;
  if (style >= BUFF) change = style < DEBUFF ? anim::Change::rises : anim::Change::falls;
  canvas.push(Matrix::at(-11, -11));
  anim::drawChip(canvas, lookOf(style, "").mark, change, "");
  canvas.pop();
}

void DamageNumber::draw(Canvas& canvas) const {
  const double age = this->age() - late, life = frame() <= 70 ? 62 : 50 - late;
  if (age < 0 || waits()) return;
  const bool strong = style == CRITICAL || style == SUPER_EFFECTIVE;
  double up = strong ? 46 : 34;  // how high a number leaps, if there is room
  if (style == MISS) up = 20;
  up = std::min(up, inColumn ? 10 : std::max(0.0, top() - highest()));
  const bool left = (over && over->isPlayer) || int(x) % 2;  // always away from a hero's head
  const Motion now = isNumber() ? leap(age, life, left ? -1 : 1, up) : rise(age, life);
  const stage::Tint tint{float(std::max(0.0, now.alpha) * (1 - double(leaving) / fade))};
  if (isSign) {
    canvas.push(Matrix::at(home.x - x + moved.x, home.y - y + now.y + moved.y, 1.25 * now.wide, 1.25 * now.tall), tint);
    drawSign(canvas);
    canvas.pop();
    return;
  }
  if (!drawn || drawnFor != canvas.pixelsPerUnit() * size) {
    drawnFor = canvas.pixelsPerUnit() * size;
    drawn = paint(lookOf(style, number), size, drawnFor);
  }
  // Kept in sight, wherever the head is.
  const double half = std::min(140.0, drawn->width / drawn->scale / 2) * size;
  double atX = home.x + seenSize * now.x + seen.x, atY = home.y + seenSize * now.y + seen.y;
  atX = std::clamp(atX, half - stage::areaX, stage::canvasWidth - stage::areaX - half);
  atY = std::max(atY, (strong ? 46.0 : 26.0) - stage::areaY);
  canvas.push(Matrix::at(atX - x, atY - y, seenSize * now.wide, seenSize * now.tall), tint);
  canvas.image(drawn, {}, {}, stage::Blend::normal, now.wide != 1);
  canvas.pop();
}
