// Saves the progress of the present game (state/progress.h): in eight stores (seven files and the autosave), and in
// files that the player exports. record.cpp defines what a save contains.
#pragma once
#include <array>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "stage/json.h"
#include "state/progress.h"

namespace SaveData {

void init();  // a new game
// Begins the next round of the story, after the last victory.
void completeGame();

constexpr int files = 7, autosave = 8;
// "file1" to "file7", "autosave".
std::string nameOf(int slot);

// saved(true) is called as soon as the save is safe. In the first two minutes after a game was begun or loaded,
// autosaves are skipped, and `saved` isn't called.
//
// An autosave may replace one of which two minutes at most are neither in the present game nor in a file. Any other is
// copied to a file first. The copy may take the place of an earlier one of the same round, but not of the one that got
// furthest, nor of one with half an hour that no other save has. If all files are full, nothing is saved and the answer
// is false, until the player agrees that the older autosave is lost. A last victory is saved all the same if a file has
// its round up to half an hour before.
using Saved = std::function<void(bool)>;
bool saveGame(const std::string& name = "autosave", Saved saved = {});
inline std::optional<bool> mayReplace;  // whether the player agrees; empty until he is asked
inline std::vector<Session> lastRound;  // the sessions that led to its end, if that was since the game was loaded
// The last file on the way to the end of the round before this one; 0 if there is none, or before this one has saved
// itself.
int fileOfLastRound();
// Null for an empty slot.
stage::Json savedGame(const std::string& name);
bool isFilled(int slot);
bool anyFilled();  // the autosave counts, too
// Whether playing this save, or a new game if it is null, will cost that older autosave. The player must agree first.
bool costsAutosave(const stage::Json& record);
// The saves by slot while Options::enableStores is off: the wrapper or the cloud keeps them then.
inline std::array<stage::Json, 9> saveDataList;
// Writes a record into a slot, unchanged.
void keepGame(const std::string& name, const stage::Json& record, Saved saved = {});
void deleteGame(int slot, Saved deleted = {});
// Loads a save into a game that was just begun anew. False, with nothing changed, if the record is incomplete.
bool loadGame(const stage::Json& record);

// Exported files also hold the medals. Their names give the highest level and the date.
std::string exportFolder();
std::set<std::string> importFolders();           // where a player would put one
std::string captionOf(const std::string& path);  // the file's name without its ending, cut to fit a list
stage::Json exportRecord();                      // the present game, with medals and score
// Always a new file. saved("") if it couldn't be written, else its path.
void exportGame(std::function<void(const std::string&)> saved);

// A record as the text of an exported file, and back; decode() is empty if the text isn't a record.
std::string encode(const stage::Json& record);
std::optional<stage::Json> decode(const std::string& text);
// Whether the game itself could have written this save. Import no others.
bool isTrustworthy(const stage::Json& record);

}  // namespace SaveData
