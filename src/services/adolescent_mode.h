// Parents may limit how long somebody plays: ninety minutes a day, and never from 22:00 to 8:00. They choose a code of
// four digits; with it the mode is switched off, or a day that is over goes on.
//
// Nothing in this edition offers it: startAdolescentModel() is the way in, for whoever does.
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
  // The way back to the game for other services. At night, or after the last minute, it stays closed.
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
  std::string password;          // of the guardian, never as it is written
  std::string chosen;            // a new one, until it is confirmed
  int minutes = 0, timer = 0;    // left today
  std::function<void()> back;    // from switching it off
  std::function<void()> closed;  // opens what tells why nobody may play now
  stage::Link<stage::Clip> own;  // its last panel while the game is closed
};
