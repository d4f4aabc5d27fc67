// Whole battles: every motion lets them go on, rounds and waves follow the rules, and all of them end.
#include <set>

#include "battle/rewards.h"
#include "battle/skills.h"
#include "battle/ui/status_display.h"
#include "battle_rules.h"
#include "data/foe_kinds.h"
#include "data/items.h"
#include "data/spells.h"
#include "pilot/auto_player.h"
#include "pilot/drill.h"
#include "shell/main.h"
#include "stage/sound.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/screen.h"

namespace {

// ---------------------------------------------------------------- every motion ends

TEST_F(BattleRules, EveryMotionLetsTheBattleGoOn) {
  // Undoes what the last motion left behind. Heroes become immortal and foes don't, so a foe may
  // really die of its last motion, which the final check of plays allows for.
  auto refresh = [](Target& one) {
    one.status.fill(0);
    one.status[Status::BLESS] = 9;
    one.dead = false;
    one.immortal = one.isPlayer;
    one.setHP();
  };
  // Gives one target the turn, aims it at the other side and starts the motion at that label. With
  // held the motion is expected to keep somebody busy until something else ends it.
  auto plays = [&](Target& one, std::string_view label, bool held = false) {
    for (Player* hero : Battle::players) refresh(*hero);
    refresh(one);
    Skills::setUser(&one);
    // A motion may strike or cast on its way, so target and skill have to be set before it starts.
    // currentPlayer is null while a foe acts.
    Battle::selectedTarget = one.isPlayer ? static_cast<Target*>(&foe()) : Battle::players[0];
    Battle::currentPlayer = one.isPlayer ? static_cast<Player*>(&one) : nullptr;
    Battle::selectedSkill = Spells::find("attack1");
    if (label.starts_with("item")) Battle::selectedSkill = Items::find("kiwi");
    one.graphic->getXY();
    one.graphic->animate(label);
    // settle returns false when time runs out. For "dragout" that is the expected end: !false is
    // true and equals held. For a label that isn't held, a timeout is the failure this test looks
    // for.
    EXPECT_EQ(!settle(800), held) << one.graphicType << " plays " << label;
    // A clip that is still busy would make every later settle run out of time, so "intro" brings
    // it back before the next label is tried.
    if (one.graphic->busy) {
      one.graphic->animate("intro");
      settle();
    }
    // Whoever survives must stand at its home place again, or the next motion would start from
    // somewhere else.
    EXPECT_TRUE(one.dead || one.graphic->x == one.graphic->ox) << one.graphicType << " after " << label;
  };

  // All motions of the heroes, and of one as a slime. Heroes who leave the stage stay busy until something brings them
  // back.
  pose({&vuza(), Players::player1, Players::player2}, {{"SlimeGreen", 5}});
  // The labels in leaves are played with held set, those in others not at all.
  const std::set<std::string_view> leaves{"hide", "dragout", "jump"}, others{"stand", "equip2", "magic4"};
  // Runs over a copy of the list, so a change to Battle::players during a motion can't upset the
  // loop.
  for (Player* hero : std::vector(Battle::players))
    for (auto& [label, frame] : hero->graphic->timeline.labels)
      if (!others.count(label.text())) plays(*hero, label.text(), leaves.count(label.text()));
  // No hit turns her into a slime here: the form is set by hand, and the graphic has to be made
  // after it.
  vuza().slime = Player::SLIME_FORM;
  vuza().createSlimeGraphic();
  for (const char* label : {"hit", "hit2", "heal", "evade", "freeze", "defhit", "itemcatch", "intro2", "dragin"})
    plays(vuza(), label);
  Game::endBattle();

  // Each kind of foe: the motions of its turns, and those of being hit, healed, frozen and beaten.
  for (auto difficulty : {Options::NORMAL, Options::EPIC}) {
    // Set before pose, so that each foe is made and acts under this difficulty. Every kind is
    // posed once for NORMAL and once for EPIC.
    Options::difficulty = difficulty;
    for (const FoeKind& kind : Foes::kinds()) {
      // The list depends on the kind: hit3Anim needs a hit3HP that isn't zero, "freeze" a frame of
      // that name in the clip. The death comes last, because it may leave the foe gone.
      std::vector<std::string_view> labels{"hit", kind.hit2Anim, "evade", "heal"};
      if (kind.hit3HP) labels.push_back(kind.hit3Anim);
      if (kind.clip->frame("freeze")) labels.push_back("freeze");
      if (!kind.immortal) labels.push_back(kind.dieAnim);
      pose({&vuza(), Players::player1, Players::player2}, {{std::string(kind.name.text()), 5}});
      for (std::string_view label : labels) plays(foe(), label);
      for (const FoeKind::Outcome& outcome : kind.outcomes) {
        if (outcome.then) continue;  // it goes on with a label that only a real turn sets
        // refresh clears dead but not gone, and the death above or an earlier outcome may have set
        // it.
        foe().gone = false;
        plays(foe(), outcome.motion.text());
      }
      Game::endBattle();
    }
  }
}

// ---------------------------------------------------------------- whole battles

TEST_F(BattleRules, ThreeWavesUntilVictory) {
  // Three line-ups make three waves, played one after the other by heroes of level 8.
  begin({&vuza(), Players::player1}, {{{"SlimeGreen", 1}}, {{"SlimeGreen", 1}, {"BatFluffy", 1}}, {{"BushGreen", 1}}},
        8);
  // The limit on ticks turns a battle that hangs into a failed check of Game::win.
  for (int i = 0; i < 30000 && Game::mode == Game::BATTLE; ++i) {
    pilot::playBattle();
    stage::tick();
  }
  EXPECT_TRUE(Game::win);
  // One, two and one foes in the three waves make 4.
  EXPECT_EQ(SaveData::foesDefeated, 4);
  EXPECT_GT(vuza().EXP, 0);
  EXPECT_EQ(Game::party.size(), 2u);
}

// Neither bodies nor statuses hide the face of a foe further back, in any battle of the maps and in one like those of
// endless battles, where large foes stand beside small ones.
TEST_F(BattleRules, EveryFoeShowsItsFace) {
  std::vector<const battles::Wave*> all;
  for (auto& [number, screen] : Screens::all())
    for (auto& [foe, battle] : screen.battles)
      for (const battles::Wave& wave : battle) all.push_back(&wave);
  // The list holds pointers, so this wave must live until the loop below is through.
  const battles::Wave mixed =
      battles::wave({{"SlimeGreen", 1}, {"DogWolf", 1}, {"BushGreenBig", 1}, {"DogWolf", 1}, {"CrystalIce", 1}});
  all.push_back(&mixed);
  for (const battles::Wave* wave : all) {
    // Game::foes points to a list of waves, so each wave is copied into a list of its own and
    // fought as a single one.
    waves = {*wave};
    Game::party = {&vuza()};
    Game::foes = &waves;
    Game::startBattle();
    std::string who;
    for (Foe* one : Battle::foes) {
      // Gives every foe a full row of icons: three statuses, and three stats at 80 instead of the
      // usual 100.
      for (Status::Id id : {Status::BURN, Status::VENOM, Status::CURSE}) one->status[id] = 3;
      for (Stats::Id id : {Stats::ATTACK, Stats::DEFENCE, Stats::ACCURACY}) one->buffs[id] = 80;
      // No tick runs in this test, so busy is cleared and the display brought up to date by hand.
      one->graphic->busy = false;
      one->statusDisplay->update(*one);
      who += ' ' + std::string(one->kind.name.text());
    }
    for (const Foe* back : Battle::foes) {
      const TargetMC& body = *back->graphic;
      // The face is taken as one point, halfway between the heights of points 4 and 2. With
      // heights of 100 and 140 it lies at 120.
      const stage::Point face{body.getX(4), (body.getY(4) + body.getY(2)) / 2};
      for (const Foe* front : Battle::foes) {
        // Only what has the greater depth can cover the face. This also skips the foe itself,
        // whose depth is equal.
        if (front->graphic->depth() <= body.depth()) continue;
        EXPECT_FALSE(front->graphic->seenBox().contains(face)) << who;
        // Icons are measured on the canvas, so the face is converted first, while seenBox above
        // takes it as it is.
        for (auto& icon : front->statusDisplay->children())
          EXPECT_FALSE(icon->boxOnCanvas(icon->hitBox).contains(Battle::stage->toCanvas(face))) << who;
      }
    }
    Game::endBattle();
  }
}

// Vuza alone, at level 1, and the player uses nothing but "attack".
TEST_F(BattleRules, AChildWinsTheFirstFights) {
  int won = 0, fought = 0;
  for (int seed = 1; seed <= 20; ++seed)
    for (auto& [number, waves] : Screens::find(27)->battles) {
      // Each fight begins from a fresh state. The seed is set after that, so the battle starts
      // from the same random numbers whatever initState has drawn.
      Main::initState();
      stage::rules.seed(std::uint64_t(seed));
      Game::foes = &waves;
      Game::startBattle();
      while (Game::mode == Game::BATTLE) {
        pilot::takeRewards();
        if (Battle::menu && Battle::menu->speaking()) Battle::menu->nextText();
        // The menu may be missing, and it takes a command only once a turn has started. In
        // between, the loop just ticks and turns pages.
        if (Battle::menu && Battle::menu->turnStarted)
          pilot::command("attack", vuza().skillsLimit[0], Battle::randomFoe());
        stage::tick();
      }
      ++fought;
      won += Game::win;
    }
  // Without this, a screen that has no battles would pass with 0 wins out of 0.
  EXPECT_GT(fought, 0);
  EXPECT_EQ(won, fought);
}

// The counter names the wave being fought and the score the waves already beaten, so the score
// stays one behind: 0 in wave 1, 10 in wave 11.
TEST_F(BattleRules, AnEndlessBattleCountsItsWaves) {
  Global::battleMode = true;
  SaveData::endlessBattlesScore = 0;
  Game::party = {&vuza()};
  Game::foes = &battles::endlessMarathon();
  Game::startBattle();
  for (int wave = 1; wave <= 11; ++wave) {
    EXPECT_EQ(Global::endlessBattleWave, wave);
    EXPECT_EQ(SaveData::endlessBattlesScore, wave - 1);
    settle();
    // One pass may not finish a wave, as some foes rise again or call others. So the beating is
    // repeated, up to 50 times, until the counter moves on.
    for (int i = 0; i < 50 && Global::endlessBattleWave == wave; ++i) {
      // A copy again, because the list of foes may change while they fall.
      for (Foe* one : std::vector(Battle::foes))
        if (!one->gone) one->graphic->animate(one->dieAnim);
      settle();
      if (Battle::menu->turnStarted) pilot::command("tactics", Spells::skip);
    }
  }
  // Eleven waves are beaten by now, so the counter is at 12, and generating a wave with false must
  // leave it there.
  EXPECT_TRUE(Medals::find("endlessbattles1")->unlocked);
  battles::generateEndlessBattleWave(false);
  EXPECT_EQ(Global::endlessBattleWave, 12);
}

// At which point of a round statuses fade and waiting heroes heal.
TEST_F(BattleRules, ARoundGoesInItsOrder) {
  // Three heroes fight and the fourth waits. The test writes down statuses and health whenever
  // turnPhase changes.
  begin({&vuza(), Players::player1, Players::player2, Players::player3}, {{{"SlimeGreen", 1}}});
  settle();
  for (Target* one :
       std::initializer_list<Target*>{&vuza(), Players::player1, Players::player2, Players::player3, &foe()}) {
    // plain clears both immortal and the statuses, so they have to be set after it.
    plain(*one);
    one->immortal = true;
    one->status[Status::CURSE] = one->status[Status::MORALE] = 5;
  }
  Player& waiting = *Players::player3;
  waiting.realHP = 100;
  std::string story;
  // Three heroes act, so three skipped turns make one round. phase is kept across the turns, or
  // the same phase would be written down again in each of them.
  for (int phase = 0, turn = 0; turn < 3; ++turn) {
    pilot::command("tactics", Spells::skip);
    for (int i = 0; i < 3000 && !Battle::menu->turnStarted; ++i) {
      while (Battle::menu->speaking()) Battle::menu->nextText();
      stage::tick();
      if (phase == Battle::turnPhase) continue;
      phase = Battle::turnPhase;
      for (const Target* one : std::initializer_list<Target*>{&vuza(), &foe(), &waiting})
        story += std::to_string(one->status[Status::CURSE]) + std::to_string(one->status[Status::MORALE]) + " ";
      story += std::to_string(waiting.realHP) + ", ";
    }
  }
  // Each pair is CURSE and MORALE, for Vuza, the foe and the waiting hero, then comes the waiting
  // hero's health. First the heroes lose a point of CURSE and the foe one of MORALE. At the next
  // change the rest follows, and the waiting hero heals from 100 to 300. The last change costs
  // nothing.
  EXPECT_EQ(story, "45 54 45 100, 44 44 44 300, 44 44 44 300, ");
}

// Just one of the two options is on in each run. A surprise takes the heroes' turns at the start
// of the second wave, a preemptive strike leaves them. The first wave begins with Vuza free to act
// in both runs.
TEST_F(BattleRules, SurprisesChangeWhoMayAct) {
  for (bool surprised : {true, false}) {
    Options::surpriseAttack = surprised;
    Options::preemptiveStrike = !surprised;
    begin({&vuza(), Players::player1}, {{{"SlimeGreen", 1}}, {{"SlimeGreen", 1}}});
    EXPECT_FALSE(vuza().turnTaken);
    settle();
    // Beats the only foe of the first wave without a blow, and the skipped turn then lets the
    // battle go on to the second.
    foe().graphic->animate("die");
    pilot::command("tactics", Spells::skip);
    while (Battle::wave < 2) stage::tick();
    EXPECT_EQ(vuza().turnTaken, surprised);
    EXPECT_EQ(Players::player1->turnTaken, surprised);
    Game::endBattle();
  }
}

TEST_F(BattleRules, WhoCountersLastStrikesFirst) {
  Player &zari = *Players::player1, &duzeror = *Players::player2;
  begin({&vuza(), &zari, &duzeror}, {{{"SlimeGreen", 1}, {"SlimeGreen", 1}}});
  settle();
  vuza().weapon = Equips::find("silverfang");
  duzeror.weapon = Equips::find("wreckingrod");
  // Nobody may fall, or the counters would lose the foe they are aimed at.
  for (Foe* one : Battle::foes) one->immortal = true;
  for (Player* one : Battle::players) {
    // Everybody was struck by the first foe, and the stack is filled in the order Vuza, Zari,
    // Duzeror. It is emptied from the back, and Zari is passed over because of the stun.
    one->lastAttacker = &foe();
    Battle::counterStack.push_back(one);
  }
  zari.status[Status::STUN] = 2;  // so she can't strike back
  std::string order;
  pilot::command("tactics", Spells::skip);
  for (const Player* last = nullptr; !Battle::menu->turnStarted; stage::tick()) {
    while (Battle::menu->speaking()) Battle::menu->nextText();
    // Adds a name only when the turn passes to somebody. last also takes the null between two
    // turns, so a hero who acts twice with a pause between is written down twice.
    if (Battle::currentPlayer != last && Battle::currentPlayer) order += Battle::currentPlayer->graphicType + " ";
    last = Battle::currentPlayer;
  }
  EXPECT_EQ(order, "Vuza Duzeror Vuza ");  // Vuza skips her turn, then the counters begin with the last one
}

TEST_F(BattleRules, WhoWaitsTakesTheFallensPlace) {
  begin({&vuza(), Players::player1, Players::player2, Players::player3}, {{{"SlimeGreen", 40}}});
  settle();
  // With one point of health left, venom fells the three fighters without any blow of the foe.
  for (Player* hero : Battle::players) {
    hero->realHP = 1;
    hero->status[Status::VENOM] = 1;
  }
  while (Battle::standbyPlayer == Players::player3 && Game::mode == Game::BATTLE) {
    if (Battle::menu->turnStarted) pilot::command("tactics", Spells::skip);
    settle();
  }
  // The fourth hero steps into the very place of the fallen one, and the fallen one becomes the
  // standby. The list keeps its length and order.
  EXPECT_EQ(Battle::players[1], Players::player3);
  EXPECT_EQ(Battle::standbyPlayer, Players::player1);
  EXPECT_FALSE(Players::player3->dead);
  // Now the last one falls as well. With nobody left to step in, the battle must end as lost.
  Players::player3->realHP = 1;
  Players::player3->status[Status::VENOM] = 1;
  for (int i = 0; i < 3000 && Game::mode == Game::BATTLE; ++i) {
    if (Battle::menu->turnStarted) pilot::command("tactics", Spells::skip);
    while (Battle::menu && Battle::menu->speaking()) Battle::menu->nextText();
    stage::tick();
  }
  EXPECT_TRUE(Game::gameOver && !Game::win);
}

// ---------------------------------------------------------------- who rises, falls and is called

TEST_F(BattleRules, ASpiritRisesOnce) {
  pose({&vuza()}, {{"Spirit", 5}, {"SlimeGreen", 5}});
  // A blow of infinite damage kills whatever the defence. It goes through sendHit like a real one,
  // so target, target type and skill have to be set first.
  auto kill = [&] {
    DamageObject hit;
    hit.damage = INFINITY;
    Battle::selectedTarget = &foe();
    Battle::targetType = Target::ONE_ENEMY;
    Battle::selectedSkill = {};
    vuza().sendHit(hit);
    settle();
  };
  kill();
  EXPECT_FALSE(foe().dead || foe().gone);
  // It rises with about half its health: of 100 points, between 30 and 70 would do.
  EXPECT_NEAR(foe().realHP, foe().maxHP / 2, foe().maxHP / 5);
  kill();
  EXPECT_TRUE(foe().dead && foe().gone);
  // The pool holds its experience once, so the first fall paid nothing.
  EXPECT_EQ(Battle::experiencePool, foe().EXP);
}

// The foe plays the motion that kills it and nobody else strikes it. Its gold still goes to the
// pool, while SP stays at the 0 set here.
TEST_F(BattleRules, WhoBlowsHimselfUpPaysButGivesNoSummonPoints) {
  pose({&vuza()}, {{"SlimeBomb", 5}, {"SlimeGreen", 5}});
  Battle::SP = 0;
  vuza().immortal = true;
  Skills::setUser(&foe());
  Battle::selectedTarget = &vuza();
  foe().graphic->animate("special");
  settle();
  EXPECT_TRUE(foe().gone);
  EXPECT_EQ(Battle::goldPool, foe().gold);
  EXPECT_EQ(Battle::SP, 0);
}

TEST_F(BattleRules, TheCalledTakeThePlacesOfTheFallen) {
  pose({&vuza()}, {{"SlimeGreenBig", 5}, {"SlimeGreen", 5}, {"SlimeGreen", 5}});
  const FoeKind* slime = ::Foes::find("SlimeSand");
  // While all the places are held by the living, nobody can be called.
  EXPECT_FALSE(foe().spawnFoe({slime}, 7));
  // Noted before the fall, to compare with the place of the newcomer.
  const double place = foe(2).graphic->getX(1);
  for (int slot : {1, 2}) {
    foe(slot).graphic->animate("die");
    settle();
  }
  foe(2).graphic->x -= 200;  // as if it had fallen in front of its target
  // Calling one kind fills one place: the third slot is taken over and the second keeps its fallen
  // foe. The newcomer stands where the slot was, not where the body lay, and can't act yet.
  EXPECT_TRUE(foe().spawnFoe({slime}, 7));
  EXPECT_EQ(&foe(2).kind, slime);
  EXPECT_NEAR(foe(2).graphic->getX(1), place, 0.1);
  EXPECT_EQ(foe(2).level, 7);
  EXPECT_FALSE(foe(2).canTakeTurn());
  EXPECT_NE(&foe(1).kind, slime);
}

TEST_F(BattleRules, TheDivingWormKeepsItsTail) {
  pose({&vuza()}, {{"SandWorm", 5}, {"SandWormTail", 5}});
  vuza().immortal = true;
  Skills::setUser(&foe());
  Battle::selectedTarget = &vuza();
  foe().graphic->animate("attack5");
  EXPECT_TRUE(settle());
  EXPECT_FALSE(foe(1).dead);
  EXPECT_EQ(foe(1).graphic->lastAnim, "intro");

  // It burrows by the motion of its death, but nothing has struck it.
  stage::soundsPlayed();
  // The call above took the sounds played so far, so the loop sees only those of the tail's own
  // turn.
  foe(1).takeTurn();
  for (const std::string& sound : stage::soundsPlayed()) EXPECT_FALSE(sound.starts_with("element")) << sound;
}

TEST_F(BattleRules, WhatAFoeGivesToAllIsItsOwnGift) {
  Options::difficulty = Options::HARD;
  pose({&vuza()}, {{"DogFriend", 5}, {"DogWolf", 5}});  // their bonuses are 10 and 50
  Skills::setUser(&foe());
  // Runs the routine directly, without a motion. Both end at 130 because the giver's bonus of 10
  // counts for both. With its own 50 the second foe would get another number.
  foe().call(Name("special3"), 0);
  EXPECT_EQ(foe(0).buffs[Stats::EVADE], 130);
  EXPECT_EQ(foe(1).buffs[Stats::EVADE], 130);
}

TEST_F(BattleRules, ASlimedHeroComesBack) {
  begin({&vuza(), Players::player1}, {{{"SlimeGreen", 1}}}, 20);
  settle();
  foe().immortal = true;
  DamageObject hit = blow();
  // This accuracy and a chance of 100 leave nothing to luck, so the slime is sure to land.
  hit.accuracy = 9999;
  hit.statusEffect = Status::SLIME;
  hit.statusChance = 100;
  hit.statusDegree = 2;
  Battle::selectedTarget = &vuza();
  Battle::targetType = Target::ONE_ENEMY;
  foe().sendHit(hit);
  settle();
  EXPECT_EQ(vuza().slime, Player::SLIME_FORM);
  EXPECT_EQ(vuza().graphic->name, "Slime");
  // Skips turns until the status has run out. The form and the graphic must both change back.
  for (int i = 0; i < 12 && vuza().slime; ++i) {
    if (Battle::menu->turnStarted) pilot::command("tactics", Spells::skip);
    settle();
  }
  EXPECT_EQ(vuza().slime, Player::HERO);
  EXPECT_EQ(vuza().graphic->name, "Vuza");
}

TEST_F(BattleRules, RewardsOfTheFallenGoToTheLiving) {
  pose({&vuza(), Players::player1, Players::player2, Players::player3}, {{"SlimeGreen", 1}});
  Players::player1->dead = true;
  Players::player1->realHP = 0;
  Battle::experiencePool = 30;
  Battle::abilityPool = 7;
  Battle::goldPool = 11;
  const int money = SaveData::money, points = Players::player1->AP;
  Rewards::pay();
  // The pool of 30 is meant for each of the four. The fallen one's 30 is split among the three
  // living, 10 each, so they get 40. Ability points aren't split: the fallen one still gets the
  // full 7.
  EXPECT_EQ(vuza().EXP, 40);
  EXPECT_EQ(Players::player3->EXP, 40);
  EXPECT_EQ(Players::player1->EXP, 0);
  EXPECT_EQ(Players::player1->AP - points, 7);
  EXPECT_EQ(SaveData::money - money, 11);
  Game::endBattle();
  Game::startBattle();
  EXPECT_EQ(Players::player1->realHP, 1);  // a fallen hero begins the next battle with one point
}

TEST_F(BattleRules, EquipmentActsByItself) {
  pose({&vuza(), Players::player1}, {{"SlimeGreen", 1}});
  plain(vuza());
  plain(foe());
  Equip& bow = *Equips::find("skyfeather");  // drains magic, strengthens wind, may cast gust
  // The record is shared by the whole program, so it is kept here and put back below once its
  // level has been changed.
  const Equip before = bow;
  bow.level = 5;
  vuza().weapon = &bow;
  EXPECT_DOUBLE_EQ(vuza().elementalBoost(Element::WIND), 1.5);
  EXPECT_DOUBLE_EQ(vuza().elementalBoost(Element::FIRE), 1);
  vuza().setHPMP();
  // Set after setHPMP, which would overwrite them. Magic starts at 0 with room up to 50, so the 3
  // points come from the drained 90 alone.
  vuza().realMP = 0;
  vuza().maxMP = 50;
  vuza().drainableDamage = 90;
  Battle::currentPlayer = &vuza();
  vuza().graphic->drainage();
  EXPECT_EQ(vuza().realMP, 3);
  // The flag must be cleared even when nothing is drained, or it would still be set for the next
  // blow.
  Global::drainFlag = true;  // a blow that drains, and misses
  EXPECT_FALSE(vuza().graphic->drainage());
  EXPECT_FALSE(Global::drainFlag);
  Battle::selectedSkill = Spells::find("attack4");
  Battle::selectedTarget = &foe();
  // Swaps the selected attack4 for gust and casts it at the selected foe, whose health was 1000
  // until then.
  vuza().bonusSpell(5);
  EXPECT_EQ(Battle::selectedSkill.spell, Spells::find("gust"));
  settle();
  EXPECT_LT(foe().realHP, 1000);
  bow = before;

  // A blow that takes more than a tenth of her health makes the wearer of this badge tougher.
  plain(vuza());
  // By the numbers of plain, a blow of 20 takes 50 of 1000, which is below a tenth, and defence
  // stays at 100. A blow of 60 takes 150 and raises it to 110.
  vuza().hit2HP = 10;
  vuza().flair1 = Equips::find("bowlingbadge");
  Battle::selectedTarget = &vuza();
  Battle::targetType = Target::ONE_ENEMY;
  for (auto [strength, defence] : {std::pair(20, 100), {60, 110}}) {
    DamageObject hit = blow();
    hit.damage = strength;
    foe().sendHit(hit);
    EXPECT_EQ(vuza().buffs[Stats::DEFENCE], defence) << strength;
    settle();
  }
}

// The cat gods can't be hurt. Each wave of their machines that is beaten begins the next phase.
TEST_F(BattleRules, TheLastBattleGoesThroughItsPhases) {
  Global::battleState = 1;
  const Band cats{{"CatGodA", 9}, {"CatGodB", 9}};
  begin({&vuza(), Players::player1, Players::player2},
        {cats,
         {{"CatGodTankA", 9}, {"FishGold", 9}},
         cats,
         {{"CatGodTankB", 9}, {"WaspBlack", 9}},
         cats,
         {{"CatGodTankA", 9}, {"CatGodTankB", 9}},
         cats},
        30);
  for (Player* hero : Battle::players) hero->immortal = true;
  std::string phases;
  for (int i = 0, wave = 0; i < 300000 && Game::mode == Game::BATTLE; ++i) {
    // The state is written down once per wave, when its number is first seen.
    if (wave != Battle::wave) {
      wave = Battle::wave;
      phases += std::to_string(Global::battleState);
    }
    pilot::playBattle();
    stage::tick();
  }
  // The state rises when the cats come back after their machines: 1 for the first two waves, 2 for
  // the next two, then 3, and 5 for the last.
  EXPECT_EQ(phases, "1122335");
  EXPECT_TRUE(Game::win);
}

// The seed settles the whole drill, so the message can name the command that plays a failed one
// again. An empty fault means that nothing went wrong.
TEST_F(BattleRules, AnybodyCanFightAnybody) {
  for (int seed = 1; seed <= 300; ++seed) {
    pilot::Drill battle = pilot::drill(std::uint64_t(seed));
    EXPECT_EQ(battle.fault, "") << "balance --random 1 " << seed << ": against" << battle.who;
  }
}

}  // namespace
