// The pages of the gallery and the credits. No button of the title leads to them: MainMenu::fadeTo() opens them. The
// gallery's rooms stay closed until the game was finished.
#include <array>

#include "anim/figure.h"
#include "anim/story_picture.h"
#include "data/foe_kinds.h"
#include "data/texts.h"
#include "services/links.h"
#include "shell/title.h"
#include "stage/content.h"
#include "state/bgm.h"
#include "state/medals.h"

using stage::Canvas;
using stage::Clip;

namespace title {
namespace {

// Pictures that one leafs through; behind the last comes the first. Each is drawn when it is looked at.
class Album : public Clip {
 public:
  using Draw = std::function<void(Canvas&, int number)>;
  Album(std::string name, int count, Draw drawPicture)
      : Clip(std::move(name)), count(count), drawPicture(std::move(drawPicture)) {
    frames = 10;
    stop();
    at(5, [this] { number = (number + step + this->count) % this->count; });
    at(10, [this] { go(1, false); });
  }
  void turn(int by) {
    if (frame() != 1) return;
    step = by;
    go(2);
  }
  void draw(Canvas& canvas) const override {
    canvas.pushClip({0, 20, 700, 400});
    drawPicture(canvas, number);
    const double away = frame() <= 5 ? (frame() - 1) / 4.0 : (10 - frame()) / 5.0;
    if (away > 0) canvas.fill({0, 20, 700, 400}, stage::rgb(0x14122c, away));
    canvas.pop();
    auto style = kit::heading(18);
    style.align = stage::TextStyle::centre;
    kit::write(canvas, 350, 432, std::to_string(number + 1) + "/" + std::to_string(count), style);
  }

