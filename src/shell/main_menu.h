// The title and the pages behind it. A page is shown when the curtain has closed over the one before.
#pragma once
#include <functional>
#include <string>

#include "stage/clip.h"

class MainMenu : public stage::Clip {
 public:
  static inline const std::string TITLE = "title", CREDITS = "credits", GALLERY = "gallery", MUSIC = "music", CONCEPTS = "concepts",
                                  FANART = "fanart", CUTSCENES = "cutscenes", MEDALS = "medals", OPTIONS = "options",
                                  CONTINUE = "continue", START = "start";
  // Which game begins: 0 a new one, 1 to 7 a slot, 8 the autosave, 99 a file that the player chose.
  static inline int loadFile = 0;
  static inline int title = 1;          // the colour of the sky, changed by the story
  static inline bool gallery = false;   // open once the game was completed

  MainMenu();
  void fadeTo(const std::string& page);
  std::string currentMenu;

  // Pages are built by whoever owns them: MainMenu::page("medals", [](MainMenu& menu, stage::Clip& page) { ... }).
  static void page(const std::string& name, std::function<void(MainMenu&, stage::Clip&)> build);
  // Begins the game that loadFile names.
  static inline std::function<void()> newGame;

 private:
  void show(const std::string& page);
  std::string destination;
  stage::Clip* shown = nullptr;
};

// The first thing that a player sees: which language?
class LanguageSelect : public stage::Clip {
 public:
  explicit LanguageSelect(std::function<void()> chosen);
};
