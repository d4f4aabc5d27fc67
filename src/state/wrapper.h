// The wrapper: a second program, such as a game store's launcher, that may run beside the game, keep copies of its
// saves and control its window. The two talk over a pair of local channels. Important messages are kept while the
// connection is down and resent when it is back. If no wrapper answers at the start, the game stops sending.
#pragma once
#include <functional>
#include <string>

#include "stage/json.h"

namespace Wrapper {

inline bool messagesEnabled = false;  // from open() on, until it turns out that there is no wrapper
inline bool connected = false;        // the last message was delivered

void open();
void startGame();  // the player chose a language: failures now mean a lost connection, not a missing wrapper
void close();      // for tests

// "unlockMedal", "toggleFullscreen", "openLink" ... Dropped when there is no wrapper.
void sendMessage(const std::string& name, std::initializer_list<stage::Json> arguments = {});
// A line for the wrapper's log. Lines of the game's own log (stage::log) are forwarded there by themselves.
void log(const std::string& line);
// Counts one event for the publisher's statistics, which are read from the wrapper's log.
void count(const std::string& group, const std::string& what);
// Sends a record under its name ("file1", "options", "medals"). saved(true) follows when the wrapper confirms it,
// saved(false) after ten seconds without an answer.
void sendSave(const std::string& name, const stage::Json& record, std::function<void(bool)> saved = {});

// Asks for all files that the wrapper keeps. Those that the game has already are only replaced with `overwrite`.
void loadAllFiles(bool overwrite);
inline bool filesComplete = false;  // all requested files have arrived

}  // namespace Wrapper
