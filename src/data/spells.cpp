/*
 * Turns the rows of spells.tsv into the single set of spell objects and keeps the rules for
 * learning, placing and forgetting them. load() runs in two passes: the records are filled and the
 * lists built, then descriptions and requirements are added. init() loads and then resets the
 * state for a new game. The lists and the heroes' kits hold pointers to the same records, so a
 * spell's level is shared by all heroes, and a bonus skill's position in BONUS_SKILLS decides its
 * place in a hero's lists.
 */
#include "data/spells.h"

#include <algorithm>

#include "data/records.h"
#include "data/sentences.h"

namespace {

// The value of a level counted from 0; beyond the list the last one counts.
double at(const std::vector<double>& list, int level) {
  // An empty list is caught first: clamp() would get an upper bound of -1, below its lower one.
  return list.empty() ? 0 : list[std::clamp(level, 0, int(list.size()) - 1)];
}

template <class Record>
bool contains(const std::vector<Record*>& list, const Record& record) {
  return std::find(list.begin(), list.end(), &record) != list.end();
}

int bonusPosition(const Spell& spell) {
  auto found = std::find(Spells::BONUS_SKILLS.begin(), Spells::BONUS_SKILLS.end(), &spell);
  return found == Spells::BONUS_SKILLS.end() ? -1 : int(found - Spells::BONUS_SKILLS.begin());
}

// Where a bonus skill stands in a hero's lists.
Spell*& slot(HeroKit& hero, int position) {
  // The list follows from limitType(), thus from the MP, not from the group. Limit breaks start at
  // place 3: position 2 goes to skillsLimit[5], and a shorter list grows to six, with null in the
  // gaps. The position must be valid, as nothing checks it here, and the reference holds only
  // until the list grows again.
  bool limit = Spells::BONUS_SKILLS[position]->limitType();
  auto& list = limit ? hero.skillsLimit : hero.skillsSub;
  std::size_t place = position + (limit ? 3 : 0);
  if (list.size() <= place) list.resize(place + 1);
  return list[place];
}

bool holds(const HeroKit& hero, const Spell& spell) {
  return contains(hero.skillsSub, spell) || contains(hero.skillsLimit, spell);
}

}  // namespace

SpellStats Spell::getStats(double percent, int asked) {
  // Levels count from 1, lists from 0: level 3 reads index 2. Level 0, not learnt, reads the first
  // value just as level 1 does.
  int i = std::max(0, (asked == -1 ? level : asked) - 1);
  if (!Spells::heroActs) i = 0;
  double share = percent / 100;
  SpellStats stats;
  stats.type = type;
  stats.randomness = randomness;
  stats.damage = at(damage, i) * share;
  stats.element = element;
  stats.elementDegree = elementDegree;
  stats.statusEffect = statusEffect;
  stats.statusChance = at(statusChance, i) * share;
  stats.statusDegree = at(statusDegree, i);
  stats.buffEffect = buffEffect;
  stats.buffChance = at(buffChance, i) * share;
  stats.buffDegree = at(buffDegree, i);
  stats.accuracy = accuracy;
  stats.critical = critical;
  stats.statusOnly = statusOnly;
  stats.berserkable = berserkable;
  stats.ignoreDef = ignoreDef;
  stats.MP = at(MP, i);
  // The bonus replaces the damage from the list but is still scaled: 300 at 50 percent gives 150.
  // It is cleared so that the next hit doesn't use it again.
  if (Spells::bonusDamage) {
    stats.damage = Spells::bonusDamage * share;
    Spells::bonusDamage = 0;
  }
  return stats;
}

std::vector<Spell*> Spell::getDependencies() const {
  constexpr std::string_view FREE[] = {"holyfire", "geyser", "hellfire",  "revive",    "sanddune",   "abzero",
                                       "tsunami",  "ion",    "supernova", "blackhole", "annihilate", "criticalshot"};
  // With the cheat these spells ask for nothing, so canLearnSkill() agrees at once; others keep
  // their requirements.
  if (Spells::learnAllSkills && std::find(std::begin(FREE), std::end(FREE), key) != std::end(FREE)) return {};
  return dependencies;
}

bool Spell::playableBy(int playerNo) const {
  // A single label serves any hero, whatever the number. Otherwise the hero's own entry must be
  // filled: with two labels and two empty ones, heroes 1 and 2 can use the spell.
  return animation.size() == 1 || (playerNo > 0 && playerNo <= int(animation.size()) && animation[playerNo - 1]);
}

