#include "services/heartbeat.h"

#include <algorithm>
#include <array>

#include "data/texts.h"
#include "services/adolescent_mode.h"
#include "services/facade.h"
#include "services/overlay.h"
#include "services/settings.h"
#include "services/words.h"
#include "stage/clock.h"
#include "stage/digest.h"

using stage::Json;
using StringUtils::number;

namespace {

constexpr int mostFailures = 5, longestGap = 24 * 60 * 60;  // in a row; seconds
enum Code { END = 100, PLAY = 200, NOTICE = 201, COUNTDOWN = 202, STOP = 203, BAD_TOKEN = 402 };
enum PopupType { WINDOW = 1, BANNER = 2 };

}  // namespace

VerifyQelmAntiaddiction::VerifyQelmAntiaddiction(VerifyTool& tool, VerifyQelmAdolescentModel& adolescentModel)
    : verifyTool(tool), verifyPanels(tool.verifyPanels), adolescentModel(adolescentModel) {
  Instance = this;
}

VerifyQelmAntiaddiction::~VerifyQelmAntiaddiction() {
  for (int timer : {heartTimer, gameTimer, countTimer}) stage::stopTimer(timer);
  if (Instance == this) Instance = nullptr;
}

void VerifyQelmAntiaddiction::startAntiAddiction(const std::optional<VerifyQelmUserInfo>& record) {
  stopAntiAddiction();
  heartErrorCount = 0;
  if (!record) return;
  userInfo = *record;
  firstHeart();
}

// A countdown goes on: only the store ends it.
void VerifyQelmAntiaddiction::stopAntiAddiction() {
  ++restarts;
  stopTimer();
  stopHeartTimer();
  verifyPanels.closePopupPanel();
  verifyPanels.showProcess(false);
  adolescentModel.openGame();
}

void VerifyQelmAntiaddiction::startTimer(std::function<void()> action) {
  stopTimer();
  countTimer = stage::after(5000, std::move(action));
}
void VerifyQelmAntiaddiction::stopTimer() { stage::stopTimer(std::exchange(countTimer, 0)); }

// ---------------------------------------------------------------- reports

void VerifyQelmAntiaddiction::firstHeart() {
  VerifyQelm::Instance->showMask();
  send(true);
}

void VerifyQelmAntiaddiction::retryHeart() {
  adolescentModel.openGame();
  VerifyQelm::Instance->showMask();
  heartErrorCount = 0;
  send(false);
}

void VerifyQelmAntiaddiction::retry(bool first) {
  if (first) firstHeart();
  else retryHeart();
}

// In real time: getBJTimestamp(), which the store uses, jumps with summer time.
int VerifyQelmAntiaddiction::duration() const {
  return int(std::clamp<std::time_t>(stage::now() - gameStartTime, 0, 1 << 30));
}

std::string VerifyQelmAntiaddiction::addressOf(bool first) const {
  stage::Fields fields{{"ptid", "1020"}, {"gid", Settings::value("game")}, {"uid", userInfo.user_info_sdk_id}};
  if (!first) {
    fields.emplace_back("is_adult", std::to_string(is_adult));
    fields.emplace_back("token", token.empty() ? "null" : token);
    fields.emplace_back("duration", std::to_string(duration()));
  }
  return VerifyPanels::GetURLRequest(Settings::value("heartbeat"), "GET", fields).url;
}

void VerifyQelmAntiaddiction::send(bool first) {
  startTimer([this, first] { weakNetwork(first); });
  verifyPanels.HttpRequestWithUrl(
      addressOf(first),
      [this, first, start = restarts](const std::string& reply) {
        if (start != restarts) return;
        stopTimer();
        if (first) adolescentModel.openGame();
        handleHeartResult(reply, first);
      },
      [this, first, start = restarts] {
        if (start != restarts || !stage::runs(countTimer)) return;  // too late: the player has been told
        stopTimer();
        ++heartErrorCount;
        if (heartErrorCount >= mostFailures) {
          heartErrorCount = 0;
          networkError(text("service.noNetwork"), first);
        } else if (first) {
          firstHeart();
        } else {
          send(false);
        }
      });
}

void VerifyQelmAntiaddiction::startHeartTimer() {
  heartErrorCount = 0;
  stopHeartTimer();
  const int seconds = std::min(number(heartResult["interval"]), longestGap);
  if (seconds < 1) return stopAntiAddiction();
  heartTimer = stage::every(seconds * 1000, [this] { send(false); });
}
void VerifyQelmAntiaddiction::stopHeartTimer() { stage::stopTimer(std::exchange(heartTimer, 0)); }

void VerifyQelmAntiaddiction::weakNetwork(bool first) {
  if (!VerifyQelm::isTest) return networkError(text("service.noNetwork"), first);
  stopTimer();
  verifyPanels.openWindowPanel(
      text("service.notice"), message, text("service.quit"), text("service.noReports"), text("service.retry"),
      [this] { verifyTool.quitGame(); }, [this] { stopAntiAddiction(); }, [this, first] { retry(first); });
}

void VerifyQelmAntiaddiction::networkError(const std::string& words, bool first) {
  stopTimer();
  verifyPanels.openWindowOfTwoButton(
      text("service.notice"), words, text("service.quit"), text("service.retry"), [this] { verifyTool.quitGame(); },
      [this, first] { retry(first); });
}

