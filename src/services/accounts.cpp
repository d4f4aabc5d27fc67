/*
 * Leads the player through logging in, registering and logging out, by opening panels and sending
 * requests whose replies come back to the on...Complete() methods. Input is checked before a
 * request goes out, and a mistake or a refusal ends in a tip that leads back to the same panel,
 * while NO_ENTRY leaves nothing but quitting. Registering doesn't log in; it returns to the login
 * panel. A good login first hands the account to panels, then the callbacks for heartbeat and
 * logout, and then starts the game.
 */
#include "services/accounts.h"

#include <cmath>

#include "data/texts.h"
#include "services/settings.h"
#include "services/words.h"
#include "state/game.h"

using stage::Json;
using StringUtils::number;

namespace {

// The reply to a registration. An Adult of 0 means a minor.
struct RegistRes {
  int code;
  std::string Info;  // for the player
  int Adult;
};

enum Code { GOOD = 0, NO_ENTRY = -9 };  // after any other code the player may try again

// The key of the text that tells the first mistake; empty if there is none.
std::string faultOf(const std::string& account, const std::string& password) {
  // The tests follow the order of the fields, so the player hears of one mistake at a time.
  if (account.empty()) return "account.noName";
  if (!StringUtils::isAlphanumericString(account)) return "account.badName";
  if (password.empty()) return "account.noPassword";
  return StringUtils::isAlphanumericString(password) ? "" : "account.badPassword";
}

std::string faultOfPerson(const std::string& name, const std::string& cid) {
  if (name.empty()) return "account.noPerson";
  if (cid.empty()) return "account.noIdentity";
  // Both ends count: 15 and 18 characters pass, 14 and 19 don't.
  return cid.size() >= 15 && cid.size() <= 18 && StringUtils::isAlphanumericString(cid) ? "" : "account.badIdentity";
}

// 0 if the value isn't an account number. These can exceed an int, and players must never share their saves.
std::int64_t accountNumber(const Json& value) {
  // Below 9e15 a double still holds whole numbers exactly. An id of 12.5, of 0 or of letters gives
  // 0, which onLoginComplete() refuses.
  const double id = std::strtod(StringUtils::written(value).c_str(), nullptr);
  return id >= 1 && id < 9e15 && id == std::floor(id) ? std::int64_t(id) : 0;
}

LoginRes loginOf(const Json& answer) {
  // The values go in by position, so their order must follow the fields of LoginRes.
  return {number(answer["code"]),
          answer["Info"].text(),
          answer["Account"].text(),
          accountNumber(answer["Id"]),
          number(answer["TodayGameMinites"]),  // seconds, despite the name
          answer["UTCNow"].number(),
          answer["Diamond"].number(),
          number(answer["Savetxt"])};
}

}  // namespace

// Plain http is used for a server on this machine only.
std::string VerifyLoginManager::addressOf(const std::string& path) {
  const std::string plain = "http://" + Settings::value("accounts");
  return (stage::isSafe(plain) ? plain : "https://" + Settings::value("accounts")) + path;
}

std::string VerifyLoginManager::addressWithAccount(const std::string& path) const {
  // The id comes from panels, so this needs a login whose setUserData() has run.
  return VerifyPanels::GetURLRequest(
             addressOf(path), "GET",
             {{"id", std::to_string(panels.getUserId())}, {"exinfo", VerifyPanels::GetDeviceId()}})
      .url;
}

std::optional<Json> VerifyLoginManager::read(const std::string& reply) {
  auto answer = Json::parse(reply);
  // A reply that isn't JSON leaves the code empty and is returned as nothing. A code of "-9"
  // passes, one of "ok" doesn't.
  const std::string code = answer ? StringUtils::written((*answer)["code"]) : "";
  if (code.empty() || code.find_first_not_of("+-.0123456789e") != code.npos)
    answer.reset();  // a malformed code would read as 0, which is GOOD
  return answer;
}

void VerifyLoginManager::tip(const std::string& words, void (VerifyLoginManager::*then)()) {
  // `then` runs later, from the panel's callback, so callers return right after a tip and leave
  // the next step to it.
  panels.openTipPanel([this, then] { (this->*then)(); }, words);
}

