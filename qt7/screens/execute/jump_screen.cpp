#include "qt7/screens/execute/jump_screen.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/screens/common/move_question.h"
#include "qt7/screens/common/question.h"
#include "qt7/screens/common/scroll_list.h"
#include "qt7/screens/display/display_services.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/corrections.h"
#include "qt7/screens/run/program_lines.h"
#include "qt7/screens/run/recovery.h"
#include "qt7/screens/run/run_window.h"
#include "qt7/screens/run/settings_at_jump.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

constexpr int kRows = 16;
constexpr int kGoOnAtLine = 4306, kGoOnAtBlock = 4307, kSearchFor = 4312;
enum JumpButton { kEsc = 1, kHelp = 2, kOkButton = 4 };

constexpr WidgetRow kParts[] = {
    {"", "JumpScreen", kPlain},
    {"xjumpSEARCHLABEL", "JumpScreen", kPlain},
    {"xjumpSEARCHTEXT", "KeyinField", kPaper},
    {"xjumpSEARCH", "JumpSearch", kAction, "SEARCH.ICN", 655},
    {"scroll", "JumpScreen", kPlain},
    {"scroll.form", "JumpScreen", kPlain},
    {"scroll.form.xjumpLIST", "LLF", kPaper},
    {"scroll.form.vbar", "SBLLF", kFrame},
    {"xjumpWHOLE", "JumpScreen", kPlain},
    {"xjumpCMDS", "Toolbar", kFrame},
    {"xjumpCMDS.xjumpESC", "Escape", kNo, "ESC.ICN"},
    {"xjumpCMDS.xjumpHELP", "Help", kAction, "HELP.ICN"},
    {"xjumpCMDS.xjumpOK", "OK", kYes, "OK.ICN"},
};

struct JumpScreen {
  Form form;
  Widget search_text = nullptr;
  ScrollList list;
  ProgramLines program;
  int line = 1;
  int64_t stopped_at = 0;
} screen;
Question question("jump2line_entry");

struct JumpByBlocks {
  int64_t* position = nullptr;  // null: nobody waits for it
  int wait_level = 0;
} by_blocks;

// OK is there only where the program can go on.
void choose(int line) {
  screen.line = line;
  screen.list.select(line);
  show_fitted(screen.form["xjumpWHOLE"], whole_line(screen.program, line), kFixed14);
  manage(screen.form["xjumpOK"], may_start_at(screen.program, line));
}

bool confirm_jump(std::string question, int64_t from, int64_t to) {
  constexpr int kThoseStay = 658, kMayDiffer = 1573, kTurnsBetween = 1740;
  const JumpDoubts doubts = doubts_at_jump(to, from);
  if (doubts.alignment_or_tip) question += "\n" + GetTextPtr(kText20, kThoseStay);
  if (const std::string angles = doubts.turns ? angles_now() : ""; !angles.empty())
    question += "\n" + GetTextPtr(kText20, kTurnsBetween) + "\n" + angles;
  if (doubts.judging) question += "\n" + GetTextPtr(kText20, kMayDiffer);
  return confirm_move("JUMP2LINE", question + first_way_text(from, to));
}

void j2l_ok() {
  if (may_start_at(screen.program, screen.line) &&
      confirm_jump(GetSID(kGoOnAtLine) + " " + std::to_string(screen.line) + "?", screen.stopped_at,
                   JumpLineToOffset(screen.program, screen.line)))
    question.answer(0);
}

void line_chosen(int line, bool twice) {
  choose(line);
  if (twice) question.done_key();
}

void j2l_searchOk() {
  const std::string pattern = upper(text_value(screen.search_text));
  int64_t position = 0;
  if (pattern.empty() ||
      GetLabelExpr(pattern, JumpLineToOffset(screen.program, screen.line), position))
    return;
  choose(JumpOffsetToLine(screen.program, position));
}

int j2l_entry(int line) {
  const BusyScope busy("jump2line_entry");
  run_window().xset_func(15, kStepButton);
  // The program itself is sound, so this is no reason to end the measuring program.
  if (const int error = read_program_lines(screen.program))
    return IsFatal(error) ? kErrRead : error;
  screen.list.show(static_cast<int>(screen.program.lines.size()));
  x_up(screen.form.widget());
  int proposed = std::min(line_of_command(screen.program, line), screen.program.current);
  while (proposed > 1 && !may_start_at(screen.program, proposed)) --proposed;
  choose(proposed);
  GrabTheFocus(screen.search_text);
  widget_warppointer(screen.form["xjumpSEARCH"], 20, 20);
  return 0;
}

}  // namespace

void j2l_create() {
  const Form& form = screen.form = x_screen("xjumpFORM", kParts);
  LabelSetString(form["xjumpSEARCHLABEL"], GetSID(kSearchFor));
  screen.search_text = form["xjumpSEARCHTEXT"];
  screen.list.row_text = [](int line) { return shown_line(screen.program, line); };
  screen.list.clicked = line_chosen;
  screen.list.create(form["xjumpLIST"], form["vbar"], kRows);
  AdjustXmTextColumns("JumpToLine - SearchText", screen.search_text, 24);
  text_AddFocus(screen.search_text, nullptr);
  on_press(form["xjumpSEARCH"], j2l_searchOk);
  on_press(screen.search_text, j2l_searchOk);
  question.print_key = question.done_key = question.command(kOkButton, "j2l_ok", j2l_ok);
  on_press(form["xjumpOK"], question.done_key);
  on_press(form["xjumpESC"],
           question.command(kEsc, "j2l_esc", [] { question.answer(kErrAborted); }));
  on_press(form["xjumpHELP"], question.help(kHelp, "j2l_help", "JUMP2LINE"));
}

bool jump2block_cmds(char tag, int64_t position) {
  if (!by_blocks.position) return false;
  if (tag == 'o' && !confirm_jump(GetSID(kGoOnAtBlock) + " ?", screen.stopped_at, position))
    return false;
  if (tag == 'o') *by_blocks.position = position;
  end_wait(by_blocks.wait_level, "jump2block_cmds", tag == 'o' ? kOk : kErrAborted);
  return true;
}

int jump2line_entry(int64_t& position, int line) {
  mp(3, "%s: %s %lld\n", "jump2line_entry", current_program().program_name.c_str(),
     static_cast<long long>(position));
  screen.stopped_at = position;
  constexpr int kByBlocks = kJumpByBlocks | kBlocksRun;
  if ((block_flags() & kByBlocks) == kByBlocks) {
    const int opened = the_corrections().block_entry("jump", "jump2line_entry()");
    if (opened < 0) return opened;
    by_blocks = {&position, wait_level() + 1};
    const int result = WaitLoop("jump2line_entry", false);
    by_blocks = {};
    return result;
  }
  const int result = question.ask("", [line] { return j2l_entry(line); });
  if (result == 0) position = JumpLineToOffset(screen.program, screen.line);
  screen.list.show(0);
  screen.program = {};
  x_down("j2l");
  return result;
}

}  // namespace qt7
