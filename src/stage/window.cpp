#include "stage/window.h"

#include <SDL.h>
#include <glib.h>

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

#include "stage/log.h"
#include "stage/stage.h"

namespace stage {
namespace {

SDL_Window* window = nullptr;
constexpr int usualWidth = 1280, usualHeight = 717;  // the canvas without a border
constexpr double sizes[] = {1, 1.25, 1.5, 1.75, 2, 2.5};
bool running = false;
bool active = true;
int speed = 1;

// Where the canvas lies in the window: as large as its shape allows, in the middle, with a black border.
struct Fit {
  double scale = 1;
  int left = 0, top = 0, width = 0, height = 0;
};

Fit fit() {
  int wide = canvasWidth, high = canvasHeight;
  SDL_GetWindowSize(window, &wide, &high);
  Fit f;
  f.scale = std::min(double(wide) / canvasWidth, double(high) / canvasHeight);
  f.width = std::max(1, int(std::lround(canvasWidth * f.scale)));
  f.height = std::max(1, int(std::lround(canvasHeight * f.scale)));
  f.left = (wide - f.width) / 2;
  f.top = (high - f.height) / 2;
  return f;
}

Point onCanvas(int x, int y) {
  Fit f = fit();
  return {(x - f.left) / f.scale, (y - f.top) / f.scale};
}

// While the window changes between its usual size and the full screen, the pointer stays where it was on the canvas.
// The desktop does this step by step, and each one would move it.
struct ModeChange {
  Point pointer;
  long until = 0;  // the tick at which the change is over

  bool underWay() const { return ticks() < until; }
  void keepPointer() const {
    const Fit f = fit();
    SDL_WarpMouseInWindow(window, int(std::lround(f.left + pointer.x * f.scale)),
                          int(std::lround(f.top + pointer.y * f.scale)));
  }
} change;

std::function<void(bool)> tellFullscreen;

// SDL knows only the changes that the game has asked for, but the desktop can make some, too.
bool fillsScreen() {
  int wide = 0, high = 0;
  SDL_Rect desk{};
  SDL_GetWindowSize(window, &wide, &high);
  return SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(window), &desk) == 0 && wide >= desk.w && high >= desk.h;
}

// Shows the stage in the window: drawn at twice the canvas size at most, and scaled up beyond that.
class View {
 public:
  void show() {
    if (SDL_GetWindowFlags(window) & (SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN)) return;
    const Fit f = fit();
    if (still() && screen) return copy({}, f);  // nothing moves, and the last picture stays
    // While the player resizes the window, the last image is scaled: drawing all anew for each size takes too long.
    const double wanted = std::min(f.scale, mostScale);
    if (!screen || (scale != wanted && ticks() >= settled)) {
      scale = wanted;
      pictureMemory(std::size_t(24 + 26 * scale * scale) << 20);
    }
    std::vector<Box> changed;
    if (auto canvas = look()) {
      const int width = std::max(1, int(std::lround(canvasWidth * scale)));
      const int height = std::max(1, int(std::lround(canvasHeight * scale)));
      if (!screen || screen->width() != width || screen->height() != height) {
        screen = std::make_unique<Screen>(width, height);
        whole = true;
      }
      changed = screen->render(*canvas);
    }
    if (screen) copy(std::move(changed), f);
  }

  void resized() {
    settled = ticks() + 8;
    whole = true;
  }
  void covered() { whole = true; }

 private:
  static constexpr double mostScale = 2;

  // The stage as a canvas; nothing while worker threads still draw parts of it. The last image then stays.
  std::optional<Canvas> look() {
    constexpr int late = 20;                 // ticks without a new image until this thread draws it all
    const int patience = screen ? 10 : 500;  // milliseconds; the first image is worth waiting for
    const Uint64 until = SDL_GetTicks64() + patience;
    auto left = [&] { return int(until - std::min(until, SDL_GetTicks64())); };
    while (awaitNext(left())) {
      Canvas canvas(scale);
      if (missed < late) canvas.hurry();
      draw(canvas);
      if (canvas.complete()) {
        missed = 0;
        return canvas;
      }
      if (!left()) break;
    }
    ++missed;
    return {};
  }

