// The start of a program that serves nothing but its windows:
//
//   Widget form = start_plain_program(argc, argv, {.name = "QYD", .title = title});
//   ... its widgets, made in `form` or fetched into it ...
//   return run_plain_program();
#pragma once
#include <string>
#include <vector>

#include "qt7/foundation/wait/wait_server.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/toolkit_host.h"

namespace qt7 {

struct PlainProgram {
  const char* name;  // of the main form
  std::string title;
  int width = 800, height = 600;                  // scaled; 0: the window fills the screen
  std::vector<const char*> interface_files = {};  // its own, such as "cedit.uid"
  std::vector<InterfaceCallback> callbacks = {};
  const char* help_index = nullptr;  // none: it has no help window
};

// Fonts, colours, message popups and the empty main form, which it answers. The program ends when
// the display or a file is missing.
Widget start_plain_program(int& argc, char** argv, const PlainProgram&);
void show_plain_program();
// Shows the window and serves it until end_plain_program, whose status it answers.
int run_plain_program();
void end_plain_program(int status);  // takes effect once the open questions are answered

// For the program's wiring.cpp. One that has to clear up overrides `leave`.
class PlainHost : public ToolkitHost {
 public:
  void end_if_interrupted() override {}  // signals do what they do by default
  void drop_other_events() override {}
  void take_jog_keys(std::string_view, JogKeyHandler, bool) override {}
  void give_back_jog_keys(JogKeyHandler) override {}
  void question_asked(std::string_view, std::string_view) override {}
  void busy_changed(bool) override {}
  std::string_view main_help_topic() override;
  void end_with_error(std::string_view text, int code) override;
  void end_after_toolkit_error() override { leave(); }
  void end_without_display() override { leave(); }

 protected:
  virtual void leave();  // with status 1
};

// What the waits of such a program serve: the display, then deferred calls.
class WindowEvents : public WaitServer {
 public:
  bool serve_once(int result, bool polling) override;
};

}  // namespace qt7
