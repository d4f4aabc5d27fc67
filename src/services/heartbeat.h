// Tells the store now and then how long somebody plays, and does what it answers: notices as windows and as lines over
// the game, a countdown, the way to the page where players register with their names. Who may play for how long is the
// store's affair. Without an account there, or without an address, it asks nothing and everybody plays.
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

  // From the beginning, with the first report.
  void startAntiAddiction(const std::optional<VerifyQelmUserInfo>& record);
  void firstHeart();
  void userRequestCode();   // to the page where players register
  void lastHeartRequest();  // when a button of these panels ends the game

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
  void retry(bool first) { first ? firstHeart() : retryHeart(); }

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
  int started = 0;  // times; replies to reports from before don't count
};
