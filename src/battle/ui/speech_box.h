// What is said in battle, with the speaker's head. The battle waits until the last line is closed.
#pragma once
#include <deque>
#include <string>

#include "battle/speech.h"
#include "battle/ui/popup.h"

// Foes are shown whole.
void drawWhole(stage::Canvas& canvas, const anim::Figure& figure, const stage::Box& frame);

class SpeechBox : public Popup {
 public:
  SpeechBox();
  void say(const std::string& words, const Speaker& speaker);
  bool busy() const { return !lines.empty(); }
  static const stage::Box area;
  void nextText();
  void clear();
  void draw(stage::Canvas& canvas) const override;

 private:
  struct Line {
    std::string words;
    Speaker speaker;
  };
  std::deque<Line> lines;
};
