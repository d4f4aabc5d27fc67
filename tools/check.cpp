// Reads all content as the game does and tells every mistake as "file:line: what is wrong"; status 1 if there is any.
// Looks up all names by which one record refers to another.
// Missing translations are only counted, unless --strict is given.
#include <glib.h>

#include <algorithm>
#include <iostream>
#include <set>

#include "anim/effect_art.h"
#include "anim/icon_art.h"
#include "anim/idle.h"
#include "anim/story_picture.h"
#include "anim/svg.h"
#include "anim/theme.h"
#include "anim/wardrobe.h"
#include "battle/skills.h"
#include "battle/speech.h"
#include "check_screens.h"
#include "data/catalogue.h"
#include "data/lists.h"
#include "services/settings.h"
#include "stage/content.h"
#include "stage/log.h"
#include "stage/sound.h"
#include "state/bgm.h"
#include "state/events.h"
#include "world/npcs.h"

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

// Checks a step that can stand in clips and in foes.
void checkStep(const Step& step, const Place& at) {
  auto name = step.name.text();
  switch (step.op) {
    case Op::cast:
      for (auto clip : step.names)
        if (!isKind(clip, Timeline::effect)) at.wrong("there is no effect ", clip.text());
      break;
    case Op::part:
      if (!isKind(step.name, Timeline::part)) at.wrong("there is no part ", name);
      break;
    case Op::spawn:
      for (auto kind : step.names)
        if (!Foes::find(kind)) at.wrong("there is no foe ", kind.text());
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
      if (!sounds.count(name)) at.wrong("there is no sound ", name);
      break;
    }
    case Op::medal:
      if (!Medals::find(name)) at.wrong("there is no medal ", name);
      break;
    case Op::event:
      if (!Events::isKnown(name)) at.wrong("there is no event ", name);
      break;
    case Op::skill:
      if (!Skills::known(name)) at.wrong("there is no spell ", name, " that could land");
      break;
    case Op::owned:
      if (!Spells::find(name)) at.wrong("there is no spell ", name);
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
  // A motion must not run on into the next one, or the battle would wait for ever. `stand` (heroes) and an action of
  // the owner (eatItem, drain) end a motion, too.
  constexpr Op ENDS[] = {Op::k,  Op::ks,   Op::kd,       Op::done, Op::dead, Op::stop, Op::stand,
                         Op::go, Op::park, Op::goaction, Op::pick, Op::init, Op::call};
  for (auto& block : clip.blocks) {
    auto* last = clip.at(block.last);
    if (!last || std::none_of(last->begin(), last->end(), [&](auto& step) {
          return std::find(std::begin(ENDS), std::end(ENDS), step.op) != std::end(ENDS);
        }))
      Place{clip.file, block.line}.wrong(clip.name.text(), " runs on past frame ", block.last,
                                         ": end the motion with k or another word that WORDS.md tells");
  }
}

