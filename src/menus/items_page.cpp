// The party's items, in four sections. One press picks up food or a booster, the next gives it to a hero; materials and
// key items can only be looked at.
#include "menus/items_page.h"

#include <algorithm>
#include <cmath>

#include "anim/icon_art.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "data/items.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "menus/menu_page.h"
#include "menus/pages.h"
#include "stage/stage.h"
#include "state/medals.h"
#include "world/map_player.h"
#include "world/splash.h"

using stage::Box;
using stage::Canvas;
using stage::Matrix;

namespace {

enum Section { FOOD = 1, BOOSTERS, MATERIALS, KEY_ITEMS };
constexpr int EVERYBODY = 5;

// Whether this food can be eaten outside battle.
bool eatenOutside(const Item& item) {
  return item.type == Item::HP || item.type == Item::MP || item.type == Item::PercentHP || item.type == Item::HPMP ||
         &item == Items::sauce;
}

// The statistic that a booster raises. Those for HP and MP share their item types with food.
Stats::Id raises(const Item& booster) {
  return booster.type == Item::HP ? Stats::HP : booster.type == Item::MP ? Stats::MP : booster.stat;
}

// What eating it would heal.
struct Meal {
  int health = 0, magic = 0;
};
Meal mealOf(const Item& food, const Player& hero) {
  Meal meal;
  if (food.type == Item::HP || food.type == Item::HPMP) meal.health = food.power;
  if (food.type == Item::PercentHP) meal.health = whole(food.power / 100.0 * hero.maxHP);
  if (food.type == Item::MP || food.type == Item::HPMP)
    meal.magic = food.type == Item::MP ? food.power : food.power / 10;
  return {std::min(meal.health, hero.maxHP - hero.realHP), std::min(meal.magic, hero.maxMP - hero.realMP)};
}

class ItemsPage : public MenuPage {
 public:
  explicit ItemsPage(MapMenu& menu) : MenuPage(menu) {
    const char* captions[] = {"items.food", "items.boosters", "items.materials", "items.keyItems"};
    std::vector<Sections::Section> sections;
    for (int i = 0; i < 4; ++i) sections.push_back({"p" + std::to_string(i), text(captions[i]), {}, {}});
    itemsSelect = &frame->make<Sections>("itemsSelect", sections, [this](int section) { selectItem(section + 1); });
    cursor = &GUI::createIcon(*this, {}, {}, {.mode = Icon::CURSOR});
  }
  void script() override {
    MenuPage::script();
    const stage::Point at = fromCanvas(stage::pointer());
    cursor->moveTo(at.x - 25, at.y - 25);
  }
  void selectItem(int section);

 private:
  class Row;
  Sections* itemsSelect;
  Icon* cursor;
  Item* selectedItem = nullptr;
  int section = 0;

  void hold(Item* item);
  void fill();
  void feedPlayer(int number);
  void boostPlayer(int number);
  void splashOver(int number);
};

static std::string more(int gain) { return gain > 0 ? "  +" + std::to_string(gain) : ""; }

// A hero to whom the chosen item can be given.
class ItemsPage::Row : public stage::Clip {
 public:
  Row(ItemsPage& page, Player& hero, const std::string& called) : Clip(called), page(page), hero(hero) {
    moveTo(19, 31 + 78 * (hero.playerNo - 1));
    hitBox = {0, 0, 246, 74};
    if (!hero.inParty()) touchable = false;
    onPress = [&page, number = hero.playerNo] {
      page.section == FOOD ? page.feedPlayer(number) : page.boostPlayer(number);
    };
  }
  void draw(Canvas& canvas) const override {
    const stage::Clip* all = page.section == FOOD ? page.content->find("p9") : nullptr;
    const bool here = hero.inParty(),
               over = here && page.selectedItem && (kit::pointed(*this) || (all && kit::pointed(*all)));
    if (over) canvas.fill({-2, -2, 250, 78}, kit::gold, 12);
    if (over) canvas.fill({0, 0, 246, 74}, stage::rgb(0x35366e), 10);
    kit::draw(canvas, "well", hitBox);
    kit::draw(canvas, "portrait", {6, 9, 56, 56});
    canvas.push(Matrix::at(10, 11), {here ? 1.f : 0.3f});
    dressedHero(hero.playerNo).mood(moodOf(hero)).drawPortrait(canvas, 48);
    canvas.pop();
    if (!here) return;
    if (page.section == FOOD) {
      const Meal meal = over ? mealOf(*page.selectedItem, hero) : Meal();
      drawGauge(canvas, "hp", {72, 10, 166, 18}, hero.getHpPercent(), hero.getHp() + more(meal.health));
      drawGauge(canvas, "mp", {72, 31, 166, 18}, hero.getMpPercent(), hero.getMp() + more(meal.magic));
      return drawGauge(canvas, "limit", {72, 53, 166, 11}, hero.getLimitPercent());
    }
    auto style = kit::body(15);
    if (!page.selectedItem)
      return kit::write(canvas, 74, 10, text("word.level") + " " + std::to_string(whole(hero.level)), style);
    const Item& booster = *page.selectedItem;
    const Stats::Id stat = raises(booster);
    canvas.picture(anim::mark(value(stat)), Matrix::at(71, 8, 0.5, 0.5));
    auto grows = [&](double y, const std::string& now, const std::string& gain) {
      const double wide = stage::measureText(now + "  +" + gain, style).width;
      if (over && wide > 136) style.size *= 136 / wide;
      style.colour = kit::text;
      kit::write(canvas, 102, y, now, style);
      style.colour = kit::good;
      if (over && gain != "0") kit::write(canvas, 102 + stage::measureText(now, style).width, y, "  +" + gain, style);
    };
    const double now = hero.getStat(stat), after = now / hero.bonus[stat] * (hero.bonus[stat] + booster.power);
    style.size = 17;
    grows(9, std::to_string(whole(now)), std::to_string(whole(after) - whole(now)));
    style.size = 14;
    grows(38, text("word.bonus") + std::to_string(whole(hero.bonus[stat] - 100)) + "%",
          std::to_string(booster.power) + "%");
  }

