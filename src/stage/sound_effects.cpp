/*
 * Turns the text of content/sounds.txt into the list of named effects that the mixer renders.
 * effects() reads it once, at its first call. The Reader takes the text line by line: a name line
 * starts an effect, and each indented line after it fills the next of its layers. The first word
 * of such a line picks a recipe from `families`, which makes a Layer out of a few numbers, and
 * further words pick adjustments from `changes`. A faulty line is logged with its number and
 * reading goes on with the next.
 */
#include "stage/sound_effects.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <string_view>

#include "stage/content.h"
#include "stage/log.h"

namespace stage {
namespace {

// The families of layers, each made from a few numbers: pitches in Hz (start, middle, end), lengths in seconds.
Layer tone(float from, float middle, float to, float length, float attack, float fade) {
  // Fields not named here keep the defaults of Layer. The families below start from this and
  // override only what makes them different.
  return {.pitch = {from, middle, to}, .length = length, .attack = attack, .fade = fade};
}
// Multiplies instead of setting, so that levels add up: gravel with "level .5" ends at .6 * .5 =
// .3 of the default.
Layer scaled(Layer l, float level) {
  l.level *= level;
  return l;
}
Layer scatter(int times, float gap, float semitones, Layer l) {
  l.times = times;
  l.gap = gap;
  l.scatter = semitones;
  return l;
}

// Animals: a throat and a mouth. size 1 is a cat, 2.4 a bear.
Layer voice(float from, float top, float to, float length, float size) {
  // The resonances don't follow the pitch, only the size, which must not be 0: at size 2.4 the
  // first of `low` sinks from 500 to about 208.
  Layer l = tone(from, top, to, length, .015f, .8f);
  l.turn = .35f;
  l.buzz = .9f;
  l.noise = .06f;
  l.wobble = .2f;
  l.wobbleRate = 11;
  l.low = {500 / size, 1050 / size, 480 / size};
  l.high = {2500 / size, 1900 / size, 1000 / size};
  l.ring = 5;
  return l;
}
// The sound of beaten combatants, who fall asleep: a slow start and a sinking pitch.
Layer yawn(float pitch, float length, float size) {
  // Starts from voice() and then overrides it, so these lines must come after the call. Pitch 200
  // goes 200, 250, 100, and a length of 2 gives an attack of .5 instead of .015.
  Layer l = voice(pitch, pitch * 1.25f, pitch * .5f, length, size);
  l.attack = length * .25f;
  l.fade = 1.2f;
  l.noise = .2f;
  l.level = .45f;
  return l;
}
Layer squeak(float pitch, float length) {
  Layer l = tone(pitch * .8f, pitch * 1.2f, pitch * .7f, length, .004f, 1);
  l.buzz = .15f;
  l.noise = .04f;
  return l;
}
Layer insect(float from, float to, float length) {
  Layer l = tone(from, from * 1.2f, to, length, .01f, .7f);
  l.buzz = 1;
  l.wobble = 1.2f;
  l.wobbleRate = 31;
  l.low = {900, 1100, 600};
  l.high = {2600, 3200, 1500};
  l.ring = 2.5f;
  return l;
}

// Things that are struck: a click makes a body ring.
Layer knock(float body, float length, float ring) {
  // `body` sets both the pitch and the resonances, which sink a little: 200 gives 200, 194, 186
  // for `low` and 520, 510, 500 for `high`.
  Layer l = tone(body, body, body, length, .0005f, 4);
  l.noise = .9f;
  l.ring = ring;
  l.low = {body, body * .97f, body * .93f};
  l.high = {body * 2.6f, body * 2.55f, body * 2.5f};
  return l;
}
// Stone and wood are the same knock, told apart only by fixed lengths and rings: stone is longer,
// wood rings more.
Layer stone(float body) { return knock(body, .09f, 6); }
Layer wood(float body) { return knock(body, .02f, 16); }
Layer gravel(int pieces, float body) { return scatter(pieces, .055f, 7, scaled(stone(body), .6f)); }
// Metal, glass, chime and beep hold one pitch and differ mainly in `metal` and `ratio`. The ratio
// is a whole number for chime and beep, but not for metal and glass.
Layer metal(float pitch, float length) {
  Layer l = tone(pitch, pitch, pitch, length, .001f, 3);
  l.metal = 3.5f;
  l.ratio = 1.414f;
  return l;
}
Layer glass(float pitch, float length) {
  Layer l = tone(pitch, pitch, pitch, length, .001f, 4);
  l.metal = 1.1f;
  l.ratio = 2.756f;
  return l;
}
Layer chime(float pitch, float length) {  // the music box of the title
  Layer l = tone(pitch, pitch, pitch, length, .001f, 3);
  l.metal = .55f;
  l.ratio = 4;
  return l;
}
Layer boom(float pitch, float length) {
  // The pitch drops from four times the given one, which is where it ends: 50 goes 200, 60, 50.
  Layer l = tone(pitch * 4, pitch * 1.2f, pitch, length, .001f, 2);
  l.turn = .12f;
  l.buzz = .1f;
  l.noise = .12f;
  return l;
}

// Plants.
Layer creak(float from, float to, float length) {
  Layer l = tone(from, from * 1.6f, to, length, .02f, .8f);
  l.buzz = 1;
  l.wobble = 2;
  l.wobbleRate = 9;
  l.low = {520, 640, 430};
  l.high = {1350, 1500, 1100};
  l.ring = 11;
  return l;
}
Layer leaves(int pieces, float pitch) {
  Layer l = tone(pitch, pitch, pitch, .06f, .01f, 1.5f);
  l.noise = 1;
  l.low = {pitch, pitch, pitch};
  l.high = {pitch * 1.7f, pitch * 1.7f, pitch * 1.7f};
  l.ring = 1.5f;
  return scatter(pieces, .028f, 8, l);
}

// Air, ghosts and sparks.
Layer whoosh(float from, float top, float to, float length) {
  // The resonances move along with the pitch, and the attack grows with the length: .35 for a
  // whoosh of 1 second.
  Layer l = tone(from, top, to, length, length * .35f, 1.3f);
  l.turn = .45f;
  l.noise = 1;
  l.low = {from, top, to};
  l.high = {from * 1.9f, top * 1.9f, to * 1.9f};
  l.ring = 2.2f;
  return l;
}
Layer whistle(float from, float top, float to, float length) {  // a flute, a ricochet
  Layer l = tone(from, top, to, length, .03f, .8f);
  l.buzz = .06f;
  l.noise = .05f;
  l.wobble = .12f;
  l.wobbleRate = 5;
  return l;
}
Layer ghost(float from, float top, float to, float length) {
  Layer l = tone(from, top, to, length, length * .2f, 1);
  l.turn = .4f;
  l.buzz = .12f;
  l.noise = .05f;
  l.wobble = .5f;
  l.wobbleRate = 5.5f;
  return l;
}
Layer spark(float from, float to, float length) {
  // The middle is two thirds of the average, so that the pitch dips below its end unless it starts
  // at twice that or more: 900 to 300 passes 400, but 600 to 600 also passes 400.
  Layer l = tone(from, (from + to) / 3, to, length, .004f, 1);
  l.turn = .2f;
  l.buzz = 1;
  l.noise = .4f;
  l.wobble = 9;
  l.wobbleRate = 47;
  return l;
}

// Machines.
Layer beep(float pitch, float length) {
  Layer l = tone(pitch, pitch, pitch, length, .002f, .3f);
  l.buzz = .35f;
  l.metal = .8f;
  l.ratio = 2;
  return l;
}
Layer motor(float from, float top, float to, float length) {
  Layer l = tone(from, top, to, length, .01f, .6f);
  l.buzz = 1;
  l.low = {400, 700, 300};
  l.high = {1500, 2200, 700};
  l.ring = 2;
  return l;
}

// Slime and water: a bubble is a short tone that rises.
Layer bubble(float from, float to, float length) {
  Layer l = tone(from, (from + to) / 2, to, length, .004f, 1.2f);
  l.turn = .5f;
  l.noise = .02f;
  return l;
}
Layer squelch(float from, float to, float length) {
  // `to` is the middle here, not the end: 100 and 300 give 100, 300, 70. The resonances are
  // multiples of the same three steps.
  Layer l = tone(from, to, from * .7f, length, .004f, 1.3f);
  l.buzz = .5f;
  l.noise = .5f;
  l.wobble = 1.5f;
  l.wobbleRate = 24;
  l.ring = 5;
  l.low = {from * 2, to * 3, from * 1.5f};
  l.high = {from * 6, to * 5, from * 4};
  return l;
}

// The words of content/sounds.txt and how many numbers each takes.
struct Word {
  // Reader collects exactly this many numbers before it calls `make`, which must not read beyond
  // them. A recipe that needs one more must raise its count too.
  std::size_t count;
  std::function<Layer(const float*)> make;
};
// Built with the other globals of the program, so effects() must not be called while those are
// still being initialized. Counts of pieces are cut to whole numbers.
const std::map<std::string_view, Word> families = {
    {"voice", {5, [](auto n) { return voice(n[0], n[1], n[2], n[3], n[4]); }}},
    {"yawn", {3, [](auto n) { return yawn(n[0], n[1], n[2]); }}},
    {"squeak", {2, [](auto n) { return squeak(n[0], n[1]); }}},
    {"insect", {3, [](auto n) { return insect(n[0], n[1], n[2]); }}},
    {"knock", {3, [](auto n) { return knock(n[0], n[1], n[2]); }}},
    {"stone", {1, [](auto n) { return stone(n[0]); }}},
    {"wood", {1, [](auto n) { return wood(n[0]); }}},
    {"gravel", {2, [](auto n) { return gravel(int(n[0]), n[1]); }}},
    {"metal", {2, [](auto n) { return metal(n[0], n[1]); }}},
    {"glass", {2, [](auto n) { return glass(n[0], n[1]); }}},
    {"chime", {2, [](auto n) { return chime(n[0], n[1]); }}},
    {"boom", {2, [](auto n) { return boom(n[0], n[1]); }}},
    {"creak", {3, [](auto n) { return creak(n[0], n[1], n[2]); }}},
    {"leaves", {2, [](auto n) { return leaves(int(n[0]), n[1]); }}},
    {"whoosh", {4, [](auto n) { return whoosh(n[0], n[1], n[2], n[3]); }}},
    {"whistle", {4, [](auto n) { return whistle(n[0], n[1], n[2], n[3]); }}},
    {"ghost", {4, [](auto n) { return ghost(n[0], n[1], n[2], n[3]); }}},
    {"spark", {3, [](auto n) { return spark(n[0], n[1], n[2]); }}},
    {"beep", {2, [](auto n) { return beep(n[0], n[1]); }}},
    {"motor", {4, [](auto n) { return motor(n[0], n[1], n[2], n[3]); }}},
    {"bubble", {3, [](auto n) { return bubble(n[0], n[1], n[2]); }}},
    {"squelch", {3, [](auto n) { return squelch(n[0], n[1], n[2]); }}},
};

// An adjustment to a layer that is already made, with the same rule for `count` as in Word.
struct Change {
  std::size_t count;
  std::function<void(Layer&, const float*)> make;
};
// Applied in the order in which they are written. "level" and "after" build on what the layer has,
// the others replace it. "again" leaves `scatter` alone, so gravel keeps its 7 semitones while its
// number of pieces and its gap are replaced.
const std::map<std::string_view, Change> changes = {
    {"level", {1, [](Layer& l, auto n) { l.level *= n[0]; }}},
    {"after", {1, [](Layer& l, auto n) { l.delay += n[0]; }}},
    {"again",
     {3,
      [](Layer& l, auto n) {
        l.times = int(n[0]);
        l.gap = n[1];
        l.step = n[2];
      }}},
    {"scatter", {3, [](Layer& l, auto n) { l = scatter(int(n[0]), n[1], n[2], l); }}},
    {"rough",
     {2,
      [](Layer& l, auto n) {
        l.growl = n[0];
        l.growlRate = n[1];
      }}},
};

// 880 or A5.
std::optional<float> number(std::string_view word) {
  float value = 0;
  const char* end = word.data() + word.size();
  // The whole word must be a number; "5x" is not read as 5 but falls through to the notes, where
  // it fails.
  if (const auto read = std::from_chars(word.data(), end, value); read.ec == std::errc() && read.ptr == end)
    return value;
  // The place of a letter is its distance from C in semitones; the spaces stand for the sharps. A
  // is at 9.
  constexpr std::string_view notes = "C D EF G A B";
  const auto note = word.empty() ? notes.npos : notes.find(word[0]);
  const bool sharp = word.size() == 3 && word[1] == '#';
  // Takes a letter, perhaps a sharp, and one digit for the octave. Flats and small letters are
  // refused.
  if (note == notes.npos || word.size() != (sharp ? 3u : 2u) || word.back() < '0' || word.back() > '9') return {};
  // A5 is 9 - 9 + 12 = 12 semitones above A4, so 880 Hz. F#6 is 5 + 1 - 9 + 24 = 21, about 1480
  // Hz. Octaves change at C: B4 is 2 and C5 is 3.
  const int fromA4 = int(note) + sharp - 9 + (word.back() - '4') * 12;
  return 440 * std::exp2(float(fromA4) / 12);
}

// Holds the state between lines: the effects so far, the next free layer of the last one, and the
// words of the current line. It reads one text and is then used up, since read() moves the result
// out.
class Reader {
 public:
  std::vector<NamedEffect> read(std::string_view text) {
    for (int line = 1; !text.empty(); line++) {
      const std::string_view whole = text.substr(0, text.find('\n'));
      // The last line may lack its newline; without the limit, one character too many would be
      // removed.
      text.remove_prefix(std::min(text.size(), whole.size() + 1));
      const std::string wrong = readLine(whole);
      if (!wrong.empty()) log("content/sounds.txt:", line, ": ", wrong);
    }
    return std::move(found);
  }

