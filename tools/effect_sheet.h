// Contact sheets of all spell effects, cast in a real battle.
#pragma once
#include <algorithm>
#include <functional>
#include <set>
#include <sstream>

#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/skills.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/status_display.h"
#include "data/spells.h"
#include "shell/main.h"
#include "stage/stage.h"
#include "stage/text.h"
#include "state/game.h"

namespace {

using namespace stage;

// Every spell effect as it is seen in a battle: the frames round its hits as a hero casts it, and one of a foe's cast.
class EffectSheet {
 public:
  explicit EffectSheet(std::vector<std::string> wanted) : wanted(std::move(wanted)) {}
  // Sets up one battle and casts the effects in it one after another. Six go on a page, so 14
  // effects give three pages with 6, 6 and 2.
  void save(const std::string& to) {
    stage::clear();
    Main::start();
    Main::initMore();
    Game::party = {Players::player4, Players::player1, Players::player2};
    waves = {battles::wave({{"BatFluffy", 5}, {"SlimeGreen", 5}, {"DogWolf", 5}, {"BushGreen", 5}})};
    // Game::foes takes the address, so waves is a member and outlives this call.
    Game::foes = &waves;
    Game::startBattle();
    pass(200);
    Battle::end = true;  // stops all turns but those started here
    for (auto& clip : root().children())
      clip->visible = clip.get() == Battle::stage->parent() || clip.get() == Battle::stage.get();
    Battle::menu->visible = false;
    int page = 0;
    std::vector<const Timeline*> some;
    for (auto& clip : Clips::all()) {
      if (clip.kind != Timeline::effect) continue;
      if (!wanted.empty() && !asked(clip)) continue;
      some.push_back(&clip);
      if (some.size() == 6) {
        draw(some, to, ++page);
        some.clear();
      }
    }
    if (!some.empty()) draw(some, to, ++page);
  }

 private:
  // The size of one picture. The whole stage, 1000 by 560, is scaled by 0.33 to a height of about
  // 185; the near part, 560 by 333, by 0.589 to about 196.
  static constexpr double wide = 330, high = 196;
  static constexpr int columns = 6;

