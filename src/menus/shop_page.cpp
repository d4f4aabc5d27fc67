// The four kinds of shop. Food and materials are bought and sold in any number, equipment and rare food one at a time;
// the price of a rare food doubles with each purchase.
#include <algorithm>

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

enum Type { EQUIP_SHOP, FOOD_SHOP, ITEM_SHOP, RARE_SHOP };
struct Kind {
  const char *title, *keeper;
};
constexpr Kind KINDS[] = {
    {"shop.equip", "shop1"}, {"shop.food", "shop2"}, {"shop.item", "shop3"}, {"shop.rare", "shop6"}};

Type typeOf(const std::string& wares) {
  if (wares.starts_with("EQUIP")) return EQUIP_SHOP;
  if (wares.starts_with("RARE")) return RARE_SHOP;
  if (wares.starts_with("FOOD")) return FOOD_SHOP;
  return ITEM_SHOP;
}

// Shortens large prices with the units of the language.
std::string shortPrice(long long price) {
  auto in = [&](double unit, const char* word) { return GUI::formatNumber(double(price) / unit, 8) + word; };
  if (price < 10000) return std::to_string(price);
  if (language() == CHINESE) return price < 100000000 ? in(1e4, "万") : in(1e8, "亿");
  return price < 1000000 ? in(1e3, "k") : in(1e6, "M");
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
  const Type type;
  const std::string keeper;  // key of the shopkeeper's figure and texts
  const anim::Figure figure;
  std::vector<Thing> items;
  bool open = false, buying = true;  // open: past the greeting; buying: or else selling
  Thing choice;
  long long quantity = 1;

  bool single() const { return type == EQUIP_SHOP || type == RARE_SHOP; }  // sells one at a time, and buys nothing
  Item* item() const { return std::get<Item*>(choice); }
  long long priceOf(const Thing& thing) const;  // for one; lower while selling
  long long total() const;
  long long most() const;  // that can be traded at once
  bool inStock(const Thing& thing) const;
  void fill();
  void greet(Canvas& canvas) const;
  void list(bool buying);
  void displayItems();
  void showChoice();
  void drawChoice(Canvas& canvas) const;
  void addQuantity(long long change);
  void buyItem();
  void sellItem();
  void cancel();
};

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
  if (single()) return 1;
  const long long price = priceOf(choice);
  return price ? SaveData::money / price : 999;
}

bool ShopPage::inStock(const Thing& thing) const {
  if (!buying) return std::get<Item*>(thing)->quantity > 0;
  auto* piece = std::get_if<Equip*>(&thing);
  return !piece || !(*piece)->owned;
}

