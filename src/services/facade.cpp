#include "services/facade.h"

#include <algorithm>

#include "data/texts.h"
#include "services/cloud_saves.h"
#include "services/device.h"
#include "services/overlay.h"
#include "services/preferences.h"
#include "services/settings.h"
#include "services/stand_ins.h"
#include "services/start_flow.h"
#include "shell/main.h"
#include "stage/clock.h"
#include "stage/digest.h"
#include "state/options.h"

void VerifyTool::open(std::function<void()> seen) {
  close();
  StandIns::open();
  new VerifyTool;  // the constructor sets Instance
  Instance->moveVerifyPanelsToTop();
  Instance->verifyPanels.whenSeen(std::move(seen));
}

void VerifyTool::close() {
  delete std::exchange(Instance, nullptr);
  PlayerPrefs::forget();
}

VerifyTool::VerifyTool()
    : verifyPanels(stage::root().make<VerifyPanels>()), javaContext(std::make_unique<JavaContext>()) {
  Instance = this;
  setVerifyPanelScale(0.8, 0.8);
  setVerifyPanelPosition(-55, 0);
  if (VerifyPanels::GetDeviceId().empty()) {
    std::string id = javaContext->getDeviceId();
    std::erase(id, '-');
    VerifyPanels::SetDeviceId(id);
  }
  verifyPanels.onQuit = Options::exitGame;
  appDebug(VerifyPanels::GetDeviceId());
  VerifyPanels::UseDizozVerify = UseVerifyGov;
  VerifyPanels::ShowLogoutButton = UseVerifyGov && limitsPlay();
  VerifyPanels::ShowBackupButton = UseVerifyGov && VerifySaveFileManager::isOpen();
  if (UseVerifyGov) {
    verifyGov = std::make_unique<VerifyGov>(*this);
    // Back to the title, so that nothing of this game is saved into the account of the next player.
    verifyPanels.onLogoutComplete = [this] {
      verifyGov->restoreMedals();
      Main::backToTitle();
    };
    verifyPanels.startVerify();
  } else {
    verifyQelm = std::make_unique<VerifyQelm>(*this);
    verifyQelm->startVerify();
  }
}

VerifyTool::~VerifyTool() {
  if (VerifyPanels::Instance == &verifyPanels) verifyPanels.remove();
}

// ---------------------------------------------------------------- what the game tells and asks

bool VerifyTool::limitsPlay() {
  if (UseVerifyGov) return !Settings::value("accounts").empty();
  return !Settings::value("heartbeat").empty() && !Settings::value("player.id").empty();
}

// Lines 3 and 4 tell the rules for minors, which are true only where a service sees to them.
std::string VerifyTool::AgeTip() {
  const bool limited = limitsPlay();
  std::string words = text("title.ageText.1") + "<br>" + text("title.ageText.2") + "<br>";
  if (limited) words += text("title.ageText.3") + "<br>" + text("title.ageText.4") + "<br>";
  return words + text("title.ageText.5", {limited ? "4" : "3"});
}

void VerifyTool::showAgeTip() {
  VerifyPanels* panels = VerifyPanels::Instance;
  if (!panels) return;
  panels->openWindowOfOneButton(text("title.ageNotice"), AgeTip(), text("word.ok"),
                                [panels] { panels->openBlankPanel(); });
}

void VerifyTool::subscribeVDR5() {
  if (Instance) VerifyQelm::onEATipSubscribe();
}

void VerifyTool::saveDataToService(const std::string& name, const stage::Json& record,
                                   std::function<void(bool)> saved) {
  if (Instance && Instance->verifyGov) Instance->verifyGov->saveDataToService(name, record, std::move(saved));
}

void VerifyTool::deleteServiceData(const std::string& name) {
  if (Instance && Instance->verifyGov) Instance->verifyGov->deleteServiceData(name);
}

void VerifyTool::moveVerifyPanelsToTop() { verifyPanels.moveToTop(); }

void VerifyTool::quitGame() {
  if (auto last = onQuitGame) last();
  verifyPanels.quitGame();
}

void VerifyTool::logout() {
  if (!UseVerifyGov || !verifyPanels.isLoggedIn) return quitGame();
  verifyPanels.moveToTop();
  verifyPanels.logoutRequest();
}

// ---------------------------------------------------------------- for the other services

std::string VerifyTool::getSign() { return javaContext->getSign(); }
bool VerifyTool::checkApkInstall(const std::string& package) { return javaContext->checkApkInstall(package); }
void VerifyTool::activeActivity(const std::string& package, const std::string& activity, int request,
                                const std::string& extra) {
  javaContext->activeActivity(package, activity, request, extra);
}
void VerifyTool::appDebug(const std::string& text) { VerifyPanels::appDebug(text); }
std::string VerifyTool::encryptData(const std::string& text) { return stage::toBase64(text); }
std::string VerifyTool::decryptData(const std::string& text) { return stage::fromBase64(text).value_or(text); }

bool VerifyTool::onKeyDown(const stage::Input& input) {
  appDebug(input.key);
  const double now = stage::milliseconds();
  const bool again = now - std::exchange(lastKeyDownTime, now) <= 2000;
  if (!again && Instance) Instance->javaContext->showToastMessage(text("service.backKey"));
  return again;
}

void VerifyTool::setVerifyPanelScale(double x, double y) {
  verifyPanels.scaleX = x;
  verifyPanels.scaleY = y;
}
void VerifyTool::setVerifyPanelPosition(int x, int y) { verifyPanels.moveTo(x - stage::areaX, y - stage::areaY); }
void VerifyTool::setVerifyPanelPositionY(double y) { verifyPanels.y = y - stage::areaY; }
void VerifyTool::setVerifyPanelSize(bool large) {
  setVerifyPanelScale(large ? 1.6 : 1, large ? 1.6 : 1);
  setVerifyPanelPosition(large ? 140 : 0, large ? 40 : 0);
}
