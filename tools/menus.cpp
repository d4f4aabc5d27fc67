// menus DIRECTORY [battle|pages|services] [LANGUAGE ...]: pictures of the battle's menus, of all kinds of tooltips, of
// every page of the field menu and of all that services say, in each language. Look at them after a change of their
// design or translation.
#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <iostream>

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/speech.h"
#include "battle/ui/battle_menu.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/medals.h"
#include "data/spells.h"
#include "interface/gui.h"
#include "pilot/pilot.h"
#include "pilot/temporary_profile.h"
#include "services/facade.h"
#include "services/overlay.h"
#include "services/start_flow.h"
#include "services/words.h"
#include "shell/main.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/map_menu.h"
#include "world/maps.h"
#include "world/npcs.h"

namespace {

// Plays the game by script and saves a picture of each state of the menus that it reaches. main()
// starts the game once, then goes through the languages and runs the chosen groups for each: the
// battle with its tooltips and icons, the pages of the field menu, the services. The groups share
// one pilot and one folder, and they write straight into the game's global records, such as
// levels, stock and money, to bring up states worth seeing. Each group therefore makes its
// preparations before its pictures and clears away its battle, menu or panels at the end.
std::string folder;
pilot::Pilot player;

// A script that fails is reported on the error stream and the tool goes on, so a button that was
// renamed spoils some pictures but doesn't stop the run. The exit status doesn't show it either.
void run(const std::string& lines) {
  if (!player.run(lines)) std::cerr << player.error << std::endl;
}

// The number in the file name is the language at the moment of the call: with language 2,
// shot("icons") writes icons-2.png into the folder. The wait lets the stage move on before the
// picture is taken.
void shot(const std::string& name) {
  run("wait 7\nshot " + folder + "/" + name + "-" + std::to_string(language()) + ".png");
}

// Every kind once, on an empty stage.
void tooltips() {
  stage::root().removeChildren();
  auto& page = stage::root().make<stage::Clip>("page");
  // Takes back the offset of the stage's area, so that the places in the table below count from
  // the corner of the picture.
  page.moveTo(-stage::areaX, -stage::areaY);
  // The table below holds the address of this quest, and static storage keeps it valid for as long
  // as a tooltip may want it.
  static const Quest quest{texts("person.ellie.name"),
                           texts("place.GREENWOOD"),
                           {{Items::find("muffin"), 2}, {Items::find("kiwi"), 1}},
                           true};
  Battle::currentPlayer = Players::player1;
  struct Shown {
    double x, y;
    int kind;
    Thing thing;
  };
  const Note status{Status::getString(Status::WEAKEN), Status::getDescription(Status::WEAKEN)};
  // These places are set by hand and nothing measures the tips here, unlike in records(). If a tip
  // grows, those below it in the same column need a larger y. Summon and medal are taken by index,
  // so they change with the order of their lists.
  const Shown all[] = {{10, 10, Tooltip::SPELL, Spells::find("frostarrow")},
                       {10, 125, Tooltip::SPELL, Spells::find("cataclysm")},
                       {10, 240, Tooltip::SPELL, Players::player1->skillsLimit[0]},
                       {10, 345, Tooltip::SUMMON, Spells::summons[3]},
                       {10, 450, Tooltip::WORDS, Spells::standby},
                       {320, 10, Tooltip::EQUIP, Equips::find("flameheart")},
                       {320, 165, Tooltip::EQUIP, Equips::find("vikinghelmet")},
                       {320, 320, Tooltip::EQUIP_SHOP, Equips::find("dragonclaw")},
                       {320, 470, Tooltip::DROP, Items::find("muffin")},
                       {640, 10, Tooltip::STATUS_RIGHT, status},
                       {640, 110, Tooltip::NAME, Players::player1},
                       {640, 150, Tooltip::FOE_RIGHT, Foes::find("BatFluffy")},
                       {640, 190, Tooltip::WORDS_RIGHT, Medals::MEDALS[3]},
                       {640, 270, Tooltip::QUEST_RIGHT, &quest},
                       {700, 520, Tooltip::HINT, Note{"", text("tip.6")}}};
  for (auto& [x, y, kind, thing] : all) {
    auto& tip = page.make<Tooltip>(thing, kind);
    tip.moveTo(x, y);
  }
  shot("tooltips");
  stage::root().removeChildren();
}

// The records with the longest texts.
void records() {
  std::vector<std::pair<Thing, int>> shown;
  // Adds the records of a list whose descriptions are longest. Empty places in the list are
  // skipped, but count is not checked against what remains: a list must have at least that many
  // records.
  auto longest = [&](auto& all, int kind, std::size_t count) {
    std::vector<Thing> things;
    for (auto* record : all)
      if (record) things.push_back(record);
    std::sort(things.begin(), things.end(),
              [](auto& a, auto& b) { return descriptionOf(a).size() > descriptionOf(b).size(); });
    for (std::size_t i = 0; i < count; ++i) shown.emplace_back(things[i], kind);
  };
  longest(Equips::ALL_EQUIPS, Tooltip::EQUIP, 14);
  longest(Spells::ALL_SPELLS, Tooltip::SPELL, 10);
  longest(Items::FOOD_LIST, Tooltip::DROP, 3);
  longest(Items::KEY_LIST, Tooltip::DROP, 5);
  longest(Medals::MEDALS, Tooltip::WORDS, 4);
  for (auto status : {Status::SLIME, Status::WET, Status::BERSERK, Status::FREEZE})
    shown.emplace_back(Note{Status::getString(status), Status::getDescription(status)}, Tooltip::STATUS_RIGHT);

  stage::root().removeChildren();
  auto& page = stage::root().make<stage::Clip>("page");
  page.moveTo(-stage::areaX, -stage::areaY);
  double x = 5, y = 5, lowest = 0;
  for (auto& [thing, kind] : shown) {
    auto& tip = page.make<Tooltip>(thing, kind);
    // The tick comes before area() is read, because the whole layout below rests on the size that
    // the tip has by then.
    pilot::tick(1);
    // Fills columns from top to bottom. At y = 1100 a tip 120 high would end at 1220, so it goes
    // to the top of the next column, 265 further right.
    if (y + tip.area().height > 1200) {
      x += 265;
      y = 5;
    }
    // area() may begin beside the tip's own origin. Subtracting its corner puts the visible edge
    // at x, y: with an area that starts at -10 and x = 5, the tip moves to 15.
    tip.moveTo(x - tip.area().x, y - tip.area().y);
    y += tip.area().height + 5;
    lowest = std::max(lowest, y);
  }
  // The picture is as large as the columns need, not as large as the stage, which is why shot()
  // isn't used here. Three columns end with x = 535 and give a width of 805.
  stage::Screen screen(int(x) + 270, int(lowest));
  stage::Canvas canvas;
  stage::draw(canvas);
  screen.render(canvas);
  screen.save(folder + "/records-" + std::to_string(language()) + ".png");
  // icons() puts its page on the stage without clearing it first, so it relies on the stage being
  // empty here.
  stage::root().removeChildren();
}

// Icons of every mode in all their looks.
void icons() {
  auto& page = stage::root().make<stage::Clip>("page");
  std::vector<Icon*> all;
  // Makes four icons of a thing, one for each look. A player of 5 stands for "leave the icon's own
  // player as it is"; other numbers are written to all four.
  auto add = [&](Thing thing, Icon::Mode mode, int player = 5) {
    for (int look : {Icon::NORMAL, Icon::PRESSED, Icon::DISABLED, Icon::PRESSED_DISABLED}) {
      all.push_back(&GUI::createIcon(page, thing, {}, {.mode = mode}));
      all.back()->go(look, false);
      if (player != 5) all.back()->player = player;
    }
  };
  static const Quest quest{texts("person.ellie.name"), texts("place.GREENWOOD"), {}, true};
  add(Spells::find("fireball"), Icon::SKILL);
  add(Spells::summons[3], Icon::SUMMON);
  add(Spells::defend, Icon::TACTIC);
  add(Items::find("muffin"), Icon::ITEM);
  add(Equips::find("flameheart"), Icon::EQUIP, 1);
  add(Equips::find("fairybow"), Icon::EQUIP, 2);
  add(Equips::find("vikinghelmet"), Icon::EQUIP, 3);
  add(Equips::empty, Icon::EQUIP, 4);
  // Unlocks two of the three medals shown below; the first of them keeps the state it has.
  for (auto* medal : {Medals::MEDALS[4], Medals::MEDALS[5]}) medal->unlocked = true;
  add(Medals::MEDALS[3], Icon::MEDAL);
  add(Medals::MEDALS[4], Icon::MEDAL);
  add(Medals::MEDALS[5], Icon::MEDAL, 8);
  add(&quest, Icon::QUEST);
  for (const char* foe : {"BatFluffy", "SlimeGreen", "BirdMage", "Gazer"})
    if (auto* kind = Foes::find(foe)) add(kind, Icon::FOE);
  // The text is shared by all icons. It is set just while the kiwi's four are made and cleared
  // before the picture, so that it can't turn up on icons made later.
  Icon::text = "12 480";
  add(Items::find("kiwi"), Icon::ITEM);
  Icon::text.clear();
  GUI::createIconMatrix(all, 12, 0, 0, 8);
  shot("icons");
  GUI::removeIcons();
  page.remove();
}

// Fights one battle and photographs it from the first speech to the stats. Each step starts from
// the menu that the step before left open, so moving one step changes what the next ones find.
void battle() {
  run("seed 1\nparty Duzeror:12 Vuza:12 Zari:12 Zeviz:12\ndebug items\ndebug equips\n");
  // Levels, limit and SP are set before the battle begins, so that its menus have these spells and
  // the means to use them from the start.
  for (const char* key : {"fireball", "thunderbolt", "iceshard", "shine", "pulse", "kyun"})
    Spells::find(key)->level = 1;
  Players::player2->skillsLimit[1]->level = 1;
  Players::player2->limit = 100;
  Battle::SP = 60;
  run("battle SlimeGreen:4 BatFluffy:5 BirdMage:5 BushGreen:5\n");
  pilot::tick(20);
  shot("speech");
  // The longest lines, from a hero and from a foe.
  while (Battle::menu->speaking()) Battle::menu->nextText();
  // Foes count from 0 in the order of the battle command, so 2 is BirdMage. A change of that line
  // needs a look at this index.
  Foe* bird = Battle::foes[2];
  Battle::menu->say(text("line.hints.2") + " " + text("line.hints.3"),
                    {anim::Figure::foe(bird->graphicType, bird->monster), nameOf(bird)});
  shot("speech-long");
  run("debug bestiary\nread\nwait 12\ndebug bestiary\n");
  shot("commands");
  // The words are the names of the command buttons and also of the pictures. After each press the
  // pointer goes to a corner, so that it doesn't rest on the button.
  for (const char* menu : {"attack", "tactics", "skill", "special", "summon", "item", "equip"}) {
    run("press battleMenu.commandMenu." + std::string(menu));
    run("move 20,20");
    shot(menu);
  }
  run("press battleMenu.commandMenu.equip\npress 560,400");
  shot("equip-list");
  run("right 500,300\npress battleMenu.commandMenu.summon");
  // Picks the spell through the menu itself, so the step doesn't depend on where the list shows
  // it. The pointer then goes to one foe; for firestorm further down it goes to the mark for all.
  Battle::menu->selectSkill(Spells::find("fireball"));
  run("move onFoe1");
  shot("target");
  run("right 500,300");
  Battle::menu->selectSkill(Spells::find("firestorm"));
  run("move onAll");
  shot("target-all");
  run("right 500,300");
  Battle::menu->showStats(2);
  run("move battleMenu.stats.burn");
  shot("stats");
  Battle::teardown();
}

// Finds the first piece in the list that is owned, can still be upgraded and is above level 1. If
// none fits, it returns the first entry, so the list must not be empty and must not begin with a
// null.
Equip& upgradable(const std::vector<Equip*>& list) {
  for (Equip* piece : list)
    if (piece && piece->owned && piece->upgradable() && piece->level > 1) return *piece;
  return *list.front();
}

// Every page behind the strip's buttons, in the middle of a game.
void pages() {
  run("seed 1\nparty Vuza:12 Zari:12 Duzeror:11\n");
  // Spreads the stock over 0, 3, 6 and 9 by the length of the key: "muffin" has 6 letters, and 6 %
  // 4 * 3 gives 6, while "kiwi" gives 0.
  for (Item* item : Items::ALL_ITEMS)
    if (item) item->quantity = item->key.size() % 4 * 3;
  int i = 0;
  // Null entries are not counted, since the test stops before ++i. Two of three pieces become
  // owned, at levels from 1 to 5 but not above their own maximum: the fourth gets 5, the fifth
  // gets 1, the sixth is passed over.
  for (Equip* piece : Equips::ALL_EQUIPS)
    if (piece && ++i % 3) {
      piece->owned = true;
      piece->level = std::min(piece->maxLevel(), 1 + i % 5);
    }
  Player& zari = *Players::player1;
  zari.weapon = Equips::find("dragonclaw");
  zari.hat = Equips::find("vikinghelmet");
  zari.flair1 = Equips::find("firebadge");
  zari.flair2 = Equips::find("heartpin");
  for (Player* hero : Players::PLAYERS) {
    hero->AP = 640;
    hero->setEquipGraphics();
    hero->setHPMP();
  }
  // Must follow the loop: setHPMP() has run for all heroes by then and can't undo the wound.
  zari.realHP /= 3;
  Spells::find("fireball")->level = 2;
  Spells::find("lockon")->level = 3;
  SaveData::money = 12480;
  // The cycles of 3 and 4 have no common factor, so twelve givers in a row go through all pairs of
  // the two flags. The fifth gets flag2 = 2 and flag = 1.
  int met = 0;
  for (NPC* giver : NPCs::questList) {
    giver->flag2 = ++met % 3;
    giver->flag = met % 4;
  }
  for (Medal* medal : Medals::MEDALS) medal->unlocked = medal->ID % 3;
  // Marks the whole map as visited, then takes three places back, so that the map page has both
  // kinds.
  for (auto& row : Maps::mapVisits) row.fill(true);
  Maps::mapVisits[3][2] = Maps::mapVisits[8][6] = Maps::mapVisits[0][9] = false;
  Battle::SP = Battle::maxSP * 2 / 3;
  stage::root().removeChildren();
  Game::tempSave = {1, 5, 6, 5};  // past the opening
  MapMenu::enter();
  run("wait 30\n");
  auto press = [](const std::string& thing) { run("press " + thing); };
  auto close = [] { run("key escape\nmove 990,550"); };
  // From here on each script goes on from the page that the last one left. The slots, for example,
  // can be pressed because playerSelect.p1 has opened a hero's equipment.
  run("press equips");
  shot("page-choose");
  press("playerSelect.p1");
  shot("page-equips");
  run("press slot1\nmove equipList.fusionsword\nwait 10");
  shot("page-equips-list");
  run("press equipList.cancel\npress slot6");
  shot("page-equips-flairs");
  close();
  run("press stats\npress playerSelect.p1");
  shot("page-stats");
  run("press skills\npress playerSelect.p2\npress fireball");
  shot("page-skills");
  run("press p2\npress cleanse");
  shot("page-skills-bonus");
  run("press forge\npress forgeSelect.p0\npress " + std::string(upgradable(Equips::SWORDS).key));
  shot("page-forge");
  close();
  run("press items\npress itemsSelect.p0\npress cherry\nmove 300,180");
  shot("page-food");
  run("press itemsSelect.p1\npress ham\nmove 300,180");
  shot("page-boosters");
  run("press itemsSelect.p2\nmove page.back");
  shot("page-materials");
  run("press itemsSelect.p3\nmove page.back");
  shot("page-key-items");
  run("press players");
  shot("page-party");
  run("press card1.move\nmove 700,300");
  shot("page-party-carried");
  run("press medals");
  shot("page-medals");
  // Draws the map once for a picture that nobody needs and lets finishDrawing() run before the one
  // that counts. The spare file has no language in its name, so each language overwrites it.
  run("press minimap\nwait 2\nshot " + folder + "/nothing.png");
  stage::finishDrawing();
  shot("page-map");
  run("press options");
  shot("page-options");
  run("press cheats");
  shot("page-cheats");
  run("press save");
  shot("page-save");
  run("press quit");
  shot("page-quit");
  run("press goals\npress goalsSelect.p0");
  shot("page-quests");
  run("debug bestiary\npress goalsSelect.p1");
  shot("page-bestiary");
  run("press BearBrown\nwait 20");
  shot("page-foe");
  run("press goalsSelect.p1\npress next");
  shot("page-bestiary2");
  run("press next");
  shot("page-bestiary3");
  run("press DarkVuza\nwait 20");
  shot("page-foe-dark");
  // Pressing goalsSelect.p1 again leads from a foe back to the first page of the list. So a foe on
  // the third page needs "next" twice, and MegaBossOak on the second needs it once.
  run("press goalsSelect.p1\npress next\npress next\npress FlowerRed\nwait 20");
  shot("page-foe-flower");
  run("press goalsSelect.p1\npress next\npress MegaBossOak\nwait 20");
  shot("page-foe-big");
  run("press goalsSelect.p2");
  shot("page-summons");
  run("press goalsSelect.p4");
  shot("page-numbers");
  run("debug bestiary\n");
  // The cast is unchecked: the clip named "mapMenu" must be there and must be a MapMenu.
  // MapMenu::enter() has to come first.
  MapMenu& menu = *static_cast<MapMenu*>(stage::root().find("mapMenu"));
  for (const char* shop : {"EQUIP_SHOP_1", "FOOD_SHOP", "ITEM_SHOP_3", "RARE_FOOD_SHOP"}) {
    menu.showShop(shop);
    shot("page-" + std::string(shop));
    run("press shop.page.buy\n");
    shot("page-" + std::string(shop) + "-buy");
    menu.closeMenus();
  }
  menu.showShop("FOOD_SHOP");
  run("press shop.page.buy\npress shelf.kiwi\npress add10");
  shot("page-shop-quantity");
  // The loop at the start may have given this piece to the player. It is taken back before the
  // shop opens, so that the shelf has it for sale.
  Equips::EQUIP_SHOP_1[1]->owned = false;
  menu.showShop("EQUIP_SHOP_1");
  run("press shop.page.buy\npress shelf." + std::string(Equips::EQUIP_SHOP_1[1]->key));
  shot("page-shop-piece");
  menu.teardown();
}

// What the publisher's services say: before the game, then over it.
void services() {
  VerifyTool::open();
  VerifyPanels& panels = *VerifyPanels::Instance;
  run("until Overlay.panel=window_panel");
  shot("service-consent");
  VerifyQelm::Instance->showMask();
  run("wait 20");
  shot("service-busy");
  panels.openHealthAnnouncement({});
  run("wait 80");
  shot("service-advice");
  // Stops the announcement's timer, so that it can't run out while the next panels are shown. The
  // logo further down is treated the same way.
  panels.stopTimer();
  panels.openLoginPanel({}, {});
  run("type Vuza2024\nkey tab\ntype abcdefgh");
  shot("service-login");
  panels.openRegistPanel({}, {});
  run("type Vuza2024\nkey tab\ntype abcdefgh");
  shot("service-register");
  panels.showRealNameRegistrationTip({});
  shot("service-real-name");
  panels.openLogoPanel({});
  run("wait 40");
  shot("service-logo");
  panels.stopTimer();
  panels.openBlankPanel();
  // Enters a map beneath the panels: the pictures from here on show the services over the running
  // game.
  run("map 13 7 5\nread\nwait 20");
  // The switches are set first and the blank panel is opened again after them, so that it is built
  // with the three buttons.
  VerifyPanels::ShowAntiAddictionButton = VerifyPanels::ShowLogoutButton = VerifyPanels::ShowBackupButton = true;
  panels.openBlankPanel();
  panels.openPopupPanel(StringUtils::formate(text("account.minorLogin"), {"15"}), text("adolescent.mode"), "");
  shot("service-banner");
  panels.closePopupPanel();
  VerifyTool::showAgeTip();
  shot("service-age");
  panels.openWindowPanel(
      text("adolescent.on"),
      StringUtils::formate(text("adolescent.time"), {GUI::formatNumber(1.5)}) + "<br><br>" + text("adolescent.night"),
      text("adolescent.change"), text("adolescent.close"), text("adolescent.play"), {}, {}, {});
  shot("service-window");
  panels.openInputPanel(text("adolescent.setCode"), text("adolescent.setCodeText"), text("adolescent.previous"),
                        text("adolescent.forgot"), text("adolescent.next"), {}, {}, {});
  // Both limits apply to the input panel that is open, so they come after openInputPanel() and
  // before the typing. Two of the four digits are typed, which shows filled and empty places
  // together.
  panels.setInputRestrict("0-9");
  panels.setInputMaxChars(4);
  run("type 42");
  shot("service-keys");
  panels.openInputPanel(text("adolescent.over"),
                        StringUtils::formate(text("adolescent.overText"), {GUI::formatNumber(1.5)}),
                        text("adolescent.verify"), text("adolescent.forgot"), text("service.quit"), {}, {}, {});
  run("type 4242");
  shot("service-line");
  panels.openTipPanel({}, text("account.badIdentity"));
  shot("service-tip");
  panels.openTimePanel(text("adolescent.left"), StringUtils::formate(text("adolescent.minutes"), {"15"}));
  shot("service-time");
  panels.openWindowOfOneButton(text("adolescent.reset"),
                               StringUtils::formate(text("adolescent.resetText"), {"help@example.com"}),
                               text("word.back"), {});
  shot("service-reset");
  // The switches are static and would otherwise still be on when the next language opens its first
  // panels.
  VerifyPanels::ShowAntiAddictionButton = VerifyPanels::ShowLogoutButton = VerifyPanels::ShowBackupButton = false;
  VerifyTool::close();
  // There are maps to take down only if the map command above has worked.
  if (Game::maps) Game::maps->menu.teardown();
}

}  // namespace

int main(int count, char** words) {
  if (count < 2) {
    std::cerr << "menus DIRECTORY [battle|pages|services] [LANGUAGE ...]\n";
    return 1;
  }
  static const pilot::TemporaryProfile profile;
  folder = words[1];
  std::filesystem::create_directories(folder);
  std::vector<int> languages;
  std::string only;
  // A word that begins with a digit is a language, any other is the group, and the last group
  // named counts. "pages 1 4" gives the pages in languages 1 and 4; a group that doesn't exist
  // gives no pictures.
  for (int i = 2; i < count; ++i)
    if (std::isdigit(words[i][0])) languages.push_back(std::atoi(words[i]));
    else only = words[i];
  if (languages.empty()) languages = {0, 1, 2, 3, 4, 5};
  // Set before Main::start(), so that the game comes up with its stores off.
  Options::enableStores = false;
  Main::start();
  for (int language : languages) {
    Main::initMore();
    setLanguage(language);
    auto wanted = [&](const char* group) { return only.empty() || only == group; };
    if (wanted("battle")) {
      tooltips();
      records();
      icons();
      battle();
    }
    if (wanted("pages")) pages();
    if (wanted("services")) services();
  }
  stage::stopDrawing();
}
