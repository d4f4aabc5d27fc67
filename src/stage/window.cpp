#include "stage/window.h"

#include <SDL.h>

#include <algorithm>

#include "stage/log.h"
#include "stage/stage.h"

namespace stage {
namespace {

SDL_Window* window = nullptr;
constexpr int usualWidth = 1280, usualHeight = 717;  // the canvas without a border
bool running = false;
bool active = true;
int speed = 1;

// The canvas keeps its shape; what is left of the window is its border.
struct Fit {
  double scale = 1;
  int left = 0, top = 0, width = 0, height = 0;
};

Fit fit() {
  int wide = canvasWidth, high = canvasHeight;
  SDL_GetWindowSize(window, &wide, &high);
  Fit f;
  f.scale = std::min(double(wide) / canvasWidth, double(high) / canvasHeight);
  f.width = int(canvasWidth * f.scale);
  f.height = int(canvasHeight * f.scale);
  f.left = (wide - f.width) / 2;
  f.top = (high - f.height) / 2;
  return f;
}

Point onCanvas(int x, int y) {
  Fit f = fit();
  return {(x - f.left) / f.scale, (y - f.top) / f.scale};
}

std::string keyName(SDL_Keycode key) {
  std::string name = SDL_GetKeyName(key);
  for (char& letter : name) letter = char(std::tolower(static_cast<unsigned char>(letter)));
  return name;
}

// Deactivation and activation come strictly in turn, a deactivation first.
void setActive(bool now) {
  if (now == active) return;
  active = now;
  input({now ? Input::activate : Input::deactivate});
}

void handle(const SDL_Event& event) {
  switch (event.type) {
    case SDL_QUIT: input({Input::quit}); break;
    case SDL_MOUSEMOTION: input({Input::move, onCanvas(event.motion.x, event.motion.y)}); break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      bool press = event.type == SDL_MOUSEBUTTONDOWN;
      if (event.button.button == SDL_BUTTON_LEFT)
        input({press ? Input::press : Input::release, onCanvas(event.button.x, event.button.y), {}, event.button.clicks > 1});
      else if (event.button.button == SDL_BUTTON_RIGHT)
        input({press ? Input::rightPress : Input::rightRelease, onCanvas(event.button.x, event.button.y)});
      break;
    }
    case SDL_KEYDOWN:
      if (!event.key.repeat) input({Input::keyDown, pointer(), keyName(event.key.keysym.sym)});
      break;
    case SDL_KEYUP: input({Input::keyUp, pointer(), keyName(event.key.keysym.sym)}); break;
    case SDL_DROPFILE:
      input({Input::drop, pointer(), event.drop.file});
      SDL_free(event.drop.file);
      break;
    case SDL_TEXTINPUT: input({Input::text, pointer(), event.text.text}); break;
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) setActive(false);
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) setActive(true);
      if (event.window.event == SDL_WINDOWEVENT_LEAVE) input({Input::leave});
      break;
    default: break;
  }
}

SDL_Cursor *arrow = nullptr, *hand = nullptr;

// Whatever answers the pointer turns it into a hand.
void showCursor() {
  if (!hand) return;
  const Clip* under = touchedAt(pointer());
  while (under && !under->listens()) under = under->parent();
  SDL_Cursor* wanted = under && under->hand ? hand : arrow;
  if (SDL_GetCursor() != wanted) SDL_SetCursor(wanted);
}

