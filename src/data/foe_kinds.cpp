/*
 * Turns the foe content into one table of kinds, once, when kinds() or find() is first called.
 * readAll() gathers the lines of all files and goes through them twice: first a KindReader fills
 * each kind from the indented lines under its name, then readLadder() adds the ladders, which may
 * name kinds from any file. Lookups go through `byName`, whose pointers lead into `all`, so `all`
 * must not grow or move after reading. The bestiary and the scan list at the end build on that
 * table, and init() has to fill FOES before allScanned() means anything.
 */
#include "data/foe_kinds.h"

#include <algorithm>

#include "data/items.h"
#include "data/lists.h"
#include "stage/content.h"

using data::Piece;

// The first outcome that lists r wins. The pointer leads into `outcomes`, so it holds only until
// another outcome is added; outcome() in the reader uses it just as a test for that reason.
const FoeKind::Outcome* FoeKind::outcome(int r) const {
  for (auto& outcome : outcomes)
    if (std::find(outcome.values.begin(), outcome.values.end(), r) != outcome.values.end()) return &outcome;
  return nullptr;
}

const FoeKind::Routine* FoeKind::routine(Name name) const {
  for (auto& routine : routines)
    if (routine.name == name) return &routine;
  return nullptr;
}

// This text is what `scannedFoes` holds and isScanned2() compares, so a changed prefix would make
// kinds in existing saves count as not scanned.
std::string FoeKind::className() const { return "foes::" + std::string(name.text()); }

namespace {

// Reads one kind, line by line.
struct KindReader {
  FoeKind& kind;
  data::ScriptReader reader{data::ScriptReader::foe};

  // The next functions take a pair such as HP=470. They return false if they don't know the key.
  bool setting(const Piece& key, const Piece& value) {
    // swapLayers reads its number, so 0 turns it off, whereas the last three are switched on by
    // their key alone, whatever value follows.
    if (key == "hit2HP") kind.hit2HP = value.whole();
    else if (key == "hit3HP") kind.hit3HP = value.whole();
    else if (key == "hitAnim") kind.hitAnim = value.text;
    else if (key == "hit2Anim") kind.hit2Anim = value.text;
    else if (key == "hit3Anim") kind.hit3Anim = value.text;
    else if (key == "dieAnim") kind.dieAnim = value.text;
    else if (key == "swapLayers") kind.swapLayers = value.whole();
    else if (key == "immortal") kind.immortal = true;
    else if (key == "zombieMode") kind.zombieMode = true;
    else if (key == "unreplacable") kind.unreplacable = true;
    else return false;
    return true;
  }

  bool body(const Piece& key, const Piece& value) {
    if (key == "variant") {
      // With a first term of 2 and 3 draws the variants run from 2 to 2 + (3 - 1) = 4. Without
      // draws, max() keeps the last variant from falling below the first.
      auto variants = reader.amount(value);
      kind.firstVariant = int(variants.terms[0].number);
      kind.lastVariant = kind.firstVariant + std::max(0, variants.draws - 1);
    } else if (key == "december") {
      kind.decemberVariant = value.whole();
    } else if (key == "size") {
      kind.graphicScale = value.whole();
    } else if (value.empty()) {
      // A word without a value is taken as the clip's name, after the known keys were tried. A
      // missing clip is reported here, and the function still returns true so that pairs() doesn't
      // report the word again.
      kind.clip = Clips::find(key.text);
      if (!kind.clip) key.wrong("there is no clip " + std::string(key.text));
    } else {
      return false;
    }
    return true;
  }

  bool stat(const Piece& key, const Piece& value) {
    Stats::Id stat;
    // The bound matters as much as the name: an id from COUNT on would write past the end of the
    // array.
    if (!find(key.text, stat) || stat >= Stats::COUNT) return false;
    kind.stats[stat] = value.number();
    return true;
  }

  bool reward(const Piece& key, const Piece& value) {
    // Pairs each key with the member it fills, so a further reward of type double needs only
    // another pair here.
    for (auto [name, field] :
         {std::pair("EXP", &FoeKind::EXP), {"AP", &FoeKind::AP}, {"SP", &FoeKind::SP}, {"gold", &FoeKind::gold}})
      if (key == name) {
        kind.*field = value.number();
        return true;
      }
    return false;
  }

