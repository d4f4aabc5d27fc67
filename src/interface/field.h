// A text field. It doesn't read the keyboard itself: the page that holds the keys passes letters to write().
#pragma once
#include <string>

#include "stage/clip.h"

class Field : public stage::Clip {
 public:
  explicit Field(std::string name, double width, double height = 38, bool secret = false);
  std::string text;
  bool secret = false;   // shown as dots
  bool chosen = false;   // has the focus
  std::string allowed;   // "0-9a-f"; empty: all
  std::size_t most = 0;  // letters; 0: any number
  void write(const std::string& letters);
  void erase();  // the last letter
  std::size_t length() const;
  void draw(stage::Canvas& canvas) const override;
};
