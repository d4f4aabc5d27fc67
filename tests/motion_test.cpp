// How bodies move in battle.
#include "anim/motion.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "battle/battle_stage.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "in_battle.h"

namespace {

// A body arrives before the blow, even if the clip has few frames for the way.
TEST(Motions, leadToTheTargetBeforeTheyStrike) {
  for (const Timeline& clip : Clips::all()) {
    if (clip.kind != Timeline::foe && clip.kind != Timeline::hero) continue;
    for (auto& block : clip.blocks) {
      const anim::Motion& motion = anim::Motion::of(clip, block.last);
      if (!motion.goes()) continue;
      int blow = motion.nextBlow(motion.first);
      while (blow >= 0 && !motion.place(blow).since) blow = motion.nextBlow(blow + 1);  // before it sets out
      EXPECT_EQ(motion.place(blow).gone, 1) << clip.name.text() << ' ' << motion.label;
    }
  }
}

// The clips of great bosses stop in the middle of the fall, since their bodies stay on the field.
TEST(Motions, endAsleepBeforeTheirClipStops) {
  int bosses = 0;
  for (const Timeline& clip : Clips::all())
    for (auto& block : clip.blocks) {
      const anim::Motion& motion = anim::Motion::of(clip, block.first);
      for (int frame = block.first; motion.kind == anim::Motion::FALL && frame <= block.last; ++frame) {
        const Script* script = clip.at(frame);
        if (!script || std::none_of(script->begin(), script->end(), [](auto& step) { return step.op == Op::still; }))
          continue;
        EXPECT_LE(motion.asleepFrom, frame) << clip.name.text();
        EXPECT_EQ(motion.at(frame).at, 1) << clip.name.text();
        ++bosses;
      }
    }
  EXPECT_GE(bosses, 4);
}

class Bodies : public InBattle {};

// No body moves further in one tick than a leap can carry it.
TEST_F(Bodies, areNeverSomewhereElseAtOnce) {
  for (std::string foe : {"BossOak", "DragonRed", "WaspYellow", "MonolithCosmic", "ZombieHydra", "GodTailB"}) {
    run("seed 3\nparty Vuza:30 Zari:30 Duzeror:30 Zeviz:30\ndebug skills\nbattle " + foe + ":30 " + foe +
        ":30\nauto on");
    std::map<TargetMC*, stage::Point> seen;
    for (int i = 0; i < 1500 && Battle::stage; ++i) {
      pilot::tick();
      if (!Battle::stage) break;
      for (auto& body : Battle::stage->targetMCs) {
        if (!body) continue;
        const stage::Point now = body->seenAt();
        const auto before = seen.find(body.get());
        const bool onStage = now.x > -60 && now.x < 760;
        if (before != seen.end() && onStage) {
          EXPECT_LT(std::hypot(now.x - before->second.x, now.y - before->second.y), 110)
              << foe << ": " << body->name << " in " << body->lastAnim << ' ' << body->frame();
        }
        seen[body.get()] = now;
      }
    }
    run("auto off");
    Battle::teardown();
  }
}

}  // namespace