  bool drop(const Piece& key, const Piece& value) {
    if (auto* item = Items::find(key)) kind.drops.push_back({item, value.whole()});
    return true;  // an unknown item is already reported
  }

  static bool setResistance(FoeKind::Resistances& to, const Piece& key, const Piece& value) {
    Element::Id element;
    Status::Id status;
    Stats::Id stat;
    // A name is tried as an element, then as a bad status, then as a statistic, and the first that
    // fits takes the value.
    if (find(key.text, element) && element < Element::COUNT) to.elements[element] = value.number();
    else if (find(key.text, status) && status < Status::COUNT) to.statuses[status] = value.number();
    else if (find(key.text, stat) && stat < Stats::COUNT) to.buffs[stat] = value.number();
    else return false;
    return true;
  }
  // Writes the value to both sets, so a "stronger" line must stand below the "resists" line for
  // the same key. With 50 under "resists" and then 20 under "stronger" the sets hold 50 and 20;
  // the other way round, both end up with 50.
  bool resistance(const Piece& key, const Piece& value) {
    return setResistance(kind.resistances, key, value) && strongerResistance(key, value);
  }
  bool strongerResistance(const Piece& key, const Piece& value) {
    return setResistance(kind.strongerResistances, key, value);
  }

  // 3,4 magic / 0 attack 12,-60 / 2 hide>attack / 5 attack3 swapLayers=0 X=-400 Y=0
  void outcome(const std::vector<Piece>& words) {
    FoeKind::Outcome result;
    for (auto& value : words[0].split(',')) {
      if (kind.outcome(value.whole())) value.wrong("the outcome " + std::string(value.text) + " stands here twice");
      result.values.push_back(value.whole());
    }
    if (words.size() < 2) return words[0].wrong("what does it play?");
    auto [motion, then] = words[1].cut('>');
    result.motion = Name(motion.text);
    result.then = Name(then.text);
    std::vector<Piece> before(words.begin() + 2, words.end());
    // A third word without "=" is the approach: "12,-60" gives 12 steps and an offset of -60. It
    // is removed so that only settings such as X=-400 reach the script; a word with "=" means
    // there is no approach and stays.
    if (!before.empty() && before[0].text.find('=') == std::string_view::npos) {
      auto [steps, offset] = before[0].cut(',');
      result.steps = steps.whole();
      result.offset = offset.number();
      before.erase(before.begin());
    }
    if (!before.empty()) result.before = reader.script(before);
    kind.outcomes.push_back(std::move(result));
  }

  // attack3 @attack,attack2: pound:28/2 reach:one_enemy
  void routine(const Piece& head, const std::vector<Piece>& words) {
    FoeKind::Routine result;
    auto names = head.words();
    result.name = Name(names[0].text);
    if (kind.routine(result.name)) head.wrong(std::string(names[0].text) + " stands here twice");
    // Everything after the routine's name must start with "@". "@attack,attack2" adds two motions,
    // and a lone "@" adds one empty name, the mark for a routine that the battle calls.
    for (std::size_t i = 1; i < names.size(); ++i) {
      auto rest = names[i].part(names[i].text.substr(1));
      if (names[i].text[0] == '@') {
        for (auto& motion : rest.split(',')) result.motions.emplace_back(motion.text);
        if (rest.empty()) result.motions.emplace_back();
      } else {
        names[i].wrong("what is \"" + std::string(names[i].text) + "\" here?");
      }
    }
    result.script = reader.script(words);
    kind.routines.push_back(std::move(result));
  }

  // c=0 AUTOLIFE=5
  void begins(const std::vector<Piece>& words) {
    // Plain settings such as c=0 name fields of the foe; a key with ":" in it doesn't count. They
    // are noted before the script of this line is read and stay in this kind's reader for the
    // lines below, while the next kind starts with a new reader.
    for (auto& word : words)
      if (auto [key, value] = word.cut('='); !value.empty() && key.text.find(':') == std::string_view::npos)
        reader.ownFields.emplace_back(key.text);
    kind.begins = reader.script(words);
  }

