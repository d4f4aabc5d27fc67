// The title, the pages behind it, and what they are built from.
#pragma once
#include <functional>
#include <string>

#include "interface/panels.h"
#include "interface/title_picture.h"
#include "shell/main_menu.h"

namespace title {

// Each fills an empty page.
void titlePage(stage::Clip& page);
void splash(stage::Clip& page);
void intro(stage::Clip& page);
void saves(stage::Clip& page);
void loading(stage::Clip& page);
void medals(stage::Clip& page);
void options(stage::Clip& page);
void gallery(stage::Clip& page);
void music(stage::Clip& page);
void concepts(stage::Clip& page);
void fanArt(stage::Clip& page);
void cutscenes(stage::Clip& page);
void credits(stage::Clip& page);

// `box` is on the canvas. The page's own (0, 0) is the corner of the game area.
kit::Button& button(stage::Clip& page, const char* name, const stage::Box& box, const std::string& caption,
                    const char* tone, const char* mark, std::function<void()> use);
void sequel(stage::Clip& page);  // a button to the next game, once there is a store
// The ground of a side page, with its title and a way back to another page.
kit::Panel& panel(stage::Clip& page, const stage::Box& box, const char* caption,
                  const std::string& back = MainMenu::TITLE);

}  // namespace title
