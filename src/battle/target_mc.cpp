#include "battle/target_mc.h"

#include <algorithm>
#include <utility>

#include "anim/anchors.h"
#include "anim/icon_art.h"
#include "anim/motion.h"
#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "battle/rider_clip.h"
#include "battle/speech.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/damage_number.h"
#include "battle/ui/status_display.h"
#include "data/equips.h"
#include "data/heroes.h"
#include "data/spells.h"
#include "data/texts.h"
#include "stage/log.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/options.h"

namespace {
constexpr double middle = 320;  // of the battle stage, between heroes and foes

RiderClip* riderOf(const TargetMC& body) {
  for (auto& child : body.children())
    if (auto* rider = dynamic_cast<RiderClip*>(child.get())) return rider;
  return nullptr;
}
}  // namespace

TargetMC::TargetMC(const Timeline& shown, Target& combatant)
    : TimelineClip(shown), self(&combatant), playerNo(Heroes::numberOf(shown.name.text())) {
  monster = combatant.monster;
  zombieMode = playerNo && !combatant.isPlayer;
  // The cat gods are ridden by figures that play motions of their own.
  if (name == "GodA" || name == "GodB") addRider("catgodnaked_1150");
  if (name == "Creator" || name == "Destroyer") addRider("catgodmounted_1166");
}

void TargetMC::addRider(std::string_view clip) {
  if (const Timeline* riding = Clips::find(clip)) make<RiderClip>(*riding).monster = monster;
}

bool TargetMC::isHero() const { return self->isPlayer; }
double TargetMC::getX(int anchor) const { return figureAnchors(name)[std::clamp(anchor, 1, 5)].x * scaleX + x; }
double TargetMC::getY(int anchor) const { return figureAnchors(name)[std::clamp(anchor, 1, 5)].y * scaleY + y; }

// ---------------------------------------------------------------- motions

void TargetMC::init() {
  monster = self->monster;
  if (!Battle::stage) {
    k();
  } else {
    visible = true;
    touchable = false;
    auto* hero = isHero() ? static_cast<Player*>(self) : nullptr;
    if (hero && hero->slime != Player::HERO && hero->dead) {
      animate("die");
      hero->slime = Player::HERO;
    } else if (hero && (hero->slime == Player::SLIME_FORM || hero->slime == Player::TURNING_BACK)) {
      if (hero->slime == Player::TURNING_BACK) hero->slime = Player::HERO;
      go("stand");
      busy = false;
    } else {
      animate(self->dead ? "dragin" : "delay");
    }
  }
  ox = x;
  oy = y;
}

void TargetMC::animate(std::string_view label) {
  busy = true;
  resting = false;
  shotFor = 0;
  if (!approached && (X != 0 || Y != 0)) ownStep = {X, Y};
  if (self->statusDisplay) self->statusDisplay->visible = false;
  lastAnim = label;
  const bool falls = self->realHP <= 0 && label == self->dieAnim;  // the sand worm's tail also hides by this motion
  if (label.starts_with("hit") || label == "defhit" || label == "freeze" || falls) {
    const std::string element(::value(struckBy < Element::COUNT ? struckBy : Global::element));
    show(struck, "struck-" + element);
    if (struck.art) stage::playSound("element " + element);
  }
  if (moving) moving->remove();
  acting = nullptr;
  if (freeze && falls) breakIce();  // a frozen combatant that dies breaks out of the ice
  if (go(label)) return;
  // The clip has no such motion: don't keep the battle waiting.
  if (falls) dead();
  else k();
}

// The effect of the motion that has just begun, by animate() or by a jump: "charge" may go on as "beam".
void TargetMC::beginMove() {
  acting = block();
  const anim::Motion& motion = anim::Motion::of(timeline, frame());
  moving = MoveMC::begin(*this, motion.label);
  if (motion.gathers() && !motion.shoots) stage::playSound("gather");
}

void TargetMC::script() {
  TimelineClip::script();
  if (block() != acting) beginMove();
  if (busy && Battle::stage) shootAhead();
}

void TargetMC::k() {
  busy = false;
  int standing = frameOf("stand");
  if (frame() != standing) Clip::go(standing);  // a clip that is stopped there stays stopped
}

void TargetMC::done() {
  busy = false;
  stop();
  // A body that freezes calls stand() before this, and then it is still busy: its statuses weren't updated.
  if (self->statusDisplay) self->statusDisplay->update(*self);
}