// The steps of a hero's body as a dark double plays them: of "if:double magic1 else castSpell fi" only magic1.
Script asDouble(const Script& steps) {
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
// Actions of a hero's body that doubles ignore.
bool heroesOnly(Name call) { return call == Name("setEquipGraphics") || call == Name("unloadd2"); }

// Whether the drawing of a body has this look. Those that have only one serve for all variants.
bool hasVariant(Name body, int variant) {
  if (variant <= 1) return true;
  const std::string number = std::to_string(variant);
  bool hasOthers = false;
  for (auto& part : svg::file("figures/foes/" + std::string(body.text()) + ".svg").children) {
    const auto drawnIn = svg::words(part["data-variants"]);
    if (part["id"] == "v" + number || std::count(drawnIn.begin(), drawnIn.end(), number)) return true;
    if (part.tag == "metadata") hasOthers = true;
  }
  return !hasOthers;
}

void checkFoe(const FoeKind& kind) {
  Place at{kind.file, kind.line};
  auto name = kind.name.text();
  // All foes have to be in the bestiary, except for the Glitch.
  if (std::find(Foes::FOES.begin(), Foes::FOES.end(), &kind) == Foes::FOES.end() && kind.name != Name("Glitch"))
    at.wrong(name, " is missing in the list BESTIARY in lists.txt");
  if (!kind.clip) return at.wrong(name, " has no body");
  auto& clip = *kind.clip;
  auto looks = [&](int variant) {
    if (!hasVariant(clip.name, variant)) at.wrong(name, ": its body ", clip.name.text(), " has no variant ", variant);
  };
  for (int variant = kind.firstVariant; variant <= kind.lastVariant; ++variant) looks(variant);
  looks(kind.decemberVariant);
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
  // The riders of the cat gods' machines call actions of the same foe.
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
    script(outcome.before);
    plays(outcome.motion, kind.line);
    plays(outcome.then, kind.line);
    // The foe has to define each action that its body calls in this motion.
    int frame = clip.frame(outcome.motion);
    for (auto& block : clip.blocks)
      for (int i = block.first; frame >= block.first && frame <= block.last && i <= block.last; ++i)
        if (auto* steps = clip.at(i))
          for (auto& step : asDouble(*steps))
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
  // Each value that the turn can give r needs an outcome.
  for (auto& step : kind.turn) {
    if (step.op != Op::set || step.id != '=' || step.ask.name != Name("r")) continue;
    auto& value = step.values[0];
    for (int r = int(value.terms[0].number), end = r + std::max<int>(1, value.draws); r < end; ++r)
      if (!kind.outcome(r)) Place{kind.file, step.line}.wrong(name, ": what does r=", r, " mean?");
  }
}

void checkSpell(const Spell& spell, int line) {
  Place at{"spells.tsv", line};
  if (spell.MC && !isKind(spell.MC, Timeline::effect)) at.wrong("there is no effect ", spell.MC.text());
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
  if (&equip == Equips::empty) return;
  if (int(equip.materials.size()) != equip.maxLevel() - 1)
    at.wrong(equip.key, " has ", equip.maxLevel(), " levels, but materials for ", equip.materials.size(), " steps");
}

// Checks the idle motions of a drawing's parts, and the parts that these move with.
void checkParts(const svg::Element& drawing, const std::string& file, const svg::Element& part) {
  auto missing = [&](const char* what, std::string_view word) {
    data::mistakeAt(file, std::size_t(word.data() - stage::content(file).data()), what + std::string(word));
  };
  const std::string_view move = part["data-move"], on = part["data-on"];
  if (!move.empty() && !anim::idleOf(move).kind) missing("there is no idle motion ", move);
  if (!on.empty() && !drawing.find(on)) missing("there is no part ", on);
  for (auto& child : part.children) checkParts(drawing, file, child);
}

// Checks that the drawings in a folder are well formed. The game's own reader takes whatever it gets: a missing </g>
// lets a figure wear all its faces at once.
void checkDrawings(const std::string& folder) {
  for (auto& name : stage::contentIn(folder)) {
    const std::string path = folder + name;
    if (name.ends_with('/')) checkDrawings(path);
    if (!name.ends_with(".svg")) continue;
    const std::string_view text = stage::content(path);
    checkParts(svg::file(path), path, svg::file(path));
    constexpr GMarkupParser ignoring{};
    GMarkupParseContext* reader = g_markup_parse_context_new(&ignoring, G_MARKUP_DEFAULT_FLAGS, nullptr, nullptr);
    GError* error = nullptr;
    if (!g_markup_parse_context_parse(reader, text.data(), gssize(text.size()), &error) ||
        !g_markup_parse_context_end_parse(reader, &error)) {
      int line = 0;
      g_markup_parse_context_get_position(reader, &line, nullptr);
      const std::string_view told = error->message;  // "Error on line 54 char 6: Element ..."
      Place{path, line}.wrong(told.substr(told.find(": ") + 2));
      g_error_free(error);
    }
    g_markup_parse_context_free(reader);
  }
}

// Checks that every picture that a record names exists.
void checkPictures() {
  for (auto* file : {"spells.tsv", "equipment.tsv", "items.tsv", "medals.tsv"})
    for (auto& row : data::Table(file))
      if (auto icon = row["icon"]; !icon.empty() && !anim::hasMark(icon.text))
        icon.wrong("icons/icons.tsv has no icon " + std::string(icon.text));
  for (auto& row : data::Table("icons/icons.tsv")) anim::mark(row.key().text);  // tells what is missing in it
  std::set<std::string, std::less<>> pieces, people, builds;
  // A look is a row of pieces.tsv, or shapes and colours.
  auto checkLook = [&](const data::Piece& look) {
    for (auto& word : look.words())
      if (word != "-" && !pieces.count(look.text) && !svg::colour(word.text).starts_with('#') &&
          !anim::isShape(std::string(word.text)))
        word.wrong("there is no shape or colour " + std::string(word.text));
  };
  for (auto& row : data::Table("figures/pieces/pieces.tsv")) {
    pieces.insert(std::string(row["list"].text) + ' ' + std::string(row["skin"].text));
    for (auto column : {"pieces", "a", "b", "c", "d", "e"}) checkLook(row[column]);
  }
  for (auto& row : data::Table("equipment.tsv")) {
    std::string look = std::string(row["type"].text) + ' ' + std::string(row["skin"].text);
    if (look.starts_with("hat") || look.starts_with("armour")) look[look.find(' ')] = '-';
    if (row.key() != "empty" && !pieces.count(look)) row["skin"].wrong("figures/pieces/pieces.tsv has no " + look);
  }
  for (auto& row : data::Table("figures/people/builds.tsv")) builds.emplace(row.key().text);
  for (auto& row : data::Table("figures/people/people.tsv")) {
    people.emplace(row.key().text);
    const auto [build, skin] = row["race"].cut(' ');
    if (!builds.contains(build.text)) build.wrong("figures/people/builds.tsv has no " + std::string(build.text));
    checkLook(skin);
    for (auto column : {"hair", "specs", "beard", "hat", "body", "back", "shoes", "item"}) checkLook(row[column]);
  }
  for (auto& row : data::Table("figures/gags.tsv")) {
    for (auto& hero : row["heroes"].words())
      if (!Heroes::numberOf(hero.text)) hero.wrong("no hero is called " + std::string(hero.text));
    checkLook(row["hand"]);
  }
  for (auto& npc : NPCs::ALL_NPCS)
    if (!people.count(npc.key)) npc.line.wrong("figures/people/people.tsv doesn't say how " + npc.key + " looks");
  for (auto& clip : Clips::all())
    if (auto file = "figures/foes/" + std::string(clip.name.text()) + ".svg";
        clip.file == "clips/foes.txt" && !stage::hasContent(file))
      Place{clip.file, clip.line}.wrong("nobody has drawn ", file);
  for (int number = 0; auto& background : data::list("BACKGROUNDS"))
    if (auto file = "places/backgrounds/" + std::to_string(++number) + ".svg"; !stage::hasContent(file))
      background.wrong("nobody has drawn " + file);
  for (int number = 1; stage::hasContent("figures/pictures/" + std::to_string(number) + ".svg"); ++number)
    anim::storyPicture(number);  // logs what is missing in it
}

// In French a space that doesn't break stands before these signs, or a line could begin with one.
void checkFrench() {
  for (auto& name : stage::contentIn("texts"))
    for (auto& row : data::Table("texts/" + name))
      for (auto sign : {" ;", " :", " !", " ?", " »", "« "})
        if (row["fr"].text.find(sign) != std::string_view::npos)
          row["fr"].wrong(std::string("the space in \"") + sign + "\" has to be one that doesn't break");
}

}  // namespace

