// The words in which clips and foes are told: "218-229 run; 239 attack1", "if:hp<33 cast:Supernova else hit:40/3 fi".
// They are read once into steps, so that whoever plays them handles no text. content/WORDS.md explains them to those
// who write content; the comments here add what an interpreter needs.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "data/identifiers.h"
#include "data/reader.h"

// A word of content as a number: the same word always has the same one.
class Name {
 public:
  Name() = default;
  explicit Name(std::string_view);
  std::string_view text() const;
  int id() const { return number; }
  explicit operator bool() const { return number; }
  friend bool operator==(Name, Name) = default;

 private:
  std::uint16_t number = 0;
};

// What scripts can ask. The answer is always a number, 0 and 1 for no and yes.
enum class Fact : std::uint8_t {
  number,  // nothing to ask: the number stands in the script
  own,     // a field of the foe or clip that the script belongs to, by name; 0 until it is set
  clip,    // in a foe's script: a field of its body clip, by name
  chance,  // a new draw from 0 up to 1, each time
  flag,    // a story event has happened, by name
  status,  // the owner's count of the status `id`
  buff,    // the owner's change of the statistic `id`, 100 for none
  // the foe or clip
  variant,  // `monster` of the clip
  action,   // the label that the clip holds in `action`: 1 if it is `name`
  freeze,
  playerNo,
  argument,  // of the call: special1(2)
  hp,        // getHpPercent: 101 at full health
  maxHP,
  hit2HP,
  level,
  scale,
  dead,
  defence,
  magicDefence,
  evade,
  swapLayers,
  zombieLimit,
  zombieAggro,
  difBonus,  // B
  hard,      // the foe's isHard
  stepX,
  stepY,     // X, Y: the clip's step for each `run`
  full,      // its health is full
  isDouble,  // a hero's body worn by a foe
  // the battle
  target,
  attacker,
  acting,
  user,  // numbers of the selected target, last attacker, acting hero, user of skills; 0: no hero
  hero,  // a hero is acting
  slimed,
  fallen,     // the selected target is a slime; is dead
  foes,       // how many live
  alone,      // none is left
  unsaid,     // the line just offered was refused
  unspawned,  // the last summon found no place
  phase,      // Global.battleState
  globalMonster,
  itemIcon,  // Global.monster, Global.itemIcon
  story,     // not in the arenas
  summit,
  epic,
  idleFoes
};
struct Ask {
  Fact fact = Fact::number;
  std::uint8_t id = 0;  // Status::Id or Stats::Id
  Name name;
};

// A number as content writes it: 40, 28/3, 20+B, maxHP*hit2HP/150 (from left to right), 2..9 (a draw).
struct Amount {
  struct Term {
    char sign = '+';
    Ask ask;
    double number = 0;
  };
  Term terms[3];
  std::int8_t count = 0;
  std::int16_t draws = 0;  // 2..9 is 2 and eight draws

  bool given() const { return count > 0; }
  bool constant() const { return count == 1 && terms[0].ask.fact == Fact::number && !draws; }

  // answer(Ask) -> double, below(n) -> a draw from 0 to n - 1.
  template <class Answer, class Below>
  double value(Answer&& answer, Below&& below) const {
    double result = draws ? below(int(draws)) : 0;
    for (int i = 0; i < count; ++i) {
      auto& term = terms[i];
      double n = term.ask.fact == Fact::number ? term.number : answer(term.ask);
      switch (term.sign) {
        case '+':
          result += n;
          break;
        case '-':
          result -= n;
          break;
        case '*':
          result *= n;
          break;
        default:
          result /= n;
      }
    }
    return result;
  }
};

// One test of a condition. Tests are joined by "and", those marked `either` with the one after them by "or".
struct Test {
  enum Compare : std::uint8_t { is, isnt, below, above, atMost, atLeast };
  Ask ask;
  Compare compare = isnt;
  bool either = false;
  double number = 0;
};
using Tests = std::vector<Test>;

template <class Answer>
bool holds(const Tests& tests, Answer&& answer) {
  bool any = false;
  for (auto& test : tests) {
    if (!any) {
      double n = answer(test.ask);
      switch (test.compare) {
        case Test::is:
          any = n == test.number;
          break;
        case Test::isnt:
          any = n != test.number;
          break;
        case Test::below:
          any = n < test.number;
          break;
        case Test::above:
          any = n > test.number;
          break;
        case Test::atMost:
          any = n <= test.number;
          break;
        case Test::atLeast:
          any = n >= test.number;
          break;
      }
    }
    if (test.either) continue;
    if (!any) return false;
    any = false;
  }
  return true;
}

