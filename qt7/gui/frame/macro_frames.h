// The stack of macro files and screen levels. Each module keeps its state of a level in the frame
// and puts it back when the frame goes.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace qt7 {

struct MacroFrame {
  std::unique_ptr<MacroFrame> parent;
  std::optional<std::string> filename;  // none: a screen level
  int32_t line = 0;
  int32_t numFeat = 0;  // features counted in this level
  bool newIcon = false;
  bool outputMacro = false;
  bool inputConfirm = false;
  bool branchVal = false;  // waits; else a loop steps the frame
  std::string switchVal;
  std::string help;         // key of the help page
  int32_t ct = 0, wt = 0;   // counter and screen levels when the frame was pushed
  int64_t randomStart = 0;  // where the stored program stood, when learning
  bool redoBlocks = false;
  bool abortMacro = false;
  int32_t subLevel = 0;
  bool ends_at_macro_end = false;

  bool isMacro() const { return filename.has_value(); }
  bool is_root() const { return !parent; }
};

MacroFrame* top_frame();   // null without one
void set_repeat(bool on);  // of the level that its root frame ends

using MacroName = std::optional<std::string>;
int QT_enter(const MacroName& name, bool output);  // pushes the root frame
int QT_new(const MacroName& name, bool output);    // pushes another
int QT_del(int result);                            // removes the top frame
int QT_leave(int result);                          // removes the root frame
int QT_clear(int result);                          // removes all
int QT_abort(int result);
int QT_realizeroot();  // removes all but the root

int NumFeat(int more);  // the top frame's count
bool IsMacro();
void QT_print(const char* name);

}  // namespace qt7
