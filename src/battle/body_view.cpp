#include "battle/body_view.h"

#include <algorithm>
#include <cmath>

#include "anim/motion.h"
#include "anim/signs.h"
#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/hero_figure.h"
#include "battle/rider_clip.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "stage/easing.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/options.h"

using anim::Figure;
using anim::Motion;
using stage::ease;

namespace {

// The clip whose frames the figure follows. GodA and GodB have no body of their own, only their rider's.
const TimelineClip& moving(const TargetMC& clip) {
  if (clip.name == "GodA" || clip.name == "GodB")
    for (auto& child : clip.children())
      if (auto* rider = dynamic_cast<const RiderClip*>(child.get())) return *rider;
  return clip;
}

// The rider of a cat god stands ready until the body calls it in.
bool waits(const TargetMC& clip, const TimelineClip& mover) {
  return &mover != &clip && Motion::of(clip.timeline, clip.frame()).kind == Motion::ENTER &&
         Motion::of(mover.timeline, mover.frame()).kind == Motion::STAND;
}

// The x of a point beyond the left (side < 0) or the right edge.
double beyond(double side) { return side < 0 ? -330 : 1030; }

void drawDust(stage::Canvas& canvas, int age) {
  static const auto puff =
      stage::Picture::made(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="-12 -12 24 24">)"
                           R"(<circle r="11" fill="#fffaf0" fill-opacity=".75"/>)"
                           R"(<circle cx="2" cy="3" r="7.5" fill="#e6dcc6" fill-opacity=".6"/></svg>)");
  for (int i = -2; i <= 2; ++i) {
    if (i == 0) continue;
    const double size = 0.35 + 0.05 * age + 0.12 * (i % 2);
    canvas.picture(puff, stage::Matrix::at(i * (11 + 1.6 * age), -5 - 0.7 * age, size, size), {float(1 - age / 12.0)});
  }
}

// A glow behind dark doubles, which would be hard to see in their dark halls.
void drawHaze(stage::Canvas& canvas, double now) {
  static const auto haze = stage::Picture::made(
      R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="-100 -100 200 200"><radialGradient id="g">)"
      R"(<stop offset=".2" stop-color="#ff7bd8" stop-opacity=".75"/>)"
      R"(<stop offset="1" stop-color="#8a5bff" stop-opacity="0"/></radialGradient>)"
      R"(<circle r="100" fill='url(#g)'/></svg>)");
  const double size = 0.95 + 0.05 * std::sin(now / 17);
  canvas.picture(haze, stage::Matrix::at(0, -62, size, size));
}

}  // namespace

void BodyView::dress(const TargetMC& clip) {
  std::vector<std::pair<std::string, std::string>> wanted;
  if (variant < 0) start = stage::looks.below(300);  // from `looks`, not `rules`: this may run while drawing
  if (variant != clip.monster) {                     // also in the middle of a battle: the hydra loses a head
    variant = clip.monster;
    figure = clip.playerNo ? Figure::hero(clip.name, clip.zombieMode) : Figure::foe(moving(clip).name, variant);
    worn.clear();
  }
  if (clip.playerNo && !clip.zombieMode) {
    wanted = clothesOf(clip.playerNo);
  } else if (clip.zombieMode) {
    // Dark Zari changes his sword for a drill in the middle of the battle. The double's other clothes never change.
    const auto& variables = static_cast<const Foe&>(*clip.self).fields;
    const auto drillMode = variables.find(Name("drillMode").id());
    if (drillMode != variables.end() && drillMode->second) wanted.emplace_back("weapon", "sword 18");
  } else {
    for (std::string slot : {"flower", "cat", "toy", "shield", "gem", "hurt", "eye1", "eye2"}) {
      const int number = int(clip.field(Name(slot == "toy" ? "sword" : slot)));
      if (number) wanted.emplace_back(slot, slot + " " + std::to_string(number));
    }
  }
  if (wanted == worn) return;
  for (auto& [slot, look] : wanted)
    if (std::find(worn.begin(), worn.end(), std::pair(slot, look)) == worn.end()) figure.wear(slot, look);
  worn = wanted;
  antics.undress();
}

