// Pages outside the game. Whoever publishes it writes the addresses here.
#pragma once
#include <string>

namespace Links {

inline std::string sequel = "https://valdrune.example/5", saveHelp = "https://valdrune.example/saves",
                   mysite = "https://valdrune.example/", makerMicroblog = "https://valdrune.example/news",
                   makerArtGallery = "https://valdrune.example/sketches",
                   composerSite = "https://valdrune.example/music",
                   composerMicroblog = "https://valdrune.example/music/news",
                   composerMusicStore = "https://valdrune.example/soundtrack", composerSocialPage = composerMicroblog,
                   soundtrackPost = composerMusicStore;

void openLink(const std::string& address);  // through the wrapper, if there is one

}  // namespace Links
