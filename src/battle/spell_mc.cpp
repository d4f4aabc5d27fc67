#include "battle/spell_mc.h"

#include <algorithm>
#include <cmath>

#include "battle/backgrounds.h"
#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "battle/skills.h"
#include "battle/target_mc.h"
#include "stage/log.h"
#include "state/game.h"

SpellMC* SpellMC::cast(std::string_view name, Target* caster) {
  const Timeline* timeline = Clips::find(name);
  if (!Battle::stage) return nullptr;
  if (!timeline) {
    stage::log("no spell effect ", name);
    return nullptr;
  }
  auto& clip = Battle::stage->make<SpellMC>(*timeline, caster);
  Battle::stage->spellMCs.emplace_back(&clip);
  return &clip;
}

SpellMC::SpellMC(const Timeline& shown, Target* by) : TimelineClip(shown), caster(by), castAt(Battle::selectedTarget) {
  monster = Global::monster;
  touchable = false;
  art = anim::EffectArt::find(timeline.name.text());
}

void SpellMC::init(TargetKinds::Kind kind, int anchor) {
  busy = true;
  targets = kind;
  aim = anchor;
  const bool byHero = Skills::user && Skills::user->isPlayer;
  if (byHero || Battle::targetType != Target::ALL_ALLY) Battle::targetType = kind;
  flip = byHero && !extraFlip ? 1 : -1;
  if (flip < 0) scaleX = -scaleX;
  if (kind == Target::ONE_ENEMY || kind == Target::ONE_ALLY || kind == Target::CENTER_ENEMY) {
    if (castAt && castAt->graphic) {
      moveTo(castAt->graphic->getX(aim), castAt->graphic->getY(aim));
      int above = castAt->graphic->depth();
      setDepth(depth() > above ? above + 1 : above);
    }
  } else {
    moveTo(flip > 0 ? 0 : 700, 0);
  }
  extraFlip = false;
  prepareArt();
}

// ---------------------------------------------------------------- what it looks like

anim::EffectScene effectScene(const Target* by, const Target* at, bool mirrored) {
  anim::EffectScene scene;
  scene.byHero = !mirrored;
  auto side = [&](const auto& all, std::vector<anim::EffectScene::Body>& bodies) {
    for (const Target* one : all)
      if (one && !one->dead && one->graphic) bodies.push_back(one->graphic->body(mirrored));
  };
  side(Battle::players, mirrored ? scene.foes : scene.friends);
  side(Battle::foes, mirrored ? scene.friends : scene.foes);
  if (at && at->graphic) scene.target = at->graphic->body(mirrored);
  if (by && by->graphic) {
    scene.caster = by->graphic->body(mirrored);
    scene.wounds = std::clamp(1 - by->getHpPercent() / 100.0, 0.0, 1.0);
  }
  return scene;
}

// Builds the scene once, as the effect starts: its targets may be gone before it ends.
void SpellMC::prepareArt() {
  if (!art) return;
  scene = effectScene(caster ? caster : Skills::user, castAt, flip < 0);
  if (!caster) scene.caster = {{250, 350}, {250, 280}, {250, 200}, stage::Point{362, 168}};  // a summoned dragon
  scene.seed = unsigned(stage::looks.below(1000));
  for (int i = 0; i < 4; ++i) scene.heroes[std::size_t(i)] = dressedHero(i + 1);
  scene.place = [mirrored = flip < 0](stage::Canvas& canvas) {
    if (!Battle::stage) return;
    canvas.push(stageMirror(mirrored));
    for (auto& clip : Battle::stage->children()) {
      const auto* background = dynamic_cast<const Background*>(clip.get());
      const auto* body = dynamic_cast<const TargetMC*>(clip.get());
      if (!background && !body) continue;
      canvas.push(clip->place());
      if (background) background->drawStill(canvas);
      else body->draw(canvas);
      canvas.pop();
    }
    canvas.pop();
  };
  if (art->has(anim::EffectArt::over) && !above) above = Battle::stage->make<Above>(*this);
  view = place().inverse() * stageMirror(flip < 0);
  art->prepare(scene);
}

void SpellMC::script() {
  TimelineClip::script();
  if (art && busy) art->sound(frame());
}

void SpellMC::draw(stage::Canvas& canvas, anim::EffectArt::Layer layer) const {
  if (!art) return;
  anim::EffectScene now = scene;
  now.variant = monster;
  for (auto& part : children())  // creatures choose their colours themselves
    if (auto* creature = dynamic_cast<const PartClip*>(part.get())) now.variant = creature->monster;
  canvas.push(view);
  art->draw(canvas, frame(), now, layer);
  canvas.pop();
}

void SpellMC::Above::draw(stage::Canvas& canvas) const {
  canvas.push(spell.place());
  spell.draw(canvas, anim::EffectArt::over);
  canvas.pop();
}

void SpellMC::k() {
  stop();
  if (above) above->remove();
  busy = false;
  if (Battle::stage) std::erase(Battle::stage->spellMCs, stage::Link<SpellMC>(this));
  remove();
}

// Sets the step that takes it to the target in twelve `run`s.
void SpellMC::fly() {
  const Target* target = Battle::selectedTarget;
  Battle::targetType = Target::ONE_ENEMY;
  if (!target || !target->graphic) return;
  X = std::trunc(-(x + centre().x * scaleX - target->graphic->getX(2) + 5) / 12);
  Y = std::trunc(-(y + centre().y * scaleY - target->graphic->getY(2)) / 12);
}

void SpellMC::perform(const Step& step) {
  auto number = [&](std::size_t i, double otherwise = 0) { return int(value(step, i, otherwise)); };
  switch (step.op) {
    case Op::init:
      init(TargetKinds::Kind(step.id), number(0, 3));
      break;
    case Op::k:
      k();
      break;
    case Op::fly:
      fly();
      break;
    case Op::run:
      x += X;
      y += Y;
      break;
    case Op::rev: {
      double by = value(step, 0, 1);
      X = std::trunc(-X / by);
      Y = std::trunc(-Y / by);
      break;
    }
    case Op::target:
      Battle::selectedTarget = Battle::randomFoe();
      break;
    case Op::drainage:
      if (Battle::currentPlayer) Battle::currentPlayer->drain();
      break;
    case Op::party:
      if (number(0)) Battle::showPlayers();
      else Battle::hidePlayers();
      break;
    case Op::heroes:
      if (number(0)) Battle::visiblePlayers();
      else Battle::invisiblePlayers();
      break;
    case Op::foes:
      if (number(0)) Battle::visibleFoes();
      else Battle::invisibleFoes();
      break;
    case Op::above:
      for (std::size_t i = 0; i < step.values.size(); ++i) {
        int slot = number(i);
        if (slot >= int(Battle::players.size()) || !Battle::players[slot]->graphic) continue;
        setDepth(Battle::players[slot]->graphic->depth() + 1);
        break;
      }
      break;
    default:
      TimelineClip::perform(step);
  }
}
