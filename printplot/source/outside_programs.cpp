#include "printplot/source/outside_programs.h"

#include <signal.h>
#include <sys/wait.h>

#include <chrono>
#include <cstdio>
#include <optional>
#include <thread>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/processes/processes.h"

namespace qt7::driver {
namespace {

// One of this driver's own, for as long as it is needed.
class ScratchFile {
 public:
  ScratchFile(const Printer& printer, const char* name)
      : path_(real_path(name + std::to_string(printer.number + 1))) {}
  ~ScratchFile() { std::remove(path_.c_str()); }

  const std::string& path() const { return path_; }
  bool fill(std::string_view bytes) const {
    FILE* file = open_scratch(path_, "w");
    if (!file) return false;
    const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
    return std::fclose(file) == 0 && written;
  }

 private:
  std::string path_;
};

bool has_filter(const Printer& printer) {
  return printer.definition.is_japanese() && !named_code("FILTER").empty();
}

// The code is a command for the shell, but the paths reach it as arguments and never as text.
std::optional<std::string> filtered(const Printer& printer, std::string_view path) {
  const ScratchFile output(printer, "/u/tmp/jis");
  const std::string command = std::string(named_code("FILTER")) + R"( "$1" >"$2")";
  std::string text;
  if (!output.fill("") ||
      !run_shell(printer, {"-c", command, "sh", real_path(path), output.path()}) ||
      read_file(output.path(), text))
    return {};
  return text;
}

bool filter_failed(const Printer& printer) {
  std::printf("ERROR: %s: Unable to do FILTER\n", printer.name());
  return false;
}

}  // namespace

bool run_shell(const Printer& printer, std::vector<std::string> arguments) {
  using namespace std::chrono;
  arguments.insert(arguments.begin(), "sh");
  const int shell = start_program("/bin/sh", arguments);
  if (shell < 0) return false;
  const auto end = steady_clock::now() + seconds(printer.definition.timeout_s);
  int status = -1;
  while (waitpid(shell, &status, WNOHANG) == 0) {
    if (steady_clock::now() >= end) kill(shell, SIGKILL);
    std::this_thread::sleep_for(milliseconds(1));
  }
  return status == 0;
}

bool JCLine(const Printer& printer, std::string& line) {
  if (line.empty() || !has_filter(printer)) return true;
  const ScratchFile input(printer, "/u/tmp/jistmp");
  const auto text = input.fill(line) ? filtered(printer, input.path()) : std::nullopt;
  if (!text) return filter_failed(printer);
  if (!text->empty()) line = *text;
  return true;
}

bool JCFile(const Printer& printer, std::string_view path, std::string& content) {
  if (content.empty() || !has_filter(printer)) return true;
  content = filtered(printer, path).value_or("");
  return !content.empty() || filter_failed(printer);
}

}  // namespace qt7::driver
