#include "services/device.h"

#include <random>

#include "interface/notice.h"
#include "services/settings.h"
#include "stage/log.h"
#include "state/options.h"

using stage::Json;

JavaContext::Functions JavaContext::thisComputer() {
  return {{"GetDeviceId",
           [](auto&) {
             std::random_device chance;  // the game's own generators may be seeded: ids would repeat
             std::string id;
             for (int i = 0; i < 32; ++i) id += "0123456789abcdef"[chance() % 16];
             return Json(id);
           }},
          {"CheckApkVersion",
           [](auto& asked) { return Json(asked.at(0).text() == Settings::value("game.package") ? 10000 : -1); }},
          {"CheckNetwork", [](auto&) { return Json(true); }},
          {"ShowToastMessage",
           [](auto& asked) {
             notice(asked.at(0).text());
             return Json();
           }},
          {"QuitAPP", [](auto&) {
             Options::exitGame();
             return Json();
           }}};
}

JavaContext::JavaContext(std::function<Functions()> device)
    : device(std::move(device)), context(std::make_unique<Functions>(this->device())) {}

Json JavaContext::ask(std::string_view function, const std::vector<Json>& arguments) {
  if (!context) context = std::make_unique<Functions>(device());
  const auto found = context->find(function);
  if (found == context->end()) return {};
  try {
    return found->second(arguments);
  } catch (const std::exception& error) {
    stage::log("the device failed at ", function, ": ", error.what());
    return {};
  }
}

std::string JavaContext::rsaEncrypt(const std::string& message, const std::string& key) {
  return (key.empty() ? ask("RsaEncrypt", {message}) : ask("RsaEncrypt", {message, key})).text();
}
std::string JavaContext::rsaDecrypt(const std::string& message, const std::string& key) {
  return (key.empty() ? ask("RsaDecrypt", {message}) : ask("RsaDecrypt", {message, key})).text();
}

// Passes the button labels without empty ones at the end.
void JavaContext::alertDialog(const std::string& tag, const std::string& title, const std::string& message,
                              bool cancelable, const std::string& first, const std::string& second,
                              const std::string& third) {
  std::vector<Json> arguments{tag, title, message, cancelable, first, second, third};
  while (arguments.size() > 4 && arguments.back().text().empty()) arguments.pop_back();
  ask("AlertDialog", arguments);
}
