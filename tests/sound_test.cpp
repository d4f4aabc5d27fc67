#include "stage/sound.h"

#include <gtest/gtest.h>

#include <cmath>

#include "stage/log.h"
#include "stage/mailbox.h"
#include "stage/sound_effects.h"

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
      real = real && std::isfinite(sound[i]), peak = std::max(peak, std::abs(sound[i]));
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
  soundsPlayed(), deliver();
  playSound("heal"), playSound("30"), playSound("heal"), playSound("element fire"), playSound("no such sound");
  EXPECT_EQ(soundsPlayed(), (std::vector<std::string>{"heal", "30", "element fire"}));
  deliver(), playSound("heal"), playSound("12");
  const auto played = soundsPlayed();
  ASSERT_EQ(played.size(), 2u);
  EXPECT_TRUE(played[1] == "13" || played[1] == "14" || played[1] == "15");
}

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
  playMusic("Nostalgia"), playMusic("NoSuchTune");
  EXPECT_EQ(musicPlaying(), "");
}
