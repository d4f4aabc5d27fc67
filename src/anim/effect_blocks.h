// The building blocks of effects: each is a small function that draws one line of content/effects.txt on one frame. A
// new block is a function and its row in the table at the end of effect_blocks.cpp.
#pragma once
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "anim/effect_art.h"

namespace anim {

// A shape in its colours, perhaps in several drawings that take turns.
struct EffectShape {
  bool light = false;  // blended by addition
  double most = 2;     // the largest scale at which it is drawn: soft light needs no more
  double rim = 0;      // how wide it breaks the ground, in its own units
  stage::Picture drawing(int number) const;

  std::vector<std::string> names, colours;

 private:
  mutable std::once_flag made;
  mutable std::vector<stage::Picture> drawings;
};
// From effects/*.svg or icons/shapes.svg; null if nobody has drawn it.
const EffectShape* effectShape(std::string_view name, std::vector<std::string> colours);
bool hasEffectShape(std::string_view name);

struct EffectPlace {
  enum Kind : std::uint8_t { target, foot, head, caster, hand, foes, friends, side, party, stage, spot } kind = target;
  stage::Point by;  // offset from there
};

struct EffectBrush;

struct EffectBlock {
  std::string_view name;
  void (*draw)(EffectBrush&);
  std::string_view shape;  // unless the line names one
  double n, wide, high;
  bool feet = false;  // stands on the ground
  // `dark` and `flash` fill the whole canvas, once; `scenery`, `lens` and `body` aren't fitted to the target's size.
  enum Kind : std::uint8_t { thing, scenery, lens, dark, flash, body } kind = thing;
};

struct EffectArt::Line {
  const EffectBlock* block = nullptr;
  double from = 1, to = 1;            // the first frame, and the one after the last
  double begun = 1;                   // the first frame of the whole piece that it is a part of
  bool behind = false, over = false;  // drawn behind or above everybody
  unsigned seed = 0;

  const EffectShape *shape = nullptr, *spark = nullptr;
  stage::Colour colour;  // for blocks without a shape, and to dye a `body`
  EffectPlace at;
  std::optional<stage::Point> start;  // from=: an offset from the place
  std::optional<stage::Point> goal;   // to=: a spot of the stage where all copies go
  bool feet = false;                  // it stands on the ground

  // The words of a line, explained at the top of effects.txt.
  double size = 1, sizeTo = 1, turn = 0, turnTo = 0, alpha = 1, alphaTo = 1;
  double n = 1, wide = 0, high = 0, last = 0, gap = 2, far = 0, in = 0, out = 0, lean = 0;
  bool turns = false, add = false, flip = false, still = false, aim = false, splash = false, back = false, flat = false,
       bob = false, beat = false, wounds = false, byHero = false;

  // For the block `body` alone.
  enum Who : std::uint8_t { figureItself, caster, them, hat } who = figureItself;
  bool stiff = false;
  double dye = 0;  // share of `colour`
  Figure figure;
  std::string creature;  // written as "Slime:own": it takes the scene's variant
  int hero = 0;
  std::string pose, slot, holds;
};

const EffectBlock* effectBlock(std::string_view name);
Figure effectFigure(const std::string& name, int variant);

// What a block draws with: its line, the place where it is, and how far it has come.
struct EffectBrush {
  stage::Canvas& canvas;
  const EffectArt::Line& line;
  const EffectScene& scene;
  double length;                           // of the line, in frames
  double frame = 0;                        // since it began
  stage::Point at{};                       // on the stage, with the line's offset
  double size = 1;                         // scale that fits the target
  int copy = 0;                            // its index, where a line is drawn on several bodies
  const EffectScene::Body* who = nullptr;  // the body it is drawn on; null for a spot of the stage
};

}  // namespace anim
