#include "anim/effect_art.h"

#include <atomic>
#include <cmath>
#include <map>
#include <optional>
#include <set>

#include "anim/effect_blocks.h"
#include "anim/poses.h"
#include "anim/svg.h"
#include "data/clips.h"
#include "data/reader.h"
#include "stage/sound.h"

namespace anim {

using stage::Canvas;
using stage::Matrix;
using stage::Point;
using Body = EffectScene::Body;
using Place = EffectPlace;
using Line = EffectArt::Line;

constexpr std::pair<std::string_view, Place::Kind> places[] = {
    {"target", Place::target}, {"foot", Place::foot},       {"head", Place::head}, {"caster", Place::caster},
    {"foes", Place::foes},     {"friends", Place::friends}, {"side", Place::side}, {"party", Place::party},
    {"stage", Place::stage},   {"hand", Place::hand}};

constexpr Point middleOfSide{560, 240}, middleOfParty{130, 240}, middleOfStage{350, 250};

// ---------------------------------------------------------------- reading

// A piece is written like an effect, under a small initial, and can be used in others as if it were a block. Its
// colours 1 to 4 are those that it is used with.
struct EffectReader {
  struct Record {
    std::vector<data::Line> lines;
    std::vector<std::string> colours;
    std::optional<Place> at;
    int length = 0;
  };
  std::map<std::string_view, Record> pieces;
  std::map<std::string_view, EffectArt> effects;

  struct Use {  // what a piece gets from the line that uses it
    double from = 0, stretch = 1, size = 1, alpha = 1;
    std::vector<std::string> colours;
    std::optional<Place> at;
    bool behind = false, add = false;
    int deep = 0, last = 1 << 20;  // the last frame of the clip
  };

  static std::pair<double, double> frames(const data::Piece& word) {
    auto [first, last] = word.cut('-');
    double from = first.number(), to = last.empty() ? -1 : last.number();
    if (!last.empty() && to < from) word.wrong("ends before it begins");
    return {from, to};
  }

  static Place place(const data::Piece& text) {
    Place result;
    auto parts = text.split(',');
    std::size_t i = 0;
    auto& name = parts[0].text;
    if (name.empty() || !(std::isdigit(static_cast<unsigned char>(name[0])) || name[0] == '-')) {
      auto known = std::find_if(std::begin(places), std::end(places), [&](auto& one) { return one.first == name; });
      if (known == std::end(places)) text.wrong("no place is called " + std::string(name));
      else result.kind = known->second;
      ++i;
    } else {
      result.kind = Place::spot;
    }
    if (i < parts.size()) result.by.x = parts[i].number();
    if (i + 1 < parts.size()) result.by.y = parts[i + 1].number();
    return result;
  }

  static std::pair<double, double> range(const data::Piece& text) {
    auto [first, last] = text.cut('>');
    double from = first.number();
    return {from, last.empty() ? from : last.number()};
  }

  static bool isColour(std::string_view word) { return svg::colour(word) != word || word.starts_with('#'); }

