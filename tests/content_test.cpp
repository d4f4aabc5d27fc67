// build/check reports mistakes in content with their file and line. This plants the usual ones in copies of the files.
#include "stage/content.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>

#include "stage/store.h"

namespace files = std::filesystem;

namespace {

// One planted mistake: the first place in file where right stands is overwritten with wrong, and
// told is the message that check must print after the file and line.
struct Mistake {
  const char *file, *right, *wrong, *told;
};
// Mistakes in the same file are planted in one copy, in this order, so right must still be found
// after the edits above it. An edit must not add or remove line breaks ahead of a place already
// planted, or the line number noted for that place would no longer fit. Where right spans two
// lines, the complaint is expected at the first of them, as for BatBlood.
constexpr Mistake MISTAKES[] = {
    {"foes/spirits.txt", "drops mercury=5", "drops mercurry=5", "there is no item mercurry"},
    {"foes/slimes.txt", "SlimeGreen\n", "SlimeGrin\n", "there is no text foe.slimegrin.name in texts/foes.tsv"},
    {"clips/foes.txt", "267 run; 269 k", "267 run; 269 snd:30",
     "Bat runs on past frame 269: end the motion with k or another word that WORDS.md tells"},
    {"spells.tsv", "\t\t3\tPOISON", "\t\t0\tPOISON", "a spell hits at least once"},
    {"spells.tsv", "DEBUFF_MDEF\tgust", "DEBUFF_MDEF\tguts", "there is no spell guts"},
    {"equipment.tsv", "\t343\t", "\t9343\t", "icons/icons.tsv has no icon 9343"},
    {"equipment.tsv", "moraleDesc", "moralDesc", "there is no text equip.moralDesc in texts/equips.tsv"},
    {"speakers.tsv", "CatGodA|CatGodB", "CatGodA|Yarn", "nobody is called Yarn"},
    {"townsfolk.txt", "wants lemon=5", "wants lemons=5", "there is no item lemons"},
    {"maps/10.txt", "chest0 7 1", "chest0 11 0", "nobody gets to chest0"},
    {"maps/10.txt", "npc1 9 5 lisa", "npc1 9 5 liza", "townsfolk.txt has nobody called liza"},
    {"maps/9.txt", "shop1 5 4 EQUIP_SHOP_1", "shop1 5 4 EQUIP_SHOP", "lists.txt doesn't say what EQUIP_SHOP sells"},
    {"maps/10.txt", "down: 13 cols 5-6", "down: 13 cols 5-7", "the layout says \"down: 13 cols 5-6\""},
    {"maps/13.txt", "TTTTT==TTTTTTT 0", "TTTTT==.TTTTTT 0", "column 7 leads up into a wall of screen 10"},
    {"maps/19.txt", "door0 4 3 when 11", "door0 4 3", "nothing ever opens it"},
    {"maps/13.txt", "chest0 8 4 falls when lit", "chest0 8 4 falls when 2000", "nothing ever turns switch 2000"},
    {"maps/119.txt", "cat0 3 3", "cat12 3 3", "no other screen has a cat12"},
    {"maps/29.txt", "music: WESHDOOR", "music: WESTDOOR", "there is no tune WESTDOOR_CONCERT"},
    {"maps/29.txt", "WraithFire:8", "WraithFire:88", "no foe has level 88"},
    {"maps/97.txt", "@782,212", "@782", "no foe can stand at \"782\""},
    {"maps/29.txt", "foe2 8 5 WaspBlack", "foe2 7 2 WaspRed2", "WaspRed2 isn't among the foes of its battle"},
    {"maps/29.txt", "chest2 1 7 secret", "chest2 1 7 secrte", "nobody says \"secrte\" of a chest"},
    {"foes/bats_birds_wasps.txt", "BatBlood\n  body Bat variant=3", "BatBlood\n  body Bat variant=4",
     "BatBlood: its body Bat has no variant 4"},
    {"figures/foes/Bat.svg", "</svg>", "<g></svg>", "Element “svg” was closed, but the currently open element is “g”"},
    {"figures/foes/Bat.svg", "data-on=\"", "data-on=\"x", "there is no part xbody"},
    {"figures/foes/Bear.svg", "data-move=\"", "data-move=\"x", "there is no idle motion xsway 5 50"},
    {"figures/pictures/22.svg", "</svg>\n", "<g data-look=\"thing-stone",
     "Document ended unexpectedly while inside an attribute value"},
    {"figures/people/people.tsv", "girl fair", "gril fair", "figures/people/builds.tsv has no gril"},
    {"figures/people/people.tsv", "hat-topper", "hat-toper", "there is no shape or colour hat-toper"},
    {"figures/pieces/pieces.tsv", "hat-cowboy", "hat-cowboi", "there is no shape or colour hat-cowboi"},
    {"figures/gags.tsv", "Duzeror Vuza", "Duzeror Vusa", "no hero is called Vusa"},
    {"places/tiles/themes.json", "\"like\": \"wood\"", "\"like\": \"woods\"", "no theme woods stands above this one"},
    {"texts/medals.tsv", "\ten\t", "\tem\t", "no column en"},
    {"texts/foes.tsv", "\tFights with wind", " Fights with wind",
     "a tab is missing: there is one before each language"},
    // A publisher's secrets aren't told, even if the blank before them is missing.
    {"services.txt", "bucket.secret", "bucket.secret=wobzit", "no service asks for this"}};

// Runs the check program that lies beside this test's own binary and returns what it printed, or a
// fixed sentence if it ended with status 0. GLib reads G_RESOURCE_OVERLAYS and takes files below
// /valdrune4 from the given folder where they exist there; the others still come from the built-in
// resources. So the folder needs to hold only the changed files.
std::string checked(const files::path& content) {
  std::string program = files::read_symlink("/proc/self/exe").parent_path() / "check", told;
  auto* pipe = popen(("G_RESOURCE_OVERLAYS=/valdrune4=" + content.string() + " " + program + " 2>&1").c_str(), "r");
  // Reads until the program closes its output, which has to come before pclose. Error output is
  // included because of the 2>&1 above.
  for (char part[4096]; std::size_t size = fread(part, 1, sizeof part, pipe);) told.append(part, size);
  return pclose(pipe) ? told : "no mistake was found";
}

// Plants all mistakes at once and runs check a single time, so check has to go on after a mistake
// and tell the others too.
TEST(Content, MistakesAreToldWhereTheyStand) {
  std::map<std::string, std::string> edited;
  std::vector<std::string> expected;
  for (auto& [file, right, wrong, told] : MISTAKES) {
    // Only the first mistake in a file puts the original text into the map. Later ones get the
    // text as edited so far.
    auto& text = edited.try_emplace(file, stage::content(file)).first->second;
    auto place = text.find(right);
    // Stops the test when the content has changed and a row no longer fits it, instead of blaming
    // check for a mistake that was never planted.
    ASSERT_NE(place, text.npos) << file << " has no \"" << right << '"';
    text.replace(place, std::string_view(right).size(), wrong);
    expected.push_back("content/" + std::string(file) + ":" +
                       std::to_string(1 + std::count(text.begin(), text.begin() + long(place), '\n')) + ": " + told +
                       "\n");
  }
  auto folder = files::temp_directory_path() / "content";
  for (auto& [file, text] : edited) {
    files::create_directories((folder / file).parent_path());
    stage::writeFile(folder / file, text);
  }
  const std::string told = checked(folder);
  // Order doesn't matter, and further complaints are allowed, since one mistake may lead to
  // others.
  for (auto& line : expected) EXPECT_NE(told.find(line), told.npos) << line << "isn't told, but this is:\n" << told;
  files::remove_all(folder);
}

// Rewrites files of several formats with "\r\n" in place of each "\n". The remaining content keeps
// its own line ends, and check must accept the mixture with status 0.
TEST(Content, LinesMayEndAsOnWindows) {
  const auto folder = files::temp_directory_path() / "from-windows";
  for (const std::string file :
       {"services.txt", "texts/foes.tsv", "spells.tsv", "foes/bats_birds_wasps.txt", "clips/foes.txt", "maps/29.txt"}) {
    std::string text;
    // Both branches must give a std::string, hence the string made from a single letter.
    for (const char letter : stage::content(file)) text += letter == '\n' ? "\r\n" : std::string(1, letter);
    files::create_directories((folder / file).parent_path());
    stage::writeFile(folder / file, text);
  }
  EXPECT_EQ(checked(folder), "no mistake was found");
  files::remove_all(folder);
}

}  // namespace
