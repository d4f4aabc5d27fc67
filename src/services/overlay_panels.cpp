// What the panels of the overlay look like. All places are pixels of the canvas.
#include <algorithm>
#include <array>

#include "data/texts.h"
#include "interface/field.h"
#include "interface/panels.h"
#include "interface/title_picture.h"
#include "services/marked_text.h"
#include "services/overlay.h"
#include "services/start_scenes.h"
#include "services/window_pieces.h"
#include "services/words.h"

using stage::Box;
using stage::Canvas;
using stage::Clip;

namespace {

constexpr Box whole{0, 0, stage::canvasWidth, stage::canvasHeight};

// The wait notice. Its hit box spans the canvas and its empty onPress takes the clicks, even while
// draw() still shows nothing. The first line of the words is large; what follows the line break is
// smaller and dimmer.
class Busy : public Clip {
 public:
  Busy() : Clip("process"), since(stage::ticks()) {
    hitBox = whole;
    hand = false;
    onPress = [] {};
  }
  std::string words;
  void draw(Canvas& canvas) const override {
    if (stage::ticks() - since < stage::ticksPerSecond / 2) return;  // most requests are done by then
    kit::draw(canvas, "tip", {306, 226, 388, 108});
    drawSlime(canvas, {381, 306}, 0.5);
    // Without a line break, end is npos and substr(0, end) is the whole text, which then gets one
    // box 80 high instead of 32.
    const auto end = words.find('\n');
    auto style = kit::body(19);
    style.lineHeight = 1.2;
    const bool two = end != words.npos;
    kit::writeIn(canvas, {432, two ? 250.0 : 240, 250, two ? 32.0 : 80}, words.substr(0, end), style);
    if (!two) return;
    style.size = 13.5;
    style.colour = kit::dim;
    kit::writeIn(canvas, {432, 284, 250, 36}, words.substr(end + 1), style);
  }

 private:
  const long since;
};

// The input for codes: a cell for each digit.
class Cells : public Field {
 public:
  // Each cell takes 68 pixels, of which 10 are the gap to the next; the last gap is left off, so
  // four digits are 262 wide.
  explicit Cells(std::size_t count) : Field("input_text", 68 * double(count) - 10, 58, true) { most = count; }
  void draw(Canvas& canvas) const override {
    for (std::size_t i = 0; i < most; ++i) {
      const Box cell{68 * double(i), 0, 58, 58};
      // The cell to be filled next is marked. Once all digits are typed, length() equals most and
      // no cell is.
      const bool next = i == length();
      kit::draw(canvas, next ? "slot-chosen" : "slot", cell);
      if (next) canvas.fill({cell.x + 17, 44, 24, 3.4}, kit::gold, 1.7);
      if (i >= length()) continue;
      // A typed digit shows as a dot, not as a figure. Corners of 9.2 turn the square of 18.4 into
      // a disc, and 19.8 on either side centres it in the 58 of the cell.
      canvas.fill({cell.x + 19.8, 19.8, 18.4, 18.4}, kit::ink, 9.2);
      canvas.fill({cell.x + 22.2, 22.2, 13.6, 13.6}, kit::text, 6.8);
    }
  }
};

// The digits 1 to 9, below them 0, and at its right a key that rubs out.
void addKeypad(Clip& box, Field& line) {
  auto add = [&](const std::string& name, const std::string& caption, int column, int row) -> kit::Button& {
    auto& button = box.make<kit::Button>(72, 48, caption, caption.empty() ? "violet" : "teal");
    button.name = name;
    button.moveTo(336 + 80 * column, 34 + 54 * row);
    button.textSize = 22;
    return button;
  };
  for (int i = 0; i < 10; ++i) {
    const std::string caption = std::to_string((i + 1) % 10);
    // The first nine digits fill places 0 to 8, three to a row. The tenth is 0 at place 10, which
    // is column 1 of row 3; the key that rubs out takes column 2 beside it.
    const int place = i < 9 ? i : 10;
    // The keys refer to the line directly. That holds because both are children of the same box
    // and go together.
    add("key" + caption, caption, place % 3, place / 3).onUse = [&line, caption] { line.write(caption); };
  }
  struct Rub : Clip {
    void draw(Canvas& canvas) const override { kit::draw(canvas, "rub", 23, 12); }
  };
  auto& back = add("key_back", "", 2, 3);
  back.onUse = [&line] { line.erase(); };
  back.make<Rub>();
}

// Makes MarkedText show the tags in a text instead of following them.
std::string escaped(const std::string& text) {
  // Each character of the input is looked at once, so the & of an inserted entity isn't replaced
  // again.
  std::string safe;
  for (const char c : text) {
    if (c == '<') safe += "&lt;";
    else if (c == '&') safe += "&amp;";
    else safe += c;
  }
  return safe;
}

}  // namespace

