#include "menus/options_page.h"

#include <algorithm>
#include <map>

#include "battle/player.h"
#include "data/spells.h"
#include "data/texts.h"
#include "interface/panels.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/options.h"
#include "world/map_player.h"
#include "world/maps.h"

using stage::Box;
using stage::Canvas;
using stage::Clip;

namespace {

// Reads its state anew in each frame.
class TickBox : public Clip {
 public:
  TickBox(std::string name, std::string caption, const Box& box, std::function<bool()> on, std::function<void()> use)
      : Clip(std::move(name)), caption(std::move(caption)), on(std::move(on)) {
    moveTo(box.x, box.y);
    hitBox = {0, 0, box.width, box.height};
    onPress = std::move(use);
  }
  void draw(Canvas& canvas) const override {
    if (kit::pointed(*this)) canvas.fill(hitBox, stage::rgb(0xffffff, 0.09), 6);
    kit::draw(canvas, on() ? "check-on" : "check", 2, (hitBox.height - 24) / 2);
    kit::writeIn(canvas, {33, 0, hitBox.width - 36, hitBox.height}, caption, kit::body(14));
  }

 private:
  std::string caption;
  std::function<bool()> on;
};

// A button that is lit while its setting is on, and acts on the press.
class Choice : public kit::Button {
 public:
  Choice(std::string called, std::string caption, const Box& box, std::string tone, std::function<bool()> on,
         std::function<void()> use)
      : Button(box.width, box.height, std::move(caption), "grey"), lit(std::move(tone)), on(std::move(on)) {
    name = std::move(called);
    moveTo(box.x, box.y);
    onClick = {};
    onPress = std::move(use);
  }
  void draw(Canvas& canvas) const override {
    auto& self = const_cast<Choice&>(*this);  // its tone follows the setting
    self.tone = on() ? lit : "grey";
    Button::draw(canvas);
  }

 private:
  std::string lit;
  std::function<bool()> on;
};

// A volume in percent. Its knob jumps to where it is pressed.
class Slider : public Clip {
 public:
  Slider(std::string name, const int& value, double width) : Clip(std::move(name)), value(value), width(width) {
    hitBox = {-8, -5, width + 16, 26};
    onPress = [this] {
      double at = fromCanvas(stage::pointer()).x / this->width * 100;
      OptionsPage::optionClick(this->name, std::clamp(int(at + 0.5), 0, 100));
    };
  }
  void draw(Canvas& canvas) const override {
    if (kit::pointed(*this)) kit::draw(canvas, "ring", {-6, -3, width + 12, 22});
    kit::Bar::drawBar(canvas, name == "music" ? "sp" : "exp", {0, 2, width, 12}, value / 100.0);
    const double size = kit::pointed(*this) ? 1.15 : 1;
    kit::draw(canvas, "knob", value / 100.0 * width - 10 * size, 8 - 10 * size, size);
    auto style = kit::number(14);
    style.align = stage::TextStyle::right;
    kit::write(canvas, width + 58, -1, std::to_string(value) + "%", style);
  }

 private:
  const int& value;
  const double width;
};

// Lists the keys while the keyboard is chosen.
class KeyHint : public Clip {
 public:
  KeyHint() { touchable = false; }
  void draw(Canvas& canvas) const override {
    auto style = kit::caption(13);
    style.align = stage::TextStyle::right;
    if (Options::keyboard) kit::writeIn(canvas, {110, 140, 212, 20}, text("option.keys"), style);
  }
};

void caption(Clip& page, const char* key, double x, double y) {
  auto style = kit::heading(15);
  style.outlineWidth = 0;
  auto& label = page.make<kit::Label>(text(key), style);
  label.moveTo(x, y);
}

// Works at compile time only: a tick whose switch is missing in Options::SWITCHES doesn't build.
consteval const Options::Switch& switchOf(std::string_view name) {
  for (auto& one : Options::SWITCHES)
    if (one.name == name) return one;
  throw "Options::SWITCHES has no such switch";
}

constexpr const char* LANGUAGE_NAMES[] = {"chi", "eng", "spa", "por", "ger", "fre"};

}  // namespace

// ---------------------------------------------------------------- settings