 private:
  ItemsPage& page;
  Player& hero;
};

void ItemsPage::selectItem(int to) {
  section = to;
  itemsSelect->light(section - 1);
  hold(nullptr);
}

void ItemsPage::hold(Item* item) {
  selectedItem = item;
  cursor->show(item ? item->icon : Icon::EMPTY);
  fill();
}

void ItemsPage::fill() {
  clear();
  const char* captions[] = {"items.food", "items.boosters", "items.materials", "items.keyItems"};
  const bool eaten = section <= BOOSTERS;
  panel(eaten ? RIGHT : WHOLE, text(captions[section - 1]));
  const auto& list = section == FOOD        ? Items::FOOD_SORTED
                     : section == BOOSTERS  ? Items::STAT_LIST
                     : section == MATERIALS ? Items::CRAFT_LIST
                                            : Items::KEY_LIST;

  std::vector<Icon*> icons;
  for (Item* item : list) {
    if (!item || !item->quantity) {
      icons.push_back(nullptr);
      continue;
    }
    // Another press on what is held puts it back.
    Icon::OnClick choose;
    if (section == BOOSTERS || (section == FOOD && eatenOutside(*item)))
      choose = [this](const Thing& thing) {
        Item* item = std::get<Item*>(thing);
        hold(item == selectedItem ? nullptr : item);
      };
    const bool useless = section == FOOD && !choose;
    icons.push_back(&GUI::createIcon(
        *content, item, choose,
        {.mode = Icon::ITEM, .tooltip = icons.size() % 13 > 8 && !eaten ? Tooltip::WORDS_LEFT : Tooltip::WORDS_RIGHT}));
    if (useless) icons.back()->tint.alpha = 0.5f;
  }

  struct Grid {
    int columns;
    double x, y, gap, rowGap;
  };
  const Grid grids[] = {{6, 323, 46, 6, 0}, {2, 304, 50, 142, -124}, {13, 20, 54, 1, 4}, {5, 32, 46, 78, -70}};
  const Grid& grid = grids[section - 1];
  const double across = 50 + grid.gap, down = across + grid.rowGap;
  const bool any = std::any_of(icons.begin(), icons.end(), [](Icon* icon) { return icon; });
  auto style = kit::body(16);
  style.align = stage::TextStyle::centre;
  const Box& page = eaten ? RIGHT : WHOLE;
  if (!any) writeIn({page.x + 40, 150, page.width - 80, 60}, text("items.empty"), style);
  for (std::size_t i = 0; any && i < list.size(); ++i) {
    const double x = grid.x + across * double(i % std::size_t(grid.columns)),
                 y = grid.y + down * double(i / std::size_t(grid.columns));
    if (!icons[i]) {
      if (list[i]) ground->make<Drawn>([=](Canvas& canvas) { kit::draw(canvas, "slot-empty", {x, y, 50, 50}); });
    } else if (section == KEY_ITEMS || section == BOOSTERS) {
      const std::string name = list[i]->name[std::size_t(language())];
      const double room = across - 58;
      if (section == KEY_ITEMS) writeIn({x + 55, y + 3, room, 44}, name, kit::body(12.5));
      else {
        writeIn({x + 57, y + 2, room, 24}, name, kit::body(14));
        auto style = kit::body(12.5);
        style.colour = kit::good;
        writeIn({x + 57, y + 26, room, 20},
                text("stat." + std::string(value(raises(*list[i]))) + ".short") + " +" +
                    std::to_string(list[i]->power) + "%",
                style);
      }
    }
  }
  GUI::createIconMatrix(icons, grid.columns, grid.x, grid.y, grid.gap, grid.rowGap);
  if (!eaten) return;
  if (selectedItem) markChosen(content->find(selectedItem->key));

  panel(LEFT);
  for (Player* hero : Players::PLAYERS) {
    const std::string number = std::to_string(hero->playerNo);
    content->make<Row>(*this, *hero, "p" + std::to_string(hero->playerNo + (section == FOOD ? 4 : 0)));
    if (section == FOOD || !hero->inParty() || selectedItem) continue;  // no reset button while an item is chosen
    auto& reset = button("reset" + number, {90, 31 + 78.0 * (hero->playerNo - 1) + 39, 166, 28}, text("items.reset"),
                         "violet", [this, hero] {
                           resetStatBoostingItems(*hero);
                           splashOver(hero->playerNo);
                           menu.splash->go("puke");
                           menu.updatePlayerBars();
                           fill();
                         });
    reset.textSize = 12;
    // Only if the hero has eaten any boosters.
    reset.enabled = std::any_of(hero->bonus.begin(), hero->bonus.end(), [](double bonus) { return bonus != 100; });
  }
  style.size = 13;
  if (section == FOOD && selectedItem && selectedItem->target == TargetKinds::ALL_ALLY)
    button("p9", {22, BUTTON_Y - 3, 240, 34}, text("items.feedAll"), "gold", [this] {
      feedPlayer(EVERYBODY);
    }).textSize = 16;
  else if (!selectedItem && any) writeIn({22, BUTTON_Y - 2, 240, 34}, text("items.pickFood"), style);
  else if (selectedItem)
    writeIn({22, BUTTON_Y - 2, 240, 34},
            text("word.told",
                 {selectedItem->name[std::size_t(language())], selectedItem->description[std::size_t(language())]}),
            style);
}

void ItemsPage::splashOver(int number) {
  menu.splash->moveTo(83 + 142, -405 + (number == EVERYBODY ? 190 : 68 + 78 * (number - 1)));
}

void ItemsPage::feedPlayer(int number) {
  if (!selectedItem) return refuse(text("items.pickFood"));
  bool eaten = false;
  for (Player* hero : Players::PLAYERS)
    if (number == EVERYBODY || hero->playerNo == number) eaten |= hero->eatItem(selectedItem);
  if (eaten) {
    --selectedItem->quantity;
    splashOver(number);
    menu.splash->go("eat");
    Medals::unlock("lunchtime");
  } else refuse(text("splash.full"));
  menu.updatePlayerBars();
  hold(selectedItem->quantity ? selectedItem : nullptr);
}

void ItemsPage::boostPlayer(int number) {
  if (!selectedItem) return refuse(text("items.pickFood"));
  Player& hero = *Players::PLAYERS[std::size_t(number - 1)];
  hero.bonus[raises(*selectedItem)] += selectedItem->power;
  --selectedItem->quantity;
  splashOver(number);
  menu.splash->go("statup");
  MapMenu::completeTip(2);
  Medals::unlock("statboost");
  menu.updatePlayerBars();
  hold(selectedItem->quantity ? selectedItem : nullptr);
}

}  // namespace

int moodOf(const Player& hero) {
  const int percent = hero.getHpPercent();
  return percent >= 100 ? 3 : percent >= 75 ? 2 : percent >= 50 ? 1 : percent >= 25 ? 5 : 24;
}

void resetStatBoostingItems(Player& hero) {
  for (Item* booster : Items::STAT_LIST) {
    double& bonus = hero.bonus[raises(*booster)];
    booster->quantity += whole((bonus - 100) / booster->power);
    bonus = 100;
  }
  hero.capHPMP();
}

void openFood(MapMenu& menu) {
  stage::ignoreDoubleClick();
  if (menu.openMenu("items")) static_cast<ItemsPage*>(menu.openPage())->selectItem(FOOD);
}

void addItemsPage() {
  MapMenu::page("items", [](MapMenu& menu, stage::Clip& place) { place.make<ItemsPage>(menu); });
}
