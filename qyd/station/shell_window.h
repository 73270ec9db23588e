// What the shell's logic needs of its window: questions, messages, and time that passes while the
// window is served.
#pragma once
#include <functional>
#include <string_view>

namespace qt7::qyd {

class ShellWindow {
 public:
  virtual ~ShellWindow() = default;

  // Waits for the operator. True for OK; false at once while the system ends. Return presses OK
  // unless that moves the machine or deletes something.
  virtual bool ShowError(std::string_view text, bool ok_has_a_price) = 0;
  // A plate across the work area, for as long as something takes.
  virtual void PutButtonMessage(std::string_view text) = 0;
  virtual void RemoveButtonMessage() = 0;

  // The homing box, with its cancel button.
  virtual void DisplayHIP(std::string_view text) = 0;
  virtual void RemoveHIP() = 0;
  virtual bool homing_cancelled() = 0;  // false without the box

  virtual bool ending() = 0;  // the system is to end without further questions
  virtual double now_s() = 0;
  virtual void pass_time() = 0;  // some milliseconds
};
ShellWindow& the_shell_window();  // defined in each program's wiring.cpp

bool wait_until(const std::function<bool()>& done, double limit_s);  // whether it came to that
void wait_until(const std::function<bool()>& done);

// The operator has cancelled the homing, or the system ends.
bool called_off();
void pause_s(double seconds);  // shorter when called off

class ButtonMessage {
 public:
  explicit ButtonMessage(std::string_view text) { the_shell_window().PutButtonMessage(text); }
  ~ButtonMessage() { the_shell_window().RemoveButtonMessage(); }
  ButtonMessage(const ButtonMessage&) = delete;
};

inline bool ShowError(std::string_view text) { return the_shell_window().ShowError(text, false); }
// Before the machine moves or something is deleted.
inline bool ask_first(std::string_view text) { return the_shell_window().ShowError(text, true); }
void tell(std::string_view text);  // with the request to press OK

}  // namespace qt7::qyd
