/*
 * Checks effects and music from two sides. Some tests stay in this process and ask what was
 * rendered, played or is playing, with `deliver` as the step from one tick to the next. The others
 * start a `Part` as another process, let SDL write its sound into a file, and measure how long and
 * how loud that is. The name given to `heard` must be that of a `Part`, whose function doesn't
 * return but runs until `heard` kills the process.
 */
#include "stage/sound.h"

#include <SDL_log.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "another_process.h"
#include "complaints.h"
#include "pilot/pilot.h"
#include "stage/log.h"
#include "stage/mailbox.h"
#include "stage/sound_effects.h"
#include "state/bgm.h"
#include "state/game.h"

using namespace stage;

namespace {

// A name that nothing has. It is new each time, since the log tells of each name only once.
std::string unknownName() { return "unknown " + std::to_string(ticksBegun()); }

}  // namespace

TEST(Sound, EveryEffectIsHeardAndNoneCrackles) {
  EXPECT_GE(effects().size(), 118u);
  for (const auto& [name, effect] : effects()) {
    const std::vector<float> sound = render(effect);
    float peak = 0, step = 0;
    // A NaN would slip past the peak, as `std::max` keeps its first argument when the comparison
    // fails, so it is looked for separately.
    bool real = true;
    for (std::size_t i = 0; i < sound.size(); i++) {
      real = real && std::isfinite(sound[i]);
      peak = std::max(peak, std::abs(sound[i]));
      // Only the last sample counts here: a wave cut off far from zero ends in a click.
      if (i + 1 == sound.size()) step = std::abs(sound[i]);
    }
    EXPECT_TRUE(real) << name;
    EXPECT_GT(peak, .1) << name;
    EXPECT_LT(peak, .9) << name;
    EXPECT_LT(step, .01) << name << " breaks off";
    EXPECT_LT(sound.size(), std::size_t(soundRate * 4)) << name;
  }
}

TEST(Sound, PlaysTheSameOnceATick) {
  const std::string unknown = unknownName();
  Complaints complaints;
  // Reading the list also empties it, so this drops what was played earlier.
  soundsPlayed();
  deliver();
  playSound("heal");
  playSound("30");
  playSound("heal");
  playSound("element fire");
  playSound(unknown);
  complaints.expect({"no sound " + unknown});
  EXPECT_EQ(soundsPlayed(), (std::vector<std::string>{"heal", "30", "element fire"}));
  // In a new tick "heal" counts again; its second call above was swallowed.
  deliver();
  playSound("heal");
  // "12" stands for several effects, and the list names the one that was chosen.
  playSound("12");
  const auto played = soundsPlayed();
  ASSERT_EQ(played.size(), 2u);
  EXPECT_TRUE(played[1] == "13" || played[1] == "14" || played[1] == "15");
}

// ---------------------------------------------------------------- what a loudspeaker gets

namespace {

// For how many seconds the sound of another process is heard; it is not listened to for longer than `most`. Its sound
// card is a file, which gets 23 milliseconds of sound in each one. `peak` becomes that of the loudest wave. The card is
// there `late` seconds after the process.
double heard(const std::string& part, double most, float* peak = nullptr, double late = 0) {
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / "card", file = folder / "heard.raw";
  // With a delay the folder is missing at first, so SDL can't create its file until the folder is
  // made below.
  if (!late) std::filesystem::create_directory(folder);
  // These must be set before the process starts, as it inherits them.
  setenv("SDL_AUDIODRIVER", "disk", 1);
  setenv("SDL_DISKAUDIOFILE", file.c_str(), 1);
  setenv("SDL_DISKAUDIODELAY", "1", 1);
  AnotherProcess game(part);
  usleep(unsigned(late * 1e6));
  std::filesystem::create_directory(folder);
  const long second = soundRate;
  // One of these samples is a pair, left and right; -1 means that nothing was heard yet.
  long now = 0, first = -1, last = -1;  // in samples
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (std::chrono::steady_clock::now() < end) {
    usleep(50000);
    std::ifstream card(file, std::ios::binary);
    float sides[2];
    // Each pass goes on after the last whole pair. A pair that is only half written isn't counted,
    // so the next pass reads it again.
    card.seekg(now * long(sizeof sides));
    for (; card.read(reinterpret_cast<char*>(sides), sizeof sides); ++now) {
      if (std::abs(sides[0]) < 1e-4 && std::abs(sides[1]) < 1e-4) continue;
      if (first < 0) first = now;
      last = now;
      if (peak) *peak = std::max(*peak, std::abs(sides[0]));
    }
    // While nothing was heard `last` is -1, so `over` comes true after a second of silence at the
    // start. That is why `first` is checked too.
    const bool over = now - last > second, enough = last - first > long(most * second);
    if (first >= 0 && (over || enough)) break;
  }
  for (auto* name : {"SDL_AUDIODRIVER", "SDL_DISKAUDIOFILE", "SDL_DISKAUDIODELAY"}) unsetenv(name);
  game.kill();
  std::filesystem::remove_all(folder);
  // Silence before and after isn't counted, and without any sound the result is 0. A sound that
  // went on for too long gives exactly `most`, which a test may compare with `==`.
  return std::min(most, double(last - first) / soundRate);
}

void openFileAsSoundCard() {
  SDL_LogSetOutputFunction([](void*, int, SDL_LogPriority, const char*) {}, nullptr);  // SDL warns of such a sound card
  openSound();
}

// Plays a tune as the game does, until the process is killed.
bool playForEver(const std::string& tune) {
  BGM::play(tune);
  // These ticks pass before the sound card is opened, so the file doesn't begin with the fade.
  for (int tick = 0; tick < 60; ++tick) BGM::loop();  // it fades in
  openFileAsSoundCard();
  for (;;) usleep(100000);
}

}  // namespace

