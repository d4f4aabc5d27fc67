// How the progress of the game that is being played (state/progress.h) is kept: in eight stores (seven files and the
// autosave), and in files that a player carries away. What stands in a save is told in record.cpp.
#pragma once
#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "stage/json.h"
#include "state/progress.h"

namespace SaveData {

void init();  // a new game
// After the last victory: the next round of the story.
void completeGame();

constexpr int files = 7, autosave = 8;
// "file1" to "file7", "autosave".
std::string nameOf(int slot);

// saved(true) follows as soon as the save is safe. An autosave is left out in the first two minutes of a game, and of
// an evening; then nothing follows.
using Saved = std::function<void(bool)>;
void saveGame(const std::string& name = "autosave", Saved saved = {});
// Null for an empty slot.
stage::Json savedGame(const std::string& name);
// Saves by slot that are kept elsewhere, while the game has no stores of its own (Options::enableStores).
inline std::array<stage::Json, 9> saveDataList;
// Puts a record where the game's saves are, as it is.
void keepGame(const std::string& name, const stage::Json& record, Saved saved = {});
void deleteGame(int slot, Saved deleted = {});
// The game becomes the one that was saved; it must have been begun anew. False, and nothing changed, if the record
// lacks something.
bool loadGame(const stage::Json& record);

// Files for friends, other machines and safe places hold the medals, too. Their names tell how far one has come.
std::string exportFolder();
std::vector<std::string> importFolders();        // where a player would put one
std::string captionOf(const std::string& path);  // a name of any length, from any program, as a list can show it
stage::Json exportRecord();                      // the game that is being played
// Always a new file. saved("") if it couldn't be written, else its path.
void exportGame(std::function<void(const std::string&)> saved);

// Records as the text that leaves the game, and back: nothing if it isn't one.
std::string encode(const stage::Json& record);
std::optional<stage::Json> decode(const std::string& text);
// A save from outside counts only if the game could have written it.
bool isTrustworthy(const stage::Json& record);

}  // namespace SaveData
