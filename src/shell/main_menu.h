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

  // `intro`: the very first time, splash and intro come before the title.
  explicit MainMenu(bool intro = false);
  void fadeTo(const std::string& page);
  void show(const std::string& page);  // without the curtain
  std::string currentMenu, previousMenu;

  // Pages are built by whoever owns them: MainMenu::page("medals", [](MainMenu& menu, stage::Clip& page) { ... }).
  static void page(const std::string& name, std::function<void(MainMenu&, stage::Clip&)> build);

  // A save as it left another game, as text. False, and nothing changed, if it can't be trusted.
  static bool beginWith(const std::string& text);

 private:
  void newGame();  // the one that loadFile names
  std::string destination;
  stage::Clip* shown = nullptr;
};

// The first thing that a player sees: which language?
class LanguageSelect : public stage::Clip {
 public:
  explicit LanguageSelect(std::function<void()> chosen);
  void wakeIdols();  // as soon as it can be seen
};
