// What the panels of the overlay look like. All places are pixels of the canvas.
#include <algorithm>
#include <array>
#include <cmath>

#include "anim/figure.h"
#include "data/texts.h"
#include "interface/field.h"
#include "interface/panels.h"
#include "services/marked_text.h"
#include "services/overlay.h"
#include "services/preferences.h"
#include "services/words.h"
#include "shell/title.h"

using stage::Box;
using stage::Canvas;
using stage::Clip;
using stage::Matrix;

namespace {

constexpr Box whole{0, 0, stage::canvasWidth, stage::canvasHeight};
constexpr int second = stage::ticksPerSecond;

// Keeps the pointer from the game, and dims it.
class Shade : public Clip {
 public:
  Shade(std::string name, double share, std::function<void()> click = {}) : Clip(std::move(name)), share(share) {
    hitBox = whole;
    hand = bool(click);
    onClick = click ? std::move(click) : [] {};
  }
  void draw(Canvas& canvas) const override {
    if (share > 0) canvas.fill(whole, stage::rgb(0x14122c, share));
  }

 private:
  double share;
};

// The valley of the title, from the first picture until the game can be seen: by night, then day breaks.
class Ground : public Clip {
 public:
  Ground() : Clip("ground") {
    hitBox = whole;
    hand = false;
    onPress = [] {};
    auto& land = make<Clip>();
    land.x = stage::areaX, land.y = stage::areaY;
    title::valley(land);
    sky = &make<Sky>();
  }
  void breakDay(double seconds) { sky->dawn = stage::ticks(), sky->length = std::max(1.0, seconds * second); }

 private:
  struct Sky : Clip {
    long dawn = -1;
    double length = 1;
    void draw(Canvas& canvas) const override {
      static const stage::Picture stars("places/title/stars.svg");
      const double at = dawn < 0 ? 0 : double(stage::ticks() - dawn) / length;
      const double night = dawn < 0 ? 1 : std::max(0.0, 1 - at * 5);
      const double dark = dawn < 0 ? 0.8 : 0.34 * std::max(0.0, 1 - at) + 0.46 * night;
      if (dark > 0) canvas.fill(whole, stage::rgb(0x181a48, dark));
      if (night > 0) canvas.picture(stars, {}, {float(night)});
    }
  };
  Sky* sky;
};

void drawSlime(Canvas& canvas, stage::Point foot, double size, const anim::Pose& pose = {}) {
  static const auto slime = anim::Figure::foe("Slime", 1);
  canvas.push(Matrix::at(foot.x, foot.y, size, size));
  slime.draw(canvas, double(stage::ticks()), pose);
  canvas.pop();
}

class Slime : public Clip {
 public:
  Slime(double x, double y, double size) : size(size) {
    this->x = x, this->y = y;
    touchable = false;
  }
  void draw(Canvas& canvas) const override { drawSlime(canvas, {0, 0}, size); }

 private:
  double size;
};

// Four good pieces of advice over a slime that follows the last one. Its runes tell how long it stays.
class Advisory : public Clip {
 public:
  explicit Advisory(double seconds) : length(seconds * second), start(stage::ticks()) { touchable = false; }
  void draw(Canvas& canvas) const override {
    const double age = double(stage::ticks() - start);
    auto style = kit::heading(34);
    style.align = stage::TextStyle::centre;
    kit::write(canvas, 500, 69, text("service.health"), style);
    style.size = 23, style.outlineWidth = 2.5, style.colour = kit::text;
    for (int i = 1; i <= 4; ++i)
      kit::write(canvas, 500, 102 + 40 * i, text("service.health." + std::to_string(i)), style);
    drawSlime(canvas, {500, 484}, 0.95, {"doze", std::min(0.45, 0.2 + age / 200)});
    for (int z = 0; z < 3; ++z) {
      const double rise = std::fmod(age / 75 + z / 3.0, 1);
      style.size = 14 + 12 * rise;
      canvas.push(Matrix::at(560 + 40 * rise, 372 - 50 * rise), {float(std::min(1.0, 4 * std::min(rise, 1 - rise)))});
      stage::drawText(canvas, "z", style);
      canvas.pop();
    }
    for (int i = 0; i < 4; ++i) {
      canvas.push({}, {age < (4 - i) * length / 4 ? 1 : 0.28f});
      kit::draw(canvas, "stud", 452 + 32 * i - 9.2, 526 - 9.2, 1.15);
      canvas.pop();
    }
  }

