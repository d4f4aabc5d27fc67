// How long the game's heavy work takes, on one core: a line each, with its name and milliseconds.
#include <benchmark/benchmark.h>

#include "stage/canvas.h"
#include "stage/content.h"
#include "stage/text.h"

namespace {

using namespace stage;

// The parts of a figure that a battle shows, as single drawings.
std::vector<Picture> partsOf(const std::string& file) {
  std::vector<Picture> parts;
  std::string text(content(file));
  for (size_t at = 0; (at = text.find("\n<g id=\"", at)) != text.npos;) {
    at += 8;
    std::string id = text.substr(at, text.find('"', at) - at);
    if (id.find("eyes-") != 0) parts.emplace_back(file, id);
  }
  return parts;
}

// Background, eight figures whose every part moves, an interface full of words: nothing is as before.
Canvas battleFrame(int frame) {
  static const std::vector<std::vector<Picture>> figures = [] {
    std::vector<std::vector<Picture>> all;
    for (auto name : {"heroes/Zari", "heroes/Vuza", "heroes/Zeviz", "heroes/Duzeror", "foes/Bat", "foes/Oak1",
                      "foes/Golem", "foes/Slime"})
      all.push_back(partsOf("figures/" + std::string(name) + ".svg"));
    return all;
  }();
  static const Picture background("places/title/background.svg");
  Canvas canvas;
  canvas.push(Matrix::at(0, frame % 2));  // the whole field shakes
  canvas.picture(background);
  canvas.pop();
  for (size_t i = 0; i < figures.size(); ++i) {
    canvas.push(Matrix::at(100 + 110 * double(i), 330, 0.72, 0.72 + 0.01 * std::sin(frame * 0.2)));
    for (size_t part = 0; part < figures[i].size(); ++part)
      canvas.image(figures[i][part].at(canvas.drawnScale()),
                   Matrix::at(0, 0, 1, 1, 4 * std::sin(frame * 0.1 + double(part))));
    canvas.pop();
  }
  for (int i = 0; i < 60; ++i) {
    canvas.push(Matrix::at(20 + i % 10 * 90, 380 + i / 10 * 25));
    drawText(canvas, std::to_string(100 + (i + frame) % 100) + "/248",
             {.size = 14, .outline = rgb(0x1c1a38), .outlineWidth = 2});
    canvas.pop();
  }
  return canvas;
}

void frame(benchmark::State& state) {
  drawingThreads(1);
  Screen screen(1000, 560);
  int number = 0;
  for (int i = 0; i < 100; ++i) screen.render(battleFrame(++number));  // draws every picture once
  for (auto _ : state) screen.render(battleFrame(++number));
}
BENCHMARK(frame)->Name("battle frame")->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
