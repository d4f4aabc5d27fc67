// Pages outside the game. Whoever publishes it writes the addresses here.
#pragma once
#include <string>

namespace Links {

inline std::string sequel, saveHelp, mysite, makerMicroblog, makerArtGallery, composerSite, composerMicroblog,
    composerMusicStore, composerSocialPage, soundtrackPost;

// Through the wrapper, if there is one. A page without an address still sleeps, and the player is told so.
void openLink(const std::string& address);

}  // namespace Links
