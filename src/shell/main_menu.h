// The title and the pages behind it. A page is shown when the curtain has closed over the one before.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "stage/clip.h"
#include "state/progress.h"

namespace kit {
class Button;
}

namespace MainMenu {

inline const std::string TITLE = "title", CREDITS = "credits", GALLERY = "gallery", MUSIC = "music",
                         CONCEPTS = "concepts", FANART = "fanart", CUTSCENES = "cutscenes", MEDALS = "medals",
                         OPTIONS = "options", CONTINUE = "continue", LOADING = "loading2", SPLASH = "splash",
                         INTRO = "intro";
inline const std::string START = "start";  // no page: the game that loadFile names begins

// Adds the title to the stage; `intro`: after the splash screen and the intro.
void open(bool intro = false);
void fadeTo(const std::string& page);
void show(const std::string& page);  // without the curtain

// Begins the game that `file` stands for, as in loadFile. Asks first if that costs an autosave that is still needed.
void begin(int file);
// Starts the game of an exported save. False, and nothing changed, if it can't be trusted or the title isn't open.
bool beginWith(const std::string& text);

}  // namespace MainMenu

// The first page of all, where the player chooses a language.
class LanguageSelect : public stage::Clip {
 public:
  explicit LanguageSelect(std::function<void()> chosen);
  void script() override;
  void wakeIdols();  // starts the minigame, once nothing covers the page any more

 private:
  std::vector<kit::Button*> choices;
};
