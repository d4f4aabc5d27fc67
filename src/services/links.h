// Pages outside the game, which open in the browser.
#pragma once
#include <string>
#include <string_view>

namespace Links {

// A page of content/services.txt by its name there ("mysite").
void open(std::string_view page);
bool has(std::string_view page);
// Through the wrapper, if there is one. A page without an address still sleeps, and the player is told so.
void openLink(const std::string& address);

inline bool onFarl = false;  // the game runs at the first portal, not on a desktop

}  // namespace Links
