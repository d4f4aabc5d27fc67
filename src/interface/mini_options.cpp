#include "interface/mini_options.h"

#include "anim/icon_art.h"
#include "interface/panels.h"
#include "stage/stage.h"
#include "state/options.h"

namespace {

class Switch : public stage::Clip {
 public:
  Switch(MiniOptions& all, const char* name, double x, void (*toggle)()) : Clip(name) {
    this->x = x;
    hitBox = {0, 0, 28, 25};
    onPress = [&all, toggle] {
      toggle();
      all.update();
      Options::save();
    };
  }
  void draw(stage::Canvas& canvas) const override {
    std::string_view look = "button";
    if (kit::pointed(*this)) look = stage::pressed() ? "button-pressed" : "button-over";
    kit::draw(canvas, look, hitBox, "violet");
  }
};

stage::Clip& lamp(stage::Clip& on, const char* name, const char* mark) {
  auto& picture = on.make<stage::Image>(anim::mark(mark), name);
  picture.moveTo(4.5, 1.5);
  picture.scaleX = picture.scaleY = 0.38;
  picture.touchable = false;
  return picture;
}

}  // namespace

MiniOptions::MiniOptions(bool fullscreen) : Clip("miniOptions") {
  frames = 2;  // runs update() in every tick, since options also change elsewhere
  iq = &lamp(make<Switch>(*this, "quality", 0, Options::toggleQuality), "iq", "button-quality");
  iso = &lamp(make<Switch>(*this, "sound", 31, Options::toggleSound), "iso", "button-sound");
  im = &lamp(make<Switch>(*this, "music", 62, Options::toggleMusic), "im", "button-music");
  if (fullscreen) lamp(make<Switch>(*this, "fullscreen", 93, Options::toggleFullscreen), "if", "button-fullscreen");
}

void MiniOptions::update() {
  iso->tint.alpha = Options::sound ? 1 : 0.3f;
  im->tint.alpha = Options::music ? 1 : 0.3f;
  iq->tint.alpha = 1;
  if (Options::quality == Options::MEDIUM) iq->tint.alpha = 0.7f;
  if (Options::quality == Options::LOW) iq->tint.alpha = 0.3f;
}
