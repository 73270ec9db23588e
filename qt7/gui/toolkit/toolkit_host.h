// What the toolkit needs of the program whose windows it shows. PlainHost (plain_program.h) is the
// answer of a program that serves nothing but its windows.
#pragma once
#include <string_view>

namespace qt7 {

// The keys of the machine's jog box that answer questions.
enum class JogKey { kPrint, kDone, kEscape };  // the keyboard's Escape stands in for kDone
using JogKeyHandler = void (*)(JogKey);

class ToolkitHost {
 public:
  virtual ~ToolkitHost() = default;

  // Events that don't come from the display.
  virtual void end_if_interrupted() = 0;  // asked at every turn of a wait
  virtual void drop_other_events() = 0;   // those that have piled up while the program was busy

  // While a popup is open, nobody below it gets the jog box's keys; the popup itself gets them
  // unless it is `deaf`.
  virtual void take_jog_keys(std::string_view name, JogKeyHandler, bool deaf) = 0;
  virtual void give_back_jog_keys(JogKeyHandler) = 0;

  // From now on the popup's buttons act.
  virtual void question_asked(std::string_view popup, std::string_view text) = 0;
  virtual void busy_changed(bool busy) = 0;  // the busy cursor has come or gone
  // The topic of the main window's help button.
  virtual std::string_view main_help_topic() = 0;

  // These end the program and don't return. Only after the first may windows still be used.
  virtual void end_with_error(std::string_view text, int code) = 0;
  virtual void end_after_toolkit_error() = 0;
  virtual void end_without_display() = 0;
};
ToolkitHost& the_toolkit_host();  // defined in each program's wiring.cpp

}  // namespace qt7