// ---------------------------------------------------------------- one panel after the other

Clip& VerifyPanels::show(std::string_view label, bool raise) {
  // Every change of panel goes through here. The old panel goes with all its children, then the
  // state that belonged to it is reset, and the caller fills the empty page that is returned. That
  // reference is good only until the next panel opens. With raise false the overlay keeps its
  // place among the game's clips.
  if (panel) panel->remove();
  field = nullptr;
  onReturnKey = {};
  // This function refers to the page that was just removed, so it must not be run again.
  makeInput = {};
  steered = false;
  // Only a view is kept, so the label must outlast the panel; the callers pass the constants of
  // the class.
  shown = label;
  panel = sheet.make<Clip>(std::string(label));
  // Depth 0 belongs to the scenery if there is one. The panel goes directly above it and thus
  // below the popup, the wait notice and the log.
  panel->setDepth(ground ? 1 : 0);
  // The popup survives a change of panel: it is only hidden, and shows again if a blank panel or
  // window opens before its time is up.
  if (popup) popup->visible = label == Lable_blank_panel || label == Lable_window_panel;
  if (raise) moveToTop();
  stage::ignoreDoubleClick();
  // Comes last, since the choice depends on the new label and on the field having been cleared.
  holdTheKeys();
  return *panel;
}

void VerifyPanels::cover() {
  // The panels before the game share one scenery, so going from one to the next doesn't start it
  // anew. openBlankPanel() takes it away.
  if (ground) return;
  ground = sheet.make<NightValley>();
  ground->setDepth(0);
}

void VerifyPanels::whenSeen(Action action) {
  // There is room for one action: a second call before the scenery goes replaces the first.
  if (ground) onSeen = std::move(action);
  else run(action);
}

void VerifyPanels::openBlankPanel() {
  Clip& page = show(Lable_blank_panel, false);
  if (ground) ground->remove();
  // Taken out before it runs, so it runs once and may itself call whenSeen().
  run(std::exchange(onSeen, {}));
  // If a wait notice was up, show() has just held the keys for it. Removing the notice decides
  // again and now leaves them to the game.
  showProcess(false);
  spoken = language();
  double y = 122;  // free space on the title, the field and in battle
  auto add = [&](bool on, const char* name, const char* caption, Action action) {
    if (on) {
      auto& button = page.make<kit::Button>(118, 36, text(caption), "violet");
      button.name = name;
      button.moveTo(10, y);
      button.onUse = std::move(action);
    }
    // The step is made for a hidden button too, so each has a fixed place: the logout button is at
    // 164 whether or not the one above it is shown.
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
                          // Web pages open without asking the caller; any other target goes to the
                          // link action, if there is one.
                          if (stage::isWebPage(target)) openURL(target);
                          else if (link) link(target);
                        });
  // Over the game the window stays where addWindow() put it. Over the scenery its lower edge goes
  // down to at least 450: a box 200 high at y 180 moves to 250.
  if (!ground) return;
  // The choice of a language follows. The buttons here lie below it, so that an impatient click chooses none.
  box.y = std::max(box.y, 450 - box.hitBox.height);
  struct Slime : Clip {
    void draw(Canvas& canvas) const override { drawSlime(canvas, {516, 3}, 0.52); }
  };
  box.make<Slime>().touchable = false;
}