void TargetMC::dead() {
  self->dead = true;
  self->realHP = 0;
  if (self->statusDisplay) self->statusDisplay->visible = false;
  if (Battle::menu) Battle::menu->updateFoeBars();
  if (!isHero()) {
    auto* foe = static_cast<Foe*>(self);
    if (!foe->gone) foe->die();
    done();
    return;
  }
  auto* hero = static_cast<Player*>(self);
  hero->slime = Player::HERO;
  if (hero->has(Status::AUTOLIFE)) hero->revive();
  else done();
}

void TargetMC::stand() {
  resetXY();
  approached = nullptr;
  ownStep.reset();
  if (playerNo || !Options::idleFoes) stop();
  thaw();
  if (!self->statusDisplay) return;
  self->statusDisplay->visible = true;
  self->statusDisplay->update(*self);
}

// Breaks the ice when the body comes back to "stand". One that is frozen while it stands stays so until it has moved.
void TargetMC::thaw() {
  const Timeline::Block* here = block();
  const int standing = frameOf("stand");
  if (resting || !here || standing < here->first || standing > here->last) return;
  resting = true;
  if (!freeze) return;
  self->unfreeze();
  breakIce();
}

void TargetMC::breakIce() {
  freeze = false;
  stage::playSound("freeze");
  show(thawed, "thaw");
}

// ---------------------------------------------------------------- what is seen

double TargetMC::Mark::frame() const { return double(stage::ticks() - since) + 1; }

void TargetMC::show(Mark& mark, const std::string& effect) {
  mark.art = anim::EffectArt::find(effect);
  mark.since = stage::ticks();
}

anim::EffectScene::Body TargetMC::body(bool mirrored) const {
  auto there = [&](int anchor) { return stage::Point{mirrored ? 700 - getX(anchor) : getX(anchor), getY(anchor)}; };
  anim::EffectScene::Body body{there(1), there(2), there(4), there(5)};
  body.figure = view.dressed(*this);
  body.scale = std::abs(scaleY);
  if (playerNo && !zombieMode)
    for (auto& [slot, look] : clothesOf(playerNo))
      if (slot == "hat") body.hat = look;
  return body;
}

stage::Box TargetMC::seenBox() const {
  const stage::Box box = view.dressed(*this).box();
  const double left = scaleX < 0 ? box.x + box.width : box.x;
  return {x + left * scaleX, y + box.y * scaleY, box.width * std::abs(scaleX), box.height * scaleY};
}

// What the blow on this frame will do, as far as it is known in advance.
TargetMC::Blow TargetMC::blowOn(int frame) const {
  const Script* script = timeline.at(frame);
  if (!script) return {};
  return isHero() ? heroBlow(*script) : foeBlow(*script);
}

TargetMC::Blow TargetMC::heroBlow(const Script& script) const {
  Blow blow;
  const Spell* spell = Battle::selectedSkill.spell;
  if (!spell) return blow;
  const Equip* weapon = static_cast<Player*>(self)->weapon;
  blow.element = spell->element == Element::WEAPON && weapon ? weapon->element : spell->element;
  blow.magic = spell->statusOnly || spell->type != Stats::ATTACK;
  blow.reach = spell->target;
  blow.sent = std::any_of(script.begin(), script.end(), [&](const Step& step) {
    if (step.op != Op::call) return false;
    return step.name == Name("castSpell") ? !spell->MC : Player::isHitStep(step.name.text());
  });
  return blow;
}

TargetMC::Blow TargetMC::foeBlow(const Script& script) const {
  Blow blow;
  for (const Step& call : script) {
    const auto* routine = call.op == Op::call ? static_cast<Foe*>(self)->kind.routine(call.name) : nullptr;
    if (!routine) continue;
    for (const Step& step : routine->script) {
      if (step.op == Op::reach) blow.reach = Target::Kind(step.id);
      if (step.op == Op::target && Aim(step.id) == Aim::slot) {
        const std::size_t slot = call.has(0) ? std::size_t(call.values[0].terms[0].number) : 0;
        if (slot < Battle::players.size()) blow.victim = Battle::players[slot];
      }
      if (step.op == Op::pound) return {.reach = Target::ALL_ENEMY, .sent = true, .pounds = true};
      if (step.op == Op::slime || step.op == Op::slime2) blow.sent = true;
      if (!step.hit.empty()) {
        const HitWords& hit = step.hit.front();
        blow.sent = true;
        blow.magic = step.op == Op::magic || hit.statusOnly || hit.type != Stats::ATTACK;
        blow.element = hit.element;
      }
      if (step.op == Op::cast && step.names.size() == 1)
        for (const Spell& spell : Spells::all())
          if (spell.MC == step.names.front()) blow.element = spell.element;
      if (blow.element != Element::NONE) return blow;
    }
  }
  return blow;
}