  void read(EffectArt& art, const data::Line& text, const Use& use) {
    auto words = text.words();
    if (words.size() < 2) return text.wrong("frames and a block, please");
    std::string_view name = words[1].text;
    if (name == "sound") {
      std::string_view sound = text.text.substr(std::size_t(words[2].text.data() - text.text.data()));
      for (auto& frame : words[0].split(','))
        art.sounds.push_back({int(std::lround(use.from + frame.number() * use.stretch)), sound});
      static const std::set<std::string, std::less<>> known(stage::soundNames().begin(), stage::soundNames().end());
      if (!known.contains(sound)) text.wrong("no sound is called " + std::string(sound));
      return;
    }
    auto [from, to] = frames(words[0]);
    Line line;
    const EffectBlock* block = effectBlock(name);
    auto piece = pieces.find(name);
    const bool isBlock = block != nullptr;
    if (!isBlock && piece == pieces.end()) return words[1].wrong("no block is called " + std::string(name));
    std::string_view shape = isBlock ? block->shape : std::string_view();
    if (isBlock) line.n = block->n, line.wide = block->wide, line.high = block->high, line.feet = block->feet;
    std::vector<std::string> colours;
    std::optional<Place> at;
    bool add = use.add;
    line.behind = use.behind || (isBlock && (block->kind == EffectBlock::dark || block->kind == EffectBlock::scenery));
    for (std::size_t i = 2; i < words.size(); ++i) {
      auto& word = words[i];
      auto [key, value] = word.cut('=');
      auto both = [&](double& first, double& last) { std::tie(first, last) = range(value); };
      if (value.empty()) {
        auto text = word.text;
        if (text.size() == 1 && text[0] >= '1' && text[0] <= '4') {
          std::size_t n = std::size_t(text[0] - '1');
          colours.push_back(n < use.colours.size() ? use.colours[n] : "white");
        } else if (isColour(text)) {
          colours.emplace_back(text);
        } else if (text == "behind") {
          line.behind = true;
        } else if (text == "front") {
          line.behind = false;
        } else if (text == "light") {
          add = true;
        } else if (text == "low") {
          line.feet = true;
        } else if (text == "flip") {
          line.flip = true;
        } else if (text == "still") {
          line.still = true;
        } else if (text == "aim") {
          line.aim = true;
        } else if (text == "splash") {
          line.splash = true;
        } else if (text == "back") {
          line.back = true;
        } else if (text == "flat") {
          line.flat = true;
        } else if (text == "bob") {
          line.bob = true;
        } else if (text == "beat") {
          line.beat = true;
        } else if (i == 2 && isBlock && block->kind == EffectBlock::body) {
          figure(line, word);
        } else if (i == 2 && isBlock && hasEffectShape(text)) {
          shape = text;
        } else {
          word.wrong("neither a shape, a colour nor a word that effects know: " + std::string(text));
        }
      } else if (key == "at") {
        at = place(value);
      } else if (key == "from") {
        line.start = place(value), line.starts = true;
      } else if (key == "size") {
        both(line.size, line.sizeTo);
      } else if (key == "turn") {
        both(line.turn, line.turnTo), line.turns = true;
      } else if (key == "alpha") {
        both(line.alpha, line.alphaTo);
      } else if (key == "pose") {
        line.pose = value.text;
        auto& known = poseNames();
        if (std::find(known.begin(), known.end(), line.pose) == known.end()) value.wrong("no such pose");
      } else if (key == "wear") {  // sword.16
        auto [list, number] = value.cut('.');
        line.holds = std::string(list.text) + ' ' + std::string(number.text);
        line.slot = list == "sword" || list == "staff" || list == "gun" || list == "bow" ? "weapon" : list.text;
      } else if (key == "n") {
        line.n = value.number();
      } else if (key == "wide") {
        line.wide = value.number();
      } else if (key == "high") {
        line.high = value.number();
      } else if (key == "last") {
        line.last = value.number();
      } else if (key == "gap") {
        line.gap = value.number();
      } else if (key == "far") {
        line.far = value.number();
      } else if (key == "in") {
        line.in = value.number();
      } else if (key == "out") {
        line.out = value.number();
      } else if (key == "lean") {
        line.lean = value.number();
      } else {
        key.wrong("effects know no " + std::string(key.text));
      }
    }
    if (!isBlock) {
      if (use.deep > 4) return words[1].wrong("a piece that is made of itself");
      const Record& record = piece->second;
      Use next;
      next.stretch = use.stretch * (to < 0 ? 1 : (to - from + 1) / std::max(1, record.length));
      next.from = use.from + (from - (to < 0 ? 1 : 0)) * use.stretch - (to < 0 ? 0 : next.stretch);
      next.size = use.size * line.size, next.alpha = use.alpha * line.alpha;
      next.colours = record.colours;
      for (std::size_t i = 0; i < colours.size(); ++i)
        if (i < next.colours.size()) next.colours[i] = colours[i];
        else next.colours.push_back(colours[i]);
      next.at = at ? at : use.at;
      next.behind = line.behind, next.add = add, next.deep = use.deep + 1, next.last = use.last;
      for (auto& inner : record.lines) read(art, inner, next);
      return;
    }
    if (to < 0) to = from;
    line.block = block, line.add = add;
    line.from = use.from + from * use.stretch, line.to = use.from + (to + 1) * use.stretch;
    if (!use.deep && line.to > use.last + 1) words[0].wrong("its clip ends on frame " + std::to_string(use.last));
    line.to = std::min(line.to, use.last + 1.0);  // what is left of a piece dies down sooner
    if (line.from >= line.to) return;
    line.size *= use.size, line.sizeTo *= use.size, line.alpha *= use.alpha, line.alphaTo *= use.alpha;
    line.wide *= use.size, line.high *= use.size, line.far *= block->feet ? 1 : use.size;
    line.at = at ? *at : use.at ? *use.at : Place{};
    const bool everywhere = block->kind == EffectBlock::dark || block->kind == EffectBlock::flash;
    if (everywhere) line.at = {Place::stage, {}};  // once, not for everybody
    line.seed = unsigned(art.lines.size() + 1) * 7919;
    line.colour = svg::parsed(svg::colour(colours.empty() ? "white" : colours[0]));
    if (!shape.empty()) {
      line.shape = effectShape(shape, colours);
      if (!line.shape) text.wrong("nobody has drawn " + std::string(shape));
      if (block->name == "beam") line.spark = effectShape("glow", colours);
    }
    if (!line.shape && !everywhere && block->kind != EffectBlock::body) return text.wrong("of which shape?");
    art.length = std::max(art.length, int(std::ceil(line.to)) - 1);
    art.lines.push_back(std::move(line));
  }