int main(int count, char** arguments) {
  bool strict = std::any_of(arguments + 1, arguments + count, [](std::string_view a) { return a == "--strict"; });
  // Whatever the readers log counts as a mistake, too.
  int logged = stage::logCount();
  if (Theme::names().empty()) return 1;  // themes.json can't be read: each screen would miss its theme
  // First of all: without what a drawing has lost, the other checks complain about much else.
  checkDrawings("");
  data::load();
  Items::loot("");
  Text::resetText();
  stage::soundNames();
  NPCs::load();
  Settings::reset();
  for (auto& [number, screen] : Screens::all()) ScreenCheck{screen};
  for (auto& tune : {BGM::GAME_OVER, BGM::VICTORY, BGM::TRAILER_THEME})  // no screen names these
    if (!BGM::isKnown(tune)) data::mistake("music/" + tune + ".abc", 1, "the game needs this tune");
  for (auto& clip : Clips::all()) checkClip(clip);
  for (auto& kind : Foes::kinds()) checkFoe(kind);
  // The two "mystery" items can't be owned, so they aren't in the list.
  for (auto& row : data::Table("items.tsv")) {
    const std::string key(row.key().text);
    auto isIn = [item = Items::find(key)](auto& list) { return std::count(list.begin(), list.end(), item) > 0; };
    if (key.starts_with("mystery")) continue;
    if (!isIn(Items::ALL_ITEMS)) row.key().wrong(key + " is missing in the list ALL_ITEMS in lists.txt");
    if (!isIn(Items::FOOD_SORTED) && !isIn(Items::STAT_LIST) && !isIn(Items::CRAFT_LIST) && !isIn(Items::KEY_LIST))
      row.key().wrong("no menu shows " + key +
                      ": add it to FOOD_SORTED, STAT_LIST, CRAFT_LIST or KEY_LIST in lists.txt");
  }
  for (int id = 0; id < Status::COUNT; ++id) {
    Status::getString(Status::Id(id));
    Status::getDescription(Status::Id(id));
  }
  checkPictures();
  checkFrench();
  // Table rows and records are in the same order, so each record's line is known.
  auto rows = [](const char* file, auto& records, auto check) {
    data::Table table(file);
    auto* record = records.data();
    for (auto& row : table) check(*record++, row.key().line);
  };
  rows("spells.tsv", Spells::all(), checkSpell);
  rows("equipment.tsv", Equips::all(), checkEquip);

  auto& waiting = data::unfinished();
  if (strict)
    for (auto& text : waiting) std::cerr << text << '\n';
  else if (!waiting.empty())
    std::cout << waiting.size() << " texts wait for their translation (check --strict names them)\n";
  return stage::logCount() > logged || (strict && !waiting.empty());
}
