// The popup that stands between a command's arguments and its learning: it asks for hits or a
// place, asks whether the machine shall move, and stays while it moves.
#pragma once
#include <cstdint>
#include <string>

#include "qt7/gui/frame/counter_stack.h"

namespace qt7 {

struct pcd;

enum AutoButton : uint32_t {
  kAutoEsc = 1,
  kAutoPause = 2,
  kAutoHelp = 4,
  kAutoOff = 8,
  kAutoArguments = 16,
  kAutoClear = 32,
  kAutoRandom = 64,
  kAutoOk = 128,
  kAutoNoExec = 256,
  kAutoExec = 512,
  kAutoHit = 1024,  // no button: the probe has touched
  kAutoMove = 2048  // only before the first hit; also the print key
};

struct AutoMode {
  const char* name;  // for the journal
  std::string text;
  uint32_t buttons = 0;
  void (*act)(AutoButton) = nullptr;  // of all but HELP
  CounterMode hits = kMeasuringOff;
  bool counts = false;       // the points taken and required are shown
  bool moves = false;        // the machine does; other windows keep pointer and keyboard
  uint32_t escape_key = 0;   // the button that it presses; 0: it is DONE
  void (*lost)() = nullptr;  // the screen went down with its macro or the session
};

void auto_create();

void auto_title(const pcd& record);
void auto_title(const std::string& title);
int auto_popup(const AutoMode& mode);  // 1, or why the machine's events can't be had
void auto_down();
void auto_text(const std::string& text);
int auto_disppoints();  // also shows CLEAR and OK as the count allows

}  // namespace qt7
