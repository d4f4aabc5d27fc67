#include "battle/ui/speech_box.h"

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "interface/panels.h"
#include "interface/thing.h"
#include "stage/stage.h"

namespace {

constexpr stage::Box area{60, -14, 580, 104};

const Player* heroCalled(std::string_view name) {
  for (const Player* hero : Players::PLAYERS)
    if (hero && hero->graphicType == name) return hero;
  return nullptr;
}

// Foes are told by their English name. Whoever of that name fights speaks; else any of that name, as he looks at home.
const Foe* foeCalled(std::string_view name) {
  for (const Foe* foe : Battle::foes)
    if (foe && foe->kind.fname[ENGLISH] == name) return foe;
  return nullptr;
}
const FoeKind* kindCalled(std::string_view name) {
  for (const FoeKind& kind : Foes::kinds())
    if (kind.fname[ENGLISH] == name) return &kind;
  return nullptr;
}

}  // namespace

SpeechBox::SpeechBox() : Popup("speechBox") {
  auto& cancel = make<stage::Clip>("cancel");
  cancel.hitBox = area;
  cancel.onClick = [this] { nextText(); };
}

void SpeechBox::say(const std::string& words, const std::string& speaker) {
  Line line{words, "", {}, false};
  const Player* hero = nullptr;
  const Foe* foe = nullptr;
  const FoeKind* kind = nullptr;
  auto colon = speaker.find(':');
  const std::string who = speaker.substr(0, colon), which = colon == std::string::npos ? "" : speaker.substr(colon + 1);
  if (who == "caster") {
    hero = which.empty() ? Battle::currentPlayer : heroCalled(which);
  } else if (who == "victim") {
    if (Battle::selectedTarget && Battle::selectedTarget->isPlayer) hero = static_cast<Player*>(Battle::selectedTarget);
  } else if (who == "foe") {
    foe = which.empty() ? Battle::currentFoe : foeCalled(which);
    if (!foe) kind = kindCalled(which);
  } else if (!(hero = heroCalled(who))) {
    foe = foeCalled(who);
    if (!foe) kind = kindCalled(who);
  }
  if (hero) {
    line.figure = anim::Figure::hero(hero->graphicType);
    line.name = nameOf(const_cast<Player*>(hero));
    line.hero = true;
  } else if (foe) {
    line.figure = anim::Figure::foe(foe->graphicType, foe->monster);
    line.name = nameOf(const_cast<Foe*>(foe));
  } else if (kind && kind->clip) {
    line.figure = anim::Figure::foe(std::string(kind->clip->name.text()), kind->firstVariant);
    line.name = nameOf(kind);
  } else if (who == "bunny") {
    line.figure = anim::Figure::animal("Bunny");
  }
  lines.push_back(std::move(line));
  if (lines.size() == 1) open();
}

void SpeechBox::nextText() {
  if (lines.empty()) return;
  lines.pop_front();
  if (!lines.empty()) return open();
  close();
  if (Battle::stage) Battle::stage->checkBusy();
}

void SpeechBox::clear() {
  lines.clear();
  close();
}

void SpeechBox::draw(stage::Canvas& canvas) const {
  if (lines.empty()) return;
  const Line& line = lines.front();
  kit::draw(canvas, "paper", area);
  double left = area.x + 24;
  if (line.figure) {
    const double size = 78, x = area.x + 14, y = area.y + 13;
    kit::draw(canvas, "portrait", {x, y, size, size});
    if (line.hero) {  // hair may rise over the frame
      canvas.push(stage::Matrix::at(x + 2, y + 1));
      line.figure.drawPortrait(canvas, size - 4);
      canvas.pop();
    } else {  // foes are shown whole
      stage::Box body = line.figure.box();
      double scale = std::min((size - 10) / std::max(1.0, body.width), (size - 10) / std::max(1.0, body.height));
      canvas.push(stage::Matrix::at(x + size / 2 - (body.x + body.width / 2) * scale,
                                    y + size / 2 - (body.y + body.height / 2) * scale, scale, scale));
      line.figure.draw(canvas, 0);
      canvas.pop();
    }
    left = x + size + 18;
  }
  if (!line.name.empty()) {
    stage::TextStyle style{.size = 15, .colour = stage::rgb(0x5a2c14), .align = stage::TextStyle::centre};
    double width = std::ceil(stage::measureText(line.name, style).width) + 30;
    kit::draw(canvas, "ribbon", {left + 16, area.y - 11, width, 25});
    kit::write(canvas, left + 16 + width / 2, area.y - 9, line.name, style);
  }
  auto style = kit::paper(17);
  style.lineHeight = 1.45;
  kit::writeIn(canvas, {left, area.y + 16, area.x + area.width - 44 - left, area.height - 30}, line.words, style);
  kit::draw(canvas, "next", area.x + area.width - 40, area.y + area.height - 30 + (stage::ticks() / 8 % 2 ? 2 : 0));
}