void VerifyPanels::openWindowOfOneButton(const std::string& title, const std::string& words, const std::string& label,
                                         Action action, Action background, TextAction link) {
  // A single button takes the middle slot, window_button1; a pair takes the outer ones, 0 and 2.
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
  // Empty arguments fall back to stock texts, so the tip has a title, a message and a button even
  // if a service passes nothing.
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
  // A click on the shade ends the countdown as well, and its action is never run. Unlike the
  // windows, this panel leaves a wait notice up.
  page.make<Shade>("panel_bg", ground ? 0 : 0.35, [this] {
    openBlankPanel();
    stopTimer();
  });
  auto& box = page.make<kit::Panel>(Box{350, 212, 300, 122}, titleOf(title, 260));
  box.touchable = false;
  auto style = kit::heading(36);
  style.align = stage::TextStyle::centre;
  style.width = 280;
  style.shrinkTo = 60;
  auto& words = box.make<kit::Label>(content, style, "time_text_content");
  words.moveTo(10, 37);
}

void VerifyPanels::openRemanentTimePanel() { openTimePanel("", ""); }

void VerifyPanels::updateRemanentTime(const std::string& content) {
  // Only the time panel has this label, so the test must come before find(), whose result is used
  // unchecked. Empty content keeps the last text.
  if (shown != Lable_time_panel || content.empty()) return;
  static_cast<kit::Label*>(panel->find("time_text_content"))->text = content;
}

// ---------------------------------------------------------------- before the game

void VerifyPanels::openMaskPanel() {
  // The scenery must be there before show(), which picks the depth of the panel by it.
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
  // The panel doesn't close itself: the action has to open the next one. It is dropped if another
  // countdown is still running, so that one must be stopped beforehand.
  startTimer(seconds, std::move(action));
}

void VerifyPanels::openLogoPanel(Action action, double seconds) {
  cover();
  Clip& page = show(Lable_logo_panel, false);
  // The cast holds because cover() is the only place that sets ground.
  static_cast<NightValley&>(*ground).breakDay(seconds);
  auto& land = page.make<Clip>();
  land.moveTo(stage::areaX, stage::areaY);
  title::logo(land);
  page.make<Awakening>();
  startTimer(seconds, std::move(action));
}

void VerifyPanels::showProcess(bool visible) {
  // An open notice is replaced, not kept, so a repeated call with true starts its half second
  // again.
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
  // The text is kept without a notice too, and the next showProcess(true) takes it over.
  processText = StringUtils::shortened(words, 300);
  if (process) static_cast<Busy&>(*process).words = processText;
}

// ---------------------------------------------------------------- a line for a moment

