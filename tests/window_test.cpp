// The real window on an invisible screen: Xvfb keeps its pixels in a file, xdotool moves the pointer.
#include "stage/window.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <set>

#include "another_process.h"
#include "stage/stage.h"

namespace files = std::filesystem;

namespace {

std::string shell(const std::string& command) {
  std::string said;
  FILE* pipe = popen((command + " 2>/dev/null").c_str(), "r");
  for (int letter; pipe && (letter = fgetc(pipe)) != EOF;) said += char(letter);
  if (pipe) pclose(pipe);
  return said;
}

template <class Condition>
bool soon(Condition happened) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
  while (std::chrono::steady_clock::now() < end) {
    if (happened()) return true;
    usleep(20000);
  }
  return false;
}

class Window : public testing::Test {
 protected:
  // Each test has its own, since a server deletes its picture when it ends.
  const files::path folder =
      files::temp_directory_path() / testing::UnitTest::GetInstance()->current_test_info()->name();
  int wide = 1500, high = 900;  // of the screen
  pid_t server = 0;

  void SetUp() override {
    files::create_directories(folder);
    const std::string here = folder.string(), number = here + "/number";
    // Without -noreset the server begins anew whenever its last client leaves, and refuses a game that starts just
    // then.
    server = std::stoi(shell("Xvfb -displayfd 1 -screen 0 " + std::to_string(wide) + "x" + std::to_string(high) +
                             "x24 -noreset -nolisten tcp -fbdir " + here + " >" + number + " 2>/dev/null & echo $!"));
    ASSERT_TRUE(soon([&] { return files::exists(number) && files::file_size(number) > 1; }));
    setenv("DISPLAY", (":" + std::to_string(std::stoi(shell("cat " + number)))).c_str(), 1);
    setenv("SDL_VIDEODRIVER", "x11", 1);  // whatever the developer's desktop prefers
    setenv("SDL_AUDIODRIVER", "dummy", 1);
  }
  void TearDown() override {
    kill(server, SIGTERM);
    for (auto* name : {"DISPLAY", "SDL_VIDEODRIVER", "SDL_AUDIODRIVER"}) unsetenv(name);
    std::error_code ignored;
    files::remove_all(folder, ignored);
  }

  // The screen's pixels, row by row. The file has the format of xwd: numbers first, then colours, then pixels.
  std::vector<std::uint32_t> look() const {
    std::ifstream file(folder / "Xvfb_screen0", std::ios::binary);
    std::array<unsigned char, 100> head{};
    file.read(reinterpret_cast<char*>(head.data()), head.size());
    auto number = [&](int i) {
      return head[4 * i] << 24 | head[4 * i + 1] << 16 | head[4 * i + 2] << 8 | head[4 * i + 3];
    };
    file.seekg(number(0) + 12 * number(19));
    std::vector<std::uint32_t> pixels(std::size_t(wide) * high);
    file.read(reinterpret_cast<char*>(pixels.data()), long(pixels.size() * 4));
    for (auto& pixel : pixels) pixel &= 0xffffff;
    return pixels;
  }

  // The first and the last column and row in which there is red.
  struct Edges {
    int left, right, top, bottom;
  };
  Edges redSquare() const {
    Edges edges{wide, -1, high, -1};
    const auto pixels = look();
    for (int y = 0; y < high; ++y)
      for (int x = 0; x < wide; ++x) {
        if (pixels[std::size_t(y * wide + x)] != 0xff0000) continue;
        edges.left = std::min(edges.left, x);
        edges.right = std::max(edges.right, x);
        edges.top = std::min(edges.top, y);
        edges.bottom = std::max(edges.bottom, y);
      }
    return edges;
  }
};

}  // namespace

