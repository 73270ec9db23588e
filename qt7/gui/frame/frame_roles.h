// What the measuring program's frame is for the folders below it.
#pragma once
#include <string_view>

#include "qt7/foundation/operator.h"
#include "qt7/foundation/program.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/modes.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/frame/screens.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/link/frame.h"

namespace qt7 {

class MeasuringProgram : public Program {
 public:
  void main_exit(int status) override { qt7::main_exit(status); }
};

class OperatorAtWindow : public Operator {
 public:
  bool PrteAskOk(std::string_view title, std::string_view question) override {
    return qt7::PrteAskOk(title, question);
  }
  bool MsgeConfirm(std::string_view help, std::string_view question) override {
    return qt7::MsgeConfirm(help, question);
  }
  void MsgeWarning(std::string_view help, std::string_view text) override {
    qt7::MsgeWarning(help, text);
  }
  int DoFileConfirm(int question, std::string_view name, std::string_view path) override {
    return ask_about_file(question, name, path);
  }
  void BusyCursor(bool on) override { on ? WaitOn("BusyCursor") : WaitOff("BusyCursor"); }
};

class MainFrame : public Frame {
 public:
  bool ServeDisplay() override { return serve_display(); }
  void ServeIdleTurn(bool polling) override {
    if (polling)
      CheckForNEWCOUNTEv();
    else if (!NextCall())
      CheckForCounterEv();
  }
  void qt7_execute() override { qt7::qt7_execute(); }
  void qt7_learn() override { qt7::qt7_learn(); }
  void qt7_append() override { qt7::qt7_append(); }
  void qt7_terminate() override {
    if (!the_screens().terminate_run()) qt7::qt7_terminate();
  }
  void qt7_kill() override { qt7::qt7_kill(); }
  void DisplayPauseScreen(std::string_view text) override { qt7::DisplayPauseScreen(text); }
  void ClearPauseScreen() override { qt7::ClearPauseScreen(); }
  int TestFatal(int code) override { return qt7::TestFatal(code); }
  void SetInDCC(bool on) override { set_machine_moves(on); }
  void dcc_manual() override { (void)qt7::dcc_manual(); }
  void SetHWbWrist(int type) override { HW.bWrist.set(type); }
  void UpdateQT7TitleBar(std::string_view text) override { qt7::UpdateQT7TitleBar(text); }
};

}  // namespace qt7
