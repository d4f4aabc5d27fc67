/*
 * Builds a service window from the inside out: the text is laid out first, its height gives the
 * panel's, and the buttons then hang from the lower edge. Callbacks are moved or copied into the
 * clips, so the caller's own need not outlive the call.
 */
#include "services/window_pieces.h"

#include <algorithm>
#include <cmath>

#include "data/texts.h"
#include "interface/panels.h"
#include "services/marked_text.h"
#include "services/words.h"
#include "stage/stage.h"

using stage::Clip;

Shade::Shade(std::string name, double share, std::function<void()> click) : Clip(std::move(name)), share(share) {
  hitBox = {0, 0, stage::canvasWidth, stage::canvasHeight};
  // Read before the move below empties the function. Without an action an empty one is set, so
  // that onClick can be called in either case.
  hand = bool(click);
  onClick = click ? std::move(click) : [] {};
}

void Shade::draw(stage::Canvas& canvas) const {
  if (share > 0) canvas.fill(hitBox, stage::rgb(0x14122c, share));
}

// The last button is the main choice; red ones lead out of the game.
void addButtons(Clip& panel, double y, const std::array<Choice, 3>& choices) {
  int last = -1;
  for (int i = 0; i < 3; ++i)
    if (!choices[std::size_t(i)].label.empty()) last = i;
  for (int i = 0; i <= last; ++i) {
    const Choice& choice = choices[std::size_t(i)];
    if (choice.label.empty()) continue;
    const bool leaves = choice.label == text("service.quit") || choice.label == text("service.refuse");
    std::string tone = i == last ? "gold" : "blue";
    if (leaves) tone = "red";
    auto& button = panel.make<kit::Button>(168, 42, StringUtils::shortened(choice.label, 60), tone);
    button.name = choice.name;
    // The place follows the index, so an empty choice leaves a gap. Columns start at 20, 216 and
    // 412; the last ends at 580 in a panel 600 wide.
    button.moveTo(20 + 196 * i, y);
    button.textSize = 16;
    button.onUse = choice.run;
  }
}

std::string titleOf(std::string words, double width) {
  words = StringUtils::shortened(words, 60);
  std::replace(words.begin(), words.end(), '\n', ' ');
  // Tries 58 letters, then 56 and so on down to 2, until the line fits.
  for (std::size_t most = 58; most > 1 && stage::measureText(words, {.size = 15}).width > width; most -= 2)
    words = StringUtils::shortened(words, most);
  return words;
}

Clip& addWindow(Clip& page, const std::string& title, const std::string& words, const std::array<Choice, 3>& choices,
                std::function<void(const std::string&)> link) {
  stage::ignoreHammering();  // the enter key would close a notice unread
  auto style = kit::body(16);
  style.width = 540;
  style.lineHeight = 1.6;
  style.shrinkTo = 360;
  auto content = std::make_unique<MarkedText>(words, style);
  content->name = "window_textArea";
  content->x = content->y = 30;
  content->onLink = std::move(link);
  // A text 200 high gives 316: it ends at 230, and the buttons start at 256.
  const double high = std::round(content->box().height) + 116;
  auto& panel = page.make<kit::Panel>(stage::Box{200, std::round((stage::canvasHeight - high) / 2), 600, high},
                                      titleOf(title, 520));
  panel.add(std::move(content));
  addButtons(panel, high - 60, choices);
  return panel;
}
