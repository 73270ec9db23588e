// What a run asks of the window.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

// Buttons of the execute window's menu bar.
enum FunctionButton { kPauseButton = 1, kStepButton = 2, kViewButton = 4, kHistoryButton = 8 };

class RunWindow {
 public:
  virtual ~RunWindow() = default;

  virtual void AddCall(const char* name, std::function<void()> call) = 0;
  virtual void busy(const char* name, bool on) = 0;
  virtual void main_fatal(int code) = 0;
  virtual void qt7_idle() = 0;
  virtual void qt7_up(bool with_work_area) = 0;

  // The execute window comes and goes as the work screen; x_down takes its current sub-screen down.
  virtual void show(const char* tag) = 0;
  virtual void take_down(const char* tag) = 0;
  virtual void x_down(const char* tag) = 0;
  virtual void xset_func(int mask, int states) = 0;
  virtual void TextScreen(std::string_view text) = 0;
  virtual void flush_events() = 0;

  // The action that the operator chooses.
  virtual int ErrorRecScreen(const Co& co, const std::string& line, int error, int valid) = 0;
  // The chosen command's position is stored. 0 or negative.
  virtual int jump2line_entry(int64_t& position, int suggested_line) = 0;
  virtual int EditScreen(std::string_view path, std::string_view line, const char* caller) = 0;
  virtual bool Password(int function) = 0;
  virtual void var_initarg(int command, int option, bool clear) = 0;
};
RunWindow& run_window();  // defined in each program's wiring.cpp

class WindowBusy {
 public:
  explicit WindowBusy(const char* name) : name_(name) { run_window().busy(name_, true); }
  ~WindowBusy() { run_window().busy(name_, false); }
  WindowBusy(const WindowBusy&) = delete;

 private:
  const char* name_;
};

}  // namespace qt7
