// Reads all content as the game does and tells every mistake as "file:line: what is wrong"; status 1 if there is any.
// Whatever one record names in another is looked up here, so that nothing unknown reaches a player.
// Texts that wait for their translation are only counted, unless --strict is given.
#include <algorithm>
#include <iostream>
#include <set>

#include "anim/effect_art.h"
#include "data/catalogue.h"
#include "shell/bgm.h"
#include "shell/events.h"
#include "stage/log.h"
#include "stage/sound.h"
#include "world/dialogue.h"
#include "world/goods.h"
#include "world/npcs.h"
#include "world/screen.h"
#include "world/theme.h"

namespace {

struct Place {
  std::string_view file;
  int line = 0;
  template <class... Parts>
  void wrong(const Parts&... parts) const {
    std::ostringstream text;
    (text << ... << parts);
    data::mistake(file, line, text.str());
  }
};

bool isKind(Name clip, Timeline::Kind kind) {
  auto* found = Clips::find(clip);
  return found && found->kind == kind;
}

// What clips and foes have in common.
void checkStep(const Step& step, const Place& at) {
  auto name = step.name.text();
  switch (step.op) {
    case Op::cast:
      for (auto clip : step.names)
        if (!isKind(clip, Timeline::effect)) at.wrong("no effect is called ", clip.text());
      break;
    case Op::part:
      if (!isKind(step.name, Timeline::part)) at.wrong("no part is called ", name);
      break;
    case Op::spawn:
      for (auto kind : step.names)
        if (!Foes::find(kind)) at.wrong("no foe is called ", kind.text());
      break;
    case Op::cat:
      if (std::none_of(Clips::all().begin(), Clips::all().end(),
                       [&](auto& clip) { return clip.kind == Timeline::rider && clip.frame(step.name); }))
        at.wrong("no rider plays ", name);
      break;
    case Op::say: {
      auto key =
          "line." + std::string(value(Lines(step.id))) + "." + std::to_string(int(step.values[0].terms[0].number));
      if (!hasText(key)) at.wrong("there is no text ", key);
      break;
    }
    case Op::snd: {
      static const std::set<std::string, std::less<>> sounds(stage::soundNames().begin(), stage::soundNames().end());
      if (!sounds.count(name)) at.wrong("no sound is called ", name);
      break;
    }
    case Op::medal:
      if (!Medals::find(name)) at.wrong("no medal is called ", name);
      break;
    case Op::event:
      if (!Events::isKnown(name)) at.wrong("no event of the story is called ", name);
      break;
    case Op::owned:
      if (!Spells::find(name)) at.wrong("no spell is called ", name);
      break;
    default:
      break;
  }
}

void checkClip(const Timeline& clip) {
  if (clip.kind == Timeline::effect && !anim::EffectArt::find(clip.name.text()))
    Place{clip.file, clip.line}.wrong(clip.name.text(), " has no picture in effects.txt");
  for (auto& script : clip.scripts)
    for (auto& step : script) checkStep(step, {clip.file, step.line});
  if (clip.kind == Timeline::part) return;  // they loop
  // A motion that runs on into the next one would never give the battle back. Heroes stand still, and some motions end
  // in an action of their owner (eatItem, drain).
  constexpr Op ENDS[] = {Op::k,  Op::ks,   Op::kd,       Op::done, Op::dead, Op::stop, Op::stand,
                         Op::go, Op::park, Op::goaction, Op::pick, Op::init, Op::call};
  for (auto& block : clip.blocks) {
    auto* last = clip.at(block.last);
    if (!last || std::none_of(last->begin(), last->end(), [&](auto& step) {
          return std::find(std::begin(ENDS), std::end(ENDS), step.op) != std::end(ENDS);
        }))
      Place{clip.file, clip.line}.wrong(clip.name.text(), " runs on past frame ", block.last);
  }
}

// A hero's body without what it does only for the hero: if:double magic1 else castSpell fi
Script forFoes(const Script& steps) {
  Script result;
  std::set<std::size_t> otherwise;  // where the hero's branches begin
  for (std::size_t i = 0; i < steps.size(); ++i) {
    auto& step = steps[i];
    bool asks = step.op == Op::test && step.tests.size() == 1 && step.tests[0].ask.fact == Fact::isDouble;
    if (asks && step.tests[0].compare == Test::isnt) otherwise.insert(step.next - 1);
    if (asks && step.tests[0].compare == Test::is) i = step.next - 1;  // if:!double
    else if (step.op == Op::orElse && otherwise.count(i)) i = step.next - 1;
    else result.push_back(step);
  }
  return result;
}
// What a double simply doesn't do.
bool heroesOnly(Name call) { return call == Name("setEquipGraphics") || call == Name("unloadd2"); }

void checkFoe(const FoeKind& kind) {
  Place at{kind.file, kind.line};
  auto name = kind.name.text();
  if (!kind.clip) return at.wrong(name, " has no body");
  auto& clip = *kind.clip;
  auto plays = [&](Name label, int line) {
    if (label && !clip.frame(label))
      Place{kind.file, line}.wrong(name, ": its body ", clip.name.text(), " has no motion ", label.text());
  };

  // Fields of the clip that its own scripts use.
  std::set<int> fields, calls;
  for (auto& script : clip.scripts)
    for (auto& step : script) {
      if (step.op == Op::set && step.ask.fact == Fact::own) fields.insert(step.ask.name.id());
      for (auto& test : step.tests)
        if (test.ask.fact == Fact::own) fields.insert(test.ask.name.id());
      if (step.op == Op::call) calls.insert(step.name.id());
    }
  // The cat gods' riders call what their bodies' foe does.
  if (std::any_of(clip.scripts.begin(), clip.scripts.end(), [](auto& script) {
        return std::any_of(script.begin(), script.end(), [](auto& s) { return s.op == Op::cat; });
      }))
    for (auto& rider : Clips::all())
      if (rider.kind == Timeline::rider)
        for (auto& script : rider.scripts)
          for (auto& step : script)
            if (step.op == Op::call) calls.insert(step.name.id());

  auto script = [&](const Script& steps) {
    for (auto& step : steps) {
      checkStep(step, {kind.file, step.line});
      if (step.op == Op::play || step.op == Op::dies) plays(step.name, step.line);
      auto known = [&](const Ask& ask) {
        if (ask.fact == Fact::clip && !fields.count(ask.name.id()))
          Place{kind.file, step.line}.wrong(name, " knows no field ", ask.name.text(), ", and neither does its body");
      };
      known(step.ask);
      for (auto& test : step.tests) known(test.ask);
      if (step.op == Op::ladder && kind.ladders[int(step.values[0].terms[0].number)].lists.empty())
        Place{kind.file, step.line}.wrong(name, " has no such ladder");
    }
  };
  for (auto* steps : {&kind.begins, &kind.hard, &kind.turn, &kind.victory, &kind.medals, &kind.also}) script(*steps);
  for (auto& outcome : kind.outcomes) {
    script(outcome.before), plays(outcome.motion, kind.line), plays(outcome.then, kind.line);
    // What the body calls in this motion has to be told.
    int frame = clip.frame(outcome.motion);
    for (auto& block : clip.blocks)
      for (int i = block.first; frame >= block.first && frame <= block.last && i <= block.last; ++i)
        if (auto* steps = clip.at(i))
          for (auto& step : forFoes(*steps))
            if (step.op == Op::call && !kind.routine(step.name) && !heroesOnly(step.name))
              at.wrong(name, ": what happens at ", step.name.text(), ", which its body calls in ",
                       outcome.motion.text(), "?");
  }
  for (auto& routine : kind.routines) {
    script(routine.script);
    bool byBattle = !routine.motions.empty() && !routine.motions[0];
    if (!byBattle && !calls.count(routine.name.id())) at.wrong(name, ": its body never calls ", routine.name.text());
  }
  for (auto label : {kind.hitAnim, kind.hit2Anim, kind.dieAnim})
    if (!kind.immortal) plays(Name(label), kind.line);
  if (kind.hit3HP) plays(Name(kind.hit3Anim), kind.line);
  // Every number that the turn sets r to has to mean something.
  for (auto& step : kind.turn) {
    if (step.op != Op::set || step.id != '=' || step.ask.name != Name("r")) continue;
    auto& value = step.values[0];
    for (int r = int(value.terms[0].number), end = r + std::max<int>(1, value.draws); r < end; ++r)
      if (!kind.outcome(r)) Place{kind.file, step.line}.wrong(name, ": what does r=", r, " mean?");
  }
}

void checkSpell(const Spell& spell, int line) {
  Place at{"spells.tsv", line};
  if (spell.MC && !isKind(spell.MC, Timeline::effect)) at.wrong("no effect is called ", spell.MC.text());
  for (auto* labels : {&spell.animation, &spell.animation2})
    for (std::size_t i = 0; i < labels->size(); ++i) {
      int hero = labels->size() > 1 ? int(i) + 1 : spell.group <= Spell::vuza ? spell.group + 1 : 1;
      auto* clip = Clips::find(Heroes::record(hero).name);
      if ((*labels)[i] && clip && !clip->frame((*labels)[i]))
        at.wrong(clip->name.text(), " has no motion ", (*labels)[i].text());
    }
  auto levels = spell.AP.size();
  if (levels && spell.MP.size() != levels)
    at.wrong(spell.key, " has ", levels, " levels, but ", spell.MP.size(), " costs");
  if (levels && !spell.damage.empty() && spell.damage.size() != levels)
    at.wrong(spell.key, " has ", levels, " levels, but ", spell.damage.size(), " values of damage");
}

void checkEquip(const Equip& equip, int line) {
  Place at{"equipment.tsv", line};
  if (equip.buffEffect != Stats::NONE && (equip.buffChance.empty() || equip.buffDegree.empty()))
    at.wrong(equip.key, " changes a statistic by nothing");
  if (equip.statusEffect != Status::NONE && equip.statusChance.empty()) at.wrong(equip.key, " never gives its status");
  auto& list = Equips::listOf(equip.type);
  if (&equip == Equips::empty) return;
  if (std::find(list.begin(), list.end(), &equip) == list.end())
    at.wrong(equip.key, " is missing in its list in lists.txt");
  if (int(equip.materials.size()) != equip.maxLevel() - 1)
    at.wrong(equip.key, " has ", equip.maxLevel(), " levels, but materials for ", equip.materials.size(), " steps");
}

}  // namespace

