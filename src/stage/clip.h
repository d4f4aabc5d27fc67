// Clip: anything on the stage. Clips form a tree: a child moves, fades and disappears with its parent, and later
// children are drawn in front of earlier ones. Every clip has a playhead; most have only one frame.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "stage/canvas.h"

namespace stage {

class Clip {
 public:
  explicit Clip(std::string name = {}) : name(std::move(name)), life(std::make_shared<Clip*>(this)) {}
  virtual ~Clip();
  Clip(const Clip&) = delete;
  Clip& operator=(const Clip&) = delete;

  // Where and how it is seen. A negative scale mirrors.
  double x = 0, y = 0, scaleX = 1, scaleY = 1, rotation = 0;
  void moveTo(double newX, double newY) {
    x = newX;
    y = newY;
  }
  bool visible = true;
  Tint tint;
  Box viewport;  // unless empty: only what lies in here is seen and touched (lists, the field)
  // Things are found by this name, from tests too: "commandMenu.attack".
  std::string name;

  // The tree. add() puts a child on top, or at `depth` (0: at the back). A removed clip leaves the tree, find() and the
  // pointer's reach at once, but is freed only at the end of the tick: it may remove itself, its parent or the whole
  // screen from its own script.
  template <class T, class... Arguments>
  T& make(Arguments&&... arguments) {
    auto child = std::make_unique<T>(std::forward<Arguments>(arguments)...);
    T& there = *child;
    add(std::move(child));
    return there;
  }
  Clip& add(std::unique_ptr<Clip> child, int depth = -1);
  void remove();
  void removeChildren();
  Clip* parent() const { return above; }
  const std::vector<std::unique_ptr<Clip>>& children() const { return inside; }
  int depth() const;         // its place among its parent's children, 0 at the back
  void setDepth(int place);  // beyond the last: on top
  void toTop() { setDepth(1 << 30); }
  // A child of this name, or a path of names: find("bars.hp"). Deeper ones are found too, nearest first.
  Clip* find(std::string_view path) const;

  // The playhead, from frame 1. A frame's script runs each time the playhead enters it, by playing or by a jump; not
  // while it rests there, and not on a jump to the frame that it already shows.
  int frame() const { return head; }
  int frames = 1;
  bool playing = true;
  void play() { playing = true; }
  void stop() { playing = false; }
  void go(int frame, bool thenPlay = true);
  // Logs an unknown label and returns false.
  bool go(std::string_view label, bool thenPlay = true);
  virtual int frameOf(std::string_view label) const;  // 0: no such label
  void label(const std::string& name, int frame) { labels[name] = frame; }
  // Runs the script of the current frame: the one set with at(), unless a subclass overrides this.
  virtual void script();
  void at(int frame, std::function<void()> run) { scripts[frame] = std::move(run); }

  // Draws the clip itself; its children follow on top. Must not change the game's state.
  virtual void draw(Canvas&) const {}
  Matrix place() const { return Matrix::at(x, y, scaleX, scaleY, rotation); }
  Matrix placeOnCanvas() const;
  // From canvas to this clip's own units, and back.
  Point fromCanvas(Point there) const { return placeOnCanvas().inverse() * there; }
  Point toCanvas(Point here) const { return placeOnCanvas() * here; }
  Box boxOnCanvas(const Box& here) const;

  // The pointer (mouse or finger) hits the topmost clip whose hitBox it is in. A press, release or click goes to the
  // nearest clip from there upward with a handler for it. A clip without a hitBox is only hit through its children.
  Box hitBox;
  bool touchable = true;          // false: the pointer passes through
  bool touchableChildren = true;  // false: its children can't be hit, only the clip itself
  bool hand = true;               // the pointer becomes a hand over it, if it listens
  std::function<void()> onPress, onRelease, onClick, onEnter, onLeave, onRightPress;
  // Held for a third of a second (10 ticks) without leaving.
  std::function<void()> onLongPress;
  bool listens() const { return onPress || onRelease || onClick || onEnter || onLeave || onRightPress || onLongPress; }

 private:
  friend class Ticker;
  template <class T>
  friend class Link;
  Clip* above = nullptr;
  std::vector<std::unique_ptr<Clip>> inside;
  std::shared_ptr<Clip*> life;  // shared with its Links; points to null once the clip is removed
  int head = 1;
  bool due = true;  // the script of the present frame has still to run
  std::map<std::string, int, std::less<>> labels;
  std::map<int, std::function<void()>> scripts;
  void bury();
};

// A pointer to a clip that turns null when the clip is removed. Use it to remember a clip beyond the current tick.
template <class T>
class Link {
 public:
  Link() = default;
  Link(std::nullptr_t) {}
  Link(T* clip) : life(clip ? clip->Clip::life : nullptr) {}
  Link(T& clip) : Link(&clip) {}
  T* get() const { return life && *life ? static_cast<T*>(*life) : nullptr; }
  T* operator->() const { return get(); }
  T& operator*() const { return *get(); }
  explicit operator bool() const { return get() != nullptr; }
  bool operator==(const Link& other) const { return get() == other.get(); }

 private:
  std::shared_ptr<Clip*> life;
};

// A clip that shows one picture; the picture's box is its hitBox.
class Image : public Clip {
 public:
  explicit Image(Picture shown = {}, std::string name = {}) : Clip(std::move(name)) { show(std::move(shown)); }
  void show(Picture shown);
  void draw(Canvas& canvas) const override {
    if (picture) canvas.picture(picture, blend);
  }
  Picture picture;
  Blend blend = Blend::normal;
};

}  // namespace stage
