#include "menus/save_menu.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <map>

#include "data/texts.h"
#include "interface/gui.h"
#include "interface/panels.h"
#include "interface/question.h"
#include "save/save_data.h"
#include "shell/main_menu.h"
#include "stage/clock.h"
#include "stage/json.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "state/options.h"
#include "world/painter.h"
#include "world/splash.h"

using stage::Box;
using stage::Canvas;
using stage::Clip;
using stage::Json;

namespace {

constexpr double wide = 152, high = 160, pitchX = 160, pitchY = 168;

std::string caption(int slot) {
  return slot == SaveData::autosave ? text("save.autosave") : text("save.file") + std::to_string(slot);
}

class SaveSlot : public Clip {
 public:
  SaveSlot(int slot, const Json& record)
      : Clip("slot" + std::to_string(slot)), title(caption(slot)), filled(record["party"].size() > 0) {
    hitBox = {0, 0, wide, high};
    if (!filled) return;
    time = GUI::formatTime(record["gameStats"].at(6).whole());
    for (const Json& hero : record["playerData"])
      levels += (levels.empty() ? "" : "/") + std::to_string(hero.at(0).whole(1));
    const Json& map = record["mapData"];
    if (const MapScreen* screen = Screens::find(Screens::at({map.at(0).whole(), map.at(1).whole()})))
      art = ScreenArt::of(*screen);
  }

  void draw(Canvas& canvas) const override {
    const char* look = filled ? "slot" : "slot-empty";
    if (hand && kit::pointed(*this)) look = "slot-chosen";
    kit::draw(canvas, look, hitBox);
    const Box picture{6, 6, wide - 12, 80};
    if (art) {
      canvas.pushClip(picture);
      canvas.push(stage::Matrix::at(picture.x, picture.y, 0.2, 0.2));
      art->ground.draw(canvas);
      art->crowns.draw(canvas);
      canvas.pop();
      canvas.pop();
    } else {
      canvas.fill(picture, stage::rgb(0x1c1a38, 0.35), 5);
      auto zzz = kit::heading(26);
      zzz.align = stage::TextStyle::centre;
      zzz.colour = kit::dim;
      zzz.outlineWidth = 0;
      if (!filled) kit::writeIn(canvas, picture, "z z z", zzz);
    }
    auto name = kit::body(15);
    name.align = stage::TextStyle::centre;
    if (filled) name.colour = kit::gold;
    kit::writeIn(canvas, {4, 87, wide - 8, 22}, title, name);
    auto small = kit::body(13);
    small.align = stage::TextStyle::centre;
    if (!filled) {
      small.colour = kit::dim;
      return kit::writeIn(canvas, {4, 110, wide - 8, 20}, text("save.empty"), small);
    }
    kit::writeIn(canvas, {6, 108, wide - 12, 18}, text("word.levelShort") + " " + levels + "   " + time, small);
  }

 private:
  std::string title, time, levels;
  const bool filled;
  std::shared_ptr<const ScreenArt> art;
};

namespace files = std::filesystem;

// How new a save is: when its file was written, then how long the game had been played. Saves that a wrapper or the
// cloud keeps have no file here, so only the play time tells.
std::pair<files::file_time_type, int> newness(int slot, const Json& record) {
  const auto written =
      Options::enableStores ? stage::writtenAt("VDR4" + SaveData::nameOf(slot)) : files::file_time_type::min();
  return {written, record["gameStats"].at(6).whole()};
}

// "2026-12-31 16:51"
std::string dateOf(files::file_time_type time) {
  using namespace std::chrono;
  const std::tm local = stage::localTime(system_clock::to_time_t(file_clock::to_sys(time)));
  char words[20];
  return {words, std::strftime(words, sizeof words, "%Y-%m-%d %H:%M", &local)};
}

}  // namespace

SaveMenu::SaveMenu(std::function<void(int)> loadSlot) : Clip("saveMenu"), loadSlot(std::move(loadSlot)) { init(); }

