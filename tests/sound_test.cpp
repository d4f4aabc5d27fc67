#include "stage/sound.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <fstream>

#include "another_process.h"
#include "pilot/pilot.h"
#include "stage/log.h"
#include "stage/mailbox.h"
#include "stage/sound_effects.h"
#include "state/game.h"

using namespace stage;

TEST(Sound, EveryEffectIsHeardAndNoneCrackles) {
  const int logged = logCount();
  EXPECT_GE(effects().size(), 118u);
  EXPECT_EQ(logCount(), logged);
  for (const auto& [name, effect] : effects()) {
    const std::vector<float> sound = render(effect);
    float peak = 0, step = 0;
    bool real = true;
    for (std::size_t i = 0; i < sound.size(); i++) {
      real = real && std::isfinite(sound[i]);
      peak = std::max(peak, std::abs(sound[i]));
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
  soundsPlayed();
  deliver();
  playSound("heal");
  playSound("30");
  playSound("heal");
  playSound("element fire");
  playSound("no such sound");
  EXPECT_EQ(soundsPlayed(), (std::vector<std::string>{"heal", "30", "element fire"}));
  deliver();
  playSound("heal");
  playSound("12");
  const auto played = soundsPlayed();
  ASSERT_EQ(played.size(), 2u);
  EXPECT_TRUE(played[1] == "13" || played[1] == "14" || played[1] == "15");
}

// What a loudspeaker would get, written down by a sound card that is only a file.
TEST(Sound, IsHeardUntilItEnds) {
  const auto heal = std::find_if(effects().begin(), effects().end(), [](auto& one) { return one.name == "heal"; });
  const double length = double(render(heal->effect).size()) / soundRate;
  const std::string file = std::string(getenv("HOME")) + "/heard.raw";
  setenv("SDL_AUDIODRIVER", "disk", 1);
  setenv("SDL_DISKAUDIOFILE", file.c_str(), 1);
  setenv("SDL_DISKAUDIODELAY", "3", 1);  // milliseconds for each 23 of sound
  AnotherProcess game("heal once");
  double first = 0, last = 0;  // seconds
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
  while (std::chrono::steady_clock::now() < end && (last == 0 || last - first > length + 1)) {
    usleep(50000);
    std::ifstream heard(file, std::ios::binary);
    float sides[2];
    double quiet = 0;
    int at = 0;
    for (first = last = 0; heard.read(reinterpret_cast<char*>(sides), sizeof sides); ++at) {
      const bool sounds = std::abs(sides[0]) > 1e-4 || std::abs(sides[1]) > 1e-4;
      if (sounds) {
        last = double(at) / soundRate;
        first = first == 0 ? last : first;
      }
      quiet = double(at) / soundRate - last;
    }
    if (quiet < 1) last = 0;  // it may still go on
  }
  EXPECT_NEAR(last - first, length, 0.1);
  for (auto* name : {"SDL_AUDIODRIVER", "SDL_DISKAUDIOFILE", "SDL_DISKAUDIODELAY"}) unsetenv(name);
  unlink(file.c_str());
}

const Part healer("heal once", []() -> bool {
  musicVolume(0);  // which is none of the sound's business
  openSound();
  for (struct stat card{}; stat(getenv("SDL_DISKAUDIOFILE"), &card) || !card.st_size;) usleep(1000);
  usleep(100000);
  playSound("heal");
  for (;;) usleep(100000);
});

TEST(Music, EndsInTimeUnlessReplaced) {
  int ended = 0;
  const double length = musicLength("Victory");
  EXPECT_NEAR(length, 15, 3);
  EXPECT_EQ(musicLength("NoSuchTune"), 0);
  playMusic("Victory", 0, false, [&] { ended++; });
  EXPECT_EQ(musicPlaying(), "Victory");
  playMusic("Victory", .5, false, [&] { ended += 10; });
  for (int tick = 0; tick < int(length * 15) - 1; tick++) deliver();
  EXPECT_EQ(ended, 0);
  for (int tick = 0; tick < 1000; tick++) deliver();
  EXPECT_EQ(ended, 10);
  playMusic("Nostalgia");
  playMusic("NoSuchTune");
  EXPECT_EQ(musicPlaying(), "");
}

TEST(Music, EachAreaHasItsTune) {
  pilot::Pilot player;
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
