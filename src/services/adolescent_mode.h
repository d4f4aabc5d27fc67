// A guardian can limit play to ninety minutes a day, with none between 22:00 and 8:00. Their code of four digits
// switches this mode off, also when the day's minutes are used up.
//
// Nothing in this edition offers the mode; startAdolescentModel() is its entry point.
#pragma once
#include <functional>
#include <string>

#include "stage/clip.h"

class VerifyPanels;

class VerifyQelmAdolescentModel {
 public:
  explicit VerifyQelmAdolescentModel(VerifyPanels& panels);
  ~VerifyQelmAdolescentModel();
  static inline VerifyQelmAdolescentModel* Instance = nullptr;

  // Explains the mode, or begins to count if it is on.
  void startAdolescentModel();
  // Other services return to the game through this. At night, or with no minutes left, it shows the reason instead.
  void openGame();

 private:
  // Each of them opens a panel; its buttons lead to the others.
  void openIntroduction();
  void openDescription();
  void openSetPassword(const std::string& message);
  void openConfirmPassword(const std::string& message, std::function<void()> previous);
  void openModeOn();
  void openChangePassword(const std::string& message);
  void openNewPassword(const std::string& message);
  void openCloseMode(const std::string& message);
  void openTimeNotice();
  void openCurfew();
  void openTimeOver(const std::string& message);
  void openResetHelp(std::function<void()> back);

  void switchTo(bool on);
  bool isRight(const std::string& code) const;
  void startCounting();
  void countMinute();
  void stopCounting();

  VerifyPanels& panels;
  std::string password;                  // the guardian's code, stored only salted and hashed
  std::string chosen;                    // the new code until it is confirmed
  int minutes = 0, timer = 0;            // minutes left today, and the timer that counts them
  std::function<void()> reopenPrevious;  // reopens the panel from which openCloseMode() was called
  std::function<void()> showWhyClosed;   // reopens the panel that says why play is over; empty during play
  stage::Link<stage::Clip> own;          // this mode's newest panel while play is over
};
