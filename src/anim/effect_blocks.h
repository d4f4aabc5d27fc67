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
  bool light = false;  // added to what lies below
  double most = 2;     // the finest drawing that is worth it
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
  stage::Point by;  // added
};

struct EffectBrush;

struct EffectBlock {
  std::string_view name;
  void (*draw)(EffectBrush&);
  std::string_view shape;  // if none is named
  double n, wide, high;
  bool feet = false;  // stands on the ground
  // Pictures, darkness and flashes cover everything, once; creatures keep their own size.
  enum Kind : std::uint8_t { thing, scenery, lens, dark, flash, body } kind = thing;
};

struct EffectArt::Line {
  const EffectBlock* block = nullptr;
  double from = 1, to = 1;            // the first frame, and the one after the last
  bool behind = false, over = false;  // everybody
  unsigned seed = 0;

  const EffectShape *shape = nullptr, *spark = nullptr;
  stage::Colour colour;  // of what has no shape
  EffectPlace at, start;
  bool starts = false;               // `from` is given
  std::optional<stage::Point> goal;  // a spot to which all of them go
  bool feet = false;                 // it stands on the ground

  // As effects.txt explains them.
  double size = 1, sizeTo = 1, turn = 0, turnTo = 0, alpha = 1, alphaTo = 1;
  double n = 1, wide = 0, high = 0, last = 0, gap = 2, far = 0, in = 0, out = 0, lean = 0;
  bool turns = false, add = false, flip = false, still = false, aim = false, splash = false, back = false, flat = false,
       bob = false, beat = false, wounds = false;

  // Of a creature.
  enum Who : std::uint8_t { figureItself, caster, them, hat } who = figureItself;
  bool stiff = false;
  double dye = 0;  // how much of the line's colour
  Figure figure;
  std::string creature;  // whose variant the rules draw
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
  stage::Point at{};                       // where
  double size = 1;                         // fits whoever is struck
  int copy = 0;                            // on how many others before
  const EffectScene::Body* who = nullptr;  // the one it is drawn on
};

}  // namespace anim
