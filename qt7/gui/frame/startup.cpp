#include "qt7/gui/frame/startup.h"

#include <X11/Intrinsic.h>
#include <signal.h>

#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <utility>
#include <vector>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/frame_hooks.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_error.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/modes.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/frame/sitting.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/keys.h"
#include "qt7/gui/toolkit/events/toolkit_messages.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/help/hint_line.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/gui/toolkit/window/standard_icons.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/events.h"

namespace qt7 {
namespace {

constexpr const char* kFiles[] = {
    "src.uid",    "main.uid",   "x_exe.uid",   "block.uid", "arg.uid",  "r_tol.uid",
    "r_text.uid", "recall.uid", "auto.uid",    "msg.uid",   "msge.uid", "input.uid",
    "prterr.uid", "pause.uid",  "counter.uid", "jump.uid",  "help.uid"};

constexpr int kRestingHint = 624;

struct Screen {
  const char* name;
  std::function<void()> create;
};
struct Program {
  std::array<InterfaceCallback, 9> callbacks = {{{"dummy_activate", nullptr},
                                                 {"HelpCmds", nullptr},
                                                 {"xCmds", nullptr},
                                                 {"KeyCmds", nullptr},
                                                 {"ResCmds", nullptr},
                                                 {"BlockCmds", nullptr},
                                                 {"STEP_act", nullptr},
                                                 {"STEP_create", nullptr},
                                                 {"UID_create", nullptr}}};
  std::vector<Screen> screens;
  bool ends = false;
};
Program program;
volatile sig_atomic_t interrupted = 0;

void main_sigint(int signal) { interrupted = signal; }

// Only what is allowed in a signal handler. The signal then ends the process.
void main_abort(int signal) {
  if (const int port_process = cv()->port_process; port_process > 1) kill(port_process, SIGTERM);
  raise(signal);
}

void take_signals() {
  struct sigaction action = {};
  action.sa_handler = main_sigint;
  for (const int signal : {SIGINT, SIGTERM}) sigaction(signal, &action, nullptr);
  action.sa_handler = main_abort;
  action.sa_flags = SA_RESETHAND;
  sigaction(SIGABRT, &action, nullptr);
}

void show_notice() {
  Widget notice = main_part("mainWAIT");
  LabelSetStringLtoR(notice, GetSID(1));
  manage(notice, true);
  WaitOn("main_init_after_realize");
}

void hide_notice() {
  manage(main_part("mainWAIT"), false);
  WaitOff("main_init_after_realize");
  set_arm("", GetTextPtr(kText20, kRestingHint));
  show_arm(0);
}

void main_init_before_realize(int argc, char** argv) {
  take_signals();
  argc = debug_init(argc, argv);
  if (argc <= 0) std::exit(0);
  const std::vector<std::string> files = uidFullPath(interface_file_names());
  if (const int error = mrm_init(argc, argv, files, program.callbacks)) {
    InitErrorDb();
    std::printf("mrm_init: %s\n", GetError(error).c_str());
    std::exit(0);
  }
  if (const int error = ResourceCreate()) mp(5, "ResourceCreate: %d\n", error);
  take_toolkit_messages();
  QT_startup(0);
}

void create(const Screen& screen) {
  mp(5, "Starting %s\n", screen.name);
  screen.create();
  mp(5, "Ending %s\n", screen.name);
}

void main_init_after_realize() {
  mainwin_create();
  UID_resolve();
  show_notice();
  msge_create();
  Prte_create();
  Pause_create();
  const int result = QT_init(0);
  msg_create();
  create({"p_create", p_create});
  create({"help", [] { help_create("HELP.IDX"); }});
  for (const Screen& screen : program.screens) create(screen);
  if (QT_session(result) == 0) {
    set_fatal_mask(QT_NEW | QT_DEL | QT_ENTER | QT_LEAVE);
    the_macros().run_macro("QT7.MAC", true, true, true);
  }
  hide_notice();
  UID_resolve();
  qt7_idle(true);
}

int sys_startup(int result) {
  if (result == 0) result = GuiInter(INITSYS);
  return result == 0 ? InitConfigure() : result;
}

int sys_init(int result) {
  const BusyScope busy("sys_init");
  for (const int request : {RESETALL, RESETTREE})
    if (result == 0) result = GuiInter(request);
  return result;
}

void sys_fin(int code) {
  const BusyScope busy("sys_fin");
  if (code == 0) last_request(PURGEFILES);
  last_request(CLEANUP);
}

// Those that outlast a part program: the command buffer, the CAD view's picture, and what was last
// said to and by the translators.
void remove_scratch_files() {
  for (const char* name : {"Dbuf", "cadplot", "DXFinfile", "DXFoutfile", "VDAinfile", "VDAoutfile",
                           "IGESinfile", "IGESoutfile"})
    if (remove_file(std::string("/u/tmp/") + name)) mp(5, "main_exit: %s can't be removed\n", name);
}

}  // namespace

int sys_hook(int32_t command, int result, int32_t& subscription) {
  switch (command) {
    case QT_STARTUP:
      subscription = QT_INIT | QT_FIN | QT_SESSION | QT_EXIT;
      return sys_startup(result);
    case QT_INIT:
      return sys_init(result);
    case QT_SESSION:
      return InitConfigure();
    case QT_FIN:
      sys_fin(result);
      return result;
    case QT_EXIT:
      last_request(CLEANUP);
  }
  return result;
}

std::span<const char* const> interface_file_names() { return kFiles; }

void set_interface_callback(std::string_view name, WidgetCallback routine) {
  for (InterfaceCallback& callback : program.callbacks)
    if (name == callback.name) callback.routine = routine;
}

void add_screen(const char* name, std::function<void()> create) {
  program.screens.push_back({name, std::move(create)});
}

void register_frame_hooks() {
  set_hook("sys_hook", sys_hook);
  set_hook("db_hook", db_hook);
  set_hook("var_hook", var_hook);
  set_hook("xqt7_hook", xqt7_hook);
  set_hook("global_hook", global_hook);
  set_hook("xkey_hook", xkey_hook);
  set_hook("exec_hook", exec_hook);
  set_hook("CT_hook", CT_hook);
  set_hook("WT_hook", WT_hook);
  set_hook("HP_hook", HP_hook);
  set_hook("misc_hook", misc_hook);
  set_hook("merr_hook", merr_hook);
  set_hook("buf_hook", buf_hook);
  set_hook("st_hook", st_hook);

  const WidgetCallback nothing = [](Widget, void*, void*) {};
  for (InterfaceCallback& callback : program.callbacks)
    if (!callback.routine) callback.routine = nothing;
  set_interface_callback("dummy_activate", dummy_activate);
  set_interface_callback("HelpCmds", HelpCmds);
  set_interface_callback("UID_create", UID_create);
}

void run_measuring_program(int argc, char** argv) {
  using Clock = std::chrono::steady_clock;
  const Clock::time_point start = Clock::now();
  TKmallocinit("/temp/QT7.MALLOC");
  TKfopeninit("/temp/QT7.FILES");
  main_init_before_realize(argc, argv);
  XtRealizeWidget(toolkit().toplevel);
  main_init_after_realize();
  const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(Clock::now() - start);
  std::printf("\nTotal time to load: %d seconds\n", static_cast<int>(seconds.count()));
  std::fflush(stdout);
  main_exit(WaitLoop("main", false));  // it ends when the message server has gone
}

bool program_ends() { return program.ends; }

void main_exit(int code) {
  // An end that fails doesn't start again.
  int32_t unused = 0;
  if (std::exchange(program.ends, true)) merr_hook(QT_EXIT, code, unused);
  if (Widget window = toolkit().mainwin; window && XtIsRealized(window)) {
    WaitOn("main_exit");
    hide_work();
  }
  mp(5, "main_exit: %d\n", code);
  if (const int error = leave_sitting()) {
    lprintf(0, "QT7: the learned text can't be written, %d\n", error);
    if (code >= 0) code = error;  // such an end keeps the stored program
  }
  remove_scratch_files();
  code < 0 ? QT_fatal(code) : QT_fin(code);
  std::_Exit(0);  // only without the module that ends the process
}

void main_fatal(int code) {
  std::fprintf(stderr, "QT7: main_fatal, %d\n", code);
  lprintf(0, "QT7: main_fatal, %d\n", code);
  if (!program_ends()) {
    merr_set_fatal(code);
    event_state().AsksForPart = true;  // this program runs no other part program any more
    const bool starting = fatal_mask() & QT_STARTUP;
    if (!starting) SetButtonPressEvent(true);
    merr_display(code);
    if (!starting) RecoverFromFatalError(code);
  }
  main_exit(code);
}

void main_error(std::string_view text, int code) {
  merr_set_msg(std::string(text) + "\n" + GetError(code));
  merr_display(-1);
  main_exit(-1);
}

void end_if_interrupted() {
  if (const int signal = interrupted; signal && !program.ends) {
    mp(5, "main_sigint:%d\n", signal);
    main_exit(-signal);
  }
}

}  // namespace qt7
