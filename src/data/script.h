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

  // The clip: its own, or that of the foe.
  variant,   // `monster`, the colours that it wears
  action,    // the label that it holds in `action`: 1 if that is `name` (or empty, if `name` is)
  freeze,    // it shows the ice
  playerNo,  // a hero's body: whose
  argument,  // of the call that runs the routine: special1(2)
  stepX,     // what `run` adds to its place
  stepY,

  // The foe.
  hp,  // getHpPercent: 101 at full health
  maxHP,
  baseHP,  // before levels count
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
  hard,      // isHard
  full,      // its health is full
  isDouble,  // it wears a hero's body

  // The battle.
  target,         // number of the selected hero, 0 if it is none
  attacker,       // of the hero who hit last
  acting,         // of the hero whose turn it is
  user,           // of the hero who uses the skill
  hero,           // a hero is acting
  slimed,         // the selected target is a slime
  fallen,         // it is dead
  foes,           // how many live
  alone,          // none does
  unsaid,         // the line just offered was refused
  unspawned,      // the last summon found no place
  phase,          // Global.battleState
  globalMonster,  // Global.monster
  itemIcon,       // Global.itemIcon
  story,          // not in the arenas
  summit,         // in those of the summit
  epic,           // the difficulty
  idleFoes        // the option
};
struct Ask {
  Fact fact = Fact::number;
  std::uint8_t id = 0;  // Status::Id or Stats::Id
  Name name;
};

// A number as content writes it: 40, 28/3, 20+4B, maxHP*hit2HP/150 (from left to right), 2..9 (a draw).
struct Amount {
  struct Term {
    char sign = '+';
    Ask ask;
    double number = 0;  // or how many times what was asked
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
      double n = term.number;
      if (term.ask.fact != Fact::number) n *= answer(term.ask);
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

// In brackets: where a step keeps what belongs to the word. v0, v1: its values.
enum class Op : std::uint8_t {
  // Order.
  test,    // if: go on, or at step `next` if the tests fail
  orElse,  // end of a branch: go on at `next`
  each,    // run the steps up to `next` for every living foe in turn, as if it were the owner
  next,    // end of that

  // Ending and jumping.
  k,         // not busy, go to "stand"; an effect is over
  ks,        // go to "stand"
  kd,        // k, unless the hero's weapon drains
  done,      // not busy, stop
  dead,      // the owner dies, then `done`
  stop,      // stop on this frame
  go,        // [frame, name] play from that label
  park,      // [frame, name] stop on it
  goaction,  // play from the label held in `action`
  pick,      // [values, names] play from one of these frames
  rnd,       // [v0] jump ahead by a draw of 0 to v0 - 1 frames
  frame,     // [v0] stop on that frame

  // Moving.
  run,    // one step, then `swap`
  rev,    // [v0] turn the step round and divide it by this; effects cut it to whole numbers
  home,   // back to the resting place
  swap,   // change the depth while beyond the middle
  getxy,  // [v0 steps, v1 pixels short] the step that reaches the target
  fly,    // an effect's flight to one enemy

  // Combatants.
  init,       // effects: [id: kind of target, v0: anchor]
  stand,      // home, show the status display
  hide,       // the selected target's clip
  show,       // the same
  cat,        // [name] the label that the rider plays
  eye1,       // [v0]
  eye2,       // [v0]
  cleanEyes,  // drawing of the body
  altSound,   // the mud bush squelches
  still,      // nothing moves: the picture may be kept
  phase,      // raise Global.battleState
  idle,       // hand the hero's number to the idle child
  standby,    // Battle.standby()
  mouse,      // take clicks
  own,        // [id: Lines] one of this hero's lines
  bonus,      // [v0: factor] Battle.bonusSpell
  bow,        // [v0]
  circle,     // [v0] Global.circle
  miss,       // the slime shows the miss word

  // Effects.
  skill,     // [name, v0 if given] lands a hit: the function of Skills
  part,      // [name] a clip drawn in this one starts
  drainage,  // the weapon's drain
  party,     // [v0: 0 out, 1 in] Battle.hidePlayers, showPlayers
  heroes,    // [v0: 0 off, 1 on] visible
  foes,      // [v0: 0 off, 1 on] visible
  above,     // [values] draw above the hero in the first of these fighting slots that has one
  medal,     // [name]
  vol,       // [v0: 1 full] volume

  // For all.
  say,    // [id: Lines, v0] queue that line
  snd,    // [name]
  shake,  // [v0: 1 small, 2 big]
  cast,   // [names] one of these effect clips
  set,    // [ask, id: '=' '+' '-' '*', v0] a field; `action` takes [name] instead
  call,   // [name, v0 if given] an action of the clip's owner: attack1, special1(2)

  // Foes.
  play,      // the outcome of r; with a [name]: that label, at once
  hit,       // [hit] a blow in whole numbers
  magic,     // [hit] the same as a magic blow
  custom,    // [hit] a blow with any values; the damage dealt is kept in `ask`, if there is one
  slime,     // Skills.slimeAttack
  slime2,    // Skills.slimeAttack2
  pound,     // [v0]
  reach,     // [id: kind of target] until the next turn starts
  target,    // [id: Aim, v0 for a place]
  spawn,     // [names, v0 level and v1 scale if given] one of these kinds
  buff,      // [id: Stats, v0] on itself
  give,      // [id: Status, v0]
  heal,      // [v0, v1 randomness]
  sendheal,  // [v0, v1] all that `reach` names
  clearbad,  // drops its falls and bad statuses
  resist,    // [v0, v1, v2] its multipliers of fire, ice, thunder
  tail,      // [name] the label that the foe in slot 1 plays
  counter,   // joins the counter stack
  ladder,    // [v0: 0 or 1] summons by health: FoeKind::ladders

  // As a foe is built for a battle.
  dies,        // [name] the label of its death
  background,  // [v0] fades to that one
  nameless,    // its name and description are "???"
  noflight,    // nobody can flee

  // After a victory.
  event,    // [name] the story event has happened
  owned,    // [name] the spell is owned
  title,    // [v0] the picture on the title screen
  complete  // this round of the game is over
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
