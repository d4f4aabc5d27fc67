// The device as the services see it: its ids, installed programs, messages over the game. Each call looks up one
// function by name in a table; a function that the device lacks returns a harmless default.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "stage/json.h"

class JavaContext {
 public:
  static constexpr char Tag[] = "Android";

  using Functions = std::map<std::string, std::function<stage::Json(const std::vector<stage::Json>&)>, std::less<>>;
  // What a desktop answers: a random device id (never one of the hardware), and that no other program is installed.
  static Functions thisComputer();
  explicit JavaContext(std::function<Functions()> device = thisComputer);
  // The next call opens it again.
  void disposeContext() { context.reset(); }

  std::string getDeviceId() { return textOf("GetDeviceId"); }
  std::string getDeviceInfo() { return textOf("GetDeviceInfo"); }
  std::string getGUID() { return textOf("GetGUID"); }
  std::string getIMEID() { return textOf("GetIMEID"); }
  std::string getInstallationID() { return textOf("GetInstallationID"); }
  std::string getSign() { return textOf("GetSign"); }  // of the installed package
  std::string rsaEncrypt(const std::string& message, const std::string& key = {});
  std::string rsaDecrypt(const std::string& message, const std::string& key = {});
  bool checkApkInstall(const std::string& package) { return ask("CheckApkInstall", {package}).truth(); }
  int checkApkVersion(const std::string& package) { return ask("CheckApkVersion", {package}).whole(-1); }
  bool checkNetwork(bool otherwise = false) { return ask("CheckNetwork").truth(otherwise); }
  bool checkBackground(bool otherwise = false) { return ask("CheckBackground").truth(otherwise); }

  void showToastMessage(const std::string& text) { ask("ShowToastMessage", {text}); }
  void alertDialog(const std::string& tag, const std::string& title, const std::string& message, bool cancelable = true,
                   const std::string& first = {}, const std::string& second = {}, const std::string& third = {});
  void quitApp() { ask("QuitAPP"); }
  void dispatchStatusEvent() { ask("DispatchStatusEvent"); }
  void receiver() { ask("Receiver"); }
  void activeApp(const std::string& url) { ask("ActiveApp", {url}); }
  void activeFromPackage(const std::string& package) { ask("ActiveFromPackage", {package}); }
  void activeIntent(const std::string& package, const std::string& activity, int request, const std::string& extra) {
    ask("ActiveIntent", {package, activity, request, extra});
  }
  void activeActivity(const std::string& package, const std::string& activity, int request, const std::string& extra) {
    ask("ActiveActivity", {package, activity, request, extra});
  }

  // Events of the device: "onActivityResult" with "requestId=1002;code=-1;msg=..." when a program that the game has
  // started is closed.
  std::function<void(const std::string& code, const std::string& level)> onStatus;

 private:
  stage::Json ask(std::string_view function, const std::vector<stage::Json>& arguments = {});
  std::string textOf(std::string_view function) { return ask(function).text(); }
  std::function<Functions()> device;
  std::unique_ptr<Functions> context;
};
