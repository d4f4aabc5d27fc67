// What the title and the pages behind it are built from.
#pragma once
#include <functional>
#include <string>

#include "interface/panels.h"
#include "shell/main_menu.h"

namespace title {

// The valley below the castle, in the light that MainMenu::title names. `dim` (0 to 1) darkens it behind text.
void valley(stage::Clip& page, double dim = 0);
void logo(stage::Clip& page);
void sequel(stage::Clip& page);                             // a button to the next game, once there is a store
stage::Clip& ageBadge(stage::Clip& page, stage::Point at);  // "12+"

// `box` is on the canvas. The page's own (0, 0) is the corner of the game area.
kit::Button& button(stage::Clip& page, const char* name, const stage::Box& box, const std::string& caption,
                    const char* tone, const char* mark, std::function<void()> use);
// The ground of a side page, with its title and a way back to another page.
kit::Panel& panel(MainMenu& menu, stage::Clip& page, const stage::Box& box, const char* caption,
                  const std::string& back = MainMenu::TITLE);

// Each registers its pages.
void addTitle();
void addIntro();
void addSides();    // medals, options, continue, loading
void addGallery();  // pictures, music, credits

}  // namespace title
