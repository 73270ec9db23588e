#include "qyd/station/launching.h"

#include <signal.h>
#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <optional>

#include "qt7/foundation/paths.h"
#include "qt7/ipc/processes/processes.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text { kCannotStart = 352, kEditorFailed = 390 };

constexpr int kNotFound = 127;  // how a shell says that it found no program
constexpr double kTimeToLeave_s = 1;

std::vector<int> children;

int await_child(int pid, bool ends_with_system) {
  int status = -1;
  bool ended = pid < 0;
  const auto has_ended = [&] { return ended = ended || waitpid(pid, &status, WNOHANG) != 0; };
  wait_until([&] { return has_ended() || (ends_with_system && the_shell_window().ending()); });
  if (!ended) {
    kill(pid, SIGTERM);
    wait_until(has_ended, kTimeToLeave_s);
  }
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

std::string variable(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

struct Command {
  std::string program;
  Arguments arguments;
};

Command in_terminal(const std::string& command) {
  Command terminal = {variable("XXTERMPATH"), {variable("XXTERM"), "-title", command}};
  if (terminal.program.empty() || terminal.arguments[0].empty())
    terminal = {"/u/qt7/xeq/sh.exe", {"xterm", "-title", command}};
  else if (const std::string extra = variable("XXTERMSWITCH"); !extra.empty())
    terminal.arguments.push_back(extra);
  terminal.arguments.insert(terminal.arguments.end(), {"-e", command});
  return terminal;
}

Command command_for(Launch mode, const std::string& path) {
  switch (mode) {
    case Launch::kInTerminal:
      return in_terminal(path);
    case Launch::kByShell:
      return {"/bin/sh", {"sh", path}};
    case Launch::kByStarter:
      return {"/u/qt7/xeq/start.exe", {"start", "-w", "/bin/sh", path}};
    default:
      return {path, {path}};
  }
}

}  // namespace

std::optional<int> launch(Launch mode, const std::string& command, const Arguments& rows) {
  const std::string path = command.find('/') == command.npos ? "/u/qt7/shell/" + command : command;
  if (!file_exists(path)) {
    tell('"' + path + "\" " + GetLabText(kDoesNotExist));
    return {};
  }
  Command whole = command_for(mode, real_path(path));
  whole.arguments.insert(whole.arguments.end(), rows.begin(), rows.end());
  std::printf("FORKEXEC(%d, '%s', ..., %zu)\n", static_cast<int>(mode), command.c_str(),
              rows.size());
  for (std::size_t n = 0; n < whole.arguments.size(); ++n)
    std::printf("     %3zu: '%s'\n", n, whole.arguments[n].c_str());
  std::fflush(stdout);
  const int pid = start_program(whole.program, whole.arguments);
  const int status = pid > 0 ? await_child(pid, true) : kNotFound;
  if (status != kNotFound) return status;
  tell(about(pid > 0 ? path : whole.program, kCannotStart));
  return {};
}

int run_and_wait(const std::string& path, const Arguments& arguments) {
  std::fflush(stdout);
  return await_child(start_program(path, arguments), false);
}

std::string literal(std::string_view word) {
  std::string quoted = "'";
  for (const char c : word) quoted += c == '\'' ? std::string("'\\''") : std::string(1, c);
  return quoted + "'";
}

int SYSTEM(const std::string& command) {
  std::printf("SYSTEM('%s')\n", command.c_str());
  return run_and_wait("/bin/sh", {"sh", "-c", command});
}

bool FORKEXEC(Launch mode, const std::string& command, const Arguments& rows) {
  return launch(mode, command, rows).has_value();
}

bool Wordpad(const std::string& file) {
  std::printf("%s opening %s.\n", "dovi", file.c_str());
  const std::optional<int> status = launch(Launch::kDirectly, "dovi", {real_path(file)});
  if (status.value_or(0) != 0) tell(about(file, kEditorFailed));
  return status == 0;
}

void adopt_child(int pid) {
  if (pid > 0) children.push_back(pid);
}

void reap_children() {
  std::erase_if(children, [](int pid) { return waitpid(pid, nullptr, WNOHANG) != 0; });
}

void end_children() {
  for (const int pid : children) kill(pid, SIGTERM);
}

}  // namespace qt7::qyd
