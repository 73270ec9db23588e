#include "blockmover/main_window.h"

#include <Xm/XmAll.h>

#include <span>
#include <string_view>

#include "blockmover/part_table.h"
#include "blockmover/part_window.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/gui/blocks/block_pane.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/button_group.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/plain_program.h"
#include "qt7/gui/toolkit/popups/popups.h"

namespace qt7::blockmover {
namespace {

constexpr int kLineText = 643, kNotWritten = 1515, kCutBufferText = 1531, kBadLineText = 1537;
constexpr int kReplaceChanged = 1539;
constexpr const char* kErrorHelp = "BLOCKMOVER_ERROR";

constexpr WidgetRow kParts[] = {
    {"bMENUframe", "MainMenuBar", kFrame},
    {"bMENUframe.bMENU", "MainMenuBar", kFrame},
    {"bMENUframe.bMENU.bPART", "MainMenuBar", kFrame},
    {"bMENUframe.bMENU.bOPEN", "BlockPartBP", kAction, "BLOCKMOVER_OPEN.ICN", 1525, 1526},
    {"bMENUframe.bMENU.bPREVIOUS", "BlockPartBP", kAction, "BLOCKMOVER_PGUP.ICN", 1527, 1528},
    {"bMENUframe.bMENU.bNEXT", "BlockPartBP", kAction, "BLOCKMOVER_PGDOWN.ICN", 1529, 1530},
    {"bMENUframe.bMENU.bTRASH", "BlockPartBP", kAction, "TRASH.ICN", kCutBufferText, 1532},
    {"bCMDS", "Toolbar", kFrame},
    {"bCMDS.bESC", "Escape", kNo, "ESC.ICN", 1533},
    {"bCMDS.bHELP", "Help", kAction, "HELP.ICN"},
    {"bCMDS.bCUT", "BlockCutBP", kAction, "BLOCKMOVER_CUT.ICN", 1517, 1518},
    {"bCMDS.bYANK", "BlockYankBP", kAction, "BLOCKMOVER_YANK.ICN", 1519, 1520},
    {"bCMDS.bPAST", "BlockPasteBP", kAction, "BLOCKMOVER_PASTE.ICN", 1521, 1522},
    {"bCMDS.bPASTALL", "BlockPasteBP", kAction, "BLOCKMOVER_PASTE.ICN", 1534, 1535},
    {"bCMDS.bOK", "OK", kYes, "OK.ICN", 1536},
};

struct MainWindow {
  Form form;
  BlockPane pane;
  Pixmap trash = 0;
  PartTable parts;
  ButtonGroup block_buttons, part_buttons;
} window;
PartTable& parts = window.parts;

void show_current() {
  const bool is_cut = parts.b_is_cut();
  Widget label = window.form["bPART"];
  LabelSetString(label, is_cut ? GetTextPtr(kText20, kCutBufferText) : parts.current().name);
  XtVaSetValues(label, XmNlabelType, is_cut && window.trash ? XmPIXMAP_AND_STRING : XmSTRING,
                nullptr);
  window.pane.show(parts.current().blocks, parts.current().block);
}

bool open_part(const std::string& name, const char* help) {
  BadLine bad;
  if (const int error = parts.block_open(name, bad)) {
    mp(3, "MsgeError: %d\n", error);
    MsgeMsg(help, program_path(name) + "\n" + GetError(error));
    return false;
  }
  part_list_down();
  show_current();
  if (bad.number)
    MsgeWarning(kErrorHelp, GetTextPtr(kText20, kLineText) + " " + std::to_string(bad.number) +
                                ": " + bad.text + "\n" + GetError(bad.error) + "\n" +
                                GetTextPtr(kText20, kBadLineText));
  return true;
}

void PartListOk() {
  const std::string name = selected_part();
  if (!name.empty() && open_part(name, kErrorHelp)) question_answered();
}

void edit_func_esc() {
  if (parts.b_any_open())
    msgb_ok("BLOCKMOVER_QUIT", "Please Close Files Before Leaving Editor.");
  else if (MsgeConfirm("BLOCKMOVER_QUIT", "Quit Editor?"))
    end_plain_program(0);
}

// A part that was to be saved and isn't stays open with its changes.
void edit_func_ok() {
  const std::string name = parts.current().name;
  if (parts.current().dirty && msgb_esc_aux_ok("BLOCKMOVER_SAVE", "Save \"" + name + "\"?",
                                               kDiscardFace, kNoButton, kOkFace) != kAnswerEsc) {
    if (parts.changed_elsewhere() &&
        !MsgeConfirm(kErrorHelp, name + "\n" + GetTextPtr(kText20, kReplaceChanged)))
      return;
    if (const int error = parts.save()) {
      msge_ok(kErrorHelp, GetTextPtr(kText20, kNotWritten) + "\n" + program_path(name) + "\n" +
                              GetError(error));
      return;
    }
  }
  parts.b_close();
}

void SaveCurrentPart() {
  if (!parts.b_is_cut()) return edit_func_ok();
  parts.b_any_open() ? parts.b_set_prev_part() : edit_func_esc();
}

struct Command {
  std::string_view text;
  void (*run)();
};

// These work on the blocks or go to another part: typed text is settled before, and the strip is
// shown again afterwards.
constexpr Command kChanges[] = {
    {"c", [] { parts.b_cut_block(); }},
    {"y", [] { parts.b_yank_block(); }},
    {"p", [] { parts.b_past_block(); }},
    {"PA", [] { parts.b_past_all_block(); }},
    {"PN", [] { parts.b_set_next_part(); }},
    {"PV", [] { parts.b_set_prev_part(); }},
    {"PR", [] { parts.show_cut_buffer(); }},
    {"O", SaveCurrentPart},
    {"PS", SaveCurrentPart},
};
constexpr Command kOthers[] = {
    {"E", edit_func_esc},
    {"H", [] { help_entry("BLOCKMOVER"); }},
    {"PP", [] { window.pane.settle_text() ? PartListUp(parts) : void(); }},
    {"PO", PartListOk},
    {"Pd", PartListOk},
    {"PE", part_list_down},
    {"PH", [] { help_entry("BLOCKMOVER_PART"); }},
};

const Command* find(std::span<const Command> commands, std::string_view text) {
  for (const Command& command : commands)
    if (command.text == text) return &command;
  return nullptr;
}

void carry_out(std::string_view text) {
  if (const Command* other = find(kOthers, text)) return other->run();
  const Command* change = find(kChanges, text);
  if (!change) return window.pane.command(text);
  if (!window.pane.settle_text()) return;
  change->run();
  show_current();
}

}  // namespace

void block_create(Widget main_form) {
  window.form = Form(main_form, "bFORM", kParts);
  window.pane = BlockPane(window.form.widget(), BlockStrip::kUsualIcon);
  window.pane.text_taken = [] { parts.current().dirty = true; };
  window.pane.loaded = [] { parts.current().block = window.pane.centre(); };
  Pixel foreground = 0, background = 0;
  Widget label = window.form["bPART"];
  XtVaGetValues(label, XmNforeground, &foreground, XmNbackground, &background, nullptr);
  if (mrm_FetchIcon("icon_trash", foreground, background, window.trash); window.trash)
    XtVaSetValues(label, XmNlabelPixmap, window.trash, nullptr);
  manage(window.form.widget(), true);
  part_create();
}

bool block_init(const std::string& part) {
  show_current();
  if (!part.empty()) return open_part(part, "MAINERR");
  PartListUp(parts);
  return true;
}

void block_close_all() {
  part_list_down();
  (void)window.pane.settle_text();
  while (parts.b_any_open()) {
    if (parts.b_is_cut()) parts.b_set_prev_part();
    show_current();
    edit_func_ok();
  }
}

void BlockCmds(Widget, void* text, void* reason) {
  const std::string_view command = static_cast<const char*>(text);
  if (command == "v") return BlockNumberVerify(reason);
  run_command(window.block_buttons, 1, "BlockCmds", [&] { return carry_out(command), true; });
}

void BlockPartCmds(Widget, void* text, void*) {
  const std::string command = std::string("P") + static_cast<const char*>(text);
  run_command(window.part_buttons, 1, "BlockPartCmds", [&] { return carry_out(command), true; });
}

}  // namespace qt7::blockmover
