// What a run asks of the window and of the screens that may open during it. The window fills this
// in; a test fills just what it watches. A screen that is empty isn't there, and isn't offered.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"

namespace qt7 {

struct Co;
struct pcd;
struct RunRequest;

// Buttons of the execute window's menu bar.
enum FunctionButton { kPauseButton = 1, kStepButton = 2, kViewButton = 4, kHistoryButton = 8 };

struct RunWindow {
  std::function<void(const char* name, std::function<void()> call)> AddCall =
      [](const char*, const std::function<void()>& call) { call(); };
  std::function<void(const char* name, bool on)> busy = [](const char*, bool) {};
  std::function<void(int code)> main_fatal = [](int) {};
  std::function<void()> qt7_idle = [] {};
  std::function<void(bool with_work_area)> qt7_up = [](bool) {};

  // The execute window
  std::function<void(const char* tag)> show = [](const char*) {};  // as the work screen
  std::function<void(const char* tag)> take_down = [](const char*) {};
  std::function<void(const char* tag)> x_down = [](const char*) {};  // its current sub-screen
  std::function<void(int mask, int states)> xset_func = [](int, int) {};
  std::function<void(std::string_view text)> TextScreen = [](std::string_view) {};
  std::function<void()> flush_events = [] {};

  // The action that the operator chooses.
  std::function<int(const Co& co, const std::string& line, int error, int valid)> ErrorRecScreen =
      [](const Co&, const std::string&, int, int) { return kErrAborted; };
  // The chosen command's position is stored. 0 or negative.
  std::function<int(int64_t& position, int suggested_line)> jump2line_entry;
  std::function<int(std::string_view path, std::string_view line, const char* caller)> EditScreen;
  std::function<int(const char* purpose, const char* caller)> block_entry;
  std::function<void(const char* tag)> MoveDraw = [](const char*) {};  // the drawing, out of sight
  std::function<void(const char* tag)> MoveDrawBack = [](const char*) {};
  std::function<void(const char* caller)> STEP_toggle;  // single-step execution on or off
  std::function<bool(int function)> Password = [](int) { return true; };
  std::function<void(int command, int option, bool clear)> var_initarg = [](int, int, bool) {};
  // Opens the argument screen for a learn record; it ends the innermost wait with an ArgumentReply
  // or an error.
  std::function<int(pcd& record, int mode, const char* tag)> arg_entry;

  // Scans: how a failed one is recovered, and where a profile's run leads.
  std::function<int()> GetScanErrOption = [] { return 0; };
  std::function<void(int option)> SetDoSync = [](int) {};
  std::function<void(int action)> AppendAcqNext = [](int) {};
  std::function<void(int action)> ExecAcqNext = [](int) {};

  // The loops of runs that return to learning.
  std::function<void(RunRequest&)> a_entry, a_loop;
};
RunWindow& run_window();

enum ArgumentReply { kSkipIt = 0, kExecuteIt = 88 };

class WindowBusy {
 public:
  explicit WindowBusy(const char* name) : name_(name) { run_window().busy(name_, true); }
  ~WindowBusy() { run_window().busy(name_, false); }
  WindowBusy(const WindowBusy&) = delete;

 private:
  const char* name_;
};

}  // namespace qt7
