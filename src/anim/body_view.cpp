#include "anim/body_view.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "anim/target_mc.h"
#include "battle/player.h"
#include "shell/game.h"
#include "shell/options.h"
#include "stage/stage.h"

using anim::Figure;
using anim::Pose;

namespace {

// What a block of frames looks like.
struct Motion {
  enum Kind { stand, play, act, enter, leave, dragged } kind = stand;
  std::string pose;        // play: through the whole block; act: around each blow
  double blowAt = 0.42;    // where in the pose the blow lands
  std::vector<int> blows;  // frames
  int seenFrom = 0;        // enter: hidden before
  bool runs = false;
};

bool starts(std::string_view text, std::string_view with) { return text.substr(0, with.size()) == with; }

// The label that the frame belongs to: the last one at or before it in its block, else the block's first.
std::string_view labelAt(const Timeline& timeline, const Timeline::Block& block, int frame) {
  std::string_view best;
  int bestFrame = 0;
  for (auto& [name, at] : timeline.labels) {
    if (at < block.first || at > block.last) continue;
    if (best.empty() || (at <= frame && at >= bestFrame)) best = name.text(), bestFrame = at;
  }
  return best;
}

bool isBlow(const Step& step) { return step.op == Op::call || step.op == Op::cast; }

Motion motionOf(const TimelineClip& clip, const Timeline::Block& block, int playerNo) {
  const Timeline& timeline = clip.timeline;
  std::string_view label = labelAt(timeline, block, clip.frame());
  Motion motion;
  auto whole = [&](const char* pose) {
    motion.kind = Motion::play;
    motion.pose = pose;
    return motion;
  };
  if (label.empty() || label == "stand" || label == "freeze") return motion;
  if (label == "hit") return whole("hurt");
  if (label == "hit2" || label == "hit3" || label == "hit4") return whole("hurt2");
  if (starts(label, "die")) return whole("fall");
  if (starts(label, "evade")) return whole("evade");
  if (label == "heal" || label == "revive") return whole("heal");
  if (starts(label, "def") || label == "undefend") return whole("defend");
  if (label == "cheer") return whole("cheer");
  if (label == "itemeat" || label == "itemcatch" || label == "equip") return whole("open");
  if (starts(label, "hide") || label == "jump") return motion.kind = Motion::leave, motion;
  if (label == "dragin" || label == "dragout") return motion.kind = Motion::dragged, motion;
  if (label == "delay" || starts(label, "intro")) {
    motion.kind = Motion::enter;
    motion.seenFrom = std::max(block.first, timeline.frame("intro"));
    if (motion.seenFrom > block.last) motion.seenFrom = block.first;
    return motion;
  }
  motion.kind = Motion::act;
  bool spell = starts(label, "magic");
  for (int frame = block.first; frame <= block.last; ++frame) {
    const Script* script = timeline.at(frame);
    if (!script) continue;
    for (const Step& step : *script) {
      if (step.op == Op::run) motion.runs = true;
      if (isBlow(step)) {
        if (motion.blows.empty() || motion.blows.back() != frame) motion.blows.push_back(frame);
        if (step.name.text() == "castSpell" || step.op == Op::cast) spell = true;
      }
    }
  }
  motion.pose = motion.runs ? "strike" : spell || starts(label, "special") ? "cast" : "shoot";
  if (playerNo == 4 && !spell && !motion.runs) motion.pose = "shoot";
  motion.blowAt = motion.pose == "shoot" ? 0.4 : motion.pose == "cast" ? 0.45 : 0.42;
  return motion;
}

const Motion& motionNow(const TimelineClip& clip, const Timeline::Block& block, int playerNo) {
  // By clip, block and label: some blocks hold two motions.
  static std::map<std::tuple<const Timeline*, int, std::string_view>, Motion> all;
  auto key = std::tuple(&clip.timeline, block.first, labelAt(clip.timeline, block, clip.frame()));
  auto found = all.find(key);
  if (found == all.end()) found = all.emplace(key, motionOf(clip, block, playerNo)).first;
  return found->second;
}

// A cat god without a machine has no body but the one that rides: it alone knows what it is doing.
const TimelineClip& moving(const TargetMC& clip) {
  if (clip.name == "GodA" || clip.name == "GodB")
    for (auto& child : clip.children())
      if (auto* rider = dynamic_cast<const RiderClip*>(child.get())) return *rider;
  return clip;
}

constexpr int windUp = 13, followThrough = 18;  // frames round a blow

double ease(double u) {
  u = std::clamp(u, 0.0, 1.0);
  return u * u * (3 - 2 * u);
}

std::vector<std::pair<std::string, std::string>> clothesOf(int playerNo) {
  static constexpr std::string_view weapons[] = {"", "sword", "staff", "gun", "bow"};
  const bool female = playerNo == 2 || playerNo == 4;
  const auto& skins = Players::equips[playerNo];
  auto row = [](std::string_view list, int skin) { return std::string(list) + " " + std::to_string(skin); };
  std::vector<std::pair<std::string, std::string>> clothes{{"weapon", row(weapons[playerNo], skins[0])},
                                                           {"hat", row(female ? "hat-f" : "hat-m", skins[1])},
                                                           {"armour", row(female ? "armour-f" : "armour-m", skins[2])}};
  for (int i = 0; i < 3; ++i)
    clothes.emplace_back("flair" + std::to_string(i + 1), skins[3 + i] > 2 ? row("flair", skins[3 + i]) : "");
  return clothes;
}

}  // namespace

