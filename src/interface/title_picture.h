// The pictures of the title, which the first panels of a publisher's services show as well.
#pragma once
#include "stage/clip.h"

namespace title {

// The valley below the castle, in the light that MainMenu::title names. `dim` (0 to 1) darkens it behind text.
void valley(stage::Clip& page, double dim = 0);
void logo(stage::Clip& page);
stage::Clip& ageBadge(stage::Clip& page, stage::Point at);  // "12+"

}  // namespace title
