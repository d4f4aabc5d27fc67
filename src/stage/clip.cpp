#include "stage/clip.h"

#include "stage/log.h"
#include "stage/ticker.h"

namespace stage {

Clip::~Clip() { *life = nullptr; }

Clip& Clip::add(std::unique_ptr<Clip> child, int depth) {
  Clip& there = *child;
  there.above = this;
  bool top = depth < 0 || depth >= int(inside.size());
  inside.insert(top ? inside.end() : inside.begin() + depth, std::move(child));
  return there;
}

// Empties all Links to a clip that leaves the tree, and to its children. They stay alive until the tick ends.
void Clip::bury() {
  *life = nullptr;
  due = false;
  playing = false;
  for (auto& child : inside) child->bury();
}

void Clip::remove() {
  if (!above) return;
  Ticker::callOnLeave(*this);  // calls onLeave if the pointer is on it, so that what onEnter opened is closed
  if (!above) return;
  const auto place = above->inside.begin() + depth();
  std::unique_ptr<Clip> body = std::move(*place);
  above->inside.erase(place);
  above = nullptr;
  bury();
  Ticker::keepUntilTickEnds(std::move(body));
}

void Clip::removeChildren() {
  while (!inside.empty()) inside.back()->remove();
}

int Clip::depth() const {
  if (!above) return 0;
  auto& others = above->inside;
  const auto me = std::find_if(others.begin(), others.end(), [&](auto& other) { return other.get() == this; });
  return int(me - others.begin());
}

void Clip::setDepth(int place) {
  if (!above) return;
  auto& others = above->inside;
  int from = depth(), to = std::clamp(place, 0, int(others.size()) - 1);
  if (from < to) std::rotate(others.begin() + from, others.begin() + from + 1, others.begin() + to + 1);
  else if (to < from) std::rotate(others.begin() + to, others.begin() + from, others.begin() + from + 1);
}

Clip* Clip::find(std::string_view path) const {
  auto dot = path.find('.');
  std::string_view first = path.substr(0, dot);
  // Nearest first: one level after the other.
  std::vector<const Clip*> level{this};
  while (!level.empty()) {
    std::vector<const Clip*> next;
    for (const Clip* clip : level)
      for (auto& child : clip->inside) {
        if (child->name == first) {
          if (dot == std::string_view::npos) return child.get();
          if (Clip* deeper = child->find(path.substr(dot + 1))) return deeper;
        }
        next.push_back(child.get());
      }
    level = std::move(next);
  }
  return nullptr;
}

void Clip::go(int frame, bool thenPlay) {
  playing = thenPlay;
  frame = std::clamp(frame, 1, std::max(1, frames));
  if (frame == head) return;
  head = frame;
  due = true;
}

bool Clip::go(std::string_view label, bool thenPlay) {
  int frame = frameOf(label);
  if (!frame) {
    log(name, " has no label ", label);
    return false;
  }
  go(frame, thenPlay);
  return true;
}

int Clip::frameOf(std::string_view label) const {
  auto known = labels.find(label);
  return known == labels.end() ? 0 : known->second;
}

void Clip::script() {
  const auto found = scripts.find(head);
  if (found == scripts.end()) return;
  const auto run = found->second;  // a copy: the script may set another in its place
  run();
}

Box Clip::boxOnCanvas(const Box& here) const {
  const Point from = toCanvas({here.x, here.y}), to = toCanvas({here.x + here.width, here.y + here.height});
  return {from.x, from.y, to.x - from.x, to.y - from.y};
}

Matrix Clip::placeOnCanvas() const {
  Matrix here = place();
  for (const Clip* clip = above; clip; clip = clip->above) here = clip->place() * here;
  return here;
}

void Image::show(Picture shown) {
  picture = std::move(shown);
  hitBox = picture ? picture.box() : Box{};
}

}  // namespace stage
