/*
 * Limits how long and at what hours a minor may play, under a guardian's four-digit code.
 * startAdolescentModel() reads the stored state and either starts counting or offers the mode.
 * While the minutes run, the rest is stored after each one, until they or the permitted hours are
 * over; showWhyClosed then holds the call that shows the reason, and openGame() uses it to bring
 * that panel back. The panels form a chain in which callbacks open the next one. A new code waits
 * in `chosen` until it is repeated, then moves to `password`, and switchTo(true) seals and stores
 * it.
 */
#include "services/adolescent_mode.h"

#include <algorithm>
#include <random>

#include "data/texts.h"
#include "interface/gui.h"
#include "services/dates.h"
#include "services/overlay.h"
#include "services/preferences.h"
#include "services/settings.h"
#include "services/words.h"
#include "stage/clock.h"
#include "stage/digest.h"

namespace {

constexpr int perDay = 90, firstHour = 8, lastHour = 22;  // minutes; play is allowed between these hours
// The names under which PlayerPrefs keeps the state. TIME holds the minutes left, which count for
// the date in DAY alone.
constexpr char OPEN[] = "AntiAddictionOpen", PASSWORD[] = "AntiAddictionPassword", DAY[] = "AntiAddictionDay",
               TIME[] = "AntiAddictionTime";

bool isNight() {
  const int hour = stage::localTime().tm_hour;
  // 8:00 to 21:59 is day; 22:00 is night already.
  return hour < firstHour || hour >= lastHour;
}

// 90 / 60.0 gives 1.5 hours, where a division of whole numbers would give 1.
std::string withHours(const char* key) { return StringUtils::formate(text(key), {GUI::formatNumber(perDay / 60.0)}); }

// ---------------------------------------------------------------- codes

std::string inHex(std::string_view bytes) {
  std::string out;
  // Being unsigned, bytes from 128 up stay positive and can index the digits: 0xa7 gives "a7".
  for (const unsigned char byte : bytes) out += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
  return out;
}

// PBKDF2 with HMAC-SHA1: with only 10,000 codes, each try has to be slow, and the salt rules out prepared tables.
std::string stretched(const std::string& code, const std::string& salt) {
  // The first of 20,000 rounds takes the salt followed by the block number 1. The length 4 is
  // needed, as the literal would otherwise end at its first zero byte. With another number of
  // rounds, codes that are already sealed would no longer open.
  std::string round = stage::hmacSha1(code, salt + std::string("\0\0\0\1", 4)), result = round;
  for (int i = 1; i < 20000; ++i) {
    round = stage::hmacSha1(code, round);
    for (std::size_t byte = 0; byte < round.size(); ++byte) result[byte] ^= round[byte];
  }
  return inHex(result);
}

// The form in which a code is stored: salt$hash.
std::string sealed(const std::string& code) {
  std::random_device chance;
  std::string salt(16, 0);
  for (char& byte : salt) byte = char(chance());
  return inHex(salt) + "$" + stretched(code, salt);
}

bool isSealed(const std::string& password) {
  // 32 digits of salt, the $ and 40 digits of a SHA-1 hash make 73. A plain code of four digits
  // can't be mistaken for that.
  return password.size() == 73 && password[32] == '$' && std::count(password.begin(), password.end(), '$') == 1 &&
         password.find_first_not_of("0123456789abcdef$") == password.npos;
}

bool opens(const std::string& password, const std::string& code) {
  if (!isSealed(password)) return password == code;  // the first versions stored the plain code
  std::string salt;
  // Turns pairs of digits back into bytes, since stretched() needs the very salt that sealed()
  // drew. The hash begins at 33, after the $.
  for (std::size_t i = 0; i < 32; i += 2) salt += char(std::stoi(password.substr(i, 2), nullptr, 16));
  return stretched(code, salt) == password.substr(33);
}

// The text that rejects a new code; empty if the code is valid.
std::string faultOf(const std::string& code) {
  if (code.empty()) return text("adolescent.empty");
  if (!StringUtils::isNumberString(code)) return text("adolescent.notDigits");
  // The code stays a text, so "0042" is valid and keeps its zeros.
  return code.size() == 4 ? "" : text("adolescent.notFour");
}

}  // namespace