  // if:story: event:OAK_DEFEATED
  void victory(std::vector<Piece> words) {
    // Cuts the condition out of its frame: "if:story:" has 9 characters, so 5 are taken from place
    // 3, which gives "story". For a bare "if:" the length 3 - 4 wraps round to the largest number,
    // and substr() then returns an empty text.
    if (!words.empty() && words[0].text.starts_with("if:") && words[0].text.ends_with(':')) {
      kind.victoryWhen = reader.tests(words[0].part(words[0].text.substr(3, words[0].text.size() - 4)));
      words.erase(words.begin());
    }
    kind.victory = reader.script(words);
  }

  // stats HP=470 attack=6
  void pairs(const std::vector<Piece>& words, bool (KindReader::*take)(const Piece& key, const Piece& value)) {
    // Starts at 1 because words[0] is the line's own keyword, needed only for the message. A pair
    // that `take` refuses is reported, and the others are still tried.
    for (std::size_t i = 1; i < words.size(); ++i) {
      auto [key, value] = words[i].cut('=');
      if (!(this->*take)(key, value))
        words[i].wrong("\"" + std::string(words[0].text) + "\" knows no \"" + std::string(key.text) + "\"");
    }
  }

  void read(const data::Line& line) {
    auto words = line.words();
    auto first = words.front();
    std::vector<Piece> rest(words.begin() + 1, words.end());
    // "3,4" and "-1" are outcomes; "attack3" is not, because of its letters, nor is a lone "-",
    // because the last character must be a digit.
    const bool isOutcome = std::isdigit((unsigned char)first.text.back()) &&
                           first.text.find_first_not_of("-,0123456789") == std::string_view::npos;
    if (first == "ladder1" || first == "ladder2") return;  // see readLadder(), once all kinds are known
    // The keywords come first because their scripts can contain colons too, as in "victory
    // if:story: event:OAK_DEFEATED". Only what is left is cut into head and script and read as a
    // routine.
    if (first == "body") pairs(words, &KindReader::body);
    else if (first == "stats") pairs(words, &KindReader::stat);
    else if (first == "gives") pairs(words, &KindReader::reward);
    else if (first == "resists") pairs(words, &KindReader::resistance);
    else if (first == "stronger") pairs(words, &KindReader::strongerResistance);
    else if (first == "drops") pairs(words, &KindReader::drop);
    else if (first == "has") pairs(words, &KindReader::setting);
    else if (first == "begins") begins(rest);
    else if (first == "hard") kind.hard = reader.script(rest);
    else if (first == "turn") kind.turn = reader.script(rest);
    else if (first == "medals") kind.medals = reader.script(rest);
    else if (first == "also") kind.also = reader.script(rest);
    else if (first == "victory") victory(rest);
    else if (isOutcome) outcome(words);
    else if (auto [head, script] = line.cutHead(); !head.empty()) routine(head, script.words());
    else first.wrong("what is \"" + std::string(first.text) + "\"?");
  }
};

// ladder2 75,50,25: ClayWhite|ClayBlue FishGold last MonolithViking
void readLadder(FoeKind& kind, const data::Line& line) {
  auto [head, lists] = line.cutHead();
  auto names = head.words();
  if (names.size() != 2) return line.wrong("a ladder is told as ladder1 80,60: KIND|KIND KIND");
  // The comparison serves as the index: ladder1 goes to place 0, ladder2 to place 1.
  auto& ladder = kind.ladders[names[0] == "ladder2"];
  for (auto& health : names[1].split(',')) ladder.health.push_back(health.whole());
  bool last = false;
  // Each word is one list, with "|" between its kinds. The example above gives two lists,
  // ClayWhite with ClayBlue and FishGold alone, then MonolithViking as `last`. Should several
  // words follow "last", the final one replaces those before it.
  for (auto& word : lists.words()) {
    if (word == "last") {
      last = true;
      continue;
    }
    std::vector<const FoeKind*> kinds;
    for (auto& name : word.split('|'))
      if (auto* foe = Foes::find(name.text)) kinds.push_back(foe);
      else name.wrong("there is no foe " + std::string(name.text));
    if (last) ladder.last = kinds;
    else ladder.lists.push_back(kinds);
  }
}

// Not static in Foes::kinds(), since readLadder() calls Foes::find() while the kinds are still being read.
std::vector<FoeKind> all;
std::vector<FoeKind*> byName;  // by Name::id(), null for words that name no foe

void readAll() {
  // True from the first kind on, so the find() calls of readLadder() return here instead of
  // starting over.
  if (!all.empty()) return;
  std::vector<data::Line> lines;
  for (auto& file : stage::contentIn("foes"))
    for (auto& line : data::lines("foes/" + file)) lines.push_back(line);
  // Reserves one place for each line without indent, exactly as many as the loop below adds.
  // `byName` and the ladders keep addresses of these elements, which a reallocation would leave
  // dangling.
  all.reserve(std::count_if(lines.begin(), lines.end(), [](auto& line) { return !line.indent; }));

  // What a kind has unless its lines say otherwise. The fills must come first, since the two loops
  // then lower to 1 only the statuses and statistics in their lists.
  FoeKind::Resistances usual;
  usual.elements.fill(1);
  usual.statuses.fill(100);
  usual.buffs.fill(100);
  for (auto status : Status::RESISTANCE) usual.statuses[status] = 1;
  for (auto stat : Buff::BUFFS_SHORT) usual.buffs[stat] = 1;

  for (std::size_t i = 0; i < lines.size();) {
    auto& head = lines[i++];
    // Only indented lines above the very first name get here; the inner loop below uses up those
    // that belong to a kind.
    if (head.indent) continue;
    auto& kind = all.emplace_back();
    kind.name = Name(head.text);
    kind.file = head.file;
    kind.line = head.line;
    // SlimeGreen gets its texts from foe.slimegreen.name and foe.slimegreen.d1.
    auto key = "foe." + lowerCase(head.text);
    kind.fname = texts(key + ".name", head);
    kind.description = texts(key + ".d1", head);
    kind.resistances = kind.strongerResistances = usual;
    KindReader reader{kind};
    for (; i < lines.size() && lines[i].indent; ++i) reader.read(lines[i]);
    // Ids are shared with words that aren't foes, so the table grows to the id at hand and the
    // places between are null.
    if (kind.name.id() >= int(byName.size())) byName.resize(kind.name.id() + 1);
    if (byName[kind.name.id()]) head.wrong("the foe " + std::string(head.text) + " stands here twice");
    byName[kind.name.id()] = &kind;
  }
  // The second pass, now that `byName` is complete: a ladder can name a kind that stands further
  // down or in a later file.
  FoeKind* kind = nullptr;
  for (auto& line : lines) {
    if (!line.indent) kind = byName[Name(line.text).id()];
    else if (line.text.starts_with("ladder")) readLadder(*kind, line);
  }
}

}  // namespace

