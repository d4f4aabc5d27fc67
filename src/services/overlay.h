// The panels of the publisher's services: one at a time over the whole game, whatever the game shows. Most of the time
// it is the blank panel, under which the game is played. A panel stays until an action opens another.
//
//   panels.openWindowOfTwoButton("Title", "Text", "No", "Yes", {}, [&] { panels.openBlankPanel(); });
//
// VerifyPanels also holds what all services share: one countdown, one request to a server, the way to quit.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "stage/clip.h"
#include "stage/http.h"
#include "stage/stage.h"

class Field;
class VerifyLoginManager;

// Who is signed in, as the account server answered.
struct LoginRes {
  int code = 0;
  std::string Info, Account;
  std::int64_t Id = 0;
  int TodayGameSeconds = 0;  // 86400 and more: an adult
  double UTCNow = 0, Diamond = 0;
  int Savetxt = 0;  // a bit for each save in the cloud
};

class VerifyPanels : public stage::Clip {
 public:
  using Action = std::function<void()>;
  using TextAction = std::function<void(const std::string&)>;

  VerifyPanels();
  ~VerifyPanels() override;
  static inline VerifyPanels* Instance = nullptr;

  // ---- switches

  static inline bool UseDizozVerify = true;  // players sign in at the account server
  static inline bool ShowAntiAddictionButton = false, ShowLogoutButton = false, ShowBackupButton = false;
  static inline bool DevelopMode = false;      // shows appDebug() on the screen
  static inline bool AllowConsoleLog = false;  // consoleLog() goes to the terminal
  static inline bool ShowHeartLog = false;

  // ---- panels

  static constexpr std::string_view Lable_blank_panel = "blank_panel", Lable_window_panel = "window_panel",
                                    Lable_input_panel = "input_panel", Lable_tip_panel = "tip_panel",
                                    Lable_healthy_alert_panel = "healthy_alert_panel", Lable_time_panel = "time_panel",
                                    Lable_logo_panel = "logo_panel",
                                    Lable_health_game_announcement = "health_game_announcement",
                                    Lable_mask_panel = "mask_panel", Lable_loading_file_panel = "loading_file_panel",
                                    Lable_login_panel = "login_panel", Lable_regist_panel = "regist_panel";
  std::string_view currentLabel() const { return shown; }
  // Lets a service check later whether the open panel is still its own.
  stage::Link<stage::Clip> currentPanel() const { return panel; }

  void openBlankPanel();
  // Texts may hold the tags of marked_text.h. A button without a label is hidden, one without an action does nothing.
  void openWindowPanel(const std::string& title, const std::string& text, const std::string& label0,
                       const std::string& label1, const std::string& label2, Action action0, Action action1,
                       Action action2, Action background = {}, TextAction link = {});
  void openWindowOfOneButton(const std::string& title, const std::string& text, const std::string& label, Action action,
                             Action background = {}, TextAction link = {});
  void openWindowOfTwoButton(const std::string& title, const std::string& text, const std::string& first,
                             const std::string& last, Action firstAction, Action lastAction, Action background = {},
                             TextAction link = {});
  // Each action gets the text as typed so far.
  void openInputPanel(const std::string& title, const std::string& message, const std::string& label0,
                      const std::string& label1, const std::string& label2, TextAction action0, TextAction action1,
                      TextAction action2, const std::string& text = {});
  // For the open input panel: the allowed characters ("0-9") and the greatest length. Up to four digits get a keypad.
  void setInputRestrict(const std::string& characters = {});
  void setInputMaxChars(int count = 0);
  void openTipPanel(Action action, const std::string& text, const std::string& title = {},
                    const std::string& label = {});
  void openHealthyAlertPanel(Action action, const std::string& text, const std::string& label = {});
  void openTimePanel(const std::string& title, const std::string& content);
  void openRemanentTimePanel();
  void updateRemanentTime(const std::string& content);
  void openLogoPanel(Action action, double seconds = 2);
  void openHealthAnnouncement(Action action, double seconds = 4);
  void openLoadingFilePanel();
  void openMaskPanel();
  // Runs the action once the start panels no longer cover the game, which may be at once.
  void whenSeen(Action action);
  void moveToTop();