 private:
  const double length;
  const long start;
};

class Awakening : public Clip {
 public:
  Awakening() : start(stage::ticks()) { touchable = false; }
  void draw(Canvas& canvas) const override {
    const double age = double(stage::ticks() - start);
    const double hop = age > 12 && age < 24 ? 26 * std::sin((age - 12) / 12 * 3.14159) : 0;
    drawSlime(canvas, {500, 484 - hop}, 0.95, age < 12 ? anim::Pose{"doze", 0.45 + age / 22} : anim::Pose{});
  }

 private:
  const long start;
};

class Busy : public Clip {
 public:
  Busy() : Clip("process"), since(stage::ticks()) {
    hitBox = whole;
    hand = false;
    onPress = [] {};
  }
  std::string words;
  void draw(Canvas& canvas) const override {
    if (stage::ticks() - since < second / 2) return;  // most answers are there by then
    kit::draw(canvas, "tip", {306, 226, 388, 108});
    drawSlime(canvas, {381, 306}, 0.5);
    const auto end = words.find('\n');
    auto style = kit::body(19);
    style.lineHeight = 1.2;
    const bool two = end != words.npos;
    kit::writeIn(canvas, {432, two ? 250.0 : 240, 250, two ? 32.0 : 80}, words.substr(0, end), style);
    if (!two) return;
    style.size = 13.5, style.colour = kit::dim;
    kit::writeIn(canvas, {432, 284, 250, 36}, words.substr(end + 1), style);
  }

 private:
  const long since;
};

// Four places for four digits.
class Cells : public Field {
 public:
  explicit Cells(std::size_t count) : Field("input_text", 68 * double(count) - 10, 58, true) { most = count; }
  void draw(Canvas& canvas) const override {
    for (std::size_t i = 0; i < most; ++i) {
      const Box cell{68 * double(i), 0, 58, 58};
      const bool next = i == length();
      kit::draw(canvas, next ? "slot-chosen" : "slot", cell);
      if (next) canvas.fill({cell.x + 17, 44, 24, 3.4}, kit::gold, 1.7);
      if (i >= length()) continue;
      canvas.fill({cell.x + 19.8, 19.8, 18.4, 18.4}, kit::ink, 9.2);
      canvas.fill({cell.x + 22.2, 22.2, 13.6, 13.6}, kit::text, 6.8);
    }
  }
};

struct Choice {
  std::string name, label;
  std::function<void()> run;
};

// The last one is what most players want; red leads out of the game.
void addButtons(Clip& panel, double y, const std::array<Choice, 3>& choices) {
  int last = -1;
  for (int i = 0; i < 3; ++i)
    if (!choices[std::size_t(i)].label.empty()) last = i;
  for (int i = 0; i <= last; ++i) {
    const Choice& choice = choices[std::size_t(i)];
    if (choice.label.empty()) continue;
    const bool leaves = choice.label == text("service.quit") || choice.label == text("service.refuse");
    auto& button = panel.make<kit::Button>(168, 42, StringUtils::shortened(choice.label, 60),
                                           leaves      ? "red"
                                           : i == last ? "gold"
                                                       : "blue");
    button.name = choice.name;
    button.x = 20 + 196 * i, button.y = y;
    button.textSize = 16;
    button.onUse = choice.run;
  }
}

// On one line, and no longer than its panel.
std::string titleOf(std::string words, double width) {
  words = StringUtils::shortened(words, 60);
  std::replace(words.begin(), words.end(), '\n', ' ');
  for (std::size_t most = 58; most > 1 && stage::measureText(words, {.size = 15}).width > width; most -= 2)
    words = StringUtils::shortened(words, most);
  return words;
}

// Both a window and its relatives: a text over one to three buttons, as high as it needs to be.
Clip& addWindow(Clip& page, const std::string& title, const std::string& words, const std::array<Choice, 3>& choices,
                std::function<void(const std::string&)> link = {}) {
  auto style = kit::body(16);
  style.width = 540, style.lineHeight = 1.6, style.shrinkTo = 360;
  auto content = std::make_unique<MarkedText>(words, style);
  content->name = "window_textArea";
  content->x = content->y = 30;
  content->onLink = std::move(link);
  const double high = std::round(content->box().height) + 116;
  auto& panel =
      page.make<kit::Panel>(Box{200, std::round((stage::canvasHeight - high) / 2), 600, high}, titleOf(title, 520));
  panel.add(std::move(content));
  addButtons(panel, high - 60, choices);
  return panel;
}

std::string ageText() {
  std::string words;
  for (int line = 1; line <= 5; ++line)
    words += (line > 1 ? "<br>" : "") + text("title.ageText." + std::to_string(line));
  return words;
}

}  // namespace

