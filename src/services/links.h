// Pages outside the game, which open in the player's browser.
#pragma once
#include <string>
#include <string_view>

namespace Links {

// A page that content/services.txt lists as link.NAME, by this name ("mysite").
void open(std::string_view page);
bool has(std::string_view page);
// Opens through the wrapper if there is one. If the address is empty, the player is told that the page isn't there yet.
void openLink(const std::string& address);

inline bool onFarl = false;  // this copy runs on a web portal, not on a desktop

}  // namespace Links
