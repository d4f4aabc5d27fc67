// The game's state by the names that the game itself uses, for scripts and tests: "Game.mode", "SaveData.money",
// "Vuza.level", "Items.kiwi.quantity".
#pragma once
#include <optional>
#include <string>

namespace pilot {

std::optional<std::string> state(const std::string& name);
// All names, for error messages.
std::string states();

}  // namespace pilot