 private:
  std::vector<NamedEffect> found;
  std::size_t layer = 0;                // index of the next layer in the last effect
  std::vector<std::string_view> words;  // of the current line
  std::size_t at = 0;                   // the next one to read

  // readLine(), readName() and readLayer() return what is wrong, or nothing.
  std::string readLine(std::string_view line) {
    const bool isLayer = line.starts_with(' ');
    std::string name;
    // A colon counts only before the first '#', so a comment with a colon in it isn't taken for a
    // name. For the same reason a name can't contain '#'. Without a '#', find() gives npos, which
    // is above any real place.
    if (const auto colon = line.find(':'); !isLayer && colon < line.find('#')) {
      name = line.substr(0, colon);
      line.remove_prefix(colon + 1);
    }
    // Must come before readName() and readLayer(), which take their words from here. By now the
    // name is cut off, so only its settings are left.
    split(line);
    if (!name.empty()) return readName(name);
    // Empty lines and lines with nothing but a comment are fine, and they don't end the effect.
    // This also guarantees readLayer() a first word.
    if (words.empty()) return {};
    return isLayer ? readLayer() : "a name ends in a colon";
  }

  void split(std::string_view line) {
    words.clear();
    at = 0;
    while (line.find_first_not_of(' ') != line.npos) {
      line.remove_prefix(line.find_first_not_of(' '));
      if (line[0] == '#') return;  // a comment; in F#6 it is part of a note
      words.push_back(line.substr(0, line.find(' ')));
      line.remove_prefix(words.back().size());
    }
  }

