// How bodies move in battle.
#include "anim/motion.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "battle/speech.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "data/equips.h"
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
  const Timeline& cat = *Clips::find("catgodnaked_1150");
  const anim::Motion& leaves = anim::Motion::of(cat, cat.frame("hide3"));
  EXPECT_EQ(leaves.at(leaves.asleepFrom).name, "fall") << "the cat gods leave their last battle awake";
  EXPECT_EQ(leaves.leaving(leaves.asleepFrom + 10), 0) << "nobody sees them asleep";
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

// Where the parts of a body lie, seen from the first one.
std::vector<stage::Point> parts(const TargetMC& body) {
  stage::Canvas canvas;
  body.draw(canvas);
  std::vector<stage::Point> all;
  for (auto& step : canvas.steps())
    if (step.kind == stage::Canvas::Step::draw) all.push_back({step.place.e, step.place.f});
  for (std::size_t i = all.size(); i-- > 0;) all[i] = {all[i].x - all[0].x, all[i].y - all[0].y};
  return all;
}

// Neither wings nor eyes move in the ice, and it goes along when the party makes room for a summoned creature.
TEST_F(Bodies, keepStillInTheIce) {
  run("party Vuza:30\nbattle BatFluffy:30\nwait 200\nread");
  Battle::end = true;
  for (Target* one : {static_cast<Target*>(Battle::players[0]), static_cast<Target*>(Battle::foes[0])}) {
    one->status[Status::FREEZE] = 3;
    one->freeze();
    one->graphic->animate("freeze");
    pilot::tick(50);
    const auto before = parts(*one->graphic);
    const double x = one->graphic->seenAt().x;
    Battle::hidePlayers();
    pilot::tick(7);
    EXPECT_EQ(one->graphic->seenAt().x < x - 20, one->isPlayer);
    const auto after = parts(*one->graphic);
    ASSERT_EQ(before.size(), after.size());
    for (std::size_t i = 0; i < after.size(); ++i) {
      EXPECT_NEAR(before[i].x, after[i].x, 1) << one->name << ' ' << i;
      EXPECT_NEAR(before[i].y, after[i].y, 1) << one->name << ' ' << i;
    }
  }
}

TEST_F(Bodies, comeWhenTheyAreCalled) {
  run("party Vuza:30\nbattle CatGodA:30");
  const TargetMC& cat = *Battle::foes[0]->graphic;
  auto seen = [&] { return !parts(cat).empty() && cat.seenAt().x < 700; };
  for (int i = 0; i < 6; ++i, pilot::tick()) EXPECT_FALSE(seen()) << "stands there before it enters";
  pilot::tick(60);
  EXPECT_TRUE(seen());
}

// Nobody comes back for a word that is spoken after he has faded, nor vanishes at once when his place is needed.
TEST_F(Bodies, fadeOnce) {
  run("party Vuza:30\nbattle SlimeGreen:30 SlimeGreen:30\nwait 200\nread");
  TargetMC &first = *Battle::foes[0]->graphic, &second = *Battle::foes[1]->graphic;
  auto seen = [](const TargetMC& slime) { return !parts(slime).empty(); };
  int ticks = 0;
  for (first.animate("die"); seen(first) && ticks < 200; ++ticks) pilot::tick();
  EXPECT_GT(ticks, 20);
  Battle::menu->say("Well hit!", {});
  for (ticks = 0; ticks < 20; ++ticks, pilot::tick()) EXPECT_FALSE(seen(first));
  const stage::Point home = second.seenAt();
  second.moveTo(200, 200);  // it falls on its way
  second.animate("die");
  pilot::tick(20);
  EXPECT_TRUE(seen(second));
  Battle::foes[0]->unreplacable = Battle::foes[1]->gone = true;
  ASSERT_TRUE(Battle::foes[0]->spawnFoe({&Battle::foes[0]->kind}, 30, 0));
  pilot::tick();
  EXPECT_TRUE(seen(second));
  EXPECT_EQ(second.x, 200);
  EXPECT_DOUBLE_EQ(Battle::foes[1]->graphic->ox, home.x);
  pilot::tick(12);
  EXPECT_FALSE(seen(second));
}

// A motion that follows at once finds the body as the last one has left it.
TEST_F(Bodies, goOnFromTheirPose) {
  run("party Vuza:30\nbattle DragonRed:30\nwait 200\nread");
  TargetMC& dragon = *Battle::foes[0]->graphic;
  std::map<const stage::Bitmap*, stage::Point> before, after;  // where each part lies
  for (const char* motion : {"evade", "evade", "heal"}) {
    dragon.animate(motion);
    for (int ticks = 0; ticks < 8; ++ticks) {
      pilot::tick();
      before = std::exchange(after, {});
      stage::Canvas canvas;
      dragon.draw(canvas);
      for (auto& step : canvas.steps()) after[step.image.get()] = {step.place.e, step.place.f};
      double farthest = 0;
      for (auto& [part, was] : before)
        if (after.contains(part))
          farthest = std::max(farthest, std::hypot(after[part].x - was.x, after[part].y - was.y));
      EXPECT_LT(farthest, 40) << motion << ' ' << ticks;
    }
  }
}

// A motion may end with an entrance. Who hasn't left stays, also where few pictures are drawn.
TEST_F(Bodies, enterOnlyIfTheyWereAway) {
  run("party Zari:30\nbattle SlimeGreen:30\nwait 200\nread");
  TargetMC& zari = *Battle::players[0]->graphic;
  const double x = zari.seenAt().x;
  zari.animate("cheer");
  zari.go("intro");
  pilot::tick(6);
  EXPECT_NEAR(zari.seenAt().x, x, 1);
  zari.animate("intro");
  pilot::tick(6);
  EXPECT_LT(zari.seenAt().x, 0);
}

// What happens to them in a battle, and what they wear.
TEST_F(Bodies, areDrawnAsTheyAreNow) {
  run("party Vuza:30\nbattle ZombieHydra:30 SquidRiver:30 SquidToxic:30\nwait 200\nread");
  Battle::end = true;
  TargetMC& hydra = *Battle::foes[0]->graphic;
  auto look = [&] { return hydra.body(false).figure.svg({}, ""); };
  auto drawnInPanel = [&] {
    Battle::menu->showFoeStats(*Battle::foes[0]);
    stage::Canvas canvas;
    Battle::menu->find("foeStats")->draw(canvas);
    return canvas.steps().size();
  };
  const std::string whole = look();
  const std::size_t pictures = drawnInPanel();
  hydra.animate("hit3");
  pilot::tick(3);
  EXPECT_NE(look(), whole) << "has lost a head";
  EXPECT_NE(drawnInPanel(), pictures);
  EXPECT_EQ(Battle::foes[1]->graphic->field(Name("eye1")), 6);
  EXPECT_EQ(Battle::foes[2]->graphic->field(Name("eye1")), 7);
  const auto usual = std::exchange(Players::equips[4][2], Equips::schooluniform->skin);
  EXPECT_EQ(clothesOf(4)[2].second, "armour-f 38");
  Players::equips[4][2] = usual;
}

}  // namespace
