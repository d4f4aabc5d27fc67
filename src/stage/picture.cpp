#include "stage/picture.h"

#include <librsvg/rsvg.h>
#include <malloc.h>
#include <sys/mman.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <list>
#include <mutex>
#include <thread>
#include <unordered_map>

#include "stage/content.h"
#include "stage/log.h"
#include "stage/ticker.h"

namespace stage {
namespace {

// The largest bitmap: the whole canvas at twice its size.
constexpr double mostPixels = 2000 * 1120;

std::atomic<std::size_t> memoryUsed{0}, memoryMost{std::size_t(50) << 20}, memoryElsewhere{0};

// Memory for cached bitmaps, besides those of countMemory(): at least half of the limit, or they would be dropped and
// drawn again and again.
std::size_t room() { return memoryMost - std::min<std::size_t>(memoryElsewhere, memoryMost / 2); }

// One heap for all threads: otherwise each keeps the memory that it has freed.
const int heaps = mallopt(M_ARENA_MAX, 1);

std::atomic<std::uint64_t> uses{0};  // counts up with each use of a bitmap, to tell which were used lately

std::size_t bytes(const Bitmap& map) { return map.pixels.size() * 4; }

void takeOut(std::string& text, std::string_view what) {
  for (size_t at = text.find(what); at != text.npos; at = text.find(what, at)) text.erase(at, what.size());
}

void eraseAttribute(std::string& tag, const std::string& name) {
  size_t begin = tag.find(" " + name + "=");
  if (begin == tag.npos) return;
  size_t quote = begin + name.size() + 2, end = tag.find(tag[quote], quote + 1);
  tag.erase(begin, end + 1 - begin);
}

// The text for librsvg, with `style` after the file's own rules. A `frame` becomes the viewBox, so that each group can
// be drawn alone, in its own units. It must hold all groups: librsvg draws transparent ones on a surface of that size.
std::string prepared(std::string text, const std::string& style, const Box* frame) {
  takeOut(text, " display=\"none\"");
  size_t root = text.find("<svg"), end = text.find('>', root);
  if (root == text.npos || end == text.npos) return text;
  if (frame) {
    std::string tag = text.substr(root, end - root);
    for (auto name : {"viewBox", "width", "height"}) eraseAttribute(tag, name);
    if (!frame->empty()) {
      char box[120];
      std::snprintf(box, sizeof box, " viewBox=\"%g %g %g %g\"", frame->x, frame->y, frame->width, frame->height);
      tag += box;
    }
    text.replace(root, end - root, tag);
    end = root + tag.size();
    takeOut(text, "<defs>");
    takeOut(text, "</defs>");
  }
  if (!style.empty()) {
    // Later rules win, so the file's own are only replaced where the style names the same class.
    size_t last = text.rfind("</style>");
    if (last != text.npos) text.insert(last, "\n" + style);
    else text.insert(end + 1, "<style>" + style + "</style>");
  }
  return text;
}

struct Unref {
  void operator()(RsvgHandle* handle) const { g_object_unref(handle); }
};
using Handle = std::unique_ptr<RsvgHandle, Unref>;

Handle load(const std::string& text, const std::string& name) {
  GError* error = nullptr;
  Handle handle(rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()), text.size(), &error));
  if (!handle) {
    log("picture ", name, ": ", error->message);
    g_error_free(error);
  }
  return handle;
}

Box inkOf(RsvgHandle* handle, const char* id, const Box& frame, const std::string& name) {
  RsvgRectangle view{frame.x, frame.y, std::max(1.0, frame.width), std::max(1.0, frame.height)}, ink{}, logical{};
  GError* error = nullptr;
  if (!rsvg_handle_get_geometry_for_layer(handle, id, &view, &ink, &logical, &error)) {
    log("picture ", name, ": ", error ? error->message : "nothing to see");
    g_clear_error(&error);
  }
  return {ink.x, ink.y, ink.width, ink.height};
}

