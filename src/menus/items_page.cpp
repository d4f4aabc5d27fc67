// The party's items, in four sections. One press picks up food or a booster, the next gives it to a hero; materials and
// key items can only be looked at.
#include "menus/items_page.h"

#include <algorithm>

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
#include "world/splash.h"

using stage::Box;
using stage::Canvas;
using stage::Matrix;

namespace {

enum Section { FOOD = 1, BOOSTERS, MATERIALS, KEY_ITEMS };
constexpr const char* TITLES[] = {"items.food", "items.boosters", "items.materials", "items.keyItems"};
constexpr int EVERYBODY = 5;  // in place of a hero's number

// Whether this food can be eaten outside battle.
bool eatenOutside(const Item& item) {
  return item.type == Item::HP || item.type == Item::MP || item.type == Item::PercentHP || item.type == Item::HPMP ||
         &item == Items::sauce;
}

// The statistic that a booster raises. Those for HP and MP share their item types with food.
Stats::Id raises(const Item& booster) {
  if (booster.type == Item::HP) return Stats::HP;
  if (booster.type == Item::MP) return Stats::MP;
  return booster.stat;
}

// What eating it would heal.
struct Meal {
  int health = 0, magic = 0;
};
Meal mealOf(const Item& food, const Player& hero) {
  Meal meal;
  if (food.type == Item::HP || food.type == Item::HPMP) meal.health = food.health(hero.maxHP);
  if (food.type == Item::PercentHP) meal.health = whole(food.power / 100.0 * hero.maxHP);
  if (food.type == Item::MP) meal.magic = food.power;
  if (food.type == Item::HPMP) meal.magic = food.power / 10;
  return {std::min(meal.health, hero.maxHP - hero.realHP), std::min(meal.magic, hero.maxMP - hero.realMP)};
}

class ItemsPage : public MenuPage {
 public:
  explicit ItemsPage(MapMenu& menu) : MenuPage(menu) {
    std::vector<Sections::Section> sections;
    for (int i = 0; i < 4; ++i) sections.push_back({"p" + std::to_string(i), text(TITLES[i]), {}, {}});
    itemsSelect = &frame->make<Sections>("itemsSelect", sections, [this](int section) { selectItem(section + 1); });
    cursor = &GUI::createIcon(*this, {}, {}, {.mode = Icon::CURSOR});
    cursor->scaleX = cursor->scaleY = 0.5;
  }
  void script() override {
    MenuPage::script();
    const stage::Point at = fromCanvas(stage::pointer());
    cursor->moveTo(at.x + 16, at.y + 18);  // beside the hand, where it hides nothing that the player points at
  }
  void selectItem(int section);

 private:
  class Row;
  Sections* itemsSelect;
  Icon* cursor;
  Item* selectedItem = nullptr;
  int section = 0;

  void hold(Item* item);  // null puts back what was held
  void fill();
  const std::vector<Item*>& list() const;  // of this section; null keeps a cell free
  bool hasAny() const;
  void showItems();
  void showHeroes();
  void feedPlayer(int number);
  void boostPlayer(int number);
  void splashOver(int number);
};

// A hero to whom the chosen item can be given.
class ItemsPage::Row : public stage::Clip {
 public:
  Row(ItemsPage& page, Player& hero, const std::string& called) : Clip(called), page(page), hero(hero) {
    moveTo(19, 31 + 78 * (hero.playerNo - 1));
    hitBox = {0, 0, 246, 74};
    if (!hero.inParty()) touchable = false;
    onPress = [&page, number = hero.playerNo] {
      if (page.section == FOOD) page.feedPlayer(number);
      else page.boostPlayer(number);
    };
  }
  void draw(Canvas& canvas) const override {
    const bool here = hero.inParty(), gets = here && page.selectedItem && aimedAt();
    if (gets) {
      canvas.fill({-2, -2, 250, 78}, kit::gold, 12);
      canvas.fill({0, 0, 246, 74}, stage::rgb(0x35366e), 10);
    }
    kit::draw(canvas, "well", hitBox);
    kit::draw(canvas, "portrait", {6, 9, 56, 56});
    canvas.push(Matrix::at(10, 11), {here ? 1.f : 0.3f});
    dressedHero(hero.playerNo).mood(moodOf(hero)).drawPortrait(canvas, 48);
    canvas.pop();
    if (!here) return;
    if (page.section == FOOD) {
      drawHealth(canvas, gets ? mealOf(*page.selectedItem, hero) : Meal());
    } else if (page.selectedItem) {
      drawBoost(canvas, *page.selectedItem, gets);
    } else {
      kit::write(canvas, 74, 10, text("word.level") + " " + std::to_string(whole(hero.level)), kit::body(15));
    }
  }