TEST(Sound, IsHeardUntilItEndsAndDoesntPileUp) {
  const auto heal = std::find_if(effects().begin(), effects().end(), [](auto& one) { return one.name == "heal"; });
  const double length = double(render(heal->effect).size()) / soundRate;
  float once = 0, often = 0;
  // The extra second gives a sound that is too long room to show it.
  EXPECT_NEAR(heard("heal once", length + 1, &once), length, 0.1);
  heard("heal four times", length + 1, &often);
  // If one peaks at .3, four of them a tick apart must stay below .78, though their plain sum
  // could reach 1.2.
  EXPECT_LT(often, 2.6 * once);
  EXPECT_NEAR(heard("heal once", length + 1, nullptr, 1), length, 0.1) << "a sound card that wasn't there at the start";
}

static bool playHeal(int times) {
  musicVolume(0);                        // effects have a volume of their own
  divertLog([](const std::string&) {});  // the game complains while the sound card isn't there yet
  openFileAsSoundCard();
  // `stat` fails while there is no file, and an empty one has taken no sound yet; both mean
  // waiting.
  for (struct stat card{}; stat(getenv("SDL_DISKAUDIOFILE"), &card) || !card.st_size;) usleep(1000);
  usleep(100000);
  // Each needs its own tick, since the same effect is played once a tick.
  for (; times; --times) {
    playSound("heal");
    deliver();  // the next tick
  }
  for (;;) usleep(100000);
}
const Part healer("heal once", [] { return playHeal(1); });
const Part healers("heal four times", [] { return playHeal(4); });

TEST(Music, TunesBeginAnewAndFanfaresEnd) {
  const double tune = musicLength(BGM::TRAILER_THEME), fanfare = musicLength(BGM::VICTORY);
  // Ten seconds more than the tune has can be filled only if it begins again.
  EXPECT_EQ(heard("a tune", tune + 10), tune + 10);
  EXPECT_NEAR(heard("a fanfare", fanfare + 10), fanfare, 5);
}

const Part tune("a tune", [] { return playForEver(BGM::TRAILER_THEME); });
const Part fanfare("a fanfare", [] { return playForEver(BGM::VICTORY); });

TEST(Music, EndsInTimeUnlessReplaced) {
  int ended = 0;
  const double length = musicLength("Victory");
  EXPECT_NEAR(length, 15, 3);
  EXPECT_EQ(musicLength("NoSuchTune"), 0);
  playMusic("Victory", 0, false, [&] { ended++; });
  EXPECT_EQ(musicPlaying(), "Victory");
  // The same tune replaces the first one together with its callback, so `ended` becomes 10 and not
  // 11.
  playMusic("Victory", .5, false, [&] { ended += 10; });
  // With 15 ticks a second, a length of 15 makes 224 ticks, just short of the end.
  for (int tick = 0; tick < int(length * 15) - 1; tick++) deliver();
  EXPECT_EQ(ended, 0);
  for (int tick = 0; tick < 1000; tick++) deliver();
  EXPECT_EQ(ended, 10);
  playMusic("Nostalgia");
  const std::string unknown = unknownName();
  Complaints complaints;
  // An unknown tune still stops the one that is playing.
  playMusic(unknown);
  complaints.expect({"no tune " + unknown});
  EXPECT_EQ(musicPlaying(), "");
}

TEST(Music, EachAreaHasItsTune) {
  pilot::Pilot player;
  // Gives the name of the tune after a script; it hides the function `heard` above.
  auto heard = [&](const std::string& script) {
    EXPECT_TRUE(player.run(script)) << player.error;
    return musicPlaying();
  };
  heard("map 20\nread\nwait 60");  // silence, whatever played before
  for (auto& [screen, tune] : std::map<int, std::string>{{10, "Nostalgia"},
                                                         {25, "WeshdoorConcert"},
                                                         {35, "CrystalisFantasia"},
                                                         {49, "FirstSnow"},
                                                         {21, "BloodyBloodlust"},
                                                         {59, "DerelictFactory"},
                                                         {74, "FaerieBreeze"},
                                                         {91, "DustblownTravels"},
                                                         {94, "OutsideBattlements"},
                                                         {121, "BattleMountainTheme"}})
    EXPECT_EQ(heard("map " + std::to_string(screen) + "\nread\nwait 60"), tune) << screen;
  // A battle has its own, and the road's comes back after it.
  EXPECT_EQ(heard("party Vuza:30 Zari:30\nmap 25\nread\nwait 60"), "WeshdoorConcert");
  Game::battleNo = 0;
  Game::startBattle();
  EXPECT_EQ(heard("wait 60"), "VanAlTag");
  EXPECT_EQ(heard("auto on\nuntil Game.mode=map 9000\nauto off\nwait 60"), "WeshdoorConcert");
}
