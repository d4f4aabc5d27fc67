/*
 * Runs the steps before play as a chain of callbacks: a step opens a window, a request or a timer
 * and returns, and whatever answers it calls the next one. The way leads from the network check
 * through the privacy agreement, version check, health advice and logo to startAntiAddiction().
 * Both checks share one timer, countTimer, and one way out of a failure, openRetry(). asksVersion,
 * failures and offline carry over between steps, so the order in which they are set matters. Apart
 * from this chain, results of the store's program come in through statusHandler() and start the
 * anti-addiction step again.
 */
#include "services/start_flow.h"

#include "data/texts.h"
#include "services/adolescent_mode.h"
#include "services/dates.h"
#include "services/device.h"
#include "services/facade.h"
#include "services/heartbeat.h"
#include "services/net_checker.h"
#include "services/overlay.h"
#include "services/preferences.h"
#include "services/settings.h"
#include "services/stand_ins.h"
#include "services/words.h"
#include "stage/digest.h"
#include "state/debug.h"

// The adolescent model has to exist first, as the anti-addiction part takes a reference to it. The
// order of the members in the class decides this, not the order written here.
VerifyQelm::VerifyQelm(VerifyTool& tool)
    : verifyQelmAdolescentModel(std::make_unique<VerifyQelmAdolescentModel>(tool.verifyPanels)),
      verifyQelmAntiaddiction(std::make_unique<VerifyQelmAntiaddiction>(tool, *verifyQelmAdolescentModel)),
      verifyTool(tool),
      verifyPanels(tool.verifyPanels),
      javaContext(*tool.javaContext) {
  Instance = this;
  javaContext.onStatus = [this](const std::string& code, const std::string& level) { statusHandler(code, level); };
}

// Timers and the network monitor hold callbacks with this object's address, so they end with it.
// Instance is cleared only if it still points here: a successor may already have taken it over.
VerifyQelm::~VerifyQelm() {
  for (int timer : {countTimer, eventTimer}) stage::stopTimer(timer);
  NetChecker::onStatusChanged = {};
  NetChecker::stopMonitor();
  if (Instance == this) Instance = nullptr;
}

void VerifyQelm::showMask() {
  verifyPanels.setProcessText(text("service.wait") + "\n" + text("service.waitLong"));
  verifyPanels.showProcess(true);
}
// showMask() on an empty panel: before the game, nothing can be pressed meanwhile.
void VerifyQelm::transferToMaskPanel() {
  verifyPanels.openMaskPanel();
  showMask();
}
void VerifyQelm::hideMask() { verifyPanels.showProcess(false); }

// At most one wait runs at a time: a new one replaces the old. 5 seconds become 5000 milliseconds.
void VerifyQelm::startTimer(double seconds, std::function<void()> action) {
  stopTimer();
  countTimer = stage::after(int(seconds * 1000), std::move(action));
}
// The id goes back to 0, which also tells the failure callback in checkServiceVersion() that its
// wait is over.
void VerifyQelm::stopTimer() { stage::stopTimer(std::exchange(countTimer, 0)); }

// The installed version is read before any check, because the reply of the version check is
// compared with it.
void VerifyQelm::startVerify() {
  verifyPanels.openMaskPanel();
  gameVersion = javaContext.checkApkVersion(Settings::value("game.package"));
  startCheckNetwork();
}

// ---------------------------------------------------------------- is there a network?

void VerifyQelm::startCheckNetwork() {
  isTest = Debug::testServices;
  if (isTest || Settings::value("probe").empty()) return startPrivacyAgreement();
  transferToMaskPanel();
  // The handler is set before monitoring starts, so that even an immediate status finds it.
  // Silence for five seconds counts as no network.
  NetChecker::onStatusChanged = [this](bool available) { onNetStatusChanged(available); };
  NetChecker::monitorNetwork();
  startTimer(5, [this] { onNetStatusChanged(false); });
}

// The first status or the time-out decides. Timer, handler and monitor all end before the next
// step, or a later status would start that step a second time.
void VerifyQelm::onNetStatusChanged(bool available) {
  stopTimer();
  NetChecker::onStatusChanged = {};
  NetChecker::stopMonitor();
  hideMask();
  if (available) {
    // Failures of the network check must not count towards those of the version check.
    failures = 0;
    return startPrivacyAgreement();
  }
  openRetry(
      text("service.noNetwork"), [this] { startCheckNetwork(); }, [this] { startPrivacyAgreement(); });
}

