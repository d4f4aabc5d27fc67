// The heartbeat of VerifyLoginManager: tells the account server who plays, and ends the game if the reply says so.
#include <climits>

#include "data/texts.h"
#include "services/accounts.h"
#include "services/dates.h"
#include "services/words.h"
#include "stage/stage.h"

using StringUtils::number;

namespace {

struct HeartRes {
  int code;
  std::string Info;  // for the player
  int TodayGameSeconds;
};

constexpr int interval = 10000, mostFailures = 5;  // milliseconds; in a row
enum Code { ACCEPTED = 0, TIME_OVER = -1, CURFEW = -2, ELSEWHERE = -99 };

}  // namespace

void HealthyPlayData::setData(int seconds, const std::string& error, Status status) {
  remnantSeconds = seconds;
  errorInfo = error;
  connectionStatus = status;
}

bool HealthyPlayData::mustQuit() const {
  return remnantSeconds <= 0 || connectionStatus != NORMAL || !errorInfo.empty();
}

std::string HealthyPlayData::getChineseMessage() const {
  if (!errorInfo.empty()) return errorInfo;
  if (connectionStatus == OTHER_DEVICE) return text("account.otherDevice");
  return text(connectionStatus == DISCONNECTED ? "account.disconnected" : "account.timeOver");
}

void VerifyLoginManager::startUpdate() {
  if (stage::runs(heartTimer)) return;
  heartErrorCount = 0;
  heartTimer = stage::every(interval, [this] { sendHeart(); });
  watch = stage::eachTick([this] { update(); });
  VerifyPanels::consoleLog("  [heart]" + DateUtils::getCurrentTime() + " start");
}

void VerifyLoginManager::stopUpdate() {
  stage::stopTimer(std::exchange(heartTimer, 0));
  stage::stopTimer(std::exchange(watch, 0));
}

// Replies after a logout are ignored: another player may have logged in meanwhile.
void VerifyLoginManager::sendHeart() {
  panels.HttpRequestWithUrl(
      addressWithAccount("/v1/user/heart_s"),
      [this, asked = watch](const std::string& reply) {
        if (asked == watch) onHeartComplete(reply);
      },
      [this, asked = watch] {
        if (asked == watch) onHeartIoError();
      });
}

void VerifyLoginManager::onHeartComplete(const std::string& reply) {
  if (VerifyPanels::ShowHeartLog) VerifyPanels::consoleLog("  [heart]" + reply + DateUtils::getCurrentTime());
  const auto answer = read(reply);
  if (!answer) return;
  heartErrorCount = 0;
  const HeartRes heart{number((*answer)["code"]), (*answer)["Info"].text(), number((*answer)["TodayGameMinites"])};
  if (heart.code == ACCEPTED) {
    if (answer->has("TodayGameMinites")) healthyPlayData.setData(heart.TodayGameSeconds);
    return;
  }
  VerifyPanels::appDebug("heart_s: " + std::to_string(heart.code));
  const bool late = heart.code == TIME_OVER || heart.code == CURFEW;
  if (heart.code == ELSEWHERE) healthyPlayData.setConnectionStatus(HealthyPlayData::OTHER_DEVICE);
  else healthyPlayData.setData(INT_MIN, heart.Info.empty() && !late ? text("service.unknown") : heart.Info);
}

void VerifyLoginManager::onHeartIoError() {
  VerifyPanels::appDebug("heart_s|心跳错误次数:" + std::to_string(++heartErrorCount));
  if (heartErrorCount > mostFailures)
    healthyPlayData.setData(INT_MIN, text("account.disconnected"), HealthyPlayData::DISCONNECTED);
}

// Logs out first, so that nothing that follows is saved into this account.
void VerifyLoginManager::update() {
  if (!panels.isLoggedIn || !healthyPlayData.mustQuit()) return;
  const std::string why = healthyPlayData.getChineseMessage();
  VerifyPanels::consoleLog("mustQuit!! " + why);
  resetLoginData();
  panels.logoutGameComplete();
  panels.openTipPanel([this] { panels.quitGame(); }, why, "", text("service.quit"));
}