  std::string readName(const std::string& name) {
    // Names must be unique, since playSound() finds an effect by its name alone.
    if (std::any_of(found.begin(), found.end(), [&](const auto& other) { return other.name == name; }))
      return "there is a second " + name;
    found.push_back({name, {}});
    layer = 0;
    Effect& effect = found.back().effect;
    while (at < words.size()) {
      const std::string_view word = words[at++];
      // Read before the word itself is checked, so an unknown word and a missing number give the
      // same message.
      const auto value = numbers(1);
      if (!value || (word != "room" && word != "loud")) return "room or loud and a number, not " + std::string(word);
      if (word == "room") effect.room = value->front();
      else effect.loud = value->front();
    }
    return {};
  }

  std::string readLayer() {
    if (found.empty()) return "a layer without an effect";
    Effect& effect = found.back().effect;
    // The layers of an effect are a fixed set of slots; this check keeps the index below within
    // them.
    if (layer == effect.layers.size()) return "more than four layers";
    const auto family = families.find(words[at]);
    if (family == families.end()) return "no family " + std::string(words[at]);
    at++;
    const auto values = numbers(family->second.count);
    if (!values) return std::string(family->first) + " takes " + std::to_string(family->second.count) + " numbers";
    Layer& made = effect.layers[layer];
    made = family->second.make(values->data());
    // The slot is taken only once the family and its numbers are right, so a line that fails
    // earlier leaves it to the next. A mistake in a change further on keeps the layer, with the
    // changes made up to there.
    layer++;
    while (at < words.size()) {
      const auto change = changes.find(words[at]);
      // A number too many for the family or a change ends up here as well, as an unknown word.
      if (change == changes.end()) return "what is " + std::string(words[at]) + "?";
      at++;
      const auto values = numbers(change->second.count);
      if (!values) return std::string(change->first) + " takes " + std::to_string(change->second.count) + " numbers";
      change->second.make(made, values->data());
    }
    return {};
  }

  // Takes the next `count` words as numbers and moves `at` past them. If one is missing or isn't a
  // number, it returns nothing and `at` stays on that word.
  std::optional<std::vector<float>> numbers(std::size_t count) {
    std::vector<float> values;
    for (; values.size() < count; at++) {
      const auto value = at < words.size() ? number(words[at]) : std::nullopt;
      if (!value) return {};
      values.push_back(*value);
    }
    return values;
  }
};

}  // namespace

// The list never changes afterwards, so places in it can serve as numbers for sounds, as the mixer
// does. openSound() calls this before it starts its thread, so mistakes in the text are logged
// from the game's thread.
const std::vector<NamedEffect>& effects() {
  static const auto found = Reader().read(content("sounds.txt"));
  return found;
}

}  // namespace stage