// The model made last becomes the Instance, and the destructor clears it only if no later one has
// taken its place.
VerifyQelmAdolescentModel::VerifyQelmAdolescentModel(VerifyPanels& panels) : panels(panels) { Instance = this; }

VerifyQelmAdolescentModel::~VerifyQelmAdolescentModel() {
  // The timer's callback uses this object, so it must not outlive it.
  stage::stopTimer(timer);
  if (Instance == this) Instance = nullptr;
}

void VerifyQelmAdolescentModel::startAdolescentModel() {
  password = PlayerPrefs::getString(PASSWORD);
  // Without a usable code nobody could ever switch the mode off.
  const bool whole = isSealed(password) || faultOf(password).empty();
  // A mode that is on but has no usable code is treated as off and offered anew.
  if (PlayerPrefs::getBoolean(OPEN) && whole) return startCounting();
  VerifyPanels::ShowAntiAddictionButton = false;
  openIntroduction();
}

void VerifyQelmAdolescentModel::openGame() {
  // Play is allowed. The notice of the minutes left may stay, since it closes by itself.
  if (!showWhyClosed) {
    const auto shown = panels.currentLabel();
    if (shown != VerifyPanels::Lable_blank_panel && shown != VerifyPanels::Lable_time_panel) panels.openBlankPanel();
    return;
  }
  if (own == panels.currentPanel()) return;  // a guardian may be typing there
  const auto show = showWhyClosed;           // a copy, since the call replaces the member
  show();
}

void VerifyQelmAdolescentModel::switchTo(bool on) {
  PlayerPrefs::setBoolean(OPEN, on);
  if (on) {
    // Seals a code that is still plain, whether just chosen or stored by a first version. Sealing
    // a sealed one again would leave no code that opens it. Switching off doesn't touch the stored
    // code.
    if (!isSealed(password)) password = sealed(password);
    PlayerPrefs::setString(PASSWORD, password);
  }
  PlayerPrefs::save();
}

bool VerifyQelmAdolescentModel::isRight(const std::string& code) const {
  // An empty entry is refused before it can match a guardian.code that isn't set. That setting is
  // compared first, which spares the slow hash if it fits.
  return !code.empty() && (code == Settings::value("guardian.code") || opens(password, code));
}

// ---------------------------------------------------------------- switching it on

void VerifyQelmAdolescentModel::openIntroduction() {
  panels.openWindowOfTwoButton(
      text("service.notice"), text("adolescent.intro"), text("adolescent.gotIt"), text("adolescent.enter"),
      [this] { panels.openBlankPanel(); }, [this] { openDescription(); });
}

void VerifyQelmAdolescentModel::openDescription() {
  // openCloseMode() relies on this to switch the mode off. It also makes the back button lead to
  // the introduction, as startAdolescentModel() finds the mode off.
  switchTo(false);
  VerifyPanels::ShowAntiAddictionButton = false;
  panels.openWindowOfTwoButton(
      text("adolescent.mode"),
      text("adolescent.intro") + "<br><br>" + withHours("adolescent.time") + "<br><br>" + text("adolescent.night") +
          "<br><br>" + text("adolescent.needsCode"),
      text("word.back"), text("adolescent.start"), [this] { startAdolescentModel(); },
      [this] { openSetPassword(text("adolescent.setCodeText")); });
}

void VerifyQelmAdolescentModel::openSetPassword(const std::string& message) {
  panels.openInputPanel(
      text("adolescent.setCode"), message, text("adolescent.previous"), "", text("adolescent.next"),
      [this](auto&) { openDescription(); }, {},
      [this](auto& code) {
        // A rejected code opens the same panel again, with the reason as its message. The limits
        // set below don't replace this test, since a code can still be empty or too short.
        if (auto fault = faultOf(code); !fault.empty()) return openSetPassword(fault);
        chosen = code;
        openConfirmPassword(text("adolescent.setCodeText"),
                            [this] { openSetPassword(text("adolescent.setCodeText")); });
      });
  panels.setInputRestrict("0-9");
  panels.setInputMaxChars(4);
}

