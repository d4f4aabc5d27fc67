#include <gtest/gtest.h>

#include "anim/antics.h"
#include "anim/backdrop.h"
#include "anim/figure.h"
#include "anim/icon_art.h"
#include "anim/poses.h"
#include "data/foe_kinds.h"
#include "data/reader.h"
#include "stage/content.h"

namespace {

using anim::Figure;

Figure drawnIn(const std::string& folder, const std::string& name, int variant) {
  if (folder == "foes") return Figure::foe(name, variant);
  if (folder == "heroes") return Figure::hero(name, variant == 2);
  if (folder == "summons") return Figure::summon(name, variant);
  return Figure::animal(name, variant);
}

// A missing shape, gradient, motion or face would be logged, and so fail the test.
TEST(Figures, allCanBeDrawn) {
  std::vector<Figure> all;
  for (std::string folder : {"foes", "heroes", "animals", "summons"})
    for (auto& file : stage::contentIn("figures/" + folder + "/")) {
      std::string name = file.substr(0, file.size() - 4);
      if (name == "GodA" || name == "GodB") continue;  // put together from riders, machines and tails
      for (int variant : {1, 2}) all.push_back(drawnIn(folder, name, variant));
    }
  for (auto& row : data::Table("figures/pieces/pieces.tsv")) {
    std::string look = std::string(row.key().text) + ' ' + std::string(row.at(1).text);
    for (auto side : {"", "right", "down", "up"}) all.push_back(Figure::hero("Zari").wear("it", look).seenFrom(side));
  }
  for (auto& row : data::Table("figures/people/people.tsv"))
    for (auto side : {"left", "down", "up"}) all.push_back(Figure::person(std::string(row.key().text)).seenFrom(side));
  for (int mood = 1; mood <= 30; ++mood) all.push_back(Figure::hero("Vuza").mood(mood).headOnly());
  for (auto& figure : all) {
    EXPECT_TRUE(figure);
    for (auto& pose : anim::poseNames()) EXPECT_FALSE(figure.svg({pose, 0.4}, "x").empty());
  }
}

// The bestiary, the map and the portraits show foes as they come to a battle.
TEST(Figures, haveWhatBelongsToThem) {
  using Piece = std::pair<const char*, const char*>;
  for (auto [foe, slot] : {Piece{"Cat", "toy"}, {"Cat", "shield"}, {"Fort", "cat"}, {"Golem3", "gem"}})
    EXPECT_NE(Figure::foe(foe).svg({}, ""), Figure::foe(foe).wear(slot, "").svg({}, "")) << foe << ' ' << slot;
  for (auto machine : {"Creator", "Destroyer"})
    EXPECT_NE(Figure::foe(machine).svg({}, "").find("rider_"), std::string::npos);
}

TEST(Figures, keepTheirFaceWhileTheyAreCarriedOffAndBack) {
  const Figure zari = Figure::hero("Zari");
  anim::Antics antics;
  anim::Pose pose;
  auto seenIn = [&](const char* motion) { return antics.dress(zari, {"Zari", motion}, pose).svg({}, ""); };
  for (int falls = 0; falls < 10; ++falls) {  // each time with a face drawn at random
    const std::string fallen = seenIn("die");
    EXPECT_TRUE(seenIn("dragout") == fallen);
    EXPECT_TRUE(seenIn("dragin") == fallen);
  }
}

TEST(Icons, allCanBeDrawn) {
  for (auto& row : data::Table("icons/icons.tsv"))
    EXPECT_FALSE(anim::mark(row.key().text).box().empty()) << row.key().text;
}

// The dark doubles' food is told by the numbers of its icons.
TEST(Icons, existForWhatFoesEat) {
  int meals = 0;
  for (const FoeKind& kind : Foes::kinds())
    for (const Step& step : kind.turn) {
      if (step.op != Op::set || step.ask.fact != Fact::itemIcon) continue;
      const auto& icons = step.values[0];
      for (int i = 0; i < std::max<int>(1, icons.draws); ++i, ++meals)
        EXPECT_TRUE(anim::hasMark(std::to_string(int(icons.terms[0].number) + i))) << kind.name.text();
    }
  EXPECT_GT(meals, 0);
}

// Every layer of every background of a battle.
TEST(Backdrops, allCanBeDrawn) {
  for (int number = 1; number <= 43; ++number)
    for (auto layer : {"sky", "land", "front"}) EXPECT_TRUE(backdrop(number, layer)) << number << ' ' << layer;
}

// Nothing jumps when a motion begins or ends: both lie close to the idle motion.
TEST(Figures, moveSmoothly) {
  auto steps = [&](const Figure& figure, double frame, const anim::Pose& pose) {
    stage::Canvas canvas;
    figure.draw(canvas, frame, pose);
    return canvas.steps();
  };
  for (auto name : {"Bat", "Slime", "Dragon"}) {
    Figure foe = Figure::foe(name);
    auto idle = steps(foe, 20, {}), begun = steps(foe, 20, {"defend", 0.0001}),
         ended = steps(foe, 20, {"defend", 0.9999});
    ASSERT_EQ(idle.size(), begun.size());
    for (size_t i = 0; i < idle.size(); ++i)
      for (auto* other : {&begun[i], &ended[i]}) {
        EXPECT_NEAR(idle[i].place.e, other->place.e, 0.6) << name;
        EXPECT_NEAR(idle[i].place.f, other->place.f, 0.6) << name;
      }
  }
}

// The praetorian's dish sways with its body, while the legs and the shadow stand still.
TEST(Figures, partsMoveOnlyWithWhatTheySitOn) {
  auto steps = [](double frame) {
    stage::Canvas canvas;
    Figure::foe("Prae", 1).draw(canvas, frame);
    return canvas.steps();
  };
  auto before = steps(10), after = steps(20);
  ASSERT_EQ(before.size(), after.size());
  int still = 0;
  for (size_t i = 0; i < before.size(); ++i)
    still += before[i].place.b == after[i].place.b && before[i].place.d == after[i].place.d;
  EXPECT_EQ(still, 2) << "shadow and legs";
}

}  // namespace
