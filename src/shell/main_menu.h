// The title and the pages behind it. A page is shown when the curtain has closed over the one before.
#pragma once
#include <functional>
#include <string>

#include "stage/clip.h"

class MainMenu : public stage::Clip {
 public:
  static inline const std::string TITLE = "title", CREDITS = "credits", GALLERY = "gallery", MUSIC = "music",
                                  CONCEPTS = "concepts", FANART = "fanart", CUTSCENES = "cutscenes", MEDALS = "medals",
                                  OPTIONS = "options", CONTINUE = "continue", LOADING = "loading2", SPLASH = "splash",
                                  INTRO = "intro", START = "start";
  // Which game begins: 0 a new one, 1 to 7 a slot, 8 the autosave, CHOSEN a file that the player chose.
  static inline int loadFile = 0;
  static constexpr int CHOSEN = 99;
  static inline int title = 1;         // the light over the valley, changed by the story
  static inline bool gallery = false;  // open once the game was completed

  // `intro`: show the splash screen and the intro before the title.
  explicit MainMenu(bool intro = false);
  void fadeTo(const std::string& page);
  void show(const std::string& page);  // without the curtain
  std::string currentMenu, previousMenu;

  // Registers a page: MainMenu::page("medals", [](MainMenu& menu, stage::Clip& page) { ... }).
  static void page(const std::string& name, std::function<void(MainMenu&, stage::Clip&)> build);

  // Starts the game of an exported save. False, and nothing changed, if it can't be trusted or the title isn't open.
  static bool beginWith(const std::string& text);

 private:
  void newGame();  // starts the game that loadFile names, new or saved
  std::string destination;
  stage::Clip* shown = nullptr;
};

// The first page of all, where the player chooses a language.
class LanguageSelect : public stage::Clip {
 public:
  explicit LanguageSelect(std::function<void()> chosen);
  void wakeIdols();  // starts the minigame, once nothing covers the page any more
};
