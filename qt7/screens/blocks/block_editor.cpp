#include "qt7/screens/blocks/block_editor.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/gui/blocks/block_pane.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/interpreter/run/level_text.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/screens/blocks/block_view.h"
#include "qt7/screens/common/question.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/lines_in_force.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

constexpr const char* kName = "block_entry()";
constexpr int kTitle = 1514, kNotWritten = 1515, kNotInserted = 1516;

constexpr WidgetRow kParts[] = {
    {"bMENUframe", "MainMenuBar", kFrame},
    {"bMENUframe.bMENU", "MainMenuBar", kFrame},
    {"bMENUframe.bMENU.bLOGO", "TKLogo", kAction, "LOGO.ICN"},
    {"bMENUframe.bMENU.bTITLE", "MainMenuBar", kFrame},
    {"bCMDS", "Toolbar", kFrame},
    {"bCMDS.bESC", "Escape", kNo, "ESC.ICN"},
    {"bCMDS.bHELP", "Help", kAction, "HELP.ICN"},
    {"bCMDS.bCUT", "BlockCutBP", kAction, "BLOCKMOVER_CUT.ICN", 1517, 1518},
    {"bCMDS.bYANK", "BlockYankBP", kAction, "BLOCKMOVER_YANK.ICN", 1519, 1520},
    {"bCMDS.bPAST", "BlockPasteBP", kAction, "BLOCKMOVER_PASTE.ICN", 1521, 1522},
    {"bCMDS.bINSERT", "BlockInsertBP", kAction, "BLOCKMOVER_INSERT.ICN", 1523, 1524},
    {"bCMDS.bOK", "OK", kYes, "OK.ICN"},
};

struct BlockEditor {
  Form form;
  BlockPane pane;
  BlockList blocks;
  std::string opened;  // their text
  SharedBlock yanked;
  bool blockDIRTY = false;
} editor;
Question question(kName);

void keep_for_pasting(SharedBlock block) {
  editor.yanked = std::move(block);
  manage(editor.form["bPAST"], editor.yanked != nullptr);
}

void edit_cut() {
  if (!editor.pane.centre()) return;
  keep_for_pasting(editor.blocks.b_cut_block(editor.pane.centre()));
  editor.blockDIRTY = true;
  editor.pane.show(editor.blocks, editor.pane.centre());
}

void edit_yank() {
  if (editor.pane.centre()) keep_for_pasting(editor.blocks.b_get_block(editor.pane.centre()));
}

void edit_past() {
  if (!editor.yanked) return;
  editor.blocks.b_put_block(editor.yanked, editor.pane.centre());
  editor.blockDIRTY = true;
  editor.pane.show(editor.blocks, editor.pane.centre() + 1);
}

void end_unless(int error, int what_failed) {
  if (!error) return question.answer(kOk);
  msge_ok("BLOCK",
          GetTextPtr(kText20, what_failed) + "\n" + GetNameRTL(-1) + "\n" + GetError(error));
}

void edit_insert() {
  const BlockList& blocks = editor.blocks;
  const int centre = editor.pane.centre();
  if (!centre) return;
  std::string rest = blocks.as_text(centre + 1, blocks.b_nel());
  // Where another end leaves the probe is looked up when learning goes on behind it.
  if (!editor.opened.ends_with(rest)) program_ends_behind("");
  insertion_begins(rest);
  const int error = begin_insert(blocks.as_text(1, centre), rest);
  if (error) insertion_failed();
  end_unless(error, kNotInserted);
}

int write_blocks() {
  const std::string path = GetNameRTL(-1), text = editor.blocks.as_text();
  const int error = keep_watched_text(path, text);
  return error ? error : replace_file(path, text);
}

void edit_func_ok() {
  const bool changed = editor.blockDIRTY;
  if (MsgeConfirm("BLOCKMOVER_SAVE", changed ? "Save Changes And Quit Editor?" : "Quit Editor?"))
    end_unless(changed ? write_blocks() : kOk, kNotWritten);
}

void edit_func_esc() {
  const bool changed = editor.blockDIRTY || editor.pane.has_typed_text();
  if (MsgeConfirm("BLOCKMOVER_QUIT", changed ? "Discard Changes And Quit Editor?" : "Quit Editor?"))
    question.answer(kErrAborted);
}

struct Command {
  std::string_view text;
  void (*run)();
  bool uses_blocks;
};
constexpr Command kCommands[] = {
    {"c", edit_cut, true},
    {"y", edit_yank, true},
    {"p", edit_past, true},
    {"i", edit_insert, true},
    {"O", edit_func_ok, true},
    {"E", edit_func_esc, false},
    {"H", [] { help_entry("BLOCK"); }, false},
};

void carry_out(std::string_view text) {
  for (const Command& command : kCommands)
    if (command.text == text) {
      if (!command.uses_blocks || editor.pane.settle_text()) command.run();
      return;
    }
  editor.pane.command(text);
}

int open_editor() {
  const BusyScope busy("edit_func_entry");
  if (const int error = blocks_with_all_lines(editor.blocks)) return error;
  editor.opened = editor.blocks.as_text();
  view_down("edit_func_entry");
  editor.blockDIRTY = false;
  keep_for_pasting(nullptr);
  set_usable(editor.form["bINSERT"], !binsert_on());
  const std::string name = SubLevel == 0 ? current_part() : GetNameRTL(-2);
  show_fitted(editor.form["bTITLE"], GetTextPtr(kText20, kTitle) + " " + name, kFont18);
  m_up(editor.form.widget(), "BLOCK EDITOR");
  editor.pane.show(editor.blocks, editor.blocks.locate(block_position(), editor.blocks.b_nel()));
  return kOk;
}

}  // namespace

void BK_init() {
  editor.form = Form(main_part("mFORM"), "bFORM", kParts);
  name_module_form(ModuleForm::kBlockEditor, editor.form.widget());
  editor.pane = BlockPane(editor.form.widget(), BlockStrip::kBlank);
  editor.pane.text_taken = [] { editor.blockDIRTY = true; };
}

void block_edit_manage(const char* mode) { manage(editor.form["bINSERT"], mode[0] != 'x'); }

int edit_func_entry() {
  const int result = question.ask("", open_editor);
  editor.blocks.b_reset();
  if (!m_is('B')) return result;
  m_up(execute_form(), "APPEND");
  view_up();
  return result;
}

void editor_command(std::string_view command) {
  question.command(1, "BlockCmds", [command] { carry_out(command); })();
  if (CmdsIsSensitive(question.buttons, 1))
    journal_question(kName, std::to_string(editor.pane.centre()));
}

}  // namespace qt7
