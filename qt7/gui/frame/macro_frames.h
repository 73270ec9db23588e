// The stack of macro files and screen levels. Each module keeps its state of a level in the frame
// and puts it back when the frame goes.
#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "qt7/foundation/containers/line_list.h"

namespace qt7 {

struct FrameStart;

struct MacroVariable {
  std::string value;
  int attributes = 0;
};
using VariableTable = std::map<std::string, MacroVariable, std::less<>>;

// Of FORGFCM over what was picked.
struct PickLoop {
  std::vector<std::string> variables;
  std::string series;
  int index = 0;
  double count = 0;
  int first_line = 0;
};

struct MacroFrame {
  std::unique_ptr<MacroFrame> parent;
  std::optional<std::string> filename;  // none: a screen level
  std::unique_ptr<bline> lines;
  int32_t line = 0;      // number of the one that runs; 0 before the first
  int32_t syncLine = 0;  // number of the last INPUT line
  VariableTable vtab;
  void* buf = nullptr;  // its first command in the command buffer
  int32_t numFeat = 0;  // features counted in this level
  bool newIcon = false;
  bool outputMacro = false;
  bool inputConfirm = false;
  bool branchVal = false;  // waits; else a loop steps the frame
  std::string switchVal;
  std::optional<double> switch_number;  // when the value is a number of the part program
  PickLoop picks;
  std::string help;        // key of the help page
  int32_t ct = 0, wt = 0;  // counter and screen levels when the frame was pushed
  std::shared_ptr<const FrameStart> randomStart;  // when learning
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
// Removes all, without writing what they have learned.
void give_up_frames();
// The one or the other. clear: all frames are given up first.
int push_macrofile(const MacroName& name, bool output, bool clear);
int QT_del(int result);    // removes the top frame
int QT_leave(int result);  // removes the root frame
int QT_clear(int result);  // removes all
int QT_abort(int result);
int QT_realizeroot();  // removes all but the root
// The commands of each frame get the values of its own variables; the frames stay.
int realize_frames();

int NumFeat(int more);  // the top frame's count
bool IsMacro();
void QT_print(const char* name);

}  // namespace qt7
