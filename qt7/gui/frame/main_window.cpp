#include "qt7/gui/frame/main_window.h"

#include <X11/Intrinsic.h>

#include <array>
#include <cctype>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/dirs.h"
#include "qt7/foundation/language/help_key.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/companions.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/frame/screens.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/learn/ways/end_of_insertion.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/help/hint_line.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/interpreter/run/level_text.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/interpreter/run/request.h"

namespace qt7 {
namespace {

constexpr WidgetRow kParts[] = {
    {"", "MainWindow", kFrame},
    {"mainFORM", "MainWindow", kFrame},
    {"mainFORM.mainMENUBAR", "MainMenuBar", kFrame},
    {"mainFORM.mainMENUBAR.mainLOGO", "TKLogo", kAction, "LOGO.ICN"},
    {"mainFORM.mainMODE", "MainModeB", kAction, "B_MODE.ICN", 620, 621},
    {"mainFORM.mainHELP", "Help", kAction, "HELP.ICN"},
    {"mainFORM.mainWORK", "MainWindow", kFrame},
    {"mainFORM.mainWORK.mainKEY", "MainKey", kAction, "C_MODE.ICN", 622},
    {"mainFORM.mainWORK.mainINSERT",
     "BlockInsert",
     {kBlack, kYellow},
     "BLOCKMOVER_INSERT.ICN",
     623},
    {"mainFORM.mainWORK.mainWAIT", "MainWait", kPlain},
    {"mainFORM.mainWORK.keyFORM"},
    {"mainFORM.mainWORK.pageFORM"},
    {"mainFORM.mainLLFframe", "SmallHint", kPlain},
    {"mainFORM.mainLLFframe.mainLLF", "SmallHint", kPlain},
    {"mainFORM.mainHINTframe", "LargeHint", kPlain},
    {"mainFORM.mainHINTframe.mainHINT", "LargeHint", kPlain},
    {"mFORM", "MainWindow", kFrame},
    {"mFORM.xFORM"},
};

struct MainWindow {
  Form parts;
  Widget form = nullptr, work = nullptr, module_area = nullptr;
  Widget key_form = nullptr, page_form = nullptr;
  Widget page = nullptr;    // that is shown
  Widget module = nullptr;  // the form in place of the work area
  std::array<Widget, 5> known_forms = {};
};
MainWindow window;

void show(Widget widget, bool on) {
  if (widget) manage(widget, on);
}

Widget known(ModuleForm kind) { return window.known_forms[static_cast<std::size_t>(kind)]; }

// These two take the room of the block view too.
bool covers_view(Widget form) {
  return form == known(ModuleForm::kMeasure) || form == known(ModuleForm::kResults);
}

// Each level has its own insert mode, so this is looked up whenever the work area comes back.
void show_insert_mode() {
  for (const char* name : {"mainINSERT", "*keyINSERT", "*pageINSERT"})
    if (Widget button = window.work ? XtNameToWidget(window.work, name) : nullptr) {
      set_usable(button, binsert_on());
      manage(button, binsert_on());
    }
}

void end_insert_mode() {
  int error = learn_end_of_insertion(false);
  if (error == kErrAborted) return;
  if (!error) error = bBuildAscii("dummy_activate");
  if (error) return (void)show_error(error);
  show_insert_mode();
  AddCall("executeeditor", [] { the_screens().edit_program(); });
}

void hide_companions(Widget form) {
  if (covers_view(form)) the_companions().view_down();
  the_companions().pal_down();
  the_plot_view().plotMENUunmanage();
  the_plot_view().MoveDraw();
}

void show_companions(Widget form) {
  if (covers_view(form)) the_companions().view_up();
  the_companions().pal_up();
  the_plot_view().plotMENUmanage();
  the_plot_view().MoveDrawBack();
}

}  // namespace

void mainwin_create() {
  refuse_close_request(toolkit().toplevel);
  window = {};
  const Form& parts = window.parts = Form(toolkit().mainwin, kParts);
  window.form = parts["mainFORM"];
  window.work = parts["mainWORK"];
  window.module_area = parts["mFORM"];
  on_press(parts["mainLOGO"], main_about);
  set_usable(parts["mainMODE"], the_macros().has_pages());
  set_usable(parts["mainKEY"], the_macros().has_pages());
  create_arm(parts["mainLLF"], parts["mainHINT"]);
}

Widget main_part(std::string_view name) { return window.parts[name]; }

void qt7_up(bool with_page) {
  if (with_page) p_show(true);
  Widget shell = toolkit().toplevel;
  if (!shell) return;
  if (XdvName & kStandsAlone) {
    show(window.work, true);
  } else if (XtWindow(shell)) {
    XtMapWidget(shell);
    XRaiseWindow(toolkit().display, XtWindow(shell));
  }
  widget_grab_top("qt7_up");  // help that is open holds the pointer, so it must be seen
  FlushAllEvents();
}

void qt7_down(bool keep_stored_program) {
  const BusyScope busy("qt7_down");
  the_companions().destroy_palette();
  the_companions().view_down();
  if (p_is('K')) the_macros().keyboard_switch(true);
  m_down("qt7_down");
  p_show(false);
  TestFatal(keep_stored_program ? close_programs(false) : GuiInter(PURGEFILES));
  if (XdvName & kStandsAlone)
    show(window.work, false);
  else if (toolkit().toplevel && XtWindow(toolkit().toplevel))
    XtUnmapWidget(toolkit().toplevel);
}

void hide_work() {
  show(window.module_area, false);
  show(window.work, false);
}

void main_about() {
  mp(3, "%s\n", "main_about");
  msgb_ok("", GetSID(1));
}

void dummy_activate(Widget, void* text, void*) {
  const std::string_view name = text ? static_cast<const char*>(text) : "";
  if (name.starts_with('K')) the_macros().keyboard_switch(true);
  if (name.starts_with('M')) the_macros().menuab_switch(true);
  if (name.starts_with("mi")) end_insert_mode();
}

// --- Forms of modules

void name_module_form(ModuleForm kind, Widget form) {
  window.known_forms[static_cast<std::size_t>(kind)] = form;
}

void m_up(Widget form, const char* name) {
  const BusyScope busy("m_up");
  mp(3, "m_up: %s\n", name);
  the_macros().MI_down();
  if (form != window.module) {
    show(window.module, false);
    show(form, true);
    window.module = form;
    question_came_up();
  }
  if (window.module_area && !XtIsManaged(window.module_area)) {
    hide_companions(form);
    show(window.form, false);
    show(window.module_area, true);
  }
  FlushAllEvents();
}

void m_down(const char* tag) {
  const BusyScope busy("m_down");
  show_insert_mode();
  if (!window.module) return mp(3, "%s: EXIT because mUP == NULL\n", "m_down");
  mp(3, "%s: tag = %s; mUP = %s\n", "m_down", tag, XtName(window.module));
  show(window.module, false);
  show(window.module_area, false);
  show(window.form, true);
  show_companions(std::exchange(window.module, nullptr));
  FlushAllEvents();
}

bool m_is(char letter) {
  if (!letter || !window.module) return window.module != nullptr;
  switch (std::toupper(static_cast<unsigned char>(letter))) {
    case 'B':
      return window.module == known(ModuleForm::kBlockEditor);
    case 'M':
      return window.module == known(ModuleForm::kMeasure);
    case 'R':
      return window.module == known(ModuleForm::kResults);
    case 'X':
      return window.module == known(ModuleForm::kExecute);
  }
  return false;
}

// --- Pages of the work area

void p_create() {
  mp(3, "p_create\n");
  window.key_form = window.parts["keyFORM"];
  window.page_form = window.parts["pageFORM"];
}

void p_up(Widget page) {
  if (page == window.page) return;
  show(window.page, false);
  show(page, true);
  window.page = page;
}

void p_down(const char* name) {
  mp(3, "p_down: %s\n", name);
  show(window.page, false);
  window.page = nullptr;
}

void p_show(bool on) { show(window.work, on); }

bool p_is(char letter) {
  if (!letter || !window.page) return window.page != nullptr;
  const int upper = std::toupper(static_cast<unsigned char>(letter));
  return (upper == 'K' && window.page == window.key_form) ||
         (upper == 'P' && window.page == window.page_form);
}

// --- What each session reads

std::string str_cmd_opt(int command, int option) {
  return help_key(db_major(command), db_minor(command, option));
}

void var_initarg(int command, int option, bool clear) {
  const std::string key = str_cmd_opt(command, option);
  set_help(key);
  mp(3, "var_initarg: %s\n", key.c_str());
  (void)push_macrofile({}, false, clear);
}

int var_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_INIT | QT_SESSION;
  if (command == QT_INIT) dirLang(GetLangDir());
  if (command != QT_SESSION || result < 0) return result;
  mp(3, "var_session\n");
  if (const int error = InitConfigure()) return error;
  MN_by_name.set(IntConf(setting::kMenuByName));
  FM_bError.set(IntConf(setting::kCheckFormError));
  HW.bWrist.set(IntConf(setting::kMotorWrist));
  HW.bTable.set(IntConf(setting::kRotaryTable) != 0);
  return dirLang(GetLangDir());
}

int global_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_SESSION;
  if (command == QT_SESSION) set_help("");
  return result;
}

}  // namespace qt7
