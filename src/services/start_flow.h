// The steps before the first picture of the game: a network check, the privacy agreement, a version check, health
// advice for four seconds and the logo for two. Meanwhile the game loads behind them.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

class JavaContext;
class VerifyPanels;
class VerifyQelmAdolescentModel;
class VerifyQelmAntiaddiction;
class VerifyTool;

// The player's account at the store.
struct VerifyQelmUserInfo {
  std::string user_info_sdk_id, user_info_sdk_nick, user_info_sdk_type;
};

class VerifyQelm {
 public:
  explicit VerifyQelm(VerifyTool& tool);
  ~VerifyQelm();
  static inline VerifyQelm* Instance = nullptr;

  // The store's own program, and its page where players register with their names.
  static constexpr char qelmPackageName[] = "com.tovr.qelm",
                        idCardActivityName[] = "com.tovr.qelm.app.ui.idcard.IdCardActivity";
  static constexpr int userRequestCode = 1002;
  static constexpr char AgreePolicyKey[] = "AgreePolicy";
  static inline bool isTest = false;  // Debug::testServices, once the flow has begun

  void startVerify();
  void showMask();  // tells the player to wait for the store
  void checkServiceVersion();
  // Open a game's page at the store, in every edition: that of the next game, or any by its number.
  static void onEATipSubscribe();
  static void openGameDetailActivity(int page);

  const std::unique_ptr<VerifyQelmAdolescentModel> verifyQelmAdolescentModel;
  const std::unique_ptr<VerifyQelmAntiaddiction> verifyQelmAntiaddiction;

 private:
  void startCheckNetwork();
  void onNetStatusChanged(bool available);
  void startPrivacyAgreement();
  void onPrivacyAgreementTextClicked(const std::string& target);
  void onCheckServiceVersionComplete(const std::string& reply);
  void openCheckVersionTipPanel(const std::string& told);
  void openRetry(const std::string& words, std::function<void()> again, std::function<void()> on);
  void afterVersionVerify();
  void onUserInfoCompleted(std::optional<VerifyQelmUserInfo> record);
  void statusHandler(const std::string& code, const std::string& level);
  void delayHandle();
  void startTimer(double seconds, std::function<void()> action);
  void stopTimer();
  void transferToMaskPanel();
  void hideMask();

  VerifyTool& verifyTool;
  VerifyPanels& verifyPanels;
  JavaContext& javaContext;
  std::optional<VerifyQelmUserInfo> userInfo;
  int gameVersion = 10000;
  std::string eventLevel;
  int countTimer = 0, eventTimer = 0;
  bool asksVersion = false;  // the version check is open; later replies are ignored
  int failures = 0;          // in a row
  bool offline = false;      // the player chose to play without these services
};