// Sent while the game ends: main() still waits up to a second for replies.
void VerifyQelmAntiaddiction::lastHeartRequest() {
  if (is_adult != 1) verifyPanels.HttpRequestWithUrl(addressOf(false), {}, {});
}

// ---------------------------------------------------------------- what the store answers

void VerifyQelmAntiaddiction::handleHeartResult(const std::string& reply, bool first) {
  verifyPanels.showProcess(false);
  heartErrorCount = 0;
  const Json read = Json::parse(reply).value_or(Json());
  if (!read.isObject()) return VerifyTool::appDebug(reply);
  const int code = number(read["code"]);
  // During a countdown only replies that end it count.
  if (stage::runs(gameTimer) && code != END && code != STOP) return;
  message = read["message"].text();
  heartResult = read["result"];
  is_adult = number(heartResult["idcard_status"]);
  token = StringUtils::written(heartResult["token"]);
  if (first) {
    gameStartTime = stage::now();
    verifyTool.onQuitGame = [this] { lastHeartRequest(); };
  }
  if (code == END || code == STOP) stopGameTimer();
  if (code == END) {
    verifyTool.onQuitGame = {};
    return stopAntiAddiction();
  }
  if (code < PLAY || code > STOP) {
    stopHeartTimer();
    if (code == BAD_TOKEN) token.clear();
    return networkError(message.empty() ? text("service.unknown") : message, first);
  }
  const Json popups = code == PLAY ? Json() : heartResult["pop_config"];
  const bool window =
      std::any_of(popups.begin(), popups.end(), [](const Json& popup) { return number(popup["type"]) == WINDOW; });
  if (code == STOP && window) stopHeartTimer();
  else startHeartTimer();
  if (!window) adolescentModel.openGame();
  for (const Json& popup : popups) openTipWindow(popup);
  if (code == COUNTDOWN) startGameTimer(number(heartResult["time_remaining"]));
}

void VerifyQelmAntiaddiction::openTipWindow(const Json& popup) {
  const Json &link = popup["link"], &buttons = popup["buttons"];
  const std::string name = link["name"].text(), url = link["url_info"]["url"].text();
  std::string words = popup["content"].text();
  if (number(popup["type"]) == BANNER) return verifyPanels.openPopupPanel(words, name, url);
  if (number(popup["type"]) != WINDOW || !buttons.isArray() || !buttons.size() || buttons.size() > 3) return;
  if (popup["tips"].size()) words += "<br>";
  for (const Json& tip : popup["tips"]) words += "<br>" + tip.text();
  if (link.isObject()) words += "<br><br><a href=\"" + url + "\">" + name + "</a>";
  std::array<std::string, 3> labels;
  std::array<VerifyPanels::Action, 3> actions;
  static constexpr std::size_t places[][3] = {{1}, {0, 2}, {0, 1, 2}};
  for (std::size_t i = 0; i < buttons.size(); ++i) {
    const Json& button = buttons.at(i);
    const std::size_t place = places[buttons.size() - 1][i];
    labels[place] = button["name"].text();
    if (labels[place].empty()) labels[place] = text("word.ok");  // without a label the button would be hidden
    actions[place] = [this, func = button["func"].text()] { handleButtonFunc(func); };
  }
  verifyPanels.openWindowPanel(popup["title"].text(), words, labels[0], labels[1], labels[2], actions[0], actions[1],
                               actions[2]);
}

void VerifyQelmAntiaddiction::handleButtonFunc(const std::string& func) {
  if (func == "exit_game") verifyTool.quitGame();
  else if (func == "wssfxx") userRequestCode();
  else if (func == "exit_tips") verifyPanels.closePopupPanel();
  else adolescentModel.openGame();
}

// ---------------------------------------------------------------- the last minutes

void VerifyQelmAntiaddiction::startGameTimer(int seconds) {
  stopGameTimer();
  remainingGameTime = std::max(0, seconds);
  gameTimer = stage::every(1000, [this] { gameCountdown(); });
}
void VerifyQelmAntiaddiction::stopGameTimer() { stage::stopTimer(std::exchange(gameTimer, 0)); }

void VerifyQelmAntiaddiction::gameCountdown() {
  --remainingGameTime;
  if (remainingGameTime <= 0) {
    stopGameTimer();
    return openTipWindow(heartResult["offline"]);
  }
  for (const Json& popup : heartResult["countdown"])
    if (number(popup["moment"]) == remainingGameTime) return openTipWindow(popup);
}

// ---------------------------------------------------------------- registering

// Opens the page in the store's own program. When the player closes it, the reports begin anew.
void VerifyQelmAntiaddiction::userRequestCode() {
  VerifyQelm::Instance->showMask();
  std::string extra;
  auto add = [&](const char* name, std::string value) {
    std::erase(value, ';');  // a ';' in a name would add entries
    extra += (extra.empty() ? "" : ";") + std::string(name) + ";" + value + ";s";
  };
  add("uid", userInfo.user_info_sdk_id);
  add("nick", userInfo.user_info_sdk_nick);
  add("platform", userInfo.user_info_sdk_type);
  add("key", "paysdk");
  add("app_id", Settings::value("game"));
  add("sign_info", stage::md5(Settings::value("registration.salt") + verifyTool.getSign()));
  verifyTool.activeActivity(VerifyQelm::qelmPackageName, VerifyQelm::idCardActivityName, VerifyQelm::userRequestCode,
                            extra);
  startTimer([this] { verifyPanels.showProcess(false); });
}