// ---------------------------------------------------------------- one panel after the other

Clip& VerifyPanels::show(std::string_view label, bool raise) {
  if (panel) panel->remove();
  field = nullptr, main = {}, makeInput = {}, steered = false;
  shown = label;
  panel = sheet.make<Clip>(std::string(label));
  panel->setDepth(ground ? 1 : 0);
  if (popup) popup->visible = label == Lable_blank_panel || label == Lable_window_panel;
  if (raise) moveToTop();
  stage::settle();
  holdTheKeys();
  return *panel;
}

void VerifyPanels::cover() {
  if (ground) return;
  ground = sheet.make<Ground>();
  ground->setDepth(0);
}

void VerifyPanels::whenSeen(Action action) {
  if (ground) onSeen = std::move(action);
  else run(action);
}

void VerifyPanels::openBlankPanel() {
  Clip& page = show(Lable_blank_panel, false);
  if (ground) ground->remove();
  run(std::exchange(onSeen, {}));
  showProcess(false);
  double y = 42;
  auto add = [&](bool on, const char* name, const char* caption, Action action) {
    if (on) {
      auto& button = page.make<kit::Button>(118, 36, text(caption), "violet");
      button.name = name;
      button.x = 10, button.y = y;
      button.onUse = std::move(action);
    }
    y += 42;
  };
  add(ShowAntiAddictionButton, "button_antiAddiction", "adolescent.mode", [this] { run(onAntiAddiction); });
  add(ShowLogoutButton, "button_logout", "account.logout", [this] { logoutRequest(); });
  add(ShowBackupButton, "button_upload", "account.upload", [this] { run(onBackup); });
}

void VerifyPanels::openWindowPanel(const std::string& title, const std::string& words, const std::string& label0,
                                   const std::string& label1, const std::string& label2, Action action0, Action action1,
                                   Action action2, Action background, TextAction link) {
  Clip& page = show(Lable_window_panel);
  showProcess(false);
  page.make<Shade>("window_background", ground ? 0 : 0.55, std::move(background));
  Clip& box = addWindow(page, title, words,
                        {{{"window_button0", label0, std::move(action0)},
                          {"window_button1", label1, std::move(action1)},
                          {"window_button2", label2, std::move(action2)}}},
                        [link = std::move(link)](const std::string& target) {
                          appDebug("[点击超链接]" + target);
                          if (stage::isWebPage(target)) openURL(target);
                          else if (link) link(target);
                        });
  if (ground) box.make<Slime>(516, 3, 0.52);
}

void VerifyPanels::openWindowOfOneButton(const std::string& title, const std::string& words, const std::string& label,
                                         Action action, Action background, TextAction link) {
  openWindowPanel(title, words, "", label, "", {}, std::move(action), {}, std::move(background), std::move(link));
}