void VerifyLoginManager::startVerify() {
  VerifyPanels::consoleLog("==== init VerifyLoginManager ====");
  panels.openHealthAnnouncement([this] {
    // Without an account server in the settings there is no login, and the player gets straight
    // past the announcement.
    if (Settings::value("accounts").empty()) return panels.openBlankPanel();
    panels.showRealNameRegistrationTip([this] { openLoginPanel(); });
  });
}

// ---------------------------------------------------------------- logging in

void VerifyLoginManager::openLoginPanel() {
  panels.openLoginPanel([this] { openRegistPanel(); },
                        [this] {
                          panels.executeLoginConfirm([this](const std::string& account, const std::string& password) {
                            checkLogin(account, password);
                          });
                        });
  // exchange() sets the flag while reading it, so the tip comes with the first login panel and not
  // again after a failed attempt or a logout.
  if (!std::exchange(showedAgeTip, true)) panels.toggleAgeTipWindow();
}

void VerifyLoginManager::checkLogin(const std::string& account, const std::string& password) {
  std::string fault = faultOf(account, password);
  // Tested after the input, so that a typing mistake is named even while a request is running. A
  // second request isn't begun before the first has ended.
  if (fault.empty() && panels.hasRequest()) fault = "account.busy";
  if (!fault.empty()) return tip(text(fault), &VerifyLoginManager::openLoginPanel);
  panels.openLoginRequestPanel();
  panels.HttpRequest(
      VerifyPanels::GetURLRequest(
          addressOf("/v2/user/login_s"), "POST",
          {{"account", account}, {"password", password}, {"exinfo", VerifyPanels::GetDeviceId()}}),
      [this](const std::string& reply) { onLoginComplete(reply); },
      [this] { tip(text("account.noConnection"), &VerifyLoginManager::openLoginPanel); });
}

void VerifyLoginManager::onLoginComplete(const std::string& reply) {
  VerifyPanels::appDebug(reply);
  panels.showProcess(false);
  const auto answer = read(reply);
  const LoginRes login = answer ? loginOf(*answer) : LoginRes();
  // A good code without a usable account number counts as a failed connection, since the account's
  // saves couldn't be told from another player's. Without an answer, `login` is just a default
  // value, and this test leaves before it matters.
  if (!answer || (login.code == GOOD && !login.Id))
    return tip(text("account.noConnection"), &VerifyLoginManager::openLoginPanel);
  if (login.code == NO_ENTRY)
    return panels.openTipPanel([this] { panels.quitGame(); }, login.Info, "", text("service.quit"));
  if (login.code != GOOD) return tip(login.Info, &VerifyLoginManager::openLoginPanel);
  // Must come before startGame(), as the cloud saves are downloaded for this account.
  panels.setUserData(login);
  panels.isLoggedIn = true;
  // Set before startGame(), so that panels has both callbacks by the time play begins.
  panels.onStartUpdate = [this] { startUpdate(); };
  panels.onLogoutRequest = [this] { onLogoutRequest(); };
  // 86400 seconds or more mean an adult, who starts at once. With 5459 seconds the player is a
  // minor and is told 90, as just whole minutes are shown; a negative value is shown as 0. The
  // minor's game starts from the tip's callback.
  healthyPlayData.setData(login.TodayGameSeconds);
  if (healthyPlayData.isAdult()) return startGame();
  panels.openTipPanel(
      [this] { startGame(); },
      StringUtils::formate(text("account.minorLogin"), {std::to_string(std::max(0, login.TodayGameSeconds) / 60)}),
      text("account.healthy"));
}

// onStartGame downloads the account's cloud saves and then opens the blank panel.
void VerifyLoginManager::startGame() {
  // The hook is optional; without it there is nothing to download, and the blank panel opens
  // directly.
  if (panels.onStartGame) panels.startGame();
  else panels.openBlankPanel();
}

// ---------------------------------------------------------------- registering