// Shared by the first code and a changed one; `previous` reopens the panel that led here.
void VerifyQelmAdolescentModel::openConfirmPassword(const std::string& message, std::function<void()> previous) {
  panels.openInputPanel(
      text("adolescent.confirm"), message, text("adolescent.previous"), "", text("adolescent.next"),
      [previous](auto&) { previous(); }, {},
      [this, previous](auto& code) {
        // `chosen` is kept, so the player can try the repetition again.
        if (code != chosen) return openConfirmPassword(text("adolescent.differs"), previous);
        // An earlier code was in force up to here. The new one is still plain, and openModeOn()
        // seals and stores it at once.
        password = std::exchange(chosen, "");
        openModeOn();
      });
}

// ---------------------------------------------------------------- while it is on

void VerifyQelmAdolescentModel::openModeOn() {
  switchTo(true);
  panels.openWindowPanel(
      text("adolescent.on"), withHours("adolescent.time") + "<br><br>" + text("adolescent.night"),
      text("adolescent.change"), text("adolescent.close"), text("adolescent.play"),
      [this] { openChangePassword(text("adolescent.current")); },
      [this] {
        // Has to be set before openCloseMode(), whose back button calls it.
        reopenPrevious = [this] { openModeOn(); };
        openCloseMode(text("adolescent.closeText"));
      },
      [this] { startCounting(); });
}

void VerifyQelmAdolescentModel::openChangePassword(const std::string& message) {
  panels.openInputPanel(
      text("adolescent.change"), message, text("word.back"), text("adolescent.forgot"), text("adolescent.next"),
      [this](auto&) { openModeOn(); },
      [this](auto&) { openResetHelp([this] { openChangePassword(text("adolescent.current")); }); },
      [this](auto& code) {
        if (isRight(code)) openNewPassword(text("adolescent.digits"));
        else openChangePassword(text("adolescent.wrong"));
      });
}

void VerifyQelmAdolescentModel::openNewPassword(const std::string& message) {
  panels.openInputPanel(
      text("adolescent.newCode"), message, text("word.back"), "", text("adolescent.next"),
      [this](auto&) { openModeOn(); }, {},
      [this](auto& code) {
        if (auto fault = faultOf(code); !fault.empty()) return openNewPassword(fault);
        // Going back from here changes nothing, as `password` stays the same until the repetition
        // fits.
        chosen = code;
        openConfirmPassword("", [this] { openNewPassword(text("adolescent.digits")); });
      });
}

void VerifyQelmAdolescentModel::openCloseMode(const std::string& message) {
  panels.openInputPanel(
      text("adolescent.close"), message, text("word.back"), text("adolescent.forgot"), text("adolescent.next"),
      [this](auto&) { std::exchange(reopenPrevious, {})(); },
      [this](auto&) { openResetHelp([this] { openCloseMode(text("adolescent.closeText")); }); },
      [this](auto& code) {
        if (!isRight(code)) return openCloseMode(text("adolescent.wrong"));
        stopCounting();
        // Otherwise openGame() would go on showing why play is closed.
        showWhyClosed = {};
        openDescription();
      });
  own = panels.currentPanel();
}

void VerifyQelmAdolescentModel::openResetHelp(std::function<void()> back) {
  // Without an address there is nothing to put into the usual text, so another one is shown.
  const std::string& mail = Settings::value("guardian.mail");
  panels.openWindowOfOneButton(
      text("adolescent.reset"),
      mail.empty() ? text("adolescent.noReset") : StringUtils::formate(text("adolescent.resetText"), {mail}),
      text("word.back"), std::move(back));
  own = panels.currentPanel();
}

// ---------------------------------------------------------------- minutes

