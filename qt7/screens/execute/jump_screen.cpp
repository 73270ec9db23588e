#include "qt7/screens/execute/jump_screen.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text.h"
#include "qt7/gui/core/counter_stack.h"
#include "qt7/gui/motif/button_group.h"
#include "qt7/gui/motif/colours.h"
#include "qt7/gui/motif/interface_files.h"
#include "qt7/gui/motif/labels.h"
#include "qt7/gui/motif/texts_lists.h"
#include "qt7/gui/motif/widget_tree.h"
#include "qt7/gui/window/busy_cursor.h"
#include "qt7/gui/window/help_window.h"
#include "qt7/gui/window/popups.h"
#include "qt7/gui/window/screen_stack.h"
#include "qt7/link/controller.h"
#include "qt7/link/wait_loop.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/program_lines.h"
#include "qt7/screens/run/run_window.h"
#include "qt7/store/program_set.h"

namespace qt7 {
namespace {

constexpr int kGoOnAtLine = 4306, kSearchFor = 4312;
enum JumpButton { kEsc = 1, kHelp = 2, kOkButton = 4 };

constexpr WidgetStyle kParts[] = {
    {"xjumpSEARCHLABEL", "JumpScreen", nullptr, kBlack},
    {"xjumpSEARCHTEXT", "KeyinField", nullptr, kBlack, kWhite},
    {"xjumpSEARCH", "JumpSearch", "SEARCH.ICN"},
    {"xjumpLISTSW.xjumpLIST", "JumpList", nullptr, kBlack, kWhite},
    {"xjumpCMDS", "Toolbar"},
    {"xjumpCMDS.xjumpESC", "Escape", "ESC.ICN"},
    {"xjumpCMDS.xjumpHELP", "Help", "HELP.ICN"},
    {"xjumpCMDS.xjumpOK", "OK", "OK.ICN"},
};

struct JumpScreen {
  Widget form = nullptr, search_text = nullptr, search = nullptr, list = nullptr, ok = nullptr;
  ButtonGroup buttons;
  ProgramLines program;
  int line = 1;
  int64_t* position = nullptr;  // the caller's
} screen;

// OK is there only where the program can go on.
void choose(int line) {
  screen.line = line;
  ListSelectPos(screen.list, line, false);
  ListSetPos(screen.list, line);
  manage(screen.ok, may_start_at(screen.program, line));
}

int jump_counter(int event, CounterLevel&);

void close_screen(int result) {
  pop_counter(jump_counter);
  ListDeleteItems(screen.list);
  screen.program = {};
  x_down("j2l");
  WaitSet("j2l", result, true);
}

bool j2l_ok() {
  if (!may_start_at(screen.program, screen.line)) return true;
  const std::string question = GetSID(kGoOnAtLine) + " " + std::to_string(screen.line) + "?";
  if (!MsgeConfirm("JUMP2LINE", question)) return true;
  *screen.position = JumpLineToOffset(screen.program, screen.line);
  close_screen(0);
  return false;
}

void press(int button) {
  run_command(screen.buttons, button, "JumpCmds", [button] {
    if (button == kOkButton) return j2l_ok();
    if (button == kEsc) return close_screen(kErrAborted), false;
    help_entry("JUMP2LINE");
    return true;
  });
}

int jump_counter(int event, CounterLevel&) {
  if (event == kNewPosition) return 0;
  if (event == kPrintButton || event == kDoneButton) press(kOkButton);
  return 1;
}

void JumpCmds(Widget, void* data, void*) {
  press(static_cast<int>(reinterpret_cast<intptr_t>(data)));
}

void line_chosen(Widget, void* data, void* reason) {
  choose(static_cast<XmListCallbackStruct*>(reason)->item_position);
  if (data) press(kOkButton);
}

void j2l_searchOk(Widget, void*, void*) {
  const std::string pattern = upper(text_value(screen.search_text));
  int64_t position = 0;
  if (pattern.empty() ||
      GetLabelExpr(pattern, JumpLineToOffset(screen.program, screen.line), position))
    return;
  choose(JumpOffsetToLine(screen.program, position));
}

int j2l_entry(int line) {
  run_window().xset_func(15, kStepButton);
  if (const int error = read_program_lines(screen.program)) return error;
  std::vector<std::string> texts;
  for (int i = 1; i <= static_cast<int>(screen.program.lines.size()); ++i)
    texts.push_back(shown_line(screen.program, i));
  ListDeleteItems(screen.list);
  ListAddItems(screen.list, texts, 0);
  // A press that comes before the wait has begun would end another one.
  CmdsSensitive(screen.buttons, ~0u, 0);
  x_up(screen.form);
  choose(std::clamp(line, 1, screen.program.current));
  GrabTheFocus(screen.search_text);
  widget_warppointer(screen.search, 20, 20);
  set_counter(jump_counter, 0, kMeasuringOff, "jump_counter");
  return 0;
}

}  // namespace

void j2l_create(Widget execute_form) {
  screen.form = need_widget(execute_form, "xjumpFORM");
  SetLabelFGBG(screen.form, "JumpScreen", 1, kBlack, kGray);
  style_widgets(screen.form, kParts);
  LabelSetString(need_widget(screen.form, "xjumpSEARCHLABEL"), GetSID(kSearchFor));
  screen.search_text = need_widget(screen.form, "xjumpSEARCHTEXT");
  screen.search = need_widget(screen.form, "xjumpSEARCH");
  screen.list = need_widget(screen.form, "xjumpLISTSW.xjumpLIST");
  screen.ok = need_widget(screen.form, "xjumpCMDS.xjumpOK");
  AdjustXmTextColumns("JumpToLine - SearchText", screen.search_text, 24);
  text_AddFocus(screen.search_text, nullptr);
  list_vColor(screen.list, "SBLLF", kGray, kWhite);
  on_activate(screen.search, j2l_searchOk, nullptr);
  on_activate(screen.search_text, j2l_searchOk, nullptr);
  XtAddCallback(screen.list, XmNbrowseSelectionCallback, line_chosen, nullptr);
  XtAddCallback(screen.list, XmNdefaultActionCallback, line_chosen, screen.ok);
  for (const auto& [bit, path] : {std::pair{kEsc, "xjumpCMDS.xjumpESC"},
                                  {kHelp, "xjumpCMDS.xjumpHELP"},
                                  {kOkButton, "xjumpCMDS.xjumpOK"}})
    on_activate(need_widget(screen.form, path), JumpCmds, reinterpret_cast<void*>(intptr_t{bit}));
}

int jump2line_entry(int64_t& position, int line) {
  mp(3, "%s: %s %lld\n", "jump2line_entry", current_program().program_name.c_str(),
     static_cast<long long>(position));
  constexpr int kByBlocks = kJumpByBlocks | kBlocksRun;
  screen.position = &position;
  {
    const BusyScope busy("jump2line_entry");
    const bool by_blocks = (block_flags() & kByBlocks) == kByBlocks && run_window().block_entry;
    const int result =
        by_blocks ? run_window().block_entry("jump", "jump2line_entry()") : j2l_entry(line);
    if (result < 0) return result;
  }
  CmdsSensitive(screen.buttons, ~0u, ~0u);
  return WaitLoop("jump2line_entry", false);
}

}  // namespace qt7