 private:
  const int count;
  Draw drawPicture;
  int number = 0, step = 1;
};

void album(Clip& page, const char* caption, int count, Album::Draw draw) {
  panel(page, {130, 30, 740, 510}, caption, MainMenu::GALLERY);
  auto& pictures = page.make<Album>("album", count, std::move(draw));
  button(page, "b1", {560, 490, 130, 36}, "<", "blue", nullptr, [&pictures] { pictures.turn(-1); });
  button(page, "b2", {710, 490, 130, 36}, ">", "blue", nullptr, [&pictures] { pictures.turn(1); });
}

void paper(Canvas& canvas) { canvas.fill({0, 20, 700, 400}, stage::rgb(0xf6ead0)); }

void stand(Canvas& canvas, const anim::Figure& figure, double x, double y, double size, const anim::Pose& pose = {}) {
  double fits = std::min(size, 250 / std::max(60.0, figure.headHeight()) * size);
  canvas.push(stage::Matrix::at(x, y, fits, fits));
  figure.draw(canvas, 0, pose);
  canvas.pop();
}

// A foe as concept art: a pencil sketch, the finished figure, and other kinds with the same body.
void drawConcept(Canvas& canvas, int number) {
  paper(canvas);
  // 33 kinds, spread evenly over the bestiary.
  auto& kinds = Foes::FOES;
  const FoeKind& kind = *kinds[std::size_t(number) * kinds.size() / 33];
  auto look = [](const FoeKind& one) {
    return anim::Figure::foe(std::string(one.clip ? one.clip->name.text() : "Slime"), one.firstVariant);
  };
  for (int line = 0; line < 13; ++line) canvas.fill({0, 46.0 + 30 * line, 700, 1}, stage::rgb(0xb8a890, 0.35));
  stand(canvas, look(kind).dye(stage::rgb(0xe4d4b8), 0.8), 150, 376, 0.95, {"strike", 0.4});
  stand(canvas, look(kind), 372, 384, 1.1);
  double down = 128;
  for (const FoeKind* other : kinds)
    if (other != &kind && other->clip == kind.clip && down < 400) {
      stand(canvas, look(*other), 610, down, 0.45);
      down += 88;
    }
  kit::write(canvas, 24, 30, kind.fname[std::size_t(language())], kit::paper(24));
  auto style = kit::paper(15);
  style.width = 470;
  style.shrinkTo = 70;
  kit::write(canvas, 24, 66, kind.description[std::size_t(language())], style);
}

// Fan art: one to three heroes in front of a battle background.
void drawFanArt(Canvas& canvas, int number) {
  static constexpr const char* heroes[] = {"Vuza", "Zari", "Duzeror", "Zeviz"};
  canvas.picture(stage::Picture("places/backgrounds/" + std::to_string(1 + number * 3 % 43) + ".svg"),
                 stage::Matrix::at(-150, -60));
  for (int i = 0; i <= number % 3; ++i) {
    auto hero = anim::Figure::hero(heroes[(number + i) % 4]);
    bool man = (number + i) % 4 % 2;
    hero.wear("armour", (man ? "armour-m " : "armour-f ") + std::to_string(3 + number % 14));
    hero.mood(1 + (number * 5 + i * 7) % 24);
    stand(canvas, hero, 350 + (i - number % 3 / 2.0) * 170, 390, 1.1);
  }
}

}  // namespace

void gallery(Clip& page) {
  auto& ground = panel(page, {300, 90, 400, 370}, "title.gallery");
  static const std::array<std::pair<const char*, std::string>, 4> rooms{{{"title.music", MainMenu::MUSIC},
                                                                         {"title.concepts", MainMenu::CONCEPTS},
                                                                         {"title.fanart", MainMenu::FANART},
                                                                         {"title.cutscenes", MainMenu::CUTSCENES}}};
  static constexpr const char *names[] = {"b1", "b2", "b3", "b4"}, *tones[] = {"gold", "blue", "violet", "teal"};
  for (std::size_t i = 0; i < rooms.size(); ++i)
    button(page, names[i], {380, 130.0 + 62 * double(i), 240, 46}, text(rooms[i].first), tones[i], nullptr,
           [to = rooms[i].second] { MainMenu::fadeTo(to); })
        .enabled = MainMenu::gallery;
  if (MainMenu::gallery) return;
  auto style = kit::caption(14);
  style.align = stage::TextStyle::right;
  auto& lock = ground.make<kit::Label>(text("title.galleryLocked"), style, "lock");
  lock.moveTo(380, 326);
}

void music(Clip& page) {
  using namespace BGM;
  static const std::array<std::string, 23> tunes{
      NOSTALGIA,     WESHDOOR_CONCERT,  CRYSTALIS_FANTASIA,  FIRST_SNOW,       BLOODY_BLOODLUST, DERELICT_FACTORY,
      FAERIE_BREEZE, DUSTBLOWN_TRAVELS, OUTSIDE_BATTLEMENTS, VAN_AL_TAG_SHORT, VAN_AL_TAG_LONG,  ELFIN,
      THE_ABANDONED, BLEEDING_FIGHT,    INTO_COMBAT,         FALLEN_BLOOD,     ESTAVIUS_PIANO,   GLITCH_THEME,
      BATTLE_AREA,   DARK_PLAYERS,      MEGA_BOSS_THEME,     TRAILER_THEME,    NOSTALGIA_PIANO};
  panel(page, {140, 30, 720, 500}, "title.music", MainMenu::GALLERY);
  for (std::size_t i = 0; i < tunes.size(); ++i) {
    auto& made = button(page, "", {160 + 228.0 * double(i % 3), 62 + 50.0 * double(i / 3), 222, 40},
                        text("tune." + tunes[i]), "blue", nullptr, {});
    made.name = "m" + std::to_string(i + 1);
    made.textSize = 15;
    made.onUse = [&page, &made, &tune = tunes[i]] {
      BGM::play(tune);
      for (auto& other : page.children())
        if (auto* one = dynamic_cast<kit::Button*>(other.get()); one && one->tone == "gold") one->tone = "blue";
      made.tone = "gold";
    };
  }
  button(page, "ad1", {430, 480, 200, 36}, text("credits.composerBlog"), "violet", nullptr, [] {
    Links::open("composerSocialPage");
  }).textSize = 15;
  button(page, "ad2", {642, 480, 200, 36}, text("credits.soundtrack"), "violet", nullptr, [] {
    Links::open("soundtrackPost");
  }).textSize = 15;
}

void credits(Clip& page) {
  auto& ground = panel(page, {180, 30, 640, 500}, "title.credits");
  static constexpr std::pair<const char*, const char*> lines[] = {
      {"credits.made", nullptr},
      {"credits.letters", "Noto Sans CJK"},
      {"credits.instruments", "TimGM6mb, FluidSynth"},
      {"credits.tools", "SDL, Cairo, librsvg, Pango, GLib, libsoup, nlohmann-json"}};
  double down = 34;
  auto write = [&](const std::string& words, stage::TextStyle style, double after) {
    style.align = stage::TextStyle::centre;
    auto& label = ground.make<kit::Label>(words, style);
    label.moveTo(320, down);
    down += after;
  };
  for (auto& [key, name] : lines) {
    write(text(key), kit::caption(14), 20);
    write(name ? name : text("splash.maker"), name ? kit::body(17) : kit::heading(22), 44);
  }
  write(text("credits.thanks"), kit::body(18), 0);
  static const std::array<std::tuple<const char*, const char*, const char*>, 6> links{
      {{"link1", "credits.site", "mysite"},
       {"link2", "credits.blog", "makerMicroblog"},
       {"link3", "credits.art", "makerArtGallery"},
       {"link4", "credits.composer", "composerSite"},
       {"link5", "credits.composerBlog", "composerMicroblog"},
       {"link6", "credits.soundtrack", "composerMusicStore"}}};
  for (std::size_t i = 0; i < links.size(); ++i) {
    auto& [name, caption, where] = links[i];
    button(page, name, {204 + 200.0 * double(i % 3), 382 + 44.0 * double(i / 3), 192, 36}, text(caption), "violet",
           nullptr, [where = where] { Links::open(where); })
        .textSize = 15;
  }
}

void concepts(Clip& page) { album(page, "title.concepts", 33, drawConcept); }

void fanArt(Clip& page) {
  Medals::unlock("art");
  album(page, "title.fanart", 56, drawFanArt);
}

void cutscenes(Clip& page) {
  int count = 0;
  while (stage::hasContent("figures/pictures/" + std::to_string(count + 1) + ".svg")) ++count;
  album(page, "title.cutscenes", count,
        [](Canvas& canvas, int number) { canvas.picture(anim::storyPicture(number + 1), stage::Matrix::at(0, 20)); });
}

}  // namespace title