 private:
  ItemsPage& page;
  Player& hero;

  // Whether a press would feed this hero, alone or with everybody.
  bool aimedAt() const {
    const stage::Clip* all = page.section == FOOD ? page.content->find("p9") : nullptr;
    return kit::pointed(*this) || (all && kit::pointed(*all));
  }
  void drawHealth(Canvas& canvas, const Meal& meal) const {
    // Written like the number before it: "5583/16751  +1600", but "680,279  +1,360,558".
    auto more = [](const std::string& now, int gain) {
      if (gain <= 0) return now;
      return now + "  +" + (now.find('/') == std::string::npos ? GUI::formatSum(gain) : std::to_string(gain));
    };
    drawGauge(canvas, "hp", {72, 10, 166, 18}, hero.getHpPercent(), more(hero.getHp(), meal.health));
    drawGauge(canvas, "mp", {72, 31, 166, 18}, hero.getMpPercent(), more(hero.getMp(), meal.magic));
    drawGauge(canvas, "limit", {72, 53, 166, 11}, hero.getLimitPercent());
  }
  // The statistic that the booster raises and the bonus so far; with `gets`, also what both would gain.
  void drawBoost(Canvas& canvas, const Item& booster, bool gets) const {
    const Stats::Id stat = raises(booster);
    canvas.picture(anim::mark(value(stat)), Matrix::at(71, 8, 0.5, 0.5));
    auto write = [&](double y, double size, const std::string& now, const std::string& gain) {
      auto style = kit::body(size);
      const double wide = stage::measureText(now + "  +" + gain, style).width;
      if (gets && wide > 136) style.size *= 136 / wide;
      kit::write(canvas, 102, y, now, style);
      if (!gets || gain == "0") return;
      const double end = 102 + stage::measureText(now, style).width;
      style.colour = kit::good;
      kit::write(canvas, end, y, "  +" + gain, style);
    };
    const int now = whole(hero.getStat(stat)), after = whole(hero.getStat(stat, booster.power));
    write(9, 17, GUI::formatSum(now), GUI::formatSum(after - now));
    write(38, 14, text("word.bonus") + std::to_string(whole(hero.bonus[stat] - 100)) + "%",
          std::to_string(booster.power) + "%");
  }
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
  showItems();
  if (section <= BOOSTERS) showHeroes();
}

const std::vector<Item*>& ItemsPage::list() const {
  if (section == FOOD) return Items::FOOD_SORTED;
  if (section == BOOSTERS) return Items::STAT_LIST;
  if (section == MATERIALS) return Items::CRAFT_LIST;
  return Items::KEY_LIST;
}

bool ItemsPage::hasAny() const {
  return std::any_of(list().begin(), list().end(), [](const Item* item) { return item && item->quantity; });
}

void ItemsPage::showItems() {
  const Box& box = section <= BOOSTERS ? RIGHT : WHOLE;
  panel(box, text(TITLES[section - 1]));
  if (!hasAny()) {
    auto style = kit::body(16);
    style.align = stage::TextStyle::centre;
    writeIn({box.x + 40, 150, box.width - 80, 60}, text("items.empty"), style);
    return;
  }
  struct Grid {
    int columns;
    double x, y, gap, rowGap;
  };
  constexpr Grid grids[] = {{6, 323, 46, 6, 0}, {2, 304, 50, 142, -124}, {13, 20, 54, 1, 4}, {5, 32, 46, 78, -70}};
  const Grid& grid = grids[section - 1];
  const double across = 50 + grid.gap, down = across + grid.rowGap;
  std::vector<Icon*> icons;
  for (Item* item : list()) {
    const int number = int(icons.size());
    const double x = grid.x + across * (number % grid.columns), y = grid.y + down * (number / grid.columns);
    if (!item || !item->quantity) {
      icons.push_back(nullptr);
      if (item) ground->make<Drawn>([=](Canvas& canvas) { kit::draw(canvas, "slot-empty", {x, y, 50, 50}); });
      continue;
    }
    Icon::OnClick choose;  // without it a press opens the tooltip
    if (section == BOOSTERS || (section == FOOD && eatenOutside(*item)))
      choose = [this, item](const Thing&) {
        stage::ignoreDoubleClick();  // it would put the item back
        hold(item == selectedItem ? nullptr : item);
      };
    const bool left = section > BOOSTERS && x > 450;  // beside the right edge its tooltip opens to the left
    Icon& icon = GUI::createIcon(*content, item, choose,
                                 {.mode = Icon::ITEM, .tooltip = left ? Tooltip::WORDS_LEFT : Tooltip::WORDS_RIGHT});
    if (section == FOOD && !choose) icon.tint.alpha = 0.5f;
    icons.push_back(&icon);

    const std::string& name = item->name[std::size_t(language())];
    if (section == KEY_ITEMS) writeIn({x + 55, y + 3, across - 58, 44}, name, kit::body(12.5));
    if (section == BOOSTERS) {
      writeIn({x + 57, y + 2, across - 58, 24}, name, kit::body(14));
      auto style = kit::body(12.5);
      style.colour = kit::good;
      const std::string stat = text("stat." + std::string(value(raises(*item))) + ".short");
      writeIn({x + 57, y + 26, across - 58, 20}, stat + " +" + std::to_string(item->power) + "%", style);
    }
  }
  GUI::createIconMatrix(icons, grid.columns, grid.x, grid.y, grid.gap, grid.rowGap);
  if (selectedItem) markChosen(content->find(selectedItem->key));
}

void ItemsPage::showHeroes() {
  panel(LEFT);
  for (Player* hero : Players::PLAYERS) {
    const int number = hero->playerNo;
    content->make<Row>(*this, *hero, "p" + std::to_string(number + (section == FOOD ? 4 : 0)));
    if (section == FOOD || !hero->inParty() || selectedItem) continue;  // no reset button while an item is chosen
    auto& reset = button("reset" + std::to_string(number), {90, 31 + 78.0 * (number - 1) + 39, 166, 28},
                         text("items.reset"), "violet", [this, hero] {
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

  const Box foot{22, BUTTON_Y - 2, 240, 34};
  auto style = kit::body(13);
  style.align = stage::TextStyle::centre;
  if (!selectedItem) {
    if (hasAny()) writeIn(foot, text("items.pickFood"), style);
  } else if (section == FOOD && selectedItem->target == TargetKinds::ALL_ALLY) {
    auto& all =
        button("p9", {22, BUTTON_Y - 3, 240, 34}, text("items.feedAll"), "gold", [this] { feedPlayer(EVERYBODY); });
    all.textSize = 16;
  } else {
    const std::string& name = selectedItem->name[std::size_t(language())];
    writeIn(foot, text("word.told", {name, selectedItem->description[std::size_t(language())]}), style);
  }
}

// Over the chin and below the hero's numbers, which have just changed.
void ItemsPage::splashOver(int number) {
  const int row = number == EVERYBODY ? 2 : number;
  menu.splash->moveTo(83 + 85, -405 + 26 + 78 * row);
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
  if (percent >= 100) return 3;  // delighted
  if (percent >= 75) return 2;   // content
  if (percent >= 50) return 1;   // calm
  if (percent >= 25) return 5;   // worried
  return 24;                     // worn out
}

void resetStatBoostingItems(Player& hero) {
  for (Item* booster : Items::STAT_LIST) {
    double& bonus = hero.bonus[raises(*booster)];
    booster->quantity += whole((bonus - 100) / booster->power);
    bonus = 100;
  }
  hero.capHPMP();
}

void openFood(MapMenu& menu, std::function<void()> goBack) {
  if (!menu.openMenu("items")) return;
  auto& page = *static_cast<ItemsPage*>(menu.openPage());
  page.goBack = std::move(goBack);
  page.selectItem(FOOD);
}

void addItemsPage() {
  MapMenu::page("items", [](MapMenu& menu, stage::Clip& place) { place.make<ItemsPage>(menu); });
}
