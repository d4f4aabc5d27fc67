/*
 * Turns the words of content into Steps whose names, fields and amounts are already looked up.
 * ScriptReader::script walks the words in order and decides what each one is: control flow, a
 * field to set, a row of WORDS or a clip's call. The argument then goes down through readWord and
 * readOther or through readField, and amounts and tests both resolve their fields in ask. That
 * lookup depends on owner and ownFields, so both must be set before anything is parsed. The words
 * behind Name are shared by the whole program and their table only grows, so a number stays good
 * once given out.
 */
#include "data/script.h"

#include <algorithm>
#include <deque>
#include <unordered_map>

namespace {

// All words of content so far; number 0 is no word.
struct Words {
  // A deque because adding at its end leaves the strings where they are, and the keys of `numbers`
  // are views into them. In a vector, growth would move short strings and leave those keys
  // dangling.
  std::deque<std::string> texts{""};
  std::unordered_map<std::string_view, std::uint16_t> numbers;
};
// The table is built at the first call, so a Name can be made even while globals of other files
// are still being initialised.
Words& known() {
  static Words words;
  return words;
}

// The argument behind a word's colon.
enum Form : std::uint8_t {
  alone,     // nothing
  number,    // amounts, joined by commas
  optional,  // the same, or nothing: then 1
  anyOf,     // amounts, parted by |
  onOff,     // out, off: 0; in, on: 1
  name,
  names,  // parted by |
  // Read exactly like `name`: nothing here checks that the clip has such a label.
  label,  // a label of this clip
  labels,
  other  // see readOther()
};
struct Word {
  std::string_view text;
  Op op;
  Form form;
};
// Matched exactly, capitals included. The table is searched before a word is taken for a clip's
// action, so an action that shares a name with a row here can't be called from a script. Two rows
// may share an Op, as the ladders do; readWord then tells them apart by their text.
constexpr Word WORDS[] = {
    {"each", Op::each, alone},
    {"next", Op::next, alone},
    {"k", Op::k, alone},
    {"ks", Op::ks, alone},
    {"kd", Op::kd, alone},
    {"done", Op::done, alone},
    {"dead", Op::dead, alone},
    {"stop", Op::stop, alone},
    {"goaction", Op::goaction, alone},
    {"go", Op::go, label},
    {"park", Op::park, label},
    {"pick", Op::pick, labels},
    {"rnd", Op::rnd, number},
    {"frame", Op::frame, number},
    {"run", Op::run, alone},
    {"rev", Op::rev, optional},
    {"home", Op::home, alone},
    {"swap", Op::swap, alone},
    {"getxy", Op::getxy, number},
    {"fly", Op::fly, alone},
    {"init", Op::init, other},
    {"stand", Op::stand, alone},
    {"hide", Op::hide, alone},
    {"show", Op::show, alone},
    {"cat", Op::cat, name},
    {"eye1", Op::eye1, number},
    {"eye2", Op::eye2, number},
    {"cleanEyes", Op::cleanEyes, alone},
    {"altSound", Op::altSound, alone},
    {"still", Op::still, alone},
    {"phase+1", Op::phase, alone},
    {"idle", Op::idle, alone},
    {"standby", Op::standby, alone},
    {"mouse", Op::mouse, alone},
    {"own", Op::own, other},
    {"bonus", Op::bonus, optional},
    {"bow", Op::bow, number},
    {"circle", Op::circle, number},
    {"miss", Op::miss, alone},
    {"skill", Op::skill, other},
    {"part", Op::part, name},
    {"drainage", Op::drainage, alone},
    {"party", Op::party, onOff},
    {"heroes", Op::heroes, onOff},
    {"foes", Op::foes, onOff},
    {"above", Op::above, anyOf},
    {"medal", Op::medal, name},
    {"vol", Op::vol, other},
    {"say", Op::say, other},
    {"snd", Op::snd, name},
    {"shake", Op::shake, other},
    {"cast", Op::cast, names},
    {"play", Op::play, name},
    {"hit", Op::hit, other},
    {"magic", Op::magic, other},
    {"custom", Op::custom, other},
    {"slime", Op::slime, alone},
    {"slime2", Op::slime2, alone},
    {"pound", Op::pound, number},
    {"reach", Op::reach, other},
    {"target", Op::target, other},
    {"spawn", Op::spawn, other},
    {"buff", Op::buff, other},
    {"give", Op::give, other},
    {"heal", Op::heal, number},
    {"sendheal", Op::sendheal, number},
    {"clearbad", Op::clearbad, alone},
    {"resist", Op::resist, number},
    {"tail", Op::tail, name},
    {"counter", Op::counter, alone},
    {"ladder1", Op::ladder, alone},
    {"ladder2", Op::ladder, alone},
    {"dies", Op::dies, name},
    {"background", Op::background, number},
    {"nameless", Op::nameless, alone},
    {"noflight", Op::noflight, alone},
    {"event", Op::event, name},
    {"owned", Op::owned, name},
    {"title", Op::title, number},
    {"complete", Op::complete, alone},
};

// Null if the word has no row. The map is built from WORDS at the first call, and its keys are
// views of literals, which last as long as the program.
const Word* find(std::string_view text) {
  static const auto byText = [] {
    std::unordered_map<std::string_view, const Word*> result;
    for (auto& word : WORDS) result[word.text] = &word;
    return result;
  }();
  auto found = byText.find(text);
  return found == byText.end() ? nullptr : found->second;
}

// Capitals matter: hp is the percentage, HP the base value. ask() looks here first, so a status,
// statistic or field with one of these names is hidden by the row.
constexpr std::pair<std::string_view, Fact> FACTS[] = {
    {"p", Fact::chance},
    {"m", Fact::variant},
    {"monster", Fact::variant},
    {"freeze", Fact::freeze},
    {"playerNo", Fact::playerNo},
    {"arg", Fact::argument},
    {"X", Fact::stepX},
    {"Y", Fact::stepY},
    {"hp", Fact::hp},
    {"maxHP", Fact::maxHP},
    {"HP", Fact::baseHP},
    {"hit2HP", Fact::hit2HP},
    {"level", Fact::level},
    {"scale", Fact::scale},
    {"dead", Fact::dead},
    {"defence", Fact::defence},
    {"magicDefence", Fact::magicDefence},
    {"evade", Fact::evade},
    {"swapLayers", Fact::swapLayers},
    {"zombieLimit", Fact::zombieLimit},
    {"zombieAggro", Fact::zombieAggro},
    {"B", Fact::difBonus},
    {"hard", Fact::hard},
    {"full", Fact::full},
    {"double", Fact::isDouble},
    {"t", Fact::target},
    {"la", Fact::attacker},
    {"cur", Fact::acting},
    {"u", Fact::user},
    {"hero", Fact::hero},
    {"slimed", Fact::slimed},
    {"fallen", Fact::fallen},
    {"foes", Fact::foes},
    {"alone", Fact::alone},
    {"unsaid", Fact::unsaid},
    {"unspawned", Fact::unspawned},
    {"bs", Fact::phase},
    {"global", Fact::globalMonster},
    {"itemIcon", Fact::itemIcon},
    {"story", Fact::story},
    {"summit", Fact::summit},
    {"epic", Fact::epic},
    {"idlefoes", Fact::idleFoes},
};

// Looks no further than the first digit, with or without a minus before it. That is enough to tell
// the 2 in m=1|2 from a new test such as hp<33.
bool isNumber(std::string_view text) {
  return !text.empty() && (std::isdigit((unsigned char)text[0]) ||
                           (text.size() > 1 && text[0] == '-' && std::isdigit((unsigned char)text[1])));
}

// The value of a name like BURN or one_enemy; a mistake if there is none.
template <class Id>
Id read(const data::Piece& piece, Id otherwise, const char* what) {
  Id id = otherwise;
  std::string upper(piece.text);
  // The text is tried as written and then in capitals, which is how one_enemy finds ONE_ENEMY. The
  // lambda takes an unsigned char because toupper is undefined for negative values.
  std::transform(upper.begin(), upper.end(), upper.begin(), [](unsigned char c) { return std::toupper(c); });
  if (!find(piece.text, id) && !find(upper, id)) piece.wrong("no " + std::string(what) + " " + std::string(piece.text));
  return id;
}

}  // namespace

