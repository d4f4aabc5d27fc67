// A line to write in. It shows what it holds; whoever has the keys hands it the letters.
#pragma once
#include <string>

#include "stage/clip.h"

class Field : public stage::Clip {
 public:
  explicit Field(std::string name, double width, double height = 38, bool secret = false);
  std::string text;
  bool secret = false;   // shown as dots
  bool chosen = false;   // the letters go here
  std::string allowed;   // "0-9a-f"; empty: all
  std::size_t most = 0;  // letters; 0: any number
  void write(const std::string& letters);
  void erase();  // the last letter
  std::size_t length() const;
  void draw(stage::Canvas& canvas) const override;
};