Figure heroAsDressed(int playerNo) {
  static constexpr const char* names[] = {"", "Zari", "Duzeror", "Zeviz", "Vuza"};
  Figure hero = Figure::hero(names[playerNo]);
  for (auto& [slot, look] : clothesOf(playerNo)) hero.wear(slot, look);
  return hero;
}

void BodyView::dress(const TargetMC& clip) {
  std::vector<std::pair<std::string, std::string>> wanted;
  if (!known) {
    known = true;
    start = stage::looks.below(300);  // only looks: drawing may ask for it
    if (clip.playerNo) figure = Figure::hero(clip.name, clip.zombieMode);
    else figure = Figure::foe(moving(clip).name, clip.monster);
    // Drawn as large as the machines: at the same place, in the same pose, it sits on its seat.
    if (clip.name == "Creator" || clip.name == "Destroyer") rider = Figure::foe("catgodmounted_1166", clip.monster);
  }
  if (clip.playerNo && !clip.zombieMode) {
    wanted = clothesOf(clip.playerNo);
  } else if (!clip.playerNo) {
    for (const char* slot : {"flower", "cat", "toy", "shield", "gem", "eye1", "eye2"}) {
      int number = int(clip.field(Name(std::string_view(slot) == "toy" ? "sword" : slot)));
      if (number) wanted.emplace_back(slot, std::string(slot) + " " + std::to_string(number));
    }
  }
  if (wanted == worn) return;
  for (auto& [slot, look] : wanted)
    if (std::find(worn.begin(), worn.end(), std::pair(slot, look)) == worn.end()) figure.wear(slot, look);
  worn = wanted;
  antics.undress();
}

void BodyView::draw(stage::Canvas& canvas, const TargetMC& clip) {
  dress(clip);
  if (!figure) return;
  const TimelineClip& mover = moving(clip);
  const Timeline::Block* block = mover.block();
  const bool idles = clip.playerNo && !clip.zombieMode ? Options::idlePlayers : Options::idleFoes;
  const double now = idles ? double(stage::ticks()) + start : 0;
  if (!block) return;  // its first script hasn't run yet
  const Motion& motion = motionNow(mover, *block, clip.playerNo);
  const int frame = mover.frame();
  const double length = std::max(1, block->last - block->first);
  const double side = clip.scaleX * figure.facing() < 0 ? 1 : -1;  // whoever looks left comes from the right
  double away = 0;
  Pose pose;
  switch (motion.kind) {
    case Motion::stand:
      if (clip.freeze) pose = {"hurt", 0.4};
      break;
    case Motion::play:
      pose = {motion.pose, (frame - block->first) / length};
      break;
    case Motion::enter: {
      if (frame < motion.seenFrom) return;
      double u = double(frame - motion.seenFrom) / std::max(1, std::min(24, block->last - motion.seenFrom));
      away = 1 - ease(u);
      if (u < 1) pose = {"walk", std::fmod((frame - motion.seenFrom) / 7.0, 2)};
      break;
    }
    case Motion::leave:
      away = ease((frame - block->first) / std::min(length, 24.0));
      pose = {"walk", std::fmod((frame - block->first) / 7.0, 2)};
      break;
    case Motion::dragged: {
      double u = ease((frame - block->first) / length);
      away = clip.lastAnim == "dragin" ? 1 - u : u;
      pose = {"fall", 1};
      break;
    }
    case Motion::act: {
      auto next = std::lower_bound(motion.blows.begin(), motion.blows.end(), frame);
      if (next != motion.blows.end() && *next - frame <= windUp)
        pose = {motion.pose, motion.blowAt * (1 - double(*next - frame) / windUp)};
      else if (next != motion.blows.begin() && frame - *std::prev(next) < followThrough)
        pose = {motion.pose, motion.blowAt + (1 - motion.blowAt) * (frame - *std::prev(next)) / followThrough};
      else if (motion.runs) pose = {"walk", std::fmod((frame - block->first) / 6.0, 2)};
      break;
    }
  }
  const Figure* seen = &figure;
  if (clip.playerNo) {
    const std::string_view label = labelAt(mover.timeline, *block, frame);
    const double progress = (frame - block->first) / length;
    anim::Antics::Now doing{clip.name, label, progress, motion.kind == Motion::stand && !clip.freeze, clip.zombieMode};
    doing.grave = int(clip.field(Name("grave"))), doing.bubble = int(clip.field(Name("bubble"))), doing.circle = Global::circle;
    if (starts(label, "item") && (label == "itemcatch" ? progress > 0.25 : progress < 0.8))
      doing.item = Global::itemIcon;
    seen = &antics.dress(figure, doing, pose);
  }
  canvas.push(
      stage::Matrix::at(away * side * 420 / std::max(0.2, std::abs(clip.scaleX)) * (clip.scaleX < 0 ? -1 : 1), 0));
  antics.drawBehind(canvas);
  seen->draw(canvas, now, pose);
  antics.drawBeside(canvas);
  if (rider) rider.draw(canvas, now, pose);
  canvas.pop();
}