void VerifyPanels::openPopupPanel(const std::string& words, const std::string& link, const std::string& url) {
  // Closing the earlier line also stops its timer, which would otherwise take the new line down
  // too soon. A call with empty words therefore just closes.
  closePopupPanel();
  if (words.empty() || (shown != Lable_blank_panel && shown != Lable_window_panel)) return;
  auto& box = sheet.make<kit::Panel>(Box{210, 24, 580, 54}, "", "tip");
  box.name = "popup_panel";
  popup = box;
  struct Clock : Clip {
    void draw(Canvas& canvas) const override { kit::draw(canvas, "clock", 17, 14); }
  };
  box.make<Clock>();
  // The right end of the free space, 8 pixels before the close button. A link 100 wide starts at
  // 426 and moves the end to 410, which leaves 356 for the words from 54 on.
  double end = 526;
  if (!link.empty()) {
    auto style = kit::body(16);
    const std::string label = StringUtils::shortened(link, 24);
    const double wide = std::min(200.0, stage::measureText(label, style).width);
    style.width = wide + 1;
    style.shrinkTo = 24;
    // The href is empty because the handler ignores it and uses the url it captured. Without a url
    // the link shows but a click does nothing.
    auto& there = box.make<MarkedText>("<a href=\"\">" + escaped(label) + "</a>", style);
    there.name = "popup_button_link";
    there.moveTo(end - wide, 17);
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
  line.words = StringUtils::shortened(words, 200);
  line.width = end - 54;
  auto& close = box.make<kit::Button>(34, 34, "", "red");
  close.name = "popup_button_close";
  close.moveTo(534, 10);
  close.onUse = [this] { closePopupPanel(); };
  struct Cross : Clip {
    void draw(Canvas& canvas) const override { kit::draw(canvas, "cross", 9, 7); }
  };
  close.make<Cross>();
  popupTimer = stage::after(5000, [this] { closePopupPanel(); });
}

void VerifyPanels::closePopupPanel() {
  // The timer, the close button and openPopupPanel() all end here; with no popup open it only
  // resets the handles.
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
  restricted.clear();
  maxLength = 0;
  const std::array<std::string, 3> labels{label0, label1, label2};
  const std::array<TextAction, 3> actions{std::move(action0), std::move(action1), std::move(action2)};
  // Builds the whole page and is run again when a limit changes, since the limits decide between a
  // plain field and cells with a keypad. The labels, texts and actions are captured as copies,
  // because they are needed after openInputPanel() has returned.
  makeInput = [=, this, &page] {
    // Read before the children go, so a rebuild keeps what was typed. In the first run show() has
    // cleared the field, and the given content is used.
    const std::string written = field ? field->text : content;
    page.removeChildren();
    page.make<Shade>("", ground ? 0 : 0.55);
    const bool digits = restricted == "0-9" && maxLength > 0 && maxLength <= 4;
    auto style = kit::body(17);
    style.width = digits ? 290 : 540;
    style.lineHeight = 1.5;
    style.shrinkTo = 100;
    const std::string told = StringUtils::shortened(message, 600);
    // The panel is as high as its text needs; the keypad has a fixed height.
    double place = 30;
    if (digits) place = 136;
    else if (!told.empty()) place = std::round(stage::measureText(told, style).height) + 44;
    // Without a keypad, 122 pixels below the top of the field hold the field and the buttons. A
    // message 51 high puts the field at 95 and makes the panel 217 high; with no message these are
    // 30 and 152.
    const double high = digits ? 324 : place + 122;
    auto& box =
        page.make<kit::Panel>(Box{200, std::round((stage::canvasHeight - high) / 2), 600, high}, titleOf(title, 520));
    auto& words = box.make<kit::Label>(told, style, "input_message");
    words.x = words.y = 30;
    // The text is hidden: these inputs ask for codes.
    Field& line = digits ? box.make<Cells>(std::size_t(maxLength)) : box.make<Field>("input_text", 540, 38, true);
    line.moveTo(30, place);
    line.allowed = restricted;
    line.most = std::size_t(maxLength);
    // Written only after the limits are set, so that they are in place for the old text too.
    line.write(written);
    line.onPress = [this, &line] { focusOn(&line); };
    if (digits) addKeypad(box, line);
    // Each labelled button that qualifies overwrites onReturnKey, so the last one stays. With
    // slots 0 and 2 in use that is slot 2, or slot 0 when slot 2 says quit.
    std::array<Choice, 3> choices;
    for (std::size_t i = 0; i < 3; ++i) {
      choices[i] = {"input_button" + std::to_string(i), labels[i], [&line, action = actions[i]] {
                      // The action gets a copy of the text, since it may open another panel and so
                      // remove the line while it still reads the text.
                      if (action) action(std::string(line.text));
                    }};
      // The return key presses the last button; if that one quits the game, the first.
      if (!labels[i].empty() && (i == 0 || labels[2] != text("service.quit"))) onReturnKey = choices[i].run;
    }
    addButtons(box, high - 60, choices);
    focusOn(&line);
  };
  makeInput();
}

void VerifyPanels::setInputRestrict(const std::string& characters) {
  restricted = characters;
  // Must follow openInputPanel(), which resets both limits. Each setter rebuilds the page, so
  // their order doesn't matter: the keypad appears once both limits fit. Under another panel
  // makeInput is empty and nothing is rebuilt.
  if (auto make = makeInput) make();
}
void VerifyPanels::setInputMaxChars(int count) {
  // A negative count becomes 0, which rules out the keypad.
  maxLength = std::max(0, count);
  if (auto make = makeInput) make();
}
