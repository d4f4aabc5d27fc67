// Options, cheats and saves as pages of the field menu. What they show is the same as on the title.
#pragma once

namespace menus {
void addSystemPages();
}
