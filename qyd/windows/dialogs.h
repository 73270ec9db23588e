// The shell's message box, input dialog, homing box and help, and the waits that serve them.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "qt7/foundation/wait/wait_server.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {

std::string GetResponse(std::string_view prompt, std::string_view initial);  // empty: cancelled
bool ask_with_list(std::string_view text, const std::vector<std::string>& rows);

enum HelpFile { kReadMe = 0, kShellHelp = 1 };
void DisplayHelp(int index);  // returns at once
bool is_help_open();

class Dialog;

// Says how far long work has come, and has the button that stops it.
class ProgressBox {
 public:
  ProgressBox();
  ~ProgressBox();
  bool show(std::string_view text);  // serves the window without waiting; false once stopped

 private:
  std::unique_ptr<Dialog> box_;
};

// Also what the toolkit's own waits serve.
class MotifShellWindow : public ShellWindow, public WaitServer {
 public:
  MotifShellWindow();
  ~MotifShellWindow() override;

  bool ShowError(std::string_view text, bool ok_has_a_price) override;
  void PutButtonMessage(std::string_view text) override;
  void RemoveButtonMessage() override;
  void DisplayHIP(std::string_view text) override;
  void RemoveHIP() override;
  bool homing_cancelled() override;
  bool ending() override;
  double now_s() override;
  void pass_time() override;

  bool serve_once(int result, bool polling) override;

 private:
  std::unique_ptr<Dialog> hmbox_;
};

}  // namespace qt7::qyd
