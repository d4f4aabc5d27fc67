// Reports the time played to the store at intervals, and does what the replies ask for: notices as windows and as lines
// over the game, a countdown, the page where players register with their names. The store alone decides who may play
// for how long. Without an account there, or without an address, nothing is sent and everybody may play.
#pragma once
#include <ctime>
#include <optional>
#include <string>

#include "services/start_flow.h"
#include "stage/json.h"

class VerifyQelmAdolescentModel;

class VerifyQelmAntiaddiction {
 public:
  VerifyQelmAntiaddiction(VerifyTool& tool, VerifyQelmAdolescentModel& adolescentModel);
  ~VerifyQelmAntiaddiction();
  static inline VerifyQelmAntiaddiction* Instance = nullptr;

  // Starts over with a first report.
  void startAntiAddiction(const std::optional<VerifyQelmUserInfo>& record);
  void firstHeart();
  void userRequestCode();   // opens the store's page where players register
  void lastHeartRequest();  // the last report, when a button of the panels ends the game

 private:
  void retryHeart();
  void send(bool first);
  std::string addressOf(bool first) const;
  int duration() const;  // seconds
  void handleHeartResult(const std::string& reply, bool first);
  void startHeartTimer();
  void stopHeartTimer();
  void stopAntiAddiction();
  void weakNetwork(bool first);
  void networkError(const std::string& words, bool first);
  void retry(bool first);

  void openTipWindow(const stage::Json& popup);
  void handleButtonFunc(const std::string& func);
  void startGameTimer(int seconds);
  void gameCountdown();
  void stopGameTimer();
  void startTimer(std::function<void()> action);
  void stopTimer();

  VerifyTool& verifyTool;
  VerifyPanels& verifyPanels;
  VerifyQelmAdolescentModel& adolescentModel;
  VerifyQelmUserInfo userInfo;
  int is_adult = 1;
  std::string token;
  std::time_t gameStartTime = 0;
  stage::Json heartResult;  // what the last reply asked for
  std::string message;
  int heartErrorCount = 0;  // in a row
  int remainingGameTime = 0;
  int heartTimer = 0, gameTimer = 0, countTimer = 0;
  int restarts = 0;  // counts restarts; replies to earlier reports are ignored
};
