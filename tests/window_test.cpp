// The real window on a screen that nobody sees: Xvfb keeps its pixels in a file, xdotool moves the pointer.
#include "stage/window.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <set>

#include "another_process.h"
#include "stage/stage.h"
#include "stage/store.h"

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
  // Each server has its own: one that ends takes its picture away with it.
  const files::path folder =
      getenv("VALDRUNE_TESTS") + std::string("/") + testing::UnitTest::GetInstance()->current_test_info()->name();
  static constexpr int wide = 1500, high = 900;
  pid_t server = 0;

  void SetUp() override {
    files::create_directories(folder);
    const std::string here = folder.string(), number = here + "/number";
    server = std::stoi(shell("Xvfb -displayfd 1 -screen 0 " + std::to_string(wide) + "x" + std::to_string(high) +
                             "x24 -nolisten tcp -fbdir " + here + " >" + number + " 2>/dev/null & echo $!"));
    ASSERT_TRUE(soon([&] { return files::exists(number) && files::file_size(number) > 1; }));
    setenv("DISPLAY", (":" + std::to_string(std::stoi(shell("cat " + number)))).c_str(), 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
  }
  void TearDown() override {
    kill(server, SIGTERM);
    unsetenv("DISPLAY");
    unsetenv("SDL_AUDIODRIVER");
    std::error_code ignored;
    files::remove_all(folder, ignored);
  }

  // What stands on the screen, row by row. The file is in the form of xwd: numbers first, then colours, then pixels.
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
  ASSERT_TRUE(soon([&] { return !(window = shell("xdotool search --name 'A red square'")).empty(); }));
  window.pop_back();
  // As it comes, and with bars at the sides: how wide the square is then.
  for (auto& [size, side] : {std::pair<std::string, double>{"1280 717", 64}, {"1400 600", 53.6}}) {
    shell("xdotool windowmove " + window + " 20 30 windowsize " + window + " " + size);
    int left, right, top, bottom;
    ASSERT_TRUE(soon([&] {
      left = top = 10000, right = bottom = -1;
      const auto pixels = look();
      for (int i = 0; i < wide * high; ++i)
        if (pixels[std::size_t(i)] == 0xff0000)
          left = std::min(left, i % wide), right = std::max(right, i % wide), top = std::min(top, i / wide),
          bottom = std::max(bottom, i / wide);
      return std::abs(right - left + 1 - side) < 2;
    })) << size;
    // Just beside each corner twice, and just inside: only those are heard.
    std::string presses;
    for (int x : {left, right})
      for (int y : {top, bottom}) {
        const int across = x == left ? 3 : -3, down = y == top ? 3 : -3;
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

// From its first picture to the end: the program itself, as it is delivered.
TEST_F(Window, TheGameStartsAndEnds) {
  const std::string program = files::read_symlink("/proc/self/exe").parent_path() / "valdrune4",
                    profile = folder / "profile";
  const pid_t game = std::stoi(shell("XDG_DATA_HOME=" + profile + " " + program + " >/dev/null 2>&1 & echo $!"));
  EXPECT_TRUE(soon([&] {
    const auto pixels = look();
    return std::set(pixels.begin(), pixels.end()).size() > 5000;  // a painted valley, not a bare window
  }));
  EXPECT_TRUE(soon([&] {  // by keys one agrees to what there is to be read, and chooses a language, which is kept
    shell("xdotool key --delay 60 Right Right Return sleep 0.2");
    return files::exists(profile + "/valdrune4/VDR4options.json");
  }));
  kill(game, SIGTERM);
  EXPECT_TRUE(soon([&] { return std::ifstream("/proc/" + std::to_string(game) + "/cmdline").get() == EOF; }));
}