// 1 if it faces left and enters from the right, otherwise -1.
double BodyView::sideOf(const TargetMC& clip) const { return clip.scaleX * figure.facing() < 0 ? 1 : -1; }

bool BodyView::strikesFromAfar(const TargetMC& clip) {
  const Motion& motion = Motion::of(clip.timeline, clip.frame());
  return motion.kind == Motion::MOVE && motion.exit != Motion::ONWARD && !motion.label.starts_with("hit");
}

// How far the body reaches in front of its foot.
double BodyView::front(const TargetMC& clip) {
  constexpr double hero = 22;  // whatever weapon is held out
  if (clip.playerNo) return clip.zombieMode ? 1.5 * hero : hero;
  dress(clip);
  const stage::Box box = figure.box();
  const double front = figure.facing() < 0 ? -box.x : box.x + box.width;
  return std::clamp(front * std::abs(clip.scaleX), hero, 130.0);
}

// The place in front of its target from which it strikes, on the ground.
stage::Point BodyView::strikePlace(const TargetMC& clip, const Motion& motion, double side) {
  const TargetMC* target = clip.approached.get();
  if (motion.charges && Battle::selectedTarget) target = Battle::selectedTarget->graphic.get();
  if (!target && motion.charges) return {clip.ox - side * 380, clip.oy};
  if (!target && clip.ownStep) {
    constexpr double heroes = 185;  // they stand left of that
    return {std::max(clip.ox + clip.ownStep->x * motion.steps, heroes + front(clip)),
            clip.oy + clip.ownStep->y * motion.steps};
  }
  if (!target) return aim;  // the target has fallen: keep the last place
  double reach = motion.aims ? 66 : 28;
  if (!clip.playerNo) {  // foes lunge forward with the blow, so they stop further away
    constexpr double lunge = 0.15, into = 20;
    reach = front(clip) + lunge * figure.headHeight() * std::abs(clip.scaleX) - into;
  }
  return {target->ox + (clip.ox < target->ox ? -1 : 1) * (target->front() + reach), target->oy + 1};
}

// Places it on its run to the target and home again, or on beyond the stage.
void BodyView::go(const TargetMC& clip, const Motion& motion, int frame, double side, Stance& now) {
  const Motion::Place place = motion.place(frame);
  if (place.gone > 0) aim = strikePlace(clip, motion, side);
  double part = place.gone, high = 0;
  if (figure.burrows()) {
    constexpr double dives = 6;
    const bool down = !place.since || place.since < place.until;  // goes down first, comes up in the second half
    part = down == place.back ? 1 : 0;
    now.sunk = away && down && !place.back ? 1 : ease((down ? place.since : place.until) / dives);
    // Where the way takes only a frame or two, it still breaks out of the ground.
    if (!down && !place.back) now.sunk = std::max(now.sunk, 1 - ease((place.since - place.until) / 3.0));
  } else if (place.leaps) {
    constexpr double gravity = 5.8, top = 450;
    high = std::min(top, gravity / 2 * place.since * place.until);
  }
  stage::Point to{clip.ox + (aim.x - clip.ox) * part, clip.oy + (aim.y - clip.oy) * part - high};
  if (motion.exit == Motion::ONWARD && frame > motion.outFrom && !figure.burrows()) {
    to.x = aim.x + (beyond(-side) - aim.x) * std::pow(motion.leaving(frame), 1.3);
    to.y = aim.y;
    if (frame > motion.outFrom + 3) now.pose = {"run", std::fmod((frame - motion.first) / 5.0, 2)};
  }
  now.moved = {to.x - clip.x, to.y - clip.y};
}

