// The four kinds of shop. Food and materials are bought and sold in any number, equipment and rare food one at a time;
// the price of a rare food doubles with each purchase.
#include <cmath>

#include "anim/figure.h"
#include "anim/icon_art.h"
#include "data/constants.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "menus/hero_page.h"
#include "menus/menu_page.h"
#include "menus/pages.h"
#include "menus/piece_sheet.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/splash.h"

using stage::Box;
using stage::Canvas;
using stage::Matrix;

namespace {

struct Kind {
  const char *title, *keeper;
};
enum { EQUIP_SHOP, FOOD_SHOP, ITEM_SHOP, RARE_SHOP };
constexpr Kind KINDS[] = {
    {"shop.equip", "shop1"}, {"shop.food", "shop2"}, {"shop.item", "shop3"}, {"shop.rare", "shop6"}};

// Shortens large prices with the units of the language.
std::string shortPrice(long long price) {
  auto part = [&](double unit, const char* word) { return GUI::formatNumber(double(price) / unit, 8) + word; };
  if (language() == CHINESE)
    return price >= 100000000 ? part(1e8, "亿") : price >= 10000 ? part(1e4, "万") : std::to_string(price);
  return price >= 1000000 ? part(1e6, "M") : price >= 10000 ? part(1e3, "k") : std::to_string(price);
}

// Whether this hero can wear such a piece.
bool fits(Equip::Type type, int playerNo) {
  switch (type) {
    case Equip::SWORD:
      return playerNo == 1;
    case Equip::STAFF:
      return playerNo == 2;
    case Equip::GUN:
      return playerNo == 3;
    case Equip::BOW:
      return playerNo == 4;
    case Equip::HAT_MALE:
    case Equip::ARMOR_MALE:
      return playerNo % 2 == 1;
    case Equip::HAT_FEMALE:
    case Equip::ARMOR_FEMALE:
      return playerNo % 2 == 0;
    default:
      return true;
  }
}

class ShopPage : public MenuPage {
 public:
  explicit ShopPage(MapMenu& menu);

 private:
  int type;
  const std::string keeper;  // key of the shopkeeper's figure and texts
  const anim::Figure figure;
  std::vector<Thing> items;
  bool open = false, buying = true;  // open: past the greeting; buying: or else selling
  Thing choice;
  long long quantity = 1;

