// Signing in, registering and logging out at the publisher's account server. While somebody plays, a heartbeat reports
// every ten seconds, and its reply may end the game: minors have a daily limit, and an account can't play on two
// devices at once.
//
// Every VerifyPanels has a VerifyLoginManager. Without startVerify(), as in the store's edition, it does nothing.
#pragma once
#include <optional>
#include <string>

#include "services/overlay.h"
#include "stage/json.h"

// How long the player may still play today, as the server last said, or why play has to end.
class HealthyPlayData {
 public:
  static constexpr int ADULT = 86400;  // seconds; as many or more mean an adult, without a limit
  enum Status { NORMAL, DISCONNECTED, OTHER_DEVICE };

  void setData(int seconds, const std::string& error = {}, Status status = NORMAL);
  void setConnectionStatus(Status status = NORMAL) { connectionStatus = status; }
  bool isAdult() const { return remnantSeconds >= ADULT; }
  bool mustQuit() const;
  std::string getChineseMessage() const;  // why play has to end, in the player's language

 private:
  int remnantSeconds = ADULT;
  std::string errorInfo;
  Status connectionStatus = NORMAL;
};

class VerifyLoginManager {
 public:
  explicit VerifyLoginManager(VerifyPanels& panels) : panels(panels) {}
  ~VerifyLoginManager() { stopUpdate(); }
  void startVerify();

 private:
  // addressOf: the full address of a path. read: the reply as JSON, or nothing unless it has a numeric code.
  static std::string addressOf(const std::string& path);
  std::string addressWithAccount(const std::string& path) const;
  static std::optional<stage::Json> read(const std::string& reply);

  void openLoginPanel();
  void checkLogin(const std::string& account, const std::string& password);
  void onLoginComplete(const std::string& reply);
  void openRegistPanel();
  void checkRegist(const std::string& account, const std::string& password, const std::string& name,
                   const std::string& cid);
  void onRegistComplete(const std::string& reply);
  void startGame();
  void onLogoutRequest();
  void logOut();
  void onLogoutComplete(const std::string& info);
  void resetLoginData();
  void tip(const std::string& words, void (VerifyLoginManager::*then)());

  // The heartbeat, in play_time.cpp.
  void startUpdate();
  void stopUpdate();
  void sendHeart();
  void onHeartComplete(const std::string& reply);
  void onHeartIoError();
  void update();

  VerifyPanels& panels;
  bool showedAgeTip = false;
  HealthyPlayData healthyPlayData;
  int heartTimer = 0, watch = 0, heartErrorCount = 0;
};