void checkScreen(const MapScreen& screen) {
  Theme::find(screen.theme);  // logs what it doesn't know
  for (auto& tune : screen.battleMusic) BGM::track(tune);
  BGM::track(screen.music);
  auto item = [](const MapScreen::Thing& thing, std::size_t word) {
    if (!Items::find(thing.word(word))) thing.line.wrong("no item is called " + std::string(thing.word(word)));
  };
  for (auto& thing : screen.things) {
    const std::string number = std::to_string(thing.number), key(thing.word(0));
    if (thing.kind == "npc" && !NPCs::find(key)) thing.line.wrong("nobody is called " + key);
    if (thing.kind == "sign" && !hasText("sign." + key + ".1")) thing.line.wrong("there is no text sign." + key + ".1");
    if (thing.kind == "key") item(thing, 0);
    if (thing.kind == "ped") item(thing, 1);
    if (thing.kind == "chest" && contentsOf(std::to_string(screen.frame) + ".chest" + number).empty())
      thing.line.wrong("sources.tsv has nothing for it");
    if (thing.kind != "foe" || thing.number == screen.endless) continue;
    auto battle = screen.battles.find(thing.number);
    if (battle == screen.battles.end()) thing.line.wrong("it has no battle");
    else if (!thing.says("unseen") && std::none_of(battle->second.begin(), battle->second.end(), [&](auto& wave) {
               return std::any_of(wave.foes.begin(), wave.foes.end(), [&](auto& foe) { return foe.kind == key; });
             }))
      thing.line.wrong(key + " isn't among the foes of its battle");
  }
  for (auto& scene : screen.scenes)
    if (!Dialogue::has(scene.dialogue)) scene.line.wrong("there is no scene " + scene.dialogue);
}

