/*
 * Holds the pieces of equipment: reads them from a table, sorts them into lists by type and
 * answers for their values at the present level. load() fills the lists once, and everything else
 * points at those same objects, so a change of level or ownership is seen everywhere. init() puts
 * them back to the state of a new game and fills the shops. Upgrades take their materials straight
 * from the items' quantities.
 */
#include "data/equips.h"

#include <algorithm>
#include <sstream>

#include "data/records.h"
#include "data/sentences.h"
#include "data/spells.h"
#include "stage/chance.h"
#include "stage/clock.h"
#include "stage/text.h"

// By Equip::Code.
constexpr std::string_view CODES[] = {"SUMMON", "CAST", "BUFF", "BOOST", "COUNTER", "STATUS", "DRAIN_HP", "DRAIN_MP"};

// No values count as 0. A list that is shorter than the level falls back to its first value, not
// its last: at level 3, a list of two gives the first.
double Equip::atLevel(const std::vector<double>& list) const {
  if (list.empty()) return 0;
  return list.size() == 1 || int(list.size()) < level ? list[0] : list[levelIndex()];
}

// The test lets callers pass ids such as Stats::NONE, for which there is no list, and get 0.
double Equip::getStat(Stats::Id stat) const { return stat < Stats::COUNT ? atLevel(stats[stat]) : 0; }

double Equip::getStat(Stats::Id stat, bool next) const {
  auto& list = stats[stat];
  // Levels count from 1 and places from 0, so the level itself is the place of the next one: at
  // level 2 the present value is list[1] and the next list[2]. At the last level both are the
  // same. The list must not be empty, which read() ensures by filling every stat up to MAX_LEVEL.
  return list[std::clamp(next ? level : level - 1, 0, int(list.size()) - 1)];
}

// A single value counts for every level; beyond a longer list there is no resistance.
static double resisted(const std::vector<double>& list, int level) {
  if (list.size() == 1) return list[0];
  return level >= 0 && level < int(list.size()) ? list[level] : 0;
}

double Equip::resistance(Element::Id id) const {
  return id < Element::COUNT ? resisted(elementalResistance[id], levelIndex()) : 0;
}

double Equip::resistance(Status::Id id) const {
  return id < Status::COUNT ? resisted(statusResistance[id], levelIndex()) : 0;
}

std::vector<Equip::Resistance> Equip::getResistance(int offset) const {
  std::vector<Resistance> result;
  auto add = [&](Resistance::Of of, int id, const std::vector<double>& list) {
    // Values of 0 are left out, negative ones are kept. An offset of 1 tells what the next level
    // would resist; past the end of a list of several values the entry disappears.
    if (double value = resisted(list, levelIndex() + offset)) result.push_back({of, id, value});
  };
  for (auto id : Element::ELEMENTS) add(Resistance::element, id, elementalResistance[id]);
  for (auto id : Status::NEGATIVES) add(Resistance::status, id, statusResistance[id]);
  for (auto id : Stats::STATS) add(Resistance::buff, id, buffResistance[id]);
  return result;
}

// Tells only whether the materials are at hand. A piece that cannot be upgraded gives true as
// well, so a yes does not mean that it can be forged. A level for which no materials are listed
// gives false.
bool Equip::hasMaterials() const {
  if (this == Equips::empty) return false;
  if (!upgradable()) return true;
  if (levelIndex() >= int(materials.size())) return false;
  auto& needed = materials[levelIndex()];
  return std::all_of(needed.begin(), needed.end(),
                     [](auto& material) { return material.count <= material.item->quantity; });
}

bool Equip::forge() {
  if (!improvable()) return false;
  // Must come before the level rises, because levelIndex() picks the list of materials by it.
  for (auto& material : materials[levelIndex()]) material.item->quantity -= material.count;
  // Level 0 counts as 1 here, so such a piece comes out at level 2.
  level = std::max(level, 1) + 1;
  return true;
}

bool Equip::equipped() const {
  return std::any_of(Heroes::kits.begin(), Heroes::kits.end(), [&](auto* hero) {
    if (!hero) return false;
    auto worn = hero->worn();
    return std::find(worn.begin(), worn.end(), this) != worn.end();
  });
}

// Asks whether a piece is taken while a player is still choosing for one hero. What `changing`
// wears counts only in places where nothing is pending: with a new hat in pending[2] the old hat
// is free, with null there it is still worn. The other heroes' pieces always count.
bool Equip::equipped2(const std::array<Equip*, 6>& pending, const HeroKit& changing) const {
  if (std::find(pending.begin(), pending.end(), this) != pending.end()) return true;
  // In the order of `pending`.
  for (auto* hero : Heroes::kits) {
    if (!hero) continue;
    // Has to keep the same order of places as `pending`, since both are read with the same index.
    const Equip* worn[] = {hero->weapon, hero->flair1, hero->hat, hero->flair2, hero->armor, hero->flair3};
    for (int i = 0; i < 6; ++i)
      if (worn[i] == this && !(hero == &changing && pending[i])) return true;
  }
  return false;
}