  // Tells the player to wait. Blocks the pointer at once, but shows only after half a second.
  void showProcess(bool visible);
  void setProcessText(const std::string& text);
  // A line over the blank panel or a window, for five seconds.
  void openPopupPanel(const std::string& text, const std::string& link = {}, const std::string& url = {});
  void closePopupPanel();

  // There is one countdown: while it runs, no other one starts.
  void startTimer(double seconds, Action action);
  void stopTimer();

  // ---- signing in

  void startVerify();  // in the edition with accounts
  void openLoginPanel(Action regist, Action confirm);
  void openRegistPanel(Action back, Action confirm);
  // Pass what was typed, trimmed: account and password; account, password, name and identity number.
  void executeLoginConfirm(const std::function<void(const std::string&, const std::string&)>& check);
  void executeRegistConfirm(
      const std::function<void(const std::string&, const std::string&, const std::string&, const std::string&)>& check);
  void openLoginRequestPanel();
  void openRegistRequestPanel();
  void showRealNameRegistrationTip(Action action);
  void toggleAgeTipWindow();
  // After a registration: name and identity number aren't kept.
  void forgetPerson() {
    person.clear();
    identity.clear();
  }
  bool isLoggedIn = false;
  void setUserData(const LoginRes& record) { user = record; }
  std::int64_t getUserId() const { return user.Id; }
  int getUserSavetxt() const { return user.Savetxt; }

  // ---- hooks and the game

  Action onStartGame, onAntiAddiction, onLogoutRequest, onLogoutComplete, onQuit, onBackup, onStartUpdate, onStopUpdate;
  void quitGame();
  void startGame();
  void startUpdate() { run(onStartUpdate); }
  void stopUpdate() { run(onStopUpdate); }
  void logoutRequest();
  void logoutGameComplete() { run(onLogoutComplete); }

  // ---- requests. A reply comes in a later tick; a status of 400 and above is a failure.

  static stage::HttpRequest GetURLRequest(const std::string& url, const std::string& method = "GET",
                                          const stage::Fields& data = {});
  static void bogusURL(stage::HttpRequest& request);  // adds a number, so that no cache answers
  void HttpRequest(const stage::HttpRequest& request, TextAction onComplete, Action onError);
  void HttpRequestWithUrl(const std::string& url, TextAction onComplete, Action onError,
                          const std::string& method = "GET");
  bool hasRequest() const { return request != 0; }
  void closeCurrentLoader();

  // ---- for developers; never into the game's log, since players' names may be in it

  static void appDebug(const std::string& text);
  static void consoleLog(const std::string& text);

  static void openURL(const std::string& url);
  static void SetDeviceId(const std::string& id);
  static std::string GetDeviceId();

 private:
  static void run(Action action) {  // by value: it may replace the stored action
    if (action) action();
  }
  stage::Clip& show(std::string_view label, bool raise = true);
  void cover();
  struct Form;
  void openForm(std::string_view label, const Form& form);
  std::string inField(const char* name) const;
  void holdForm(const std::string& waiting);
  void holdTheKeys();
  void hear(const stage::Input& input);
  void focusOn(Field* field);

  static inline std::int64_t HttpCounter = 0;
  std::string_view shown;
  stage::Clip& sheet;  // undoes the overlay's place and scale: children use canvas pixels
  stage::Link<stage::Clip> ground, panel, process, popup, console;
  stage::Link<Field> field;    // has the keyboard
  stage::Link<Field> covered;  // gets it back when the age notice closes
  Action onReturnKey;          // run by the return key
  bool steered = false;        // arrow keys have chosen a button, which return then presses
  int spoken = 0;              // the language of the blank panel
  std::function<void()> makeInput;
  std::string restricted;
  int maxLength = 0;
  std::string processText;
  int upkeep = 0, countdown = 0, popupTimer = 0;
  Action onCountdown, onSeen;
  stage::HttpCall request = 0;
  std::vector<std::string> lines;
  std::string account, person, identity;  // as last typed; passwords aren't kept
  LoginRes user;
  const std::unique_ptr<VerifyLoginManager> loginManager;
};