  void copy(std::vector<Box> changed, const Fit& f) {
    SDL_Surface* surface = SDL_GetWindowSurface(window);
    if (!surface) {
      if (!blind) log("nothing can be shown: ", SDL_GetError());
      blind = true;
      return;
    }
    if (changed.empty() && !whole) return;
    if (whole) {
      SDL_FillRect(surface, nullptr, 0);
      changed = {{0, 0, double(screen->width()), double(screen->height())}};
    }
    const bool stretched = screen->width() != f.width || screen->height() != f.height;
    if (stretched) changed = screen->stretch(changed, large, f.width, f.height);
    else std::vector<std::uint32_t>().swap(large);  // frees its memory
    const std::uint32_t* pixels = stretched ? large.data() : screen->pixels();
    SDL_Surface* ours = SDL_CreateRGBSurfaceWithFormatFrom(const_cast<std::uint32_t*>(pixels), f.width, f.height, 32,
                                                           f.width * 4, SDL_PIXELFORMAT_RGB888);
    if (!ours) return;
    std::vector<SDL_Rect> areas;
    for (const Box& box : changed) {
      SDL_Rect from{int(box.x), int(box.y), int(box.width), int(box.height)};
      SDL_Rect to{from.x + f.left, from.y + f.top, from.w, from.h};
      SDL_BlitSurface(ours, &from, surface, &to);
      areas.push_back(to);
    }
    SDL_FreeSurface(ours);
    if (whole) SDL_UpdateWindowSurface(window);
    else SDL_UpdateWindowSurfaceRects(window, areas.data(), int(areas.size()));
    whole = false;
  }

  std::unique_ptr<Screen> screen;
  std::vector<std::uint32_t> large;  // the screen scaled to the window's size, if that is another one
  double scale = 1;
  bool whole = true;   // copy everything: the window was resized or uncovered
  long settled = 0;    // the tick from which the window's new size counts
  int missed = 0;      // ticks without a picture
  bool blind = false;  // the window can't show anything; logged once
};

std::unique_ptr<View> view;

// Letters are named by their place on a US keyboard, since W, A, S and D steer: French or Russian ones differ there.
std::string keyName(const SDL_Keysym& key) {
  if (key.sym == SDLK_KP_ENTER) return "return";
  const bool letter = key.scancode >= SDL_SCANCODE_A && key.scancode <= SDL_SCANCODE_Z;
  std::string name = letter ? SDL_GetScancodeName(key.scancode) : SDL_GetKeyName(key.sym);
  for (char& letter : name) letter = char(std::tolower(static_cast<unsigned char>(letter)));
  return name;
}

// Deactivation and activation come strictly in turn, a deactivation first.
void setActive(bool now) {
  if (now == active) return;
  active = now;
  if (now) SDL_DisableScreenSaver();
  else SDL_EnableScreenSaver();
  input({now ? Input::activate : Input::deactivate});
}

void handle(const SDL_Event& event) {
  switch (event.type) {
    case SDL_QUIT:  // from the desktop or a signal: end at once, without a question
      leave();
      break;
    case SDL_MOUSEMOTION:
      input({Input::move, onCanvas(event.motion.x, event.motion.y)});
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      bool press = event.type == SDL_MOUSEBUTTONDOWN;
      if (press && change.underWay()) break;  // the second press of a double click on "Full screen"
      if (event.button.button == SDL_BUTTON_LEFT)
        input({press ? Input::press : Input::release, onCanvas(event.button.x, event.button.y), {}, true});
      else if (event.button.button == SDL_BUTTON_RIGHT)
        input({press ? Input::rightPress : Input::rightRelease, onCanvas(event.button.x, event.button.y)});
      break;
    }
    case SDL_KEYDOWN:
      input({Input::keyDown, pointer(), keyName(event.key.keysym), event.key.repeat != 0});
      break;
    case SDL_TEXTINPUT:
      input({Input::letters, pointer(), event.text.text});
      break;
    case SDL_KEYUP:
      input({Input::keyUp, pointer(), keyName(event.key.keysym)});
      break;
    case SDL_DROPFILE:
      input({Input::drop, pointer(), event.drop.file});
      SDL_free(event.drop.file);
      break;
    case SDL_WINDOWEVENT:
      switch (event.window.event) {
        case SDL_WINDOWEVENT_CLOSE:
          input({Input::quit});
          break;
        case SDL_WINDOWEVENT_FOCUS_LOST:
          setActive(false);
          break;
        case SDL_WINDOWEVENT_FOCUS_GAINED:
          setActive(true);
          break;
        case SDL_WINDOWEVENT_LEAVE:
          input({Input::leave});
          break;
        case SDL_WINDOWEVENT_SIZE_CHANGED:
          view->resized();
          if (change.underWay()) change.keepPointer();
          if (tellFullscreen) tellFullscreen(fillsScreen());
          break;
        case SDL_WINDOWEVENT_EXPOSED:
          view->covered();
          break;
      }
      break;
    default:
      break;
  }
}

