/*
 * Keeps spoken lines in a queue whose front is the one on the canvas. say() appends and opens the
 * box only for the first line, nextText() drops the front and either fades in the next or closes,
 * and draw() paints the front. An empty queue means not busy, so a line leaves it only once it is
 * dismissed.
 */
#include "battle/ui/speech_box.h"

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "interface/panels.h"
#include "stage/stage.h"

// Above the heroes, since large foes would be covered.
const stage::Box SpeechBox::area{-138, -14, 524, 104};

SpeechBox::SpeechBox() : Popup("speechBox") {
  auto& cancel = make<stage::Clip>("cancel");  // covers the canvas: a click anywhere goes on to the next line
  cancel.hitBox = {-stage::areaX, -stage::areaY, stage::canvasWidth, stage::canvasHeight};
  cancel.hand = false;
  cancel.onClick = [this] { nextText(); };
}

void SpeechBox::say(const std::string& words, const Speaker& speaker) {
  lines.push_back({words, speaker});
  if (lines.size() > 1) return;
  stage::ignoreDoubleClick();  // not closed by a double click on a foe
  open();
}

// Opening again for each following line restarts the fade, which shows that the words have
// changed. After the last one the stage is asked to check whether it is still busy; clear() does
// not do that.
void SpeechBox::nextText() {
  if (lines.empty()) return;
  lines.pop_front();
  if (!lines.empty()) return open();
  stage::ignoreDoubleClick();
  close();
  if (Battle::stage) Battle::stage->checkBusy();
}

void SpeechBox::clear() {
  lines.clear();
  close();
}

void drawWhole(stage::Canvas& canvas, const anim::Figure& figure, const stage::Box& frame) {
  const stage::Box body = figure.box();
  // The smaller ratio wins, so nothing sticks out: a body of 136 by 100 in a frame of 68 by 68
  // gets 0.5. Sizes below 1 count as 1, which avoids a division by zero for an empty figure.
  const double scale = std::min(frame.width / std::max(1.0, body.width), frame.height / std::max(1.0, body.height));
  // Brings the middle of the scaled body onto the middle of the frame, wherever the figure has its
  // own origin.
  canvas.push(stage::Matrix::at(frame.x + frame.width / 2 - (body.x + body.width / 2) * scale,
                                frame.y + frame.height / 2 - (body.y + body.height / 2) * scale, scale, scale));
  figure.draw(canvas, 0);
  canvas.pop();
}

void SpeechBox::draw(stage::Canvas& canvas) const {
  if (lines.empty()) return;
  const auto& [words, speaker] = lines.front();
  kit::draw(canvas, "paper", area);
  double left = area.x + 24;
  if (speaker.figure) {
    const double size = 78, x = area.x + 14, y = area.y + 13;
    kit::draw(canvas, "portrait", {x, y, size, size});
    if (speaker.hero) {  // hair may rise over the frame
      canvas.push(stage::Matrix::at(x + 2, y + 1));
      speaker.figure.drawPortrait(canvas, size - 4);
      canvas.pop();
    } else {
      drawWhole(canvas, speaker.figure, {x + 5, y + 5, size - 10, size - 10});
    }
    left = x + size + 18;
  }
  if (!speaker.name.empty())
    kit::drawRibbon(canvas, left + 16 + kit::ribbonWidth(speaker.name) / 2, area.y - 11, speaker.name);
  auto style = kit::paper(17);
  style.lineHeight = 1.45;
  // The right edge stays at x 342 to leave room for the arrow, so the width depends on the
  // picture: 370 beside one, 456 without.
  kit::writeIn(canvas, {left, area.y + 16, area.x + area.width - 44 - left, area.height - 30}, words, style);
  kit::draw(canvas, "next", area.x + area.width - 40, area.y + area.height - 30 + (stage::ticks() / 8 % 2 ? 2 : 0));
}