  // Light is seen best where it is a little dark: all but those that make their own light or dark.
  static void dim(EffectArt& art) {
    if (std::any_of(art.lines.begin(), art.lines.end(),
                    [](auto& line) { return line.block->kind == EffectBlock::dark; }))
      return;
    Line line;
    line.block = effectBlock("dark"), line.behind = true, line.colour = stage::rgb(0x1d1748),
    line.alpha = line.alphaTo = 0.36;
    line.from = 1, line.to = art.length + 1, line.in = 4, line.out = 8, line.at.kind = Place::stage;
    art.lines.insert(art.lines.begin(), line);
  }

  // "Dragon:4"; "Slime:own" wears what the rules have drawn.
  static void figure(Line& line, const data::Piece& word) {
    auto [name, variant] = word.cut(':');
    static constexpr std::string_view heroes[] = {"Zari", "Duzeror", "Zeviz", "Vuza"};
    auto hero = std::find(std::begin(heroes), std::end(heroes), name.text);
    if (hero != std::end(heroes)) return void(line.hero = int(hero - std::begin(heroes)) + 1);
    line.figure = effectFigure(std::string(name.text), variant == "own" ? 1 : variant.whole(1));
    if (!line.figure) word.wrong("nobody has drawn " + std::string(name.text));
    if (variant == "own") line.creature = name.text;
  }