Name Spell::animationOf(int playerNo) const {
  auto& labels = animation2.empty() ? animation : animation2;
  if (labels.empty()) return {};
  return labels.size() == 1 ? labels[0] : labels[std::clamp(playerNo, 1, int(labels.size())) - 1];
}

namespace Spells {

std::vector<Spell*> ALL_SPELLS, BONUS_SKILLS, summons, UNOWNED_SPELLS;
Spell *defend, *skip, *swap, *standby, *flee, *catsword, *rapture, *scanbot;

std::string HITS(int hits, int language) {
  if (hits == 2) return text("spell.hit_twice", language);
  return text("spell.hits", language) + (language == CHINESE ? "" : " ") + std::to_string(hits) +
         text("spell.times", language);
}

std::string SIMPLE(Tier tier, Element::Id element, Form form, int language) {
  constexpr const char* TIERS[] = {"spell.skill_basic", "spell.skill_advanced", "spell.skill_expert"};
  auto tierWord = text(TIERS[tier], language);
  auto kind = text(form == magic ? "spell.skill_magic" : "spell.skill_attack", language);
  // Adjectives that agree with the kind have two forms: "básico/básica".
  if (auto slash = tierWord.find('/'); slash != tierWord.npos)
    tierWord = form == magic ? tierWord.substr(slash + 1) : tierWord.substr(0, slash);
  // "Feuerattacke", but "neutrale Attacke".
  if (language == GERMAN && data::join(element) == " ") kind[0] = char(std::toupper(kind[0]));
  return data::sentence(text("spell.phrase", language), {{"TIER", tierWord},
                                                         {"KIND", kind},
                                                         {"ELEMENT", data::elementName(element, language)},
                                                         {"ARTICLE", data::article(element)},
                                                         {"JOIN", data::join(element)}});
}

// The key of a sentence: HITS_ALL, limit, own:1, or another spell's own:sawblade.1.
static std::string sentenceKey(const Spell& spell, const data::Piece& word) {
  // For the spell fireball, own:1 gives spell.fireball.d1, while own:sawblade.1 gives
  // spell.sawblade.d1: without a dot, the argument is the number itself.
  auto [what, argument] = word.cut(':');
  if (what == "limit") return "spell.LIMIT_BREAK";
  if (what == "own") {
    auto [owner, number] = argument.cut('.');
    if (number.empty()) return "spell." + std::string(spell.key) + ".d" + std::string(argument.text);
    return "spell." + std::string(owner.text) + ".d" + std::string(number.text);
  }
  std::string key = "spell." + std::string(what.text);
  return hasText(key) ? key : "equip." + std::string(what.text);  // some are shared with equipment
}

// One word of a description, in all languages.
static Texts describe(const Spell& spell, const data::Piece& word) {
  Texts result;
  auto [what, argument] = word.cut(':');
  // Same order as Tier, since the index found is cast to it.
  constexpr std::string_view TIERS[] = {"basic", "advanced", "expert"};
  auto tier = std::find(std::begin(TIERS), std::end(TIERS), what.text);
  if (tier != std::end(TIERS)) {
    auto [name, form] = argument.cut(':');
    auto element = data::identifier(name, Element::NONE);
    for (int i = 0; i < LANGUAGES; ++i)
      result[i] = SIMPLE(Tier(tier - TIERS), element, form == "magic" ? magic : attack, i);
  } else if (what == "hits") {
    for (int i = 0; i < LANGUAGES; ++i) result[i] = HITS(spell.hits, i);
  } else if (what == "like") {
    auto* other = find(argument.text);
    // Both lie in the same vector, so the smaller address is the earlier row. A later spell would
    // still have an empty description at this point.
    if (other && other < &spell) return other->description;  // a spell further up, whose description is ready
    argument.wrong("no spell above is called " + std::string(argument.text));
  } else {
    return texts(sentenceKey(spell, word), word);
  }
  return result;
}

static std::vector<Name> labels(const data::Piece& cell) {
  std::vector<Name> result;
  for (auto& label : cell.split('/')) result.emplace_back(label.text);
  // Several labels become exactly four, one per hero: two are filled up with two empty ones. A
  // single label must stay alone, since its count of one tells playableBy() that any hero can use
  // it.
  if (result.size() > 1) result.resize(4);
  return result;
}

static void read(Spell& spell, const data::Table::Row& row) {
  // In the order of Spell::Group, as the index is cast to it; a new group has to be put at the
  // same place in both.
  constexpr std::string_view GROUPS[] = {"Zari",      "Duzeror", "Zeviz",       "Vuza",   "command",
                                         "secondary", "bonus",   "bonus limit", "summon", "foe"};
  spell.key = row.key().text;
  auto group = std::find(std::begin(GROUPS), std::end(GROUPS), row["group"].text);
  // A spell of an unknown group is reported and keeps the default, foeSpell, which load() leaves
  // out of its lists.
  if (group == std::end(GROUPS)) row["group"].wrong("there is no group " + std::string(row["group"].text));
  else spell.group = Spell::Group(group - GROUPS);

  // Summoned creatures are called as in the bestiary.
  auto foe = row["nameOf"];
  auto name = foe.empty() ? "spell." + std::string(spell.key) + ".name" : "foe." + std::string(foe.text) + ".name";
  // The second half of another spell needs no name: it is shown nowhere.
  if (spell.group != Spell::secondary || hasText(name)) spell.name = texts(name, row.key());
  spell.icon = row["icon"].whole();
  spell.AP = row["AP"].wholeLevels();
  spell.MP = row["MP"].levels();
  spell.damage = row["damage"].levels();
  spell.foeDamage = row["foeDamage"].number();
  spell.hits = row["hits"].whole(1);
  if (spell.hits < 1) {
    row["hits"].wrong("a spell hits at least once");
    spell.hits = 1;
  }
  spell.type = data::identifier(row["type"], Stats::ATTACK);
  spell.target = data::identifier(row["target"], TargetKinds::ONE_ENEMY);
  spell.element = data::identifier(row["element"], Element::NONE);
  spell.elementDegree = row["elementDegree"].whole();
  spell.statusEffect = data::identifier(row["status"], Status::NONE);
  spell.statusDegree = row["statusDegree"].levels();
  spell.statusChance = row["statusChance"].levels();
  spell.buffEffect = data::identifier(row["buff"], Stats::NONE);
  spell.buffDegree = row["buffDegree"].levels();
  spell.buffChance = row["buffChance"].levels();
  spell.accuracy = row["accuracy"].whole(100);
  spell.critical = row["critical"].whole(10);
  spell.randomness = row["randomness"].whole(10);
  for (auto& flag : row["flags"].words())
    if (flag == "berserkable") spell.berserkable = true;
    else if (flag == "statusOnly") spell.statusOnly = true;
    else if (flag == "ignoreDef") spell.ignoreDef = true;
    else flag.wrong("what is \"" + std::string(flag.text) + "\"?");
  spell.MC = Name(row["clip"].text);
  spell.animation = labels(row["animation"]);
  spell.animation2 = labels(row["animation2"]);
  spell.startLevel = row["level"].whole();
  spell.startOwned = row["owned"] != "no";
}

static data::Records<Spell>& records() {
  static data::Records<Spell> spells("spells.tsv", "spell", read);
  return spells;
}

void load() {
  // A second run would append to the lists and to the descriptions again, so a filled list ends it
  // here.
  if (!ALL_SPELLS.empty()) return;
  auto& spells = records();
  for (auto& spell : spells.all) {
    // These kinds stay out of the lists and keep ID -1, so init() doesn't reset them either.
    if (spell.group == Spell::command || spell.group == Spell::secondary || spell.group == Spell::foeSpell) continue;
    spell.ID = int(ALL_SPELLS.size());
    ALL_SPELLS.push_back(&spell);
    if (spell.group == Spell::bonusSpell || spell.group == Spell::bonusLimit) BONUS_SKILLS.push_back(&spell);
    if (spell.group == Spell::summon) summons.push_back(&spell);
    if (!spell.startOwned) UNOWNED_SPELLS.push_back(&spell);
  }
  spells.name({{"defend", &defend},
               {"skip", &skip},
               {"swap", &swap},
               {"standby", &standby},
               {"flee", &flee},
               {"catsword", &catsword},
               {"rapture", &rapture},
               {"scanbot", &scanbot}});

  // Descriptions and requirements name other spells, so they come last.
  data::Table table("spells.tsv");
  // Walks in step with the rows, so the records must stand in the order of the file, one for each
  // row.
  auto* spell = spells.all.data();
  for (auto& row : table) {
    // limit expert:WATER:magic HITS_ALL own:1 hits
    for (auto& word : row["description"].words()) {
      auto part = describe(*spell, word);
      for (int i = 0; i < LANGUAGES; ++i) spell->description[i] += part[i];
    }
    for (auto& needed : row["requires"].words())
      if (auto* other = find(needed)) spell->dependencies.push_back(other);
    ++spell;
  }
}

Spell* find(std::string_view key) { return records().find(key); }
Spell* find(const data::Piece& key) { return records().find(key); }
std::vector<Spell>& all() {
  load();
  return records().all;
}

void init() {
  load();
  for (auto* spell : ALL_SPELLS) {
    spell->uses = 0;
    // With debugAllSpells, a spell that starts at 0 keeps the level it has; one with a start level
    // is still set back to it.
    if (!debugAllSpells || spell->startLevel) spell->level = spell->startLevel;
    if (!debugAllSpells) spell->owned = true;
  }
  for (auto& hero : Heroes::records())
    if (auto* kit = Heroes::kits[hero.number - 1]; kit && hero.firstBonusSpell)
      learnBonusSpell(*kit, *hero.firstBonusSpell);
  if (!debugAllSpells)
    for (auto* spell : UNOWNED_SPELLS) spell->owned = false;
}

void verifySkills() {
  if (learnAllSkills) return;
  for (auto* hero : Heroes::kits) {
    if (!hero) continue;
    // Goes by index, since forgetBonusSpell() writes null into the very list that is being walked.
    for (auto* list : {&hero->skillsSub, &hero->skillsLimit})
      for (std::size_t i = 0; i < list->size(); ++i)
        if (auto* spell = (*list)[i]; spell && !spell->playableBy(hero->playerNo)) forgetBonusSpell(*hero, *spell);
  }
}

std::vector<Spell*> getBonusSkills(const HeroKit& hero) {
  std::vector<Spell*> result;
  for (auto* spell : BONUS_SKILLS)
    if (learnAllSkills || spell->playableBy(hero.playerNo)) result.push_back(spell);
  return result;
}

bool inUse(const HeroKit& hero, const Spell& spell) {
  return std::any_of(Heroes::kits.begin(), Heroes::kits.end(),
                     [&](auto* other) { return other && other != &hero && holds(*other, spell); });
}

int inUseBy(const Spell& spell) {
  for (auto* hero : Heroes::kits)
    if (hero && holds(*hero, spell)) return hero->playerNo;
  return 0;
}

bool hasSpell(const HeroKit& hero, const Spell& spell) {
  // Holding alone isn't enough: a bonus skill can stand in its slot at level 0.
  return spell.level > 0 && (contains(hero.skillsMain, spell) || holds(hero, spell));
}

int countBonusSkills(const HeroKit& hero) {
  // Empty places are null and don't count; limit breaks lie in the other list and are left out.
  return int(std::count_if(hero.skillsSub.begin(), hero.skillsSub.end(), [](auto* spell) { return spell; }));
}

bool canLearnSkill(const HeroKit& hero, const Spell& spell, bool bonus) {
  // Only learnt spells count, and for a bonus skill those in skillsSub as well. With two needed
  // and one learnt, a bonus skill may be learnt and a hero's own skill may not. AP and ownership
  // play no part here.
  auto needed = spell.getDependencies();
  auto learnt = std::size_t(std::count_if(needed.begin(), needed.end(), [&](auto* other) {
    return other->level > 0 && (contains(hero.skillsMain, *other) || (bonus && contains(hero.skillsSub, *other)));
  }));
  return bonus ? learnt > 0 || needed.empty() : learnt == needed.size();
}

// Puts the spell in its slot but leaves its level alone. One that is no bonus skill has position
// -1 and is ignored.
void learnBonusSpell(HeroKit& hero, Spell& spell) { placeBonusSpell(hero, bonusPosition(spell)); }

void placeBonusSpell(HeroKit& hero, int position) {
  if (position >= 0 && position < int(BONUS_SKILLS.size())) slot(hero, position) = BONUS_SKILLS[position];
}

void forgetBonusSpell(HeroKit& hero, Spell& spell) {
  int position = bonusPosition(spell);
  if (position < 0) return;
  hero.recentSkills.clear();
  // Gives back the AP of each learnt level: with prices 20, 40 and 80, level 2 returns 60. This
  // has to come before reset(), which sets the level to 0. The refund goes to the hero passed in,
  // so he must be the one who holds the spell.
  for (int i = 0; i < spell.level && i < spell.levels(); ++i) hero.AP += spell.AP[i];
  // Set to null instead of removed, so that the other skills keep their places.
  slot(hero, position) = nullptr;
  spell.reset();
}

}  // namespace Spells
