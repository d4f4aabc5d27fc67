// Players sign in at the publisher's account server, register there with their names, and log out again. From the first
// picture of the game until it ends, the server hears every ten seconds who plays, and may end it: minors have so much
// time a day, and nobody plays on two devices at once.
//
// Every overlay has one of these. It does nothing before startVerify(), and in the store's edition nobody calls that.
#pragma once
#include <optional>
#include <string>

#include "services/overlay.h"
#include "stage/json.h"

// How long somebody may still play today, as the server said last; or why he may not.
class HealthyPlayData {
 public:
  static constexpr int ADULT = 86400;  // seconds: from here on nobody counts them
  enum Status { NORMAL, DISCONNECTED, OTHER_DEVICE };

  void setData(int seconds, const std::string& error = {}, Status status = NORMAL);
  void setConnectionStatus(Status status = NORMAL) { connectionStatus = status; }
  bool isAdult() const { return remnantSeconds >= ADULT; }
  bool mustQuit() const;
  std::string getChineseMessage() const;  // why, in the player's language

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
  // What the server is asked under this path, and what it answers: nothing if that is no answer at all.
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
  void onLogoutComplete(const std::string& info);
  void resetLoginData();
  void tip(const std::string& words, void (VerifyLoginManager::*then)());

  // play_time.cpp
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
