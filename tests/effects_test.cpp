// The pictures of spell effects: something is seen whenever a hit lands, and nothing remains afterwards.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "anim/effect_art.h"
#include "anim/motion.h"
#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/skills.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/screen_shake.h"
#include "data/clips.h"
#include "data/reader.h"
#include "data/texts.h"
#include "in_battle.h"
#include "stage/sound.h"
#include "stage/stage.h"

namespace {

using anim::EffectArt;
using anim::EffectScene;

TEST(Effects, areSeenWhenTheyHitAndLeaveNothing) {
  EffectScene scene;
  scene.foes = {scene.target, {{480, 330}, {480, 300}, {480, 250}}};
  scene.friends = {scene.caster};
  scene.heroes = {anim::Figure::hero("Zari"), anim::Figure::hero("Duzeror"), anim::Figure::hero("Zeviz"),
                  anim::Figure::hero("Vuza")};
  auto seen = [&](const EffectArt& art, int frame) {
    stage::Canvas canvas(0.25);
    art.draw(canvas, frame, scene, EffectArt::front);
    const std::size_t most = 900;  // images in one frame, to keep battles fluent
    EXPECT_LT(canvas.steps().size(), most);
    return !canvas.steps().empty();
  };
  for (const Timeline& clip : Clips::all()) {
    if (clip.kind != Timeline::effect) continue;
    const std::string name(clip.name.text());
    const EffectArt* art = EffectArt::find(name);
    ASSERT_TRUE(art) << name;
    for (int frame = 1; frame <= clip.frames; ++frame)
      if (const Script* script = clip.at(frame))
        for (const Step& step : *script)
          if (step.op == Op::skill) {
            EXPECT_TRUE(seen(*art, frame)) << name << ", frame " << frame;
          }
    EXPECT_FALSE(seen(*art, clip.frames + 1)) << name << " is still seen after its end";
  }
  // Attacks without a spell have pictures for each element: aiming, flying and hitting.
  for (int element = 0; element <= Element::NONE; ++element)
    for (const char* piece : {"charge-", "aim-", "shot-", "struck-"}) {
      const std::string name = piece + std::string(value(Element::Id(element)));
      const EffectArt* art = EffectArt::find(name);
      ASSERT_TRUE(art) << name;
      EXPECT_TRUE(seen(*art, 3)) << name;
    }
  EXPECT_EQ(data::mistakes(), std::vector<std::string>());
}

// Without a picture, a blow at close quarters looks like a miss.
TEST(Effects, showEveryBlowAtCloseQuarters) {
  for (const Timeline& clip : Clips::all()) {
    if (clip.kind != Timeline::foe) continue;
    const std::string who = lowerCase(clip.name.text());
    for (auto& block : clip.blocks) {
      const anim::Motion& motion = anim::Motion::of(clip, block.first);
      const int blow = motion.nextBlow(motion.first);
      if (!motion.label.starts_with("attack") || blow < 0) continue;
      if (!motion.charges && motion.place(blow).gone < 1) continue;
      EXPECT_TRUE(EffectArt::find("strike-" + who) || EffectArt::find("move-" + who + '-' + std::string(motion.label)))
          << who << ' ' << motion.label;
    }
  }
}

class Strokes : public InBattle {};

TEST_F(Strokes, areSeenAndHeardWhileTheyLast) {
  run("party Zari:20\nbattle SlimeGreen:20\nwait 200\nread");
  TargetMC& zari = *Battle::players[0]->graphic;
  Battle::selectedTarget = Battle::foes[0];
  auto after = [&](int ticks) {
    while (ticks--) stage::tick();
    return Battle::stage->find("move") != nullptr;
  };
  zari.animate("cleaver");
  EXPECT_TRUE(after(1));
  zari.go(1360);
  stage::soundsPlayed();
  EXPECT_TRUE(after(4));
  const auto heard = stage::soundsPlayed();
  EXPECT_EQ(std::count(heard.begin(), heard.end(), "explosion"), 1);
  zari.animate("hit");
  EXPECT_FALSE(after(1)) << "a hit ends her own stroke";
}

// A charged gun goes on with its beam, and a tail that has dived with its sting.
TEST_F(Strokes, areSeenWhenAMotionGoesOnAsAnother) {
  run("party Zeviz:20\nbattle EvilTail:20\nwait 200\nread");
  auto strokeAfter = [](int ticks) {
    while (ticks--) stage::tick();
    return Battle::stage->find("move") != nullptr;
  };
  Player& zeviz = *Battle::players[0];
  zeviz.status[Status::CHARGE] = 1;
  zeviz.graphic->animate("charge");
  EXPECT_TRUE(strokeAfter(2));
  zeviz.graphic->animate("heal");
  TargetMC& tail = *Battle::foes[0]->graphic;
  tail.animate("hide");
  tail.action = Name("attack");
  EXPECT_FALSE(strokeAfter(36));
  EXPECT_TRUE(strokeAfter(4));
}

class Scenes : public InBattle {};

TEST_F(Scenes, ofFoesHarmOnlyTheHeroes) {
  run("party Zari:20\nbattle SlimeGreen:20\nwait 200\nread");
  for (auto& [name, frame] : {std::pair("Nuke", 255), {"Supernova", 290}, {"BlackHole", 70}}) {
    auto drawn = [&](const Target* by, bool mirrored) {
      stage::Canvas canvas;
      EffectArt::find(name)->draw(canvas, frame, effectScene(by, Battle::selectedTarget, mirrored), EffectArt::front);
      return canvas.steps().size();
    };
    EXPECT_LT(drawn(Battle::foes[0], true), drawn(Battle::players[0], false)) << name;
  }
}

TEST_F(Scenes, thatHideTheHeroesLetThemRunIn) {
  run("party Zeviz:20 Zari:20 Vuza:20\nbattle SlimeGreen:20\nwait 200\nread");
  Battle::end = true;
  const TargetMC& hero = *Battle::players[0]->graphic;
  for (const char* name : {"Nuke", "Ion", "Ragnarok", "GazerSummon"}) {
    Skills::setUser(Battle::players[0]);
    Battle::selectedTarget = Battle::foes[0];
    bool hidden = false, back = false;
    SpellMC::cast(name, Battle::players[0]);
    for (int ticks = 0; ticks < 500 && !back; ++ticks) {
      while (Battle::menu->speaking()) Battle::menu->nextText();
      stage::tick();
      back = hidden && hero.visible;
      hidden |= !hero.visible;
      stage::Canvas canvas;
      if (!back) stage::draw(canvas);
    }
    EXPECT_TRUE(back) << name;
    EXPECT_LT(hero.seenAt().x, 0) << name;
    run("wait 100");
  }
}

// After a shake, even an interrupted one, the stage is back in its place.
TEST(Effects, shakesEndWhereTheyBegan) {
  stage::clear();
  auto& battle = stage::root().make<BattleStage>();
  auto& shaker = stage::root().make<ScreenShake>();
  Battle::stage = battle;
  auto shaken = [&](const char* how, int ticks) {
    shaker.go(how);
    double most = 0;
    while (ticks--) {
      stage::tick();
      most = std::max(most, std::abs(battle.y));
    }
    return most;
  };
  EXPECT_EQ(shaken("small", 14), 7);
  EXPECT_EQ(battle.y, 0);
  shaken("small", 3);
  EXPECT_EQ(shaken("big", 25), 16);
  EXPECT_EQ(battle.y, 0);
  EXPECT_EQ(shaker.frame(), 1);
  stage::clear();
}

}  // namespace