namespace Foes {

std::vector<const FoeKind*> FOES;
std::vector<std::string> scannedFoes;

const std::vector<FoeKind>& kinds() {
  readAll();
  return all;
}

const FoeKind* find(Name name) {
  readAll();
  // The table ends at the highest id of any kind, so an id beyond it can't belong to a foe.
  return name.id() < int(byName.size()) ? byName[name.id()] : nullptr;
}

void init() {
  if (!FOES.empty()) return;
  // The order of the list becomes the order of the bestiary. An unknown name leaves no gap: the
  // kinds behind it move up.
  for (auto& name : data::list("BESTIARY"))
    if (auto* kind = find(name.text)) FOES.push_back(kind);
    else name.wrong("there is no foe " + std::string(name.text));
}

bool isScanned2(const FoeKind& kind) {
  return std::find(scannedFoes.begin(), scannedFoes.end(), kind.className()) != scannedFoes.end();
}

bool addScan(const FoeKind& kind) {
  if (isScanned2(kind)) return false;
  scannedFoes.push_back(kind.className());
  return true;
}

bool allScanned() {
  // Kinds outside the bestiary don't count. For an empty FOES all_of() answers true.
  return std::all_of(FOES.begin(), FOES.end(), [](auto* kind) { return isScanned2(*kind); });
}

}  // namespace Foes
