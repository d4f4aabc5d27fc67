// Every page of the field menu, used by pointer alone. Money, statistics, materials and points have to be exact after
// each press.
#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "battle/player.h"
#include "data/equips.h"
#include "data/foe_kinds.h"
#include "data/items.h"
#include "data/medals.h"
#include "data/spells.h"
#include "interface/gui.h"
#include "menus/hero_page.h"
#include "pilot/pilot.h"
#include "save/save_data.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/events.h"
#include "state/game.h"
#include "state/options.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"

namespace {

class Menus : public testing::Test {
 protected:
  void SetUp() override { setLanguage(ENGLISH); }
  void TearDown() override {
    stage::clear();
    Screens::clear();
  }

  void begin(const std::string& party = "Vuza:12 Zari:12 Duzeror:12 Zeviz:12") {
    std::string rows;
    for (int i = 0; i < 10; ++i) rows += "..............\n";
    Screens::put(13, "area: town1\ntheme: town\nmusic: SILENCE\nplace: 1 6\n\n" + rows);
    play("seed 1\nparty " + party + "\nmap 13 5 5");
    Game::skipAutosave = true;
    for (Player* hero : Players::PLAYERS)
      for (Equip* worn : hero->worn()) worn->owned = true;
  }
  void play(const std::string& script) {
    pilot::Pilot player;
    ASSERT_TRUE(player.run(script)) << player.error;
  }
  // Presses these things one after the other.
  void press(const std::string& things) {
    std::istringstream all(things);
    for (std::string thing; all >> thing;) play("press " + thing);
  }
  static MapMenu& menu() { return Game::maps->menu; }
  static bool shown(const std::string& thing) {
    const stage::Clip* page = menu().openPage();
    const stage::Clip* clip = page ? page->find(thing) : nullptr;
    return clip && clip->visible;
  }
  static Item& item(const char* key) { return *Items::find(key); }
  static Equip& piece(const char* key) { return *Equips::find(key); }
  static Spell& skill(const char* key) { return *Spells::find(key); }

