// motions OUT.png WHO [LABEL ...]: a strip of pictures for each motion of a hero or foe, as a battle shows it. WHO is a
// hero (Zari), a double of one (DarkZari) or any other kind of foe (BatFluffy). Without labels: all motions.
// motions --stage OUT.png ...: the whole stage, with the target.
#include <iostream>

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

// The turn of this foe in which it plays the motion; null if none does.
const FoeKind::Outcome* turnWith(const Foe& foe, Name motion) {
  const FoeKind::Outcome* turn = nullptr;
  for (auto& outcome : foe.kind.outcomes)
    if (outcome.motion == motion || outcome.then == motion) turn = &outcome;
  return turn;
}

// The ground and all bodies of the battle, but neither its background nor its menu.
void drawStage(Canvas& sheet) {
  if (!Battle::stage) return;
  sheet.fill({-600, -300, 2000, 1200}, rgb(0xbfe0a8));
  for (int x = -600; x < 1200; x += 60) sheet.fill({double(x), -300, 3, 1200}, rgb(0xa8d090));
  for (auto& child : Battle::stage->children()) {
    if (!child->visible || child->name == "background") continue;
    sheet.push(child->place(), child->tint);
    child->draw(sheet);
    for (auto& part : child->children()) {
      if (!part->visible) continue;
      sheet.push(part->place(), part->tint);
      part->draw(sheet);
      sheet.pop();
    }
    sheet.pop();
  }
}

// One hero or foe in a battle that is begun anew for each of its motions.
class Actor {
 public:
  Actor(std::string who, bool wholeStage) : who(std::move(who)), wholeStage(wholeStage) { begin(); }

  std::vector<std::string> labels() const {
    std::vector<std::string> all;
    for (auto& [name, frame] : body()->timeline.labels) all.emplace_back(name.text());
    return all;
  }

  // Draws a strip of pictures, evenly spread over the motion.
  void drawMotion(Canvas& sheet, const std::string& label, double top) {
    begin();
    Battle::selectedTarget = hero ? static_cast<Target*>(Battle::foes[0]) : Battle::players[0];
    Battle::menu->visible = false;
    rememberPlace();
    const int length = start(Name(label));
    int ticks = 0;
    for (int i = 0; i < columns; ++i) {
      for (const int until = length * i / (columns - 1) + 1; ticks < until; ++ticks) {
        if (Battle::menu && Battle::menu->speaking()) Battle::menu->nextText();
        tick();
        rememberPlace();
      }
      if (!body()) continue;
      sheet.push(Matrix::at(i * width, top));
      sheet.pushClip({0, 0, width - 3, height - 3});
      sheet.push(view());
      drawStage(sheet);
      sheet.pop();
      if (i == 0) drawText(sheet, label, {.size = 11, .colour = rgb(0x203020)});
      sheet.pop();
      sheet.pop();
    }
  }

 private:
  void begin() {
    if (Battle::menu) Battle::teardown();
    std::string party = "Zari:9", foes = who + ":9";
    if (wholeStage) party = "Vuza:9 Zari:9 Duzeror:9";
    if (hero) {
      party = who + ":9";
      foes = "BushGreen:5";
    }
    run(player, "seed 5\nlanguage 1\nparty " + party + "\nbattle " + foes + "\nwait 150\nread");
  }
  TargetMC* body() const {
    const Target* one = hero ? static_cast<Target*>(Battle::players[0]) : Battle::foes[0];
    return one->graphic.get();
  }
  // draw() notes where the body is: from there its way is worked out.
  void rememberPlace() const {
    Canvas unseen;
    if (body()) body()->draw(unseen);
  }
  // Starts the motion and returns its length in frames.
  int start(Name label) {
    const FoeKind::Outcome* turn = hero ? nullptr : turnWith(*Battle::foes[0], label);
    const Timeline& timeline = body()->timeline;
    if (!turn) {
      body()->animate(label.text());
      return lengthOf(timeline, label);
    }
    Battle::foes[0]->takeTurn(*turn);
    return lengthOf(timeline, turn->motion) + (turn->then ? lengthOf(timeline, turn->then) : 0);
  }
  Matrix view() const {
    if (wholeStage) return Matrix::at(22, 14, scale, scale);
    return Matrix::at(width * 0.45 - body()->seenAt().x * scale, height * 0.88 - body()->y * scale, scale, scale);
  }

  const std::string who;
  const bool wholeStage, hero = Heroes::numberOf(who) > 0;
  pilot::Pilot player;
};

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
    std::cerr << "motions [--stage] OUT.png WHO [LABEL ...]\n";
    return 1;
  }
  static const pilot::TemporaryProfile profile;
  Main::start();
  Main::initState();
  Actor actor(words[2], wholeStage);
  Global::itemIcon = 181;
  std::vector<std::string> labels(words + 3, words + count);
  if (labels.empty()) labels = actor.labels();

  Canvas sheet;
  for (std::size_t row = 0; row < labels.size(); ++row) actor.drawMotion(sheet, labels[row], double(row) * height);
  Screen screen(int(columns * width), int(double(labels.size()) * height));
  screen.render(sheet);
  return !screen.save(words[1]);
}
