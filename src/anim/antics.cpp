#include "anim/antics.h"

#include <algorithm>
#include <cmath>

#include "anim/icon_art.h"
#include "anim/wardrobe.h"
#include "stage/chance.h"
#include "stage/stage.h"
#include "state/options.h"

namespace anim {

using stage::Matrix;

struct Gag {
  std::string name, hero, pose, mood, hand, sign;
  int frames;
};

namespace {

constexpr int idleLoop = 60;  // ticks; a gag may begin after each loop

std::string unlessDash(const data::Piece& cell) { return cell == "-" ? "" : std::string(cell.text); }

const std::vector<Gag>& gags() {
  static const auto* all = [] {
    auto* gags = new std::vector<Gag>;
    static const data::Table table("figures/gags.tsv");
    for (auto& row : table)
      for (auto& hero : row["heroes"].words())
        gags->push_back({std::string(row.key().text), std::string(hero.text), std::string(row["pose"].text),
                         unlessDash(row["mood"]), unlessDash(row["hand"]),
                         row["beside"].text.find('_') == std::string_view::npos ? "" : std::string(row["beside"].text),
                         std::max(1, row["frames"].whole(40))});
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

int anyItem() {
  for (int tries = 0; tries < 20; ++tries)
    if (int number = 178 + stage::looks.below(110); hasMark(std::to_string(number))) return number;
  return 181;
}

}  // namespace

// After each idle loop, each of the hero's gags starts with a chance of 1 in 200. It repeats until his motion changes.
void Antics::wait(const Now& now) {
  if (now.darkDouble || !Options::idlePlayers) return;
  const long tick = stage::ticks();
  if (!gag) {
    if (tick / idleLoop == round) return;
    round = tick / idleLoop;
    int drawn = stage::looks.below(200);
    for (const Gag& one : gags())
      if (one.hero == now.hero && drawn-- == 0) gag = &one;
    if (!gag) return;
    since = tick;
    round = -1;
    face = gag->mood;
    hand = gag->hand;
    changed = true;
    for (int& thing : thrown) thing = anyItem();
  }
  if (const long pass = (tick - since) / (gag->frames * 2); pass != round) {
    round = pass;
    sign = gag->sign.empty() ? Sign{} : signOf(gag->sign);
    if (sign.kind == "news") sign.kind = "say";  // a bubble shows what he reads
  }
  progress = std::fmod(double(tick - since), gag->frames * 2) / (gag->frames * 2);
}

const Figure& Antics::dress(const Figure& figure, const Now& now, Pose& pose) {
  const std::string held = now.item ? "icon " + std::to_string(now.item) : "";
  if (motion != now.motion) {
    motion = now.motion;
    gag = nullptr;
    sign = {};
    round = stage::ticks() / idleLoop;
    face.clear();
    hand.clear();
    if (const Reaction* reaction = reactionOf(now.hero, motion); reaction && !reaction->face.empty())
      face = signOf(reaction->face, 0, now.darkDouble).what;
    changed = true;
    chosen = -1;
  }
  // For some signs the clip has chosen the frame; 0 picks one at random.
  if (const Reaction* reaction = reactionOf(now.hero, motion); reaction && !reaction->sign.empty()) {
    const std::string& piece = reaction->sign;
    const int frame = piece == "grave2_1552"        ? now.grave
                      : piece == "spells_1672"      ? now.circle
                      : piece == "zevizbubble_1592" ? now.bubble
                                                    : 0;
    if (frame != chosen) sign = signOf(piece, chosen = frame, now.darkDouble);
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

void Antics::drawBehind(stage::Canvas& canvas) const {
  if (!sign) return;
  const double grown =
      std::clamp(sign.kind == "circle" ? std::min(progress, 1 - progress) * 6 : (progress - 0.75) * 6, 0.0, 1.0);
  if (grown <= 0) return;
  if (sign.kind == "board") canvas.push(Matrix::at(14, -16, 1.05, 1.05 * grown));
  else if (sign.kind == "circle") canvas.push(Matrix::at(0, 0, grown, grown), {float(grown)});
  else return;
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
  canvas.push(Matrix::at(52, -128, size, size));
  drawSign(canvas, sign);
  canvas.pop();
}

}  // namespace anim