// Text input, which Chinese needs, is only on while there is a text field: elsewhere keys control the game.
void followWriting() {
  static Box last;
  const Box field = writingAt();
  if (field == last) return;
  last = field;
  if (field.empty()) return SDL_StopTextInput();
  const Fit f = fit();
  const SDL_Rect there{int(f.left + field.x * f.scale), int(f.top + field.y * f.scale), int(field.width * f.scale),
                       int(field.height * f.scale)};
  SDL_SetTextInputRect(&there);
  SDL_StartTextInput();
}

SDL_Cursor *arrow = nullptr, *hand = nullptr;

// Shows the hand over clips that listen to the pointer.
void showCursor() {
  if (!hand) return;
  const Clip* under = touchedAt(pointer());
  while (under && !under->listens()) under = under->parent();
  SDL_Cursor* wanted = under && under->hand ? hand : arrow;
  if (SDL_GetCursor() != wanted) SDL_SetCursor(wanted);
}

// SDL wants colours that aren't multiplied with their alpha.
void withSurface(const Bitmap& picture, const std::function<void(SDL_Surface*)>& use) {
  auto pixels = picture.pixels;
  for (std::uint32_t& pixel : pixels) {
    const std::uint32_t alpha = pixel >> 24;
    if (!alpha) continue;
    auto channel = [&](int shift) { return std::min(255u, ((pixel >> shift) & 255) * 255 / alpha) << shift; };
    pixel = alpha << 24 | channel(16) | channel(8) | channel(0);
  }
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), picture.width, picture.height, 32,
                                                            picture.width * 4, SDL_PIXELFORMAT_ARGB8888);
  if (!surface) return;
  use(surface);
  SDL_FreeSurface(surface);
}

// Opens the window, or logs why that isn't possible.
bool openWindow(const std::string& title) {
  // The desktop lists by name the programs that play sound or hold off the screen saver.
  SDL_SetHint(SDL_HINT_APP_NAME, title.c_str());
  SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "1");         // a finger acts as the mouse
  SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");  // the game may have a question first
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
    log("no screen: ", SDL_GetError());
    return false;
  }
  // Without a desktop SDL falls back to a driver that shows nothing.
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  if (!SDL_getenv("SDL_VIDEODRIVER") && (driver == "offscreen" || driver == "dummy" || driver == "evdev")) {
    log("no screen: the game opens a window, so start it on a desktop");
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return false;
  }
  window = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, usualWidth, usualHeight,
                            SDL_WINDOW_RESIZABLE);
  if (!window) {
    log("no window: ", SDL_GetError());
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return false;
  }
  // Without a graphics card, a native window surface is twenty times as fast as a renderer. SDL has one only on X11,
  // and not with 30-bit colours.
  if (driver == "x11" && SDL_GetWindowPixelFormat(window) != SDL_PIXELFORMAT_UNKNOWN)
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
  SDL_SetWindowMinimumSize(window, canvasWidth / 2, canvasHeight / 2);
  SDL_StopTextInput();
  view = std::make_unique<View>();
  return true;
}

void closeWindow() {
  view.reset();
  stopDrawing();
  SDL_DestroyWindow(window);
  window = nullptr;
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

}  // namespace

int play(const std::string& title, const std::function<void()>& start) {
  if (!openWindow(title)) return 1;
  start();

  running = true;
  const Uint64 pace = SDL_GetPerformanceFrequency() / ticksPerSecond;
  Uint64 next = SDL_GetPerformanceCounter();
  int unseen = 0;  // frames left out in a row
  while (running) {
    SDL_Event event;
    while (SDL_PollEvent(&event)) handle(event);
    tick();
    followWriting();
    next += pace / Uint64(speed);
    // Where drawing is slower than the ticks, up to three frames in a row are left out.
    const bool late = SDL_GetPerformanceCounter() >= next;
    if (late && unseen < 3) {
      ++unseen;
    } else if (running) {
      view->show();
      unseen = 0;
    }
    showCursor();
    const Uint64 now = SDL_GetPerformanceCounter();
    if (now < next) SDL_Delay(Uint32((next - now) * 1000 / SDL_GetPerformanceFrequency()));
    else if (now - next > 5 * pace) next = now;  // after a long pause, such as standby: don't catch up
  }
  closeWindow();
  return 0;
}

