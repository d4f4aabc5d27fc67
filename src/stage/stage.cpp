#include "stage/stage.h"

#include <algorithm>
#include <cmath>
#include <deque>

#include "stage/log.h"
#include "stage/mailbox.h"
#include "stage/ticker.h"

namespace stage {
namespace {

struct Timer {
  long due;
  int period;  // ticks; 0: once
  std::function<void()> run;
};

struct Listener {
  Input::Kind kind;
  std::function<void(const Input&)> run;
};

struct KeyHolder {
  Link<Clip> clip;
  std::function<void(const Input&)> run;
  Box field;
};

// Ticks: a double click lasts half a second, a slow one two thirds. Its second press may stray by 24.
constexpr int doubleClick = 15, slowDoubleClick = 20;
bool isNear(Point one, Point other) { return std::hypot(one.x - other.x, one.y - other.y) < 24; }

// Presses at one place, or taps on one key, without a pause.
struct Series {
  long last = -100;
  Input latest{Input::leave};
  long ignoredUntil = 0;  // a tick, unless the player pauses before
};

// The name of a thing that answers presses, and the names of all that it lies in: many menus are built anew after a
// press, but keep their names. Both are empty for bare ground.
struct Thing {
  std::string name{}, menu{};
  bool isElsewhere(const Thing& other) const { return name != other.name && menu != other.menu; }
};

// What answered the last press that didn't hit bare ground.
struct Answer {
  long tick = -100;
  Point at{};
  Thing by{};
};

struct State {
  long ticks = 0;
  bool still = false;
  int lastNumber = 0;
  std::map<int, std::function<void()>> eachTick;
  std::map<int, Timer> timers;
  std::map<int, Listener> listeners;
  std::deque<Input> inputs;
  Point pointer{-1000, -1000};
  bool down = false;
  Link<Clip> under, pressed;  // below the pointer; where the button went down
  int longPress = 0;          // the timer for onLongPress
  bool pressedLong = false;
  Answer answer;
  Series clicks, taps;
  std::vector<KeyHolder> keyHolders;  // the last one has the keys
  // Declared last, so destroyed first: clips still remove their listeners and timers when they are freed.
  std::vector<std::unique_ptr<Clip>> leftTheTree;
  std::unique_ptr<Clip> root;
};

// Never destroyed: clips that are on the stage when the program ends still use it.
State& state() {
  static State& all = *new State;
  if (!all.root) {
    all.root = std::make_unique<Clip>("root");
    all.root->moveTo(areaX, areaY);
  }
  return all;
}

// The last holder that is still on the stage, or null.
const KeyHolder* keyHolder() {
  auto& all = state().keyHolders;
  while (!all.empty() && !all.back().clip) all.pop_back();
  return all.empty() ? nullptr : &all.back();
}

// Runs a copy, since a handler may replace itself. An exception is logged, so that the game goes on.
void guarded(const char* what, std::function<void()> run) {
  try {
    run();
  } catch (const std::exception& error) {
    log("error in ", what, ": ", error.what());
  }
}

// The nearest clip from here upward that listens to this kind of event.
Clip* listening(Clip* clip, std::function<void()> Clip::*event) {
  while (clip && !(clip->*event)) clip = clip->parent();
  return clip;
}

void call(Clip* clip, std::function<void()> Clip::*event) {
  clip = listening(clip, event);
  if (clip) guarded(clip->name.c_str(), clip->*event);
}

bool isInside(const Clip* clip, const Clip* above) {
  while (clip && clip != above) clip = clip->parent();
  return clip != nullptr;
}

void stopLongPress() {
  stopTimer(state().longPress);
  state().longPress = 0;
}

void awaitLongPress(Clip* clip) {
  auto& s = state();
  stopLongPress();
  s.pressedLong = false;
  Link<Clip> held = listening(clip, &Clip::onLongPress);
  if (!held) return;
  s.longPress = after(333, [held] {
    if (!held) return;
    state().pressedLong = true;
    call(held.get(), &Clip::onLongPress);
  });
}

// Calls onLeave and onEnter of the clips that the pointer has left and entered, inner ones first.
void hover() {
  auto& s = state();
  Clip* now = touchedAt(s.pointer);
  Clip* before = s.under.get();
  if (now == before) return;
  s.under = now;
  std::vector<Link<Clip>> left, entered;
  for (Clip* clip = before; clip; clip = clip->parent())
    if (!isInside(now, clip)) left.push_back(clip);
  for (Clip* clip = now; clip; clip = clip->parent())
    if (!isInside(before, clip)) entered.push_back(clip);
  for (auto& clip : left)
    if (clip && clip->onLeave) guarded("onLeave", clip->onLeave);
  for (auto& clip : entered)
    if (clip && clip->onEnter) guarded("onEnter", clip->onEnter);
  if (s.longPress && !isInside(now, s.pressed.get())) stopLongPress();
}

// Adds a press or a tap to a series, or begins a new one. Returns how long ago the last one of its kind was.
long join(Series& series, const Input& what) {
  const bool same = what.key == series.latest.key && (!what.key.empty() || isNear(what.at, series.latest.at));
  const long gap = same ? state().ticks - series.last : 1000;
  if (gap > slowDoubleClick) series.ignoredUntil = 0;
  series.last = state().ticks;
  series.latest = what;
  return gap;
}

Thing thingAt(Point there) {
  const Clip* clip = touchedAt(there);
  while (clip && !clip->onPress && !clip->onClick && !clip->onRelease) clip = clip->parent();
  Thing found;
  if (clip) found.name = clip->name;
  while (clip && (clip = clip->parent())) found.menu += clip->name + '.';
  return found;
}

// Whether a press comes so soon after the last one that the player can't mean what has appeared there since: another
// thing in another menu. He can mean "Back" twice, or a button that he has just missed.
bool comesTooSoon(const Answer& now, const Answer& last) {
  return now.tick - last.tick <= slowDoubleClick && isNear(now.at, last.at) && now.by.isElsewhere(last.by) &&
         thingAt(last.at).isElsewhere(last.by);
}

void press(const Input& what) {
  auto& s = state();
  const long gap = join(s.clicks, what);
  const bool isSecond = what.again || gap >= doubleClick;
  if (isSecond && s.ticks <= s.clicks.ignoredUntil) return;
  const Answer now{s.ticks, what.at, thingAt(what.at)};
  if (!now.by.menu.empty()) {
    if (isSecond && comesTooSoon(now, s.answer)) return;
    s.answer = now;
  }
  s.down = true;
  s.pressed = s.under;
  awaitLongPress(s.under.get());
  call(s.under.get(), &Clip::onPress);
}

void release() {
  auto& s = state();
  s.down = false;
  stopLongPress();
  const Link<Clip> pressed = s.pressed;
  s.pressed = nullptr;
  // A click begins and ends on the same thing. Chosen before onRelease, which may move or remove what is there.
  Clip* there = listening(s.under.get(), &Clip::onClick);
  const bool sameThing = there && pressed && isInside(pressed.get(), there);
  const Link<Clip> clicked = sameThing && !s.pressedLong ? there : nullptr;
  call(s.under.get(), &Clip::onRelease);
  if (!clicked) return;
  s.answer.tick = s.ticks;
  call(clicked.get(), &Clip::onClick);
}

// Hands an input to the holder of the keys, or to the listeners of its kind.
void tellListeners(const Input& what) {
  auto& s = state();
  // keyDown goes only to the holder, but keyUp to all: listeners that saw the key go down must see it come up.
  const KeyHolder* holder = keyHolder();
  if (holder && (what.kind == Input::rightPress || what.kind == Input::drop)) return;
  if (holder && (what.kind == Input::keyDown || what.kind == Input::letters))
    return guarded("keys", [run = holder->run, &what] { run(what); });
  if (what.kind == Input::keyDown && what.again) return;
  // Numbers are copied first, since a handler may register or stop others.
  std::vector<int> numbers;
  for (auto& [number, listener] : s.listeners)
    if (listener.kind == what.kind) numbers.push_back(number);
  for (int number : numbers)
    if (auto found = s.listeners.find(number); found != s.listeners.end())
      guarded("input", [run = found->second.run, &what] { run(what); });
}

void handle(Input what) {
  auto& s = state();
  if (what.kind == Input::keyDown && !what.again) {
    join(s.taps, what);
    // Keys that press things are guarded like the pointer.
    what.again = (what.key == "return" || what.key == "space") && s.ticks <= s.taps.ignoredUntil;
  }
  switch (what.kind) {
    case Input::move:
    case Input::press:
    case Input::release:
    case Input::rightPress:
    case Input::rightRelease:
      s.pointer = what.at;
      hover();
      break;
    case Input::leave:
      s.pointer = {-1000, -1000};
      hover();
      break;
    default:
      break;
  }
  if (what.kind == Input::press) press(what);
  else if (what.kind == Input::release) release();
  else if (what.kind == Input::rightPress) call(s.under.get(), &Clip::onRightPress);
  tellListeners(what);
}

void runTimers() {
  auto& s = state();
  std::vector<std::pair<long, int>> due;
  for (auto& [number, timer] : s.timers)
    if (timer.due <= s.ticks) due.emplace_back(timer.due, number);
  std::sort(due.begin(), due.end());
  for (auto& [when, number] : due) {
    auto found = s.timers.find(number);
    if (found == s.timers.end()) continue;
    const auto run = found->second.run;
    if (found->second.period) found->second.due += found->second.period;
    else s.timers.erase(found);
    guarded("timer", run);
  }
}

int startTimer(int milliseconds, bool again, std::function<void()> run) {
  auto& s = state();
  int period = std::max(1, int(std::lround(double(milliseconds) * ticksPerSecond / 1000)));
  ++s.lastNumber;
  s.timers[s.lastNumber] = {s.ticks + period, again ? period : 0, std::move(run)};
  return s.lastNumber;
}

}  // namespace

Clip& root() { return *state().root; }
long ticks() { return state().ticks; }
void setStill(bool still) { state().still = still; }
bool still() { return state().still; }
Point pointer() { return state().pointer; }
bool pressed() { return state().down || state().clicks.last == state().ticks; }
void ignoreDoubleClick(int ticks) {
  auto& s = state();
  for (Series* one : {&s.clicks, &s.taps}) one->ignoredUntil = std::max(one->ignoredUntil, s.ticks + ticks);
}
void ignoreHammering() { ignoreDoubleClick(2 * ticksPerSecond); }
void input(Input what) { state().inputs.push_back(std::move(what)); }

void clear() {
  auto& s = state();
  s.root->removeChildren();
  s.leftTheTree.clear();
  int number = s.lastNumber;  // numbers are never used again, so an old one can't stop a new timer
  s = State();
  s.lastNumber = number;
  forgetLetters();
}

void tick() {
  auto& s = state();
  ++s.ticks;
  for (size_t waiting = s.inputs.size(); waiting > 0; --waiting) {
    Input next = std::move(s.inputs.front());
    s.inputs.pop_front();
    handle(next);
  }
  hover();  // things may have moved below a resting pointer
  runTimers();
  deliver();
  if (!s.still) {
    std::vector<int> numbers;
    for (auto& [number, run] : s.eachTick) numbers.push_back(number);
    for (int number : numbers)
      if (auto found = s.eachTick.find(number); found != s.eachTick.end()) guarded("tick", found->second);
    Ticker::step(*s.root);
    int rounds = 0;
    while (Ticker::runScripts(*s.root))
      if (++rounds == 1000) {
        log("scripts set each other off without end");
        break;
      }
  }
  s.leftTheTree.clear();
}

int eachTick(std::function<void()> run) {
  auto& s = state();
  ++s.lastNumber;
  s.eachTick[s.lastNumber] = std::move(run);
  return s.lastNumber;
}

int after(int milliseconds, std::function<void()> run) { return startTimer(milliseconds, false, std::move(run)); }
int every(int milliseconds, std::function<void()> run) { return startTimer(milliseconds, true, std::move(run)); }

bool runs(int number) { return state().timers.count(number) || state().eachTick.count(number); }

void stopTimer(int number) {
  state().timers.erase(number);
  state().eachTick.erase(number);
}

int listen(Input::Kind kind, std::function<void(const Input&)> run) {
  auto& s = state();
  ++s.lastNumber;
  s.listeners[s.lastNumber] = {kind, std::move(run)};
  return s.lastNumber;
}

void stopListening(int number) { state().listeners.erase(number); }

void holdKeys(Clip& holder, std::function<void(const Input&)> run, const Box& field) {
  freeKeys(holder);
  state().keyHolders.push_back({holder, std::move(run), field});
}

void freeKeys(Clip& holder) {
  std::erase_if(state().keyHolders, [&](const KeyHolder& one) { return one.clip.get() == &holder; });
}

Box writingAt() {
  const KeyHolder* holder = keyHolder();
  return holder && !holder->field.empty() ? holder->clip->boxOnCanvas(holder->field) : Box{};
}

void draw(Canvas& canvas) {
  Ticker::watched = true;
  Ticker::draw(*state().root, canvas);
}
Clip* touchedAt(Point there) { return Ticker::touched(*state().root, there); }

// ---- internals (ticker.h)

void Ticker::callOnLeave(Clip& clip) {
  auto& s = state();
  Clip* hovered = s.under.get();
  if (!hovered || !isInside(hovered, &clip)) return;
  s.under = clip.parent();
  for (Clip* each = hovered; each;) {
    const Link<Clip> next = each == &clip ? nullptr : each->parent();
    if (each->onLeave) guarded("onLeave", each->onLeave);
    each = next.get();  // null if the handler has removed it
  }
}

void Ticker::keepUntilTickEnds(std::unique_ptr<Clip> clip) { state().leftTheTree.push_back(std::move(clip)); }

void Ticker::step(Clip& clip) {
  if (clip.playing && clip.frames > 1 && !clip.due) {
    clip.head = clip.head >= clip.frames ? 1 : clip.head + 1;
    clip.due = true;
  }
  for (auto& child : clip.inside) step(*child);
}

bool Ticker::runScripts(Clip& clip) {
  bool any = false;
  if (clip.due) {
    clip.due = false;
    any = true;
    guarded(clip.name.c_str(), [&] { clip.script(); });
  }
  if (!*clip.life) return any;  // it removed itself
  // Scripts may add and remove children; those skipped by that run in the next round of the same tick.
  for (size_t i = 0; i < clip.inside.size(); ++i) any |= runScripts(*clip.inside[i]);
  return any;
}

void Ticker::draw(const Clip& clip, Canvas& canvas) {
  if (!clip.visible || clip.tint.alpha <= 0) return;
  canvas.push(clip.place(), clip.tint);
  if (!clip.viewport.empty()) canvas.pushClip(clip.viewport);
  clip.draw(canvas);
  for (auto& child : clip.inside) draw(*child, canvas);
  if (!clip.viewport.empty()) canvas.pop();
  canvas.pop();
}

Clip* Ticker::touched(const Clip& clip, Point there) {
  if (!clip.visible || !clip.touchable) return nullptr;
  Point here = clip.place().inverse() * there;
  if (!clip.viewport.empty() && !clip.viewport.contains(here)) return nullptr;
  if (clip.touchableChildren)
    for (auto child = clip.inside.rbegin(); child != clip.inside.rend(); ++child)
      if (Clip* hit = touched(**child, here)) return hit;
  return clip.hitBox.contains(here) ? const_cast<Clip*>(&clip) : nullptr;
}

}  // namespace stage
