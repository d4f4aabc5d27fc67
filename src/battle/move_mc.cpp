#include "battle/move_mc.h"

#include <utility>

#include "anim/motion.h"
#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/player.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "data/equips.h"
#include "data/texts.h"

using anim::EffectArt;

MoveMC* MoveMC::begin(const TargetMC& body, std::string_view motion) {
  if (!Battle::stage) return nullptr;
  const std::string who = lowerCase(body.name), what = lowerCase(motion), name = "move-" + who + '-' + what;
  const EffectArt* art = nullptr;
  // Some effects have a variant for the weapon's element, or for a look of the foe.
  if (const auto* hero = body.isHero() ? static_cast<const Player*>(body.self) : nullptr; hero && hero->weapon)
    art = EffectArt::find(name + '-' + std::string(value(hero->weapon->element)));
  else art = EffectArt::find(name + '-' + std::to_string(body.monster));
  if (!art) art = EffectArt::find(name);
  if (art) return &Battle::stage->make<MoveMC>(body, *art, false);
  if (what.starts_with("attack")) art = EffectArt::find("strike-" + who);
  return art ? &Battle::stage->make<MoveMC>(body, *art, true) : nullptr;
}

MoveMC::MoveMC(const TargetMC& body, const EffectArt& art, bool eachBlow)
    : Clip("move"), body(&body), block(body.block()), art(art), eachBlow(eachBlow), target(Battle::selectedTarget) {
  touchable = false;
  frames = 2;  // so that its script runs every tick
  art.prepare(effectScene(body.self, target, !body.isHero()));
}

void MoveMC::forShownFrames(const std::function<void(int)>& use) const {
  constexpr int lands = 4;
  const int frame = body->frame();
  if (!eachBlow) return use(frame);
  const anim::Motion& motion = anim::Motion::of(body->timeline, frame);
  for (int blow = motion.nextBlow(frame + lands - art.frames()); blow >= 0 && blow < frame + lands;
       blow = motion.nextBlow(blow + 1))
    if (motion.charges || motion.place(blow).gone >= 1) use(frame - blow + lands);
}

void MoveMC::script() {
  if (!body || body->block() != block) return remove();
  if (body->frame() < turned) former = nullptr;  // a double in rage begins his attack anew
  // A blow may choose the next target at once, in the frame in which its own stroke begins.
  if (Battle::selectedTarget != target) {
    former = std::exchange(target, Battle::selectedTarget);
    turned = body->frame();
  }
  if (body->frame() == heard) return;
  heard = body->frame();
  forShownFrames([&](int frame) { art.sound(frame); });
}

void MoveMC::draw(stage::Canvas& canvas) const {
  draw(canvas, EffectArt::front);
  draw(canvas, EffectArt::over);
}

// The body may be running, so the scene is built anew for each picture.
void MoveMC::draw(stage::Canvas& canvas, EffectArt::Layer layer) const {
  // A fallen foe lets go of its body (Target::removeGraphic), which is drawn for some more ticks while it fades.
  if (!body || body->block() != block || !body->self->graphic || !art.has(layer)) return;
  const bool mirrored = !body->isHero();
  anim::EffectScene scene = effectScene(body->self, Battle::selectedTarget, mirrored);
  const stage::Point seen = body->seenAt();
  const double right = (seen.x - body->x) * (mirrored ? -1 : 1), down = seen.y - body->y;
  for (stage::Point* point : {&scene.caster.foot, &scene.caster.middle, &scene.caster.head, &*scene.caster.mouth}) {
    point->x += right;
    point->y += down;
  }
  if (former && former->graphic && !eachBlow) {
    scene.former = former->graphic->body(mirrored);
    scene.turned = turned;
  }
  canvas.push(stageMirror(mirrored));
  forShownFrames([&](int frame) { art.draw(canvas, frame, scene, layer); });
  canvas.pop();
}