void ShopPage::addQuantity(long long change) {
  const long long before = quantity;
  quantity = std::max(1LL, std::min(quantity + change, most()));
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
  auto add = [&](const char* name, const Box& box, const char* caption, bool lit, auto use) {
    button(name, box, text(caption), lit ? "gold" : "blue", use).textSize = 16;
  };
  add("buy", {22, 300, single() ? 240.0 : 118, 40}, "shop.buy", !open || buying, [this] { list(true); });
  if (!single()) add("sell", {144, 300, 118, 40}, "shop.sell", open && !buying, [this] { list(false); });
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

struct Grid {
  int columns;
  double size, gap;
};

// Long lists get smaller cells.
Grid gridFor(Type type, std::size_t count) {
  if (type != ITEM_SHOP) return count > 15 ? Grid{5, 1, 5} : Grid{5, 1.2, 12};
  if (count <= 35) return {7, 1, 5};
  if (count <= 54) return {9, 0.85, 1};
  return {10, 0.76, 1};
}

void ShopPage::displayItems() {
  panel(RIGHT, text(buying ? "shop.buy" : "shop.sell"));
  const Grid grid = gridFor(type, items.size());
  auto& shelf = content->make<stage::Clip>("shelf");
  shelf.scaleX = shelf.scaleY = grid.size;
  const double pitch = 50 + grid.gap;
  shelf.moveTo(RIGHT.x + (RIGHT.width - (pitch * grid.columns - grid.gap) * grid.size) / 2, 50);
  auto choose = [this](const Thing& chosen) {
    choice = chosen;
    quantity = 1;
    fill();
  };
  std::vector<Icon*> icons;
  for (auto& thing : items) {
    const bool piece = std::holds_alternative<Equip*>(thing);
    const long long price = priceOf(thing);
    if ((piece ? price : std::get<Item*>(thing)->price()) >= 500000) Medals::unlock("overpriced");
    if (!inStock(thing)) {
      icons.push_back(nullptr);
      continue;
    }
    const int column = int(icons.size()) % grid.columns;
    int tooltip = column * 2 > grid.columns ? Tooltip::WORDS_LEFT : Tooltip::WORDS_RIGHT;
    if (piece) tooltip = Tooltip::EQUIP_SHOP;
    Icon::text = shortPrice(price);
    icons.push_back(&GUI::createIcon(shelf, thing, choose,
                                     {.enabled = !buying || price <= SaveData::money,
                                      .mode = piece ? Icon::EQUIP : Icon::ITEM,
                                      .param = Icon::IN_SHOP,
                                      .tooltip = tooltip}));
    icons.back()->onRefuse = [this] { refuse(text("shop.tooPoor")); };
  }
  Icon::text.clear();
  const bool any = std::any_of(icons.begin(), icons.end(), [](Icon* icon) { return icon; });
  for (int i = 0; any && i < int(icons.size()); ++i) {
    if (icons[std::size_t(i)]) continue;
    auto& empty = shelf.make<Drawn>([x = pitch * (i % grid.columns), y = pitch * (i / grid.columns)](Canvas& canvas) {
      kit::draw(canvas, "slot-empty", {x, y, 50, 50});
    });
    empty.setDepth(0);
  }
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

// What is about to be traded: its picture, what it is, how many, and the price.
void ShopPage::drawChoice(Canvas& canvas) const {
  canvas.push(Matrix::at(22, 40, 1.4, 1.4));
  kit::draw(canvas, "slot", {0, 0, 50, 50});
  canvas.picture(anim::icon(iconOf(choice)));
  canvas.pop();
  auto name = kit::heading(18);
  name.colour = kit::text;
  kit::writeIn(canvas, {102, 38, 160, 46}, nameOf(choice), name);
  auto note = kit::body(13);
  note.colour = kit::gold;
  if (auto* chosen = std::get_if<Equip*>(&choice)) {
    const Equip& piece = **chosen;
    kit::writeIn(canvas, {102, 86, 76, 22}, "(" + Equips::typeText(piece.type) + ")", note);
    double right = 236;
    for (int number = 4; number >= 1; --number) {
      if (!fits(piece.type, number)) continue;
      drawHead(canvas, number, right, 84, 26);
      right -= 28;
    }
    drawPiece(canvas, piece, {22, 114, 240, 183}, false);
  } else {
    const std::string owned = text("word.told", {text("word.owned"), std::to_string(item()->quantity)});
    kit::writeIn(canvas, {102, 86, 160, 22}, "(" + owned + ")", note);
    kit::writeIn(canvas, {24, 116, 236, 66}, descriptionOf(choice), kit::body(13));
  }
  if (!single()) {
    kit::draw(canvas, "well", {100, 198, 84, 44});
    auto count = kit::heading(22);
    count.colour = kit::text;
    count.align = stage::TextStyle::centre;
    kit::write(canvas, 142, 205, "x" + std::to_string(quantity), count);
  }
  kit::draw(canvas, "well", {22, 303, 240, 34});
  canvas.picture(anim::mark("coin"), Matrix::at(30, 308, 0.48, 0.48));
  kit::writeIn(canvas, {60, 304, 80, 32}, text(single() ? "shop.price" : "shop.total"), kit::caption(14));
  auto sum = kit::heading(19);
  sum.outlineWidth = 0;
  sum.align = stage::TextStyle::right;
  kit::write(canvas, 252, 308, GUI::formatSum(total()), sum);
}

void ShopPage::showChoice() {
  ground->make<Drawn>([this](Canvas& canvas) { drawChoice(canvas); });
  if (!single()) {
    auto add = [&](const char* name, const Box& box, const std::string& caption, long long change) {
      button(name, box, caption, "blue", [this, change] { addQuantity(change); }).textSize = 15;
    };
    add("sub10", {22, 202, 36, 36}, "-10", -10);
    add("sub1", {61, 202, 36, 36}, "-1", -1);
    add("add1", {187, 202, 36, 36}, "+1", 1);
    add("add10", {226, 202, 36, 36}, "+10", 10);
    if (!buying) button("max", {100, 250, 84, 32}, text("word.all"), "blue", [this] { quantity = most(); });
  }
  const Box place{22, BUTTON_Y - 3, 136, 38};
  auto& trade = buying ? button("buyItem", place, text("shop.buy"), "gold", [this] { buyItem(); })
                       : button("sellItem", place, text("shop.sell"), "gold", [this] { sellItem(); });
  trade.textSize = 17;
  button("cancel", {162, BUTTON_Y - 3, 100, 38}, text("word.cancel"), "violet", [this] { cancel(); });
}

}  // namespace

void addShopPage() {
  MapMenu::page("shop", [](MapMenu& menu, stage::Clip& place) { place.make<ShopPage>(menu); });
}
