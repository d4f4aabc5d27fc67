#include "anim/antics.h"

#include <algorithm>
#include <cmath>

#include "anim/icon_art.h"
#include "data/reader.h"
#include "stage/chance.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/options.h"

namespace anim {

using stage::Matrix;

struct Gag {
  std::string name, hero, pose, mood, hand, sign;
  int frames;
};

namespace {

constexpr int idleTicks = 60;  // the length of an idle loop

std::string unlessDash(const data::Piece& cell) { return cell == "-" ? "" : std::string(cell.text); }

const std::vector<Gag>& gags() {
  static const auto* all = [] {
    auto* gags = new std::vector<Gag>;
    static const data::Table table("figures/gags.tsv");
    for (auto& row : table) {
      std::string sign(row["beside"].text);
      if (sign.find('_') == sign.npos) sign.clear();  // "three things in the air" is only a remark
      for (auto& hero : row["heroes"].words())
        gags->push_back({std::string(row.key().text), std::string(hero.text), std::string(row["pose"].text),
                         unlessDash(row["mood"]), unlessDash(row["hand"]), sign, std::max(1, row["frames"].whole(40))});
    }
    return gags;
  }();
  return *all;
}

struct Reaction {
  std::string face, sign;
};

const Reaction* reactionOf(std::string_view hero, std::string_view motion) {
  static const auto* all = [] {
    auto* reactions = new std::map<std::string, Reaction, std::less<>>;
    static const data::Table table("figures/reactions.tsv");
    for (auto& row : table)
      for (auto& motion : row["motions"].words())
        (*reactions)[std::string(row.key().text) + ' ' + std::string(motion.text)] = {unlessDash(row["face"]),
                                                                                      unlessDash(row["sign"])};
    return reactions;
  }();
  auto found = all->find(std::string(hero) + ' ' + std::string(motion));
  return found == all->end() ? nullptr : &found->second;
}

// The frame that the clip has chosen for a sign; 0: any.
int frameOf(std::string_view sign, const Antics::Now& now) {
  if (sign == "grave2_1552") return std::max(1, now.grave);  // a hero who enters fallen has chosen none
  if (sign == "spells_1672") return now.circle;
  if (sign == "zevizbubble_1592") return now.bubble;
  return 0;
}

// The icon of a random item.
int anyItem() {
  for (int tries = 0; tries < 20; ++tries)
    if (int number = 178 + stage::looks.below(110); hasMark(std::to_string(number))) return number;
  return 181;
}

}  // namespace

// After each idle loop, each of the hero's gags starts with a chance of 1 in 200. It repeats until the motion changes.
void Antics::wait(const Now& now) {
  if (now.darkDouble || !Options::idlePlayers) return;
  const long tick = stage::ticks();
  if (!gag) {
    if (tick / idleTicks == idleLoop) return;
    idleLoop = tick / idleTicks;
    int drawn = stage::looks.below(200);
    for (const Gag& one : gags()) {
      if (one.hero != now.hero) continue;
      if (drawn == 0) gag = &one;
      --drawn;
    }
    if (!gag) return;
    since = tick;
    pass = -1;
    face = gag->mood;
    hand = gag->hand;
    changed = true;
    for (int& thing : thrown) thing = anyItem();
  }
  const int length = gag->frames * 2;
  if ((tick - since) / length != pass) {
    pass = (tick - since) / length;
    sign = gag->sign.empty() ? Sign{} : signOf(gag->sign);
    if (sign.kind == "news") sign.kind = "say";  // a bubble shows what the hero reads
    constexpr int notes = 4;  // of a song, which has to end: a battle may wait for its player for hours
    if (gag->name == "sing" && pass < notes) stage::playSound("flute" + std::to_string(1 + stage::looks.below(3)));
  }
  progress = std::fmod(double(tick - since), length) / length;
}

// Starts a new motion, which ends any gag.
void Antics::begin(const Now& now) {
  const bool lay = motion.starts_with("die") || motion.starts_with("drag");
  motion = now.motion;
  gag = nullptr;
  idleLoop = stage::ticks() / idleTicks;
  sign = {};
  signFrame = -1;
  hand.clear();
  changed = true;
  if (lay && motion.starts_with("drag")) return;  // a fallen hero keeps his face while he is carried off and back
  face.clear();
  if (const Reaction* reaction = reactionOf(now.hero, motion); reaction && !reaction->face.empty())
    face = signOf(reaction->face, 0, now.darkDouble).what;
}

const Figure& Antics::dress(const Figure& figure, const Now& now, Pose& pose) {
  const std::string held = now.item ? "icon " + std::to_string(now.item) : "";
  if (motion != now.motion) begin(now);
  if (const Reaction* reaction = reactionOf(now.hero, motion); reaction && !reaction->sign.empty()) {
    const int frame = frameOf(reaction->sign, now);
    if (frame != signFrame) sign = signOf(reaction->sign, frame, now.darkDouble);
    signFrame = frame;
  }
  progress = now.progress;
  if (now.stands) wait(now);
  if (!gag && hand != held) {
    hand = held;
    changed = true;
  }
  if (gag && pose.name.empty()) pose = {gag->pose, std::fmod(double(stage::ticks() - since) / gag->frames, 1)};
  if (const std::string mood = face.empty() && now.weary ? "24" : face; mood != look) {
    look = mood;
    changed = true;
  }
  if (look.empty() && hand.empty()) return figure;
  if (changed) {
    own = figure;
    own.wear("mood", look);
    if (!hand.empty()) own.wear("weapon", "").wear("hand", hand);
    changed = false;
  }
  return own;
}

void Antics::drawBehind(stage::Canvas& canvas, double mirrored) const {
  const bool circle = sign.kind == "circle";
  if (!sign || (!circle && sign.kind != "board")) return;
  const double grown = std::clamp((circle ? std::min(progress, 1 - progress) : progress - 0.75) * 6, 0.0, 1.0);
  if (grown <= 0) return;
  if (circle) canvas.push(Matrix::at(0, 0, grown, grown), {float(grown)});
  else canvas.push(Matrix::at(14, -16, 1.05 * mirrored, 1.05 * grown));
  drawSign(canvas, sign);
  canvas.pop();
}

void Antics::drawBeside(stage::Canvas& canvas) const {
  if (gag && gag->name == "juggle")
    for (std::size_t i = 0; i < thrown.size(); ++i) {  // on one arc, a third of a round apart
      const double way = std::fmod(double(stage::ticks() - since) / gag->frames + double(i) / 3, 1);
      canvas.picture(emblem(thrown[i]), Matrix::at(-24 + way * 66, -46 - 4 * way * (1 - way) * 130, 0.8, 0.8) *
                                            Matrix{1, 0, 0, 1, -25, -25});
    }
  if (!sign || sign.kind == "board" || sign.kind == "circle") return;
  const double seen = std::min((progress - 0.12) * 8, (0.92 - progress) * 8);
  if (seen <= 0) return;
  const double size = 0.9 * std::min(1.0, seen);
  canvas.push(Matrix::at(-50, -128, size, size));
  drawSign(canvas, sign);
  canvas.pop();
}

}  // namespace anim