int main(int count, char** arguments) {
  bool strict = std::any_of(arguments + 1, arguments + count, [](std::string_view a) { return a == "--strict"; });
  // What the readers log ("no text ...") is a mistake, too.
  int logged = stage::logCount();
  data::load(), Items::loot("");
  stage::soundNames();
  NPCs::load();
  for (auto& [number, screen] : Screens::all()) checkScreen(screen);
  for (auto& clip : Clips::all()) checkClip(clip);
  for (auto& kind : Foes::kinds()) kind.fname(), kind.description(), checkFoe(kind);
  // Rows and records count alike; comments stand above the rows.
  auto rows = [](const char* file, auto& records, auto check) {
    data::Table table(file);
    auto* record = records.data();
    for (auto& row : table) check(*record++, row.key().line);
  };
  rows("spells.tsv", Spells::all(), checkSpell);
  rows("equipment.tsv", Equips::all(), checkEquip);

  for (auto& mistake : data::mistakes()) std::cerr << mistake << '\n';
  auto& waiting = data::unfinished();
  if (strict)
    for (auto& text : waiting) std::cerr << text << '\n';
  else if (!waiting.empty())
    std::cout << waiting.size() << " texts wait for their translation (check --strict names them)\n";
  return !data::mistakes().empty() || stage::logCount() > logged || (strict && !waiting.empty());
}
