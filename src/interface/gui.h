// What all screens share: icons and their grids, the one tooltip that can be open, and how time and sums are written.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "data/equips.h"
#include "interface/icon.h"
#include "interface/tooltip.h"

namespace GUI {

// Laid out since the last full removal; empty cells are kept.
inline std::vector<stage::Link<Icon>> activeIcons;
inline stage::Link<Tooltip> tooltip;

// Hours and minutes, "01:02"; without seconds, of the game that is being played.
std::string formatTime(int seconds = -1);
// As short as it can be written, rounded behind so many decimals: "57.5", "1.35", "200".
std::string formatNumber(double number, int decimals = 2);
// A large sum, its digits in threes. Both write numbers as the language does: "1,234.5" is "1.234,5" in German.
std::string formatSum(long long sum);

// A new icon on top of its owner: createIcon(page, spell, choose, {.enabled = false, .x = 20}).
Icon& createIcon(stage::Clip& owner, Thing data, Icon::OnClick onClick, const Icon::Settings& settings = {});
// Cells are 50 x 50. An empty entry keeps its cell free.
void createIconMatrix(const std::vector<Icon*>& icons, int columns = 3, double left = 0, double top = 0, double gap = 1,
                      double rowGap = 0);
// One for each owned piece of a kind, marked with its wearer; null for those still to be found.
std::vector<Icon*> createWardrobe(stage::Clip& owner, Equip::Type type, const Icon::OnClick& choose,
                                  const std::function<bool(const Equip&)>& free, int tag = -1);
// All of them, or those with this tag.
void removeIcons(int tag = 0);

// Closes the open tooltip and opens another. With `layer` it lies beside the owner instead of in it, on top of all;
// (x, y) are the owner's in any case.
void showTooltip(stage::Clip& owner, double x, double y, Thing data, int kind = Tooltip::DEFAULT, bool layer = false);
void removeTooltip();

}  // namespace GUI