// The box around all groups of a file, measured once for each file.
Box frameOf(const std::string& file, const std::string& text) {
  static auto* frames = new std::unordered_map<std::string, Box>;
  static std::mutex lock;
  std::lock_guard guard(lock);
  auto [known, fresh] = frames->try_emplace(file);
  if (fresh) {
    constexpr Box none;
    if (Handle whole = load(prepared(text, {}, &none), file)) known->second = inkOf(whole.get(), nullptr, none, file);
    Box& box = known->second;
    box = {std::floor(box.x) - 8, std::floor(box.y) - 8, std::ceil(box.width) + 16, std::ceil(box.height) + 16};
  }
  return known->second;
}

// The files that this thread used last, already loaded; librsvg's handles can't be shared between threads.
RsvgHandle* loaded(const std::string& name, const std::function<std::string()>& text) {
  struct Entry {
    std::string name;
    Handle handle;
  };
  thread_local std::list<Entry> handles;
  for (auto entry = handles.begin(); entry != handles.end(); ++entry)
    if (entry->name == name) {
      handles.splice(handles.begin(), handles, entry);
      return entry->handle.get();
    }
  handles.push_front({name, load(text(), name)});
  if (handles.size() > 12) handles.pop_back();
  return handles.front().handle.get();
}

// The pixels that librsvg draws on. Small sheets share one buffer per thread, large ones are mapped and unmapped: so
// they leave no holes in the heap between cached bitmaps.
class Sheet {
 public:
  Sheet(int width, int height) : width(width), height(height), bytes(std::size_t(width) * std::size_t(height) * 4) {
    static thread_local std::vector<std::uint32_t> paper;
    if (large()) {
      void* room = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
      if (room == MAP_FAILED) throw std::bad_alloc();
      pixels = static_cast<std::uint32_t*>(room);
    } else {
      paper.assign(bytes / 4, 0);
      pixels = paper.data();
    }
  }
  Sheet(const Sheet&) = delete;
  ~Sheet() {
    if (large()) munmap(pixels, bytes);
  }
  const int width, height;
  std::uint32_t* pixels;

 private:
  const std::size_t bytes;
  bool large() const { return bytes > 1 << 20; }
};

// Copies the visible part of a sheet, with a transparent pixel all round so that rotated pictures have smooth edges.
void keepSeen(const Sheet& sheet, Bitmap& map) {
  map.width = sheet.width;
  map.height = sheet.height;
  int left = map.width, right = -1, top = map.height, bottom = -1;
  bool clear = false;
  for (int y = 0; y < map.height; ++y) {
    const std::uint32_t* row = sheet.pixels + size_t(y) * map.width;
    int first = 0, last = map.width - 1;
    while (first < map.width && !row[first]) ++first;
    if (first == map.width) {
      clear = true;
      continue;
    }
    while (!row[last]) --last;
    left = std::min(left, first);
    right = std::max(right, last);
    top = std::min(top, y);
    bottom = y;
    for (int x = first; x <= last && !clear; ++x) clear = row[x] >> 24 != 255;
  }
  if (right < 0) {
    map = Bitmap{0, 0, map.left, map.top, map.scale, {}, false};
    return;
  }
  map.opaque = !clear && left == 0 && right == map.width - 1;
  if (map.opaque) {
    map.pixels.assign(sheet.pixels, sheet.pixels + size_t(map.width) * map.height);
    return;
  }
  int width = right - left + 3, height = bottom - top + 3;
  std::vector<std::uint32_t> kept(size_t(width) * height);
  map.ink.resize(size_t(height));
  for (int y = top; y <= bottom; ++y) {
    std::uint32_t* row = &kept[size_t(y - top + 1) * width];
    std::copy_n(sheet.pixels + size_t(y) * map.width + left, right - left + 1, row + 1);
    auto& [first, end] = map.ink[size_t(y - top + 1)];
    end = width;
    while (end > 0 && !row[end - 1]) --end;
    while (first < end && !row[first]) ++first;
  }
  map.pixels = std::move(kept);
  map.left += (left - 1) / map.scale;
  map.top += (top - 1) / map.scale;
  map.width = width;
  map.height = height;
}

}  // namespace

