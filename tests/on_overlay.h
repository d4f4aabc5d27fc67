// For tests of what the publisher's services show over the game. Stand-ins answer with prepared replies, and time
// passes by ticks only.
#pragma once
#include <gtest/gtest.h>

#include "interface/panels.h"
#include "pilot/pilot.h"
#include "pilot/state.h"
#include "services/marked_text.h"
#include "services/overlay.h"

class Overlay : public testing::Test {
 protected:
  void play(const std::string& script) { ASSERT_TRUE(player.run(script)) << player.error; }
  VerifyPanels& panels() { return *VerifyPanels::Instance; }
  std::string shown() { return *pilot::state("Overlay.panel"); }
  std::string words() {
    auto* area = dynamic_cast<MarkedText*>(stage::root().find("overlay.window_textArea"));
    return area ? area->plain() : "";
  }
  // The window's buttons from left to right: "Refuse||Agree"
  std::string buttons() {
    std::string all;
    for (int i = 0; i < 3; ++i) {
      auto* button = stage::root().find("overlay.window_button" + std::to_string(i));
      all += (i ? "|" : "") + (button ? static_cast<kit::Button*>(button)->caption : "");
    }
    return all;
  }
  pilot::Pilot player;
};
