// How long the game's heavy work takes on one core: a line each, with its name and milliseconds.
// --benchmark_filter=fullest measures only what is called so.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "anim/backdrop.h"
#include "anim/figure.h"
#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/skills.h"
#include "battle/spell_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/damage_number.h"
#include "battle/ui/status_display.h"
#include "data/clips.h"
#include "data/spells.h"
#include "pilot/pilot.h"
#include "pilot/temporary_profile.h"
#include "save/save_data.h"
#include "shell/main.h"
#include "stage/canvas.h"
#include "stage/stage.h"
#include "stage/text.h"
#include "state/debug.h"
#include "state/game.h"
#include "state/options.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/screen_fader.h"

namespace {

using namespace stage;

// A battle that waits for its player.
void begin() {
  static bool begun = false;
  if (begun) return;
  begun = true;
  drawingThreads(1);
  Main::start();
  Main::initMore();
  pilot::Pilot player;
  for (auto line : {"seed 5", "party Zari:20 Duzeror:20 Vuza:20 Zeviz:20",
                    "battle SlimeGreen:9 BatFluffy:9 BushGreen:8 GolemIce:9", "wait 150", "read"})
    if (!player.run(line)) std::printf("%s\n", player.error.c_str());
}

Canvas seen(double scale) {
  Canvas canvas(scale);
  draw(canvas);
  return canvas;
}

// As the player sees it: heroes and foes breathe, clouds drift, the menu is open.
void frame(benchmark::State& state, double scale) {
  begin();
  Screen screen(int(1000 * scale), int(560 * scale));
  for (int i = 0; i < 60; ++i) {
    tick();
    screen.render(seen(scale));  // draws every picture once
  }
  for (auto _ : state) {
    state.PauseTiming();
    tick();
    state.ResumeTiming();
    screen.render(seen(scale));
  }
}
BENCHMARK_CAPTURE(frame, , 1.0)->Name("battle frame")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(frame, , 2.0)->Name("battle frame at twice the size")->Unit(benchmark::kMillisecond);

// Five foes and three heroes with many statuses, just hit by three spells at once; a list and a foe's numbers open.
void fullest(benchmark::State& state) {
  begin();
  Battle::teardown();
  pilot::Pilot player;
  for (auto line :
       {"debug items", "battle GolemIce:20 DragonRed:20 BushGreen:20 ElementalFire:20 BirdMage:20", "wait 150", "read"})
    if (!player.run(line)) std::printf("%s\n", player.error.c_str());
  std::vector<Target*> all(Battle::players.begin(), Battle::players.end());
  all.insert(all.end(), Battle::foes.begin(), Battle::foes.end());
  for (Target* one : all) {
    for (Status::Id id : {Status::REGEN, Status::WET, Status::BURN, Status::TIRED}) one->status[id] = 3;
    for (Stats::Id id : {Stats::ATTACK, Stats::DEFENCE, Stats::EVADE}) one->buffs[id] = 130;
    if (one->statusDisplay) one->statusDisplay->update(*one);
  }
  Battle::menu->openItemMenu();
  Battle::menu->showFoeStats(*Battle::foes[0]);
  Skills::setUser(Battle::players[0]);
  std::vector<std::pair<Link<SpellMC>, int>> spells;
  for (auto [name, hit] : {std::pair{"Fireball", 5}, {"Blizzard", 46}, {"Thunderbolt", 5}}) {
    Battle::selectedTarget = Battle::foes[spells.size()];
    spells.emplace_back(SpellMC::cast(name, Battle::players[0]), hit);
  }
  Screen screen(1000, 560);
  int count = 0;
  auto next = [&] {
    for (auto& [spell, hit] : spells) {
      spell->stop();
      spell->go(hit + 1 + count % 8, false);
    }
    if (++count % 40 == 1)
      for (Target* one : all) DamageNumber::displayDamage(DamageNumber::CRITICAL, 1000 + count, *one);
    tick();
  };
  for (int i = 0; i < 60; ++i) {
    next();
    screen.render(seen(1));
  }
  for (auto _ : state) {
    state.PauseTiming();
    next();
    state.ResumeTiming();
    screen.render(seen(1));
  }
  Battle::teardown();
  player.run("battle SlimeGreen:9 BatFluffy:9 BushGreen:8 GolemIce:9");
}
BENCHMARK(fullest)->Name("the fullest battle frame")->Unit(benchmark::kMillisecond);

// The worst case: everything is drawn anew.
void whole(benchmark::State& state) {
  begin();
  for (int i = 0; i < 60; ++i) {
    tick();
    Screen(1000, 560).render(seen(1));
  }
  Canvas canvas = seen(1);
  for (auto _ : state) {
    Screen screen(1000, 560);
    screen.render(canvas);
  }
}
BENCHMARK(whole)->Name("battle frame, all anew")->Unit(benchmark::kMillisecond);

// The fullest moment of a battle: a dragon breathes fire over everybody.
void spell(benchmark::State& state) {
  begin();
  Skills::setUser(Battle::players[0]);
  Battle::selectedTarget = Battle::foes[0];
  Link<SpellMC> dragon = SpellMC::cast("DragonSummon", Battle::players[0]);
  tick();
  dragon->stop();
  Screen screen(1000, 560);
  int frame = 0;
  auto next = [&] {
    dragon->go(161 + ++frame % 5, false);
    tick();
  };
  for (int i = 0; i < 20; ++i) {
    next();
    screen.render(seen(1));
  }
  finishDrawing();
  for (auto _ : state) {
    state.PauseTiming();
    next();
    state.ResumeTiming();
    screen.render(seen(1));
  }
  dragon->k();
}
BENCHMARK(spell)->Name("battle frame with a great spell")->Unit(benchmark::kMillisecond);

double busySeconds() {  // of this thread alone
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) + time.tv_nsec / 1e9;
}