void VerifyPanels::openWindowOfTwoButton(const std::string& title, const std::string& words, const std::string& first,
                                         const std::string& last, Action firstAction, Action lastAction,
                                         Action background, TextAction link) {
  openWindowPanel(title, words, first, "", last, std::move(firstAction), {}, std::move(lastAction),
                  std::move(background), std::move(link));
}

void VerifyPanels::openTipPanel(Action action, const std::string& words, const std::string& title,
                                const std::string& label) {
  Clip& page = show(Lable_tip_panel);
  showProcess(false);
  page.make<Shade>("", ground ? 0 : 0.55);
  addWindow(page, title.empty() ? text("account.tip") : title, words.empty() ? text("service.unknown") : words,
            {{{}, {"tip_button_confirm", label.empty() ? text("account.confirm") : label, std::move(action)}, {}}});
}

void VerifyPanels::openHealthyAlertPanel(Action action, const std::string& words, const std::string& label) {
  Clip& page = show(Lable_healthy_alert_panel);
  showProcess(false);
  page.make<Shade>("", ground ? 0 : 0.55);
  addWindow(page, "", words,
            {{{}, {"healthy_button_confirm", label.empty() ? text("account.confirm") : label, std::move(action)}, {}}});
}

void VerifyPanels::openTimePanel(const std::string& title, const std::string& content) {
  Clip& page = show(Lable_time_panel);
  page.make<Shade>("panel_bg", ground ? 0 : 0.35, [this] {
    openBlankPanel();
    stopTimer();
  });
  auto& box = page.make<kit::Panel>(Box{350, 212, 300, 122}, titleOf(title, 260));
  box.touchable = false;
  auto style = kit::heading(36);
  style.align = stage::TextStyle::centre, style.width = 280, style.shrinkTo = 60;
  auto& words = box.make<kit::Label>(content, style, "time_text_content");
  words.x = 10, words.y = 37;
}

void VerifyPanels::openRemanentTimePanel() { openTimePanel("", ""); }

void VerifyPanels::updateRemanentTime(const std::string& content) {
  if (shown != Lable_time_panel || content.empty()) return;
  static_cast<kit::Label*>(panel->find("time_text_content"))->text = content;
}

// ---------------------------------------------------------------- before the game

void VerifyPanels::openMaskPanel() {
  cover();
  show(Lable_mask_panel);
}

void VerifyPanels::openLoadingFilePanel() {
  cover();
  show(Lable_loading_file_panel);
}

void VerifyPanels::openHealthAnnouncement(Action action, double seconds) {
  cover();
  show(Lable_health_game_announcement, false).make<Advisory>(seconds);
  showProcess(false);
  startTimer(seconds, std::move(action));
}

void VerifyPanels::openLogoPanel(Action action, double seconds) {
  cover();
  Clip& page = show(Lable_logo_panel, false);
  static_cast<Ground&>(*ground).breakDay(seconds);
  auto& land = page.make<Clip>();
  land.x = stage::areaX, land.y = stage::areaY;
  title::logo(land);
  page.make<Awakening>();
  startTimer(seconds, std::move(action));
}

void VerifyPanels::showProcess(bool visible) {
  if (process) process->remove();
  process = nullptr;
  if (visible) {
    auto& busy = sheet.make<Busy>();
    busy.words = processText;
    process = busy;
  }
  holdTheKeys();
}

void VerifyPanels::setProcessText(const std::string& words) {
  processText = StringUtils::shortened(words, 300);
  if (process) static_cast<Busy&>(*process).words = processText;
}

// ---------------------------------------------------------------- a line for a moment