// The effect that flies ahead of this blow: the body's own for the element, the body's own, or that of the element.
// Empty if the motion stamps on the ground instead. From a pounded ground a row of dust runs to the heroes.
std::string TargetMC::shotOf(const Blow& blow, int frame) const {
  if (blow.pounds) return "shot-ground";
  const bool plain = blow.element == Element::NONE;
  const std::string element(::value(blow.element)), own = "shot-" + lowerCase(name);
  if (anim::EffectArt::find(own + '-' + element)) return own + '-' + element;
  const bool hasOwn = anim::EffectArt::find(own);
  if (hasOwn && (plain || !blow.magic)) return own;
  if (!hasOwn && anim::Motion::stamps(timeline, frame)) return "";
  return blow.magic && plain ? "shot-magic" : "shot-" + element;
}

// If the body attacks from its place, sends a shot ahead that arrives with the blow.
void TargetMC::shootAhead() {
  const int next = anim::Motion::of(timeline, frame()).nextBlow(frame());
  if (next < 0 || next == shotFor || frame() < next - anim::Motion::flight) return;
  shotFor = next;
  // No shot if a spell or the motion's own effect already draws one, or if the body has run to its target.
  if (moving && moving->tellsAll()) return;
  if (!Battle::stage->spellMCs.empty() || std::abs(x - ox) > 60 || !BodyView::strikesFromAfar(*this)) return;
  const Blow blow = blowOn(next);
  if (!blow.sent) return;
  const std::string art = shotOf(blow, next);
  if (art.empty()) return;
  auto shootAt = [&](const Target* target) {
    if (target && target != self && !target->dead && target->graphic) target->graphic->addShot(*this, art);
  };
  if (blow.reach == Target::ONE_ENEMY || blow.reach == Target::ONE_ANY) {
    shootAt(blow.victim ? blow.victim : Battle::selectedTarget);
  } else if (blow.reach == Target::ALL_ENEMY || blow.reach == Target::CENTER_ENEMY) {
    if (isHero()) std::for_each(Battle::foes.begin(), Battle::foes.end(), shootAt);
    else std::for_each(Battle::players.begin(), Battle::players.end(), shootAt);
  }
}

void TargetMC::addShot(const TargetMC& by, const std::string& art) {
  Shot& shot = shots[nextShot++ % shots.size()];
  show(shot, art);
  shot.from = {by.getX(5), by.getY(5)};
}

// The effect that gathers round a caster ("charge-ELEMENT") or on a weapon that is being aimed ("aim-ELEMENT").
void TargetMC::drawCharge(stage::Canvas& canvas, anim::EffectArt::Layer layer) const {
  const anim::Motion& motion = anim::Motion::of(timeline, frame());
  const double part = double(frame() - motion.first) / std::max(1, motion.castFrame - motion.first);
  if (!motion.gathers() || part >= 1) return;
  const std::string kind = motion.shoots ? "aim-" : "charge-";
  const Blow blow = blowOn(std::max(motion.castFrame, motion.nextBlow(motion.castFrame)));
  const anim::EffectArt* art = anim::EffectArt::find(kind + std::string(::value(blow.element)));
  if (!art) art = anim::EffectArt::find(kind + "none");
  if (!art) return;
  anim::EffectScene scene;
  scene.seed = unsigned(motion.first);
  scene.target = {{getX(1) - x, getY(1) - y}, {getX(2) - x, getY(2) - y}, {getX(4) - x, getY(4) - y}};
  const double side = isHero() ? 1 : -1;
  scene.caster = scene.target;
  scene.caster.mouth = {(getX(5) - x) * side, getY(5) - y};
  canvas.push(stage::Matrix::at(0, 0, side / scaleX, 1 / scaleY));
  art->draw(canvas, 1 + part * (art->frames() - 1), scene, layer);
  canvas.pop();
}

