/*
 * Fills the title page and supplies button() and panel(), from which side pages are built too.
 * titlePage() puts scenery, heroes, logo and buttons on an empty page, and lets the presence of a
 * save decide which of the two upper buttons is large and golden. The buttons' callbacks outlive
 * the function that makes them, so they hold copies of what they need. Beginning paints nothing:
 * its draw() notes the current scale, and its last frame has the first pictures made at that
 * scale.
 */
#include "shell/title.h"

#include <utility>

#include "anim/figure.h"
#include "anim/icon_art.h"
#include "anim/story_picture.h"
#include "data/constants.h"
#include "data/texts.h"
#include "interface/question.h"
#include "save/save_data.h"
#include "services/facade.h"
#include "services/settings.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "state/bgm.h"
#include "state/options.h"
#include "state/wrapper.h"
#include "world/maps.h"

using stage::Box;
using stage::Clip;

namespace title {
namespace {

constexpr const char* shownVersion = "2.0";

// The four heroes and a slime.
class Party : public Clip {
 public:
  Party() : Clip("party") {
    using anim::Figure;
    // Places are on the canvas, since the clip is moved back by the game area's corner. The list
    // is also the drawing order: the slime comes last and covers what it overlaps.
    figures = {{Figure::hero("Zeviz").wear("armour", "armour-m 10"), {86, 452}, 0.92},
               {Figure::hero("Duzeror").wear("armour", "armour-f 12").wear("weapon", "staff 4"), {190, 446}, 0.92},
               {Figure::hero("Zari").wear("armour", "armour-m 14").wear("weapon", "sword 7"), {270, 506}, 1.1},
               {Figure::hero("Vuza").wear("armour", "armour-f 4").wear("weapon", "bow 2"), {140, 520}, 1.02},
               {Figure::foe("Slime", 1), {392, 530}, 0.5}};
    moveTo(-stage::areaX, -stage::areaY);
    touchable = false;
  }
  void draw(stage::Canvas& canvas) const override {
    int start = 0;
    for (auto& [figure, at, size] : figures) {
      canvas.push(stage::Matrix::at(at.x, at.y, size, size));
      figure.draw(canvas, double(stage::ticks() + 37 * start++));
      canvas.pop();
    }
  }

 private:
  struct One {
    anim::Figure figure;
    stage::Point at;
    double size;
  };
  std::vector<One> figures;
};

// Draws on worker threads what a new game shows first, so that it begins at once. Keeps it while the title is shown.
class Beginning : public Clip {
 public:
  explicit Beginning(const MapScreen& first) : Clip("beginning"), first(first) {
    frames = 15;
    at(15, [this] {
      // Before the first draw both scales are 0, so nothing starts. Later the work is done once
      // per change of scale: a resized window has the pictures made again.
      if (std::exchange(drawnScale, scale) == scale) return;
      Maps::drawAhead(this->first, scale);
      // The scale is copied into the work, because draw() may change the member while another
      // thread runs it.
      stage::drawAhead([story = anim::storyPicture(1), scale = scale] { story.at(scale); });
    });
  }
  void draw(stage::Canvas& canvas) const override { scale = canvas.drawnScale(); }

