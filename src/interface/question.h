// A box over a page that asks for a yes or a no, or just tells something. The page waits until it is closed.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "stage/clip.h"

namespace stage {
struct Input;
}

class Question : public stage::Clip {
 public:
  struct Choice {
    std::string name, caption, tone;
    std::function<void()> run;
  };
  // In the middle of the canvas, wherever its parent stands. Any choice closes it first.
  Question(std::string title, const std::string& text, const std::vector<Choice>& choices, double width = 420);

  // Before something is lost for good: "Yes" is red, and the keys begin on "No". Its buttons are called "question.yes"
  // and "question.no".
  static Question& ask(stage::Clip& page, const std::string& text, std::function<void()> yes,
                       std::function<void()> no = {}, const std::string& title = {});
  // Its button is called "question.ok".
  static Question& tell(stage::Clip& page, const std::string& text, const std::string& title = {});

  // For a question that appears while the player pages through a talk: the enter key answers nothing before an arrow
  // key was pressed or the pointer led to a button.
  bool needsAim = false;

  void draw(stage::Canvas& canvas) const override;
  void script() override;

 private:
  void hear(const stage::Input& key);
  const stage::Clip* usual = nullptr;  // the golden button, if there is one
  const stage::Point openedAt;         // where the pointer was
};
