/*
 * Draws the same crowded scene in different ways and compares the pixels: with one thread and with
 * eight, and on a screen that redraws only changes against one drawn anew. The scene depends on
 * nothing but its seed and the number of things moved, which is what makes such comparisons
 * possible. The tests of text measure boxes instead: shrinking into a given room, and where lines
 * break.
 */
#include "stage/canvas.h"

#include <gtest/gtest.h>

#include <random>

#include "stage/text.h"

namespace {

using namespace stage;

// Pictures, boxes, words and layers at random places: turned, tinted, clipped and transparent.
Canvas scene(unsigned seed, int moved) {
  std::mt19937 random(seed);
  // The generator gives 32 bits, so dividing by 2 to the power of 32 keeps the result below most.
  auto upTo = [&](double most) { return random() / 4294967296.0 * most; };
  static const Picture bat("figures/foes/Bat.svg"), background("places/title/background.svg");
  Canvas canvas;
  canvas.picture(background);
  for (int i = 0; i < 40; ++i) {
    double shift = i < moved ? upTo(30) : 0;
    std::mt19937 same(seed + unsigned(i));
    // Each thing starts from its own seed. Otherwise the extra number drawn for a shift would
    // change all that follows, and moving one thing would move the rest.
    random = same;
    bool layer = i % 5 == 0, cut = i % 3 == 0;
    if (layer) canvas.pushLayer(float(upTo(1) + shift * 0.01));
    canvas.push(Matrix::at(upTo(900) + shift, upTo(500), 0.3 + upTo(1), i % 4 ? 0.7 : -1, i % 2 ? upTo(360) : 0),
                {float(0.5 + upTo(0.5)), float(i % 7 ? 0 : upTo(1)), rgb(0xff8800)});
    if (cut) canvas.pushClip({-50, -100, 100, 80});
    static constexpr Blend blends[] = {Blend::normal, Blend::normal, Blend::multiply, Blend::add};
    canvas.picture(bat, blends[i % 4]);
    canvas.fill({-20, -20, 70, 30}, rgb(0x3388ff, 0.6), 9);
    drawText(canvas, "松饼 " + std::to_string(i), {.size = 20, .outline = rgb(0), .outlineWidth = 2});
    // Undone in the reverse order of the pushes: clip, matrix, layer.
    if (cut) canvas.pop();
    canvas.pop();
    if (layer) canvas.pop();
  }
  return canvas;
}

std::vector<std::uint32_t> pixels(const Screen& screen) {
  return {screen.pixels(), screen.pixels() + screen.width() * screen.height()};
}

TEST(Canvas, looksTheSameWithAnyNumberOfThreads) {
  std::vector<std::uint32_t> looks[2];
  for (int many : {0, 1}) {
    drawingThreads(many ? 8 : 1);
    Screen screen(1000, 560);
    screen.render(scene(3, 0));
    looks[many] = pixels(screen);
  }
  // Compared as a truth, so a failure doesn't print 560000 pixels.
  EXPECT_TRUE(looks[0] == looks[1]);
}

TEST(Canvas, drawsOnlyWhatChangedAndMissesNothing) {
  Screen kept(1000, 560);
  EXPECT_EQ(kept.render(scene(1, 0)).size(), 1u);
  EXPECT_TRUE(kept.render(scene(1, 0)).empty());
  // The count goes up and down: from 40 to 2, 38 things move back to their places.
  for (int moved : {1, 3, 12, 40, 2, 0}) {
    auto changes = kept.render(scene(1, moved));
    double area = 0;
    for (Box box : changes) area += box.width * box.height;
    // Only the first thing differs from the scene before, so less than a quarter of the screen may
    // be redrawn.
    if (moved == 1) {
      EXPECT_LT(area, 1000 * 560 / 4);
    }
    Screen anew(1000, 560);
    anew.render(scene(1, moved));
    EXPECT_TRUE(pixels(kept) == pixels(anew)) << moved << " things moved";
  }
}

TEST(Text, fitsInEveryLanguage) {
  const char* words[] = {"升级装备需要更多材料",
                         "Upgrading equipment needs more materials",
                         "Mejorar el equipo requiere más materiales",
                         "Melhorar o equipamento exige mais materiais",
                         "Ausrüstungsverbesserungen brauchen Materialien",
                         "Améliorer l'équipement demande des matériaux"};
  for (std::string text : words)
    for (Box room : {Box{0, 0, 88, 35}, Box{0, 0, 160, 20}, Box{0, 0, 300, 60}}) {
      TextStyle style{.size = 15, .width = room.width, .shrinkTo = room.height};
      Box box = measureText(text, style);
      EXPECT_LE(box.width, room.width + 1) << text;
      EXPECT_LE(box.height, room.height + 1) << text;
      // Keeps the text from passing by shrinking to nothing.
      EXPECT_GT(box.height, 5) << text;
    }
}

// The last line gets more words where the other lines can spare some. No word is broken for that.
TEST(Text, EndsInMoreThanOneTinyWord) {
  const TextStyle style{.size = 16, .width = 348};
  for (std::string text :
       {"回到标题画面吗？没保存的部分会当作没发生过。", "Des pattes lourdes et rapides qui peuvent ici."}) {
    const auto lines = textBoxes(text, style, 0, text.size());
    ASSERT_EQ(lines.size(), 2u) << text;
    // Wider than 48 at this size.
    EXPECT_GT(lines.back().width, 3 * style.size) << text;
  }
  const double whole = measureText("unbelievable", style).width;
  const std::string words = "unbe\u00adlievable I";
  // The line has room for the whole word but not for " I", so the soft hyphen must stay unused.
  EXPECT_NEAR(textBoxes(words, {.size = 16, .width = whole + 1}, 0, words.size()).front().width, whole, 1);
}

}  // namespace