// Food on its way into the hand, thrown by another hero or by the summoned dog.
void TargetMC::drawFood(stage::Canvas& canvas) const {
  const anim::Motion& motion = anim::Motion::of(timeline, frame());
  const double part = motion.progress(frame()) / BodyView::catches;
  const TargetMC* from = Battle::currentPlayer ? Battle::currentPlayer->graphic.get() : nullptr;
  if (motion.label != "itemcatch" || part > 1 || !from || !Global::itemIcon) return;
  constexpr stage::Point dog{300, 290};  // he throws food to everybody, also to the hero who called him
  const stage::Point start = from->lastAnim == "itemcatch" ? dog : stage::Point{from->getX(2), from->getY(2)};
  constexpr double high = 70, size = 0.6;
  const double right = (start.x - x) * (1 - part) + 24 * part,
               down = (start.y - y) * (1 - part) + (getY(2) - y) * part - high * 4 * part * (1 - part);
  canvas.push(stage::Matrix::at(0, 0, 1 / scaleX, 1 / scaleY));
  canvas.picture(anim::emblem(Global::itemIcon),
                 stage::Matrix::at(right, down, size, size, 360 * part) * stage::Matrix{1, 0, 0, 1, -25, -25});
  canvas.pop();
}

void TargetMC::draw(stage::Canvas& canvas) const {
  stage::Tint tint;
  if (struck.seen()) {
    tint.to = struck.art->colour();
    tint.share = float(0.5 * (1 - struck.frame() / struck.art->frames()));
  }
  if (freeze) {
    tint.to = stage::rgb(0xa8e6f6);
    tint.share = 0.4f;
  }
  drawCharge(canvas, anim::EffectArt::behind);
  canvas.push({}, tint);
  view.draw(canvas, *this);
  canvas.pop();
  drawCharge(canvas, anim::EffectArt::front);
  drawFood(canvas);
  drawShots(canvas);
  drawMarks(canvas);
}

void TargetMC::drawShots(stage::Canvas& canvas) const {
  for (const Shot& shot : shots) {
    if (!shot.seen()) continue;
    // Effects expect the sender on the left: mirrored if he stands on the right.
    const double side = shot.from.x > x ? -1 : 1;
    auto here = [&](double px, double py) { return stage::Point{(px - x) * side, py - y}; };
    const stage::Point hand = here(shot.from.x, shot.from.y);
    anim::EffectScene flight;
    flight.seed = unsigned(shot.since);
    flight.target = {here(getX(1), getY(1)), here(getX(2), getY(2)), here(getX(4), getY(4))};
    flight.caster = {{hand.x, hand.y + 50}, hand, {hand.x, hand.y - 50}, hand};
    canvas.push(stage::Matrix::at(0, 0, side / scaleX, 1 / scaleY));
    shot.art->draw(canvas, shot.frame(), flight, anim::EffectArt::front);
    canvas.pop();
  }
}

// The element that has just struck the body, and the ice around it or breaking off.
void TargetMC::drawMarks(stage::Canvas& canvas) const {
  if (!struck.seen() && !thawed.seen() && !freeze) return;
  anim::EffectScene scene;
  scene.seed = unsigned(struck.since);
  scene.target = {{getX(1) - x, getY(1) - y}, {getX(2) - x, getY(2) - y}, {getX(4) - x, getY(4) - y}};
  canvas.push(stage::Matrix::at(0, 0, 1 / scaleX, 1 / scaleY));
  for (const Mark* mark : {&struck, &thawed})
    if (mark->seen()) mark->art->draw(canvas, mark->frame(), scene, anim::EffectArt::front);
  if (freeze) drawIce(canvas);
  canvas.pop();
}

// The block of ice encloses the whole body and goes along with it.
void TargetMC::drawIce(stage::Canvas& canvas) const {
  static const anim::EffectArt* ice = anim::EffectArt::find("frozen");
  if (!ice) return;
  constexpr double wide = 210, high = 250;  // of a body that fits into the block as it is drawn
  const stage::Box box = seenBox();         // at home
  const stage::Point seen = seenAt();
  anim::EffectScene scene;
  scene.target = {{0, 0}, {0, -57}, {0, -115}};
  canvas.push(stage::Matrix::at(seen.x - x, seen.y - y));
  canvas.push(stage::Matrix::at(box.x + box.width / 2 - x, 0, box.width / wide, (y - box.y) / high));
  ice->draw(canvas, ice->frames() / 2, scene, anim::EffectArt::front);
  canvas.pop();
  canvas.pop();
}

bool TargetMC::drainage() {
  if (!isHero()) return false;
  const bool bySkill = std::exchange(Global::drainFlag, false);  // set by the skill "drain"; reset even if that missed
  return static_cast<Player*>(self)->drain(bySkill);
}

// ---------------------------------------------------------------- running to the target and back

