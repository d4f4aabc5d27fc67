#include "interface/steering.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "interface/icon.h"
#include "interface/panels.h"
#include "menus/options_page.h"
#include "state/game.h"
#include "state/options.h"

using stage::Box;
using stage::Clip;
using stage::Input;
using stage::Point;

namespace {

Point middle(const Clip& clip) {
  return clip.toCanvas({clip.hitBox.x + clip.hitBox.width / 2, clip.hitBox.y + clip.hitBox.height / 2});
}

bool canBePressed(const Clip& clip) {
  const auto* button = dynamic_cast<const kit::Button*>(&clip);
  return (!button || button->enabled) && kit::isOnTop(clip, middle(clip));
}

// The idols on the language page.
bool isForMouseOnly(const Clip& clip) { return clip.parent() && clip.parent()->name == "minigame"; }

// Finds all clips that can be pressed now, so nothing under an open question. Icons explain themselves even when they
// can't be chosen.
void collect(const Clip& clip, std::vector<const Clip*>& found) {
  for (auto& child : clip.children()) {
    if (!child->visible || isForMouseOnly(*child)) continue;
    const bool answers = child->listens() && (child->hand || dynamic_cast<const Icon*>(child.get()));
    if (answers && !child->hitBox.empty() && child->hitBox.width < 600 && canBePressed(*child))
      found.push_back(child.get());
    collect(*child, found);
  }
}

// Which button the first key leads to: a chosen one (2), else a golden one (1).
int priority(const Clip* clip) {
  const auto* button = dynamic_cast<const kit::Button*>(clip);
  if (button && button->chosen) return 2;
  return button && button->tone == "gold" ? 1 : 0;
}

// What the keys have last led the pointer to, and where that was.
stage::Link<const Clip> aim;
Point aimedAt{-1, -1};

void leadTo(const Clip& clip) {
  aim = clip;
  aimedAt = middle(clip);
  stage::input({Input::move, aimedAt});
}

// Two taps on the enter key within half a second are a double click.
bool isDouble = false;
long tapped = -100;  // the tick of the last one, if no other key followed

void press(Point at) {
  stage::input({Input::press, at, {}, isDouble});
  stage::input({Input::release, at});
}

void press(const Clip& clip) {
  leadTo(clip);
  press(aimedAt);
}

// When a page closes over the land, no cell there may stay marked where keys have left the pointer.
void forgetAim() {
  const Point now = stage::pointer();
  if (!aim && Game::mode != Game::MAIN_MENU && now.x == aimedAt.x && now.y == aimedAt.y)
    stage::input({Input::move, {-1000, -1000}});
}

std::vector<const Clip*> allThatCanBePressed() {
  std::vector<const Clip*> all;
  collect(stage::root(), all);
  return all;
}

// Where the keys of a page begin.
const Clip& firstOf(const std::vector<const Clip*>& all) {
  auto less = [](const Clip* a, const Clip* b) { return priority(a) < priority(b); };
  return **std::max_element(all.begin(), all.end(), less);
}

// What is lit: the clip under the pointer, or else a chosen button. Null if nothing is.
const Clip* litOf(const std::vector<const Clip*>& all) {
  for (const Clip* under = stage::touchedAt(stage::pointer()); under; under = under->parent())
    if (std::find(all.begin(), all.end(), under) != all.end()) return under;
  const Clip& first = firstOf(all);
  return priority(&first) == 2 ? &first : nullptr;
}

bool isInRow(const Clip& clip, double y) {
  const Box& box = clip.hitBox;
  return clip.toCanvas({0, box.y}).y < y && y < clip.toCanvas({0, box.y + box.height}).y;
}

// Leads the pointer from what is lit to the nearest clip in this direction. Distance sideways counts 2.5 times, and
// what stands in the same row comes before all others.
void lead(Point way) {
  const auto all = allThatCanBePressed();
  if (all.empty()) return;
  const Clip* lit = litOf(all);
  if (!lit) return leadTo(firstOf(all));
  const Point from = middle(*lit);
  const Clip* best = nullptr;
  double least = 1e9;
  for (const Clip* clip : all) {
    const Point at = middle(*clip);
    const double along = (at.x - from.x) * way.x + (at.y - from.y) * way.y;
    const double aside = std::abs((at.x - from.x) * way.y) + std::abs((at.y - from.y) * way.x);
    const double distance = along + 2.5 * aside + (way.x && !isInRow(*clip, from.y) ? 1e4 : 0);
    if (along < 4 || distance > least) continue;
    least = distance;
    best = clip;
  }
  if (best) leadTo(*best);
}

// Changes the slider under the pointer. False if there is none.
bool slide(int by) {
  const Clip* under = stage::touchedAt(stage::pointer());
  if (!under || !under->parent() || under->parent()->name != "optionsPage") return false;
  if (under->name != "music" && under->name != "sound") return false;
  const int volume = under->name == "music" ? Options::music : Options::sound;
  OptionsPage::optionClick(under->name, std::clamp(volume + by, 0, 100));
  return true;
}

void goBack() {
  for (auto* way : {"question.no", "question.cancel", "question.ok", "skip", "back"})
    if (const Clip* button = stage::root().find(way); button && canBePressed(*button)) return press(*button);
}

// Presses what the pointer is on. If that is nothing, it presses the button that is lit, or else lights the first one,
// so that no key goes unanswered. A question that has only an "OK" needs no aiming.
void confirm() {
  const Clip* ok = stage::root().find("question.ok");
  if (ok && canBePressed(*ok)) return press(*ok);
  const Clip* under = stage::touchedAt(stage::pointer());
  while (under && !under->listens()) under = under->parent();
  const auto all = allThatCanBePressed();
  if (all.empty() || (under && under->hand && !isForMouseOnly(*under))) return press(stage::pointer());
  const Clip& first = firstOf(all);
  if (priority(&first) == 2) press(first);
  else leadTo(first);
}

}  // namespace

void steerByKeys() {
  stage::listen(Input::keyDown, [](const Input& input) {
    if (Game::mode == Game::MAIN_MENU) steer(input);
  });
  stage::listen(Input::rightPress, [](const Input&) {
    if (Game::mode == Game::MAIN_MENU) goBack();
  });
  stage::eachTick(forgetAim);
}

void steer(const Input& input) {
  const bool enters = input.key == "return" || input.key == "space";
  isDouble = enters && stage::ticks() - tapped <= stage::ticksPerSecond / 2;
  tapped = enters ? stage::ticks() : -100;
  if (input.key == "left" || input.key == "right") {
    const int way = input.key == "left" ? -1 : 1;
    if (!slide(5 * way)) lead({double(way), 0});
  }
  if (input.key == "up") lead({0, -1});
  if (input.key == "down") lead({0, 1});
  if (enters && !input.again) confirm();
  if (input.key == "escape") goBack();
}