TEST_F(Window, APressMeetsWhatOneSees) {
  setenv("PRESSED", (folder / "pressed").c_str(), 1);
  AnotherProcess game("a red square");
  auto pressed = [&] {
    std::ifstream file(folder / "pressed");
    return int(std::count(std::istreambuf_iterator<char>(file), {}, '!'));
  };
  int expected = 0;
  std::string window;
  ASSERT_TRUE(soon([&] {
    window = shell("xdotool search --name 'A red square'");
    return !window.empty();
  }));
  window.pop_back();
  // In its usual size, and with bars at the sides. `side` is how large the square is then.
  for (auto& [size, side] : {std::pair<std::string, double>{"1280 717", 64}, {"1400 600", 53.6}}) {
    shell("xdotool windowmove " + window + " 20 30 windowsize " + window + " " + size);
    Edges square;
    const auto isDrawn = [&] {
      square = redSquare();
      return std::abs(square.right - square.left + 1 - side) < 2 && std::abs(square.bottom - square.top + 1 - side) < 2;
    };
    ASSERT_TRUE(soon(isDrawn)) << size;
    // Two presses just beside each corner, and one just inside, which alone counts.
    std::string presses;
    for (int x : {square.left, square.right})
      for (int y : {square.top, square.bottom}) {
        const int across = x == square.left ? 3 : -3, down = y == square.top ? 3 : -3;
        for (auto [atX, atY] : {std::pair(x - across, y + down), {x + across, y - down}, {x + across, y + down}})
          presses += " mousemove " + std::to_string(atX) + " " + std::to_string(atY) + " sleep 0.05 click 1 sleep 0.05";
      }
    shell("xdotool" + presses);
    expected += 4;
    EXPECT_TRUE(soon([&] { return pressed() >= expected; })) << size;
    usleep(100000);
    EXPECT_EQ(pressed(), expected) << size;
  }
  unsetenv("PRESSED");
}

const Part square("a red square", [] {
  return stage::play("A red square", [] {
           auto& square = stage::root().make<stage::Clip>("square");
           struct Red : stage::Clip {
             void draw(stage::Canvas& canvas) const override { canvas.fill(hitBox, stage::rgb(0xff0000)); }
           };
           auto& red = square.make<Red>();
           red.moveTo(600, 60);
           red.hitBox = {0, 0, 50, 50};
           red.onPress = [] { std::ofstream(getenv("PRESSED"), std::ios::app) << '!'; };
         }) == 0;
});

struct Screen {
  int wide, high, least, most;  // these two: how wide a new player's window is
};
struct NewPlayer : Window, testing::WithParamInterface<Screen> {
  NewPlayer() {
    wide = GetParam().wide;
    high = GetParam().high;
  }
};
INSTANTIATE_TEST_SUITE_P(On, NewPlayer, testing::Values(Screen{1920, 1080, 1280, 1280}, Screen{3840, 2160, 1920, 3840}),
                         [](auto& screen) { return std::to_string(screen.param.wide); });

// The program itself, from its first picture to its end.
TEST_P(NewPlayer, StartsAndEndsTheGame) {
  const std::string program = files::read_symlink("/proc/self/exe").parent_path() / "valdrune4",
                    profile = folder / "profile";
  const pid_t game = std::stoi(shell("XDG_DATA_HOME=" + profile + " " + program + " >/dev/null 2>&1 & echo $!"));
  EXPECT_TRUE(soon([&] {
    const auto pixels = look();
    return std::set(pixels.begin(), pixels.end()).size() > 5000;  // a painted valley, not a bare window
  }));
  const std::string window = shell("xdotool search --name 'Valdrune 4' getwindowgeometry --shell");
  const int width = std::atoi(window.c_str() + window.find("WIDTH=") + 6);
  EXPECT_TRUE(width >= GetParam().least && width <= GetParam().most) << window;
  EXPECT_TRUE(soon([&] {  // these keys accept the agreements and choose a language, which is stored
    shell("xdotool key --delay 60 Right Right KP_Enter sleep 0.2");
    return files::exists(profile + "/valdrune4/VDR4options.json");
  }));
  kill(game, SIGTERM);
  EXPECT_TRUE(soon([&] { return std::ifstream("/proc/" + std::to_string(game) + "/cmdline").get() == EOF; }));
}
