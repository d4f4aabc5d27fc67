// The two forms in which players sign in at the account server.
#include <algorithm>
#include <cmath>

#include "data/texts.h"
#include "interface/field.h"
#include "interface/panels.h"
#include "interface/title_picture.h"
#include "services/facade.h"
#include "services/overlay.h"
#include "services/preferences.h"
#include "services/window_pieces.h"
#include "services/words.h"

using stage::Box;
using stage::Canvas;

struct VerifyPanels::Form {
  Box box;
  const char* title;
  double left, width, top, step;  // of the lines
  struct Line {
    const char *name, *caption;
    std::string content;
    bool secret = false;
  };
  std::vector<Line> lines;
  struct Use {
    const char *name, *caption, *tone;
    double y;
    Action run;
  };
  std::vector<Use> uses;  // the return key runs the first one
};

void VerifyPanels::openForm(std::string_view label, const Form& form) {
  Clip& page = show(label, false);
  showProcess(false);
  page.make<Shade>("", ground ? 0 : 0.55);
  auto& box = page.make<kit::Panel>(form.box, text(form.title));
  struct Caption : Clip {
    std::string words;
    double width = 0;
    void draw(Canvas& canvas) const override {
      auto style = kit::body(16);
      style.align = stage::TextStyle::right;
      kit::writeIn(canvas, {0, 0, width, 38}, words, style);
    }
  };
  Field* first = nullptr;
  double left = form.left;  // moved right for languages with long captions
  for (const Form::Line& line : form.lines)
    left = std::max(left, std::min(150.0, std::ceil(stage::measureText(text(line.caption), {.size = 16}).width) + 34));
  for (const Form::Line& line : form.lines) {
    auto& field = box.make<Field>(line.name, form.width + form.left - left, 38, line.secret);
    field.moveTo(left, form.top + form.step * double(&line - form.lines.data()));
    field.text = line.content;
    field.onPress = [this, &field] { focusOn(&field); };
    if (!first && line.content.empty()) first = &field;
    auto& caption = box.make<Caption>();
    caption.moveTo(14, field.y);
    caption.words = text(line.caption);
    caption.width = left - 28;
  }
  for (const Form::Use& use : form.uses) {
    const bool most = &use == form.uses.data();
    auto& button = box.make<kit::Button>(360, most ? 46 : 38, text(use.caption), use.tone);
    button.name = use.name;
    button.moveTo(30, use.y);
    button.textSize = most ? 20 : 16;
    button.onUse = use.run;
  }
  onReturnKey = form.uses.front().run;
  auto& quit = page.make<kit::Button>(126, 41, text("service.quit"), "red");
  quit.name = "button_quit";
  quit.moveTo(20, 502);
  quit.textSize = 15;
  quit.onUse = [this] { quitGame(); };
  Clip& age = title::ageBadge(page, {945, 505});
  age.name = "button_age_tip";
  age.onClick = [this] { toggleAgeTipWindow(); };
  focusOn(first);
}

void VerifyPanels::openLoginPanel(Action regist, Action confirm) {
  openForm(Lable_login_panel,
           {{290, 128, 420, 290},
            "account.login",
            96,
            288,
            48,
            56,
            {{"login_input_account", "account.name", account}, {"login_input_password", "account.password", "", true}},
            {{"login_button_confirm", "account.login", "gold", 170, std::move(confirm)},
             {"login_button_regist_new", "account.register", "blue", 228, std::move(regist)}}});
}

void VerifyPanels::openRegistPanel(Action back, Action confirm) {
  openForm(Lable_regist_panel, {{290, 84, 420, 376},
                                "account.register",
                                112,
                                272,
                                40,
                                52,
                                {{"regist_input_account", "account.name", ""},
                                 {"regist_input_password", "account.password", "", true},
                                 {"regist_input_name", "account.person", person},
                                 {"regist_input_cid", "account.identity", identity}},
                                {{"regist_button_confirm", "account.registerNow", "gold", 254, std::move(confirm)},
                                 {"regist_button_return_login", "account.toLogin", "blue", 310, std::move(back)}}});
}

std::string VerifyPanels::inField(const char* name) const {
  const auto* line = panel ? dynamic_cast<const Field*>(panel->find(name)) : nullptr;
  return line ? line->text : "";
}

void VerifyPanels::executeLoginConfirm(const std::function<void(const std::string&, const std::string&)>& check) {
  account = inField("login_input_account");
  check(StringUtils::getValidString(account), StringUtils::getValidString(inField("login_input_password")));
}

void VerifyPanels::executeRegistConfirm(
    const std::function<void(const std::string&, const std::string&, const std::string&, const std::string&)>& check) {
  account = inField("regist_input_account");
  person = inField("regist_input_name");
  identity = inField("regist_input_cid");
  check(StringUtils::getValidString(account), StringUtils::getValidString(inField("regist_input_password")),
        StringUtils::getValidString(person), StringUtils::getValidString(identity));
}

// Disables the form until it opens again, so that it isn't sent twice.
void VerifyPanels::holdForm(const std::string& waiting) {
  for (auto* name :
       {"login_button_confirm", "login_button_regist_new", "regist_button_confirm", "regist_button_return_login"})
    if (auto* button = panel ? panel->find(name) : nullptr) static_cast<kit::Button*>(button)->onUse = {};
  onReturnKey = {};
  setProcessText(waiting);
  showProcess(true);
}

void VerifyPanels::openLoginRequestPanel() {
  PlayerPrefs::setString("userAccount", account);
  PlayerPrefs::save();
  holdForm(text("account.loggingIn"));
}
void VerifyPanels::openRegistRequestPanel() { holdForm(text("account.registering")); }

void VerifyPanels::showRealNameRegistrationTip(Action action) {
  if (!panel) return;
  panel->removeChildren();  // the health advice, which the window would cover up to the middle of a line
  auto& window = panel->make<Shade>("realname_registration_window", ground ? 0 : 0.55);
  addWindow(window, text("account.tip"), text("account.realName"),
            {{{}, {"button", text("account.confirm"), std::move(action)}, {}}});
}

void VerifyPanels::toggleAgeTipWindow() {
  if (!panel) return;
  if (auto* open = panel->find("age_tip_window")) {
    open->remove();
    return focusOn(covered.get());
  }
  covered = field;
  focusOn(nullptr);
  auto& window = panel->make<Shade>("age_tip_window", 0.55);
  addWindow(window, text("title.ageNotice"), VerifyTool::AgeTip(),
            {{{}, {"button_close_age_tip", text("word.ok"), [this] { toggleAgeTipWindow(); }}, {}}});
}
