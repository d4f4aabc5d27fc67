/*
 * Turns a hero's equipment into names of slots and looks, and dresses a figure in them.
 * clothesOf() reads the skins in Players::equips, and dressedHero() hands each pair to wear().
 */
#include "battle/hero_figure.h"

#include "battle/player.h"
#include "data/heroes.h"
#include "stage/stage.h"
#include "state/options.h"

std::vector<std::pair<std::string, std::string>> clothesOf(int playerNo) {
  // Indexed by playerNo, which starts at 1, so entry 0 stays empty.
  static constexpr std::string_view weapons[] = {"", "sword", "staff", "gun", "bow"};
  const bool female = playerNo == 2 || playerNo == 4;
  const auto& skins = Players::equips[std::size_t(playerNo)];
  const int armour = playerNo == 4 && skins[2] == 6 ? 38 : skins[2];  // Vuza has a School Uniform of her own
  auto row = [](std::string_view list, int skin) { return std::string(list) + ' ' + std::to_string(skin); };
  std::vector<std::pair<std::string, std::string>> clothes{{"weapon", row(weapons[playerNo], skins[0])},
                                                           {"hat", row(female ? "hat-f" : "hat-m", skins[1])},
                                                           {"armour", row(female ? "armour-f" : "armour-m", armour)}};
  for (std::size_t i = 0; i < 3; ++i) {
    // Skins 3 to 5 belong to the three flairs. Skin 5 gives the look "flair 5"; 2 or less, or
    // flair switched off, gives an empty look. That pair is still added, so that an old flair
    // comes off.
    const int skin = Options::showFlair ? skins[3 + i] : 0;
    clothes.emplace_back("flair" + std::to_string(i + 1), skin > 2 ? row("flair", skin) : "");
  }
  return clothes;
}

anim::Figure dressedHero(int playerNo) {
  auto hero = anim::Figure::hero(std::string(Heroes::record(playerNo).name));
  for (auto& [slot, look] : clothesOf(playerNo)) hero.wear(slot, look);
  return hero;
}

double heroTicks() { return Options::idlePlayers ? double(stage::ticks()) : 0; }
