/*
 * Answers the questions that battle scripts ask and carries out the steps that are not special to
 * one kind of script player. battleFact() reads: an Ask names a fact, and the number comes from
 * the owner, its clip or battle-wide state. performCommon() runs shared steps and tells by its
 * result whether it knew the step; Foe::perform() tries its own cases first and then falls back on
 * it. assign() writes the facts that a script may change and leaves the arithmetic to changed().
 * Owner and clip may be null, so both are tested before use.
 */
#include "battle/facts.h"

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/skills.h"
#include "battle/speech.h"
#include "battle/target_mc.h"
#include "data/spells.h"
#include "save/save_data.h"
#include "stage/chance.h"
#include "stage/log.h"
#include "stage/sound.h"
#include "state/events.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"

namespace {
// The cast holds only because isPlayer is tested first. Null and foes both give 0, so a nonzero
// answer means a hero.
int heroNumber(const Target* one) { return one && one->isPlayer ? static_cast<const Player*>(one)->playerNo : 0; }
}  // namespace

// Without an owner the answer depends on the fact: buff and scale give 100, hit2HP gives 50, and
// hp gives 101, so that a test such as hp<=100 fails. Flags are mostly false and amounts mostly 0.
double battleFact(const Ask& ask, const Target* owner, const TargetMC* clip) {
  const Target* target = Battle::selectedTarget;
  const Foe* foe = owner && !owner->isPlayer ? static_cast<const Foe*>(owner) : nullptr;
  switch (ask.fact) {
    case Fact::chance:
      return stage::rules.part();
    case Fact::flag:
      return Events::happened(std::string(ask.name.text()));
    case Fact::status:
      return owner ? owner->status[ask.id] : 0;
    case Fact::buff:
      return owner ? owner->buffs[ask.id] : 100;
    case Fact::variant:
      // The clip's variant wins over the owner's. assign() changes only the clip's, so a script
      // that sets the variant reads back its own change.
      return clip ? clip->monster : owner ? owner->monster : 1;
    case Fact::action:
      return clip && clip->action == ask.name;
    case Fact::clip:
    case Fact::own:
      // Here an own field is looked up in the clip. Foe::answer() handles Fact::own before it
      // calls this function, so a foe's variables and its clip's fields stay apart.
      return clip ? clip->field(ask.name) : 0;
    case Fact::freeze:
      return clip && clip->freeze;
    case Fact::playerNo:
      return clip ? clip->playerNo : 0;
    case Fact::hp:
      return owner ? owner->getHpPercent() : 101;
    case Fact::maxHP:
      return owner ? owner->maxHP : 0;
    case Fact::baseHP:
      return owner ? owner->base[Stats::HP] : 0;
    case Fact::hit2HP:
      return owner ? owner->hit2HP : 50;
    case Fact::level:
      return owner ? owner->level : 0;
    case Fact::scale:
      return owner ? owner->graphicScale : 100;
    case Fact::dead:
      return owner && owner->dead;
    case Fact::defence:
      return owner ? owner->base[Stats::DEFENCE] : 0;
    case Fact::magicDefence:
      return owner ? owner->base[Stats::MAGIC_DEFENCE] : 0;
    case Fact::evade:
      return owner ? owner->base[Stats::EVADE] : 0;
    case Fact::swapLayers:
      return owner && owner->swapLayers;
    case Fact::zombieLimit:
      return owner && owner->zombieLimit;
    case Fact::zombieAggro:
      return owner ? owner->zombieAggro : 0;
    case Fact::difBonus:
      return foe ? foe->difBonus : 0;
    case Fact::hard:
      return foe && foe->isHard;
    case Fact::stepX:
      return clip ? clip->X : 0;
    case Fact::stepY:
      return clip ? clip->Y : 0;
    case Fact::full:
      return owner && owner->realHP >= owner->maxHP;
    case Fact::isDouble:
      // True for whatever is not a player, and also when there is no owner.
      return !owner || !owner->isPlayer;
    case Fact::target:
      return heroNumber(target);
    case Fact::attacker:
      return heroNumber(owner ? owner->lastAttacker : nullptr);
    case Fact::acting:
      return heroNumber(Battle::currentPlayer);
    case Fact::user:
      return heroNumber(Skills::user);
    case Fact::hero:
      return heroNumber(Skills::user) != 0;
    case Fact::slimed:
      return target && target->has(Status::SLIME);
    case Fact::fallen:
      return target && target->dead;
    case Fact::foes:
      return Battle::foeCount();
    case Fact::alone:
      return Battle::foeCount() == 0;
    case Fact::unsaid:
      return !Text::lastSaid;
    case Fact::phase:
      return Global::battleState;
    case Fact::globalMonster:
      return Global::monster;
    case Fact::itemIcon:
      return Global::itemIcon;
    case Fact::story:
      return !Global::battleMode;
    case Fact::summit:
      return Global::battleSummit;
    case Fact::epic:
      return Options::difficulty == Options::EPIC;
    case Fact::idleFoes:
      return Options::idleFoes;
    default:
      // An unknown fact quietly answers 0, unlike assign(), which logs one that it can't set.
      return 0;
  }
}

