#include "qt7/interpreter/commands/external_program.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/fixed_text.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/processes/process_tree.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/events.h"
#include "qt7/link/server/messages.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestWord = 78, kMostWords = 25;
constexpr int kJapanese = 6;
constexpr const char *kShell = "/u/qt7/xeq/sh.exe", *kStarter = "/u/qt7/xeq/start.exe";
constexpr const char *kHelperWanted = "/u/tmp/ZSPAWNHELP", *kHelperCommand = "/u/tmp/spawnhelp";

enum HelperCode : int32_t { kRunProgram = 52, kProgramEnds = 53, kStartHelper = 54, kStopHelper };

struct HelperRequest {
  int32_t mode = 0;
  FixedText<80> file;  // the command, or what the editor opens
};
static_assert(sizeof(HelperRequest) == 84);

// What the helper was asked to run.
struct HelperRun {
  bool taken = false, over = false;
  int32_t status = kDone;
  int helper = 0;  // its process, once the server has passed the request on
};

struct State {
  bool helper_loaded = false;
  HelperRun helper_run;
  std::vector<pid_t> background;  // started and not yet asked about
} state;

struct Command {
  std::string program;
  std::vector<std::string> words;  // from the program's own name on
};

std::string setting(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

std::string argument_word(const Co& co, int slot) {
  std::string text;
  if (co.ar[slot].ArgKind == kQuotedArgument) {
    if (GetStringArg(co, slot, text)) text.clear();
    return text;
  }
  text = co.ar[slot].arg.str();
  if (!text.starts_with('@')) return text;
  const auto [name, extension] = split_name(text);
  std::string value;
  if (FindStringFeature(name, extension, value) == 0) return value;
  double number = 0;
  if (expr(std::string_view(text).substr(1), number)) return text;
  return indirect_number(number);
}

Command build_command(int mode, const std::vector<std::string>& list) {
  Command command{kShell, {"sh.exe"}};
  if (mode == kInTerminal) {
    command = {setting("XXTERMPATH"), {setting("XXTERM")}};
    std::string terminal_switch = setting("XXTERMSWITCH");
    if (command.program.empty() || command.words[0].empty()) {
      command = {kStarter, {"start.exe"}};
      terminal_switch.clear();
    }
    command.words.push_back(terminal_switch.empty() ? "-w" : terminal_switch);
    command.words.push_back(kShell);
  } else if (mode == kInShell) {
    command.words.push_back("-w");
  }
  command.words.insert(command.words.end(), list.begin(), list.end());
  return command;
}

int fail_with(int system_error) {
  error_details().system_error = system_error;
  return kErrSystem;
}

// Background programs that have ended leave the system's process table.
void forget_ended() {
  std::erase_if(state.background, [](pid_t pid) { return waitpid(pid, nullptr, WNOHANG) != 0; });
}

// With what it has started. The program comes first, or a script would go on with its next line.
void end_with_children(pid_t pid) {
  constexpr int kEndLimit_ms = 500;
  const std::vector<int> children = descendants_of(pid);
  end_process(pid, kEndLimit_ms);
  for (const int child : children) end_process(child, kEndLimit_ms);
}

// It may hang.
int wait_for_end(pid_t pid, WhenStopped when_stopped) {
  constexpr unsigned kBetweenLooks_us = 10000;
  int status = 0;
  for (pid_t ended = 0; (ended = waitpid(pid, &status, WNOHANG)) != pid; usleep(kBetweenLooks_us)) {
    if (ended < 0 && errno != EINTR) return fail_with(errno);
    if (const int action = CheckForAction("EXEC/EXTERNAL")) {
      if (when_stopped == WhenStopped::kEnds)
        end_with_children(pid);
      else
        state.background.push_back(pid);
      return action;
    }
  }
  // How a shell tells that there was nothing it could run.
  constexpr int kCannotRun = 126, kNotThere = 127;
  if (!WIFEXITED(status)) return 0;
  if (WEXITSTATUS(status) == kCannotRun) return fail_with(ENOEXEC);
  return WEXITSTATUS(status) == kNotThere ? fail_with(ENOENT) : 0;
}

int start(const Command& command, int mode, WhenStopped when_stopped) {
  forget_ended();
  std::string shown = "Execv";
  for (std::size_t i = 0; i < std::min<std::size_t>(command.words.size(), 6); ++i)
    shown += ' ' + command.words[i];
  std::printf("%s \n\n\n", shown.c_str());
  std::fflush(stdout);

  // A foreign program finds the files that it is given wherever the tree stands.
  std::vector<std::string> words;
  for (const std::string& word : command.words) words.push_back(real_path(word));
  std::vector<char*> pointers;
  for (std::string& word : words) pointers.push_back(word.data());
  pointers.push_back(nullptr);
  pid_t pid = 0;
  const int error = posix_spawn(&pid, real_path(command.program).c_str(), nullptr, nullptr,
                                pointers.data(), environ);
  if (error) {
    std::fprintf(stderr, "\nEXECUTE/EXTERNAL; execv() failed...: %s\n", std::strerror(error));
    return fail_with(error);
  }
  if (mode != kInBackground) return wait_for_end(pid, when_stopped);
  state.background.push_back(pid);
  return 0;
}

bool write_for_helper(std::span<const std::string> words) {
  std::string text;
  for (const std::string& word : words) {
    if (word.find('\n') != word.npos) return false;  // would be two
    text += real_path(word) + '\n';
  }
  FILE* file = open_scratch(kHelperCommand, "w");
  if (!file) return false;
  const bool written = std::fwrite(text.data(), 1, text.size(), file) == text.size();
  return std::fclose(file) == 0 && written;
}

// A short program's end may come in one pause with the news that it was started.
void take_helper_reply(const ServerMessage& message) {
  HelperRun& run = state.helper_run;
  if (message.code != (run.taken ? kProgramEnds : kRunProgram) || run.over) return;
  run.status = message.status;
  run.over = run.taken || run.status != kDone;
  run.taken = true;
  run.helper = message.other_pid;
}

bool helper_is_done() {
  const HelperRun& run = state.helper_run;
  return run.over || (run.helper > 0 && !process_exists(run.helper));
}

// The program goes on when the operator aborts or jumps, so that doesn't end the waiting. The end
// of the whole run does, and the helper's death; but then nobody may start the program once more.
bool helper_has_run_it(const char* name) {
  int result;
  do result = WaitUntil(name, helper_is_done);
  while (result && result != kErrSystem && WaitGet() != kErrAborted);
  return result ? result != kErrSystem : state.helper_run.status == kDone;
}

}  // namespace