  // Brings a target back to the same state before each cast, so that statuses, buffs and lost
  // health of the last one don't show in the next.
  static void refresh(Target& one) {
    one.status.fill(0);
    one.buffs.fill(100);
    one.status[Status::BLESS] = 9;
    one.base[Stats::HP] = 100000;
    one.dead = false;
    one.immortal = true;
    one.setHP();
    if (one.statusDisplay) one.statusDisplay->update(one);
  }
  // Texts are turned over before each tick, so that a speech doesn't hold up the cast. ticks must
  // not be negative, as the loop ends only at 0.
  static void pass(int ticks = 1) {
    while (ticks--) {
      while (Battle::menu->speaking()) Battle::menu->nextText();
      tick();
    }
  }
  static bool busy() {
    auto one = [](auto& clip) { return clip && clip->busy; };
    return std::any_of(Battle::stage->targetMCs.begin(), Battle::stage->targetMCs.end(), one) ||
           std::any_of(Battle::stage->spellMCs.begin(), Battle::stage->spellMCs.end(), one);
  }
  // "Fireball", or "Fireball:2,4,6" for these frames.
  const std::string* asked(const Timeline& clip) const {
    // Without a colon substr() takes the whole entry. The entry itself is returned because
    // frames() reads the numbers after the colon.
    for (const std::string& one : wanted)
      if (one.substr(0, one.find(':')) == clip.name.text()) return &one;
    return nullptr;
  }
  // The frames worth seeing: where something lands, what leads to it, and what is left.
  std::vector<int> frames(const Timeline& clip) const {
    std::set<int> hits, all;
    if (const std::string* one = asked(clip); one && one->find(':') != std::string::npos) {
      std::istringstream numbers(one->substr(one->find(':') + 1));
      for (std::string number; std::getline(numbers, number, ',');) all.insert(std::atoi(number.c_str()));
      return {all.begin(), all.end()};
    }
    for (int i = 1; i <= clip.frames; ++i)
      if (auto* script = clip.at(i))
        for (auto& step : *script)
          if (step.op == Op::skill) hits.insert(i);
    const int end = clip.frames - 1, hit = hits.empty() ? end / 2 : *hits.begin();
    // One place stays free for the foe's cast: 5 frames fill a row with it, and 11 fill two rows
    // for clips of more than 90 frames.
    const int many = clip.frames > 90 ? 2 * columns - 1 : columns - 1;
    // With 61 frames and one hit at 30, end is 60 and this gives 30, 33, 15, 32 and 47, already
    // the five wanted. The set sorts them and drops doubles.
    for (int frame : {hit, hit + 3, hit / 2, hits.empty() ? end * 3 / 4 : *hits.rbegin() + 2, (hit + end) / 2 + 2})
      all.insert(std::clamp(frame, 2, end));
    // Tries gaps from wide to narrow and halves those it finds: between 2, 4, 5 and 23 the widest
    // is 18, which adds frame 14. The limit on parts ends the loop for clips too short to give
    // enough frames.
    for (int parts = 2; int(all.size()) < many && parts < 30; ++parts)  // then wherever the gap is widest
      for (int gap = end; gap > 1 && int(all.size()) < many; --gap) {
        int last = 1;
        for (int frame : std::vector(all.begin(), all.end())) {
          if (frame - last >= gap && int(all.size()) < many) all.insert((frame + last) / 2);
          last = frame;
        }
      }
    return {all.begin(), all.end()};
  }
  static void look(Canvas& all, bool near, double x, double y) {
    const Box part = near ? Box{390, 110, 560, 333} : Box{0, 0, 1000, 560};
    const double scale = wide / part.width;
    Canvas canvas(scale);
    stage::draw(canvas);
    // Shifts the picture so that the upper left corner of the part lands at x, y.
    all.image(compose(canvas, part), Matrix::at(x - part.x * scale, y - part.y * scale, scale, scale));
  }
  void cast(const Timeline& clip, bool byHero, const std::vector<int>& when, const std::function<void(int)>& shown) {
    for (Player* one : Battle::players) refresh(*one);
    for (Foe* one : Battle::foes) refresh(*one);
    Target* user = byHero ? static_cast<Target*>(Players::player4) : Battle::foes[0];
    Battle::currentPlayer = byHero ? Players::player4 : nullptr;
    Battle::selectedTarget = byHero ? static_cast<Target*>(Battle::foes[2]) : Players::player1;
    // Stays selected if no spell has this effect; if several have it, the last one is taken.
    Battle::selectedSkill = Spells::find("attack1");
    for (auto& spell : Spells::all())
      if (spell.MC == clip.name) Battle::selectedSkill = &spell;
    Battle::targetType = Target::ONE_ENEMY;
    Skills::setUser(user);
    Link<SpellMC> spell = SpellMC::cast(clip.name.text(), user);
    // Gives up after 900 ticks even if something is still busy. spell is tested each time because
    // its clip may be gone while targets still move.
    for (int i = 0; i < 900 && busy(); ++i) {
      pass();
      if (spell && std::find(when.begin(), when.end(), spell->frame()) != when.end()) shown(spell->frame());
    }
    pass(3);
  }
  void draw(const std::vector<const Timeline*>& clips, const std::string& to, int page) {
    Canvas all;
    std::vector<std::function<void()>> texts;
    double y = 0;
    auto write = [&](const std::string& text, double x) {
      all.push(Matrix::at(x + 4, y + 15));
      drawText(all, text, {.size = 13, .outline = rgb(0x1c1a38), .outlineWidth = 3});
      all.pop();
    };
    for (auto* clip : clips) {
      auto when = frames(*clip);
      bool near = false;
      // The init steps in the first two frames tell whom the spell is for; with ONE_ENEMY or
      // ONE_ALLY the pictures show the near part.
      for (int i = 1; i < 3; ++i)
        if (auto* first = clip->at(i))
          for (auto& step : *first)
            near |= step.op == Op::init && (step.id == TargetKinds::ONE_ENEMY || step.id == TargetKinds::ONE_ALLY);
      int column = 0;
      auto add = [&](int frame) {
        if (column == columns) {
          column = 0;
          y += high;
        }
        // The last column shows the whole stage. When the hero's cast has filled the five before
        // it, the foe's cast lands there, and that one is aimed at a hero.
        look(all, near && column != columns - 1, column * wide, y);
        write((column ? "" : std::string(clip->name.text()) + ' ') + std::to_string(frame), column * wide);
        ++column;
      };
      cast(*clip, true, when, add);
      cast(*clip, false, {when[when.size() / 2]}, add);
      y += high;
    }
    Screen screen(int(wide * columns), int(y));
    screen.render(all);
    screen.save(to + '-' + std::to_string(page) + ".png");
  }
  std::vector<std::string> wanted;
  std::vector<battles::Wave> waves;
};

}  // namespace