// Every effect there is, cast by a hero; the slow ones are named, with their worst frame.
void slowest(benchmark::State& state) {
  begin();
  Screen screen(1000, 560);
  for (auto _ : state) {
    double worst = 0;
    for (const Timeline& clip : Clips::all()) {
      if (clip.kind != Timeline::effect) continue;
      for (Foe* foe : Battle::foes) {
        foe->immortal = true;
        foe->setHP();
      }
      Skills::setUser(Battle::players[0]);
      Battle::selectedTarget = Battle::foes[1];
      Battle::selectedSkill = Spells::find("attack1");
      Link<SpellMC> spell = SpellMC::cast(clip.name.text(), Battle::players[0]);
      std::pair<double, int> own;
      Canvas before = seen(1);
      for (int frame = 1; frame < clip.frames && spell; ++frame) {
        tick();
        while (Battle::menu->speaking()) Battle::menu->nextText();
        if (frame % 4) continue;
        seen(1);  // draws what is new
        double took = 1;
        for (int again = 0; again < 6 && took > own.first; ++again) {  // the best of several: others run, too
          screen.render(before);
          const double begun = busySeconds();
          screen.render(seen(1));
          took = std::min(took, busySeconds() - begun);
        }
        own = std::max(own, {took, frame});
        before = seen(1);
      }
      if (spell) spell->k();
      worst = std::max(worst, own.first);
      if (own.first > 0.005)
        std::printf("  %s, frame %d: %.1f ms\n", clip.name.text().data(), own.second, own.first * 1000);
    }
    state.SetIterationTime(worst);
  }
}
BENCHMARK(slowest)
    ->Name("the slowest frame of any effect")
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(1);

// Battles without a window: a second of them should take less than a thousandth of it.
void headless(benchmark::State& state) {
  begin();
  pilot::Pilot player;
  player.run("auto on");
  for (auto _ : state) {
    for (Player* hero : Game::party) hero->setHPMP();  // a defeat would lead back to the title
    if (Game::mode != Game::BATTLE)
      player.run("battle SlimeGreenBig:20 BatBlood:20 ElementalFire:20 ClayRed:20 | DragonRed:20 WaspRed:20");
    pilot::tick(ticksPerSecond);
  }
}
BENCHMARK(headless)->Name("a second of battle, unseen")->Unit(benchmark::kMillisecond);