void BodyView::enter(const TargetMC& clip, const Motion& motion, int frame, double side, Stance& now) const {
  now.moved = {clip.ox - clip.x, clip.oy - clip.y};
  if (!away) return;
  const double here = frame - motion.visibleFrom;
  if (here < 0) {
    now.alpha = 0;
  } else if (figure.burrows()) {
    now.sunk = 1 - ease(here / 14);
  } else if (figure.sprouts()) {  // a bud, then all of it
    constexpr double bud = 0.3, opens = 80, open = 104;
    now.grown = bud * ease((here - 20) / 14) + (1 - bud) * ease((here - opens) / (open - opens));
    if (now.grown <= 0) now.alpha = 0;
    if (here >= open) now.pose = {"back", 1, "", 0, ease((here - open) / 8)};
  } else if (!motion.thuds.empty()) {
    stomp(clip, motion, frame, side, now);
  } else {
    const double time = motion.last - motion.visibleFrom, lands = std::clamp(time / 4, 1.0, 6.0);
    const double way = std::clamp(time - lands, 1.0, 22.0);
    now.off = 1 - ease(here / way);
    if (here < way) now.pose = {"run", std::fmod(here / 5.0, 2)};
    else if (here < way + lands) now.pose = {"back", 1, "", 0, ease((here - way) / lands)};
  }
}

// The distance from its place until it is completely out of sight.
double BodyView::wayOff(const TargetMC& clip, double side) const {
  constexpr double usual = 420;
  const stage::Box box = figure.box();
  const double reach = std::max(-box.x, box.x + box.width) * std::abs(clip.scaleX),
               edge = side < 0 ? clip.ox + stage::areaX : stage::canvasWidth - stage::areaX - clip.ox;
  return std::max(usual, edge + reach);
}

// Entering or leaving step by step, for motions with `thuds`.
void BodyView::stomp(const TargetMC& clip, const Motion& motion, int frame, double side, Stance& now) const {
  const Motion::Stomp step = motion.stomp(frame);
  const double steps = double(motion.thuds.size()), gone = (step.done + ease(step.part)) / steps;
  now.off = motion.kind == Motion::ENTER ? 1 - gone : gone;
  now.moved.y -= step.part * (1 - step.part) * wayOff(clip, side) / steps;
  if (step.part > 0) now.pose = {"run", step.done % 2 + step.part};
  else if (step.done) now.pose = {"back", 1, "", 0, ease(step.stood / 7.0)};
}

BodyView::Stance BodyView::stance(const TargetMC& clip, const Motion& motion, int frame, double side) {
  Stance now{motion.at(frame), {}};
  const int age = frame - motion.first;
  const bool burrows = figure.burrows();
  switch (motion.kind) {
    case Motion::STAND:
      break;
    case Motion::MOVE:
      if (clip.freeze) now.moved = {clip.ox - clip.x, clip.oy - clip.y};  // frozen on its way, it slides home
      if (motion.goes()) go(clip, motion, frame, side, now);
      if (motion.exit == Motion::BURST) now.alpha = 1 - ease(frame < motion.last ? (frame - motion.outFrom) / 7.0 : 1);
      if (motion.exit == Motion::THROWN && !burrows) {
        const double part = motion.leaving(frame);
        now.moved = {(beyond(side) - clip.x) * part, -260 * part * (1 - part)};
        now.pose = {"hurt2", std::min(0.3, age / 20.0)};
      }
      if (burrows && (motion.exit == Motion::THROWN || motion.exit == Motion::ONWARD))
        now.sunk = std::max(now.sunk, ease((frame - motion.last + 8) / 7.0));
      break;
    case Motion::FALL:
      // Heroes stay lying, and so do spirits that will rise again.
      if (!clip.isHero() && !clip.self->has(Status::AUTOLIFE)) now.alpha = fade(clip, motion, frame);
      break;
    case Motion::ENTER:
      if (clip.lastAnim.starts_with("intro")) away = true;  // called back after a spell, which may only have hidden it
      enter(clip, motion, frame, side, now);
      break;
    case Motion::LEAVE:
      if (burrows) {
        now.sunk = ease(age / 12.0);
        break;
      }
      now.turned = true;
      if (!motion.thuds.empty()) {
        stomp(clip, motion, frame, side, now);
        break;
      }
      now.off = ease(age / std::min<double>(motion.last - motion.first, 20));
      now.pose = {"run", std::fmod(age / 5.0, 2)};
      break;
    case Motion::JUMP:
      now.moved.y -= 700 * std::pow(std::max(0.0, motion.progress(frame) - 0.25) / 0.75, 1.5);
      now.pose = {"back", std::min(0.5, age / 16.0)};
      break;
    case Motion::DRAGGED: {
      const double part = ease(motion.leaving(frame));
      now.off = clip.lastAnim == "dragin" ? 1 - part : part;
    }
  }
  now.moved.x += now.off * side * wayOff(clip, side);
  if (motion.kind == Motion::STAND) {
    away = false;
    aim = {clip.ox, clip.oy};
  } else if (motion.kind == Motion::LEAVE || motion.kind == Motion::JUMP || now.sunk >= 1 ||
             (motion.exit != Motion::NONE && frame > motion.outFrom + 2)) {
    away = true;
  }
  if (clip.freeze) {  // it slides where others walk
    now.pose = {"frozen", 0.5};
    now.turned = false;
    if (motion.label.starts_with("hit")) now.moved.x += 4 * std::sin(age * 2) * std::max(0.0, 1 - age / 10.0);
  }
  smooth(clip, motion, frame, now);
  return now;
}

