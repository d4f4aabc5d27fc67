// Icons: of skills, equipment, items, medals by their picture number, and the small marks of elements, statuses and
// statistics. Each is put together from the shapes and colours that its row in icons/icons.tsv names.
#pragma once
#include <string>
#include <string_view>

#include "anim/svg.h"
#include "stage/canvas.h"

namespace anim {

// 50 x 50 from its upper left corner. An unknown number is logged, and shows nothing.
stage::Picture icon(int number);
// The same without its tile, to be shown on something else.
stage::Picture emblem(int number);
std::string emblemShapes(int number, const std::string& idPrefix);
// "fire", "burn", "attack", "HP" ...; 50 x 50 as well.
stage::Picture mark(std::string_view name);
bool hasMark(std::string_view name);
// The tones in which icons and spells show a colour, stronger than those of figures.
void addIconTones(svg::Colours& colours, char role, std::string_view base);

// The chip that shows a status or a changed statistic, 22 x 22: the mark, an arrow up (green) or down (red), and a
// number in its corner.
enum class Change { none, rises, falls };
void drawChip(stage::Canvas& canvas, std::string_view name, Change change = Change::none,
              const std::string& number = {});

}  // namespace anim
