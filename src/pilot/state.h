// The game's state by the names that the game itself uses, for scripts and tests: "Game.mode", "SaveData.money",
// "Vuza.level", "Items.kiwi.quantity".
#pragma once
#include <functional>
#include <optional>
#include <string>

namespace pilot {

std::optional<std::string> state(const std::string& name);
// For whoever adds a part of the game with state of its own.
void tell(const std::string& name, std::function<std::string()> value);

}  // namespace pilot