  // Everything that a page could change.
  static std::vector<double> possessions() {
    std::vector<double> all{double(SaveData::money)};
    for (Item* one : Items::ALL_ITEMS)
      if (one) all.push_back(one->quantity);
    for (Equip* one : Equips::ALL_EQUIPS)
      if (one) all.push_back(one->owned * 10 + one->level);
    for (Spell* one : Spells::ALL_SPELLS) all.push_back(one->level);
    for (Player* hero : Players::PLAYERS) {
      all.insert(all.end(), {double(hero->AP), double(hero->realHP), double(hero->realMP)});
      for (Equip* worn : hero->worn()) all.push_back(worn->ID);
      for (double bonus : hero->bonus) all.push_back(bonus);
    }
    for (Player* hero : Game::party) all.push_back(hero->playerNo);
    return all;
  }
};

constexpr const char* BUTTONS[] = {"items",  "skills",  "stats", "equips", "forge",   "players",
                                   "medals", "minimap", "goals", "save",   "options", "quit"};

TEST_F(Menus, EveryButtonOpensItsPageAndEveryWayBackClosesIt) {
  begin();
  for (const char* name : BUTTONS) {
    press(name);
    EXPECT_EQ(menu().currentMenu, name);
    EXPECT_TRUE(menu().openPage()) << name;
    press(name);
    EXPECT_EQ(menu().currentMenu, "");
    EXPECT_FALSE(menu().openPage()) << name;
    for (const char* way : {"key escape", "right 350,200", "press page.back"}) {
      if (std::string(name) == "quit" && way[0] == 'p') continue;
      press(name);
      play(way);
      EXPECT_FALSE(menu().openPage()) << name << ": " << way;
    }
  }
  press("items skills");  // from one page to another
  EXPECT_EQ(menu().currentMenu, "skills");
  press("quit b2");
  EXPECT_EQ(menu().currentMenu, "");
  press("quit b1");
  EXPECT_FALSE(Game::maps);
  EXPECT_EQ(Game::mode, Game::MAIN_MENU);
}

TEST_F(Menus, WhatIsWornIsComparedFirstAndNeverWornTwice) {
  begin();
  Player &zari = *Players::player1, &vuza = *Players::player4;
  Equip &old = *zari.weapon, &claw = piece("dragonclaw"), &badge = piece("heartpin");
  claw.owned = badge.owned = true;
  claw.level = 3;
  const auto before = possessions();
  press("equips playerSelect.p1 slot1");
  EXPECT_FALSE(shown("slot1"));
  play("move equipList.dragonclaw\nwait 2");
  auto& sheet = *dynamic_cast<HeroPanel*>(menu().openPage()->find("sheet"));
  std::array<std::string, 8> told = sheet.comparison;
  std::array<double, 8> values{};
  for (Stats::Id id : Stats::STATS) values[std::size_t(id)] = std::floor(zari.getStat(id));
  EXPECT_NE(told[Stats::ATTACK], "");
  EXPECT_EQ(zari.weapon, &old);

  // Leaving now changes nothing.
  play("key escape");
  EXPECT_EQ(possessions(), before);
  press("equips playerSelect.p1 slot1 equipList.dragonclaw");
  EXPECT_EQ(zari.weapon, &claw);
  for (Stats::Id id : Stats::STATS) {
    const int change = int(std::floor(zari.getStat(id)) - values[std::size_t(id)]);
    EXPECT_EQ(told[std::size_t(id)], change == 0 ? "" : (change > 0 ? "+" : "") + std::to_string(change)) << int(id);
  }
  EXPECT_LE(zari.realHP, zari.maxHP);

  // A worn flair can't be put on by another hero, nor in the same hero's second slot.
  press("slot4 equipList2.heartpin slot5 equipList2.heartpin");
  EXPECT_FALSE(shown("graphic")) << "the weapon looks out from behind the list";
  EXPECT_EQ(zari.flair1, &badge);
  EXPECT_NE(zari.flair2, &badge);
  press("playerSelect.p4 slot4 equipList2.heartpin");
  EXPECT_NE(vuza.flair1, &badge);
  press("playerSelect.p1 slot4 equipList2.remove");
  EXPECT_EQ(zari.flair1, Equips::empty);
  press("playerSelect.p4 slot4 equipList2.heartpin");
  EXPECT_EQ(vuza.flair1, &badge);
}

TEST_F(Menus, ForgingTakesItsMaterialsUpToTheTop) {
  begin();
  Equip& sword = *Players::player1->weapon;
  for (Item* material : Items::CRAFT_LIST) material->quantity = 50;
  const auto need = sword.materials;
  press("forge forgeSelect.p0 content." + std::string(sword.key));
  for (int level = 1; level < Equip::MAX_LEVEL; ++level) {
    std::map<Item*, int> left;
    for (auto& [material, count] : need[std::size_t(level - 1)]) left[material] = material->quantity - count;
    // With too little of one material nothing is taken.
    Item& last = *need[std::size_t(level - 1)].back().item;
    const int held = std::exchange(last.quantity, 0);
    auto before = possessions();
    press("upgrade");
    EXPECT_EQ(possessions(), before);
    last.quantity = held;
    press("upgrade");
    EXPECT_EQ(sword.level, level + 1);
    for (auto& [material, quantity] : left) EXPECT_EQ(material->quantity, quantity) << material->key;
  }
  EXPECT_TRUE(Medals::find("blacksmith")->unlocked);
  EXPECT_FALSE(shown("upgrade")) << "it can't get any better";
  press("content." + std::string(sword.key));
  EXPECT_FALSE(shown("upgrade"));

  // A button beside the worn piece leads to the forge, and "Back" leads the whole way back.
  press("players card1.equips f1");
  EXPECT_EQ(menu().currentMenu, "forge");
  EXPECT_TRUE(shown("upgrade"));
  press("page.back");
  EXPECT_TRUE(shown("slot1")) << "the page of the same hero";
  play("wait 14\npress page.back\nwait 14");
  EXPECT_EQ(menu().currentMenu, "players");
  press("page.back");
  EXPECT_EQ(menu().currentMenu, "");
  press("equips playerSelect.p1 f1");  // this one can't be improved any more
  EXPECT_EQ(menu().currentMenu, "equips");
}

TEST_F(Menus, SkillsCostPointsAndGiveThemBack) {
  begin();
  Player &duzeror = *Players::player2, &zari = *Players::player1;
  Spell& fire = *duzeror.skillsMain[0];
  fire.level = 0;
  duzeror.AP = fire.AP[0] + fire.AP[1] - 1;
  press("skills playerSelect.p2 skills." + std::string(fire.key) + " learn");
  EXPECT_EQ(fire.level, 1);
  EXPECT_EQ(duzeror.AP, fire.AP[1] - 1);
  EXPECT_FALSE(shown("learn")) << "one point short";
  EXPECT_FALSE(shown("forget")) << "own skills stay";
  duzeror.AP = fire.AP[1];
  press("skills." + std::string(fire.key) + " learn");
  EXPECT_EQ(fire.level, 2);
  EXPECT_EQ(duzeror.AP, 0);

  // The first bonus skill was free, but forgetting it gives its price back. No two heroes can hold the same one.
  Spell& heal = skill("heal");
  heal.owned = true;
  const int others = Spells::countBonusSkills(duzeror);
  press("p2 skills.heal");
  EXPECT_TRUE(shown("forget"));
  press("forget");
  EXPECT_EQ(heal.level, 0);
  EXPECT_EQ(duzeror.AP, heal.AP[0]);
  EXPECT_EQ(Spells::countBonusSkills(duzeror), others - 1);
  press("learn");
  EXPECT_EQ(heal.level, 1);
  EXPECT_EQ(duzeror.AP, 0);
  zari.AP = 100000;
  Spells::learnAllSkills = true;
  press("playerSelect.p1 skills.heal");
  EXPECT_FALSE(shown("learn"));
  EXPECT_FALSE(shown("forget"));
  press("pageb");
  EXPECT_EQ(menu().prevSkillpage, 3);

  // Nobody holds more than 21, but limit breaks don't count.
  press("p2");
  for (Spell* one : Spells::BONUS_SKILLS)
    if (Spells::countBonusSkills(zari) < 21 && !one->limitType() && !Spells::inUseBy(*one)) {
      one->level = 1;
      Spells::learnBonusSpell(zari, *one);
    }
  press("playerSelect.p1");
  for (Spell* one : Spells::getBonusSkills(zari))
    if (!one->level && !one->limitType() && one->owned && shown("skills." + std::string(one->key))) {
      press("skills." + std::string(one->key));
      EXPECT_FALSE(shown("learn")) << one->key;
      break;
    }
  Spells::learnAllSkills = false;
}

TEST_F(Menus, FoodIsEatenByWhoeverNeedsIt) {
  begin();
  Player &zari = *Players::player1, &vuza = *Players::player4;
  for (const char* food : {"kiwi", "cherry", "ham", "honeycomb", "beer"}) item(food).quantity = 3;
  press("items itemsSelect.p0 content.kiwi p5");
  EXPECT_EQ(item("kiwi").quantity, 3) << "he isn't hungry";
  zari.realHP = 1;
  press("p5");
  EXPECT_EQ(item("kiwi").quantity, 2);
  EXPECT_EQ(zari.realHP, std::min(zari.maxHP, 1 + item("kiwi").power));
  EXPECT_FALSE(shown("p9")) << "a kiwi is for one";
  zari.realHP = vuza.realHP = 1;
  press("content.cherry p9");
  EXPECT_EQ(item("cherry").quantity, 2);
  EXPECT_EQ(zari.realHP, std::min(zari.maxHP, 1 + item("cherry").power));
  EXPECT_EQ(vuza.realHP, std::min(vuza.maxHP, 1 + item("cherry").power));
  zari.realHP = 1;
  press("content.beer p5");
  EXPECT_EQ(item("beer").quantity, 3) << "only in battle";

  // Food with a lasting effect adds up, and one press takes it all back.
  const double attack = zari.getStat(Stats::ATTACK);
  const int health = zari.maxHP;
  press("itemsSelect.p1 content.ham p1 p1 content.honeycomb p1");
  EXPECT_EQ(item("ham").quantity, 1);
  EXPECT_EQ(zari.bonus[Stats::ATTACK], 104);
  EXPECT_DOUBLE_EQ(zari.getStat(Stats::ATTACK), attack * 1.04);
  EXPECT_NEAR(zari.maxHP, health * 1.02, 1);
  zari.realHP = zari.maxHP;
  EXPECT_FALSE(shown("reset1")) << "the next press is meant to feed";
  press("content.honeycomb reset1");
  EXPECT_EQ(item("ham").quantity, 3);
  EXPECT_EQ(item("honeycomb").quantity, 3);
  EXPECT_EQ(zari.bonus[Stats::ATTACK], 100);
  EXPECT_EQ(zari.maxHP, health);
  EXPECT_EQ(zari.realHP, health);
  // After the last one a further press does nothing.
  item("ham").quantity = 1;
  press("itemsSelect.p1 content.ham p1 p1");
  EXPECT_EQ(item("ham").quantity, 0);
  EXPECT_EQ(zari.bonus[Stats::ATTACK], 102);
}

TEST_F(Menus, ShopsCountEveryCoin) {
  begin();
  Item &kiwi = item("kiwi"), &ham = item("ham");
  kiwi.quantity = 0;
  SaveData::money = kiwi.cost * 14 + kiwi.cost - 1;
  auto enter = [&](const char* shop, const char* tab) {
    menu().showShop(shop);
    press(tab);
  };
  // What the shelf says that one piece costs.
  auto label = [](const std::string& thing) {
    return std::stoi(static_cast<const Icon*>(menu().openPage()->find("shelf." + thing))->number);
  };
  enter("FOOD_SHOP", "page.buy");
  EXPECT_EQ(label("kiwi"), kiwi.cost);
  press("shelf.kiwi add10 add10 buyItem");  // there is money for 14
  EXPECT_EQ(kiwi.quantity, 14);
  EXPECT_EQ(SaveData::money, kiwi.cost - 1);
  press("shelf.kiwi");
  EXPECT_FALSE(shown("buyItem")) << "too dear now";
  press("sell shelf.kiwi add10 add10 sub1 cancel");
  EXPECT_EQ(kiwi.quantity, 14);
  press("shelf.kiwi max sub10 add1 sellItem");
  EXPECT_EQ(kiwi.quantity, 9);
  EXPECT_EQ(SaveData::money, kiwi.cost - 1 + kiwi.cost * 5 / 2);
  SaveData::money = SaveData::moneyMax - 1;
  press("shelf.kiwi sellItem");
  EXPECT_EQ(SaveData::money, SaveData::moneyMax);

  // Rare food doubles its price with each purchase.
  SaveData::money = ham.cost * 3;
  const int hams = ham.quantity;
  enter("RARE_FOOD_SHOP", "page.buy");
  EXPECT_EQ(label("ham"), ham.cost);
  press("shelf.ham buyItem");
  EXPECT_EQ(SaveData::money, ham.cost * 2);
  EXPECT_EQ(label("ham"), ham.cost * 2);
  press("shelf.ham buyItem");
  EXPECT_EQ(SaveData::money, 0);
  EXPECT_EQ(ham.quantity, hams + 2);
  EXPECT_EQ(ham.price(), ham.cost * 4);

  // Equipment is sold once.
  SaveData::money = 999999;
  for (Equip* one : Equips::EQUIP_SHOP_1) {
    one->owned = false;
    const int before = SaveData::money;
    enter("EQUIP_SHOP_1", "page.buy");
    EXPECT_EQ(label(std::string(one->key)), one->cost);
    press("shelf." + std::string(one->key) + " buyItem");
    EXPECT_TRUE(one->owned);
    EXPECT_EQ(SaveData::money, before - one->cost);
    EXPECT_FALSE(shown("shelf." + std::string(one->key)));
  }
  EXPECT_TRUE(Medals::find("bestcustomer")->unlocked);
}

TEST_F(Menus, CardsChangePlacesByPressingTwiceOrDragging) {
  begin();
  Player &vuza = *Players::player4, &zari = *Players::player1, &duzeror = *Players::player2, &zeviz = *Players::player3;
  ASSERT_EQ(Game::party, (std::vector<Player*>{&vuza, &zari, &duzeror, &zeviz}));
  press("players card1.move");
  play("move 700,360");
  play("press 700,360");
  EXPECT_EQ(Game::party, (std::vector<Player*>{&zeviz, &zari, &duzeror, &vuza}));
  play("drag card2.move 320,130");
  EXPECT_EQ(Game::party, (std::vector<Player*>{&zari, &zeviz, &duzeror, &vuza}));
  press("card3.move");  // picked up, but not put down
  play("move 300,100\nkey escape");
  EXPECT_EQ(Game::party, (std::vector<Player*>{&zari, &zeviz, &duzeror, &vuza}));
  press("players card2.skills");
  EXPECT_EQ(menu().currentMenu, "skills");
  EXPECT_EQ(menu().prevPlayer, &zeviz);
  press("players card4.food");
  EXPECT_TRUE(shown("p9") || shown("p5"));
}

TEST_F(Menus, TheWholeBestiaryCanBeRead) {
  begin();
  Debug::bestiary = true;
  press("goals");
  for (int page = 0; page < 3; ++page) {
    press("goalsSelect.p1");
    EXPECT_EQ(menu().bpage, page);
    stage::Canvas canvas;
    stage::draw(canvas);  // a missing picture would be logged
    for (int i = page * Foes::PAGE; i < std::min((page + 1) * Foes::PAGE, int(Foes::FOES.size())); ++i) {
      press("content." + std::string(Foes::FOES[std::size_t(i)]->name.text()));
      EXPECT_TRUE(shown("graphic"));
      press("goalsSelect.p1");
    }
    press("next");
    press("goalsSelect.p0");
  }
  press("goalsSelect.p1");
  EXPECT_EQ(menu().bpage, 0);
  Debug::bestiary = false;
}

// A scene that is renamed or moved must not leave its part of the story without a line.
TEST_F(Menus, TheQuestsSayHowTheStoryGoesOn) {
  struct Part {
    int screen;
    const char* event = "";
    std::vector<int> filled{};  // pedestals
    const char* item = "";
    const char* played = "";
  };
  const Part parts[] = {{13},
                        {33, "OAK_DEFEATED"},
                        {45, "GOLEM_DEFEATED"},
                        {56},
                        {66, "", {}, "battery"},  // the supervisor's door needs one more
                        {66, "", {660}},          // there are enough
                        {66, "", {662, 664}},     // it is open
                        {68, "PRAETORIAN_DEFEATED"},
                        {68, "", {}, "hammer"},
                        {90, "", {}, "", "map 33 4 6\nread\nwalk 2 6\nwait 40"},  // the boulder is smashed
                        {74, "CREEPER_DEFEATED"},
                        {106},
                        {106, "", {}, "stepladder"},
                        {117, "", {}, "orb"},  // the same with the temple's door and its orbs
                        {117, "", {1170}},
                        {117, "", {1171}},
                        {110},
                        {95}};
  play("party Vuza:12");
  std::set<std::string> lines;
  auto tellsNews = [&](int screen) {
    play("map " + std::to_string(screen) + "\nread");
    press("goals goalsSelect.p0");
    auto* line = dynamic_cast<const kit::Label*>(menu().openPage()->find("hint"));
    return line && lines.insert(line->text).second;
  };
  for (auto& [screen, event, filled, item, played] : parts) {
    if (*event) Events::happen(event);
    if (*item) Items::find(item)->quantity = 1;
    for (int id : filled) FieldState::switchData[id] = true;
    if (*played) play(played);
    EXPECT_TRUE(tellsNews(screen)) << "on screen " << screen;
  }
  SaveData::questNo = 2;
  EXPECT_TRUE(tellsNews(95)) << "the last line names a level, which is another one in each round";
  FieldState::sceneData[106].clear();
  lines.erase(text("goals.creeperDefeated"));
  EXPECT_TRUE(tellsNews(95)) << "who comes to the temple by its back way is still sent to the last stone";
}

TEST_F(Menus, TheMapShowsWhereOneWas) {
  begin();
  std::string rows;
  for (int i = 0; i < 10; ++i) rows += "..............\n";
  Screens::put(14, "name: map.jungle\nplace: 2 6\narea: town1\ntheme: town\nmusic: SILENCE\n\n" + rows);
  play("walk 13 4\nwait 40");
  press("minimap");
  std::string known;
  for (auto& clip : menu().openPage()->find("tile0_0")->parent()->children())
    if (clip->name.starts_with("tile") && clip->frame() > 1) known += clip->name + ' ';
  EXPECT_EQ(known, "tile1_6 tile2_6 ");
  play("move tile2_6\nwait 2");
  ASSERT_TRUE(GUI::tooltip);
  EXPECT_TRUE(nameOf(GUI::tooltip->data).starts_with(text("map.jungle"))) << nameOf(GUI::tooltip->data);
  play("move tile3_6\nwait 2");
  EXPECT_FALSE(GUI::tooltip) << "of a screen where one never was";
}

// Both buttons lead to a page that has something with a tooltip at their place.
TEST_F(Menus, APageOpensWithoutATooltip) {
  begin();
  for (const char* button : {"card1.equips", "card2.skills"}) {
    press(std::string("players ") + button);
    const stage::Point at = stage::pointer();
    auto move = [&](int by) { play("move " + std::to_string(at.x + by) + "," + std::to_string(at.y) + "\nwait 12"); };
    play("wait 12");
    EXPECT_FALSE(GUI::tooltip) << button;
    move(2);
    EXPECT_FALSE(GUI::tooltip) << button << ": a hand trembles when it presses";
    move(6);
    EXPECT_TRUE(GUI::tooltip) << button;
  }
  press("items itemsSelect.p0");
  play("move content.kiwi\nwait 12");
  for (auto kind : {stage::Input::press, stage::Input::release}) stage::input({kind, stage::pointer()});
  play("wait 12");
  EXPECT_FALSE(GUI::tooltip) << "after a press and a release within one tick";
}

TEST_F(Menus, SettingsDoWhatTheySay) {
  begin();
  press("options");
  auto on = [](const std::string& name) { return stage::root().find("optionsPage." + name); };
  for (auto& [slider, own, other] :
       {std::tuple("music", &Options::music, &Options::sound), {"sound", &Options::sound, &Options::music}}) {
    const int before = *other;
    const stage::Point quarter = on(slider)->toCanvas({40, 8});
    play("press " + std::to_string(quarter.x) + "," + std::to_string(quarter.y));
    EXPECT_EQ(*own, 25) << slider;
    EXPECT_EQ(*other, before) << slider;
  }
  press("fullscreen res1");
  EXPECT_FALSE(Options::fullscreenMode) << "a size is chosen for the window";
  auto caption = [](const stage::Clip* button) { return static_cast<const kit::Button*>(button)->caption; };
  struct {
    const char *button, *name, *back, *desktop;
  } languages[] = {{"chi", "中文", "返回", "zh_CN.UTF-8"},       {"spa", "Español", "Volver", "es"},
                   {"por", "Português", "Voltar", "pt_BR"},      {"ger", "Deutsch", "Zurück", "de_AT@euro"},
                   {"fre", "Français", "Retour", "fr_CA.UTF-8"}, {"eng", "English", "Back", "en_GB"}};
  for (auto& [button, name, back, desktop] : languages) {
    EXPECT_EQ(caption(on(button)), name);
    press(button);
    EXPECT_EQ(caption(menu().openPage()->find("back")), back);
    EXPECT_EQ(language(), languageNamed(desktop));
  }
}

// Leaves each page in the middle of an action.
TEST_F(Menus, NothingIsLostByLeavingHalfWay) {
  begin();
  play("debug items\ndebug equips\ndebug money");
  for (Player* hero : Players::PLAYERS) hero->AP = 5000;
  for (Spell* one : Spells::BONUS_SKILLS) one->owned = true;
  const auto before = possessions();
  for (const char* steps :
       {"equips playerSelect.p1 slot1", "equips playerSelect.p2 slot5 equipList2.cancel slot2",
        "skills playerSelect.p3 p2 p1", "forge forgeSelect.p8", "items itemsSelect.p0 content.cherry",
        "items itemsSelect.p1 content.ham itemsSelect.p2", "players card2.move", "goals goalsSelect.p0"}) {
    press(steps);
    play("right 350,200");
    EXPECT_EQ(possessions(), before) << steps;
  }
  menu().showShop("ITEM_SHOP_3");
  press("page.buy shelf.wood add10");
  play("key escape");
  EXPECT_EQ(possessions(), before);
}

// A double click acts once, and never on what has just appeared below the pointer.
TEST_F(Menus, ASecondPressHitsNothingNew) {
  begin();
  play("debug equips\ndebug money");
  Player& zari = *Players::player1;
  Equip& sword = *zari.weapon;
  const Cell stood = menu().maps->player->cell;
  press("equips playerSelect.p1");
  play("double slot1");
  EXPECT_TRUE(shown("equipList"));
  EXPECT_EQ(zari.weapon, &sword);
  for (const char* piece : {"dragonclaw", "fusionsword"}) {
    if (!shown("equipList")) press("slot1");
    play("double equipList." + std::string(piece));
    EXPECT_EQ(zari.weapon->key, piece);
    EXPECT_EQ(menu().currentMenu, "equips");
    EXPECT_FALSE(shown("equipList"));
  }
  play("double page.back\nwait 20");
  EXPECT_EQ(menu().currentMenu, "");
  EXPECT_EQ(menu().maps->player->cell, stood);

  Item& kiwi = item("kiwi");
  const int before = kiwi.quantity;
  menu().showShop("FOOD_SHOP");
  press("page.buy shelf.kiwi");
  play("double buyItem");
  EXPECT_EQ(kiwi.quantity, before + 1);
  EXPECT_EQ(menu().currentMenu, "shop");
  press("page.back");  // to the counter
  EXPECT_EQ(menu().currentMenu, "shop");
  EXPECT_FALSE(shown("shelf"));
  play("double exit\nwait 20");
  EXPECT_EQ(menu().currentMenu, "");
  EXPECT_EQ(menu().maps->player->cell, stood);

  // Points and materials can't be taken back.
  Spell& fire = *Players::player2->skillsMain[0];
  fire.level = 0;
  Players::player2->AP = 5000;
  press("skills playerSelect.p2 skills." + std::string(fire.key));
  play("double learn");
  EXPECT_EQ(fire.level, 1);
  zari.weapon->level = 1;
  for (auto& [material, count] : zari.weapon->materials[0]) material->quantity = count;
  for (auto& [material, count] : zari.weapon->materials[1]) material->quantity += count;
  press("equips playerSelect.p1 f1");
  play("double upgrade");
  EXPECT_EQ(zari.weapon->level, 2);

  SaveData::deleteGame(2);
  press("save");
  play("double slot2\nwait 30");
  EXPECT_FALSE(stage::root().find("question")) << "it was only just written";

  // Wherever the question opens, no button lies under the pointer.
  for (int slot = 1; slot <= 7; ++slot) {
    play("save " + std::to_string(slot));
    menu().closeMenus();
    press("save");
    const std::string press = "press slot" + std::to_string(slot);
    play(press + "\nwait 22\npress " + std::to_string(int(stage::pointer().x)) + ',' +
         std::to_string(int(stage::pointer().y)));
    EXPECT_TRUE(stage::root().find("question")) << press;
    play("press question.no");
  }

  press("options");
  play("double cheats");
  EXPECT_TRUE(shown("ticks"));

  // While feeding, both presses count, but the food isn't put back.
  item("ham").quantity = 3;
  press("items itemsSelect.p1");
  play("double content.ham\ndouble p1");
  EXPECT_EQ(item("ham").quantity, 1);
}

// While a page is open, the hero behind it stops walking.
TEST_F(Menus, TheWorldWaitsBehindAPage) {
  begin();
  const stage::Point far = menu().maps->toCanvas({75, 380});
  play("press " + std::to_string(int(far.x)) + "," + std::to_string(int(far.y)) + "\nwait 2");
  press("items itemsSelect.p2");
  play("wait 60");
  const Cell now = menu().maps->player->cell;
  EXPECT_NE(now, Cell(1, 9));
  EXPECT_LE(std::abs(now.x - 5) + std::abs(now.y - 5), 1);
  play("press 500,44\nwait 30");  // the page's golden title
  EXPECT_EQ(menu().currentMenu, "items");
  EXPECT_EQ(menu().maps->player->cell, now);
}

// Everything that can be pressed answers with a sound or a tooltip.
TEST_F(Menus, NoPressWithoutAnAnswer) {
  begin("Vuza:12 Zari:12 Duzeror:12");
  play("debug items\ndebug equips");
  skill("heal").owned = true;
  Equips::EQUIP_SHOP_1.front()->owned = false;
  SaveData::money = 100;
  auto open = [&](const std::string& shop, const std::string& steps) {
    menu().closeMenus();
    play("wait 14");
    if (!shop.empty()) menu().showShop(shop);
    press(steps);
    play("move 995,5\nwait 20");
  };
  const std::pair<const char*, const char*> pages[] = {{"", "equips playerSelect.p1"},
                                                       {"", "equips playerSelect.p1 slot1"},
                                                       {"", "equips playerSelect.p1 slot4"},
                                                       {"", "skills playerSelect.p2 p2 skills.heal"},
                                                       {"", "forge forgeSelect.p0"},
                                                       {"", "items itemsSelect.p0"},
                                                       {"", "items itemsSelect.p0 content.kiwi"},
                                                       {"", "items itemsSelect.p1"},
                                                       {"", "players"},
                                                       {"", "goals goalsSelect.p0"},
                                                       {"FOOD_SHOP", "page.buy shelf.kiwi"},
                                                       {"FOOD_SHOP", "page.sell"},
                                                       {"EQUIP_SHOP_1", "page.buy"}};
  for (auto& [shop, steps] : pages) {
    open(shop, steps);
    std::vector<std::pair<std::string, stage::Point>> found;
    std::function<void(const stage::Clip&)> look = [&](const stage::Clip& clip) {
      const stage::Point at = clip.toCanvas({clip.hitBox.width / 2, clip.hitBox.height / 2});
      if ((clip.onPress || clip.onClick) && stage::touchedAt(at) == &clip) found.emplace_back(clip.name, at);
      for (auto& child : clip.children()) look(*child);
    };
    look(*menu().openPage());
    EXPECT_GT(found.size(), 2u) << steps;
    for (auto& [name, at] : found) {
      open(shop, steps);
      stage::soundsPlayed();
      play("press " + std::to_string(int(at.x)) + "," + std::to_string(int(at.y)) + "\nwait 2");
      EXPECT_TRUE(GUI::tooltip || !stage::soundsPlayed().empty()) << steps << ", then " << name;
    }
  }
}

// No caption has to shrink by more than a fifth, in any language.
TEST_F(Menus, ButtonsFitAllLanguages) {
  begin();
  std::function<void(const stage::Clip&, const std::string&)> measure = [&](const stage::Clip& clip,
                                                                            const std::string& where) {
    for (auto& child : clip.children()) measure(*child, where);
    auto* button = dynamic_cast<const kit::Button*>(&clip);
    if (!button || button->caption.empty()) return;
    const double room = button->hitBox.width - 8 - (button->icon ? button->hitBox.height - 11 : 0);
    const double width = stage::measureText(button->caption, kit::onButton(button->tone, button->textSize)).width;
    EXPECT_LT(width * 0.82, room) << where << ": " << button->caption << " in language " << language();
  };
  skill("heal").owned = true;
  for (int language = 0; language < LANGUAGES; ++language) {
    setLanguage(language);
    for (const char* steps : {"equips playerSelect.p1 slot4", "stats playerSelect.p1", "skills playerSelect.p1",
                              "skills playerSelect.p2 p2 skills.heal", "forge forgeSelect.p0", "items itemsSelect.p1",
                              "players", "goals goalsSelect.p1", "quit"}) {
      press(steps);
      measure(*menu().openPage(), steps);
      menu().closeMenus();
    }
    menu().showShop("FOOD_SHOP");
    press("sell");
    measure(*menu().openPage(), "shop");
    menu().closeMenus();
  }
  setLanguage(ENGLISH);
}

}  // namespace
