#include "anim/motion.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "stage/easing.h"

namespace anim {
namespace {

// The label that the frame belongs to: the last one at or before it in its block, else the block's first.
std::string_view labelAt(const Timeline& timeline, const Timeline::Block& block, int frame) {
  std::string_view best;
  int bestFrame = 0;
  for (auto& [name, at] : timeline.labels) {
    if (at < block.first || at > block.last) continue;
    if (best.empty() || (at <= frame && at >= bestFrame)) {
      best = name.text();
      bestFrame = at;
    }
  }
  return best;
}

// The pose that a label plays from beginning to end; empty if it has none.
std::string_view wholePose(std::string_view label) {
  if (label == "hit" || label == "freeze") return "hurt";
  if (label == "hit2" || label == "hit3" || label == "hit4") return "hurt2";
  if (label.starts_with("evade")) return "evade";
  if (label == "heal") return "heal";
  if (label.starts_with("def") || label == "undefend") return "defend";
  if (label == "cheer") return "cheer";
  if (label == "itemeat" || label == "itemcatch") return "eat";
  if (label == "equip") return "open";
  return "";
}

// How far a pose has come when the figure is ready to strike, and when the blow lands.
struct Stroke {
  double ready, lands;
};
Stroke strokeOf(std::string_view pose) {
  if (pose == "cast") return {0.25, 0.45};
  if (pose == "shoot") return {0.3, 0.4};
  if (pose == "throw") return {0.32, 0.42};
  return {0.28, 0.42};
}

}  // namespace

void Motion::key(int frame, std::string_view pose, double at) {
  if (!keys.empty()) frame = std::max(frame, keys.back().frame);
  keys.push_back({frame, pose, at});
}

void Motion::through(std::string_view pose) {
  kind = MOVE;
  key(first, pose, 0);
  key(last, pose, 1);
}

// The figure staggers, hits the ground on the clip's last shake (else halfway), and lies still before the clip ends.
void Motion::fall(const Timeline& timeline) {
  constexpr std::string_view pose = "fall";
  constexpr int falls = 14, settles = 24;
  constexpr double staggers = 0.2, down = 0.5;
  kind = FALL;
  int lands = 0, ends = last;
  for (int frame = first; frame <= ends; ++frame)
    if (const Script* script = timeline.at(frame))
      for (const Step& step : *script) {
        if (step.op == Op::still) ends = frame;
        if (step.op == Op::shake && frame > first + falls / 2) lands = frame;
      }
  if (lands) thuds.push_back(lands);
  else lands = (first + last) / 2;
  const int rests = std::min(ends, lands + settles);
  asleepFrom = (lands + rests) / 2;
  key(first, pose, 0);
  for (int at = first + 6; at < lands - falls; at += 6) key(at, pose, staggers + (at / 6 % 2 ? 0.05 : -0.05));
  key(lands, pose, down);
  key(rests, pose, 1);
}

// The figure lies still, then wakes up.
void Motion::revive() {
  const int length = last - first;
  kind = MOVE;
  key(first, "fall", 1);
  key(first + length * 2 / 5, "fall", 1);
  key(first + length * 3 / 5, "heal", 0.4);
  key(last, "heal", 1);
}

void Motion::enter(const Timeline& timeline) {
  kind = ENTER;
  visibleFrom = std::max(first, timeline.frame("intro"));
  if (visibleFrom > last) visibleFrom = first;
  for (int at = first; at <= last; ++at)  // Op::rnd skips a part of the wait before it
    if (const Script* script = timeline.at(at); script && script->front().op == Op::rnd)
      visibleFrom = std::max(visibleFrom, at + int(script->front().values[0].terms[0].number));
  findThuds(timeline, visibleFrom);
}

void Motion::findThuds(const Timeline& timeline, int after) {
  for (int frame = after + 1; frame <= last; ++frame)
    if (const Script* script = timeline.at(frame))
      if (std::any_of(script->begin(), script->end(), [](const Step& step) { return step.op == Op::shake; }))
        thuds.push_back(frame);
}

Motion::Stomp Motion::stomp(int frame) const {
  constexpr int longest = 14;
  const auto next = std::upper_bound(thuds.begin(), thuds.end(), frame);
  Stomp now{int(next - thuds.begin()), 0, 100};
  if (next != thuds.begin()) now.stood = frame - *std::prev(next);
  if (next == thuds.end()) return now;
  const int takes = std::min(longest, *next - (next == thuds.begin() ? first : *std::prev(next)));
  now.part = std::clamp(1 - double(*next - frame) / takes, 0.0, 1.0);
  return now;
}

// Whether the clip goes on with "intro", so that the figure enters anew.
bool Motion::comesAnew(const Timeline& timeline) const {
  static const Name entrance("intro");
  return endsWith(timeline, [](const Step& step) { return step.op == Op::go && step.name == entrance; });
}

bool Motion::endsWith(const Timeline& timeline, bool (*what)(const Step&)) const {
  const Script* script = timeline.at(last);
  return script && std::any_of(script->begin(), script->end(), what);
}

// A way that takes the clip fewer than five frames is shown as a leap. It ends before the blow lands, and starts on the
// shake with which a heavy figure takes off.
void Motion::stretchLeaps(const std::vector<int>& blows, const std::vector<int>& shakes) {
  constexpr int flies = 9;
  int before = first;  // the earliest frame on which it can set out
  for (std::size_t i = 0; i < ways.size(); ++i) {
    Way& way = ways[i];
    way.leap = way.last - way.first < 4;
    if (way.leap && way.back) {
      const int until = i + 1 < ways.size() ? ways[i + 1].first - 1 : last;
      way.last = std::clamp(way.first + flies, way.last, std::max(way.last, until));
    } else if (way.leap) {
      for (int blow : blows)
        if (blow < way.first) before = std::max(before, blow + 1);
      auto blow = std::lower_bound(blows.begin(), blows.end(), way.last);
      if (blow != blows.end()) way.last = std::clamp(*blow - 2, way.last, way.last + flies);
      auto shake = std::lower_bound(shakes.begin(), shakes.end(), before);
      way.first = shake != shakes.end() && *shake < way.first ? *shake : std::max(before, way.last - flies);
    }
    before = way.last + 1;
  }
}

Motion::Place Motion::place(int frame) const {
  Place now;
  for (const Way& way : ways) {
    if (frame < way.first) break;
    const double part = std::min(1.0, double(frame - way.first + 1) / (way.last - way.first + 1));
    now = {way.back ? 1 - part : part, frame - way.first + 1, std::max(0, way.last - frame), way.back, way.leap};
  }
  return now;
}

bool Motion::stamps(const Timeline& timeline, int blow) {
  for (int frame = blow - 2; frame <= blow; ++frame)
    if (const Script* script = timeline.at(frame))
      for (const Step& step : *script)
        if (step.op == Op::shake) return true;
  return false;
}

int Motion::nextBlow(int frame) const {
  auto next = std::lower_bound(struck.begin(), struck.end(), frame);
  return next == struck.end() ? -1 : *next;
}

double Motion::leaving(int frame) const {
  return std::clamp(double(frame - outFrom) / std::max(1, last - 1 - outFrom), 0.0, 1.0);
}

Motion::Attack Motion::readAttack(const Timeline& timeline, bool hero) {
  Attack attack;
  attack.spell = label.starts_with("magic") || label.starts_with("special") || label == "summon" || label == "charge";
  bool back = false;
  for (int frame = first; frame <= last; ++frame) {
    const Script* script = timeline.at(frame);
    if (!script) continue;
    for (const Step& step : *script) {
      if (step.op == Op::shake) attack.shakes.push_back(frame);
      if (step.op == Op::rev) back = !back;
      if (step.op == Op::getxy) back = false;
      if (step.op == Op::run) {
        if (ways.empty() || frame > ways.back().last + 3 || ways.back().back != back)
          ways.push_back({frame, frame, back, false});
        ways.back().last = frame;
        if (!back) ++steps;
      }
      if (step.op == Op::bow && step.has(0) && step.values[0].terms[0].number == 1) attack.shots.push_back(frame);
      if (step.op != Op::call && step.op != Op::cast) continue;
      if (struck.empty() || struck.back() != frame) struck.push_back(frame);
      if (step.op == Op::call && step.name.text() != "castSpell") continue;
      attack.effect = true;
      if (!hero || !label.starts_with("shoot")) attack.spell = true;
    }
  }
  return attack;
}

// Works out an attack: struck, thrown, shot or cast, with the way to the target and back if the clip runs.
void Motion::fight(const Timeline& timeline, bool hero) {
  kind = MOVE;
  const Attack attack = readAttack(timeline, hero);
  const bool shot = !attack.shots.empty();
  std::vector<int> blows = shot ? attack.shots : struck;  // for arrows the release counts, not the hit
  if (blows.empty()) blows.push_back((first + last) / 2);

  const bool throws = label.starts_with("itempass") || label.starts_with("itemthrow");
  const bool runsOn = !shot && comesAnew(timeline);
  // Vuza and Zeviz run up to the target like the others, but shoot there instead of striking.
  aims = label == "attack" && !ways.empty() && (timeline.name == Name("Vuza") || timeline.name == Name("Zeviz"));
  std::string_view pose = "strike";
  if (throws) pose = "throw";
  else if (aims) pose = "shoot";
  else if (ways.empty() && attack.spell) pose = "cast";
  else if (ways.empty() && hero && !runsOn) pose = "shoot";
  shoots = pose == "shoot" && ways.empty();

  if (runsOn && pose != "cast") {
    exit = ONWARD;
    auto lastBlow = blows.end() - 1;
    while (lastBlow != blows.begin() && *lastBlow > last - 8) --lastBlow;
    charges = ways.empty();
    outFrom = std::clamp(*lastBlow + (charges ? 2 : 8), first, std::max(first, last - 8));
    if (charges) ways.push_back({std::max(first, blows.front() - 12), blows.front() - 1, false, false});
  } else if (endsWith(timeline, [](const Step& step) { return step.op == Op::dead; })) {
    exit = BURST;
    outFrom = blows.back();
    while (!ways.empty() && ways.back().back) ways.pop_back();
  }
  if (ways.empty() && !shot && pose != "cast" && !throws && !attack.effect) {  // a missile has to fly: strike earlier
    for (int& blow : blows)
      if (!stamps(timeline, blow)) blow = std::max(first, blow - flight);
  }
  if (pose == "cast" || shoots) castFrame = blows.front();
  if (aims) {  // arrive in time to take aim; an arrow also needs two frames to fly
    if (timeline.name == Name("Vuza"))
      for (int& blow : blows) blow -= 2;
    const int sooner = std::max(0, ways.front().last - (blows.front() - 5));
    ways.front().first -= sooner;
    ways.front().last -= sooner;
  }
  stretchLeaps(blows, attack.shakes);
  perform(blows, pose);
}

// Sets the keys of all ways and blows, in their order.
void Motion::perform(const std::vector<int>& blows, std::string_view pose) {
  const auto [ready, lands] = strokeOf(pose);
  std::size_t way = 0;
  int done = first - 1;  // keys are set up to this frame
  bool began = false;
  key(first, "", 0);
  auto go = [&](int until) {
    for (; way < ways.size() && ways[way].first <= until; ++way) {
      const auto& [from, to, home, leap] = ways[way];
      key(std::max(done + 1, from - 5), began ? pose : "", began ? 0.8 : 0);
      key(from, home ? "back" : "dash", 0);
      key(to, home ? "back" : "dash", 1);
      done = to;
    }
  };
  for (std::size_t i = 0; i < blows.size(); ++i) {
    const int blow = blows[i], hold = i + 1 < blows.size() ? std::clamp((blows[i + 1] - blow) / 2, 1, 4) : 4;
    go(blow);
    const int room = blow - done;
    if (room > 12) {  // time to aim, or to gather strength
      key(std::max(done + 1, blow - 40), began ? pose : "", began ? 0.8 : 0);
      key(std::max(done + 8, blow - 30), pose, ready);
      for (int at = std::max(done + 8, blow - 30) + 8; at < blow - 6; at += 8)
        key(at, pose, ready - (at / 8 % 2 ? 0.03 : 0));
      key(blow - 3, pose, ready);
    } else if (room > 2) {
      key(blow - room / 2, pose, ready);
    }
    key(blow, pose, lands);
    key(blow + hold, pose, lands + 0.03 * hold);
    done = blow + hold;
    began = true;
  }
  go(last);
  const bool home = !ways.empty() && ways.back().back && done == ways.back().last;
  if (!home) key(done + 1, pose, 0.62);
  key(std::min(last, done + (home ? 6 : 14)), "", 0);
  key(last, "", 0);
}

Pose Motion::at(int frame) const {
  auto next = std::upper_bound(keys.begin(), keys.end(), frame, [](int f, const Key& key) { return f < key.frame; });
  if (next == keys.begin()) return {};
  const Key& from = *std::prev(next);
  if (next == keys.end()) return {from.pose, from.at};
  const double part = double(frame - from.frame) / (next->frame - from.frame);
  if (from.pose == next->pose) return {from.pose, from.at + (next->at - from.at) * part};
  return {from.pose, from.at, next->pose, next->at, stage::ease(part)};
}

int Motion::sinceStep(int frame) const {
  constexpr int settles = 12;
  for (auto way = ways.rbegin(); way != ways.rend(); ++way)
    for (int step : {way->last, way->first})
      if (frame >= step) return frame - step < settles ? frame - step : -1;
  return -1;
}

const Motion& Motion::of(const Timeline& timeline, int frame) {
  static const Motion resting;
  const Timeline::Block* block = nullptr;
  for (auto& one : timeline.blocks)
    if (frame >= one.first && frame <= one.last) block = &one;
  if (!block) return resting;
  // By clip, block and label: some blocks hold two motions.
  static std::map<std::tuple<const Timeline*, int, std::string_view>, Motion> all;
  const std::string_view label = labelAt(timeline, *block, frame);
  auto [found, fresh] = all.try_emplace({&timeline, block->first, label});
  Motion& motion = found->second;
  if (!fresh) return motion;
  motion.label = label;
  motion.first = block->first;
  motion.last = block->last;
  motion.workOut(timeline);
  return motion;
}

void Motion::workOut(const Timeline& timeline) {
  if (label.empty() || label == "stand") return;
  if (const std::string_view pose = wholePose(label); !pose.empty()) {
    through(pose);
    if (!comesAnew(timeline)) return;
    exit = THROWN;
    outFrom = first + 3;
  } else if (label == "revive") {
    revive();
  } else if (label.starts_with("die")) {
    fall(timeline);
  } else if (label == "hide3") {  // the cat gods fall asleep, then drift away
    kind = DRAGGED;
    asleepFrom = first + 8;
    outFrom = asleepFrom + 11;
    key(first, "", 0);
    key(asleepFrom, "fall", 1);
  } else if (label.starts_with("hide")) {
    kind = LEAVE;
    findThuds(timeline, first);
  } else if (label == "jump") {
    kind = JUMP;
  } else if (label == "dragin" || label == "dragout") {
    kind = DRAGGED;
    asleepFrom = last;
    outFrom = first;
    key(first, "fall", 1);
  } else if (label == "delay" || label.starts_with("intro")) {
    enter(timeline);
  } else {
    fight(timeline, timeline.kind == Timeline::hero);
  }
}

}  // namespace anim