void VerifyPanels::openPopupPanel(const std::string& words, const std::string& link, const std::string& url,
                                  const std::string&) {
  closePopupPanel();
  if (words.empty() || (shown != Lable_blank_panel && shown != Lable_window_panel)) return;
  auto& box = sheet.make<kit::Panel>(Box{210, 24, 580, 54}, "", "tip");
  box.name = "popup_panel";
  popup = box;
  struct Clock : Clip {
    void draw(Canvas& canvas) const override { kit::draw(canvas, "clock", 17, 14); }
  };
  box.make<Clock>();
  double end = 526;
  if (!link.empty()) {
    // What it says may come from outside; it is a link as a whole.
    auto style = kit::body(16);
    const std::string label = StringUtils::shortened(link, 24);
    const double wide = std::min(200.0, stage::measureText(label, style).width);
    style.width = wide + 1, style.shrinkTo = 24;
    std::string safe;
    for (char c : label) safe += c == '<' ? "&lt;" : c == '&' ? "&amp;" : std::string(1, c);
    auto& there = box.make<MarkedText>("<a href=\"\">" + safe + "</a>", style);
    there.name = "popup_button_link";
    there.x = end - wide, there.y = 17;
    there.onLink = [url](const std::string&) {
      if (!url.empty()) openURL(url);
    };
    end -= wide + 16;
  }
  struct Words : Clip {
    std::string words;
    double width = 0;
    void draw(Canvas& canvas) const override { kit::writeIn(canvas, {54, 6, width, 42}, words, kit::body(16)); }
  };
  auto& line = box.make<Words>();
  line.words = StringUtils::shortened(words, 200), line.width = end - 54;
  auto& close = box.make<kit::Button>(34, 34, "", "red");
  close.name = "popup_button_close";
  close.x = 534, close.y = 10;
  close.onUse = [this] { closePopupPanel(); };
  struct Cross : Clip {
    void draw(Canvas& canvas) const override { kit::draw(canvas, "cross", 9, 7); }
  };
  close.make<Cross>();
  popupTimer = stage::after(5000, [this] { closePopupPanel(); });
}

void VerifyPanels::closePopupPanel() {
  stage::stopTimer(popupTimer);
  popupTimer = 0;
  if (popup) popup->remove();
  popup = nullptr;
}

// ---------------------------------------------------------------- a line to write in

void VerifyPanels::openInputPanel(const std::string& title, const std::string& message, const std::string& label0,
                                  const std::string& label1, const std::string& label2, TextAction action0,
                                  TextAction action1, TextAction action2, const std::string& content) {
  Clip& page = show(Lable_input_panel);
  showProcess(false);
  restricted.clear(), most = 0;
  const std::array<std::string, 3> labels{label0, label1, label2};
  const std::array<TextAction, 3> actions{std::move(action0), std::move(action1), std::move(action2)};
  makeInput = [=, this, &page] {
    const std::string written = field ? field->text : content;
    page.removeChildren();
    page.make<Shade>("", ground ? 0 : 0.55);
    auto& box = page.make<kit::Panel>(Box{200, 118, 600, 324}, titleOf(title, 520));
    const bool digits = restricted == "0-9" && most > 0 && most <= 4;
    auto style = kit::body(17);
    style.width = digits ? 290 : 540, style.lineHeight = 1.5, style.shrinkTo = 100;
    auto& words = box.make<kit::Label>(StringUtils::shortened(message, 600), style, "input_message");
    words.x = words.y = 30;
    // It is codes that are asked for, so nobody reads them over a shoulder.
    Field& line = digits ? box.make<Cells>(std::size_t(most)) : box.make<Field>("input_text", 540, 38, true);
    line.x = 30, line.y = 136;
    line.allowed = restricted, line.most = std::size_t(most);
    line.write(written);
    line.onPress = [this, &line] { focusOn(&line); };
    for (int key = 0; digits && key < 11; ++key) {
      const int place = key < 9 ? key : key + 1;  // 1 to 9, then 0 and a way back
      auto& button =
          box.make<kit::Button>(72, 48, key == 10 ? "" : std::to_string((key + 1) % 10), key == 10 ? "violet" : "teal");
      button.name = key == 10 ? "key_back" : "key" + button.caption;
      button.x = 336 + 80 * (place % 3), button.y = 34 + 54 * (place / 3);
      button.textSize = 22;
      button.onUse = [&line, digit = button.caption] { digit.empty() ? line.erase() : line.write(digit); };
      struct Rub : Clip {
        void draw(Canvas& canvas) const override { kit::draw(canvas, "rub", 23, 12); }
      };
      if (key == 10) button.make<Rub>();
    }
    std::array<Choice, 3> choices;
    for (std::size_t i = 0; i < 3; ++i) {
      choices[i] = {"input_button" + std::to_string(i), labels[i], [&line, action = actions[i]] {
                      if (action) action(std::string(line.text));
                    }};
      if (!labels[i].empty()) main = choices[i].run;
    }
    addButtons(box, 264, choices);
    focusOn(&line);
  };
  makeInput();
}

