#include "qyd/windows/life_cycle.h"

#include <Xm/Xm.h>
#include <pwd.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/settings/access_table.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/password.h"
#include "qyd/startup/machine.h"
#include "qyd/startup/startup_controller.h"
#include "qyd/station/labels.h"
#include "qyd/station/parts.h"
#include "qyd/station/server_link.h"
#include "qyd/station/state.h"
#include "qyd/windows/actions.h"
#include "qyd/windows/dialogs.h"
#include "qyd/windows/main_window.h"
#include "qyd/windows/menus.h"
#include "qyd/windows/work_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kEndingProgram = 95,
  kStarting = 129,
  kPleaseWait = 173,
  kCheckingMachine = 174,
  kPasswordsDamaged = 387
};

constexpr double kProgramEnd_s = 7;

// Most files, and what the programs share, are for their owner only.
bool may_start_here() {
  const std::string folder = real_path("/u/qt7/sys_data");
  struct stat status;
  if (stat(folder.c_str(), &status) != 0 || access(folder.c_str(), R_OK | W_OK) == 0) return true;
  const passwd* owner = getpwuid(status.st_uid);
  const std::string name = owner ? owner->pw_name : "number " + std::to_string(status.st_uid);
  std::printf("This system belongs to the account %s. Only that account can start it.\n",
              name.c_str());
  return false;
}

bool Check_for_QT7files() {
  bool complete = true;
  if (!CheckFile("/temp")) {
    complete = mkdir(real_path("/temp").c_str(), 0777) == 0;
    std::printf("Error: required folder /temp missing%s\n", complete ? ", creating" : "");
  }
  if (CheckFile("/u/qt7/xeq/thermcomp.exe")) return complete;
  std::printf("Error: required file /u/qt7/xeq/thermcomp.exe missing\n");
  return false;
}

int after_return(const char* request) {
  std::fputs(request, stdout);
  std::fflush(stdout);
  if (!end_requested()) std::getchar();
  return EXIT_SUCCESS;
}

void end_on_signals() {
  struct sigaction action = {};
  action.sa_handler = [](int) { request_end(); };
  for (const int number : {SIGINT, SIGTERM, SIGHUP}) sigaction(number, &action, nullptr);
  signal(SIGPIPE, SIG_IGN);
  signal(SIGCHLD, SIG_DFL);
}

void show_start_message() {
  CreateWorkWidgets();
  show_plain_program();
  PutLabelMessage(GetLabText(kStarting) + "\n" + GetLabText(kPleaseWait) + "\n" +
                  GetLabText(kCheckingMachine));
  wait_until([] { return WindowIsViewable(toolkit().mainwin); }, 1);
  the_shell_window().pass_time();
}

void finish_start(bool defaults_copied) {
  LoadTallyset(0, 0);
  LoadContour(0);
  check_power();
  PutLabelMessage("");
  if (defaults_copied) tell_of_default_settings();
  if (access_rights().damaged()) tell(GetLabText(kPasswordsDamaged));
}

// What the reports of the server ask of the window.
void follow_reports() {
  MeasuringSlot& slot = measuring();
  if (std::exchange(slot.shells_turn, false)) {
    raise_shell();
    if (!is_help_open()) focus_next_step();
  }
  if (is_busy()) return;
  if (std::exchange(slot.run_changed, false) && is_pause_window_open())
    return request([] { close_window(), lower_shell(); });
  if (!slot.AnyBodyRunning() && !slot.LoadingQT7() && std::exchange(slot.homing_in_doubt, false))
    return request(ask_whether_homed);
  if (slot.notices.empty()) return;
  request([text = slot.notices.front()] { ShowError(text); });
  slot.notices.pop_front();
}

void DoEnd() {
  const ButtonMessage plate(GetLabText(kEndingProgram));
  end_measuring_program(static_cast<int>(Run::kContinuous), kProgramEnd_s);
  if (toolkit().display) XtUnmapWidget(toolkit().toplevel);
  std::printf("\n\n\nWaiting for Processes to CLOSE DOWN!\n\n\n");
  stop_server();
}

[[noreturn]] void end_without_window(int status) {
  toolkit().display = nullptr;
  request_end();
  StartupController::abandon_homing();
  DoEnd();
  std::fflush(nullptr);
  std::_Exit(status);
}

}  // namespace

int run_shell(int argc, char** argv) {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  std::printf("Starting Quantora Version %lf\n", kVersion);
  if (!may_start_here() || !Check_for_QT7files()) return after_return("Press Return to Quit");
  end_on_signals();
  if (!take_over_tree()) {
    std::printf("The operator shell is already running here. Use its window, or end it first.\n");
    return EXIT_FAILURE;
  }
  // The display comes before the server, which would be left behind if there were none.
  std::printf(
      "\n\n In the event of a 'Error: Can't open display: :0.0' error here, see \n"
      " /u/qt7/doc/readme.txt #16 for more information.\n\n");
  const bool defaults_copied = InitOpMode();
  start_plain_program(
      argc, argv,
      {.name = "QYD", .title = GetTitleDesc(0), .width = kMainWidth, .height = kMainHeight});
  show_start_message();
  if (InitMessage()) {
    // The window would go on saying that the system starts, and hide the terminal.
    XtUnmapWidget(toolkit().toplevel);
    XSync(toolkit().display, False);
    return after_return("Unable to open Message System...\nPress Return to Continue");
  }
  PasswordInit("qyd", state().mode.SysLang);

  request([defaults_copied] { finish_start(defaults_copied); });
  while (!end_requested()) {
    if (run_requested_action() && !is_help_open()) focus_next_step();
    the_shell_window().pass_time();
    follow_reports();
  }
  DoEnd();
  return EXIT_SUCCESS;
}

void ShellHost::end_without_display() { end_without_window(EXIT_SUCCESS); }

void ShellHost::leave() { end_without_window(EXIT_FAILURE); }

}  // namespace qt7::qyd
