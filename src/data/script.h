// The script language of clips and foes: "218-229 run; 239 attack1", "if:hp<33 cast:Supernova else hit:40/3 fi".
// Scripts are parsed once into steps, so that playing them handles no text. content/WORDS.md explains the words to
// those who write content; the comments here add what an interpreter needs.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "data/identifiers.h"
#include "data/reader.h"

// A word of content as a number: equal words have equal numbers.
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

  // The clip that runs the script, or the foe's.
  variant,   // `monster`, the variant of its colours
  action,    // 1 if its `action` is `name`, or if both are empty
  freeze,    // it is drawn in ice
  playerNo,  // a hero's clip: his number
  argument,  // the number in the call of this routine: 2 in special1(2)
  stepX,     // what `run` adds to its place
  stepY,

  // The foe.
  hp,  // getHpPercent: 101 at full health
  maxHP,
  baseHP,  // base[HP]; in `begins`, before it grows with the level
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
  isDouble,  // a hero's clip: it belongs to a foe, his dark double

  // The battle.
  target,         // number of the selected hero, 0 if it is none
  attacker,       // of the hero who hit last
  acting,         // of the hero whose turn it is
  user,           // of the hero who uses the skill
  hero,           // `user` is a hero
  slimed,         // the selected target has the status SLIME
  fallen,         // the selected target is dead
  foes,           // number of living foes
  alone,          // no foe lives
  unsaid,         // the last `say` said nothing
  unspawned,      // the last summon found no place
  phase,          // Global.battleState
  globalMonster,  // Global.monster
  itemIcon,       // Global.itemIcon
  story,          // not in the arenas
  summit,         // in the summit's arenas
  epic,           // the difficulty is EPIC
  idleFoes        // the option of that name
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
    double number = 0;  // the number itself, or the factor of a fact: 4 in 4B
  };
  Term terms[3];
  std::int8_t count = 0;
  std::int16_t draws = 0;  // 2..9 has 8: 2 plus a random number from 0 to 7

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
  bool statusOnly = false, anyElement = false;  // anyElement: a random one
  Element::Id element = Element::NONE;
  Status::Id status = Status::NONE;
  Stats::Id buff = Stats::NONE;
  Amount damage, elementDegree, statusDegree, statusChance, buffDegree, buffChance, accuracy, critical, randomness;
};

// The groups of spoken lines; texts are line.foes.33.
enum class Lines : std::uint8_t { skills, foes, hints, god, hits, hits2, deaths, revives, eats };
std::string_view value(Lines);

// In brackets: the fields of Step that hold the word's arguments; v0 and v1 are values[0] and values[1].
enum class Op : std::uint8_t {
  // Control flow.
  test,    // if: go on, or at step `next` if the tests fail
  orElse,  // end of a branch: go on at `next`
  each,    // run the steps up to `next` for every living foe in turn, as if it were the owner
  next,    // end of `each`

  // Ending and jumping.
  k,         // ready: the battle may go on, and the body plays "stand"; an effect ends
  ks,        // go to "stand"
  kd,        // k, unless the hero's weapon drains
  done,      // ready, but stop on this frame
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
  swap,   // draw in front of the target while beyond the middle
  getxy,  // [v0 steps, v1 pixels short] the step that reaches the target
  fly,    // set the step that takes an effect to one enemy in 12 runs

  // Combatants.
  init,       // effects: [id: kind of target, v0: anchor]
  stand,      // home, show the status display
  hide,       // hide the selected target's clip
  show,       // show it again
  cat,        // [name] the label that the rider plays
  eye1,       // [v0] the look of the body's first eye
  eye2,       // [v0] the same for the second
  cleanEyes,  // a random clean look for each
  altSound,   // play "mud" for variant 1, the mud bush
  still,      // the fallen body lies still from here on (Motion::fall)
  phase,      // raise Global.battleState
  idle,       // ignored
  standby,    // Battle.standby()
  mouse,      // ignored
  own,        // [id: Lines] one of this hero's lines
  bonus,      // [v0: factor] Battle.bonusSpell
  bow,        // [v0] 1: the bow shoots on this frame (Motion)
  circle,     // [v0] Global.circle
  miss,       // show "miss" over the slime

  // Effects.
  skill,     // [name, v0 if given] land the hit of that name (Skills::land)
  part,      // [name] start that clip inside this one
  drainage,  // the weapon's drain
  party,     // [v0: 0 out, 1 in] Battle.hidePlayers, showPlayers
  heroes,    // [v0: 0 off, 1 on] visible
  foes,      // [v0: 0 off, 1 on] visible
  above,     // [values] draw above the hero in the first of these fighting slots that has one
  medal,     // [name]
  vol,       // ignored

  // For all.
  say,    // [id: Lines, v0] queue that line
  snd,    // [name]
  shake,  // [v0: 1 small, 2 big]
  cast,   // [names] one of these effect clips
  set,    // [ask, id: '=' '+' '-' '*', v0] a field; `action` takes [name] instead
  call,   // [name, v0 if given] an action of the clip's owner: attack1, special1(2)

  // Foes.
  play,      // the outcome that r chooses; with a [name]: play that label at once
  hit,       // [hit] a physical hit, its damage cut to a whole number
  magic,     // [hit] the same as a magic hit
  custom,    // [hit] a hit with any values; the damage dealt is kept in the field `ask`, if there is one
  slime,     // Skills.slimeAttack
  slime2,    // Skills.slimeAttack2
  pound,     // [v0 power] Skills.groundPound
  reach,     // [id: kind of target] whom hits reach until the next turn starts
  target,    // [id: Aim, v0 for a place] select the target
  spawn,     // [names, v0 level and v1 scale if given] one of these kinds
  buff,      // [id: Stats, v0] on itself
  give,      // [id: Status, v0]
  heal,      // [v0, v1 randomness]
  sendheal,  // [v0, v1] all that `reach` names
  clearbad,  // remove its lowered statistics and bad statuses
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
  std::vector<HitWords> hit;  // one for the hits, else none

  bool has(std::size_t value) const { return value < values.size() && values[value].given(); }
};
using Script = std::vector<Step>;

namespace data {
// Parses scripts. In a foe's, names that aren't its own fields are fields of its clip (Fact::clip).
struct ScriptReader {
  enum Owner { clip, foe } owner = clip;
  std::vector<Name> ownFields = {};  // those that the foe declares in `begins`

  Script script(const std::vector<Piece>& words) const;
  Tests tests(Piece) const;
  Amount amount(Piece) const;
  bool ask(Piece, Ask&) const;
};
}  // namespace data