// The caller supplies `value`: it evaluates the step's value at an index and gives the second
// number where the script has left that value out.
bool performCommon(const Step& step, const StepValue& value) {
  switch (step.op) {
    case Op::say:
      Text::speech(Lines(step.id), int(value(0, 0)));
      return true;
    case Op::snd:
      stage::playSound(std::string(step.name.text()));
      return true;
    case Op::shake:
      // A shake without a value counts as 1 and is small; only a value above 1 makes it big.
      Battle::shake(value(0, 1) > 1 ? "big" : "small");
      return true;
    case Op::medal:
      Medals::unlock(step.name.text());
      return true;
    case Op::phase:
      ++Global::battleState;
      return true;
    case Op::event:
      Events::happen(std::string(step.name.text()));
      return true;
    case Op::owned:
      // A name that belongs to no spell is passed over, and the step still counts as done.
      if (Spell* spell = Spells::find(step.name.text())) spell->owned = true;
      return true;
    case Op::title:
      MainMenu::title = int(value(0, 1));
      return true;
    case Op::complete:
      SaveData::completeGame();
      return true;
    case Op::bonus:
      Battle::bonusSpell(value(0, 1));
      return true;
    case Op::skill:
      // A skill without effect is logged here, yet the step returns true. False would make the
      // caller report the step as unknown.
      if (!Skills::land(step.name.text(), int(value(0, 0)))) stage::log("no effect ", step.name.text());
      return true;
    case Op::standby:
      Battle::standby();
      return true;
    case Op::circle:
      Global::circle = int(value(0, 1));
      return true;
    default:
      return false;
  }
}

// step.id holds the operator as a character, and any other id means plain assignment. With before
// 10 and by 3, '+' gives 13, '-' gives 7, '*' gives 30 and the default gives 3.
double changed(const Step& step, double before, double by) {
  switch (step.id) {
    case '+':
      return before + by;
    case '-':
      return before - by;
    case '*':
      return before * by;
    default:
      return by;
  }
}

void assign(const Step& step, double by, Target* owner, TargetMC* clip) {
  // Calculates in double and converts back to the field's own type, so an int field drops the
  // fraction: 5 times 1.5 is stored as 7.
  auto change = [&](auto& there) {
    there = static_cast<std::decay_t<decltype(there)>>(changed(step, double(there), by));
  };
  Foe* foe = owner && !owner->isPlayer ? static_cast<Foe*>(owner) : nullptr;
  // Facts that can do without an owner come first, and each case returns. What reaches the second
  // switch needs the owner.
  switch (step.ask.fact) {
    case Fact::clip:
      // A clip's fields are reached through field() and setField(), so there is no reference to
      // hand to change().
      if (clip) clip->setField(step.ask.name, changed(step, clip->field(step.ask.name), by));
      return;
    case Fact::action:
      // An action is a name, not a number: it comes from step.name, while the value and the
      // operator are ignored.
      if (clip) clip->action = step.name;
      return;
    case Fact::phase:
      change(Global::battleState);
      return;
    case Fact::globalMonster:
      change(Global::monster);
      return;
    case Fact::itemIcon:
      change(Global::itemIcon);
      return;
    case Fact::variant:
      if (clip) change(clip->monster);
      return;
    case Fact::freeze:
      // Flags look only at whether the value is nonzero. The operator has no say: "-=1" sets the
      // flag just as "=1" does.
      if (clip) clip->freeze = by != 0;
      return;
    case Fact::playerNo:
      if (clip) change(clip->playerNo);
      return;
    case Fact::stepX:
      if (clip) {
        change(clip->X);
        clip->approached = nullptr;  // the step no longer leads to the target
      }
      return;
    case Fact::stepY:
      if (clip) change(clip->Y);
      return;
    default:
      break;
  }
  // Without an owner the remaining facts can't be set; the step ends here and logs nothing.
  if (!owner) return;
  switch (step.ask.fact) {
    case Fact::status:
      change(owner->status[step.ask.id]);
      break;
    case Fact::buff:
      change(owner->buffs[step.ask.id]);
      break;
    case Fact::dead:
      owner->dead = by != 0;
      break;
    case Fact::defence:
      change(owner->base[Stats::DEFENCE]);
      break;
    case Fact::magicDefence:
      change(owner->base[Stats::MAGIC_DEFENCE]);
      break;
    case Fact::evade:
      change(owner->base[Stats::EVADE]);
      break;
    case Fact::swapLayers:
      owner->swapLayers = by != 0;
      break;
    case Fact::zombieLimit:
      owner->zombieLimit = by != 0;
      break;
    case Fact::zombieAggro:
      change(owner->zombieAggro);
      break;
    case Fact::baseHP:
      // Changes the base value alone: maxHP and realHP keep what they have.
      change(owner->base[Stats::HP]);
      break;
    case Fact::hit2HP:
      change(owner->hit2HP);
      break;
    case Fact::scale:
      change(owner->graphicScale);
      break;
    case Fact::difBonus:
      // Only foes have this field, so on a player the step does nothing.
      if (foe) change(foe->difBonus);
      break;
    default:
      stage::log("can't set fact ", int(step.ask.fact), " in line ", step.line);
  }
}
