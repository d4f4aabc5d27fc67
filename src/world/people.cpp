// Townsfolk, shop counters, signs, and cells that start a scene.
#include <algorithm>
#include <cmath>

#include "battle/player.h"
#include "stage/chance.h"
#include "stage/stage.h"
#include "state/game.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/npcs.h"
#include "world/things.h"

Townsperson::Townsperson(Maps& maps, const MapScreen::Thing& plan)
    : Creature(maps, plan), npc(NPCs::find(plan.word(0))), start(stage::looks.below(300)) {
  turn(plan.words.size() > 1 ? std::string(plan.word(1)) : DOWN);
}

void Townsperson::turn(const std::string& side) {
  if (npc) figure = look(npc->key, side);
}

void Townsperson::place() {
  if (!npc) return;
  tile(PERSON);
  sign = npc->sign();
}

void Townsperson::talk(MapPlayer& hero) {
  if (!npc) return;
  turn(opposite(hero.facing));
  maps.menu.talkTo(*npc);
  maps.updateNPCs();
}

void Townsperson::draw(stage::Canvas& canvas) const {
  if (!figure) return;
  drawFigure(canvas, start);
  if (sign.empty()) return;
  canvas.push(stage::Matrix::at(14, -62 + std::sin(double(stage::ticks() + start) / 7) * 1.5, 0.9, 0.9));
  drawBubble(canvas, {}, sign);
  canvas.pop();
}

void ShopCounter::use(MapPlayer& hero) {
  maps.interact.clear();
  hero.gesture();
  // The person nearest behind the counter keeps the shop; some counters are two cells long.
  const MapScreen::Thing* keeper = nullptr;
  auto far = [&](const MapScreen::Thing& one) { return std::abs(one.cell.x - cell.x); };
  for (auto& one : maps.screen->things)
    if (one.kind == "npc" && one.cell.y == cell.y - 1 && far(one) < 2 && (!keeper || far(one) < far(*keeper)))
      keeper = &one;
  maps.menu.showShop(std::string(plan.word(0)), keeper ? std::string(keeper->word(0)) : "");
}

// Works out where a press selects the sign: the board stands in the cell behind the one where it is read. A landmark
// counts by its cells, since its picture may include a glow.
Sign::Sign(Maps& maps, const MapScreen::Thing& plan) : MapThing(maps, plan), face(plan.says("face")) {
  const Cell there = face ? cell : cell + stepTo(UP);
  const auto landmark = maps.screen->landmarks.find(maps.screen->at(there));
  const bool isBoard = landmark == maps.screen->landmarks.end();
  if (isBoard && maps.screen->at(there) != 'S') return;
  const auto cells = isBoard ? std::vector{there} : maps.screen->landmark(there);
  const stage::Point foot = footOf(cells);
  const int left = std::min_element(cells.begin(), cells.end())->x * CELL_WIDTH;
  const double top = Theme::find(maps.screen->theme).picture(isBoard ? "sign" : landmark->second).box().y;
  board = {left - x, foot.y + top - y, 2 * (foot.x - left), CELL_HEIGHT - FOOT - top};
}

void Sign::talk(MapPlayer&) {
  auto& pages = Dialogue::sign(plan.word(0));
  const int leader = Game::party.front()->playerNo;
  const Page& page = pages.size() > 1 ? pages[std::min(std::size_t(leader - 1), pages.size() - 1)] : pages.front();
  maps.menu.dropPages();
  maps.menu.showText(page.text, page.emotion);
}

SceneSpot::SceneSpot(Maps& maps, const MapScreen::Thing& plan, const MapScreen::Scene& scene)
    : MapThing(maps, plan), scene(scene) {}

void SceneSpot::place() {
  if (scene.gate.opens() && maps.tileAt(cell) == FREE) tile(SCENE_SPOT);
}

void SceneSpot::arrive(MapPlayer&) {
  // Asked at each step: what it needs may lie on this screen.
  if (!scene.gate.opens() || !maps.holds(plan.when)) return;
  int& seen = Maps::sceneData[maps.screenNo()][scene.id];
  if (seen) return;
  seen = Maps::DONE;
  maps.menu.playScene(Dialogue::scene(scene.dialogue));
}
