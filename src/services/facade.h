// The game talks to its publisher's services through this class; only links.h and settings.h are used directly.
// Main::play opens it. Most tools and tests don't, and then all calls from the game do nothing.
#pragma once
#include <functional>
#include <memory>
#include <string>

#include "stage/json.h"
#include "stage/stage.h"

class JavaContext;
class VerifyGov;
class VerifyPanels;
class VerifyQelm;

class VerifyTool {
 public:
  // `seen` runs once the start panels have uncovered the game.
  static void open(std::function<void()> seen = {});
  static void close();
  static inline VerifyTool* Instance = nullptr;
  ~VerifyTool();

  // Editions. UseVerifyGov: players sign in at the publisher's own account server and have cloud saves. HasController:
  // there are on-screen keys; UseController: the player wants them.
  //
  // Saves also stay on this computer, where all its players share them. To keep accounts apart, switch off
  // Options::enableStores and Options::applicationFeatures, too.
  static inline bool UseVerifyGov = false, HasController = false, UseController = false;

  // ---- what the game tells and asks

  // Whether a service registers players and decides for how long they may play.
  static bool limitsPlay();
  static std::string AgeTip();  // the text of the age notice
  static void showAgeTip();
  static void subscribeVDR5();  // opens the page of the next game
  // The game calls these after each save, and when a slot was deleted.
  static void saveDataToService(const std::string& name, const stage::Json& record,
                                std::function<void(bool saved)> saved = {});
  static void deleteServiceData(const std::string& name);
  void moveVerifyPanelsToTop();
  void quitGame();
  void logout();

  // ---- for the other services

  VerifyPanels& verifyPanels;
  const std::unique_ptr<JavaContext> javaContext;
  std::unique_ptr<VerifyQelm> verifyQelm;  // the start sequence of the store's edition
  std::unique_ptr<VerifyGov> verifyGov;    // saves in the cloud, in the edition with accounts
  std::function<void()> onQuitGame;        // called before a button of the services ends the game

  std::string getSign();
  bool checkApkInstall(const std::string& package);
  void activeActivity(const std::string& package, const std::string& activity, int request, const std::string& extra);
  static void appDebug(const std::string& text);
  // Plain Base64, despite the names. Text that isn't Base64 is returned as it is.
  static std::string encryptData(const std::string& text);
  static std::string decryptData(const std::string& text);

  // For devices with a back key, which leaves the game only when pressed twice within two seconds. True for the second
  // press: let the device handle it.
  static bool onKeyDown(const stage::Input& input);
  static inline double lastKeyDownTime = 0;

  // Place (in pixels of the canvas) and scale of the overlay.
  void setVerifyPanelScale(double x, double y);
  void setVerifyPanelPosition(int x, int y);
  void setVerifyPanelPositionY(double y);
  void setVerifyPanelSize(bool large);

 private:
  VerifyTool();
};
