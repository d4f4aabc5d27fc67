// What a battle displays: bars, numbers, statuses, speech, rewards and the night after a defeat.
#include <algorithm>

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/hit.h"
#include "battle/player.h"
#include "battle/speech.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/damage_number.h"
#include "battle/ui/foe_stats.h"
#include "battle/ui/speech_box.h"
#include "battle/ui/status_display.h"
#include "data/items.h"
#include "data/spells.h"
#include "in_battle.h"
#include "interface/panels.h"
#include "pilot/auto_player.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/progress.h"

namespace {

class Displays : public InBattle {
 protected:
  static stage::Clip& part(const std::string& name) { return *Battle::menu->find(name); }
  static std::string words(const std::string& name) { return static_cast<kit::Label&>(part(name)).text; }
  static std::vector<DamageNumber*> shown() {
    std::vector<DamageNumber*> all;
    for (auto& child : Battle::stage->children())
      if (auto* number = dynamic_cast<DamageNumber*>(child.get())) all.push_back(number);
    return all;
  }
};

TEST_F(Displays, RewardsArePaidOnceAndCountedUp) {
  run("seed 2\nparty Vuza:3 Zari:3 Duzeror:3 Zeviz:3\nbattle SlimeGreen:3\nread\n");
  Item &kiwi = *Items::find("kiwi"), &muffin = *Items::find("muffin");
  kiwi.quantity = muffin.quantity = 1;
  SaveData::money = 500;
  Battle::players[1]->dead = true;
  for (Player* hero : Players::PLAYERS) hero->AP = 0;
  Battle::experiencePool = 3000;
  Battle::goldPool = 77;
  Battle::abilityPool = 9;
  Battle::dropPool = {{&kiwi, 2}, {&muffin, 1}};
  const double before = Battle::players[0]->level;
  Battle::winBattle();
  auto paid = [&] {
    EXPECT_EQ(SaveData::money, 577);
    EXPECT_EQ(kiwi.quantity, 3);
    EXPECT_EQ(muffin.quantity, 2);
    EXPECT_EQ(Players::player1->AP, 9);
  };
  paid();
  EXPECT_GT(Battle::players[0]->level, before);
  EXPECT_EQ(words("awardDisplay.expBox"), "+0 EXP");
  EXPECT_FALSE(part("awardDisplay.done").visible);
  EXPECT_EQ(part("awardDisplay.lvl0").frame(), 1);
  run("wait 90");
  EXPECT_EQ(words("awardDisplay.expBox"), "+4,000 EXP");  // the others share the part of the fallen one
  EXPECT_EQ(words("awardDisplay.goldBox"), "Gold 77");
  EXPECT_EQ(words("awardDisplay.apBox"), "9 AP");
  EXPECT_GT(part("awardDisplay.lvl0").frame(), 1);
  EXPECT_EQ(part("awardDisplay.lvl1").frame(), 1);
  run("press battleMenu.awardDisplay.done");
  EXPECT_FALSE(part("awardDisplay.done").visible);
  EXPECT_GT(part("foeBars").y, stage::canvasHeight);
  run("wait 40");
  EXPECT_FALSE(Battle::menu);
  EXPECT_TRUE(Game::win);
  paid();
}

// After rich loot "Done" lies where the land's "Quit" appears.
TEST_F(Displays, DonePressedTwiceDoesntQuit) {
  run("party Vuza:3 Zari:3 Duzeror:3 Zeviz:3\nmap 33\nread\nbattle SlimeGreen:3\nread\n");
  for (std::size_t i = 0; i < 20; ++i) Battle::dropPool.push_back({Items::ALL_ITEMS[i], 1});
  Battle::winBattle();
  run("wait 90");
  const stage::Point done = part("awardDisplay.done").toCanvas({60, 20});
  const std::string press = "press " + std::to_string(done.x) + "," + std::to_string(done.y);
  run(press + "\nuntil Game.mode=map 60");
  for (int again = 0; again < 2; ++again) {
    run(press);
    EXPECT_FALSE(stage::root().find("mapMenu.pages.quit"));
    run("wait 20");
  }
  run("wait 10\n" + press);
  EXPECT_TRUE(stage::root().find("mapMenu.pages.quit"));
}

TEST_F(Displays, BarsShowWhoIsThere) {
  run("seed 2\nparty Vuza:8 Zari:8 Duzeror:8 Zeviz:8\nbattle SlimeGreen:3 BatFluffy:3 | SlimeGreenBig:3\nwait "
      "150\nread\n");
  EXPECT_EQ(words("foeBars.waveBox"), "Wave 1/2");
  auto bar = [](const std::string& name) { return part(name).frame(); };
  EXPECT_EQ(bar("foeBars.foeBar1"), 101);
  EXPECT_EQ(bar("foeBars.foeBar2"), 106) << "nobody there";
  Battle::foes[0]->takeHeal(-Battle::foes[0]->maxHP / 2);
  Battle::menu->updateFoeBars();
  EXPECT_NEAR(bar("foeBars.foeBar0"), 51, 1);

  // The hero who stood by takes the second place.
  Players::player3->realHP = 40;
  pilot::command("tactics", Spells::standby, Players::player1);
  run("wait 90");
  EXPECT_EQ(words("playerBars.hpBox1"), "40/" + std::to_string(Players::player3->maxHP));
  EXPECT_EQ(bar("playerBars.hpBar1"), Players::player3->getHpPercent());
  EXPECT_EQ(bar("playerBars.icon1"), 3);
  EXPECT_EQ(bar("playerBars.icon3"), 1);
  Options::noFoeHPbars = true;
  Battle::menu->updateFoeBars();
  EXPECT_EQ(bar("foeBars.foeBar0"), 106);
  Options::noFoeHPbars = false;
}

TEST_F(Displays, PartiesOfTwoHaveTwoBars) {
  run("party Vuza:8 Zari:8\nbattle SlimeGreen:3\nwait 90\n");
  EXPECT_TRUE(part("playerBars.stats2").visible);
  for (const char* nobody : {"playerBars.stats3", "playerBars.stats4", "playerBars.hpBar2", "playerBars.section3"})
    EXPECT_FALSE(part(nobody).visible) << nobody;
  EXPECT_EQ(words("playerBars.hpBox2"), "");
  EXPECT_EQ(part("playerBars.icon3").frame(), 5);
}

TEST_F(Displays, ALostBattleEndsAtTheTitleAndAllBeginsAnew) {
  run("party Vuza:8 Zari:8\ndebug money\nbattle SlimeGreen:3\nwait 90\nread\n");
  const double first = Players::player4->level;
  for (Player* hero : Battle::players) {
    hero->dead = true;
    hero->realHP = 0;
  }
  pilot::command("tactics", Spells::skip, Battle::currentPlayer);
  int ticks = 0;
  while (Game::mode == Game::BATTLE && ++ticks < 400) stage::tick();
  EXPECT_NEAR(ticks, 265, 5);
  EXPECT_FALSE(Battle::menu || Battle::stage);
  EXPECT_EQ(Game::mode, Game::MAIN_MENU);
  EXPECT_TRUE(stage::root().find("mainMenu.title")) << "nothing was saved";
  EXPECT_FALSE(stage::root().find("battleMenu"));
  EXPECT_LT(Players::player4->level, first);
  EXPECT_EQ(Game::party, std::vector{Players::player4});
  // A new battle works after that.
  run("seed 1\nparty Vuza:9\nbattle SlimeGreen:1\nauto on\nwait 1500\nauto off");
  EXPECT_TRUE(Game::win);
  EXPECT_FALSE(Battle::menu);
}

TEST_F(Displays, TheNightCoversWhatItHidesAndEndsAtAPress) {
  run("party Vuza:8\nsave 1\nbattle SlimeGreen:3\nwait 90\nread\n");
  const int music = Options::music;
  Battle::players[0]->dead = true;
  const stage::Point there = part("foeBars.music").toCanvas({5, 5});
  const std::string press = "press " + std::to_string(there.x) + "," + std::to_string(there.y);
  Battle::menu->transition("gameover");
  run("wait 5\n" + press + "\nwait 60");
  EXPECT_EQ(Options::music, music);
  EXPECT_EQ(Game::mode, Game::BATTLE) << "an early press was still meant for the battle";
  run("wait 20\n" + press + "\nwait 25");
  EXPECT_EQ(Options::music, music);
  EXPECT_TRUE(stage::root().find("mainMenu.continue")) << "the story goes on from the last save";
}

TEST_F(Displays, WhatIsSaidHidesNothingAndAnyPressClosesIt) {
  run("party Vuza:8 Zari:8\nbattle CatGodTankA:3\nwait 90\nread\n");
  run("press playerBars.stats1");
  EXPECT_TRUE(part("stats").visible);
  for (int hit : {77, 78, 79}) DamageNumber::displayDamage(DamageNumber::DAMAGE, hit, *Battle::players[0]);
  run("wait 6");
  const double before = shown()[0]->top();
  Battle::menu->say("Well hit!", {});
  EXPECT_FALSE(part("stats").visible);
  run("wait 12");
  EXPECT_GT(shown()[0]->top(), before);
  EXPECT_GE(shown()[0]->top(), SpeechBox::area.y + SpeechBox::area.height);
  run("press 20,540");
  EXPECT_FALSE(Battle::menu->speaking());
}

TEST_F(Displays, ASleeperMakesNoRemarks) {
  run("party Vuza:3 Duzeror:3\nbattle BatFluffy:3\nread\n");
  const int inMyHair = 32;
  Battle::players[1]->dead = true;
  EXPECT_FALSE(Text::speech(Text::foes, inMyHair));
  Battle::players[1]->dead = false;
  EXPECT_TRUE(Text::speech(Text::foes, inMyHair));
}

TEST_F(Displays, WhoFallsIsToldOfHisFullLimitBarWhenHeRises) {
  run("party Vuza:12\nbattle BatFluffy:3\nread\n");
  Text::setSpoken(Text::hints, 7, false);
  Player& vuza = *Battle::players[0];
  vuza.skillsLimit[1]->level = 1;
  vuza.limit = 99;
  DamageObject blow;
  blow.damage = blow.accuracy = 1e6;
  blow.sender = Battle::foes[0];
  vuza.takeHit(blow);
  EXPECT_TRUE(vuza.dead);
  EXPECT_EQ(vuza.limit, 100);
  EXPECT_FALSE(Text::spoken(Text::hints, 7));
  vuza.revive(50);
  EXPECT_TRUE(Text::spoken(Text::hints, 7));
}

TEST_F(Displays, StatusesStandInTwoRows) {
  run("party Vuza:8\nbattle SlimeGreen:3\nwait 90\nread\n");
  Player& hero = *Battle::players[0];
  StatusDisplay& display = *hero.statusDisplay;
  auto at = [&](const char* name) {
    return display.find(name) && display.find(name)->visible ? display.find(name)->x : 999;
  };
  hero.status[Status::AUTOLIFE] = 1;
  display.update(hero);
  EXPECT_NE(at("autolife"), 999);
  hero.status[Status::BURN] = 3;
  hero.status[Status::REGEN] = 2;
  hero.buffs[Stats::ATTACK] = 130;
  hero.buffs[Stats::DEFENCE] = 80;
  hero.buffs[Stats::MP] = 150;
  display.update(hero);
  EXPECT_EQ(at("regen"), -12);
  EXPECT_EQ(at("burn"), 20);
  auto shows = [&](const char* name) {
    auto& icon = static_cast<StatusDisplay::Icon&>(*display.find(name));
    return std::pair(icon.frame(), icon.box);
  };
  EXPECT_EQ(shows("burn"), std::pair(13, std::string("3")));
  EXPECT_EQ(shows("attack"), std::pair(23, std::string("30")));
  EXPECT_EQ(shows("defence"), std::pair(33, std::string("20")));
  hero.buffs[Stats::ATTACK] = 100;
  display.update(hero);
  EXPECT_EQ(at("attack"), 999);

  // A foe taller than the canvas still shows its buffs.
  run("battle CatGodTankA:40\nread");
  Foe& cat = *Battle::foes[0];
  cat.buffs[Stats::ATTACK] = 130;
  cat.statusDisplay->update(cat);
  EXPECT_GE(cat.statusDisplay->find("attack")->toCanvas({0, -18}).y, 0);
}

TEST_F(Displays, AFrozenFoeShowsItsIceAtOnce) {
  run("party Vuza:8 Zari:8\ndebug skills\nbattle SlimeGreenBig:30\nread");
  Foe& foe = *Battle::foes[0];
  foe.statusResistance[Status::FREEZE] = 100;
  foe.status[Status::STUN] = 3;  // so it can't evade
  foe.status[Status::BURN] = 3;
  foe.statusDisplay->update(foe);
  EXPECT_TRUE(foe.statusDisplay->find("burn")->visible);
  run("press commandMenu.skill\npress frostarrow\npress onFoe0\nread");
  EXPECT_EQ(Battle::turnPhase, 0);
  EXPECT_TRUE(foe.statusDisplay->find("freeze") && foe.statusDisplay->find("freeze")->visible);
  EXPECT_FALSE(foe.statusDisplay->find("burn")->visible);
}

TEST_F(Displays, ResistancesAreWrittenAsWhatTheyKeepOff) {
  const struct {
    double factor;
    bool element;
    const char* text;
    std::uint32_t colour;
  } table[] = {{1.5, true, "-50%", 0xff0000},     {0.5, true, "50%", 0xffffff},     {-0.5, true, "150%", 0x33ff00},
               {2 / 3., true, "33.3%", 0xffffff}, {2 / 3., false, "33%", 0xffffff}, {-0.5, false, "150%", 0xffffff}};
  for (auto& [factor, element, text, colour] : table)
    EXPECT_EQ(FoeStats::written(factor, element), std::pair(std::string(text), stage::rgb(colour))) << factor;
  EXPECT_EQ(FoeStats::written(1, true).first, "");
  setLanguage(GERMAN);
  EXPECT_EQ(FoeStats::written(2 / 3., true).first, "33,3%");
  setLanguage(ENGLISH);
}

TEST_F(Displays, NumbersComeAndGo) {
  run("party Vuza:8\nbattle SlimeGreen:3\nwait 90\nread\n");
  Target& foe = *Battle::foes[0];
  const struct {
    std::function<void()> call;
    int style, ticks;
  } table[] = {{[&] { DamageNumber::displayDamage(DamageNumber::MISS, 0, foe); }, 4, 64},
               {[&] { DamageNumber::displayDamage(DamageNumber::SUPER_EFFECTIVE, 12.9, foe); }, 48, 51},
               {[&] { DamageNumber::displayStatus(Status::FREEZE, foe); }, 21, 51},
               {[&] { DamageNumber::displayStatus(Status::DEATH, foe); }, 8, 51},
               {[&] { DamageNumber::displayBuff(Stats::ATTACK, false, foe); }, 38, 51},
               {[&] { DamageNumber::displayBuff(Stats::EVADE, true, foe); }, 36, 51}};
  for (auto& [call, style, ticks] : table) {
    call();
    ASSERT_EQ(shown().size(), 1u);
    EXPECT_EQ(shown()[0]->style, style);
    int lived = 0;
    while (!shown().empty() && lived < 200) {
      stage::tick();
      ++lived;
    }
    EXPECT_NEAR(lived, ticks, 1) << style;
  }
  // Of many hits the last three are shown, the newest just above the foe.
  for (int hit = 1; hit <= 8; ++hit) {
    DamageNumber::displayDamage(DamageNumber::DAMAGE, hit, foe);
    run("wait 3");
  }
  run("wait 8");
  ASSERT_EQ(shown().size(), 3u);
  EXPECT_EQ(shown()[2]->number, "8");
  EXPECT_LT(shown()[0]->top(), shown()[1]->top());
  EXPECT_LT(shown()[1]->top(), shown()[2]->top());
}

TEST_F(Displays, WordsWaitForAFoeOnHisWay) {
  run("party Vuza:8\nbattle SlimeGreen:3");
  const TargetMC& foe = *Battle::foes[0]->graphic;
  DamageNumber::displayBuff(Stats::ATTACK, true, *Battle::foes[0]);
  auto seen = [] {
    stage::Canvas canvas;
    for (DamageNumber* one : shown()) one->draw(canvas);
    return !canvas.steps().empty();
  };
  int ticks = 0;
  for (; foe.busy && ticks < 200; ++ticks) {
    EXPECT_FALSE(seen());
    stage::tick();
  }
  EXPECT_GT(ticks, 20);
  run("wait 2");
  EXPECT_TRUE(seen());
}

TEST_F(Displays, OverACrowdEverybodyHasOneNumber) {
  run("seed 2\nparty Vuza:8 Zari:8 Duzeror:8 Zeviz:8\nbattle SlimeGreen:3 BatFluffy:3 BirdMage:3\nwait 150\nread\n");
  for (int hit : {11, 12, 13})
    for (Foe* foe : Battle::foes) DamageNumber::displayDamage(DamageNumber::DAMAGE, hit, *foe);
  DamageNumber::displayStatus(Status::MORALE, *Battle::standbyPlayer);  // he isn't on the stage
  run("wait 10");
  ASSERT_EQ(shown().size(), 3u);
  for (DamageNumber* one : shown()) EXPECT_EQ(one->number, "13");
}

TEST_F(Displays, MedalsOfOneActionShareANoticeAfterIt) {
  run("seed 2\nparty Vuza:8\nbattle SlimeGreen:30\nread\n");
  for (auto* id : {"keys", "lumberjack"}) Medals::find(id)->unlocked = false;
  pilot::command("attack", Battle::currentPlayer->skillsLimit[0], Battle::foes[0]);
  Medals::unlock("keys");
  run("wait 4");
  Medals::unlock("lumberjack");
  stage::soundsPlayed();
  run("read\nwait 30");
  const auto heard = stage::soundsPlayed();
  EXPECT_EQ(std::count(heard.begin(), heard.end(), "secret"), 1);
}

TEST_F(Displays, APizzaShowsEachHeroHealthAndMagic) {
  run("party Vuza:8 Zari:8 Duzeror:8\nbattle SlimeGreen:3\nwait 150\nread\n");
  Battle::selectedSkill = Items::find("pizza");
  for (Player* hero : Battle::players) {
    hero->realHP = hero->realMP = 1;
    hero->eatItem();
  }
  run("wait 10");
  EXPECT_EQ(shown().size(), 6u);
}

TEST_F(Displays, DarkZariHoldsHisDrillOnceHeHasDrawnIt) {
  run("party Vuza:8\nbattle DarkZari:3\nread\n");
  Foe& zari = *Battle::foes[0];
  auto looks = [&] { return zari.graphic->body(false).figure.svg({}, ""); };
  const std::string before = looks();
  zari.call(Name("drillTime"), 0);
  EXPECT_NE(looks(), before);
}

}  // namespace
