// motions OUT.png WHO [LABEL ...]: a strip of pictures for each motion of a hero or foe, as a battle shows it. WHO is a
// hero (Zari), a double of one (DarkZari) or any other kind of foe (BatFluffy). Without labels: all motions.
// motions --stage OUT.png ...: the whole stage, with the target.
#include <algorithm>
#include <iostream>
#include <sstream>

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "data/heroes.h"
#include "pilot/pilot.h"
#include "pilot/temporary_profile.h"
#include "shell/main.h"
#include "stage/stage.h"
#include "stage/text.h"
#include "state/game.h"

namespace {

using namespace stage;

constexpr int columns = 12;                      // pictures in a strip
double width = 134, height = 112, scale = 0.72;  // of a picture, which is centred on the moving body

void run(pilot::Pilot& player, const std::string& lines) {
  if (!player.run(lines)) {
    std::cerr << player.error << std::endl;
    std::exit(1);
  }
}

int lengthOf(const Timeline& timeline, Name label) {
  const int first = timeline.frame(label);
  for (auto& block : timeline.blocks)
    if (first >= block.first && first <= block.last) return block.last - first;
  return 0;
}

}  // namespace

int main(int count, char** words) {
  const bool wholeStage = count > 1 && words[1] == std::string_view("--stage");
  if (wholeStage) {
    ++words;
    --count;
    width = 230;
    height = 130;
    scale = 0.3;
  }
  if (count < 3) {
    std::cerr << "motions OUT.png WHO [LABEL ...]\n";
    return 1;
  }
  static const pilot::TemporaryProfile profile;
  const std::string who = words[2];
  Main::start();
  Main::initState();
  pilot::Pilot player;
  const bool hero = Heroes::numberOf(who) > 0;
  auto begin = [&] {
    if (Battle::menu) Battle::teardown();
    run(player, "seed 5\nlanguage 1\nparty " +
                    (hero         ? who + ":9"
                     : wholeStage ? "Vuza:9 Zari:9 Duzeror:9"
                                  : "Zari:9") +
                    "\nbattle " + (hero ? "BushGreen:5" : who + ":9") + "\nwait 150\nread");
  };
  begin();
  Global::itemIcon = 181;
  auto body = [&]() -> TargetMC* {
    Target* one = hero ? static_cast<Target*>(Battle::players[0]) : Battle::foes[0];
    return one->graphic.get();
  };
  std::vector<std::string> labels(words + 3, words + count);
  if (labels.empty())
    for (auto& [name, frame] : body()->timeline.labels) labels.emplace_back(name.text());

  Canvas sheet;
  Screen screen(int(columns * width), int(double(labels.size()) * height));
  for (std::size_t row = 0; row < labels.size(); ++row) {
    begin();
    Battle::selectedTarget = hero ? static_cast<Target*>(Battle::foes[0]) : Battle::players[0];
    Battle::menu->visible = false;
    Canvas before;
    body()->draw(before);  // draw() remembers the place: here, where it starts
    const Name label(labels[row]);
    const FoeKind::Outcome* turn = nullptr;
    if (!hero)
      for (auto& outcome : Battle::foes[0]->kind.outcomes)
        if (outcome.motion == label || outcome.then == label) turn = &outcome;
    const int length = lengthOf(body()->timeline, turn ? turn->motion : label) +
                       (turn && turn->then ? lengthOf(body()->timeline, turn->then) : 0);
    if (turn) Battle::foes[0]->takeTurn(*turn);
    else body()->animate(label.text());
    // Evenly spread over the motion.
    for (int i = 0, ticks = 0; i < columns; ++i) {
      for (const int until = length * i / (columns - 1) + 1; ticks < until; ++ticks) {
        if (Battle::menu && Battle::menu->speaking()) Battle::menu->nextText();
        tick();
        if (body()) {
          Canvas unseen;
          body()->draw(unseen);  // draw() remembers the place: here, on its way
        }
      }
      const TargetMC* seen = body();
      if (!seen) continue;
      sheet.push(Matrix::at(i * width, double(row) * height));
      sheet.pushClip({0, 0, width - 3, height - 3});
      if (wholeStage) sheet.push(Matrix::at(22, 14, scale, scale));
      else
        sheet.push(Matrix::at(width * 0.45 - seen->seenAt().x * scale, height * 0.88 - seen->y * scale, scale, scale));
      sheet.push({});
      if (Battle::stage) {
        sheet.fill({-600, -300, 2000, 1200}, rgb(0xbfe0a8));
        for (int x = -600; x < 1200; x += 60) sheet.fill({double(x), -300, 3, 1200}, rgb(0xa8d090));
        for (auto& child : Battle::stage->children())
          if (child->visible && child->name != "background") {
            sheet.push(child->place(), child->tint);
            child->draw(sheet);
            for (auto& part : child->children())
              if (part->visible) {
                sheet.push(part->place(), part->tint);
                part->draw(sheet);
                sheet.pop();
              }
            sheet.pop();
          }
      }
      sheet.pop();
      sheet.pop();
      if (i == 0) drawText(sheet, labels[row], {.size = 11, .colour = rgb(0x203020)});
      sheet.pop();
      sheet.pop();
    }
  }
  screen.render(sheet);
  return !screen.save(words[1]);
}