 private:
  const ScreenLook first;
  mutable double scale = 0;  // of the last frame: the player may resize the window
  double drawnScale = 0;
};

}  // namespace

void titlePage(Clip& page) {
  BGM::play(BGM::ESTAVIUS_PIANO);
  Options::clearCheats();
  valley(page);
  page.make<Party>();
  // Without a first screen there is nothing to prepare, and the page does without this clip.
  if (auto* first = Screens::find(Screens::at({Constants::MAP_X, Constants::MAP_Y}))) page.make<Beginning>(*first);
  logo(page);
  auto style = kit::heading(20);
  style.colour = kit::text;
  style.align = stage::TextStyle::centre;
  auto& claim = page.make<kit::Label>(text("title.claim"), style, "claim");
  claim.moveTo(425 - stage::areaX, 158 - stage::areaY);

  auto to = [](const std::string& where) { return [where] { MainMenu::fadeTo(where); }; };
  // The large golden button is what the player most likely wants: to go on, once there is a save.
  const bool goesOn = SaveData::anyFilled();
  // Both sizes are centred on x = 846: 751 + 95 and 741 + 105. The tops shift with the sizes to
  // keep a gap: 257 + 42 = 299 before 306 with a save, 252 + 52 = 304 before 315 without.
  const Box small{751, goesOn ? 257.0 : 315.0, 190, 42}, large{741, goesOn ? 306.0 : 252.0, 210, 52};
  auto& begin = button(page, "newGame", goesOn ? small : large, text("title.newGame"), goesOn ? "blue" : "gold",
                       "title.newGame", [] { MainMenu::begin(0); });
  auto& goOn = button(page, "continue", goesOn ? large : small, text("title.continue"), goesOn ? "gold" : "blue",
                      "strip.save", [] {
                        const bool ready = Options::enableStores || Wrapper::filesComplete;
                        MainMenu::fadeTo(ready ? MainMenu::CONTINUE : MainMenu::LOADING);
                      });
  (goesOn ? goOn : begin).textSize = 21;
  button(page, "medals", {751, 369, 190, 42}, text("title.medals"), "violet", "strip.medals", to(MainMenu::MEDALS));
  button(page, "options", {751, 423, 190, 42}, text("title.options"), "teal", "strip.options", to(MainMenu::OPTIONS));
  button(page, "exit", {751, 477, 190, 42}, text("title.exit"), "red", "strip.quit", [] { Options::exitGame(); });
  sequel(page);
  ageBadge(page, {945 - stage::areaX, 505 - stage::areaY}).onClick = VerifyTool::showAgeTip;

  auto tiny = kit::number(13);
  tiny.align = stage::TextStyle::centre;
  auto& version = page.make<kit::Label>(text("title.version") + ' ' + shownVersion, tiny, "version");
  version.moveTo(500 - stage::areaX, 534 - stage::areaY);
  if (stage::takeBroken("VDR4misc")) Question::tell(page, text("title.medalsUnreadable"));
}

void sequel(Clip& page) {
  if (Settings::value("store").empty()) return;  // nobody sells it yet
  button(page, "sequel", {19, 502, 126, 41}, text("title.sequel"), "violet", "strip.goals", [] {
    VerifyTool::subscribeVDR5();
  }).textSize = 14;
}

// Makes the button as a part of `page` and returns it, so that callers can adjust it, as with
// textSize. `mark` may be null: then there is no icon.
kit::Button& button(Clip& page, const char* name, const Box& box, const std::string& caption, const char* tone,
                    const char* mark, std::function<void()> use) {
  auto& made = page.make<kit::Button>(box.width, box.height, caption, tone);
  made.name = name;
  made.moveTo(box.x - stage::areaX, box.y - stage::areaY);
  made.textSize = 18;
  if (mark) {
    made.icon = anim::mark(mark);
    made.iconSize = box.height * 0.66;
  }
  made.onUse = std::move(use);
  return made;
}

// "Back" is put on the page and not into the panel, so its box counts from the canvas as well: for
// a panel at y = 48 with height 456 its top is 48 + 456 - 50 = 454.
kit::Panel& panel(Clip& page, const Box& box, const char* caption, const std::string& back) {
  valley(page, 0.45);
  auto& made =
      page.make<kit::Panel>(Box{box.x - stage::areaX, box.y - stage::areaY, box.width, box.height}, text(caption));
  button(page, "back", {box.x + 20, box.y + box.height - 50, 130, 36}, text("word.back"), "red", nullptr, [back] {
    MainMenu::fadeTo(back);
  }).textSize = 16;
  return made;
}

}  // namespace title
