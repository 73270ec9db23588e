#include "qt7/screens/blocks/block_view.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <string>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/blocks/block_strip.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/button_group.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/link/controller.h"
#include "qt7/screens/blocks/block_screens.h"
#include "qt7/screens/execute/jump_screen.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {
namespace {

constexpr int kViewTitle = 419, kJumpTitle = 420;
constexpr int kWidth = 786, kViewHeight = 200, kJumpHeight = 210;
constexpr int kLeft = 5, kJumpY = 200, kUpperY = 20, kLowerY = 375, kMiddleY = 300;
constexpr int kBelowMenuBar = 60;  // where the view hides neither Pause nor the buttons of a screen
constexpr unsigned long kLookEvery_ms = 100;

constexpr WidgetRow kParts[] = {
    {"", "ViewScreen", kPlain},
    {"bjICON0", "BlockNONE", kPlain},
    {"bjICON1", "BlockNONE", kPlain},
    {"bjICON3", "BlockNONE", kPlain},
    {"bjICON4", "BlockNONE", kPlain},
    {"bjLABEL0", "BlockLabel", kPlain},
    {"bjLABEL1", "BlockLabel", kPlain},
    {"bjLABEL3", "BlockLabel", kPlain},
    {"bjLABEL4", "BlockLabel", kPlain},
    {"bjCURRENTframe", "BlockCurrent", kPaper},
    {"bjCURRENTframe.bjCURRENTform", "BlockCurrent", kPaper},
    {"bjCURRENTframe.bjCURRENTform.bjICON2", "BlockNONE", kPlain},
    {"bjCURRENTframe.bjCURRENTform.bjLABEL2", "BlockCurrent", kPaper},
    {"bjCURRENTframe.bjCURRENTform.bjNUMBER2", "KeyinField", kPaper},
    {"bjARROW0", "BlockHome", kAction, "BLOCKMOVER_HOME.ICN", 1502},
    {"bjARROW1", "BlockPageUp", kAction, "BLOCKMOVER_PGUP.ICN", 1503},
    {"bjARROW4", "BlockPageDown", kAction, "BLOCKMOVER_PGDOWN.ICN", 1504},
    {"bjARROW5", "BlockEnd", kAction, "BLOCKMOVER_END.ICN", 1505},
    {"bMOVE", "ViewMove", kAction, "UPDOWM.ICN", 1506, 1507},
    {"bESC", "Escape", kNo, "ESC.ICN"},
    {"bOK", "OK", kYes, "OK.ICN"},
};

enum ViewState { kClosed = 0, kUp = 'u', kTakenDown = 'd' };

struct BlockPopup {
  Widget shell = nullptr;
  Form form;
  BlockStrip strip;
  ButtonGroup buttons;
  ViewState viewUP = kClosed;
  bool jumping = false;
  int view_x = kLeft, view_y = kBelowMenuBar, nudge = 1;
  XtIntervalId timer = 0;
  int64_t position = 0;  // that the strip has followed
  int changes = 0;       // of the list, when it did
} popup;

void follow_program(int from) {
  popup.position = block_position();
  popup.changes = block_list_changes();
  popup.strip.block_load_center(program_blocks(), program_blocks().locate(popup.position, from));
}

// By the clock: a run passes thousands of blocks in a second.
void look_at_program(XtPointer, XtIntervalId*) {
  if (!blocks_are_of_this_level()) RestoreAllBlocksRTL();
  const int centre = popup.strip.centre();
  const bool moved = popup.position != block_position() &&
                     program_blocks().locate(block_position(), centre) != centre;
  if (moved || popup.changes != block_list_changes()) follow_program(centre);
  popup.position = block_position();
  popup.timer = XtAppAddTimeOut(toolkit().context, kLookEvery_ms, look_at_program, nullptr);
}

void dress(bool for_jumping) {
  const std::string title = GetTextPtr(kText20, for_jumping ? kJumpTitle : kViewTitle);
  XtVaSetValues(popup.shell, XmNtitle, title.c_str(), XmNwidth, scaled(kWidth), XmNheight,
                scaled(for_jumping ? kJumpHeight : kViewHeight), nullptr);
  manage(popup.form["bESC"], for_jumping);
  manage(popup.form["bMOVE"], !for_jumping);
  follow_program(program_blocks().b_nel());
}

// Some window managers put a window back at its place only when that has changed.
void take_view_down(ViewState state) {
  if (popup.viewUP == kUp) {
    XtRemoveTimeOut(std::exchange(popup.timer, 0));
    XtPopdown(popup.shell);
    popup.view_x = std::max(popup.view_x + std::exchange(popup.nudge, -popup.nudge), 0);
  }
  popup.viewUP = state;
}

void view_move() {
  popup.view_y = popup.view_y <= kMiddleY ? kLowerY : kUpperY;
  XtVaSetValues(popup.shell, XmNy, scaled(popup.view_y), nullptr);
}

int jump_counter(int event, CounterLevel&) {
  if (event == kPrintButton || event == kDoneButton) popup_command("O");
  return event != kNewPosition;
}

void end_jump() {
  popup.jumping = false;
  widget_pop_with_those_above(popup.shell);
  pop_counter(jump_counter);
}

void answer_jump(char tag) {
  const SharedBlock block = program_blocks().b_get_block(popup.strip.centre());
  if (!jump2block_cmds(tag, block ? block->first : 0)) return;
  question_answered();
  end_jump();
  view_up();
}

void carry_out(std::string_view command) {
  if (const auto target = popup.strip.target_of(command, program_blocks()))
    return popup.strip.block_load_center(program_blocks(), *target);
  if (command == "H") return (void)help_entry("BLOCK");
  if (command == "M") return view_move();
  if (command != "O" && command != "E") return;
  popup.jumping ? answer_jump(command == "O" ? 'o' : 'e') : take_view_down(kClosed);
}

void tell_journal() {
  if (popup.jumping) journal_question("jump2block", std::to_string(popup.strip.centre()));
}

}  // namespace

