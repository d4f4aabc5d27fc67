#include "anim/effect_reader.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <tuple>

#include "anim/poses.h"
#include "anim/svg.h"
#include "data/clips.h"
#include "data/heroes.h"
#include "stage/sound.h"

namespace anim {

using Line = EffectArt::Line;
using Place = EffectPlace;

// A parsed line, before the settings of the piece that contains it are applied.
struct EffectReader::Told {
  Line line;
  std::string_view shape;
  std::vector<std::string> colours;
  std::optional<Place> at;
  double from = 0, to = -1;  // frames; `to` -1: a block lasts one frame, a piece its own length
};

namespace {

constexpr std::pair<std::string_view, Place::Kind> places[] = {
    {"target", Place::target}, {"foot", Place::foot},       {"head", Place::head}, {"caster", Place::caster},
    {"foes", Place::foes},     {"friends", Place::friends}, {"side", Place::side}, {"party", Place::party},
    {"stage", Place::stage},   {"hand", Place::hand}};
constexpr std::pair<std::string_view, bool Line::*> flags[] = {
    {"behind", &Line::behind}, {"over", &Line::over},     {"wounds", &Line::wounds}, {"stiff", &Line::stiff},
    {"light", &Line::add},     {"low", &Line::feet},      {"flip", &Line::flip},     {"still", &Line::still},
    {"aim", &Line::aim},       {"splash", &Line::splash}, {"back", &Line::back},     {"flat", &Line::flat},
    {"bob", &Line::bob},       {"beat", &Line::beat},     {"hero", &Line::byHero}};
constexpr std::pair<std::string_view, double Line::*> numbers[] = {
    {"n", &Line::n},     {"wide", &Line::wide}, {"high", &Line::high}, {"last", &Line::last}, {"gap", &Line::gap},
    {"far", &Line::far}, {"in", &Line::in},     {"out", &Line::out},   {"lean", &Line::lean}, {"dye", &Line::dye}};
// "size=1>2"
constexpr std::pair<std::string_view, std::pair<double Line::*, double Line::*>> changes[] = {
    {"size", {&Line::size, &Line::sizeTo}},
    {"turn", {&Line::turn, &Line::turnTo}},
    {"alpha", {&Line::alpha, &Line::alphaTo}}};

template <class Value, std::size_t count>
const Value* find(const std::pair<std::string_view, Value> (&table)[count], std::string_view name) {
  for (auto& [known, value] : table)
    if (known == name) return &value;
  return nullptr;
}

std::pair<double, double> frames(const data::Piece& word) {
  auto [first, last] = word.cut('-');
  double from = first.number(), to = last.empty() ? -1 : last.number();
  if (!last.empty() && to < from) word.wrong("ends before it begins");
  return {from, to};
}

// "foot,0,-20" or "350,250"
Place place(const data::Piece& text) {
  Place result;
  const auto parts = text.split(',');
  const std::string_view name = parts[0].text;
  std::size_t i = 0;  // of the offset's x
  if (!name.empty() && (std::isdigit(static_cast<unsigned char>(name[0])) || name[0] == '-')) {
    result.kind = Place::spot;
  } else {
    if (auto* kind = find(places, name)) result.kind = *kind;
    else text.wrong("no place is called " + std::string(name));
    i = 1;
  }
  if (i < parts.size()) result.by.x = parts[i].number();
  if (i + 1 < parts.size()) result.by.y = parts[i + 1].number();
  return result;
}

// "1>2", or "1" for both
std::pair<double, double> range(const data::Piece& text) {
  auto [first, last] = text.cut('>');
  double from = first.number();
  return {from, last.empty() ? from : last.number()};
}

bool isColour(std::string_view word) { return svg::colour(word) != word || word.starts_with('#'); }

// "Dragon:4": in these colours. "Slime:own": in those that the rules draw.
void figure(Line& line, const data::Piece& word) {
  auto [name, variant] = word.cut(':');
  constexpr std::pair<std::string_view, Line::Who> others[] = {
      {"caster", Line::caster}, {"them", Line::them}, {"hat", Line::hat}};
  if (auto* who = find(others, name.text)) {
    line.who = *who;
    return;
  }
  line.hero = Heroes::numberOf(name.text);
  if (line.hero) return;
  line.figure = effectFigure(std::string(name.text), variant == "own" ? 1 : variant.whole(1));
  if (!line.figure) word.wrong("nobody has drawn " + std::string(name.text));
  if (variant == "own") line.creature = name.text;
}

// "sword.16"
void wear(Line& line, const data::Piece& piece) {
  auto [list, number] = piece.cut('.');
  line.holds = std::string(list.text) + ' ' + std::string(number.text);
  line.slot = list == "sword" || list == "staff" || list == "gun" || list == "bow" ? "weapon" : list.text;
}

void set(Line& line, const data::Piece& key, const data::Piece& value) {
  if (auto* change = find(changes, key.text)) {
    std::tie(line.*change->first, line.*change->second) = range(value);
    line.turns |= key == "turn";
  } else if (auto* number = find(numbers, key.text)) {
    line.*(*number) = value.number();
  } else if (key == "from") {
    line.start = place(value).by;
  } else if (key == "to") {
    line.goal = place(value).by;
  } else if (key == "pose") {
    line.pose = value.text;
    if (!rowsOf(line.pose)) value.wrong("no such pose");
  } else if (key == "wear") {
    wear(line, value);
  } else {
    key.wrong("effects know no " + std::string(key.text));
  }
}

}  // namespace

void EffectReader::read(EffectArt& art, const data::Line& text, const Use& use) {
  const auto words = text.words();
  if (words.size() < 2) return text.wrong("a line needs its frames and a block");
  if (words[1] == "sound") return addSound(art, text, words, use);
  const EffectBlock* block = effectBlock(words[1].text);
  const auto piece = pieces.find(words[1].text);
  if (!block && piece == pieces.end()) return words[1].wrong("no block is called " + std::string(words[1].text));

  Told told;
  std::tie(told.from, told.to) = frames(words[0]);
  Line& line = told.line;
  line.begun = use.depth ? use.begun : told.from;
  line.behind = use.behind;
  line.over = use.over;
  line.add = use.add;
  line.byHero = use.byHero;
  if (block) {
    told.shape = block->shape;
    line.block = block;
    line.n = block->n;
    line.wide = block->wide;
    line.high = block->high;
    line.feet = block->feet;
    if (block->kind == EffectBlock::dark || block->kind == EffectBlock::scenery || block->kind == EffectBlock::lens)
      line.behind = true;
  }
  for (std::size_t i = 2; i < words.size(); ++i) {
    const data::Piece& word = words[i];
    const std::string_view said = word.text;
    if (auto [key, value] = word.cut('='); !value.empty()) {
      if (key == "at") told.at = place(value);
      else set(line, key, value);
    } else if (said.size() == 1 && said[0] >= '1' && said[0] <= '4') {
      const std::size_t n = std::size_t(said[0] - '1');
      told.colours.push_back(n < use.colours.size() ? use.colours[n] : "white");
    } else if (isColour(said)) {
      told.colours.emplace_back(said);
    } else if (auto* flag = find(flags, said)) {
      line.*(*flag) = true;
    } else if (said == "front") {
      line.behind = false;
      line.over = false;
    } else if (i == 2 && block && block->kind == EffectBlock::body) {
      figure(line, word);
    } else if (i == 2 && block && hasEffectShape(said)) {
      told.shape = said;
    } else {
      word.wrong("neither a shape, a colour nor a word that effects know: " + std::string(said));
    }
  }
  if (block) return addBlock(art, text, std::move(told), use);
  if (use.depth > 4) return words[1].wrong("a piece that is made of itself");
  addPiece(art, piece->second, told, use);
}

void EffectReader::addSound(EffectArt& art, const data::Line& text, const std::vector<data::Piece>& words,
                            const Use& use) {
  const std::string_view sound = text.text.substr(std::size_t(words[2].text.data() - text.text.data()));
  for (auto& frame : words[0].split(','))
    art.sounds.push_back({int(std::lround(use.from + frame.number() * use.stretch)), sound});
  static const auto known = [] {
    std::set<std::string, std::less<>> names(stage::soundNames().begin(), stage::soundNames().end());
    names.insert({"11", "12"});  // stage::playSound() picks a strike at random for these
    return names;
  }();
  if (!known.contains(sound)) text.wrong("no sound is called " + std::string(sound));
}

void EffectReader::addPiece(EffectArt& art, const Record& piece, const Told& told, const Use& use) {
  const auto& [line, shape, colours, at, from, to] = told;
  Use next;
  next.stretch = use.stretch;
  // Without a last frame the piece keeps its own length.
  if (to >= 0) next.stretch *= (to - from + 1) / std::max(1, piece.length);
  next.from = use.from + from * use.stretch - next.stretch;  // a piece counts its frames from 1
  next.begun = line.begun;
  next.size = use.size * line.size;
  next.alpha = use.alpha * line.alpha;
  next.colours = piece.colours;
  if (next.colours.size() < colours.size()) next.colours.resize(colours.size());
  std::copy(colours.begin(), colours.end(), next.colours.begin());
  next.at = at ? at : use.at;
  next.behind = line.behind;
  next.over = line.over;
  next.add = line.add;
  next.byHero = line.byHero;
  next.depth = use.depth + 1;
  next.last = use.last;
  for (auto& inner : piece.lines) read(art, inner, next);
}

void EffectReader::addBlock(EffectArt& art, const data::Line& text, Told&& told, const Use& use) {
  Line& line = told.line;
  const EffectBlock& block = *line.block;
  const double to = told.to < 0 ? told.from : told.to;
  line.from = use.from + told.from * use.stretch;
  line.to = use.from + (to + 1) * use.stretch;
  if (use.depth == 0 && line.to > use.last + 1) text.wrong("its clip ends on frame " + std::to_string(use.last));
  line.to = std::min(line.to, use.last + 1.0);  // a piece is cut off where the clip ends
  if (line.from >= line.to) return;
  line.size *= use.size;
  line.sizeTo *= use.size;
  line.alpha *= use.alpha;
  line.alphaTo *= use.alpha;
  if (block.kind != EffectBlock::body) {
    line.wide *= use.size;
    line.high *= use.size;
  }
  line.far *= block.feet ? 1 : use.size;
  const bool everywhere = block.kind == EffectBlock::dark || block.kind == EffectBlock::flash;
  if (everywhere) line.at = {Place::stage, {}};  // once, not for everybody
  else line.at = told.at.value_or(use.at.value_or(Place{}));
  line.seed = unsigned(art.lines.size() + 1) * 7919;
  line.colour = svg::parsed(svg::colour(told.colours.empty() ? "white" : told.colours[0]));
  if (!told.colours.empty() && line.dye == 0) line.dye = 0.5;
  if (!told.shape.empty()) {
    line.shape = effectShape(told.shape, told.colours);
    if (!line.shape) text.wrong("nobody has drawn " + std::string(told.shape));
    if (block.name == "beam") line.spark = effectShape("glow", told.colours);
  }
  if (!line.shape && !everywhere && block.kind != EffectBlock::body && block.kind != EffectBlock::lens)
    return text.wrong("no shape is named: they stand in effects/*.svg and icons/shapes.svg");
  art.length = std::max(art.length, int(std::ceil(line.to)) - 1);
  art.lines.push_back(std::move(line));
}

// Adds a slight darkness behind the effect, so that its light stands out, unless it has a `dark` of its own.
void EffectReader::dim(EffectArt& art) {
  if (std::any_of(art.lines.begin(), art.lines.end(), [](auto& line) { return line.block->kind == EffectBlock::dark; }))
    return;
  Line line;
  line.block = effectBlock("dark");
  line.behind = true;
  line.colour = stage::rgb(0x1d1748);
  line.alpha = line.alphaTo = 0.36;
  line.from = 1;
  line.to = art.length + 1;
  line.in = 4;
  line.out = 8;
  line.at.kind = Place::stage;
  art.lines.insert(art.lines.begin(), line);
}

// The colours and the place on an effect's first line.
EffectReader::Record EffectReader::headOf(const data::Line& line) {
  Record record;
  const auto words = line.words();
  for (std::size_t i = 1; i < words.size(); ++i) {
    if (auto [key, value] = words[i].cut('='); key == "at" && !value.empty()) {
      record.at = place(value);
      continue;
    }
    if (!isColour(words[i].text)) words[i].wrong("no colour: " + std::string(words[i].text));
    record.colours.emplace_back(words[i].text);
  }
  return record;
}

EffectReader::EffectReader() {
  std::vector<std::pair<std::string_view, Record>> all;
  for (auto& line : data::lines("effects.txt")) {
    if (line.indent == 0) {
      const std::string_view name = line.words()[0].text;
      if (std::any_of(all.begin(), all.end(), [&](auto& known) { return known.first == name; }))
        line.wrong("told twice: " + std::string(name));
      all.emplace_back(name, headOf(line));
    } else if (all.empty()) {
      line.wrong("no effect has begun yet");
    } else {
      Record& record = all.back().second;
      const auto [from, to] = frames(line.words()[0].split(',')[0]);
      record.length = std::max(record.length, int(std::max(from, to)));
      record.lines.push_back(line);
    }
  }
  for (auto& [name, record] : all)
    if (std::islower(static_cast<unsigned char>(name[0]))) pieces.emplace(name, record);
  for (auto& [name, record] : all) {
    Use use;
    use.colours = record.colours;
    use.at = record.at;
    if (auto* clip = Clips::find(name)) use.last = clip->frames;
    EffectArt& art = effects[name];
    for (auto& line : record.lines) read(art, line, use);
    if (!record.colours.empty()) art.first = svg::parsed(svg::colour(record.colours[0]));
    if (Clips::find(name)) dim(art);
  }
}

}  // namespace anim
