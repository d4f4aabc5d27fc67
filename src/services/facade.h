// The only door between the game and its publisher's services. Main::play opens it once; tools and tests that don't go
// without, and then whatever the game tells here does nothing.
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
  // `seen` follows when what lies below can be seen, after all that a player is told and asked before he plays.
  static void open(std::function<void()> seen = {});
  static void close();
  static inline VerifyTool* Instance = nullptr;
  ~VerifyTool();

  // Editions. Players sign in at the publisher's own account server, and their saves are kept in the cloud; or there is
  // a joystick on the screen, and somebody wants it.
  //
  // Saves also stay on this computer, for whoever plays here. Where each account is to have its own and no others,
  // switch Options::enableStores and applicationFeatures off, too.
  static inline bool UseVerifyGov = false, HasController = false, UseController = false;

  // ---- what the game tells and asks

  static std::string AgeTip();  // for whom the game is
  static void showAgeTip();
  static void subscribeVDR5();  // the page of the next game
  // After each save, and when a slot was deleted.
  static void saveDataToService(const std::string& name, const stage::Json& record,
                                std::function<void(bool saved)> saved = {});
  static void deleteServiceData(const std::string& name);
  void moveVerifyPanelsToTop();
  void quitGame();
  void logout();

  // ---- for the other services

  VerifyPanels& verifyPanels;
  const std::unique_ptr<JavaContext> javaContext;
  std::unique_ptr<VerifyQelm> verifyQelm;  // the start of the store's edition
  std::unique_ptr<VerifyGov> verifyGov;    // saves in the cloud, in the edition with accounts
  std::function<void()> onQuitGame;        // before a button of the services ends the game

  std::string getSign();
  bool checkApkInstall(const std::string& package);
  void activeActivity(const std::string& package, const std::string& activity, int request, const std::string& extra);
  static void appDebug(const std::string& text);
  // Written as Base64, without a key. What can't be read stays as it is.
  static std::string encryptData(const std::string& text);
  static std::string decryptData(const std::string& text);

  // For a device with a back key, which leaves the game only when it is pressed twice. True: the device may have it.
  static bool onKeyDown(const stage::Input& input);
  static inline double lastKeyDownTime = 0;

  // Where the overlay lies, in pixels of the canvas.
  void setVerifyPanelScale(double x, double y);
  void setVerifyPanelPosition(int x, int y);
  void setVerifyPanelPositionY(double y);
  void setVerifyPanelSize(bool large);

 private:
  VerifyTool();
};