// A foe's hit. An amount that isn't given keeps the default of every hit.
struct HitWords {
  Stats::Id type = Stats::ATTACK;
  bool statusOnly = false, anyElement = false;  // anyElement: drawn
  Element::Id element = Element::NONE;
  Status::Id status = Status::NONE;
  Stats::Id buff = Stats::NONE;
  Amount damage, elementDegree, statusDegree, statusChance, buffDegree, buffChance, accuracy, critical, randomness;
};

// The groups of spoken lines; texts are line.foes.33.
enum class Lines : std::uint8_t { skills, foes, hints, god, hits, hits2, deaths, revives, eats };
std::string_view value(Lines);

// In brackets: where a step keeps what belongs to the word. v: values, names: names.
enum class Op : std::uint8_t {
  // order
  test,    // if: go on, or at step `next` if the tests fail
  orElse,  // end of a branch: go on at `next`
  each,    // the steps up to `next` for every living foe in turn, as if it were the owner
  next,    // end of that
  // ending and jumping
  k,
  ks,
  kd,
  done,
  dead,
  stop,
  goaction,
  go,
  park,   // frame
  pick,   // values: the frames to draw from
  rnd,    // v0: jump ahead by a draw of 0 to v0 - 1 frames
  frame,  // v0: stop there
  // moving
  run,
  home,
  swap,
  fly,
  rev,    // v0: turn the step round and divide it by this
  getxy,  // v0 steps, v1 pixels short
  // combatants
  init,  // effects: id is the kind of target, v0 the anchor
  stand,
  hide,
  show,
  cleanEyes,
  altSound,
  still,
  phase,
  idle,
  standby,
  mouse,
  miss,
  cat,  // name: the label that the rider plays
  eye1,
  eye2,
  bow,
  circle,  // v0
  own,     // id: the group of lines
  bonus,   // v0: the factor
  // effects
  skill,  // name, v0: the call's number or not given
  part,   // name
  drainage,
  vol,    // vol: v0 is 1 for full
  party,  // v0: 0 out, 1 in
  heroes,
  foes,   // v0: 0 off, 1 on
  above,  // values: the fighting slots to try
  medal,  // name
  // all
  say,    // id: the group, v0 the line
  snd,    // name
  shake,  // v0: 1 small, 2 big
  cast,   // names: one of these effect clips
  set,    // ask: what; id: '=', '+', '-' or '*'; v0; `action` takes the name instead
  call,   // name, v0: an action of the owner: attack1, special1(2)
  // foes
  play,  // the outcome of r; with a name: that label, at once
  hit,
  magic,
  custom,  // hit; with an `ask`, the damage dealt is kept there
  slime,
  slime2,
  pound,     // v0
  reach,     // id: the kind of target
  target,    // id: an Aim, v0 the place for Aim::place
  spawn,     // names: one of these kinds; v0 level and v1 scale if given
  buff,      // id: the statistic, v0
  give,      // id: the status, v0
  heal,      // v0, v1 the randomness
  sendheal,  // v0, v1
  clearbad,
  counter,
  resist,  // values: multipliers of fire, ice, thunder
  tail,    // name: the label that the foe in slot 1 plays
  ladder,  // v0: 0 or 1, the foe's summons by health
  // victories
  event,
  owned,    // name: of the story event, of the spell
  title,    // v0: the picture on the title screen
  complete  // the game is completed
};
enum class Aim : std::uint8_t { hero, foe, self, slot, place };

struct Step {
  Op op = Op::call;
  std::uint8_t id = 0;
  std::int16_t next = 0;
  std::int16_t frame = 0;
  int line = 0;
  Name name;
  Ask ask;
  std::vector<Amount> values;
  std::vector<Name> names;
  Tests tests;
  std::vector<HitWords> hit;  // one, for the hits

  bool has(std::size_t value) const { return value < values.size() && values[value].given(); }
};
using Script = std::vector<Step>;

namespace data {
// For the readers of clips and foes. `foe`: whose fields a name means (see Fact::clip).
struct ScriptReader {
  enum Owner { clip, foe } owner = clip;
  std::vector<Name> ownFields = {};  // of the foe

  Script script(const std::vector<Piece>& words) const;
  Tests tests(Piece) const;
  Amount amount(Piece) const;
  bool ask(Piece, Ask&) const;
};
}  // namespace data
