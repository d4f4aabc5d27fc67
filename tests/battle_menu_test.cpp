// Battles commanded by pointer alone, and how icons and tooltips answer a press.
#include "battle/ui/battle_menu.h"

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/target_mc.h"
#include "battle/ui/command_menu.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "in_battle.h"
#include "interface/gui.h"
#include "interface/panels.h"
#include "stage/stage.h"
#include "state/options.h"
#include "world/map_menu.h"

namespace {

// Plays battles by scripted presses on the battle menu and checks what they change in Battle, the
// heroes, the items and the equipment. begin sets up a battle and waits for the first hero; after
// a choice that takes the turn, nextTurn has to run before the next press, as the menu accepts
// commands only when a turn has started. Names like commandMenu.skill are paths of clips below
// battleMenu. The tests of icons and tooltips need no battle: they build on a page of their own
// and remove it at the end.
class BattleMenuTest : public InBattle {
 protected:
  void press(const std::string& thing) { run("press battleMenu." + thing); }
  // Against foes with a million health points and no strength.
  void begin(const std::string& party = "Vuza:12 Zari:12 Duzeror:12 Zeviz:12") {
    run("seed 3\nparty " + party + "\nbattle BushGreen:5 BirdMage:5\n");
    for (Foe* foe : Battle::foes) {
      // Current and maximum health are raised together, so the foes stand at full health. This
      // comes before nextTurn, as foes may act before the first hero does.
      foe->realHP = foe->maxHP = 1000000;
      foe->base[Stats::ATTACK] = foe->base[Stats::MAGIC_ATTACK] = 0;
    }
    nextTurn();
  }
  void nextTurn() {
    run("read");
    ASSERT_TRUE(Battle::menu && Battle::menu->turnStarted);
  }
  // Follows the turn: after nextTurn it may be someone else, while a reference taken earlier stays
  // with the old hero.
  static Player& hero() { return *Battle::currentPlayer; }
  static bool shown(const std::string& thing) {
    const stage::Clip* clip = stage::root().find("battleMenu." + thing);
    // A clip counts as shown only if all its parents are visible, too. For a clip that doesn't
    // exist the loop is skipped and the null pointer becomes false.
    for (const stage::Clip* one = clip; one; one = one->parent())
      if (!one->visible) return false;
    return clip;
  }
};

TEST_F(BattleMenuTest, ABattleByPointerAlone) {
  begin();
  // The numbers belong to the heroes and not to their order in the party: Vuza comes first and is
  // player4.
  Player &vuza = *Players::player4, &zari = *Players::player1, &duzeror = *Players::player2, &zeviz = *Players::player3;
  ASSERT_EQ(&hero(), &vuza);

  // A scanned foe has a bubble, which shows its statistics while the pointer is on it.
  EXPECT_FALSE(shown("infoFoe0"));
  Battle::foes[1]->nameless = true;
  Battle::menu->showInfoBubbles();
  EXPECT_TRUE(shown("infoFoe1")) << "nobody can scan what has no name";
  EXPECT_EQ(descriptionOf(Battle::foes[1]), "???");
  Battle::menu->hideInfoBubbles();
  Battle::foes[1]->nameless = false;
  // With this option the first foe, which had no bubble above, gets one without having been
  // scanned.
  Options::autoScan = true;
  run("right 500,500");
  Battle::menu->showInfoBubbles();
  press("infoFoe0");
  EXPECT_TRUE(shown("foeStats"));
  run("move 20,20");
  EXPECT_FALSE(shown("foeStats"));
  Options::autoScan = false;

  // The right button takes a skill back. It costs nothing until its target is chosen.
  const int magic = vuza.realMP, health = Battle::foes[1]->realHP;
  press("commandMenu.skill");
  press("skillMenuBig.piercingshot");
  EXPECT_FALSE(shown("commandMenu.attack"));
  run("right 500,500");
  EXPECT_TRUE(shown("commandMenu.attack"));
  EXPECT_EQ(vuza.realMP, magic);
  press("commandMenu.skill");
  press("skillMenuBig.piercingshot");
  press("onFoe1");
  // The 7 points are paid when the foe is pressed, before nextTurn lets the attack happen; the
  // damage can be seen only after it.
  EXPECT_EQ(vuza.realMP, magic - 7);
  nextTurn();
  EXPECT_LT(Battle::foes[1]->realHP, health);
  EXPECT_EQ(vuza.recentSkills.at(0), Spells::find("piercingshot"));

  // Food is used up when it is eaten.
  ASSERT_EQ(&hero(), &zari);
  const int kiwis = Items::find("kiwi")->quantity = 3;
  // With a single health point left, any healing shows.
  zari.realHP = 1;
  duzeror.slime = Player::SLIME_FORM;
  press("commandMenu.item");
  press("skillMenuHuge.kiwi");
  EXPECT_FALSE(shown("onDuzeror")) << "slimes don't eat";
  duzeror.slime = Player::HERO;
  EXPECT_EQ(Items::find("kiwi")->quantity, kiwis);
  press("onZari");
  // The kiwi is gone as soon as its eater is chosen, while the healing waits for the turn to be
  // played.
  EXPECT_EQ(Items::find("kiwi")->quantity, kiwis - 1);
  nextTurn();
  EXPECT_GT(zari.realHP, 1);

  // A summons costs summon points, which the party shares, and isn't listed among the recent skills.
  ASSERT_EQ(&hero(), &duzeror);
  Spell* dog = nullptr;
  // Takes the last summons that is owned. At least one has to be, as dog is used without a check.
  for (Spell* summon : Spells::summons)
    if (summon->owned) dog = summon;
  Battle::SP = 50;
  const int points = Battle::SP, recent = int(duzeror.recentSkills.size());
  press("commandMenu.summon");
  press("skillMenuBig." + std::string(dog->key));
  // A summons against one enemy waits for a foe to be pressed, any other for the mark that stands
  // for all.
  press(dog->target == Target::ONE_ENEMY ? "onFoe0" : "onAll");
  EXPECT_EQ(Battle::SP, points - int(dog->MP[0]));
  EXPECT_EQ(int(duzeror.recentSkills.size()), recent);
  nextTurn();

  // Next round: one turn is enough to change two pieces of equipment.
  ASSERT_EQ(&hero(), &vuza);
  // Looks for a hat that nobody wears, since choosing the one she has on would change nothing. The
  // list has empty places, so each entry is checked for null.
  Equip *bow = Equips::find("skyfeather"), *hat = nullptr, *oldHat = vuza.hat;
  for (Equip* one : Equips::FEMALE_HATS)
    if (one && !one->equipped()) hat = one;
  // Both pieces have to be owned before the equipment menu opens, so that it can offer them.
  bow->owned = hat->owned = true;
  press("commandMenu.equip");
  press("equipMenu.accept");
  EXPECT_TRUE(Battle::menu->turnStarted) << "nothing was changed yet";
  press("equipMenu." + std::string(vuza.weapon->key));
  press("equipMenu2.skyfeather");
  // Here the bow is the piece chosen so far, so its icon stands in the first list although Vuza
  // still wears her old weapon.
  press("equipMenu.skyfeather");
  press("equipMenu2." + std::string(vuza.weapon->key));
  press("equipMenu.accept");
  EXPECT_TRUE(Battle::menu->turnStarted) << "she wears what she wore before";
  press("equipMenu." + std::string(vuza.weapon->key));
  press("equipMenu2.skyfeather");
  press("equipMenu." + std::string(vuza.hat->key));
  run("right 500,300");  // back without a choice; the bow stays chosen
  press("equipMenu." + std::string(vuza.hat->key));
  press("equipMenu2." + std::string(hat->key));
  // Choices are only noted in the menu; hat and weapon change together when they are accepted.
  EXPECT_EQ(vuza.hat, oldHat);
  press("equipMenu.accept");
  EXPECT_EQ(vuza.weapon, bow);
  EXPECT_EQ(vuza.hat, hat);
  EXPECT_TRUE(vuza.turnTaken);
  EXPECT_TRUE(MapMenu::tipCompleteFlag[6]) << "nobody has to be told any more";
  nextTurn();

  // Heroes may act in another order.
  ASSERT_EQ(&hero(), &zari);
  // Zari passes her turn to Duzeror by a press on him; below, he hands it back with the skill from
  // the tactics list. Neither uses up a turn, so Zari can still act.
  press("swapDuzeror");
  nextTurn();
  EXPECT_EQ(&hero(), &duzeror);
  press("commandMenu.tactics");
  press("skillMenuSmall." + std::string(Spells::swap->key));
  press("onZari");
  nextTurn();
  ASSERT_EQ(&hero(), &zari);

  // The hero who stands by takes Duzeror's place, and can act in this round.
  press("commandMenu.tactics");
  press("skillMenuSmall." + std::string(Spells::standby->key));
  press("onDuzeror");
  nextTurn();
  EXPECT_EQ(Battle::standbyPlayer, &duzeror);
  // Duzeror had the third place, index 2. Zeviz now stands there, and Duzeror has become the one
  // who stands by.
  EXPECT_EQ(Battle::players[2], &zeviz);

  // Defending needs no target.
  Player& defender = hero();
  press("commandMenu.tactics");
  press("skillMenuSmall." + std::string(Spells::defend->key));
  EXPECT_TRUE(defender.has(Status::DEFEND));
  nextTurn();

  press("commandMenu.tactics");
  press("skillMenuSmall." + std::string(Spells::flee->key));
  press("onAll");
  // The battle is marked as ended at once, but the way back to the map takes some ticks. A flight
  // isn't a victory, and the menu is gone with the battle.
  EXPECT_TRUE(Battle::end);
  run("until Game.mode=map 300");
  EXPECT_FALSE(Game::win);
  EXPECT_FALSE(Battle::menu);
}

TEST_F(BattleMenuTest, ListsOfferWhatCanBeDone) {
  begin("Vuza:12");
  press("commandMenu.tactics");
  // Says no for a greyed icon and also for one that isn't in the list. The list has to be open
  // when this is asked.
  auto enabled = [](Spell* spell) {
    auto* icon = dynamic_cast<Icon*>(Battle::menu->find("skillMenuSmall." + std::string(spell->key)));
    return icon && !icon->disabled;
  };
  EXPECT_FALSE(enabled(Spells::standby)) << "nobody stands by";
  EXPECT_TRUE(enabled(Spells::flee));
  press("commandMenu.tactics");  // a second press closes the list
  EXPECT_FALSE(shown("skillMenuSmall"));
  // Set while the list is closed, because the icons are made anew when it opens.
  Game::fleeable = false;
  press("commandMenu.tactics");
  EXPECT_FALSE(enabled(Spells::flee));

  // "Attack" asks for the target at once, but with a full limit gauge for the kind of attack first.
  run("double battleMenu.commandMenu.attack");
  EXPECT_TRUE(shown("onFoe0")) << "a second press must not cancel it";
  press("commandMenu.cancel");
  // A limit skill has to be learnt, level 1, and the gauge has to be full, 100; then "Attack"
  // opens a list with it and doesn't ask for a foe yet.
  hero().skillsLimit[1]->level = 1;
  hero().limit = 100;
  press("commandMenu.attack");
  EXPECT_FALSE(shown("onFoe0"));
  press("skillMenuSmall." + std::string(hero().skillsLimit[1]->key));
  EXPECT_TRUE(shown("onAll"));
  run("right 20,20");

  // Coffee only wakes sleepers.
  Items::find("coffee")->quantity = 1;
  press("commandMenu.item");
  press("skillMenuHuge.coffee");
  EXPECT_EQ(static_cast<CommandMenu&>(*Battle::menu->find("commandMenu")).why, "Everyone's awake.");
  press("commandMenu.cancel");

  hero().status[Status::SYPHON] = 1;
  press("commandMenu.skill");
  const int before = hero().realMP;
  press("skillMenuBig.piercingshot");
  // While a target is being chosen, "Attack" is hidden; that it is still shown means the press on
  // the skill led nowhere.
  EXPECT_TRUE(shown("commandMenu.attack")) << "a sealed skill can't be chosen";
  EXPECT_EQ(hero().realMP, before);
}

TEST_F(BattleMenuTest, ExactlyEnoughIsEnough) {
  begin("Vuza:12");
  Player& vuza = hero();
  Spell* dog = *std::find_if(Spells::summons.begin(), Spells::summons.end(), [](auto* one) { return one->owned; });
  struct {
    const char* menu;
    std::string skill;
    int& points;
    int cost;
  } cases[] = {{"skill", "piercingshot", vuza.realMP, 7},
               {"summon", std::string(dog->key), Battle::SP, int(dog->MP[0])}};
  // points refers to the hero's magic or the party's summon points themselves, so setting it
  // changes the battle. For a cost of 7 the skill is refused with 6 points and accepted with 7,
  // which leaves 0.
  for (auto& [menu, skill, points, cost] : cases) {
    for (int missing : {1, 0}) {
      points = cost - missing;
      press("commandMenu." + std::string(menu));
      press("skillMenuBig." + skill);
      EXPECT_EQ(shown("commandMenu.cancel"), !missing) << skill << " with " << points;
      // A refused skill leaves its list open, so the right button closes it before the second try.
      if (missing) run("right 500,300");
    }
    press(shown("onFoe0") ? "onFoe0" : "onAll");
    // Checked before nextTurn, so nothing that happens during the turn can change the sum.
    EXPECT_EQ(points, 0) << skill;
    nextTurn();
  }
}

// A sleeping hero lies beside his place; a press on his face chooses him, too.
TEST_F(BattleMenuTest, ASleeperIsWokenByAPressOnHisFace) {
  begin("Vuza:12 Duzeror:12");
  Player& duzeror = *Players::player2;
  duzeror.dead = true;
  duzeror.realHP = 0;
  Items::find("coffee")->quantity = 1;
  press("commandMenu.item");
  press("skillMenuHuge.coffee");
  // A point beside the mark, in the mark's own coordinates. It is turned into canvas coordinates
  // because the script presses there, and given as numbers because a press by name would aim at
  // the mark.
  const stage::Point face = Battle::menu->find("onDuzeror")->toCanvas({-55, 15});
  run("press " + std::to_string(face.x) + ',' + std::to_string(face.y));
  nextTurn();
  EXPECT_FALSE(duzeror.dead);
}

// A large foe is wider than its mark.
TEST_F(BattleMenuTest, AFoeIsNamedByAPressAnywhereOnItsBody) {
  run("seed 3\nparty Vuza:12\nbattle SlimeGreen:5 GolemIce:5\nread\npress battleMenu.commandMenu.attack");
  const stage::Box body = Battle::foes[1]->graphic->seenBox();
  // High on the right side of the body: on one 200 wide and 100 high, 170 from the left and 40
  // from the top.
  const stage::Point shoulder = Battle::menu->toCanvas({body.x + 0.85 * body.width, body.y + 0.4 * body.height});
  run("press " + std::to_string(shoulder.x) + ',' + std::to_string(shoulder.y));
  EXPECT_EQ(Battle::selectedTarget, Battle::foes[1]);
}

TEST_F(BattleMenuTest, OfTwoFoesThatOverlapAPressNamesTheOneInFront) {
  run("party Vuza:12\nbattle CatGodA:5 CatGodB:5\nread\npress battleMenu.commandMenu.attack");
  const stage::Box back = Battle::foes[0]->graphic->seenBox(), front = Battle::foes[1]->graphic->seenBox();
  // The x is taken from the foe behind, near its right edge, and the y from the one in front, so
  // that the point lies where both bodies overlap.
  const stage::Point face = Battle::menu->toCanvas({back.x + 0.9 * back.width, front.y + 0.3 * front.height});
  run("press " + std::to_string(face.x) + ',' + std::to_string(face.y));
  EXPECT_EQ(Battle::selectedTarget, Battle::foes[1]);
}

// A press on one member of a group chooses the whole group.
TEST_F(BattleMenuTest, AGroupIsNamedByAnyOfIt) {
  for (int foe : {0, 1}) {
    // A new battle for each foe, since the first choice has already used the turn.
    begin("Zari:12");
    Spells::find("windslash")->level = 1;
    press("commandMenu.skill");
    press("skillMenuBig.windslash");
    const TargetMC& body = *Battle::foes[std::size_t(foe)]->graphic;
    const stage::Point there = Battle::menu->toCanvas({body.getX(2), body.getY(2)});
    run("press " + std::to_string(there.x) + "," + std::to_string(there.y));
    // The turn is given, so the press was accepted; no single target is noted, because the skill
    // goes to the group.
    EXPECT_FALSE(Battle::menu->turnStarted) << foe;
    EXPECT_EQ(Battle::selectedTarget, nullptr);
  }
}

TEST_F(BattleMenuTest, IconsTellAShortPressFromALongOne) {
  auto& page = stage::root().make<stage::Clip>("page");
  int chosen = 0;
  auto count = [&](const Thing&) { ++chosen; };
  Spell* spell = Spells::find("fireball");
  Icon& icon = GUI::createIcon(page, spell, count, {.x = 100, .y = 40});
  // The frame tells which kind of tooltip is open; 0 stands for none.
  auto open = [] { return GUI::tooltip ? GUI::tooltip->frame() : 0; };
  run("press page.fireball");
  EXPECT_EQ(chosen, 1);
  EXPECT_EQ(open(), 0);
  // Held for 12 ticks, the icon explains itself and isn't chosen, so the count stays at 1.
  run("hold page.fireball 12");
  EXPECT_EQ(chosen, 1);
  EXPECT_EQ(open(), int(Tooltip::SPELL));
  run("move 5,5");
  EXPECT_EQ(open(), 0);
  // With nothing to choose, even a short press opens the tooltip.
  icon.onChoose = nullptr;
  run("press page.fireball");
  EXPECT_EQ(open(), int(Tooltip::SPELL));
  icon.remove();
  EXPECT_EQ(open(), 0) << "a tooltip goes with its icon";

  // Some greyed icons can still be chosen, depending on their mode and tag and on whether this is the map.
  struct Case {
    Icon::Mode mode;
    int tag;
    bool map, can;
  };
  for (auto [mode, tag, map, can] :
       {Case{Icon::EQUIP, -1, true, true}, Case{Icon::EQUIP, -1, false, false},
        Case{Icon::EQUIP, Icon::IN_EQUIP_LIST, true, false}, Case{Icon::EQUIP, Icon::IN_SHOP, true, false},
        Case{Icon::SKILL, Icon::ON_SKILL_PAGE, true, true}, Case{Icon::SKILL, -1, true, false}}) {
    // The mode is set before the icon is made and chosen. choose is called directly, so that only
    // the rule for greyed icons decides and not the length of a press.
    Game::mode = map ? Game::MAP : Game::BATTLE;
    chosen = 0;
    Thing thing = mode == Icon::EQUIP ? Thing(Equips::find("fairybow")) : Thing(spell);
    GUI::createIcon(page, thing, count, {.enabled = false, .mode = mode, .param = tag}).choose();
    EXPECT_EQ(chosen, int(can)) << mode << ' ' << tag << ' ' << map;
  }
  page.remove();
}

TEST_F(BattleMenuTest, NumbersInTheCornerOfIcons) {
  auto& page = stage::root().make<stage::Clip>("page");
  Item* kiwi = Items::find("kiwi");
  Equip* bow = Equips::find("fairybow");
  bow->level = 3;
  auto number = [&](Thing thing, Icon::Mode mode, int given = 0) {
    return GUI::createIcon(page, std::move(thing), {}, {.mode = mode, .number = given}).number;
  };
  kiwi->quantity = 1;
  // A single item needs no number, but none at all is written as 0.
  EXPECT_EQ(number(kiwi, Icon::ITEM), "");
  kiwi->quantity = 0;
  EXPECT_EQ(number(kiwi, Icon::ITEM), "0");
  EXPECT_EQ(number(kiwi, Icon::DROP, 4), "4");
  EXPECT_EQ(number(bow, Icon::EQUIP), "Lv3");
  EXPECT_EQ(number(Equips::empty, Icon::EQUIP), "");
  EXPECT_EQ(number(Players::player1->skillsLimit[0], Icon::SKILL), "");
  // This text is shared by all icons and takes the place of their own number, so it has to be
  // cleared again or later icons would show it.
  Icon::text = "1/3";
  EXPECT_EQ(number(kiwi, Icon::ITEM), "1/3");
  Icon::text.clear();
  page.remove();
}

TEST_F(BattleMenuTest, GridsKeepTheirHoles) {
  auto& page = stage::root().make<stage::Clip>("page");
  std::vector<Icon*> icons;
  for (int tag : {-1, 0, 7, -1, -1, -1, -1}) {  // 0 for a hole
    icons.push_back(nullptr);
    if (tag) icons.back() = &GUI::createIcon(page, Items::find("kiwi"), {}, {.mode = Icon::ITEM, .param = tag});
  }
  // Empties the list of placed icons first. Those just made aren't affected: removeIcons reaches
  // them only after createIconMatrix has placed them, as the counts below show.
  GUI::removeIcons();
  GUI::createIconMatrix(icons, 3, 0, 0, 1, -1);
  // In rows of three, index 2 is the third in its row and index 6 begins the third row. If the
  // hole at index 1 were closed up, both would move one place forward.
  EXPECT_EQ(icons[2]->x, 102);
  EXPECT_EQ(icons[6]->y, 100);
  GUI::removeIcons(7);
  // Six icons were made for seven places; the one with tag 7 goes first and the other five with
  // the call without a tag.
  EXPECT_EQ(page.children().size(), 5u);
  GUI::removeIcons();
  EXPECT_EQ(page.children().size(), 0u);
  page.remove();
}

TEST_F(BattleMenuTest, NumbersAreWrittenAsPeopleWriteThem) {
  // Seconds are dropped, not rounded, and hours run on past a day: 3725 seconds are 1 hour, 2
  // minutes and 5 seconds, so 01:02, and 360000 give 100:00.
  for (auto [seconds, text] : {std::pair{3725, "01:02"}, {59, "00:00"}, {360000, "100:00"}, {25500, "07:05"}})
    EXPECT_EQ(GUI::formatTime(seconds), text);
  // The minus sign isn't counted as a digit when the thousands are split off, or -250 would get a
  // comma behind its sign.
  for (auto [sum, text] : {std::pair{0, "0"},
                           {999, "999"},
                           {1000, "1,000"},
                           {-250, "-250"},
                           {123456, "123,456"},
                           {-123456, "-123,456"},
                           {1234567, "1,234,567"}})
    EXPECT_EQ(GUI::formatSum(sum), text);
  setLanguage(GERMAN);
  EXPECT_EQ(GUI::formatSum(123456), "123.456");
  // The second argument is the number of decimals; in German the point separates thousands and the
  // comma the decimals.
  EXPECT_EQ(GUI::formatSum(123456.5, 1), "123.456,5");
}

TEST_F(BattleMenuTest, TooltipsTellTheTruth) {
  auto& page = stage::root().make<stage::Clip>("page");
  // Gives the text of one label of a new tooltip, or "-" if it has no such label. The tick lets
  // the tooltip take shape before it is searched.
  auto words = [&](Thing thing, int kind, const char* part) {
    GUI::showTooltip(page, 100, 100, std::move(thing), kind);
    stage::tick();
    auto* label = dynamic_cast<kit::Label*>(GUI::tooltip->find(part));
    return label ? label->text : "-";
  };
  Player& zari = *Players::player1;
  Battle::currentPlayer = &zari;
  Spell* spell = Spells::find("cataclysm");
  // The spell costs 18. With exactly 18 points the cost stands in the label mp, with 17 in mp2
  // instead, so only one of the two exists.
  zari.realMP = 18;
  EXPECT_EQ(words(spell, Tooltip::DEFAULT, "mp"), "18");
  zari.realMP = 17;
  EXPECT_EQ(words(spell, Tooltip::DEFAULT, "mp"), "-");
  EXPECT_EQ(words(spell, Tooltip::DEFAULT, "mp2"), "18");
  // A plain attack has the weapon's element, to the weapon's degree.
  zari.weapon = Equips::find("magmahammer");
  EXPECT_EQ(words(zari.skillsLimit[0], Tooltip::SPELL, "degree"), std::to_string(zari.weapon->elementDegree) + "%");
  EXPECT_EQ(words(Spells::find("heal"), Tooltip::SPELL, "power"), "22");
  EXPECT_EQ(words(&zari, Tooltip::NAME, "title"), "Zari Lv 1");
  EXPECT_EQ(words(Foes::find("BatFluffy"), Tooltip::FOE_RIGHT, "title"), "Fluffy Bat");
  Equip* helmet = Equips::find("vikinghelmet");
  EXPECT_EQ(words(helmet, Tooltip::EQUIP, "defence"), "+5%");
  // Losses have a label of their own, with a 2 at the end of its name, and a value that doesn't
  // change has none.
  EXPECT_EQ(words(helmet, Tooltip::EQUIP, "magicAttack2"), "-20%");
  EXPECT_EQ(words(helmet, Tooltip::EQUIP, "attack"), "-");
  // It was set by hand without a battle, so it is cleared by hand.
  Battle::currentPlayer = nullptr;

  // Tooltips stay on the canvas in every language.
  for (int language = 0; language < LANGUAGES; ++language) {
    setLanguage(language);
    // Points beyond the canvas or near its edge, where a tooltip has to be moved inwards. Every
    // language is tried because its words have other lengths; checked is the origin of each part,
    // not its far end.
    for (stage::Point at : {stage::Point{-140, -20}, {840, 520}, {300, 520}})
      for (Equip* piece : {Equips::find("dragonclaw"), Equips::find("flameheart")}) {
        GUI::showTooltip(page, at.x, at.y, piece, Tooltip::EQUIP);
        stage::tick();
        for (auto& child : GUI::tooltip->children()) {
          stage::Point corner = child->toCanvas({0, 0});
          EXPECT_TRUE(corner.x > 0 && corner.y > 0 && corner.x < stage::canvasWidth && corner.y < stage::canvasHeight)
              << piece->key << " in language " << language;
        }
      }
  }
  page.remove();
}

}  // namespace