// Gives a word its number, adding it to the table if it is new. Empty text keeps number 0, which
// is what makes a Name false.
Name::Name(std::string_view text) {
  if (text.empty()) return;
  auto& words = known();
  auto found = words.numbers.find(text);
  if (found == words.numbers.end()) {
    // The text is copied first and the map's key is a view of that copy, because the caller's text
    // may not live as long as the table. The new number is the index of the copy in `texts`.
    words.texts.emplace_back(text);
    found = words.numbers.emplace(words.texts.back(), std::uint16_t(words.texts.size() - 1)).first;
  }
  number = found->second;
}

// The view stays valid to the end of the program's normal run, as no text is taken out of the
// table.
std::string_view Name::text() const { return known().texts[number]; }

std::string_view value(Lines group) {
  // Indexed by Lines, so the order must be that of the enum. readOther counts on the same order
  // when it turns words into a Lines.
  constexpr std::string_view NAMES[] = {"skills", "foes", "hints", "god", "hits", "hits2", "deaths", "revives", "eats"};
  return NAMES[int(group)];
}

namespace data {

// The term's fact and the draws keep their defaults, so Amount::constant() is true for the result.
static Amount constant(double number) {
  Amount result;
  result.terms[0].number = number;
  result.count = 1;
  return result;
}

// Resolves a name in a fixed order: a row of FACTS, then a status or statistic, then a field.
// False if the text is empty, doesn't start with a letter, or holds anything but letters, digits
// and underscores.
bool ScriptReader::ask(Piece piece, Ask& ask) const {
  auto text = piece.text;
  if (text.empty() || !std::isalpha((unsigned char)text[0])) return false;
  for (char c : text)
    if (!std::isalnum((unsigned char)c) && c != '_') return false;
  ask = {};
  for (auto& [name, fact] : FACTS)
    if (name == text) {
      ask.fact = fact;
      return true;
    }
  // A capital in second place marks names like BURN. Such a name must be a status or a statistic
  // and never falls through to a field, so a misspelt one is refused instead of becoming a field
  // that nobody sets.
  if (text.size() > 1 && std::isupper((unsigned char)text[1])) {
    Status::Id status;
    Stats::Id stat;
    if (find(text, status)) {
      ask.fact = Fact::status;
      ask.id = status;
      return true;
    }
    if (find(text, stat)) {
      ask.fact = Fact::buff;
      ask.id = stat;
      return true;
    }
    return false;
  }
  // From here on the answer is true: whether anyone sets the field isn't checked.
  ask.name = Name(text);
  // A foe's fields are those that it declares and the single letters; any other is its clip's.
  bool its =
      owner == clip || text.size() == 1 || std::find(ownFields.begin(), ownFields.end(), ask.name) != ownFields.end();
  ask.fact = its ? Fact::own : Fact::clip;
  return true;
}

// Reads either a draw or a sum of up to three terms, which Amount::value works through from left
// to right without precedence: 2+3*4 is 20.
Amount ScriptReader::amount(Piece piece) const {
  Amount result;
  auto text = piece.text;
  // 2..9 becomes the number 2 with 8 draws, and value() adds 2 to a random 0 to 7. Both ends must
  // be plain whole numbers; a draw can't be part of a sum.
  if (auto dots = text.find(".."); dots != text.npos) {
    int from = piece.part(text.substr(0, dots)).whole();
    int to = piece.part(text.substr(dots + 2)).whole();
    if (to < from) piece.wrong("a draw from " + std::to_string(from) + " to " + std::to_string(to));
    result.terms[0].number = from;
    result.count = 1;
    result.draws = std::int16_t(to - from + 1);
    return result;
  }
  // One term a round. A first term without a sign counts as added; later rounds begin at the sign
  // where the last one stopped. maxHP*hit2HP/150 gives +maxHP, *hit2HP, /150.
  for (char sign = '+'; !text.empty();) {
    if (text[0] == '-' || text[0] == '+' || text[0] == '*' || text[0] == '/') {
      sign = text[0];
      text.remove_prefix(1);
    }
    auto end = text.find_first_of("+-*/");
    auto part = piece.part(text.substr(0, end));
    Amount::Term term;
    term.sign = sign;
    // A number, a field, or so many times a field: 40, hp, 4B.
    auto letters = std::min(part.text.find_first_not_of("0123456789."), part.text.size());
    term.number = letters ? part.part(part.text.substr(0, letters)).number() : 1;
    auto field = part.part(part.text.substr(letters));
    // With neither digits nor a field, as after a doubled sign, ask gets empty text and refuses
    // it, so that is reported too.
    if ((!field.empty() || !letters) && !ask(field, term.ask))
      part.wrong("\"" + std::string(part.text) + "\" is neither a number nor a field");
    // Amount has room for three terms; this must come before the write below.
    if (result.count == 3) {
      piece.wrong("too long a sum");
      return result;
    }
    result.terms[result.count++] = term;
    if (end == text.npos) break;
    text.remove_prefix(end);
  }
  // 28/3 and -20 are single numbers.
  if (std::all_of(result.terms, result.terms + result.count,
                  [](auto& term) { return term.ask.fact == Fact::number; })) {
    // The two lambdas only satisfy value(): with plain numbers and no draw neither is called. 28/3
    // is folded to 9.33..., -20 to 0 - 20.
    double n = result.value([](Ask) { return 0.; }, [](int) { return 0; });
    result = constant(n);
  }
  return result;
}

// hp<33, m=1, flag=NAME, BURN
static Test readTest(const ScriptReader& reader, const Piece& piece) {
  Test test;
  auto sign = piece.text.find_first_of("=<>");
  auto key = piece.part(piece.text.substr(0, sign));
  auto number = piece.part(sign == piece.text.npos ? std::string_view() : piece.text.substr(sign + 1));
  // These two compare names, not numbers. The test keeps its defaults, "isn't 0", and so holds
  // when the answer is 1.
  if (key == "flag" || key == "action") {
    test.ask = {key == "flag" ? Fact::flag : Fact::action, 0, Name(number.text)};
    return test;
  }
  if (!reader.ask(key, test.ask)) key.wrong("nobody knows \"" + std::string(key.text) + "\"");
  // A field by itself, such as `dead`, likewise holds when it isn't 0.
  if (sign == piece.text.npos) return test;
  // The sign found is the first character, so in hp<=33 the number still starts with the second.
  bool orEqual = number.text.starts_with('=');
  if (orEqual) number.text.remove_prefix(1);
  // A fresh draw would hardly ever equal a given number, so any sign means "below": p=0.3 holds
  // three times in ten.
  if (test.ask.fact == Fact::chance) test.compare = Test::below;
  else if (piece.text[sign] == '=') test.compare = Test::is;
  else if (piece.text[sign] == '<') test.compare = orEqual ? Test::atMost : Test::below;
  else test.compare = orEqual ? Test::atLeast : Test::above;
  test.number = number.number();
  return test;
}

// & parts groups and | parts the alternatives in a group, so a|b&c means (a or b) and c. The flat
// result carries this in `either`, which holds() reads.
Tests ScriptReader::tests(Piece piece) const {
  // Indexed by Test::Compare and in its order; a new comparison needs its opposite here.
  constexpr Test::Compare OPPOSITE[] = {Test::isnt, Test::is, Test::atLeast, Test::atMost, Test::above, Test::below};
  Tests result;
  for (auto& group : piece.split('&')) {
    auto rest = group;
    // The ! covers its whole group: !m=1|2 becomes "m isn't 1" and "m isn't 2". That is why
    // negated tests aren't marked `either`.
    bool negated = rest.text.starts_with('!');
    if (negated) rest.text.remove_prefix(1);
    Test test;
    for (auto& part : rest.split('|')) {
      // The test before is used again with another number, so m=1|2 asks for m twice.
      if (!result.empty() && isNumber(part.text)) test.number = part.number();  // one more value: m=1|2
      else test = readTest(*this, part);
      result.push_back(test);
      // Taken from `test`, which keeps the comparison as written; reversing the stored one would
      // turn it back at the next value of !m=1|2.
      if (negated) result.back().compare = OPPOSITE[test.compare];
      else result.back().either = true;
    }
    // The last alternative must close its group. Left marked, it would run into the next group,
    // and at the very end holds() would return true without looking at it.
    if (!negated) result.back().either = false;
  }
  return result;
}

// damage=40/2,element=ICE.100,status=FREEZE.1.50,buff=ATTACK.-20-B.70,statusOnly
static HitWords customHit(const ScriptReader& reader, const Piece& piece) {
  HitWords hit;
  for (auto& part : piece.split(',')) {
    auto [key, value] = part.cut('=');
    // Dots part the values of element, status and buff, so those can't have decimals. The keys
    // that use `value` uncut can: damage=1.5 is one number.
    auto bits = value.split('.');
    // A value left out at the end gives an Amount that isn't given: element=ICE sets no degree.
    auto bit = [&](std::size_t i) { return i < bits.size() ? reader.amount(bits[i]) : Amount(); };
    if (key == "statusOnly") {
      hit.statusOnly = true;
    } else if (key == "type") {
      hit.type = read(value, Stats::ATTACK, "statistic");
    } else if (key == "damage") {
      hit.damage = reader.amount(value);
    } else if (key == "accuracy") {
      hit.accuracy = reader.amount(value);
    } else if (key == "critical") {
      hit.critical = reader.amount(value);
    } else if (key == "randomness") {
      hit.randomness = reader.amount(value);
    } else if (bits.empty()) {
      // Must stand before the branches that read bits[0], and after statusOnly, which has no
      // value.
      part.wrong("a hit has no \"" + std::string(part.text) + "\"");
    } else if (key == "element") {
      hit.element = read(bits[0], Element::NONE, "element");
      hit.elementDegree = bit(1);
    } else if (key == "status") {
      hit.status = read(bits[0], Status::NONE, "status");
      hit.statusDegree = bit(1);
      hit.statusChance = bit(2);
    } else if (key == "buff") {
      hit.buff = read(bits[0], Stats::NONE, "statistic");
      hit.buffDegree = bit(1);
      hit.buffChance = bit(2);
    } else {
      part.wrong("a hit has no \"" + std::string(part.text) + "\"");
    }
  }
  return hit;
}

// power, element, share, status, degree, chance
static HitWords basicHit(const ScriptReader& reader, const Piece& piece, Stats::Id type) {
  // The short way to write a hit: 40/2,ICE,100,FREEZE,1,50 says the same as
  // damage=40/2,element=ICE.100,status=FREEZE.1.50.
  HitWords hit;
  hit.type = type;
  auto parts = piece.split(',');
  if (parts.empty() || parts.size() > 6) piece.wrong("a hit is told by POWER,ELEMENT,SHARE,STATUS,DEGREE,CHANCE");
  // Brings the list to exactly six, so the lines below can index it without checking.
  parts.resize(6);
  hit.damage = reader.amount(parts[0]);
  // ANY isn't looked up as an element: it sets the flag and leaves `element` at NONE.
  hit.anyElement = parts[1] == "ANY";
  if (!parts[1].empty() && !hit.anyElement) hit.element = read(parts[1], Element::NONE, "element");
  hit.elementDegree = reader.amount(parts[2]);
  if (!parts[3].empty()) hit.status = read(parts[3], Status::NONE, "status");
  hit.statusDegree = reader.amount(parts[4]);
  hit.statusChance = reader.amount(parts[5]);
  return hit;
}

// special1(2): a name, and a number if there is one.
static void readCall(const ScriptReader& reader, Step& step, const Piece& piece) {
  auto [name, number] = piece.cut('(');
  step.name = Name(name.text);
  // Without brackets the step has no values, and has(0) is false. The return also protects the
  // size() - 1 below from an empty text.
  if (number.empty()) return;
  // Drops the closing bracket: "2)" becomes 2.
  step.values.push_back(reader.amount(number.part(number.text.substr(0, number.text.size() - 1))));
}

// Reads the argument of a word whose form is `other`.
static void readOther(const ScriptReader& reader, Step& step, const Piece& argument) {
  auto parts = argument.split(',');
  // Past the end this gives an empty piece made from the argument, so that a mistake can still be
  // reported where it stands.
  auto part = [&](std::size_t i) { return i < parts.size() ? parts[i] : argument.part({}); };
  auto rest = [&](std::size_t first) {
    for (std::size_t i = first; i < parts.size(); ++i) step.values.push_back(reader.amount(parts[i]));
  };
  // Compares the whole argument, commas included, and returns the word's place in the list.
  // Callers turn that place into an enum or a number, so the order of their lists matters.
  auto oneOf = [&](std::initializer_list<std::string_view> words) {
    auto found = std::find(words.begin(), words.end(), argument.text);
    if (found == words.end()) argument.wrong("what is \"" + std::string(argument.text) + "\" here?");
    return int(found - words.begin());
  };
  switch (step.op) {
    case Op::init:
      if (argument.empty()) return;
      step.id = read(part(0), TargetKinds::ONE_ENEMY, "kind of target");
      return rest(1);
    case Op::own:
      // The words follow Lines from `hits` on: death is third, so hits + 2, which is `deaths`.
      step.id = std::uint8_t(int(Lines::hits) + oneOf({"hit", "hit2", "death", "revive", "eat"}));
      return;
    case Op::vol:
      return step.values.push_back(constant(argument.empty() ? 0 : 1 + oneOf({"full"})));
    case Op::shake:
      // s gives 1 and b gives 2.
      return step.values.push_back(constant(1 + oneOf({"s", "b"})));
    case Op::skill:
      return readCall(reader, step, argument);
    case Op::say: {
      auto group = std::string_view("sfhg").find(argument.text.substr(0, 1));
      if (argument.text.size() < 2 || group == std::string_view::npos)
        return argument.wrong("no line " + std::string(argument.text));
      step.id = std::uint8_t(group);
      return step.values.push_back(constant(argument.part(argument.text.substr(1)).whole()));
    }
    case Op::hit:
      return step.hit.push_back(basicHit(reader, argument, Stats::ATTACK));
    case Op::magic:
      return step.hit.push_back(basicHit(reader, argument, Stats::MAGIC_ATTACK));
    case Op::custom:
      return step.hit.push_back(customHit(reader, argument));
    case Op::reach:
      step.id = read(argument, TargetKinds::ONE_ENEMY, "kind of target");
      return;
    case Op::target:
      // A place is followed by its value after a comma, so just the first part is compared. The
      // other words stand in the order of Aim.
      if (part(0) == "place") step.id = std::uint8_t(Aim::place);
      else step.id = std::uint8_t(oneOf({"hero", "foe", "self", "slot"}));
      return rest(1);
    case Op::spawn:
      // Kinds are parted by |, numbers by commas: A|B,5,2 gives the names A and B and the values 5
      // and 2.
      for (auto& kind : part(0).split('|')) step.names.emplace_back(kind.text);
      return rest(1);
    case Op::buff:
      step.id = read(part(0), Stats::NONE, "statistic");
      return rest(1);
    case Op::give:
      step.id = read(part(0), Status::NONE, "status");
      return rest(1);
    // A new row in WORDS with the form `other` needs a case above, or its argument is dropped
    // without a report.
    default:
      return;
  }
}

// Reads the argument of any word that has a row in WORDS.
static void readWord(const ScriptReader& reader, Step& step, const Word& known, const Piece& piece) {
  auto [word, argument] = piece.cut(':');
  step.op = known.op;
  switch (known.form) {
    case alone:
      if (!argument.empty()) piece.wrong("\"" + std::string(word.text) + "\" stands alone");
      // Both ladder words share one Op; the value, 0 or 1, keeps them apart.
      if (step.op == Op::ladder) step.values.push_back(constant(word == "ladder2"));
      break;
    case optional:
      step.values.push_back(argument.empty() ? constant(1) : reader.amount(argument));
      break;
    case number:
      for (auto& part : argument.split(',')) step.values.push_back(reader.amount(part));
      if (step.values.empty()) piece.wrong("\"" + std::string(word.text) + "\" needs a number");
      break;
    case anyOf:
      for (auto& part : argument.split('|')) step.values.push_back(reader.amount(part));
      break;
    case onOff:
      if (argument != "out" && argument != "off" && argument != "in" && argument != "on")
        piece.wrong("neither on nor off");
      step.values.push_back(constant(argument == "in" || argument == "on"));
      break;
    case name:
    case label:
      step.name = Name(argument.text);
      // `play` may stand without a name: the outcome is then chosen when the step is played.
      if (!step.name && step.op != Op::play) piece.wrong("a name is missing");
      break;
    case names:
    case labels:
      for (auto& part : argument.split('|')) step.names.emplace_back(part.text);
      if (step.names.empty()) piece.wrong("names are missing");
      break;
    case other:
      readOther(reader, step, argument);
      break;
  }
}

// A field: c=0, r=0..4, stamina-=1, action=intro, drainage=custom:damage=35
static void readField(const ScriptReader& reader, Step& step, const Piece& piece) {
  // For stamina-=1 the key is "stamina-" and the value "1"; the sign at the key's end is moved
  // into step.id below.
  auto [key, value] = piece.cut('=');
  step.op = Op::set;
  step.id = '=';
  if (!key.empty() && std::string_view("+-*").find(key.text.back()) != std::string_view::npos) {
    step.id = std::uint8_t(key.text.back());
    key.text.remove_suffix(1);
  }
  // `action` holds a name, so its value must not be read as an amount. An empty value gives the
  // Name 0.
  if (key == "action") {
    step.ask.fact = Fact::action;
    step.name = Name(value.text);
  } else if (!reader.ask(key, step.ask)) {
    piece.wrong("no field \"" + std::string(key.text) + "\"");
  } else if (value.text.starts_with("custom:")) {
    // The step becomes a hit but keeps the field in `ask`, where the damage dealt will go. 7 is
    // the length of "custom:".
    step.op = Op::custom;
    step.hit.push_back(customHit(reader, value.part(value.text.substr(7))));
  } else {
    step.values.push_back(reader.amount(value));
  }
}

Script ScriptReader::script(const std::vector<Piece>& words) const {
  Script result;
  // Indices into `result`, not pointers, because push_back may move the steps. The innermost is
  // last.
  std::vector<int> open;  // tests, branches and loops that still wait for their end
  for (auto& piece : words) {
    Step step;
    step.line = piece.line;
    auto [word, argument] = piece.cut(':');
    const auto sign = piece.text.find('=');

    // Must come before the test for fields, since a condition usually has an = of its own.
    if (word == "if") {
      step.op = Op::test;
      step.tests = tests(argument);
      open.push_back(int(result.size()));
    } else if (word == "else" || word == "fi") {
      // An `each` that is still open may not be crossed: its `next` has to come before the `else`
      // or `fi` of an outer `if`.
      if (open.empty() || result[open.back()].op == Op::each) {
        piece.wrong("\"" + std::string(word.text) + "\" without \"if\"");
        continue;
      }
      bool otherwise = word == "else";
      // Failed tests go on behind the orElse step, which is pushed after this, hence the 1 more.
      // In "if:dead hide else show fi" test 0 gets next 3, and orElse 2 gets 4, the end of the
      // script. `fi` leaves no step.
      result[open.back()].next = std::int16_t(result.size() + otherwise);
      open.pop_back();
      if (!otherwise) continue;
      open.push_back(int(result.size()));
      // An = before any colon makes it a field: drainage=custom:damage=35 is one, custom:damage=35
      // is a word.
      step.op = Op::orElse;
    } else if (sign != piece.text.npos && sign < piece.text.find(':')) {
      readField(*this, step, piece);
    } else if (auto* known = find(word.text)) {
      readWord(*this, step, *known, piece);
      if (step.op == Op::each) open.push_back(int(result.size()));
      if (step.op == Op::next) {
        if (open.empty() || result[open.back()].op != Op::each) {
          piece.wrong("\"next\" without \"each\"");
          continue;
        }
        // Unlike a test, which jumps past its branch, `each` points at the `next` step itself,
        // which is pushed below.
        result[open.back()].next = std::int16_t(result.size());
        open.pop_back();
      }
    } else if (owner == clip && argument.empty()) {
      step.op = Op::call;
      readCall(*this, step, piece);
    } else {
      piece.wrong("unknown word \"" + std::string(piece.text) + "\"");
      // Skipped words leave no step. The jumps stay right because they count steps, not words.
      continue;
    }
    result.push_back(std::move(step));
  }
  // Something open means that there was at least one word, so back() is valid.
  if (!open.empty()) words.back().wrong("an \"if\" or \"each\" without its end");
  return result;
}

}  // namespace data
