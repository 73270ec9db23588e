#include "qt7/screens/macro/learn_entry.h"
#include "qt7/screens/results/rules/report_state.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/paths.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/modes.h"
#include "qt7/gui/frame/sitting.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/macro/language/reserved_variables.h"
#include "qt7/gui/toolkit/help/hint_line.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/screens/arguments/argument_screen.h"
#include "qt7/screens/automatic/auto_window.h"
#include "qt7/screens/learn/function_keys.h"
#include "qt7/screens/macro/input_screen.h"
#include "qt7/screens/macro/keyboard_entry.h"
#include "qt7/screens/macro/menus.h"
#include "qt7/screens/macro/pages.h"
#include "qt7/screens/macro/recall_screen.h"
#include "qt7/screens/run/lines_in_force.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

constexpr int kNoCopyText = 1203, kTryAgainText = 1204, kLearningHint = 1220;

int put_text_aside(const std::string& path) {
  const std::string real = real_path(path);
  struct stat file = {};
  if (stat(real.c_str(), &file)) return errno == ENOENT ? kOk : kErrOpen;
  const bool is_protected = !(file.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH));  // for root too
  if (is_protected || access(real.c_str(), R_OK | W_OK)) return kErrOpen;
  return put_former_text_aside();
}

// The window hasn't come up yet, and taking it down would remove the stored program.
void refuse(const std::string& path, int error) {
  msge_ok("MACROERR", GetTextPtr(kText20, kNoCopyText) + "\n" + path + "\n" + GetError(error) +
                          "\n" + GetTextPtr(kText20, kTryAgainText));
  QT_endsession(0);
  qt7_idle(true);
}

}  // namespace

void register_macro_screens() {
  register_macro_hooks();
  set_hook("menu_hook", menu_hook);
  set_hook("key_hook", key_hook);
  set_hook("AR_hook", AR_hook);
  add_screen("input", MI_init);
  add_screen("auto_create", auto_create);
  add_screen("recall_create", recall_create);
  add_screen("key_create", key_create);
  add_screen("page_create", page_create);
}

void show_learning_hint() { set_arm("", GetTextPtr(kText20, kLearningHint)); }

void learn_entry() {
  const BusyScope busy("learn_entry");
  cv()->LearnMode = kLearnMode;
  const std::string path = GetNameRTL(-1);
  watch_program_text({});  // the former text goes aside as a whole
  if (const int error = put_text_aside(path)) return refuse(path, error);
  for (const int request : {RESETALL, RESETTREE, PREPROCBLK}) {
    const int error = TestFatal(GuiInter(request));
    if (error && !(request == PREPROCBLK && error == kErrFileMissing)) main_fatal(error);
  }
  mark_start_of_sitting();
  forget_lines_in_force();
  trust_report_settings();
  m_down("learn_after");
  show_learning_hint();
  qt7_up(true);
  if (const std::string macro = screen_values().learn_macro; !macro.empty())
    the_macros().run_macro(macro, true, true, true);
  mark_start_of_sitting();
  journal_question("learn_entry", "");
}

}  // namespace qt7
