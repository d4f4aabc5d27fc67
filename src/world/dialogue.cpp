#include "world/dialogue.h"

#include <map>

#include "data/heroes.h"
#include "data/reader.h"
#include "data/texts.h"
#include "stage/log.h"
#include "state/progress.h"

namespace Dialogue {
namespace {

using Pages = std::map<std::string, std::vector<Page>, std::less<>>;
struct Book {
  Pages scenes, signs;
  std::map<std::string, std::vector<int>, std::less<>> levels;  // by the text that names one of them
};

int moodNumber(const data::Piece& name) {
  static const auto moods = [] {
    std::map<std::string, int, std::less<>> all;
    for (auto& row : data::Table("figures/people/moods.tsv")) all.emplace(row["name"].text, row["mood"].whole());
    return all;
  }();
  auto found = moods.find(name.text);
  if (found != moods.end() && found->second <= 24) return found->second;
  name.wrong("nobody can look " + std::string(name.text) + " while talking");
  return 1;
}

Book read() {
  Book book;
  std::vector<Page>* pages = nullptr;
  std::string key;
  int picture = 0;
  bool above = false;
  for (auto& line : data::lines("scenes.txt")) {
    const auto words = line.words();
    if (line.indent == 0 && words.size() == 2 && (words[0] == "scene" || words[0] == "figure")) {
      const bool scene = words[0] == "scene";
      key = (scene ? "scene." : "sign.") + std::string(words[1].text) + '.';
      auto [place, fresh] = (scene ? book.scenes : book.signs).try_emplace(std::string(words[1].text));
      if (!fresh) line.wrong("it stands here twice");
      pages = &place->second;
      picture = 0;
      above = false;
      continue;
    }
    if (!pages) continue;
    if (words[0] == "picture" && words.size() == 2) {
      picture = words[1].whole();
      continue;
    }
    if (words[0] == "above" && words.size() == 1) {
      above = true;
      continue;
    }
    Page page{key + std::to_string(pages->size() + 1), 0, picture, {}, above};
    if (words[0] != "voice") {
      const int hero = Heroes::numberOf(words[0].text);
      if (!hero || words.size() < 2 || words.size() > 3) {
        line.wrong("a page is \"voice\", or a hero and a mood");
        continue;
      }
      page.emotion = emotionOf(hero, moodNumber(words[1]));
      if (words.size() == 3) {
        const auto levels = words[2].wholeLevels();
        if (levels.size() == 3) book.levels[page.text] = levels;
        else words[2].wrong("each of the three rounds of the story needs its level");
      }
    }
    if (!hasText(page.text)) reportMissing(page.text, line);
    pages->push_back(page);
  }
  return book;
}

const Book& book() {
  static const Book all = read();
  return all;
}

}  // namespace

std::vector<Page> scene(std::string_view key) {
  auto found = book().scenes.find(key);
  if (found == book().scenes.end()) {
    stage::log("no scene ", std::string(key));
    return {};
  }
  std::vector<Page> pages = found->second;
  for (Page& page : pages)
    if (auto level = book().levels.find(page.text); level != book().levels.end())
      page.value = std::to_string(level->second.at(std::size_t(SaveData::questNo - 1)));
  return pages;
}

bool has(std::string_view key) { return book().scenes.count(key); }

const std::vector<Page>& sign(std::string_view key) {
  if (auto found = book().signs.find(key); found != book().signs.end()) return found->second;
  static Pages written;  // signs with a single page need no entry in scenes.txt
  auto [place, fresh] = written.try_emplace(std::string(key));
  if (fresh) place->second.push_back({"sign." + std::string(key) + ".1", 0, 0});
  return place->second;
}

}  // namespace Dialogue