void TargetMC::getXY(double steps, double offset) {
  const Target* target = Battle::selectedTarget;
  approached = nullptr;
  ownStep.reset();
  if (!target || !target->graphic || steps == 0) {
    X = Y = 0;
    return;
  }
  X = -(getX(2) - target->graphic->getX(2) + offset) / steps;
  Y = -(getY(2) - target->graphic->getY(2)) / steps;
  approached = target->graphic;
}

void TargetMC::run() {
  x += X;
  y += Y;
  swap();
}

// A body that has run past the middle is drawn in front of its target and of all who stand further back.
void TargetMC::swap() {
  if (!self->swapLayers || !parent()) return;
  const double foot = getX(1);
  const bool over = isHero() ? foot >= middle : foot <= middle;
  if (over && !swapped) {
    const Target* target = Battle::selectedTarget;
    if (!target || !target->graphic || target->graphic.get() == this) return;
    int there = target->graphic->depth();
    auto passes = [&](const Target* other) {
      if (other && other->graphic && other->graphic->oy < target->graphic->oy)
        there = std::max(there, other->graphic->depth());
    };
    if (target->isPlayer) std::for_each(Battle::players.begin(), Battle::players.end(), passes);
    else std::for_each(Battle::foes.begin(), Battle::foes.end(), passes);
    setDepth(there + (isHero() || depth() < there ? 0 : 1));
    swapped = true;
  } else if (!over && swapped) {
    // Back to just below its status display, which has kept the old depth.
    const int place = self->statusDisplay ? self->statusDisplay->depth() : depth();
    setDepth(place > depth() ? place - 1 : place);
    swapped = false;
  }
}

// ---------------------------------------------------------------- words

double TargetMC::answer(const Ask& ask) {
  if (ask.fact == Fact::isDouble) return !isHero();
  return TimelineClip::answer(ask);
}

void TargetMC::call(Name routine, int argument) {
  std::string name(routine.text());
  if (!isHero()) {
    if (static_cast<Foe*>(self)->call(routine, argument)) return;
    stage::log(self->graphicType, " calls ", name, ", which its foe has not");
    return k();
  }
  auto* hero = static_cast<Player*>(self);
  if (name == "castSpell") hero->castSpell();
  else if (name == "eatItem" && !hero->canEat()) k();
  else if (name == "eatItem") hero->eatItem();
  else if (name == "passItem") hero->passItem();
  else if (name == "throwItem") hero->throwItem();
  else if (name == "setEquipGraphics") hero->setEquipGraphics();
  else if (!hero->hitStep(name, argument)) stage::log(self->graphicType, " calls ", name, ", which no hero has");
}

void TargetMC::perform(const Step& step) {
  auto number = [&](std::size_t i, double otherwise = 0) { return int(value(step, i, otherwise)); };
  switch (step.op) {
    case Op::init:
      init();
      break;
    case Op::k:
      k();
      break;
    case Op::ks:
      ks();
      break;
    case Op::kd:
      if (!drainage()) k();
      break;
    case Op::done:
      done();
      break;
    case Op::dead:
      dead();
      break;
    case Op::stand:
      stand();
      break;
    case Op::idle:
    case Op::bow:
      break;  // BodyView reads from this clip what to draw
    case Op::run:
      run();
      break;
    case Op::home:
      resetXY();
      break;
    case Op::swap:
      swap();
      break;
    case Op::rev: {
      double by = value(step, 0, 1);
      X = -X / by;
      Y = -Y / by;
      break;
    }
    case Op::getxy:  // a double comes from the other side
      getXY(value(step, 0, 12), value(step, 1) * (playerNo && !isHero() ? -1 : 1));
      break;
    case Op::hide:
      if (Battle::selectedTarget && Battle::selectedTarget->graphic) {
        hidden = Battle::selectedTarget->graphic;
        hidden->visible = false;
      }
      break;
    case Op::show:
      if (hidden) hidden->visible = true;
      hidden = nullptr;
      break;
    case Op::cat:
      if (RiderClip* rider = riderOf(*this)) rider->animate(step.name);
      break;
    case Op::eye1:
      setField(Name("eye1"), number(0));
      break;
    case Op::eye2:
      setField(Name("eye2"), number(0));
      break;
    case Op::cleanEyes:
      setField(Name("eye1"), 5 + monster);
      setField(Name("eye2"), 5 + monster);
      break;
    case Op::own:
      Text::own(Lines(step.id), playerNo);
      break;
    case Op::miss:
      DamageNumber::displayDamage(DamageNumber::MISS, 0, *self);
      break;
    case Op::drainage:
      drainage();
      break;
    default:
      TimelineClip::perform(step);
  }
}