// EXEC/EXTERNAL
int N_9202(Co& co, int) {
  dbgprintf(trace::kCo, 7, "N_9202", &co);
  std::vector<std::string> words;
  const int given = std::min(co.num_args_act, kMaxArguments);
  for (int slot = 2; slot < given && words.size() + 1 < kMostWords; ++slot)
    words.push_back(argument_word(co, slot).substr(0, kLongestWord));
  return run_external(co, words);
}

int run_external(Co& co, std::span<const std::string> words, WhenStopped when_stopped) {
  const bool converts =
      co.comm_opt_num == op::kContourAsciito || co.comm_opt_num == op::kContourAsciitosurf;
  std::string path;
  if (const int error =
          f_FileExists(co.ar[0].arg.view(), converts ? kConverterFile : kShellFile, 2, path))
    return co.ar[0].ArgError = static_cast<int16_t>(error);
  if (access(real_path(path).c_str(), X_OK) != 0) return fail_with(errno);

  std::vector<std::string> list{path.substr(0, kLongestWord)};
  list.insert(list.end(), words.begin(), words.end());

  const int mode = co.ar[1].ArgError == 0 ? co.ar[1].u.i : int{kInBackground};
  const Command command = build_command(mode, list);
  lprintf(trace::kCo, "execute/external; (%s)\n", command.program.c_str());
  if (Usespawnhelp(static_cast<StartMode>(mode), std::span(command.words).subspan(1))) return 0;
  return start(command, mode, when_stopped);
}

int Loadspawnhelp() {
  if (IntConf(setting::kLanguage) != kJapanese && !file_exists(kHelperWanted)) return 0;
  state.helper_loaded = true;
  attachment().sent.data = {};
  return SendServerMessage("Loadspawnhelp", kStartHelper, kStartHelper);
}

int Unloadspawnhelp() {
  if (!std::exchange(state.helper_loaded, false)) return 0;
  attachment().sent.data = {};
  return SendServerMessage("Unloadspawnhelp", kStopHelper, kStopHelper);
}

bool Usespawnhelp(StartMode mode, std::span<const std::string> words) {
  if (!state.helper_loaded || words.empty()) return false;
  const char* name = mode == kAsEditor ? "Editor" : "EXEC/EXTERNAL";
  HelperRequest request;
  request.mode = mode;
  const std::string file = real_path(mode == kAsEditor ? words[0] : kHelperCommand);
  if (file.size() > request.file.capacity()) return false;
  if (mode != kAsEditor && !write_for_helper(words)) return false;
  request.file = file;
  attachment().sent.data = {};
  attachment().sent.set(request);
  listen_to_server(take_helper_reply);
  state.helper_run = {};
  if (SendServerMessage(name, kRunProgram, 0)) return false;
  return helper_has_run_it(name);
}

void register_external_programs() {
  static constexpr HandlerRow kRows[] = {{op::kExecExternal, N_9202}};
  add_handlers(kRows);
}

}  // namespace qt7