// A dead service must not block a game that needs none: after two failures the player may go on without it. Not
// where play is limited: pulling out the cable would lift every limit.
void VerifyQelm::openRetry(const std::string& words, std::function<void()> again, std::function<void()> on) {
  const std::string &title = text("service.notice"), &retry = text("service.retry");
  // In a test the way on is offered at once, without counting a failure or setting offline.
  if (isTest) return verifyPanels.openWindowOfTwoButton(title, words, text("service.skip"), retry, on, again);
  ++failures;
  // The first failure makes the count 1 and leaves only the retry; the second makes it 2 and adds
  // the play button, unless play is limited.
  if (failures < 2 || VerifyTool::limitsPlay()) return verifyPanels.openWindowOfOneButton(title, words, retry, again);
  verifyPanels.openWindowOfTwoButton(
      title, words, text("service.play"), retry,
      [this, on] {
        // Set before on(), since that may lead straight to checkServiceVersion(), which then sends
        // no request.
        offline = true;
        on();
      },
      again);
}

// ---------------------------------------------------------------- does the player agree?

void VerifyQelm::startPrivacyAgreement() {
  // A stored consent skips the window. A refusal stores nothing, so the question comes again at
  // the next start.
  if (PlayerPrefs::getBoolean(AgreePolicyKey)) return checkServiceVersion();
  verifyPanels.openWindowOfTwoButton(
      text("service.privacy"), text("service.privacyText"), text("service.refuse"), text("service.agree"),
      [this] { verifyPanels.quitGame(); },
      [this] {
        PlayerPrefs::setBoolean(AgreePolicyKey, true);
        PlayerPrefs::save();
        checkServiceVersion();
      },
      {}, [this](const std::string& target) { onPrivacyAgreementTextClicked(target); });
}

// A link to "event:agreement.user" opens the page that this setting names.
void VerifyQelm::onPrivacyAgreementTextClicked(const std::string& target) {
  // Just these two names lead anywhere; other targets are ignored, so a link's text can't choose
  // an address itself.
  for (auto* page : {"agreement.user", "agreement.privacy"})
    if (target == std::string("event:") + page) VerifyPanels::openURL(StandIns::page(Settings::value(page)));
}

// ---------------------------------------------------------------- is there a newer version?

void VerifyQelm::checkServiceVersion() {
  const std::string& address = Settings::value("version");
  if (offline || address.empty()) return afterVersionVerify();
  // Must be true before the request goes out: the handlers of reply and failure return at once
  // while it is false.
  asksVersion = true;
  transferToMaskPanel();
  // The time is read once, so that the field "ts" and the token are made from the same number.
  const std::string game = Settings::value("game"), now = std::to_string(DateUtils::getBJTimestamp());
  const std::string token = stage::md5("#" + game + "&" + Settings::value("version.secret") + "*" + now + "|");
  // Starts before the request, whose failure callback keeps this timer's id to recognise its own
  // try.
  startTimer(5, [this] { openCheckVersionTipPanel(""); });
  const auto request = VerifyPanels::GetURLRequest(
      address, "POST", {{"gameid", game}, {"ac", "readgameversion"}, {"ts", now}, {"token", token}});
  verifyPanels.HttpRequest(
      request, [this](const std::string& reply) { onCheckServiceVersionComplete(reply); },
      [this, own = countTimer] {
        if (countTimer == own) openCheckVersionTipPanel("");  // else the wait is over, or another try is on its way
      });
}

// A late reply still counts while the version check is open, but never during play.
void VerifyQelm::onCheckServiceVersionComplete(const std::string& answer) {
  if (!asksVersion) return;
  stopTimer();
  hideMask();
  const stage::Json reply = stage::Json::parse(answer).value_or(stage::Json()), &result = reply["result"];
  if (!result.isObject()) return openCheckVersionTipPanel("");
  // The code may come as 100 or "100"; written() makes both the same text.
  if (StringUtils::written(reply["code"]) != "100") return openCheckVersionTipPanel(result["msg"].text());
  const std::string update = StringUtils::written(result["force_update"]), words = result["tiptxt"].text();
  const bool forced = update == "1", offered = forced || update == "2";
  // With version 10000 installed and 10100 in the reply, "1" demands the update and "2" offers it.
  // With 10000 in the reply, both go on to the advice, as "-1" does whatever the versions are.
  // Another value, or an update without a text, is treated like a missing answer.
  const bool older = gameVersion < StringUtils::number(result["last_client_version"]);
  if (update == "-1" || (offered && !older)) return afterVersionVerify();
  if (!offered || words.empty()) return openCheckVersionTipPanel("");
  // Closes the check before the window opens, so that a second reply can't replace it.
  asksVersion = false;
  auto open = [] { openGameDetailActivity(Settings::number("game.page")); };
  const std::string &title = text("service.notice"), &label = text("service.update");
  // The only button opens the store's page, so no way leads from here into the game.
  if (forced) return verifyPanels.openWindowOfOneButton(title, words, label, open);
  verifyPanels.openWindowOfTwoButton(
      title, words, text("service.later"), label, [this] { afterVersionVerify(); }, open);
}

