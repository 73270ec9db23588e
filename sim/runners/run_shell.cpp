// Opens the operator shell of the tree of QT7_ROOT on a simulated machine that has just been
// switched on. The examples become its parts, and the machine carries the one that is loaded.
#include <signal.h>
#include <sys/wait.h>

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>
#include <string>
#include <thread>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/ipc/screen_journal.h"
#include "qyd/station/parts.h"
#include "sim/operator/desk_printers.h"
#include "sim/operator/program_text.h"
#include "sim/operator/shell.h"
#include "sim/runners/typed_lines.h"

namespace qt7::sim {
namespace {

constexpr const char* kJournal = "/u/tmp/journal";
constexpr const char* kWasPrepared = "/u/qt7/sys_data/files/simulated";
constexpr const char* kShellLock = "/u/qt7/sys_data";

using Examples = std::map<std::string, std::filesystem::path>;  // by the part's name

volatile sig_atomic_t received = 0;

// Without the copies that a run keeps of edited texts.
Examples examples_in(const char* folder) {
  Examples examples;
  for (const std::string& name : list_directory(folder))
    if (name.ends_with(".txt") && name != "CMakeLists.txt" && name.find(".edited") == name.npos)
      examples[program_name(name, qyd::kLongestPartName)] =
          std::filesystem::absolute(folder) / name;
  return examples;
}

// What the operator has made of parts and settings since stays as it is.
int prepare_tree(const Examples& examples) {
  for (const auto& [part, path] : examples) {
    std::string text;
    if (file_exists("/u/qt7/part/" + part) || read_outside_text(path, text)) continue;
    if (const int error = store_program(part, text)) return error;
    if (const int error = bring_files_along(path, part)) return error;
  }
  if (file_exists(kWasPrepared)) return 0;
  SettingsFile settings;
  if (const int error = settings.InitSysconfed(kVarel)) return error;
  settings.conf[setting::kMachineUse].set(int32_t{0});
  if (!settings.WriteSysConfigFile(kVarel)) return kErrWrite;
  if (const int error = enter_print_files()) return error;
  return replace_file(kWasPrepared, "");
}

// The shop's helper, who lays the loaded part on the machine and hands on what is typed.
class Attendant {
 public:
  Attendant(const Examples& examples, const SimulatedMachine& machine)
      : examples_(examples), machine_(machine), typed_(machine, false) {}

  void look() {
    if (std::string name; read_file("/u/qt7/sys_data/files/partname", name) == 0 && name != part_) {
      part_ = name;
      machine_.tell("part " + beside(".part"));
    }
    for (JournalEntry entry; journal_.next(entry);)
      typed_.await_hits(entry.screen == "MeasureScreen");
    typed_.pass_on();
    if (!typed_.waits_in_vain()) return;
    typed_.await_hits(false);
    if (std::string touches; read_outside_text(beside(".touches"), touches) == 0)
      typed_.stand_in(touches);
  }

 private:
  std::string beside(const char* extension) const {
    const auto example = examples_.find(part_);
    if (example == examples_.end()) return {};
    const auto path = std::filesystem::path(example->second).replace_extension(extension);
    return std::filesystem::exists(path) ? path.string() : "";
  }

  const Examples& examples_;
  const SimulatedMachine& machine_;
  TypedLines typed_;
  JournalReader journal_{real_path(kJournal)};
  std::string part_;
};

int complain(const char* why) { return std::fprintf(stderr, "run_shell: %s\n", why), 1; }

int run(bool own, const Examples& examples) {
  if (is_served(kShellLock)) return complain("the operator shell is already running");
  if (prepare_tree(examples) || remove_file(kJournal)) return complain("the tree can't be written");
  setenv(kJournalVariable, real_path(kJournal).c_str(), 1);
  SimulatedMachine machine;
  if (!machine.start(own ? "own_machine" : "brand_machine", {"--not-homed", "--real-speed"}))
    return complain("the simulated machine doesn't start");
  const int shell = start_program("/u/qt7/xeq/qyd", {"qyd"});
  if (shell < 0) return complain("the operator shell doesn't start");

  Attendant attendant(examples, machine);
  int status = 0;
  while (waitpid(shell, &status, WNOHANG) == 0) {
    if (received) kill(shell, SIGTERM);
    attendant.look();
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
  return WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}

}  // namespace
}  // namespace qt7::sim

int main(int argc, char** argv) {
  using namespace qt7::sim;
  const bool own = argc == 3 && argv[1] == std::string("--own");
  if (argc != 2 + own) return std::fputs("usage: run_shell [--own] EXAMPLES\n", stderr), 2;
  // The machine must outlive the others, to get their hold.
  struct sigaction action = {};
  action.sa_handler = [](int) { received = 1; };
  for (const int signal : {SIGINT, SIGTERM, SIGHUP, SIGPIPE}) sigaction(signal, &action, nullptr);
  return run(own, examples_in(argv[argc - 1]));
}