void VerifyLoginManager::openRegistPanel() {
  panels.openRegistPanel([this] { openLoginPanel(); },
                         [this] {
                           panels.executeRegistConfirm(
                               [this](const std::string& account, const std::string& password, const std::string& name,
                                      const std::string& cid) { checkRegist(account, password, name, cid); });
                         });
}

void VerifyLoginManager::checkRegist(const std::string& account, const std::string& password, const std::string& name,
                                     const std::string& cid) {
  std::string fault = faultOf(account, password);
  // The person is checked once the account's name and password are in order, and a running request
  // is looked for last.
  if (fault.empty()) fault = faultOfPerson(name, cid);
  if (fault.empty() && panels.hasRequest()) fault = "account.busy";
  if (!fault.empty()) return tip(text(fault), &VerifyLoginManager::openRegistPanel);
  panels.openRegistRequestPanel();
  panels.HttpRequest(
      VerifyPanels::GetURLRequest(addressOf("/v2/user/regist_s"), "POST",
                                  {{"account", account},
                                   {"password", password},
                                   {"cid", cid},
                                   {"name", name},
                                   {"loginflag", "0"},
                                   {"exinfo", VerifyPanels::GetDeviceId()}}),
      [this](const std::string& reply) { onRegistComplete(reply); },
      [this] { tip(text("account.noConnection"), &VerifyLoginManager::openRegistPanel); });
}

void VerifyLoginManager::onRegistComplete(const std::string& reply) {
  VerifyPanels::appDebug(reply);
  panels.showProcess(false);
  const auto answer = read(reply);
  if (!answer) return tip(text("account.noConnection"), &VerifyLoginManager::openRegistPanel);
  const RegistRes regist{number((*answer)["code"]), (*answer)["Info"].text(), number((*answer)["Adult"])};
  if (regist.code == NO_ENTRY)
    return panels.openTipPanel([this] { panels.quitGame(); }, regist.Info, "", text("service.quit"));
  if (regist.code != GOOD) return tip(regist.Info, &VerifyLoginManager::openRegistPanel);
  // Reached after a success alone; a refusal leads back to the register panel without forgetting
  // what was entered.
  panels.forgetPerson();
  std::string words = regist.Info.empty() ? text("account.registered") : regist.Info;
  // For a minor this replaces the server's own words, too.
  if (!regist.Adult) words = text("account.minorRegistered");
  tip(words, &VerifyLoginManager::openLoginPanel);
}

// ---------------------------------------------------------------- logging out

// Asks first, except at the title: the logout button stays on the edge of every screen.
void VerifyLoginManager::onLogoutRequest() {
  if (Game::mode == Game::MAIN_MENU) return logOut();
  panels.openWindowOfTwoButton(
      text("account.logout"), text("quit.ask"), text("account.logout"), text("quit.no"), [this] { logOut(); },
      [this] { panels.openBlankPanel(); });
}

void VerifyLoginManager::logOut() {
  // Puts the question away. The player stays logged in, with the heartbeat untouched, until the
  // server has answered.
  panels.openBlankPanel();
  panels.setProcessText(text("service.wait"));
  panels.showProcess(true);
  // Both callbacks get a copy, because they run after logOut() has returned. It serves an
  // unreachable server and an unreadable reply alike, and leaves isLoggedIn as it was.
  auto failed = [this] {
    panels.showProcess(false);
    panels.openTipPanel([this] { panels.openBlankPanel(); }, text("account.logoutFailed"));
  };
  panels.HttpRequestWithUrl(
      addressWithAccount("/v2/user/logout_s"),
      [this, failed](const std::string& reply) {
        VerifyPanels::appDebug(reply);
        if (const auto answer = read(reply)) onLogoutComplete((*answer)["Info"].text());
        else failed();
      },
      failed);
}

void VerifyLoginManager::onLogoutComplete(const std::string& info) {
  // Comes before logoutGameComplete(), so that the heartbeat has stopped by the time the game is
  // wound up.
  resetLoginData();
  panels.logoutGameComplete();
  tip(info.empty() ? text("account.loggedOut") : info, &VerifyLoginManager::openLoginPanel);
}

void VerifyLoginManager::resetLoginData() {
  stopUpdate();
  panels.isLoggedIn = false;
}