// An empty text means that no usable answer came. The check stays open behind the window, so a
// late reply can still settle it.
void VerifyQelm::openCheckVersionTipPanel(const std::string& told) {
  if (!asksVersion) return;
  // Also keeps one try from failing twice: if the request breaks off after the time-out, its
  // callback finds another id and does nothing.
  stopTimer();
  hideMask();
  auto again = [this] { checkServiceVersion(); };
  // A refusal with a reason doesn't mean a dead service, so there is no way on without it.
  if (!told.empty() && !isTest)
    return verifyPanels.openWindowOfOneButton(text("service.notice"), told, text("service.retry"), again);
  openRetry(told.empty() ? text("service.noNetwork") : told, again, [this] { afterVersionVerify(); });
}

// ---------------------------------------------------------------- advice, logo, play

void VerifyQelm::afterVersionVerify() {
  asksVersion = false;
  failures = 0;
  // Each panel gets the next step as its callback, so the mask appears only after the logo.
  verifyPanels.openHealthAnnouncement([this] {
    verifyPanels.openLogoPanel([this] {
      showMask();
      // The braces make an empty optional, that is no user at all, not a user with empty fields.
      if (!VerifyTool::limitsPlay()) return onUserInfoCompleted({});
      onUserInfoCompleted(VerifyQelmUserInfo{Settings::value("player.id"), Settings::value("player.nick"),
                                             Settings::value("player.type")});
    });
  });
}

// The record is taken by value because delayHandle() passes userInfo itself, which is overwritten
// here.
void VerifyQelm::onUserInfoCompleted(std::optional<VerifyQelmUserInfo> record) {
  hideMask();
  userInfo = std::move(record);
  verifyQelmAntiaddiction->startAntiAddiction(userInfo);
}

// ---------------------------------------------------------------- pages of the store

void VerifyQelm::onEATipSubscribe() { openGameDetailActivity(Settings::number("sequel.page")); }

// Prefers the store's own program and falls back to its web page: page 123 becomes the store's
// address followed by "/a/123.htm". VerifyTool::Instance must exist by then.
void VerifyQelm::openGameDetailActivity(int page) {
  VerifyTool& tool = *VerifyTool::Instance;
  if (tool.checkApkInstall(qelmPackageName))
    return tool.activeActivity(qelmPackageName, qelmPackageName, -1,
                               "qelm://openTopic?type=gamedetail&gameId=" + std::to_string(page));
  const std::string& store = Settings::value("store");
  VerifyPanels::openURL(store.empty() ? "" : store + "/a/" + std::to_string(page) + ".htm");
}

// ---------------------------------------------------------------- when the store's program is closed

void VerifyQelm::statusHandler(const std::string& code, const std::string& level) {
  if (code != "onActivityResult") return;
  showMask();
  eventLevel = level;
  // A further result within 200 milliseconds replaces the waiting one, so only the latest is
  // handled. This timer is separate from countTimer and leaves a running check alone.
  stage::stopTimer(eventTimer);
  eventTimer = stage::after(200, [this] { delayHandle(); });
}

// Splits a text such as "request=1002;result=-1;msg=no" into pairs. The first two count by
// position, whatever their names, and "msg" by its name.
void VerifyQelm::delayHandle() {
  hideMask();
  stage::Fields fields;
  for (std::string_view rest = eventLevel; !rest.empty();) {
    const std::string_view field = rest.substr(0, rest.find(';'));
    // The last field may lack its semicolon; without the limit, one character too many would be
    // removed.
    rest.remove_prefix(std::min(rest.size(), field.size() + 1));
    const auto sign = field.find('=');
    if (sign == field.npos) break;
    fields.emplace_back(field.substr(0, sign), field.substr(sign + 1));
  }
  if (fields.size() < 2) return VerifyTool::appDebug(eventLevel);
  // Results of other requests end here. For our own, the user is passed on again even after a -1,
  // which only logs the message.
  if (fields[0].second != std::to_string(userRequestCode)) return;
  if (fields[1].second == "-1")
    for (auto& [name, value] : fields)
      if (name == "msg") VerifyTool::appDebug(value);
  onUserInfoCompleted(userInfo);
}