Equip::Drawn Equip::randomStatus() {
  constexpr Drawn DRAWS[] = {{Status::VENOM, 5},  {Status::BURN, 5},   {Status::FREEZE, 3}, {Status::STUN, 4},
                             {Status::WET, 5},    {Status::SYPHON, 5}, {Status::DOOM, 3},   {Status::DEATH, 1},
                             {Status::DISPEL, 1}, {Status::WEAKEN, 9}, {Status::RANDOM, 0}, {Status::CURSE, 9},
                             {Status::TIRED, 9}};
  // Draws by place in the table alone. The number beside a status is handed back with it and does
  // not make it more or less likely.
  return DRAWS[stage::rules.below(std::size(DRAWS))];
}

// Puts the text together in a fixed order: the piece's own words, the status it may cause, the
// stat it may lower, then its specials. If nothing at all was added, a general phrase takes their
// place. A flair's status gets no sentence here.
std::string Equip::description(int language) const {
  constexpr const char* FALLS[] = {"ATK", "MATK", "DEF", "MDEF", "ACC", "EVA"};
  auto say = [language](const std::string& key) { return text(key, language); };
  std::string words = ownWords[std::size_t(language)];
  if (type != FLAIR && statusEffect != Status::NONE) words += say("equip.MAY_" + std::string(nameOf(statusEffect)));
  // FALLS is indexed by the stat's id, so it has to follow the order of the ids that come before
  // HP.
  if (buffEffect < Stats::HP) words += say(std::string("equip.DEBUFF_") + FALLS[buffEffect]);
  for (auto& special : specials) {
    std::string key = "equip.special." + std::string(CODES[special.code]);
    // A boost without an element has a sentence of its own, under "equip.special.BOOST_none".
    if (special.code == BOOST && special.element == Element::NONE) key += "_none";
    if (!hasText(key)) continue;  // its own words say it
    // A counter whose spell is still at level 0 gets a note added. This is worked out on each
    // call, so the text changes once the spell has a level.
    const bool unlearnt = special.code == COUNTER && special.spell && !special.spell->level;
    words += data::sentence(
        say(key), {{"SPELL", special.spell ? special.spell->name[std::size_t(language)] : ""},
                   {"STAT", special.stat < Stats::HP ? say("stat." + std::string(value(special.stat)) + ".text") : ""},
                   {"ELEMENT", special.code == BOOST ? data::elementName(special.element, language) : ""},
                   {"NOTE", unlearnt ? stage::aside(say("equip.special.onceLearnt")) : ""},
                   {"JOIN", data::join(element)},
                   {"ARTICLE", data::article(element)}});
  }
  return words.empty() ? say("equip.special.none") : words;
}

std::string Equip::toString() const {
  std::ostringstream text;
  text << "\nName: " << name[language()] << "\nType: " << Equips::typeText(type) << "\nLevel: " << level;
  for (auto [title, stat] : {std::pair("Attack", Stats::ATTACK),
                             {"Defence", Stats::DEFENCE},
                             {"Magic Attack", Stats::MAGIC_ATTACK},
                             {"Magic Defence", Stats::MAGIC_DEFENCE},
                             {"Accuracy", Stats::ACCURACY},
                             {"Evade", Stats::EVADE}})
    text << '\n' << title << ": " << getStat(stat);
  text << "\nUpgrades: ";
  for (auto& step : materials) {
    // Upgrades are told step by step, with a slash after each.
    for (auto& material : step) text << material.item->key << ' ' << material.count << ' ';
    text << "/ ";
  }
  text << "\nResistance: ";
  for (auto& [of, id, amount] : getResistance()) {
    std::string what;
    if (of == Resistance::element) what = value(Element::Id(id));
    else if (of == Resistance::status) what = value(Status::Id(id));
    else what = value(Stats::Id(id));
    // The cast is needed because toupper is undefined for negative values, which a plain char can
    // have.
    what[0] = char(std::toupper((unsigned char)what[0]));
    text << "\n\t" << what << ": " << amount;
  }
  return text.str();
}