void leave() { running = false; }

bool comeForward() {
  if (!window) return true;
  const Uint32 before = SDL_GetWindowFlags(window);
  if (before & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(window);
  SDL_RaiseWindow(window);
  return before & SDL_WINDOW_INPUT_FOCUS;
}

std::vector<std::string> desktopLanguages() {
  std::vector<std::string> names;
  for (auto* name = g_get_language_names(); *name; ++name) names.emplace_back(*name);
  return names;
}

void setSpeed(int times) { speed = std::clamp(times, 1, 100); }

void setHand(const Bitmap& picture, int x, int y) {
  if (!window) return;
  withSurface(picture, [&](SDL_Surface* surface) {
    if (!arrow) arrow = SDL_GetDefaultCursor();
    hand = SDL_CreateColorCursor(surface, x, y);
  });
}

void setIcon(const Bitmap& picture) {
  if (window) withSurface(picture, [](SDL_Surface* surface) { SDL_SetWindowIcon(window, surface); });
}

void setFullscreen(bool on) {
  if (!window) return;
  constexpr Uint32 modes[] = {0, SDL_WINDOW_FULLSCREEN_DESKTOP};
  if (pressed()) change = {pointer(), ticks() + 12};  // not for keys: the pointer may be on another screen
  ignoreDoubleClick();                                // the second press may already wait for this tick
  // What the desktop has changed, SDL has to be told first: it refuses a mode that it believes to have.
  if (bool(SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) == on) SDL_SetWindowFullscreen(window, modes[!on]);
  // Most desktops return the title bar only after SDL has put the window back, which moves it down each time.
  static int x = 0, y = 0, title = 0;  // the window before, if it had a title bar
  if (on) {
    SDL_GetWindowPosition(window, &x, &y);
    SDL_GetWindowBordersSize(window, &title, nullptr, nullptr, nullptr);
    if (SDL_GetWindowFlags(window) & SDL_WINDOW_MAXIMIZED) title = 0;
  }
  SDL_SetWindowFullscreen(window, modes[on]);
  if (!on && std::exchange(title, 0)) {
    for (int waited = 0, height = 0; !height && waited < 100; ++waited) {
      SDL_Delay(1);
      SDL_PumpEvents();
      SDL_GetWindowBordersSize(window, &height, nullptr, nullptr, nullptr);
    }
    SDL_SetWindowPosition(window, x, y);
  }
  if (change.underWay()) change.keepPointer();
}

void onFullscreen(std::function<void(bool)> told) { tellFullscreen = std::move(told); }

int fittingWindowSize() {
  SDL_Rect desk;
  if (!window || SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(window), &desk) != 0) return 1;
  const double room = 0.8 * std::min(double(desk.w) / usualWidth, double(desk.h) / usualHeight);
  int size = 1;
  while (size < 5 && sizes[size] <= room) ++size;
  return size;
}

void setWindowSize(int size) {
  if (!window || size < 1 || size > 6) return;
  double scale = sizes[size - 1];
  SDL_Rect desk;  // without panels; the window's own frame needs some room, too
  const bool known = SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(window), &desk) == 0;
  if (known) scale = std::min({scale, double(desk.w - 8) / usualWidth, double(desk.h - 40) / usualHeight});
  const int width = int(usualWidth * scale), height = int(usualHeight * scale);
  SDL_RestoreWindow(window);
  SDL_SetWindowSize(window, width, height);
  if (!known) return SDL_SetWindowPosition(window, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
  int top = 0, bottom = 0;  // of the frame
  SDL_PumpEvents();         // a new window only then knows its frame
  SDL_GetWindowBordersSize(window, &top, nullptr, &bottom, nullptr);
  SDL_SetWindowPosition(window, desk.x + (desk.w - width) / 2, desk.y + (desk.h - height + top - bottom) / 2);
}

}  // namespace stage