// What a painter thread does before a figure can be shown.
void figure(benchmark::State& state) {
  double scale = 0.72;
  for (auto _ : state) anim::Figure::hero("Zari").wear("armour", "armour-m 4").prepare(scale += 1e-4, 1);
}
BENCHMARK(figure)->Name("drawing a figure")->Unit(benchmark::kMillisecond);

void place(benchmark::State& state) {
  double scale = 1;
  for (auto _ : state) {
    scale += 1e-4;
    for (auto layer : {"sky", "land", "front"}) backdrop(13, layer).at(scale);
  }
}
BENCHMARK(place)->Name("drawing a battle background")->Unit(benchmark::kMillisecond);

// Out of the battle, and onto this screen.
void enter(const std::string& screen) {
  begin();
  if (Battle::stage) Battle::teardown();
  Debug::showCutscenes = false;
  Options::keyboard = true;
  pilot::Pilot().run("map " + screen);
}

// A busy screen, somebody walking.
void field(benchmark::State& state) {
  enter("32 5 7");
  Screen screen(1000, 560);
  for (int i = 0; i < 40; ++i) {
    tick();
    screen.render(seen(1));
  }
  input({Input::keyDown, {}, "right"});
  for (auto _ : state) {
    tick();
    if (Game::maps->player->cell.x > 9) Game::maps->player->cell.x = 5;
    screen.render(seen(1));
  }
  input({Input::keyUp, {}, "right"});
  tick();
}
BENCHMARK(field)->Name("field frame")->Unit(benchmark::kMillisecond);

// The tick that takes in a new screen, and its first frame.
void change(benchmark::State& state) {
  enter("13 12 4");
  Screen screen(1000, 560);
  for (bool right = true; auto _ : state) {
    state.PauseTiming();
    for (int i = 0; i < 30; ++i) {
      tick();
      screen.render(seen(1));
    }
    finishDrawing();
    input({Input::keyDown, {}, right ? "right" : "left"});
    while (Game::maps->fader->frame() != (right ? 43 : 55)) {
      tick();
      screen.render(seen(1));
    }
    input({Input::keyUp, {}, right ? "right" : "left"});
    right = !right;
    state.ResumeTiming();
    tick();
    screen.render(seen(1));
  }
}
BENCHMARK(change)->Name("changing screens")->Unit(benchmark::kMillisecond);

void paint(benchmark::State& state) {
  double scale = 1;
  for (auto _ : state) ScreenArt(*Screens::find(31)).prepare(scale += 1e-4);
}
BENCHMARK(paint)->Name("painting a screen")->Unit(benchmark::kMillisecond);

void words(benchmark::State& state) {
  int number = 0;
  for (auto _ : state) {
    Canvas canvas;
    drawText(canvas, "妈妈说，枕头底下放个松饼就能睡着。" + std::to_string(++number), {.size = 17, .width = 480});
  }
}
BENCHMARK(words)->Name("writing a line")->Unit(benchmark::kMillisecond);

// What a save takes from its tick; the disk is written on a thread of its own.
void save(benchmark::State& state) {
  begin();
  Options::enableStores = false;
  for (auto _ : state) SaveData::saveGame("file1");
}
BENCHMARK(save)->Name("save")->Unit(benchmark::kMillisecond);

}  // namespace

int main(int count, char** words) {
  static const pilot::TemporaryProfile profile;
  benchmark::Initialize(&count, words);
  // Names and milliseconds, nothing else.
  struct Lines : benchmark::BenchmarkReporter {
    bool ReportContext(const Context&) override { return true; }
    void ReportRuns(const std::vector<Run>& runs) override {
      for (const Run& run : runs)
        std::printf("%-34s %8.4f ms\n", run.run_name.function_name.c_str(),
                    run.run_name.time_type.empty() ? run.GetAdjustedCPUTime() : run.GetAdjustedRealTime());
    }
  } lines;
  benchmark::RunSpecifiedBenchmarks(&lines);
}