  Item* item() const { return std::holds_alternative<Item*>(choice) ? std::get<Item*>(choice) : nullptr; }
  long long priceOf(const Thing& thing) const;  // for one; lower while selling
  long long total() const;
  long long most() const;
  void fill();
  void greet(Canvas& canvas) const;
  void list(bool buying);
  void displayItems();
  void showChoice();
  void addQuantity(long long change);
  void buyItem();
  void sellItem();
  void cancel();
};

int typeOf(const std::string& wares) {
  return wares.starts_with("EQUIP")  ? EQUIP_SHOP
         : wares.starts_with("RARE") ? RARE_SHOP
         : wares.starts_with("FOOD") ? FOOD_SHOP
                                     : ITEM_SHOP;
}

ShopPage::ShopPage(MapMenu& menu)
    : MenuPage(menu),
      type(typeOf(menu.shop)),
      keeper(menu.keeper.empty() ? KINDS[type].keeper : menu.keeper),
      figure(anim::Figure::person(keeper)) {
  const std::pair<const char*, const std::vector<Item*>*> stores[] = {{"FOOD_SHOP", &Items::FOOD_SHOP},
                                                                      {"RARE_FOOD_SHOP", &Items::RARE_FOOD_SHOP},
                                                                      {"ITEM_SHOP_1", &Items::ITEM_SHOP_1},
                                                                      {"ITEM_SHOP_2", &Items::ITEM_SHOP_2},
                                                                      {"ITEM_SHOP_3", &Items::ITEM_SHOP_3}};
  const std::pair<const char*, const std::vector<Equip*>*> racks[] = {{"EQUIP_SHOP_1", &Equips::EQUIP_SHOP_1},
                                                                      {"EQUIP_SHOP_2", &Equips::EQUIP_SHOP_2},
                                                                      {"EQUIP_SHOP_3", &Equips::EQUIP_SHOP_3}};
  for (auto& [name, list] : stores)
    if (menu.shop == name) items.assign(list->begin(), list->end());
  for (auto& [name, list] : racks)
    if (menu.shop == name) items.assign(list->begin(), list->end());
  back->onPress = [this] {
    stage::playSound("press");
    open = false;
    cancel();
  };
  fill();
}

// ---------------------------------------------------------------- money

long long ShopPage::priceOf(const Thing& thing) const {
  if (auto* piece = std::get_if<Equip*>(&thing)) return (*piece)->cost;
  Item& item = *std::get<Item*>(thing);
  const long long price = type == RARE_SHOP ? item.price() : item.cost;
  return buying ? price : (long long)(double(price) * Constants::SELL_RATE);
}

long long ShopPage::total() const {
  return buying ? quantity * priceOf(choice) : (long long)(double(quantity * item()->cost) * Constants::SELL_RATE);
}

long long ShopPage::most() const {
  if (!buying) return item()->quantity;
  const long long price = priceOf(choice);
  return type == EQUIP_SHOP || type == RARE_SHOP ? 1 : price ? SaveData::money / price : 999;
}

void ShopPage::addQuantity(long long change) {
  const long long before = std::exchange(quantity, std::max(1LL, std::min(quantity + change, most())));
  if (quantity != before) return;
  if (buying && change > 0) refuse(text("shop.tooPoor"));
  else stage::playSound("refused");
}

void ShopPage::buyItem() {
  if (total() > SaveData::money || quantity > most()) return;
  SaveData::money -= int(total());
  if (auto* piece = std::get_if<Equip*>(&choice)) (*piece)->owned = true;
  else item()->quantity += int(quantity);
  if (type == RARE_SHOP) ++item()->purchased;
  menu.splash->go("buy");
  menu.updatePlayerBars();
  cancel();
}

void ShopPage::sellItem() {
  if (quantity > item()->quantity) return;
  SaveData::money = int(std::min<long long>(SaveData::moneyMax, SaveData::money + total()));
  item()->quantity -= int(quantity);
  menu.splash->go("sell");
  menu.updatePlayerBars();
  cancel();
}

// ---------------------------------------------------------------- what is shown

void ShopPage::list(bool buy) {
  open = true;
  buying = buy;
  cancel();
}

void ShopPage::cancel() {
  stage::ignoreDoubleClick();
  choice = {};
  quantity = 1;
  fill();
}

void ShopPage::fill() {
  clear();
  panel(LEFT, text(KINDS[type].title));
  if (open) displayItems();
  back->visible = open;
  if (!std::holds_alternative<std::monostate>(choice)) return showChoice();

  // The shopkeeper, and what can be done here.
  ground->make<Drawn>([this](Canvas& canvas) {
    canvas.push(Matrix::at(142, 218));
    HeroFigure::drawStand(canvas);
    figure.draw(canvas, Options::idlePlayers ? double(stage::ticks()) : 0);
    canvas.pop();
    if (!open) greet(canvas);
    kit::draw(canvas, "well", {62, 256, 160, 32});
    canvas.picture(anim::mark("coin"), Matrix::at(68, 260, 0.48, 0.48));
    auto style = kit::heading(18);
    style.outlineWidth = 0;
    style.align = stage::TextStyle::right;
    kit::write(canvas, 212, 260, GUI::formatSum(SaveData::money), style);
  });
  const bool trades = type == FOOD_SHOP || type == ITEM_SHOP;
  auto add = [&](const char* name, const Box& box, const char* caption, bool lit, auto use) {
    button(name, box, text(caption), lit ? "gold" : "blue", use).textSize = 16;
  };
  add("buy", {22, 300, trades ? 118.0 : 240, 40}, "shop.buy", !open || buying, [this] { list(true); });
  if (trades) add("sell", {144, 300, 118, 40}, "shop.sell", open && !buying, [this] { list(false); });
  // Only before a list is open: the list has its own way back, and one press too many would leave the shop.
  if (!open) button("exit", {22, BUTTON_Y, 240, 34}, text("shop.exit"), "red", [this] { menu.closeMenus(); });
}

// The shopkeeper's greeting, in a speech bubble.
void ShopPage::greet(Canvas& canvas) const {
  auto style = kit::paper();
  style.width = 206;
  const std::string words = text("person." + keeper + ".1"), who = text("person." + keeper + ".name");
  const double high = stage::measureText(words, style).height;
  const Box bubble{292, 112 - high / 2, style.width + 34, high + 34};
  kit::draw(canvas, "paper", bubble);
  canvas.push(Matrix::at(bubble.x + 4, 132, 1, 1, 90));
  kit::draw(canvas, "paper-tail", 0, 0);
  canvas.pop();
  kit::write(canvas, bubble.x + 17, bubble.y + 18, words, style);
  kit::drawRibbon(canvas, bubble.x + 14 + kit::ribbonWidth(who) / 2, bubble.y - 13, who);
}

void ShopPage::displayItems() {
  panel(RIGHT, text(buying ? "shop.buy" : "shop.sell"));
  // Long lists get smaller cells.
  struct Grid {
    int columns;
    double size, gap;
  };
  const std::size_t count = items.size();
  const Grid grid = type != ITEM_SHOP ? (count > 15 ? Grid{5, 1, 5} : Grid{5, 1.2, 12})
                    : count <= 35     ? Grid{7, 1, 5}
                    : count <= 54     ? Grid{9, 0.85, 1}
                                      : Grid{10, 0.76, 1};
  auto& shelf = content->make<stage::Clip>("shelf");
  shelf.scaleX = shelf.scaleY = grid.size;
  const double pitch = 50 + grid.gap;
  shelf.moveTo(RIGHT.x + (RIGHT.width - (pitch * grid.columns - grid.gap) * grid.size) / 2, 50);
  std::vector<Icon*> icons;
  bool any = false;
  for (auto& thing : items) {
    const long long price = priceOf(thing);
    if ((std::holds_alternative<Equip*>(thing) ? price : std::get<Item*>(thing)->price()) >= 500000)
      Medals::unlock("overpriced");
    auto* piece = std::get_if<Equip*>(&thing);
    if (buying ? piece && (*piece)->owned : std::get<Item*>(thing)->quantity == 0) {
      icons.push_back(nullptr);
      continue;
    }
    any = true;
    Icon::text = shortPrice(price);
    const int column = int(icons.size()) % grid.columns;
    icons.push_back(&GUI::createIcon(shelf, thing,
                                     [this](const Thing& chosen) {
                                       choice = chosen;
                                       quantity = 1;
                                       fill();
                                     },
                                     {.enabled = !buying || price <= SaveData::money,
                                      .mode = piece ? Icon::EQUIP : Icon::ITEM,
                                      .param = Icon::IN_SHOP,
                                      .tooltip = piece                       ? int(Tooltip::EQUIP_SHOP)
                                                 : column * 2 > grid.columns ? int(Tooltip::WORDS_LEFT)
                                                                             : int(Tooltip::WORDS_RIGHT)}));
    icons.back()->onRefuse = [this] { refuse(text("shop.tooPoor")); };
  }
  Icon::text.clear();
  for (std::size_t i = 0; any && i < icons.size(); ++i)
    if (!icons[i])
      shelf
          .make<Drawn>([=](Canvas& canvas) {
            kit::draw(
                canvas, "slot-empty",
                {pitch * double(i % std::size_t(grid.columns)), pitch * double(i / std::size_t(grid.columns)), 50, 50});
          })
          .setDepth(0);
  GUI::createIconMatrix(icons, grid.columns, 0, 0, grid.gap);
  if (!std::holds_alternative<std::monostate>(choice)) markChosen(shelf.find(keyOf(choice)));
  if (any) return;
  if (type == EQUIP_SHOP) Medals::unlock("bestcustomer");
  auto style = kit::body(16);
  style.align = stage::TextStyle::centre;
  content->make<Drawn>([=, words = text(buying ? "shop.soldOut" : "shop.nothingToSell")](Canvas& canvas) {
    kit::writeIn(canvas, {330, 160, 316, 60}, words, style);
  });
}

void ShopPage::showChoice() {
  auto* piece = std::get_if<Equip*>(&choice);
  const bool single = type == EQUIP_SHOP || type == RARE_SHOP;
  ground->make<Drawn>([=, this](Canvas& canvas) {
    canvas.push(Matrix::at(22, 40, 1.4, 1.4));
    kit::draw(canvas, "slot", {0, 0, 50, 50});
    canvas.picture(anim::icon(iconOf(choice)));
    canvas.pop();
    auto style = kit::heading(18);
    style.colour = kit::text;
    kit::writeIn(canvas, {102, 38, 160, 46}, nameOf(choice), style);
    style = kit::body(13);
    style.colour = kit::gold;
    const std::string below = piece ? Equips::typeText((*piece)->type)
                                    : text("word.told", {text("word.owned"), std::to_string(item()->quantity)});
    kit::writeIn(canvas, {102, 86, piece ? 76.0 : 160, 22}, "(" + below + ")", style);
    if (piece) {
      double right = 236;
      for (int number = 4; number >= 1; --number)
        if (fits((*piece)->type, number)) {
          drawHead(canvas, number, right, 84, 26);
          right -= 28;
        }
    }
    if (piece) drawPiece(canvas, **piece, {22, 114, 240, 183}, false);
    else kit::writeIn(canvas, {24, 116, 236, 66}, descriptionOf(choice), kit::body(13));
    if (!single) {
      kit::draw(canvas, "well", {100, 198, 84, 44});
      style = kit::heading(22);
      style.colour = kit::text;
      style.align = stage::TextStyle::centre;
      kit::write(canvas, 142, 205, "x" + std::to_string(quantity), style);
    }
    kit::draw(canvas, "well", {22, 303, 240, 34});
    canvas.picture(anim::mark("coin"), Matrix::at(30, 308, 0.48, 0.48));
    kit::writeIn(canvas, {60, 304, 80, 32}, text(single ? "shop.price" : "shop.total"), kit::caption(14));
    style = kit::heading(19);
    style.outlineWidth = 0;
    style.align = stage::TextStyle::right;
    kit::write(canvas, 252, 308, GUI::formatSum(total()), style);
  });
  if (!single) {
    auto add = [&](const char* name, const Box& box, const std::string& caption, long long change) {
      button(name, box, caption, "blue", [this, change] { addQuantity(change); }).textSize = 15;
    };
    add("sub10", {22, 202, 36, 36}, "-10", -10);
    add("sub1", {61, 202, 36, 36}, "-1", -1);
    add("add1", {187, 202, 36, 36}, "+1", 1);
    add("add10", {226, 202, 36, 36}, "+10", 10);
    if (!buying) button("max", {100, 250, 84, 32}, text("word.all"), "blue", [this] { quantity = most(); });
  }
  if (buying)
    button("buyItem", {22, BUTTON_Y - 3, 136, 38}, text("shop.buy"), "gold", [this] { buyItem(); }).textSize = 17;
  else button("sellItem", {22, BUTTON_Y - 3, 136, 38}, text("shop.sell"), "gold", [this] { sellItem(); }).textSize = 17;
  button("cancel", {162, BUTTON_Y - 3, 100, 38}, text("word.cancel"), "violet", [this] { cancel(); });
}

}  // namespace

void addShopPage() {
  MapMenu::page("shop", [](MapMenu& menu, stage::Clip& place) { place.make<ShopPage>(menu); });
}
