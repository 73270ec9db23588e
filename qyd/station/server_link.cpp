#include "qyd/station/server_link.h"

#include <signal.h>
#include <unistd.h>

#include <cstdio>
#include <optional>

#include "printplot/source/start_printers.h"
#include "qt7/foundation/paths.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/messages/printer_ports.h"
#include "qt7/ipc/messages/server_client.h"
#include "qt7/ipc/processes/processes.h"
#include "qyd/station/labels.h"
#include "qyd/station/launching.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text { kProgramIsLoaded = 74, kItMustEnd = 94, kEndingProgram = 95, kDidNotEnd = 354 };

constexpr const char* kShellLock = "/u/qt7/sys_data";  // ./run looks at it too
constexpr int32_t kStartContourAnalysis = 27;
constexpr double kLookEvery_s = 0.5, kServerStart_s = 10, kDriverEnd_s = 18, kProgramEnd_s = 10;
constexpr double kSpoolerAnswer_s = 30;

struct Connection {
  ServingLock only_shell;
  ServerClient server;
  bool server_lives = false, stopping = false;
  double next_look_s = 0;
  std::optional<int> open_printers;  // the answer to the latest question
  std::optional<int> print_status;   // the same
  ProcessMark program;
} connection;

bool SendServerMessage(ServerMessage& message) {
  return connection.server_lives && connection.server.send(message) == 0;
}

bool send(ServerMessage message) { return SendServerMessage(message); }

int run_command(const char* path) { return SYSTEM(literal(real_path(path))); }

bool server_runs() { return is_served(kServerKeyFile); }

void start_auxiliary(const char* path, int32_t code, int value, int tag) {
  ServerMessage message = {.tag = tag, .code = code};
  message.set(StartData{.system_id = value});
  if (file_exists(path)) send(message);
}

bool start_server() {
  const int pid = start_program("/u/qt7/xeq/msgserver", {"msgserver", std::to_string(getpid())});
  adopt_child(pid);
  const ProcessMark server(pid);
  return wait_until([&] { return !server.alive() || connection.server.open() == 0; },
                    kServerStart_s) &&
         server.alive();
}

void look_after_processes() {
  reap_children();
  if (!connection.server_lives || server_runs()) return;
  connection.server_lives = false;
  if (connection.stopping) return;
  // Nobody could pause or end it any more.
  if (connection.program.alive()) kill(connection.program.pid(), SIGTERM);
  measuring().server_died();
}

}  // namespace

bool take_over_tree() {
  if (!connection.only_shell.take(kShellLock, 0) && file_exists(kShellLock)) return false;
  if (server_runs()) stop_server();
  connection.stopping = false;
  run_command("/usr/bin/KILL_QT7IPC");
  return true;
}

int InitMessage() {
  run_command("/usr/bin/KILL_MSGSERVER");
  if (ipc_key(kServerKeyFile) == -1) {
    std::printf("Unable to create MSGSERVER msg key from %s\n", kServerKeyFile.data());
    return -1;
  }
  if (connection.server.open() == 0) {
    std::printf(
        "\nError:  Could Not Start Msgserver.  After QYD comes up, manually start\n"
        "/usr/bin/msgserver.exe and then quit and restart the qyd.exe.  This will\n"
        "often happen directly after an QT7 crash, and should be fine next time\n"
        "qyd is started, or the computer rebooted.\n");
  } else {
    if (!start_server()) return -1;
    adopt_child(start_program("/u/qt7/xeq/prtalert", {"prtalert"}));
    start_printer_drivers();
  }
  connection.server_lives = true;
  send({.code = kRegisterShell});
  return 0;
}

MeasuringSlot& measuring() {
  static MeasuringSlot slot(SendServerMessage);
  return slot;
}

void CheckMess() {
  for (ServerMessage message;
       connection.server_lives && connection.server.receive(message, 0) == 0;) {
    if (message.code == kCountPrinters) connection.open_printers = message.tag;
    if (message.code == spool::kPrint) connection.print_status = message.status;
    if (message.code == kStartMeasuring && message.status == kDone)
      connection.program = ProcessMark(message.other_pid);
    measuring().take(message);
  }
  if (const double now = the_shell_window().now_s(); now >= connection.next_look_s) {
    connection.next_look_s = now + kLookEvery_s;
    look_after_processes();
  }
}

void LoadTallyset(int value, int tag) {
  start_auxiliary("/u/qt7/xeq/tallyset", kStartStatistics, value, tag);
}

void LoadContour(int value) {
  start_auxiliary("/u/qt7/xeq/Contour.exe", kStartContourAnalysis, value, 0);
}

bool SendToPrinter(const std::string& file, int code) {
  ServerMessage message = {.code = code};
  message.set(PrintData{.file = {file}, .requested_file = {}});
  return send(message);
}

bool print_file(const std::string& file) {
  connection.print_status.reset();
  if (!station_has_printer() || !SendToPrinter(file, spool::kPrint)) return false;
  wait_until([] { return connection.print_status || !connection.server_lives; }, kSpoolerAnswer_s);
  if (connection.print_status != kDone) return false;
  send(last_page_feed());
  return true;
}

void KillDevs() { send({.tag = -1, .code = kEndDrivers}); }

int GetPrtStatus() {
  const auto none_left = [] {
    if (connection.open_printers == 0 || !connection.server_lives) return true;
    if (connection.open_printers && send({.tag = -1, .code = kCountPrinters}))
      connection.open_printers.reset();
    return false;
  };
  connection.open_printers = -1;
  wait_until(none_left, kDriverEnd_s);
  return connection.open_printers == 0 ? 0 : -1;
}

void start_printer_drivers() {
  for (const int driver : StartPrinters(connection.server)) adopt_child(driver);
}

bool end_measuring_program(int tag, double limit_s) {
  measuring().ask_to_end(tag);
  return wait_until([] { return !measuring().QT7Loaded() && !connection.program.alive(); },
                    limit_s);
}

bool end_program_or_tell(Run tag) {
  if (const ButtonMessage plate(GetLabText(kEndingProgram));
      end_measuring_program(static_cast<int>(tag), kProgramEnd_s))
    return true;
  tell(GetLabText(kDidNotEnd));
  return false;
}

bool RemoveQT7() {
  if (!measuring().QT7Loaded()) return true;
  return ShowError(GetLabText(kProgramIsLoaded) + " \n" + GetLabText(kItMustEnd) + " \n" +
                   GetLabText(kAreYouSure)) &&
         end_program_or_tell(Run::kContinuous);
}

void stop_server() {
  connection.stopping = true;
  int status = -1;  // also when an interrupt at the terminal has hit the command
  while (status < 0 && server_runs()) status = run_command("/usr/bin/xstop");
  if (status == 0) wait_until([] { return !server_runs(); });
  connection.server_lives = false;
  end_children();
  if (status != 0) run_command("/usr/bin/KILL_QT7IPC");
}

}  // namespace qt7::qyd
