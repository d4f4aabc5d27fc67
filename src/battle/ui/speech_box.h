// Shows spoken lines with a picture of the speaker. The battle waits until the last line is closed.
#pragma once
#include <deque>
#include <string>

#include "battle/speech.h"
#include "battle/ui/popup.h"

// Draws the whole figure, scaled to fit the frame: foes have no portraits.
void drawWhole(stage::Canvas& canvas, const anim::Figure& figure, const stage::Box& frame);

class SpeechBox : public Popup {
 public:
  SpeechBox();
  void say(const std::string& words, const Speaker& speaker);
  bool busy() const { return !lines.empty(); }
  void nextText();
  void clear();
  void draw(stage::Canvas& canvas) const override;
  static const stage::Box area;  // that it covers while a line is shown

 private:
  struct Line {
    std::string words;
    Speaker speaker;
  };
  std::deque<Line> lines;
};
