// What the execute window and its screens are for the frame and for a run.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/modes.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/frame/screens.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/macro/language/execute_run.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/popups/password.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/screens/display/display_screens.h"
#include "qt7/screens/execute/delay_window.h"
#include "qt7/screens/execute/editor.h"
#include "qt7/screens/execute/file_viewer.h"
#include "qt7/screens/execute/history_window.h"
#include "qt7/screens/execute/jump_screen.h"
#include "qt7/screens/execute/measure_screen.h"
#include "qt7/screens/execute/pause_screen.h"
#include "qt7/screens/execute/preview_screen.h"
#include "qt7/screens/execute/prompt_screen.h"
#include "qt7/screens/execute/recovery_screen.h"
#include "qt7/screens/execute/text_area.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/macro/input_screen.h"
#include "qt7/screens/macro/learn_entry.h"
#include "qt7/screens/run/command_history.h"
#include "qt7/screens/run/entries.h"
#include "qt7/screens/run/run_loop.h"
#include "qt7/screens/run/run_window.h"

namespace qt7 {

class ExecuteScreens : public DisplayScreens {
 public:
  int TextScreen(std::string_view text) override {
    return journal_text(text), qt7::TextScreen(text);
  }
  int append_text(std::string_view text) override {
    return journal_text(text), qt7::append_text(text);
  }
  int PauseScreen(std::string_view text) override { return qt7::PauseScreen(text); }
  int PromptScreenReply(int code, const PromptSetup& setup, std::string_view text,
                        std::string& reply) override {
    return qt7::PromptScreenReply(code, setup, text, reply);
  }
  int PPVScreen(const PreviewRecord& record) override {
    const int result = qt7::PPVScreen(record);
    qt7::append_text(record.report);  // the journal has it with the question
    return result;
  }
  bool ask_large(std::string_view text) override { return PromptLargeText(text, true) == 0; }
  bool ask_done(std::string_view text) override {
    return Prte_esc_aux_ok("", text, kEscFace, 0, kDoneFace) == kAnswerOk;
  }
  int MeasureScreen(MEASSCREEN& screen) override { return qt7::MeasureScreen(screen); }
  void MeasureScreenClear() override { qt7::MeasureScreenClear(); }
  int FormErrScreen(double form_error) override { return qt7::FormErrScreen(form_error); }
  int HeaderScreenReply(std::string_view path, std::string& text) override {
    return qt7::HeaderScreenReply(path, text);
  }
  int DisplayFile(std::string_view path, std::string_view name) override {
    return qt7::DisplayFile(path, name);
  }
  void x_down(const char* reason) override { qt7::x_down(reason); }
  int x_delay(const char* caller, int seconds, std::string_view text) override {
    return qt7::x_delay(caller, seconds, text);
  }
  void HIST_reset() override { qt7::HIST_reset(); }
};

class ExecuteRunWindow : public RunWindow {
 public:
  void AddCall(const char* name, std::function<void()> call) override {
    qt7::AddCall(name, std::move(call));
  }
  void busy(const char* name, bool on) override { on ? WaitOn(name) : WaitOff(name); }
  void main_fatal(int code) override { qt7::main_fatal(code); }
  void qt7_idle() override { qt7::qt7_idle(false); }
  void qt7_up(bool with_work_area) override { qt7::qt7_up(with_work_area); }
  void show(const char* tag) override { m_up(execute_form(), tag); }
  void take_down(const char* tag) override { m_down(tag); }
  void x_down(const char* tag) override { qt7::x_down(tag); }
  void xset_func(int mask, int states) override { qt7::xset_func(mask, states); }
  void TextScreen(std::string_view text) override { qt7::TextScreen(text); }
  void flush_events() override { FlushAllEvents(); }
  int ErrorRecScreen(const Co& co, const std::string& line, int error, int valid) override {
    return qt7::ErrorRecScreen(co, line, error, valid);
  }
  int jump2line_entry(int64_t& position, int suggested_line) override {
    return qt7::jump2line_entry(position, suggested_line);
  }
  int EditScreen(std::string_view path, std::string_view line, const char* caller) override {
    return qt7::EditScreen(path, line, caller);
  }
  bool Password(int function) override { return qt7::Password(function); }
  void var_initarg(int command, int option, bool clear) override {
    qt7::var_initarg(command, option, clear);
  }
};

class ModeScreens : public Screens {
 public:
  void x_entry() override { qt7::x_entry(); }
  void learn_entry() override { qt7::learn_entry(); }
  void append_entry() override { qt7::append_entry(); }
  void edit_program() override {
    SetNeedPreprocess(1);  // the joined text may have an end, which appending takes off
    executeeditor_entry("BLOCK");
  }
  bool terminate_run() override { return qt7::terminate_run(); }
  bool execute_run_active() override { return IsExecRun(); }
  int ExecRun(int result) override { return qt7::ExecRun(result); }
};

}  // namespace qt7
