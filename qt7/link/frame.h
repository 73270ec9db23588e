// The frame of the measuring program: its modes, main loop and main window.
#pragma once
#include <string_view>

#include "qt7/foundation/program.h"

namespace qt7 {

class Frame {
 public:
  virtual ~Frame() = default;

  // What a wait serves beside the server's messages: windows (true when there was something), then
  // deferred calls and counters.
  virtual bool ServeDisplay() = 0;
  virtual void ServeIdleTurn(bool polling) = 0;

  // The operating modes, entered on a request.
  virtual void qt7_execute() = 0;
  virtual void qt7_learn() = 0;
  virtual void qt7_append() = 0;
  virtual void qt7_terminate() = 0;
  virtual void qt7_kill() = 0;
  virtual void DisplayPauseScreen(std::string_view text) = 0;
  virtual void ClearPauseScreen() = 0;

  // Ends the program on a fatal error; any other code comes back.
  virtual int TestFatal(int code) = 0;
  virtual void SetInDCC(bool on) = 0;
  virtual void dcc_manual() = 0;
  virtual void SetHWbWrist(int type) = 0;
  virtual void UpdateQT7TitleBar(std::string_view text) = 0;
};
Frame& the_frame();  // defined in each program's wiring.cpp

// A program without windows and modes: it runs what it was started for.
class NoFrame : public Frame {
 public:
  bool ServeDisplay() override { return false; }
  void ServeIdleTurn(bool) override {}
  void qt7_execute() override {}
  void qt7_learn() override {}
  void qt7_append() override {}
  void qt7_terminate() override {}
  void qt7_kill() override { the_program().main_exit(-1); }
  void DisplayPauseScreen(std::string_view) override {}
  void ClearPauseScreen() override {}
  int TestFatal(int code) override { return code; }
  void SetInDCC(bool) override {}
  void dcc_manual() override {}
  void SetHWbWrist(int) override {}
  void UpdateQT7TitleBar(std::string_view) override {}
};

}  // namespace qt7