OptionsPage::OptionsPage(std::function<void()> renamed) : Clip("optionsPage") {
  auto choice = [&](const char* name, const std::string& words, const Box& box, const char* tone,
                    std::function<bool()> on) {
    make<Choice>(name, words, box, tone, std::move(on), [name] { optionClick(name); });
  };
  auto tick = [&](const Options::Switch& which, double x, double y) {
    const std::string name(which.name);
    make<TickBox>(
        name, text("option." + name), Box{x, y, 290, 27}, [on = which.on] { return *on; },
        [name] { optionClick(name); });
  };

  // Left: what changes the game, and how it sounds.
  caption(*this, "option.difficulty", 20, 11);
  static constexpr const char *difficulties[] = {"zero", "easy", "normal", "hard", "epic"},
                              *tones[] = {"teal", "green", "blue", "gold", "red"};
  for (int i = 0; i < 5; ++i)
    choice(difficulties[i], text("option.difficulty." + std::string(difficulties[i])), {18 + 62.0 * i, 36, 58, 34},
           tones[i], [i] { return Options::difficulty == i; });
  caption(*this, "option.music", 20, 84);
  caption(*this, "option.sound", 20, 113);
  auto& music = make<Slider>("music", Options::music, 160);
  music.moveTo(110, 86);
  auto& sound = make<Slider>("sound", Options::sound, 160);
  sound.moveTo(110, 115);
  caption(*this, "option.control", 20, 143);
  make<KeyHint>();
  choice("mouse", text("option.mouse"), {18, 168, 151, 34}, "blue", [] { return !Options::keyboard; });
  choice("keyboard", text("option.keyboard"), {173, 168, 151, 34}, "blue", [] { return Options::keyboard; });
  caption(*this, "option.language", 20, 211);
  for (int i = 0; i < LANGUAGES; ++i)
    make<Choice>(
        LANGUAGE_NAMES[i], text("language." + std::to_string(i)),
        Box{18 + 103.5 * (i % 3), 236 + 38.0 * (i / 3), 99, 34}, "violet", [i] { return language() == i; },
        [i, renamed] {
          optionClick(LANGUAGE_NAMES[i]);
          if (renamed) renamed();
        });

  // Right: what is seen.
  caption(*this, "option.idle", 350, 11);
  tick(switchOf("players"), 346, 36);
  tick(switchOf("foes"), 346, 62);
  tick(switchOf("background"), 346, 88);
  tick(switchOf("flair"), 346, 124);
  tick(switchOf("tips"), 346, 150);
  tick(switchOf("fade"), 346, 176);
  tick(switchOf("grid"), 346, 202);
  caption(*this, "option.quality", 350, 233);
  choice("low", text("option.quality.low"), {346, 258, 144, 32}, "teal",
         [] { return Options::quality == Options::LOW; });
  choice("high", text("option.quality.high"), {496, 258, 144, 32}, "teal",
         [] { return Options::quality == Options::HIGH; });
  caption(*this, "option.windowSize", 350, 297);
  static constexpr const char *sizes[] = {"res1", "res2", "res3", "res4", "res5"},
                              *percents[] = {"100%", "125%", "150%", "175%", "200%"};
  for (int i = 0; i < 5; ++i)
    choice(sizes[i], percents[i], {346 + 59.0 * i, 322, 56, 32}, "teal",
           [i] { return !Options::fullscreenMode && Options::windowSize == i + 1; });
  make<TickBox>(
      "fullscreen", text("option.fullscreen"), Box{500, 296, 140, 26}, [] { return Options::fullscreenMode; },
      [] { optionClick("fullscreen"); });
}

void OptionsPage::optionClick(const std::string& name, int value) {
  using namespace Options;
  static const std::map<std::string, int> levels{
      {"zero", ZERO}, {"easy", EASY}, {"normal", NORMAL}, {"hard", HARD}, {"epic", EPIC}};
  if (auto level = levels.find(name); level != levels.end()) difficulty = Difficulty(level->second);
  else if (name == "low") quality = LOW;
  else if (name == "high") quality = HIGH;
  else if (name == "music") music = value;
  else if (name == "sound") sound = value;
  else if (name == "mouse") keyboard = false;
  else if (name == "keyboard") {
    keyboard = true;
    if (Game::maps) Game::maps->moveMap.clear();
  } else if (name == "fullscreen") toggleFullscreen();
  else if (name.starts_with("res")) {
    if (fullscreenMode) toggleFullscreen();
    setWindowSize(name[3] - '0');
  } else {
    for (auto& one : SWITCHES)
      if (name == one.name) *one.on = !*one.on;
    for (int i = 0; i < LANGUAGES; ++i)
      if (name == LANGUAGE_NAMES[i]) setLanguage(i);
  }
  if (name == "grid" && Game::maps) Game::maps->addGrid();
  if (name == "flair" && Game::maps && Game::maps->player) Game::maps->player->skin();
  save();
  if (name != "music") stage::playSound(name == "sound" ? "lilhit" : "press");  // lets the player hear the new volume
}

// ---------------------------------------------------------------- cheats and challenges

CheatsPage::CheatsPage(std::function<void()> changed) : Clip("ticks") {
  auto style = kit::body(15);
  style.width = 290;
  style.shrinkTo = 62;
  auto& told = make<kit::Label>("", style, "description");
  told.moveTo(353, 292);
  constexpr double ROW = 25;
  struct Column {
    const char* title;
    Options::Cheat::Group group;
    double x, y;
  };
  for (auto& [title, group, left, top] : {Column{"cheat.title", Options::Cheat::cheat, 20, 14},
                                          {"cheat.challenges", Options::Cheat::challenge, 345, 14},
                                          {"cheat.extras", Options::Cheat::neither, 20, 236}}) {
    caption(*this, title, left, top);
    double down = top + 23;
    if (const std::string note = std::string(title) + ".note"; hasText(note)) {
      auto& label = make<kit::Label>(text(note), kit::caption(12));
      label.moveTo(left, top + 20);
      down += 15;
    }
    // In the order of their numbers.
    std::vector<const Options::Cheat*> there;
    for (auto& one : Options::cheats())
      if (one.group == group) there.push_back(&one);
    std::sort(there.begin(), there.end(), [](auto* a, auto* b) { return a->screen < b->screen; });
    for (auto* one : there) {
      const std::string key = "cheat." + std::string(one->key);
      auto& tick = make<TickBox>(
          "b" + std::to_string(one->screen), text(key + ".name"), Box{left - 4, down, 300, ROW},
          [one] { return *one->flag; },
          [number = one->screen, changed] {
            cheatClick(number);
            if (changed) changed();
          });
      tick.onEnter = [&told, key] { told.text = text(key + ".d1"); };
      tick.onLeave = [&told] { told.text.clear(); };
      down += ROW;
    }
  }
}

void CheatsPage::cheatClick(int number) {
  stage::playSound("press");
  for (auto& one : Options::cheats())
    if (one.screen == number) Options::set(one, !*one.flag);
  if (number == 6) Spells::verifySkills();  // learnAllSkills
  Player::calculateSP();
}