void VerifyQelmAdolescentModel::startCounting() {
  // Night is tested before the minutes are touched, so a start at night stores nothing.
  if (isNight()) {
    VerifyPanels::appDebug("宵禁时间");
    return openCurfew();
  }
  const std::string today = DateUtils::getToday();
  // 37 minutes stored today stay 37, and 500 would be cut to 90; on another date the full 90 are
  // given.
  minutes = PlayerPrefs::getString(DAY) == today ? std::clamp(PlayerPrefs::getInt(TIME, perDay), 0, perDay) : perDay;
  PlayerPrefs::setString(DAY, today);
  PlayerPrefs::setInt(TIME, minutes);
  PlayerPrefs::save();
  VerifyPanels::appDebug("剩余游戏时间:" + std::to_string(minutes) + "分钟");
  if (minutes <= 0) {
    VerifyPanels::appDebug("时间耗尽");
    return openTimeOver(withHours("adolescent.overText"));
  }
  VerifyPanels::appDebug("开始游戏");
  // The play button of openModeOn() can lead here while a timer is running, and a second one would
  // take off two minutes in one.
  stopCounting();
  showWhyClosed = {};
  VerifyPanels::ShowAntiAddictionButton = true;
  panels.onAntiAddiction = [this] { openModeOn(); };
  openTimeNotice();
  timer = stage::every(60000, [this] { countMinute(); });
}

void VerifyQelmAdolescentModel::countMinute() {
  // Stored before the tests, so that a restart finds this minute used.
  PlayerPrefs::setInt(TIME, --minutes);
  PlayerPrefs::save();
  // The curfew goes first: at 22:00 it is shown whether 40 minutes are left or none.
  if (isNight()) openCurfew();
  else if (minutes <= 0) openTimeOver(withHours("adolescent.overText"));
  else if (minutes == 15 || minutes == 10 || minutes == 5) openTimeNotice();
}

void VerifyQelmAdolescentModel::stopCounting() {
  // exchange() forgets the timer's number, so that a repeated call doesn't stop it twice. The
  // countdown of the notice ends as well.
  stage::stopTimer(std::exchange(timer, 0));
  panels.stopTimer();
}

void VerifyQelmAdolescentModel::openTimeNotice() {
  panels.openTimePanel(text("adolescent.left"),
                       StringUtils::formate(text("adolescent.minutes"), {std::to_string(minutes)}));
  // The countdown of an earlier notice would close this one too soon.
  panels.stopTimer();
  panels.startTimer(3, [&panels = panels] {
    // The player may have opened another panel in the meantime, and that one must stay.
    if (panels.currentLabel() == VerifyPanels::Lable_time_panel) panels.openBlankPanel();
  });
}

void VerifyQelmAdolescentModel::openCurfew() {
  stopCounting();
  // Lets openGame() bring this window back, and serves as the way back from openCloseMode(), too.
  showWhyClosed = [this] { openCurfew(); };
  panels.openWindowOfTwoButton(
      text("adolescent.curfew"), text("adolescent.curfewText"), text("adolescent.close"), text("service.quit"),
      [this] {
        reopenPrevious = showWhyClosed;
        openCloseMode(text("adolescent.closeText"));
      },
      [this] { panels.quitGame(); });
  own = panels.currentPanel();
}

void VerifyQelmAdolescentModel::openTimeOver(const std::string& message) {
  stopCounting();
  VerifyPanels::ShowAntiAddictionButton = false;
  // Takes the usual text instead of `message`, which may be the one about a wrong code.
  showWhyClosed = [this] { openTimeOver(withHours("adolescent.overText")); };
  panels.openInputPanel(
      text("adolescent.over"), message, text("adolescent.verify"), text("adolescent.forgot"), text("service.quit"),
      [this](auto& code) {
        if (!isRight(code)) return openTimeOver(text("adolescent.wrong"));
        showWhyClosed = {};
        // The right code ends the mode altogether, not just for today, and play goes on without
        // the description that openCloseMode() shows.
        switchTo(false);
        panels.openBlankPanel();
      },
      [this](auto&) { openResetHelp(showWhyClosed); }, [this](auto&) { panels.quitGame(); });
  own = panels.currentPanel();
}