struct Picture::Source {
  std::string name, file, id, style, svg;

  struct Drawn {
    double scale;
    std::shared_ptr<const Bitmap> bitmap;
    std::uint64_t used;
  };
  std::mutex lock;  // held while drawing, so that nothing is drawn twice
  std::vector<Drawn> drawn;
  std::atomic<bool> measured = false;
  bool wholeFile = false;
  Box box, frame;

  static std::shared_ptr<Source> find(const std::string& name, const std::function<void(Source&)>& fill);
  static void makeRoom();
  void measure();
  // The bitmap of this scale if it is in the cache, else null.
  std::shared_ptr<const Bitmap> cached(double scale);
  std::shared_ptr<const Bitmap> draw(double scale);

 private:
  void findBox();
  std::string text() const { return file.empty() ? svg : std::string(content(file)); }
  const char* layer() const { return id.empty() ? nullptr : id.c_str(); }
  RsvgHandle* handle() {
    std::string key = file.empty() ? name : (wholeFile ? "" : "#") + file + style;
    return loaded(key, [&] { return prepared(text(), style, wholeFile ? nullptr : &frame); });
  }

  struct All {
    std::mutex lock;
    std::unordered_map<std::string, std::shared_ptr<Source>> byName;
  };
  // Never destroyed: worker threads may still draw while the program ends.
  static All& all() {
    static All* everything = new All;
    return *everything;
  }
};

std::shared_ptr<Picture::Source> Picture::Source::find(const std::string& name,
                                                       const std::function<void(Source&)>& fill) {
  {
    std::lock_guard guard(all().lock);
    if (auto known = all().byName.find(name); known != all().byName.end()) return known->second;
  }
  // Without the lock, since `fill` may look for other pictures.
  auto source = std::make_shared<Source>();
  source->name = name;
  fill(*source);
  std::lock_guard guard(all().lock);
  return all().byName.emplace(name, source).first->second;
}

void Picture::Source::measure() {
  if (measured) return;
  findBox();
  measured = true;  // last, since Picture::box() reads the box without the lock from here on
}

void Picture::Source::findBox() {
  std::string whole = text();
  constexpr std::string_view attribute = "viewBox=";
  size_t root = whole.find("<svg"), end = whole.find('>', root), view = whole.find(attribute, root);
  if (id.empty() && view < end) {
    wholeFile = true;
    std::replace(whole.begin() + long(view), whole.begin() + long(end), ',', ' ');
    const char* numbers = whole.c_str() + view + attribute.size() + 1;  // behind the quotation mark
    std::sscanf(numbers, "%lf %lf %lf %lf", &box.x, &box.y, &box.width, &box.height);
    return;
  }
  frame = frameOf(file.empty() ? name : file, whole);
  if (RsvgHandle* svg = handle()) box = inkOf(svg, layer(), frame, name);
}

std::shared_ptr<const Bitmap> Picture::Source::cached(double scale) {
  for (auto& known : drawn)
    if (known.scale == scale) {
      known.used = ++uses;
      return known.bitmap;
    }
  return nullptr;
}

