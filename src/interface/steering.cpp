#include "interface/steering.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "data/texts.h"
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

// `again`: it may be the second of a double tap. Escape may be tapped as quickly as one likes.
void press(Point at, bool again) {
  stage::input({Input::press, at, {}, again});
  stage::input({Input::release, at});
}

void press(const Clip& clip, bool again) {
  leadTo(clip);
  press(aimedAt, again);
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

// The space between two stretches of a line; below 0 they overlap.
double gap(double from, double length, double otherFrom, double otherLength) {
  return std::max(otherFrom - from - length, from - otherFrom - otherLength);
}

// Leads the pointer from what is lit to the nearest clip in this direction, measured from edge to edge: a wide slider
// has its middle far from the row above it. Left and right stay in the row. What lies aside counts 2.5 times.
void lead(Point way) {
  const auto all = allThatCanBePressed();
  if (all.empty()) return;
  const Clip* lit = litOf(all);
  if (!lit) return leadTo(firstOf(all));
  const Point from = middle(*lit);
  const Box here = lit->boxOnCanvas(lit->hitBox);
  const Clip* best = nullptr;
  double least = 1e9;
  for (const Clip* clip : all) {
    const Point at = middle(*clip);
    const Box there = clip->boxOnCanvas(clip->hitBox);
    const double across = gap(here.x, here.width, there.x, there.width);
    const double down = gap(here.y, here.height, there.y, there.height);
    if ((at.x - from.x) * way.x + (at.y - from.y) * way.y < 4 || (way.x && down >= 0)) continue;
    const double ahead = std::max(0.0, way.x ? across : down);
    const double aside = way.x ? std::abs(at.y - from.y) : std::max(0.0, across) + std::abs(at.x - from.x) / 50;
    const double distance = ahead + 2.5 * aside;
    if (distance > least) continue;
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

// The "OK" of a notice, if nothing else can be pressed: both keys then mean it, without aiming.
const Clip* onlyOk() {
  const auto all = allThatCanBePressed();
  const auto* button = all.size() == 1 ? dynamic_cast<const kit::Button*>(all.front()) : nullptr;
  if (!button) return nullptr;
  return button->caption == text("word.ok") || button->caption == text("account.confirm") ? button : nullptr;
}

void goBack() {
  if (const Clip* ok = onlyOk()) return press(*ok, false);
  // An "OK" in another language is no onlyOk(): without a Chinese typeface, the notice about it is in English.
  for (auto* way : {"question.no", "question.cancel", "question.ok", "skip", "back"})
    if (const Clip* button = stage::root().find(way); button && canBePressed(*button)) return press(*button, false);
}

// Presses what the pointer is on. If that is nothing, it presses the button that is lit, or else lights the first one,
// so that no key goes unanswered. A slider keeps its value and is heard.
void confirm() {
  if (const Clip* ok = onlyOk()) return press(*ok, true);
  if (slide(0)) return;
  const Clip* under = stage::touchedAt(stage::pointer());
  while (under && !under->listens()) under = under->parent();
  const auto all = allThatCanBePressed();
  if (all.empty() || (under && under->hand && !isForMouseOnly(*under))) return press(stage::pointer(), true);
  const Clip& first = firstOf(all);
  if (priority(&first) == 2) press(first, true);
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
  if (input.key == "left" || input.key == "right") {
    const int way = input.key == "left" ? -1 : 1;
    if (!slide(5 * way)) lead({double(way), 0});
  }
  if (input.key == "up") lead({0, -1});
  if (input.key == "down") lead({0, 1});
  if (enters && !input.again) confirm();
  if (input.key == "escape") goBack();
}
