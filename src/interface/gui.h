// What all screens share: icons and their grids, the one tooltip that can be open, and how time and sums are written.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "data/equips.h"
#include "interface/icon.h"
#include "interface/tooltip.h"

namespace GUI {

// All icons laid out since the last removeIcons(0), with null for empty cells.
inline std::vector<stage::Link<Icon>> activeIcons;
inline stage::Link<Tooltip> tooltip;

// Hours and minutes, "01:02". Without an argument, the play time of the running game.
std::string formatTime(int seconds = -1);
// Rounded to this many decimals, without trailing zeros: "57.5", "1.35", "200".
std::string formatNumber(double number, int decimals = 2);
// With thousands separators. Both functions follow the language: "1,234.5" is "1.234,5" in German.
std::string formatSum(double sum, int decimals = 0);

// A new icon on top of its owner: createIcon(page, spell, choose, {.enabled = false, .x = 20}).
Icon& createIcon(stage::Clip& owner, Thing data, Icon::OnClick onClick, const Icon::Settings& settings = {});
// Cells are 50 x 50. An empty entry keeps its cell free.
void createIconMatrix(const std::vector<Icon*>& icons, int columns = 3, double left = 0, double top = 0, double gap = 1,
                      double rowGap = 0);
// Icons of the owned pieces of this type, marked with their wearer; null for the others. `free`: can it be chosen?
std::vector<Icon*> createWardrobe(stage::Clip& owner, Equip::Type type, const Icon::OnClick& choose,
                                  const std::function<bool(const Equip&)>& free, int tag = -1);
// Icons of all medals that are shown, with their conditions as tooltips.
std::vector<Icon*> createMedals(stage::Clip& owner);
// 0: all of them; else only those with this tag.
void removeIcons(int tag = 0);

// Opens a tooltip in place of the open one, at (x, y) in the owner's units. With `layer` it becomes the owner's
// sibling, on top of the others, instead of its child.
void showTooltip(stage::Clip& owner, double x, double y, Thing data, int kind = Tooltip::DEFAULT, bool layer = false);
void removeTooltip();

}  // namespace GUI
