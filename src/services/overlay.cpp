/*
 * Holds the overlay's state that outlasts a single panel: who gets the keys, the one countdown,
 * the one request and the developers' log. A key goes from the stage through hear() to the field,
 * to the action of the return key or to the buttons. Countdown and replies come back later through
 * callbacks, which clear their handle before they run the stored action, so that the action can
 * start the next one. A tick handler keeps the overlay above the game's own clips.
 */
#include "services/overlay.h"

#include <algorithm>
#include <iostream>

#include "data/texts.h"
#include "interface/field.h"
#include "interface/panels.h"
#include "interface/steering.h"
#include "services/accounts.h"
#include "services/links.h"
#include "services/preferences.h"
#include "services/words.h"
#include "stage/clock.h"

using stage::Clip;
using stage::Input;

// What stays above the overlay: short notices, and the game's own questions.
static bool liesAbove(const std::unique_ptr<Clip>& one) { return one->name == "notice" || one->name == "question"; }

VerifyPanels::VerifyPanels()
    : Clip("overlay"), sheet(make<Clip>("sheet")), loginManager(std::make_unique<VerifyLoginManager>(*this)) {
  Instance = this;
  HttpCounter = std::int64_t(stage::milliseconds());
  // Undoes what VerifyTool sets for the overlay: a scale of 0.8, and 55 pixels to the left.
  sheet.x = 55 / 0.8;
  // A scale of 0.8 times 1.25 gives 1, and an x of 68.75 shrinks to 55 canvas pixels, which
  // cancels the shift to the left.
  sheet.scaleX = sheet.scaleY = 1 / 0.8;
  openBlankPanel();
  account = PlayerPrefs::getString("userAccount");
  upkeep = stage::eachTick([this] {
    if (!parent()) return;
    if (shown == Lable_blank_panel && spoken != language() && !process) openBlankPanel();  // translates its buttons
    // They would lie over the questions of the game's pages.
    if (shown == Lable_blank_panel && !panel->children().empty()) panel->visible = !stage::root().find("question");
    // A single clip above the overlay that is neither notice nor question is enough to raise it
    // again; otherwise the order stays untouched.
    const auto& all = parent()->children();
    if (!std::all_of(all.begin() + depth() + 1, all.end(), liesAbove)) moveToTop();
  });
}

VerifyPanels::~VerifyPanels() {
  // These timers call back with this, so none may outlast the overlay.
  for (int timer : {upkeep, countdown, popupTimer}) stage::stopTimer(timer);
  if (Instance == this) Instance = nullptr;
}

void VerifyPanels::moveToTop() {
  if (!parent()) return;
  toTop();
  // The clips are gathered first because toTop() changes the list being walked. Raising them in
  // their old order keeps that order among them.
  std::vector<Clip*> above;
  for (auto& one : parent()->children())
    if (liesAbove(one)) above.push_back(one.get());
  for (Clip* one : above) one->toTop();
}

// ---------------------------------------------------------------- keys

// The next field of the open panel; after the last one, the first.
static Field& fieldAfter(Field& present) {
  std::vector<Field*> fields;
  for (auto& one : present.parent()->children())
    if (auto* field = dynamic_cast<Field*>(one.get())) fields.push_back(field);
  // The present field is itself one of these children, so the search finds it and the step of one
  // goes no further than the end.
  const auto next = std::find(fields.begin(), fields.end(), &present) + 1;
  return next == fields.end() ? *fields.front() : **next;
}

// Under the blank panel the game has the keys; otherwise the open panel, so that no hero walks behind a window.
void VerifyPanels::holdTheKeys() {
  // Runs again whenever the panel, the field or the wait notice changes. Without a field the
  // overlay itself holds the keys, with an empty box.
  stage::freeKeys(*this);
  if (shown == Lable_blank_panel && !process) return;
  Clip& holder = field ? *field : static_cast<Clip&>(*this);
  stage::holdKeys(
      holder, [this](const Input& input) { hear(input); }, field ? field->hitBox : stage::Box{});
}

void VerifyPanels::focusOn(Field* chosen) {
  if (field) field->chosen = false;
  field = chosen;
  if (field) field->chosen = true;
  steered = false;
  holdTheKeys();
}

void VerifyPanels::hear(const Input& input) {
  // During a wait the keys are still held but dropped here, so the game doesn't get them and no
  // form is sent twice.
  if (process) return;
  if (input.kind == Input::letters) {
    steered = false;
    if (field) field->write(input.key);
    return;
  }
  if (field) {
    if (input.key == "backspace") return field->erase();
    if (input.key == "space") return;
    // A second tap on the notice above the form doesn't send it: its password is still missing.
    const bool isStray = input.again && field->text.empty();
    if (input.key == "return" && !steered && !isStray) return run(onReturnKey);
    if (input.key == "tab") return focusOn(&fieldAfter(*field));
  }
  if (input.again) return;
  // Any key that gets here, except return, space and escape, counts as steering. From then on
  // return goes to steer() and no longer runs onReturnKey, until letters are typed or the focus is
  // set.
  steered |= input.key != "return" && input.key != "space" && input.key != "escape";
  steer(input);
}