void VerifyPanels::setInputRestrict(const std::string& characters) {
  restricted = characters;
  if (auto make = makeInput) make();
}
void VerifyPanels::setInputMaxChars(int count) {
  most = std::max(0, count);
  if (auto make = makeInput) make();
}

// ---------------------------------------------------------------- signing in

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
  std::vector<Use> uses;  // the first one is what the return key means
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
  double left = form.left;  // some languages need more words
  for (const Form::Line& line : form.lines)
    left = std::max(left, std::min(150.0, std::ceil(stage::measureText(text(line.caption), {.size = 16}).width) + 34));
  for (const Form::Line& line : form.lines) {
    auto& field = box.make<Field>(line.name, form.width + form.left - left, 38, line.secret);
    field.x = left, field.y = form.top + form.step * double(&line - form.lines.data());
    field.text = line.content;
    field.onPress = [this, &field] { focusOn(&field); };
    if (!first && line.content.empty()) first = &field;
    auto& caption = box.make<Caption>();
    caption.x = 14, caption.y = field.y;
    caption.words = text(line.caption), caption.width = left - 28;
  }
  for (const Form::Use& use : form.uses) {
    const bool most = &use == form.uses.data();
    auto& button = box.make<kit::Button>(360, most ? 46 : 38, text(use.caption), use.tone);
    button.name = use.name;
    button.x = 30, button.y = use.y;
    button.textSize = most ? 20 : 16;
    button.onUse = use.run;
  }
  main = form.uses.front().run;
  auto& quit = page.make<kit::Button>(126, 41, text("service.quit"), "red");
  quit.name = "button_quit";
  quit.x = 20, quit.y = 502;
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
  account = inField("login_input_account"), password = inField("login_input_password");
  check(StringUtils::getValidString(account), StringUtils::getValidString(password));
}

void VerifyPanels::executeRegistConfirm(
    const std::function<void(const std::string&, const std::string&, const std::string&, const std::string&)>& check) {
  account = inField("regist_input_account"), password = inField("regist_input_password");
  person = inField("regist_input_name"), identity = inField("regist_input_cid");
  check(StringUtils::getValidString(account), StringUtils::getValidString(password),
        StringUtils::getValidString(person), StringUtils::getValidString(identity));
}

// Until the form opens again, nobody sends it twice.
void VerifyPanels::holdForm(const std::string& waiting) {
  for (auto* name :
       {"login_button_confirm", "login_button_regist_new", "regist_button_confirm", "regist_button_return_login"})
    if (auto* button = panel ? panel->find(name) : nullptr) static_cast<kit::Button*>(button)->onUse = {};
  main = {};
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
  auto& window = panel->make<Shade>("realname_registration_window", 0.55);
  addWindow(window, text("account.tip"), text("account.realName"),
            {{{}, {"button", text("account.confirm"), std::move(action)}, {}}});
}

void VerifyPanels::toggleAgeTipWindow() {
  if (!panel) return;
  if (auto* open = panel->find("age_tip_window")) return open->remove();
  auto& window = panel->make<Shade>("age_tip_window", 0.55);
  addWindow(window, text("title.ageNotice"), ageText(),
            {{{}, {"button_close_age_tip", text("word.ok"), [this] { toggleAgeTipWindow(); }}, {}}});
}