namespace Equips {

// Empty or null until load() has run. The single pieces below are bound there by their keys, and
// `empty` is compared by address, so it must be that one object.
std::vector<Equip*> FLAIRS, MALE_HATS, FEMALE_HATS, MALE_ARMOR, FEMALE_ARMOR, BOWS, GUNS, STALVES, SWORDS, ALL_EQUIPS;
std::vector<Equip*> EQUIP_SHOP_1, EQUIP_SHOP_2, EQUIP_SHOP_3;
Equip *empty, *nursehat, *magehat, *casualshirt, *shrinemaidendress, *schooluniform, *ninjagear, *ninjaskirt;

// CAST:sawblade,0.5 / STATUS:MORALE,2,0.25 / BOOST:FIRE / DRAIN_HP
static Equip::Special special(const data::Piece& word) {
  Equip::Special result{};
  auto [code, argument] = word.cut(':');
  // The place in CODES becomes the code itself, so the table must keep the order of Equip::Code.
  auto found = std::find(std::begin(CODES), std::end(CODES), code.text);
  if (found == std::end(CODES)) {
    word.wrong("there is no special effect " + std::string(code.text));
    return result;
  }
  result.code = Equip::Code(found - CODES);
  auto parts = argument.split(',');
  // Fills up missing arguments with blank ones, so that parts[1] and parts[2] can be read whatever
  // the word contains.
  parts.resize(3, argument.part({}));
  switch (result.code) {
    case Equip::CAST:
      result.factor = parts[1].number();
      // A cast has a factor and also a spell: "CAST:sawblade,0.5" takes 0.5 here and looks up
      // sawblade below.
      [[fallthrough]];
    case Equip::SUMMON:
    case Equip::COUNTER:
      result.spell = Spells::find(parts[0]);
      break;
    case Equip::BUFF:
      result.stat = data::identifier(parts[0], Stats::NONE);
      break;
    case Equip::BOOST:
      result.element = data::identifier(parts[0], Element::NONE);
      break;
    case Equip::STATUS:
      result.status = data::identifier(parts[0], Status::NONE);
      // In "STATUS:MORALE,2,0.25" the count is 2 and the chance 0.25.
      result.count = parts[1].whole();
      result.chance = parts[2].number();
      break;
    default:
      break;
  }
  return result;
}

static void read(Equip& equip, const data::Table::Row& row) {
  // In the order of Equip::Type, as the place found here is turned into the type. listOf() and
  // typeText() index their tables by the same numbers.
  constexpr std::string_view TYPES[] = {"flair", "sword",    "staff", "gun",     "bow",
                                        "hat m", "armour m", "hat f", "armour f"};
  equip.key = row.key().text;
  auto type = std::find(std::begin(TYPES), std::end(TYPES), row["type"].text);
  if (type == std::end(TYPES)) row["type"].wrong("there is no type of equipment " + std::string(row["type"].text));
  else equip.type = Equip::Type(type - TYPES);

  auto key = "equip." + std::string(equip.key);
  equip.name = texts(key + ".name", row.key());
  // "own:1" stands for a text under the piece's own key, ending in ".d1". Anything else names a
  // text directly below "equip.", which several pieces can share.
  if (auto own = row["description"]; !own.empty())
    equip.ownWords = texts(own == "own:1" ? key + ".d1" : "equip." + std::string(own.text), own);
  equip.icon = row["icon"].whole();
  equip.skin = row["skin"].whole();
  equip.map = row["map"].wholeLevels();
  equip.cost = row["cost"].whole(123);

  // Levels without a value of their own get the first one.
  for (auto stat : Stats::STATS) {
    auto& list = equip.stats[stat] = row[value(stat)].levels();
    // Also cuts longer lists, so each stat has exactly MAX_LEVEL values: "5 7" becomes 5, 7, 5, 5
    // and so on, and a blank one all zeros. Resistances are not filled up like this, which is why
    // resisted() checks their length.
    list.resize(Equip::MAX_LEVEL, list.empty() ? 0 : list[0]);
  }
  for (auto& word : row["resistances"].words()) {
    auto [name, levels] = word.cut('=');
    Element::Id element;
    Status::Id status;
    Stats::Id stat;
    // Tries elements, then statuses, then stats, so a name that fits more than one goes to the
    // first. The comparisons with COUNT keep out ids that have no place in the arrays.
    if (::find(name.text, element) && element < Element::COUNT) equip.elementalResistance[element] = levels.levels();
    else if (::find(name.text, status) && status < Status::COUNT) equip.statusResistance[status] = levels.levels();
    else if (::find(name.text, stat) && stat < Stats::COUNT) equip.buffResistance[stat] = levels.levels();
    else word.wrong("nobody resists \"" + std::string(name.text) + "\"");
  }

  equip.element = data::identifier(row["element"], Element::NONE);
  equip.elementDegree = row["elementDegree"].whole();
  equip.statusEffect = data::identifier(row["status"], Status::NONE);
  equip.statusDegree = row["statusDegree"].levels();
  equip.statusChance = row["statusChance"].levels();
  equip.buffEffect = data::identifier(row["buff"], Stats::NONE);
  equip.buffDegree = row["buffDegree"].levels();
  equip.buffChance = row["buffChance"].levels();
  for (auto& word : row["specials"].words()) equip.specials.push_back(special(word));
  for (auto& step : row["materials"].split('/')) {
    // Added before its words are read, so that a step whose materials are not found still keeps
    // its place; that place is what ties it to a level.
    auto& materials = equip.materials.emplace_back();
    for (auto& word : step.words()) {
      auto [name, count] = word.cut('=');
      // Keeps a pointer to the item itself, so hasMaterials() sees what is owned at that moment
      // and forge() can take from it.
      if (auto* item = Items::find(name)) materials.push_back({item, count.whole()});
    }
  }
  equip.startsOwned = row["owned"] == "yes";
}

static data::Records<Equip>& records() {
  // Made on the first call and kept until the program ends. The lists, the named pieces and the
  // shops all point into it, so its pieces must not be moved.
  static data::Records<Equip> equips("equipment.tsv", "piece of equipment", read);
  return equips;
}

void load() {
  // The list of all pieces doubles as the sign that loading is done. Without this test a second
  // call would add every piece again.
  if (!ALL_EQUIPS.empty()) return;
  // Items and spells come first because read() looks them up by name for materials and specials.
  Items::load();
  Spells::load();
  auto& equips = records();
  equips.name({{"empty", &empty},
               {"nursehat", &nursehat},
               {"magehat", &magehat},
               {"casualshirt", &casualshirt},
               {"shrinemaidendress", &shrinemaidendress},
               {"schooluniform", &schooluniform},
               {"ninjagear", &ninjagear},
               {"ninjaskirt", &ninjaskirt}});
  for (auto& equip : equips.all) {
    auto& list = listOf(equip.type);
    // Two empty places before the medals: saves count pieces by their place in ALL_EQUIPS.
    if (equip.key == "swordmedal") {
      // The new places are null, both here and in the list of all pieces, so a loop over either
      // has to skip them, as init() does.
      list.resize(list.size() + 2);
      ALL_EQUIPS.resize(ALL_EQUIPS.size() + 2);
    }
    // Taken before the piece is added, so it equals the piece's place in ALL_EQUIPS, the gaps
    // included. A new row in the middle of the table would shift the numbers of all that follow.
    equip.ID = int(ALL_EQUIPS.size());
    ALL_EQUIPS.push_back(&equip);
    // The empty piece has a number like the others, but is in no list by type.
    if (&equip != empty) list.push_back(&equip);
  }
}

Equip* find(std::string_view key) { return records().find(key); }
Equip* find(const data::Piece& key) { return records().find(key); }
std::vector<Equip>& all() {
  load();
  return records().all;
}

std::vector<Equip*>& listOf(Equip::Type type) {
  // In the order of Equip::Type, where the men's hats and armour come before the women's.
  std::vector<Equip*>* LISTS[] = {&FLAIRS,    &SWORDS,     &STALVES,     &GUNS,        &BOWS,
                                  &MALE_HATS, &MALE_ARMOR, &FEMALE_HATS, &FEMALE_ARMOR};
  return *LISTS[type];
}

const std::string& typeText(Equip::Type type) {
  // Men's and women's pieces share one word, so the text cannot be used to tell the types apart.
  constexpr const char* KEYS[] = {"kind.flair", "kind.sword",  "kind.staff", "kind.gun",   "kind.bow",
                                  "kind.hat",   "kind.armour", "kind.hat",   "kind.armour"};
  return text(KEYS[type]);
}

// Sets the state of a new game: starting pieces owned, all at level 1 and unused. It may run again
// for another game, since load() then returns at once and the shops are assigned anew, so the
// December pieces are not added twice.
void init() {
  load();
  for (auto [name, shop] :
       {std::pair("EQUIP_SHOP_1", &EQUIP_SHOP_1), {"EQUIP_SHOP_2", &EQUIP_SHOP_2}, {"EQUIP_SHOP_3", &EQUIP_SHOP_3}}) {
    *shop = records().list(name);
    if (!stage::december()) continue;
    auto more = records().list("DECEMBER");
    shop->insert(shop->end(), more.begin(), more.end());
  }
  for (auto* equip : ALL_EQUIPS)
    if (equip) {
      equip->owned = equip->startsOwned;
      equip->level = 1;
      equip->uses = 0;
    }
}

}  // namespace Equips