std::shared_ptr<const Bitmap> Picture::Source::draw(double scale) {
  auto map = std::make_shared<Bitmap>();
  Box box = this->box;
  if (!wholeFile && !box.empty()) box = {box.x - 4, box.y - 4, box.width + 8, box.height + 8};  // room for strokes
  scale = std::min(scale, std::sqrt(mostPixels / std::max(1.0, box.width * box.height)));
  // The picture's (0, 0) lies on a pixel's corner, so that its bitmap can be copied without resampling.
  double left = std::floor(box.x * scale + 1e-6), top = std::floor(box.y * scale + 1e-6);
  map->scale = scale;
  map->left = left / scale;
  map->top = top / scale;
  int width = int(std::ceil((box.x + box.width) * scale - left - 1e-6));
  int height = int(std::ceil((box.y + box.height) * scale - top - 1e-6));
  RsvgHandle* svg = width > 0 && height > 0 ? handle() : nullptr;
  if (!svg) return map;
  Sheet sheet(width, height);
  cairo_surface_t* surface = cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(sheet.pixels),
                                                                 CAIRO_FORMAT_ARGB32, width, height, width * 4);
  cairo_t* cairo = cairo_create(surface);
  cairo_translate(cairo, -left, -top);
  cairo_scale(cairo, scale, scale);
  const Box& all = wholeFile ? this->box : frame;
  RsvgRectangle view{all.x, all.y, all.width, all.height};
  GError* error = nullptr;
  if (!rsvg_handle_render_layer(svg, cairo, layer(), &view, &error)) {
    log("picture ", name, ": ", error ? error->message : "can't be drawn");
    g_clear_error(&error);
  }
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
  keepSeen(sheet, *map);
  return map;
}

// Drops what was not used for the longest time, down to three quarters of the limit.
void Picture::Source::makeRoom() {
  std::lock_guard guard(all().lock);
  std::vector<std::pair<std::uint64_t, std::size_t>> ages;
  for (auto& [name, source] : all().byName) {
    std::unique_lock one(source->lock, std::try_to_lock);
    if (one)
      for (auto& drawn : source->drawn) ages.push_back({drawn.used, bytes(*drawn.bitmap)});
  }
  std::sort(ages.begin(), ages.end());
  std::size_t free = memoryUsed - std::min<std::size_t>(memoryUsed, room() / 4 * 3);
  std::uint64_t oldest = 0;
  for (auto& [used, size] : ages) {
    if (!free) break;
    oldest = used;
    free -= std::min(free, size);
  }
  for (auto& [name, source] : all().byName) {
    std::unique_lock one(source->lock, std::try_to_lock);
    if (!one) continue;
    std::erase_if(source->drawn, [&](const Drawn& drawn) {
      if (drawn.used > oldest) return false;
      memoryUsed -= bytes(*drawn.bitmap);
      return true;
    });
  }
  std::erase_if(all().byName, [](auto& one) { return one.second.use_count() == 1 && one.second->drawn.empty(); });
  malloc_trim(0);  // also returns free memory between used blocks to the system
}

Picture::Picture(const std::string& file, const std::string& id, const std::string& style)
    : source(Source::find(file + '#' + id + '#' + style, [&](Source& fresh) {
        fresh.file = file;
        fresh.style = style;
        if (!id.empty()) fresh.id = '#' + id;
      })) {}

Picture Picture::made(const std::string& key, const std::function<std::string()>& svg) {
  Picture picture;
  picture.source = Source::find(key, [&](Source& fresh) { fresh.svg = svg(); });
  return picture;
}

Box Picture::box() const {
  if (!source) return {};
  if (!source->measured) {
    std::lock_guard guard(source->lock);
    source->measure();
  }
  return source->box;
}

std::shared_ptr<const Bitmap> Picture::at(double scale) const {
  static const auto nothing = std::make_shared<const Bitmap>();
  if (!source || scale <= 0) return nothing;
  std::shared_ptr<const Bitmap> bitmap;
  {
    std::lock_guard guard(source->lock);
    if (auto known = source->cached(scale)) return known;
    source->measure();
    bitmap = source->draw(scale);
    source->drawn.push_back({scale, bitmap, ++uses});
  }
  memoryUsed += bytes(*bitmap);
  if (memoryUsed > room()) Source::makeRoom();
  return bitmap;
}

std::shared_ptr<const Bitmap> Picture::ready(double scale) const {
  if (!source || scale <= 0) return at(scale);
  std::unique_lock guard(source->lock, std::try_to_lock);  // held while it is drawn
  return guard ? source->cached(scale) : nullptr;
}

