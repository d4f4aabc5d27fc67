#include "interface/title_picture.h"

#include "anim/scenery.h"
#include "data/texts.h"
#include "interface/panels.h"
#include "stage/stage.h"
#include "state/progress.h"

using stage::Clip;

namespace title {
namespace {

class Valley : public Clip {
 public:
  explicit Valley(double dim) : Clip("valley"), dim(dim) {
    moveTo(-stage::areaX, -stage::areaY);
    touchable = false;
  }
  void draw(stage::Canvas& canvas) const override {
    if (!Scenery::update(scenery, "places/title/background.svg", canvas)) return;
    scenery->draw(canvas);
    static constexpr std::pair<std::uint32_t, double> light[] = {
        {0, 0}, {0xff8a4a, .25}, {0x7a4ad0, .3}, {0xd03a5a, .3}, {0x1a2060, .45}};
    const stage::Box all{0, 0, stage::canvasWidth, stage::canvasHeight};
    if (auto [colour, share] = light[std::clamp(MainMenu::title, 1, 5) - 1]; share > 0)
      canvas.fill(all, stage::rgb(colour, share));
    if (dim > 0) canvas.fill(all, stage::rgb(0x1c1a38, dim));
  }

 private:
  const double dim;
  mutable std::shared_ptr<const Scenery> scenery;
};

class Logo : public Clip {
 public:
  Logo() : Clip("logo") { touchable = false; }
  void draw(stage::Canvas& canvas) const override {
    static const stage::Picture logo("places/title/logo.svg");
    canvas.picture(logo, stage::Matrix::at(150 - stage::areaX, 58 - stage::areaY, 0.865, 0.865));
  }
};

class AgeBadge : public Clip {
 public:
  explicit AgeBadge(stage::Point at) : Clip("age") {
    moveTo(at.x, at.y);
    hitBox = {0, 0, 44, 43};
  }
  void draw(stage::Canvas& canvas) const override {
    if (kit::pointed(*this)) kit::draw(canvas, "ring", hitBox);
    canvas.fill(hitBox, stage::rgb(0x14301c), 7);
    canvas.fill({2, 2, 40, 39}, stage::rgb(0xf4fff0), 6);
    canvas.fill({4, 4, 36, 35}, stage::rgb(0x3c8f48), 5);
    auto style = kit::number(15);
    style.align = stage::TextStyle::centre;
    style.outline = stage::rgb(0x14301c);
    kit::write(canvas, 22, 4, "12+", style);
    style.size = 10;
    style.outlineWidth = 0;
    kit::writeIn(canvas, {4, 21, 36, 16}, text("title.age"), style);
  }
};

}  // namespace

void valley(Clip& page, double dim) { page.make<Valley>(dim); }
void logo(Clip& page) { page.make<Logo>(); }
Clip& ageBadge(Clip& page, stage::Point at) { return page.make<AgeBadge>(at); }

}  // namespace title
