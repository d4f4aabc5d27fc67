// The eight saves: seven files and the autosave, each with a picture of where it was made. On the title one is loaded,
// in the field one is written. Where somebody else keeps them, the slots are gone until he has said that a save is
// safe.
#pragma once
#include <functional>
#include <string>

#include "stage/clip.h"
#include "stage/json.h"

class Splash;

class SaveMenu : public stage::Clip {
 public:
  static constexpr double width = 640, height = 336;
  // `load` takes the number of the chosen slot; without it the menu saves.
  explicit SaveMenu(std::function<void(int)> load = {});

  void init();  // looks at all slots again
  void script() override;
  void selectFile(int slot);
  void saveFile(int slot);
  void selectDelete(int slot);
  static inline bool busy = false;  // a save isn't safe yet: the page stays open

  // Saves that were carried here as files: the newest first, a few at a time.
  static void chooseFile(stage::Clip& page, std::size_t from = 0);
  static void load(stage::Clip& page, const std::string& path);
  // Writes one, and tells where it lies.
  static void exportFile(stage::Clip& page);

 private:
  const std::function<void(int)> load_;
  stage::Link<Splash> splash;
};