  EffectReader() {
    std::vector<std::pair<std::string_view, Record>> all;
    for (auto& line : data::lines("effects.txt")) {
      if (line.indent == 0) {
        auto words = line.words();
        Record record;
        for (std::size_t i = 1; i < words.size(); ++i) {
          if (auto [key, value] = words[i].cut('='); key == "at" && !value.empty()) {
            record.at = place(value);
            continue;
          }
          if (!isColour(words[i].text)) words[i].wrong("no colour: " + std::string(words[i].text));
          record.colours.emplace_back(words[i].text);
        }
        if (std::any_of(all.begin(), all.end(), [&](auto& one) { return one.first == words[0].text; }))
          line.wrong("told twice: " + std::string(words[0].text));
        all.emplace_back(words[0].text, std::move(record));
      } else if (all.empty()) {
        line.wrong("whose line is this?");
      } else {
        auto [from, to] = frames(line.words()[0].split(',')[0]);
        all.back().second.length = std::max(all.back().second.length, int(std::max(from, to)));
        all.back().second.lines.push_back(line);
      }
    }
    for (auto& [name, record] : all)
      if (std::islower(static_cast<unsigned char>(name[0]))) pieces.emplace(name, record);
    for (auto& [name, record] : all) {
      Use use;
      use.colours = record.colours, use.at = record.at;
      if (auto* clip = Clips::find(name)) use.last = clip->frames;
      EffectArt& art = effects[name];
      for (auto& line : record.lines) read(art, line, use);
      if (!record.colours.empty()) art.first = svg::parsed(svg::colour(record.colours[0]));
      if (Clips::find(name)) dim(art);
    }
  }
};

static const EffectReader& everyEffect() {
  static const auto* reader = new EffectReader;
  return *reader;
}

const EffectArt* EffectArt::find(std::string_view name) {
  auto& all = everyEffect().effects;
  auto found = all.find(name);
  return found == all.end() ? nullptr : &found->second;
}

std::vector<std::string_view> EffectArt::names() {
  std::vector<std::string_view> names;
  for (auto& [name, art] : everyEffect().effects) names.push_back(name);
  return names;
}

// ---------------------------------------------------------------- drawing

static std::atomic<double> seenAt = 0;  // how many pixels to a unit the last effect was drawn with

void EffectArt::draw(Canvas& canvas, double frame, const EffectScene& scene, Layer layer) const {
  seenAt = canvas.pixelsPerUnit();
  for (const Line& line : lines) {
    if (line.behind != (layer == behind) || frame < line.from || frame >= line.to) continue;
    EffectBrush brush{canvas, line, scene, line.to - line.from};
    auto on = [&](const Body& body, Point where, int copy) {
      brush.frame = frame - line.from - copy * line.gap;
      if (brush.frame < 0) return;
      brush.copy = copy;
      brush.size = line.block->kind == EffectBlock::body ? 1 : std::clamp(body.size() / 115, 0.75, 1.7);
      brush.at = {where.x + line.at.by.x * brush.size, where.y + line.at.by.y * brush.size};
      line.block->draw(brush);
    };
    auto everybody = [&](const std::vector<Body>& all, const Body& otherwise) {
      if (all.empty()) on(otherwise, line.feet ? otherwise.foot : otherwise.middle, 0);
      int copy = 0;
      for (auto& body : all) on(body, line.feet ? body.foot : body.middle, copy++);
    };
    auto spot = [&](Point where, double ground = 0) {
      brush.frame = frame - line.from;
      if (line.feet) where.y += ground;
      brush.at = {where.x + line.at.by.x, where.y + line.at.by.y};
      line.block->draw(brush);
    };
    const Body& target = scene.target;
    switch (line.at.kind) {
      case Place::target:
        on(target, line.feet ? target.foot : target.middle, 0);
        break;
      case Place::foot:
        on(target, target.foot, 0);
        break;
      case Place::head:
        on(target, target.head, 0);
        break;
      case Place::caster:
        on(scene.caster, line.feet ? scene.caster.foot : scene.caster.middle, 0);
        break;
      case Place::hand:
        on(scene.caster, {scene.caster.middle.x + 45, scene.caster.middle.y - 5}, 0);
        break;
      case Place::foes:
        everybody(scene.foes, scene.target);
        break;
      case Place::friends:
        everybody(scene.friends, scene.caster);
        break;
      case Place::side:
        spot(middleOfSide, 60);
        break;
      case Place::party:
        spot(middleOfParty, 60);
        break;
      case Place::stage:
        spot(middleOfStage);
        break;
      case Place::spot:
        spot({0, 0});
        break;
    }
  }
}

void EffectArt::sound(int frame) const {
  for (auto& sound : sounds)
    if (sound.frame == frame) stage::playSound(std::string(sound.name));
}

void EffectArt::prepare(const EffectScene& scene) const {
  if (seenAt == 0) return;
  stage::drawAhead([this, scene] {
    Canvas nowhere(seenAt);
    for (int frame = 1; frame <= length; frame += 2)
      for (Layer layer : {behind, front}) draw(nowhere, frame, scene, layer);
  });
}

}  // namespace anim
