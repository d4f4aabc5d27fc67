// The start of the game, and the way back to its title: the same steps each time, so that nothing of the last game
// stays.
#pragma once

namespace Main {

void start();     // once: loads the catalogues, options and medals
void play();      // starts the game for a player, with the language page
void initMore();  // a fresh state of everything, then the title; again at each return to it
// After the window was closed: what is being saved or sent gets through.
void end();
// From wherever the player is; what he hasn't saved is gone.
void backToTitle();
// The fresh state without the title, for tools and tests that set up a situation themselves.
void initState();

}  // namespace Main