std::shared_ptr<const Bitmap> drawSvg(const std::string& svg, const Box& box, double scale) {
  auto map = std::make_shared<Bitmap>();
  Handle handle = load(svg, "drawing");
  map->scale = scale;
  map->left = box.x;
  map->top = box.y;
  map->width = int(std::ceil(box.width * scale));
  map->height = int(std::ceil(box.height * scale));
  map->pixels.resize(size_t(map->width) * map->height);
  if (!handle) return map;
  cairo_surface_t* surface =
      cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(map->pixels.data()), CAIRO_FORMAT_ARGB32,
                                          map->width, map->height, map->width * 4);
  cairo_t* cairo = cairo_create(surface);
  RsvgRectangle view{0, 0, box.width * scale, box.height * scale};
  if (!rsvg_handle_render_document(handle.get(), cairo, &view, nullptr)) log("a drawing can't be drawn");
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
  return countMemory(map);
}

void pictureMemory(std::size_t most) {
  memoryMost = most;
  if (memoryUsed > room()) Picture::Source::makeRoom();
}

std::shared_ptr<const Bitmap> countMemory(std::shared_ptr<Bitmap> kept) {
  memoryElsewhere += bytes(*kept);
  return {kept.get(), [kept](const Bitmap*) { memoryElsewhere -= bytes(*kept); }};
}

namespace {

// Worker threads that draw while the game goes on: first what the current frame lacks, then what will be needed soon.
class Studio {
 public:
  enum Kind { next, ahead };
  using Work = std::function<void()>;

  Studio() : hands(std::clamp(std::thread::hardware_concurrency(), 2u, 4u)) {
    for (auto& hand : hands) hand = std::thread([this] { draw(); });
  }
  ~Studio() {
    drop();
    {
      std::lock_guard guard(lock);
      closed = true;
    }
    more.notify_all();
    for (auto& hand : hands) hand.join();
  }
  void add(Kind kind, Work work) {
    {
      std::lock_guard guard(lock);
      waiting[kind].push_back(std::move(work));
    }
    more.notify_one();
  }
  bool awaitNext(int milliseconds) {
    std::unique_lock guard(lock);
    return idle.wait_for(guard, std::chrono::milliseconds(milliseconds), [this] { return done(next); });
  }
  void finish() {
    std::unique_lock guard(lock);
    idle.wait(guard, [this] { return done(next) && done(ahead); });
  }
  void drop() {
    {
      std::lock_guard guard(lock);
      for (auto& works : waiting) works.clear();
    }
    finish();
  }

 private:
  bool done(Kind kind) const { return waiting[kind].empty() && !busy[kind]; }
  // Half of the hands stay free for what a frame lacks: a whole screen of the field takes a tenth of a second.
  bool mayDrawAhead() const { return !waiting[ahead].empty() && busy[ahead] < int(hands.size()) / 2; }
  void draw() {
    std::unique_lock guard(lock);
    while (true) {
      more.wait(guard, [this] { return closed || !waiting[next].empty() || mayDrawAhead(); });
      if (closed) return;
      const Kind kind = waiting[next].empty() ? ahead : next;
      Work work = std::move(waiting[kind].front());
      waiting[kind].pop_front();
      ++busy[kind];
      guard.unlock();
      try {
        work();
      } catch (const std::exception& error) {
        log("error in drawing: ", error.what());
      }
      work = nullptr;  // frees what it holds before it counts as done
      guard.lock();
      --busy[kind];
      if (done(kind)) idle.notify_all();
    }
  }

  std::mutex lock;
  std::condition_variable more, idle;
  std::deque<Work> waiting[2];
  int busy[2] = {};
  bool closed = false;
  std::vector<std::thread> hands;
};

Studio& studio() {
  static Studio one;
  return one;
}

}  // namespace

void drawAhead(std::function<void()> work) {
  if (Ticker::watched) studio().add(Studio::ahead, std::move(work));
}
void drawNext(std::function<void()> work) { studio().add(Studio::next, std::move(work)); }
bool awaitNext(int milliseconds) { return studio().awaitNext(milliseconds); }
void finishDrawing() { studio().finish(); }
void stopDrawing() { studio().drop(); }

}  // namespace stage
