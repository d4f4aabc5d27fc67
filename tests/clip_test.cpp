// The exact order of what happens in a tick. The timing of every battle depends on it.
#include <gtest/gtest.h>

#include "stage/stage.h"

using stage::Clip;

namespace {

// The stage is shared by all tests, so it is emptied before and after each one. Emptying it in
// TearDown also matters because scripts and timers hold a pointer to this fixture, which is
// destroyed right afterwards.
class Ticks : public testing::Test {
 protected:
  void SetUp() override { stage::clear(); }
  void TearDown() override { stage::clear(); }
  std::string told;

  // Each frame's script writes the clip's name and the frame number, such as "a2 ". A test that
  // calls at() again for a frame replaces that script, so the usual word is then missing from what
  // it expects.
  Clip& film(const std::string& name, int frames, Clip* in = nullptr) {
    Clip& clip = (in ? *in : stage::root()).make<Clip>(name);
    clip.frames = frames;
    for (int frame = 1; frame <= frames; ++frame)
      clip.at(frame, [this, name, frame] { told += name + std::to_string(frame) + " "; });
    return clip;
  }
  std::string ticks(int count) {
    // Drops whatever was told since the last call. Input given before ticks() isn't lost by this,
    // because its handlers run in the tick.
    told.clear();
    for (int i = 0; i < count; ++i) stage::tick();
    return told;
  }
};

TEST_F(Ticks, NewClipsRunTheirFirstScriptInTheTickThatMadeThem) {
  film("a", 3);
  EXPECT_EQ(ticks(4), "a1 a2 a3 a1 ");
  // The timer makes b during the next tick, after which b1 still runs in that same tick.
  stage::after(1, [this] { film("b", 2); });
  EXPECT_EQ(ticks(1), "a2 b1 ");
}

// Guards against hasty presses must not make a button seem dead.
TEST_F(Ticks, WhoeverKeepsPressingIsHeardAgain) {
  int heard = 0, ignored = 0;
  auto answer = [&] {
    ++heard;
    stage::ignoreDoubleClick(ignored);
  };
  Clip& button = stage::root().make<Clip>("button");
  button.hitBox = {0, 0, 50, 50};
  button.onPress = answer;
  stage::listen(stage::Input::keyDown, [&](const stage::Input&) { answer(); });
  // For ignored=15, gap=6 the presses come at 0, 6, 12 and so on to 84. The one at 0 is heard, 6
  // and 12 are ignored, 18 is heard again, then 36, 54 and 72: five in all. A gap of exactly 15 is
  // still ignored, so every second press counts. With ignored=60 a gap of 17 leaves only 0 and 68,
  // but presses 21 apart are all heard, although 21 is less than 60.
  struct Row {
    int ignored, gap, heard;
  };
  for (auto& row : {Row{15, 6, 5}, Row{15, 15, 3}, Row{15, 17, 6}, Row{60, 6, 2}, Row{60, 17, 2}, Row{60, 21, 5}})
    for (bool key : {false, true}) {
      ignored = row.ignored;
      heard = 0;
      // Longer than the longest ignored time, 60, so that no row inherits a guard from the row
      // before.
      ticks(70);
      for (int at = 0; at < 90; at += row.gap) {
        const stage::Point on = button.toCanvas({at % 5 + 20.0, 20});  // the hand trembles
        if (key) stage::input({stage::Input::keyDown, on, "return"});
        else stage::input({stage::Input::press, on, {}, at > 0 && row.gap < 15});
        stage::input({stage::Input::release, on});
        ticks(row.gap);
      }
      EXPECT_EQ(heard, row.heard) << row.ignored << ' ' << row.gap << ' ' << key;
    }
}

TEST_F(Ticks, APressThatCorrectsTheLastOneCounts) {
  Clip& panel = stage::root().make<Clip>("panel");
  panel.hitBox = {0, 0, 200, 200};
  panel.onPress = [] {};
  Clip& close = panel.make<Clip>("close");
  close.hitBox = {100, 100, 20, 20};
  close.onPress = [this] { told += "closed"; };
  // The first press, at 95, misses close by 5 and lands on the panel. The second is flagged as a
  // quick repeat but hits close, which spans 100 to 120, and so must count.
  for (double x : {95, 105}) stage::input({stage::Input::press, panel.toCanvas({x, 110}), {}, x == 105});
  EXPECT_EQ(ticks(1), "closed");
}

TEST_F(Ticks, AJumpRunsItsTargetInTheSameTickAndTheLastOneWins) {
  Clip& clip = film("a", 9);
  clip.at(1, [&] {
    // A jump takes effect when the script has ended, so 7 replaces 5 and a5 never runs.
    clip.go(5);
    clip.go(7);
    told += "after ";  // what follows a jump still runs
  });
  EXPECT_EQ(ticks(1), "after a7 ");
  EXPECT_EQ(ticks(1), "a8 ");
}

TEST_F(Ticks, ASceneThatIsShownAlreadyDoesNotRunAgain) {
  Clip& clip = film("a", 3);
  ticks(1);
  // Frame 1 is on show already, so its script isn't repeated, and the false keeps the clip
  // standing there until play().
  clip.go(1, false);
  EXPECT_EQ(ticks(2), "");
  clip.play();
  EXPECT_EQ(ticks(1), "a2 ");
}

TEST_F(Ticks, AScriptStillDueIsDroppedWhenTheClipIsSentElsewhere) {
  Clip& first = film("a", 5);
  Clip& second = film("b", 9);
  ticks(1);
  // This works because first was made earlier and runs before second in a tick. The other way
  // round, b2 would have run already.
  first.at(2, [&] { second.go(6); });
  EXPECT_EQ(ticks(1), "b6 ");  // b2 was due, and never runs
}

TEST_F(Ticks, ParentsRunBeforeChildrenAndBackBeforeFront) {
  Clip& back = film("back", 2);
  film("front", 2);
  // Made last, yet it runs before front: a clip's children follow it before its next sibling has
  // its turn.
  film("child", 2, &back);
  EXPECT_EQ(ticks(1), "back1 child1 front1 ");
}

TEST_F(Ticks, AClipMayRemoveItsWholeScreenFromInsideItsScript) {
  Clip& screen = film("screen", 1);
  Clip& inner = film("inner", 3, &screen);
  film("later", 3, &screen);
  stage::Link<Clip> link = inner;
  // The script destroys its own clip and must still finish with its captures intact. The link and
  // find() must lose the clip at once, not at the end of the tick, and later, which was due in
  // this tick, must not run.
  inner.at(1, [&] {
    screen.remove();
    told += "finished ";
    EXPECT_FALSE(link);
    EXPECT_FALSE(stage::root().find("inner"));
  });
  EXPECT_EQ(ticks(3), "screen1 finished ");
}

TEST_F(Ticks, StandingStillStopsFilmsAndStepsButNotTimers) {
  film("a", 3);
  // Steps come before the films' scripts in a tick, hence "step a1".
  stage::eachTick([this] { told += "step "; });
  stage::every(100, [this] { told += "timer "; });
  EXPECT_EQ(ticks(3), "step a1 step a2 timer step a3 ");
  stage::setStill(true);
  EXPECT_EQ(ticks(3), "timer ");
}

TEST_F(Ticks, ThePointerMeetsTheTopmostThingAndReachesTheButtonAboveIt) {
  Clip& button = film("button", 1);
  button.hitBox = {0, 0, 100, 40};
  Clip& caption = button.make<Clip>("caption");
  caption.hitBox = {10, 10, 50, 20};
  Clip& curtain = film("curtain", 1);
  curtain.hitBox = {0, 0, 100, 40};
  // The curtain lies in front of the button, but the pointer passes through it and meets the
  // caption. That has no handlers of its own, so the events go to its parent, the button.
  curtain.touchable = false;
  for (auto [event, word] : {std::pair{&Clip::onPress, "press "},
                             {&Clip::onRelease, "release "},
                             {&Clip::onClick, "click "},
                             {&Clip::onEnter, "enter "},
                             {&Clip::onLeave, "leave "},
                             {&Clip::onLongPress, "long "}})
    button.*event = [this, word = std::string(word)] { told += word; };
  // Lets both films run their only frame now. A film of one frame doesn't repeat its script, so
  // from here on only pointer words are told.
  ticks(1);
  stage::Point on = caption.toCanvas({20, 20}), off{5, 5};
  stage::input({stage::Input::press, on});
  EXPECT_EQ(ticks(1), "enter press ");
  stage::input({stage::Input::release, on});
  EXPECT_EQ(ticks(1), "release click ");
  stage::input({stage::Input::press, on});
  EXPECT_EQ(ticks(12), "press long ");
  stage::input({stage::Input::release, on});
  EXPECT_EQ(ticks(1), "release ");  // a long press isn't a click
  stage::input({stage::Input::press, on});
  // Let go outside the button, a press ends with leave alone: neither release nor click is told.
  stage::input({stage::Input::release, off});
  EXPECT_EQ(ticks(1), "press leave ");
  stage::input({stage::Input::move, on});
  ticks(1);
  // Forgets the "enter " of the move. The removal below must tell "leave " by itself, without
  // waiting for a tick.
  told.clear();
  button.remove();
  EXPECT_EQ(told, "leave ");  // closes what the button opened, such as a tooltip
}

}  // namespace