// Fallen foes fade out, at the latest when their place is needed. While a line is being spoken they stay for up to 90
// ticks, but none comes back for one.
double BodyView::fade(const TargetMC& clip, const Motion& motion, int frame) {
  constexpr int fades = 12, stays = 90;
  const long now = stage::ticks();
  const bool heard = Battle::menu && Battle::menu->speaking() && asleepSince >= 0 && now - asleepSince < stays;
  const bool lies = frame <= motion.last - fades || (heard && now - wholeAt <= 1);
  if (lies && clip.self->graphic) wholeAt = now;
  return ease(1 - double(now - wholeAt) / fades);
}

// When a motion is interrupted, the next one starts where the body was drawn last, and in that pose, and glides into
// its own.
void BodyView::smooth(const TargetMC& clip, const Motion& motion, int frame, Stance& now) {
  const stage::Point here{clip.x + now.moved.x, clip.y + now.moved.y};
  if (&motion != began || frame < shown) {
    const bool watched = stage::ticks() - seenTick <= 4;  // a slow machine leaves out three pictures in a row
    const bool goesOn =
        watched && (motion.kind == Motion::STAND || motion.kind == Motion::MOVE || motion.kind == Motion::FALL);
    left = {};
    leftPose = {};
    if (goesOn && !figure.burrows()) left = {seen.x - here.x, seen.y - here.y};
    if (goesOn) leftPose = posed.part > 0.5 ? anim::Pose{posed.next, posed.nextAt} : anim::Pose{posed.name, posed.at};
    began = &motion;
    leftAt = stage::ticks();
  }
  shown = frame;
  const double part = 1 - ease((stage::ticks() - leftAt) / 7.0), changed = (stage::ticks() - leftAt + 1) / 5.0;
  now.moved = {now.moved.x + left.x * part, now.moved.y + left.y * part};
  if (!leftPose.name.empty() && changed < 1 && now.pose.part <= 0)
    now.pose = {leftPose.name, leftPose.at, now.pose.name, now.pose.at, ease(changed)};
  posed = now.pose;
  seen = {here.x + left.x * part, here.y + left.y * part};
  seenTick = stage::ticks();
}

stage::Point BodyView::seenAt(const TargetMC& clip) {
  dress(clip);
  const TimelineClip& mover = moving(clip);
  if (!figure || !mover.block() || waits(clip, mover)) return {clip.x, clip.y};
  const stage::Point moved = stance(clip, Motion::of(mover.timeline, mover.frame()), mover.frame(), sideOf(clip)).moved;
  return {clip.x + moved.x, clip.y + moved.y};
}

// The magic circle is seen before the clip chooses it.
static int circleOf(const TargetMC& clip, const Motion& motion) {
  for (int frame = motion.first; frame <= motion.last; ++frame)
    if (const Script* script = clip.timeline.at(frame))
      for (const Step& step : *script)
        if (step.op == Op::circle) return int(step.values[0].terms[0].number);
  return Global::circle;
}

