// What is said in battle, with the speaker's head. The battle waits until the last line is closed.
#pragma once
#include <deque>
#include <string>

#include "anim/figure.h"
#include "battle/ui/popup.h"

class SpeechBox : public Popup {
 public:
  SpeechBox();
  // `speaker` as in content/speakers.tsv.
  void say(const std::string& line, const std::string& speaker);
  bool busy() const { return !lines.empty(); }
  void nextText();
  void clear();
  void draw(stage::Canvas& canvas) const override;

 private:
  struct Line {
    std::string words, name;
    anim::Figure figure;
    bool hero = false;
  };
  std::deque<Line> lines;
};
