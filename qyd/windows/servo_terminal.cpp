#include "qyd/windows/servo_terminal.h"

#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qyd/startup/servo_test.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"
#include "qyd/windows/main_window.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kCommand = 48,
  kLastCommand = 49,
  kAskStatus = 50,
  kNormalMode = 51,
  kTitle = 52,
  kDebugMode = 53,
  kOutput = 65,
  kDebugIsOn = 91,
  kDebugIsOff = 92,
  kHint = 386
};

class ServoTerminal {
 public:
  explicit ServoTerminal(ServoTest& test);
  ~ServoTerminal() { close_window(); }
  ServoTerminal(const ServoTerminal&) = delete;

  void StestLoop();

 private:
  void add_button(int x, const char* color_class, int hint, Action action);
  void show_mode(int debug_text, int normal_text);

  ServoTest& test_;
  WorkWindow& window_ = open_window("stest", kTitle, kHint);
  Widget field_, last_command_, output_;
  bool ready_ = false, closed_ = false;
};

ServoTerminal::ServoTerminal(ServoTest& test) : test_(test) {
  Widget frame = window_.frame();
  const auto label = [frame](Rectangle where, int text) {
    return MakeLabel(frame, where, GetLabText(text), "QydWorkWindow", kFont14, Align::kLeft);
  };
  label({8, 78, 120, 30}, kCommand);
  field_ = make_field(frame, "StestCommand", {130, 78, 430, 0}, 0, [this] {
    if (!ready_) return;
    const std::string command = text_value(field_);
    if (!command.empty()) show_fitted(last_command_, command, kFixed14);
    test_.type(command);
    text_set(field_, "");
  });
  label({8, 114, 120, 26}, kLastCommand);
  last_command_ = label({130, 114, 430, 26}, 0);
  MakeSeparator(frame, 144, WorkWindow::kWidth, "QydWorkWindow");
  label({8, 150, 400, 24}, kOutput);
  output_ = MakeLabel(frame, {8, 176, 555, 190}, "", "QydRecallList", kFixed14, Align::kLeft);

  on_press(make_cancel_button(window_.toolbar(), 5, WorkWindow::kButtonTop),
           [this] { closed_ = true; });
  add_button(170, "QydDebugOff", kNormalMode, [this] {
    test_.debug_off();
    show_mode(kDebugIsOn, kDebugIsOff);
  });
  add_button(250, "QydStestStatus", kAskStatus, [this] { test_.ask_status(); });
  add_button(330, "QydDebugOn", kDebugMode, [this] {
    test_.debug_on();
    show_mode(kDebugIsOn, kDebugIsOff);
  });
  window_.set_second_line("", "QydStatus");
  window_.show(field_);
}

void ServoTerminal::add_button(int x, const char* color_class, int hint, Action action) {
  on_press(MakeButtonUI(window_.toolbar(), x, WorkWindow::kButtonTop, color_class, hint),
           [this, action] {
             if (ready_) action();
             window_.focus();
           });
}

void ServoTerminal::show_mode(int debug_text, int normal_text) {
  window_.set_second_line(GetLabText(test_.debugging() ? debug_text : normal_text),
                          test_.debugging() ? "Errors" : "QydButtonON");
}

void ServoTerminal::StestLoop() {
  test_.check_mode();
  show_mode(kDebugMode, kNormalMode);
  window_.focus();
  const BusyHint hint(kHint);
  ready_ = true;
  for (std::string shown; !closed_ && !called_off();) {
    test_.inecho();
    std::string lines;
    for (const std::string& line : test_.output()) lines += (lines.empty() ? "" : "\n") + line;
    if (lines != shown) show_fitted(output_, shown = lines, kFixed14);
  }
  ready_ = false;
  test_.close();
}

}  // namespace

void StestWidgets() {
  if (ServoTest test; test.open()) ServoTerminal(test).StestLoop();
}

}  // namespace qt7::qyd