// Copies what changed into the window. Pictures are made at twice the canvas size at most; beyond, SDL scales.
class View {
 public:
  void show() {
    Fit f = fit();
    double scale = std::min(f.scale, 2.0);
    int width = std::max(1, int(std::lround(canvasWidth * scale)));
    int height = std::max(1, int(std::lround(canvasHeight * scale)));
    SDL_Surface* surface = SDL_GetWindowSurface(window);
    if (!surface) return;
    bool fresh = !screen || screen->width() != width || screen->height() != height || surface != last;
    if (fresh) {
      screen = std::make_unique<Screen>(width, height);
      SDL_FillRect(surface, nullptr, 0);
      last = surface;
    }
    Canvas canvas(scale);
    draw(canvas);
    std::vector<Box> changed = screen->render(canvas);
    if (changed.empty() && !fresh) return;
    SDL_Surface* ours = SDL_CreateRGBSurfaceWithFormatFrom(const_cast<std::uint32_t*>(screen->pixels()), width, height, 32,
                                                           width * 4, SDL_PIXELFORMAT_RGB888);
    if (!ours) return;
    std::vector<SDL_Rect> areas;
    bool scaled = width != f.width || height != f.height;
    if (fresh || scaled) changed = {{0, 0, double(width), double(height)}};
    for (const Box& box : changed) {
      SDL_Rect from{int(box.x), int(box.y), int(box.width), int(box.height)};
      SDL_Rect to{from.x + f.left, from.y + f.top, from.w, from.h};
      if (scaled) to = {f.left, f.top, f.width, f.height};
      if (scaled)
        SDL_BlitScaled(ours, &from, surface, &to);
      else
        SDL_BlitSurface(ours, &from, surface, &to);
      areas.push_back(to);
    }
    SDL_FreeSurface(ours);
    if (fresh)
      SDL_UpdateWindowSurface(window);
    else
      SDL_UpdateWindowSurfaceRects(window, areas.data(), int(areas.size()));
  }

 private:
  std::unique_ptr<Screen> screen;
  SDL_Surface* last = nullptr;
};

}  // namespace

int play(const std::string& title, const std::function<void()>& start) {
  SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");  // a plain window costs a twentieth of a renderer without a card
  SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
    log("no screen: ", SDL_GetError());
    return 1;
  }
  window = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, usualWidth, usualHeight,
                            SDL_WINDOW_RESIZABLE);
  if (!window) {
    log("no window: ", SDL_GetError());
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return 1;
  }
  SDL_SetWindowMinimumSize(window, canvasWidth / 2, canvasHeight / 2);
  start();
  int closing = listen(Input::quit, [](const Input&) { leave(); });

  running = true;
  View view;
  Uint64 pace = SDL_GetPerformanceFrequency() / ticksPerSecond, next = SDL_GetPerformanceCounter();
  while (running) {
    for (SDL_Event event; SDL_PollEvent(&event);) handle(event);
    tick();
    if (running) view.show();
    showCursor();
    next += pace / Uint64(speed);
    Uint64 now = SDL_GetPerformanceCounter();
    if (now < next)
      SDL_Delay(Uint32((next - now) * 1000 / SDL_GetPerformanceFrequency()));
    else if (now - next > 5 * pace)
      next = now;  // the machine slept: don't run after it
  }
  stopListening(closing);
  stopDrawing();
  SDL_DestroyWindow(window);
  window = nullptr;
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
  return 0;
}

void leave() { running = false; }
void setSpeed(int times) { speed = std::clamp(times, 1, 100); }

void setHand(const Bitmap& picture, int x, int y) {
  if (!window) return;
  auto pixels = picture.pixels;  // SDL wants them unmultiplied
  for (std::uint32_t& pixel : pixels) {
    const std::uint32_t alpha = pixel >> 24;
    if (!alpha) continue;
    auto channel = [&](int shift) { return std::min(255u, ((pixel >> shift) & 255) * 255 / alpha) << shift; };
    pixel = alpha << 24 | channel(16) | channel(8) | channel(0);
  }
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), picture.width, picture.height, 32,
                                                            picture.width * 4, SDL_PIXELFORMAT_ARGB8888);
  if (!surface) return;
  if (!arrow) arrow = SDL_GetDefaultCursor();
  hand = SDL_CreateColorCursor(surface, x, y);
  SDL_FreeSurface(surface);
}

void setFullscreen(bool on) {
  if (window) SDL_SetWindowFullscreen(window, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
}

void setWindowSize(int size) {
  static constexpr double sizes[] = {1, 1.25, 1.5, 1.75, 2, 2.5};
  if (!window || size < 1 || size > 6) return;
  SDL_SetWindowSize(window, int(usualWidth * sizes[size - 1]), int(usualHeight * sizes[size - 1]));
}

}  // namespace stage
