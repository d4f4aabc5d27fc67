// Reads content/effects.txt, which explains its words at the top. A piece is an effect whose name begins with a small
// letter. Other effects use it like a block, and give it its colours 1 to 4.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "anim/effect_blocks.h"
#include "data/reader.h"

namespace anim {

struct EffectReader {
  EffectReader();
  std::map<std::string_view, EffectArt> effects;

 private:
  struct Record {
    std::vector<data::Line> lines;
    std::vector<std::string> colours;
    std::optional<EffectPlace> at;
    int length = 0;
  };
  std::map<std::string_view, Record> pieces;
  static Record headOf(const data::Line& line);

  struct Use {  // what a piece gets from the line that uses it
    double from = 0, begun = 0, stretch = 1, size = 1, alpha = 1;
    std::vector<std::string> colours;
    std::optional<EffectPlace> at;
    bool behind = false, over = false, add = false, byHero = false;
    int depth = 0;       // how many pieces it is nested in
    int last = 1 << 20;  // the clip's last frame
  };
  struct Told;
  void read(EffectArt& art, const data::Line& text, const Use& use);
  void addSound(EffectArt& art, const data::Line& text, const std::vector<data::Piece>& words, const Use& use);
  void addPiece(EffectArt& art, const Record& piece, const Told& told, const Use& use);
  void addBlock(EffectArt& art, const data::Line& text, Told&& told, const Use& use);
  void dim(EffectArt& art);
};

}  // namespace anim