void SaveMenu::init() {
  removeChildren();
  std::map<std::pair<files::file_time_type, int>, Clip*> found;  // what can be loaded, the newest last
  for (int slot = 1; slot <= SaveData::autosave; ++slot) {
    const Json record = SaveData::savedGame(SaveData::nameOf(slot));
    const bool filled = record["party"].size() > 0;
    auto& there = make<SaveSlot>(slot, record);
    there.moveTo(pitchX * ((slot - 1) % 4) + 4, pitchY * ((slot - 1) / 4) + 4);
    const bool can = loadSlot ? filled : slot != SaveData::autosave;
    if (loadSlot && filled) found[newness(slot, record)] = &there;
    there.hand = can;
    there.onPress = [this, slot, can] {
      if (can) selectFile(slot);
      else splash->refuse(text(loadSlot ? "save.empty" : "save.itself"));
    };
    if (!filled || slot == SaveData::autosave) continue;
    auto& remove = there.make<kit::Button>(84, 26, text("save.delete"), "red");
    remove.name = "d";
    remove.moveTo((wide - 84) / 2, 129);
    remove.textSize = 12;
    remove.onPress = [] {};  // keeps the press from the slot below
    remove.onUse = [this, slot] { selectDelete(slot); };
  }
  if (!found.empty()) found.rbegin()->second->setDepth(0);  // keys begin at the first child
  splash = &make<Splash>();
}

void SaveMenu::script() {
  for (int slot = 1; slot <= SaveData::autosave; ++slot)
    if (stage::takeBroken("VDR4" + SaveData::nameOf(slot)))
      Question::tell(*parent(), text("save.unreadable"), caption(slot));
}

void SaveMenu::selectFile(int slot) {
  if (loadSlot) return loadSlot(slot);
  if (!SaveData::isFilled(slot)) return saveFile(slot);
  Question::ask(
      *parent(), text("save.overwriteAsk"), [this, slot] { saveFile(slot); }, {}, caption(slot));
}

void SaveMenu::saveFile(int slot) {
  stage::ignoreDoubleClick();  // a double click must not overwrite the new save
  if (!Options::enableStores) {
    busy = true;
    removeChildren();
    auto& dots = make<kit::Dots>();
    dots.moveTo(width / 2, height / 2);
  }
  SaveData::saveGame(SaveData::nameOf(slot), [menu = stage::Link<SaveMenu>(this), slot](bool saved) {
    busy = false;
    if (!menu) return;
    menu->init();
    if (!saved) {
      stage::playSound("refused");
      Question::tell(*menu->parent(), text("save.failed"));
      return;
    }
    menu->splash->moveTo(pitchX * ((slot - 1) % 4) + wide / 2, pitchY * ((slot - 1) / 4) + 60);
    menu->splash->go("saved");
  });
}

void SaveMenu::selectDelete(int slot) {
  auto remove = [this, slot] {
    SaveData::deleteGame(slot, [menu = stage::Link<SaveMenu>(this)](bool deleted) {
      if (!menu) return;
      menu->init();
      if (!deleted) Question::tell(*menu->parent(), text("save.notDeleted"));
    });
  };
  Question::ask(*parent(), text("save.deleteAsk"), remove, {}, caption(slot));
}

// ---------------------------------------------------------------- files

void SaveMenu::exportFile(Clip& page) {
  SaveData::exportGame([page = stage::Link<Clip>(page)](const std::string& path) {
    if (page) Question::tell(*page, path.empty() ? text("save.noPermission") : text("save.exported", {path}));
  });
}

void SaveMenu::load(Clip& page, const std::string& path) {
  const auto record = stage::readFile(path);
  if (!record || !MainMenu::beginWith(*record)) Question::tell(page, text("save.unusable"));
}

void SaveMenu::chooseFile(Clip& page, std::size_t from) {
  constexpr std::size_t atOnce = 6;
  std::vector<std::pair<files::file_time_type, files::path>> found;
  for (auto& folder : SaveData::importFolders()) {
    std::error_code none;
    for (files::directory_iterator one(folder, none), end; !none && one != end; one.increment(none))
      if (one->path().extension() == ".meow") found.emplace_back(one->last_write_time(none), one->path());
  }
  std::sort(found.rbegin(), found.rend());
  if (found.empty()) {
    Question::tell(page, text("save.noFiles", {SaveData::exportFolder()}));
    return;
  }
  std::vector<Question::Choice> choices;
  for (std::size_t i = from; i < std::min(found.size(), from + atOnce); ++i)
    choices.push_back({"file" + std::to_string(i - from + 1),
                       SaveData::captionOf(found[i].second) + "   " + dateOf(found[i].first), "blue",
                       [&page, path = found[i].second.string()] { load(page, path); }});
  if (found.size() > atOnce)
    choices.push_back({"more", ">", "teal",
                       [&page, next = from + atOnce < found.size() ? from + atOnce : 0] { chooseFile(page, next); }});
  choices.push_back({"cancel", text("word.cancel"), "red", {}});
  page.make<Question>(text("title.loadBackup"), "", choices, 560);
}
