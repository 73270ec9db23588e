// Macro files run line by line, each in a frame of its own. A line answers 0 to go on, an error
// that ends the frame, or kMacroWaits when it has opened a screen, which resumes the macro later.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

inline constexpr int kMacroWaits = 1;
inline constexpr std::size_t kLongestMacroLine = 199;

struct MacroExecution {
  int syncState = 0;  // attributes of the variable for which an input block runs again
  int execRun = 0;    // the command that follows when the macro has ended itself
  bool at_macro_end = false;
  bool answered_by_escape = false;  // the last input screen was; no move may follow unasked
};
extern MacroExecution me;

void register_macro_hooks();

// output: its MACRO commands are learned too. clear: other frames go first. now: else it starts on
// a later turn of the main loop. 0 or an error, which has been shown.
int run_macro(const std::string& name, bool output, bool clear, bool now);
int macrob_activate(const std::string& name);  // for a button of a menu or page

// Steps the top frame; with an error it ends that frame.
int macro_dispatch(int result);
void resume_macro(int result);  // the same on a later turn, and once however often it is asked for
int macro_next_tip();           // the line that ran last runs again, with a new label

// An error; or 1 when no frame is left or the new top one waits, 0 when a loop steps it.
int pop_macrofile(int result);
int abort_macrofile(int result);                      // all frames
int flush_macrofile(const char* caller);              // writes what the top frame has learned
void subroutine_macrofile(const char* caller);        // view blocks are rebuilt when the frame goes
void subroutine_abort_macrofile(const char* caller);  // and its written commands taken back

inline bool is_comment(std::string_view line) { return line.empty() || line[0] == '!'; }
// Gives the error back. Its message will name that file, line or word.
int failed_in(std::string_view place, int error);

}  // namespace qt7