void jump_create() {
  popup.shell = make_popup_shell("jump_SHELL", "");
  popup.form = Form(popup.shell, "jumpFORM", kParts);
  popup.strip = BlockStrip(popup.form, "bj", BlockStrip::kBlank);
  manage(popup.form.widget(), true);
  let_close(popup.shell, [] {
    if (!popup.jumping) take_view_down(kClosed);
  });
}

int view_func_entry() {
  if (popup.jumping) return 1;
  dress(false);
  if (std::exchange(popup.viewUP, kUp) == kUp) return 1;
  look_at_program(nullptr, nullptr);
  widget_popup(popup.shell, XtGrabNone, popup.view_x, popup.view_y);
  return 1;
}

int jump_func_entry() {
  view_down("jump_func_entry");
  dress(true);
  if (const int error = push_counter(jump_counter, 0, kMeasuringOff, "jump_counter")) return error;
  popup.jumping = true;
  widget_push(popup.shell, window_cursor(kHandCursor), kLeft, kJumpY);
  GrabTheFocus(popup.strip.number_field());
  tell_journal();
  return 1;
}

void popup_command(std::string_view command) {
  run_command(popup.buttons, 1, "BlockCmds", [command] { return carry_out(command), true; });
  tell_journal();
}

void close_block_popup() {
  if (popup.jumping) end_jump();
  take_view_down(kClosed);
}

void view_down(const char* name) {
  mp(3, "view_down: %s\n", name);
  if (popup.viewUP == kUp) take_view_down(kTakenDown);
}

void view_up() {
  if (popup.viewUP == kTakenDown) view_func_entry();
}

void VIEW_toggle(const char* tag) {
  popup.viewUP == kUp ? view_down(tag) : (void)block_entry("view", tag);
}

}  // namespace qt7
