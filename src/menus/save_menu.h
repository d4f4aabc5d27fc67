// The eight saves: seven files and the autosave, each with a picture of its screen. The title loads from them, the
// field menu saves to them. If a wrapper keeps the saves, the slots disappear until it has confirmed the save.
#pragma once
#include <functional>
#include <string>

#include "stage/clip.h"

class Splash;

class SaveMenu : public stage::Clip {
 public:
  static constexpr double width = 640, height = 336;
  // `loadSlot` takes the number of the chosen slot; without it the menu saves.
  explicit SaveMenu(std::function<void(int)> loadSlot = {});

  void init();  // reads all slots again
  void script() override;
  void selectFile(int slot);
  void saveFile(int slot);
  void selectDelete(int slot);
  static inline bool busy = false;  // a save isn't safe yet: the page stays open

  // Lists exported saves that are found on this machine, the newest first, a few at a time.
  static void chooseFile(stage::Clip& page, std::size_t from = 0);
  static void load(stage::Clip& page, const std::string& path);
  // Exports the game and tells the player where the file is.
  static void exportFile(stage::Clip& page);

 private:
  const std::function<void(int)> loadSlot;
  stage::Link<Splash> splash;
};