// What anim::Antics needs to choose the hero's face and what is in his hands.
static anim::Antics::Now doing(const TargetMC& clip, const Motion& motion, int frame) {
  const double progress = motion.progress(frame);
  anim::Antics::Now now{clip.name, motion.label, progress, motion.kind == Motion::STAND, clip.zombieMode};
  if (clip.freeze) {  // ice also ends a gag
    now.motion = "freeze";
    now.stands = false;
  }
  now.grave = int(clip.field(Name("grave")));
  now.bubble = int(clip.field(Name("bubble")));
  now.circle = circleOf(clip, motion);
  if (motion.label.starts_with("item")) {
    bool holds = progress < 0.8;
    if (motion.label == "itempass" || motion.label == "itemthrow") holds = frame < motion.nextBlow(motion.first);
    if (motion.label == "itemcatch") holds = progress > BodyView::catches;
    if (holds) now.item = Global::itemIcon;
  }
  now.weary = now.stands && clip.isHero() && clip.self->getHpPercent() <= 26;
  return now;
}

void BodyView::draw(stage::Canvas& canvas, const TargetMC& clip) {
  dress(clip);
  const TimelineClip& mover = moving(clip);
  if (!figure || !mover.block() || waits(clip, mover)) return;  // without a block its first script hasn't run yet
  const int frame = mover.frame();
  const Motion& motion = Motion::of(mover.timeline, frame);
  const bool hero = clip.playerNo != 0;
  const double side = sideOf(clip);
  Stance stance = this->stance(clip, motion, frame, side);
  if (stance.alpha <= 0 || stance.sunk >= 1) return;

  const bool idles = hero && !clip.zombieMode ? Options::idlePlayers : Options::idleFoes;
  const double now = idles ? double(stage::ticks()) + start : 0;
  const Figure& shown = hero ? antics.dress(figure, doing(clip, motion, frame), stance.pose) : figure;
  const double size = std::max(0.2, std::abs(clip.scaleX)), mirrored = clip.scaleX < 0 ? -1 : 1;
  // A slimed hero is drawn larger than the clip's own scale, or the heroes in front would hide him.
  const double large = clip.isHero() && !hero ? 1.4 : 1;
  canvas.push(stage::Matrix::at(stance.moved.x / size * mirrored, stance.moved.y / size, large, large),
              {float(stance.alpha)});
  if (hero && clip.zombieMode) drawHaze(canvas, now);
  antics.drawBehind(canvas, mirrored);
  if (const int age = motion.sinceStep(frame); hero && age >= 0) drawDust(canvas, age);
  if (const int age = motion.stomp(frame).stood; !hero && age < 12) {
    const double heavy = figure.box().width / 70;
    canvas.push(stage::Matrix::at(0, 0, heavy, heavy));
    drawDust(canvas, age);
    canvas.pop();
  }
  if (stance.turned) canvas.push(stage::Matrix::at(0, 0, -1, 1));
  if (stance.sunk > 0) {
    drawDust(canvas, int(8 * (1 - stance.sunk)));
    canvas.pushClip({-400, -600, 800, 612});
    canvas.push(stage::Matrix::at(0, stance.sunk * figure.box().height));
  }
  const bool lies = motion.kind == Motion::FALL || motion.kind == Motion::DRAGGED;
  const bool asleep = lies && frame >= motion.asleepFrom;
  if (!asleep) asleepSince = -1;
  else if (asleepSince < 0) asleepSince = stage::ticks();
  if (stance.grown < 1) {
    drawDust(canvas, int(11 * stance.grown));
    canvas.push(stage::Matrix::at(0, 0, stance.grown, stance.grown));
  }
  if (asleep) canvas.push(anim::breath(double(stage::ticks() - asleepSince)));
  shown.draw(canvas, now, stance.pose);
  if (asleep) {
    canvas.pop();
    anim::drawSnores(canvas, shown.anchor("point4", stance.pose), double(stage::ticks() - asleepSince), 1.3 / size,
                     mirrored);
  }
  if (stance.grown < 1) canvas.pop();
  if (stance.sunk > 0) {
    canvas.pop();
    canvas.pop();
  }
  if (stance.turned) canvas.pop();
  antics.drawBeside(canvas);
  canvas.pop();
}
