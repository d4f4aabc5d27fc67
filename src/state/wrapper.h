// The wrapper: a second program, such as a game store's launcher, that may run beside the game, keep copies of its
// saves and control its window. The game talks to it through the functions below.
//
// For whoever writes a wrapper
//
// It has to listen before the game starts. A game whose first two messages don't arrive sends nothing more until its
// next start. Once the player has chosen a language, the wrapper may end and come back. Then the game sends again what
// matters: medals, saves, fullscreen.
//
// Both channels are local stream sockets in the folder $XDG_RUNTIME_DIR/valdrune4, or in ~/.cache/valdrune4 if that
// variable isn't set. The program that starts first makes the folder, for this user only (0700).
//
//   app#Valdrune4:VDR4toWrapper    here the wrapper listens; it removes a socket that is left from last time
//   VDR4toGame                     here the game listens
//
// Each message is a connection of its own. The sender writes ["NAME",[ARGUMENT,...]] as JSON, at most 1 MiB, and shuts
// down its side for writing. The listener answers with one byte, whichever it is, within two seconds, or the message
// counts as lost.
//
// The game sends                      The wrapper
//   loadOptions                       sends the file "options", if it has it
//   loadAllFiles                      sends all files, then confirmLoad, within four seconds
//   saveToMeow FILE PIECE NUMBER      keeps a file: "options", "medals", "autosave", "file1" to "file7". Its pieces are
//                                     numbered from 0; an empty one with the number -1 ends it. Then the wrapper sends
//                                     confirmSave within ten seconds, but not for "options" and "medals"
//   deleteMeow FILE.meow              forgets this file
//   unlockMedal NAME                  awards the medal in the store; the same one may come again
//   toggleFullscreen MODE ON          switches the game's window, which the game itself now leaves alone; MODE is 7
//   setWindowSize1 to setWindowSize6  the same: 1, 1.25, 1.5, 1.75, 2 or 2.5 times 1000 x 560
//   openLink ADDRESS                  opens the page in a browser
//   exitGame                          learns that the player has pressed "Quit"; closing the window sends nothing
//   traceLog LINE                     may write a log
//   testConnection                    does nothing; it comes every second
//
// The wrapper sends                   The game
//   meowToStore PIECE FILE NUMBER     takes over a file, in pieces as above, unless it has one of that name itself
//   confirmLoad                       knows that all files are there
//   confirmSave                       tells the player that his game is saved
//   loadCallback TEXT                 starts the saved game in this text, which is that of a whole file
//
// The two confirmations count only for an edition that keeps no files itself (Options::enableStores).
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