// ---------------------------------------------------------------- the countdown

void VerifyPanels::startTimer(double seconds, Action action) {
  // The new action is dropped, not queued. Call stopTimer() first to replace a running countdown.
  if (stage::runs(countdown)) return consoleLog("[Warning]上一个倒计时还未结束");
  onCountdown = std::move(action);
  countdown = stage::after(int(seconds * 1000), [this] {
    countdown = 0;
    run(std::exchange(onCountdown, {}));
  });
}

void VerifyPanels::stopTimer() {
  stage::stopTimer(countdown);
  countdown = 0;
  onCountdown = {};
}

// ---------------------------------------------------------------- the game

void VerifyPanels::quitGame() {
  appDebug("[quitGame]playerType=Desktop");
  try {
    run(onQuit);
  } catch (const std::exception& error) {
    // An error in the hook ends up in the log instead of reaching the caller.
    appDebug(std::string("[quitGame]Error=") + error.what());
  }
}

void VerifyPanels::startVerify() {
  if (UseDizozVerify) loginManager->startVerify();
}

void VerifyPanels::startGame() {
  consoleLog("startGame");
  if (onStartGame) consoleLog("onStartGame");
  run(onStartGame);
}

void VerifyPanels::logoutRequest() {
  closeCurrentLoader();
  run(onLogoutRequest);
}

// ---------------------------------------------------------------- requests

stage::HttpRequest VerifyPanels::GetURLRequest(const std::string& url, const std::string& method,
                                               const stage::Fields& data) {
  stage::HttpRequest request{.url = url, .method = method};
  if (data.empty()) return request;
  if (method == "POST") request.body = stage::formEncoded(data);
  else request.url += (url.find('?') == url.npos ? "?" : "&") + stage::formEncoded(data);
  return request;
}

void VerifyPanels::bogusURL(stage::HttpRequest& request) { request.url += "&bogus=" + std::to_string(HttpCounter++); }

void VerifyPanels::HttpRequest(const stage::HttpRequest& asked, TextAction onComplete, Action onError) {
  // The overlay may be gone when the reply comes.
  request = stage::askHttp(asked, [self = stage::Link<VerifyPanels>(*this), onComplete = std::move(onComplete),
                                   onError = std::move(onError)](const stage::HttpReply& reply) {
    if (!self) return;
    // Cleared before the callbacks, so hasRequest() is already false in them and a request they
    // send keeps its own handle.
    self->request = 0;
    if (!reply.good()) run(onError);
    else if (onComplete) onComplete(reply.body);
  });
}

void VerifyPanels::HttpRequestWithUrl(const std::string& url, TextAction onComplete, Action onError,
                                      const std::string& method) {
  stage::HttpRequest request = GetURLRequest(url, method);
  bogusURL(request);
  HttpRequest(request, std::move(onComplete), std::move(onError));
}

void VerifyPanels::closeCurrentLoader() { stage::cancelHttp(std::exchange(request, 0)); }

// ---------------------------------------------------------------- for developers

void VerifyPanels::appDebug(const std::string& text) {
  if (!Instance) return;
  consoleLog("[appDebug]" + text);
  if (!DevelopMode) return;
  auto& lines = Instance->lines;
  if (lines.empty()) lines.push_back("Log:");
  lines.push_back(">>" + StringUtils::shortened(text, 160));
  // The oldest entry goes when a 22nd comes.
  if (lines.size() > 21) lines.erase(lines.begin());
  auto style = kit::caption(12);
  if (!Instance->console) {
    Instance->console = Instance->sheet.make<kit::Label>("", style, "console");
    Instance->console->touchable = false;
  }
  std::string all;
  for (auto& line : lines) all += line + "\n";
  static_cast<kit::Label&>(*Instance->console).text = all;
  Instance->console->toTop();
}

void VerifyPanels::consoleLog(const std::string& text) {
  if (AllowConsoleLog) std::clog << text << std::endl;
}

void VerifyPanels::openURL(const std::string& url) { Links::openLink(url); }

void VerifyPanels::SetDeviceId(const std::string& id) {
  PlayerPrefs::setString("deviceId", id);
  PlayerPrefs::save();
}
std::string VerifyPanels::GetDeviceId() { return PlayerPrefs::getString("deviceId"); }
