// What the publisher's services say to the player: one panel at a time over the whole game, whatever the game shows.
// Most of the time it is the blank one, under which the game is played. A panel stays until an action opens another.
//
//   panels.openWindowOfTwoButton("Title", "Text", "No", "Yes", {}, [&] { panels.openBlankPanel(); });
//
// It also keeps what all services share: one countdown, one request to a server, the way out of the game.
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
  int TodayGameSeconds = 0;  // from 86400 on it is a grown-up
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
  static inline bool DevelopMode = false;      // appDebug() is seen on the screen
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
  // To know one's own again, since others may have opened one meanwhile.
  stage::Link<stage::Clip> currentPanel() const { return panel; }

  void openBlankPanel();
  // Texts may hold the marks of marked_text.h. A button without a label is hidden, one without an action is dead.
  void openWindowPanel(const std::string& title, const std::string& text, const std::string& label0,
                       const std::string& label1, const std::string& label2, Action action0, Action action1,
                       Action action2, Action background = {}, TextAction link = {});
  void openWindowOfOneButton(const std::string& title, const std::string& text, const std::string& label, Action action,
                             Action background = {}, TextAction link = {});
  void openWindowOfTwoButton(const std::string& title, const std::string& text, const std::string& first,
                             const std::string& last, Action firstAction, Action lastAction, Action background = {},
                             TextAction link = {});
  // Each action gets what is written by then.
  void openInputPanel(const std::string& title, const std::string& message, const std::string& label0,
                      const std::string& label1, const std::string& label2, TextAction action0, TextAction action1,
                      TextAction action2, const std::string& text = {});
  // Of the line that is shown: "0-9" and the like, and how many letters. Up to four digits get keys to press.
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
  // Runs once no cover lies over the game, perhaps at once.
  void whenSeen(Action action);
  void moveToTop();

  // The player has to wait. It takes the pointer at once, and is seen if it lasts.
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
  // What is written, without blanks around it: account, password; name and identity number.
  void executeLoginConfirm(const std::function<void(const std::string&, const std::string&)>& check);
  void executeRegistConfirm(
      const std::function<void(const std::string&, const std::string&, const std::string&, const std::string&)>& check);
  void openLoginRequestPanel();
  void openRegistRequestPanel();
  void showRealNameRegistrationTip(Action action);
  void toggleAgeTipWindow();
  // A registration succeeded: name and number are needed no more.
  void forgetPerson() { person.clear(), identity.clear(); }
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
  static void bogusURL(stage::HttpRequest& request);  // past all caches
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
  static void run(Action action) {  // a copy: it may open the next panel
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
  stage::Clip& sheet;  // counts in pixels of the canvas, wherever the overlay lies
  stage::Link<stage::Clip> ground, panel, process, popup, console;
  stage::Link<Field> field;  // where the letters go
  Action main;               // what the return key means there
  bool steered = false;      // by arrow keys, so that it presses what they lead to
  int spoken = 0;            // the language of the blank panel
  std::function<void()> makeInput;
  std::string restricted;
  int most = 0;
  std::string processText;
  int upkeep = 0, countdown = 0, popupTimer = 0;
  Action onCountdown, onSeen;
  stage::HttpCall request = 0;
  std::vector<std::string> lines;
  std::string account, person, identity;  // as last written; no password is kept
  LoginRes user;
  const std::unique_ptr<VerifyLoginManager> loginManager;
};
