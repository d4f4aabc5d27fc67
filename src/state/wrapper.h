// A second program may stand around the game and keep its files and its window, as the stores of games do: the wrapper.
// The two talk over a pair of local channels. What matters is kept while the line is down and sent again when it is
// back. If nobody answers at the start, the game keeps everything by itself and never asks again.
#pragma once
#include <functional>
#include <string>

#include "stage/json.h"

namespace Wrapper {

inline bool messagesEnabled = false;  // from open() on, until it turns out that there is no wrapper
inline bool connected = false;        // the last message was delivered

void open();
void startGame();  // a language was chosen: from now on a silent line is only down, not missing
void close();      // for tests

// "unlockMedal", "toggleFullscreen", "openLink" ... Dropped when there is no wrapper.
void sendMessage(const std::string& name, std::initializer_list<stage::Json> arguments = {});
// What is worth knowing, but nothing wrong. Whatever the game's own log says goes to the wrapper, too.
void log(const std::string& line);
// For the statistics of whoever publishes the game: one more of this kind. They are read from the wrapper's log.
void count(const std::string& group, const std::string& what);
// A record under its name ("file1", "options", "medals"), as text in pieces. saved(true) follows when the wrapper has
// said that it is safe, saved(false) after ten seconds without a word.
void sendSave(const std::string& name, const stage::Json& record, std::function<void(bool)> saved = {});

// Asks for all that the wrapper keeps; `overwrite`: even where the game has a file of its own.
void loadAllFiles(bool overwrite);
inline bool filesComplete = false;  // they have arrived

}  // namespace Wrapper
