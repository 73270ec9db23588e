#include "qyd/files/job.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/processes/processes.h"
#include "qyd/files/files_window.h"
#include "qyd/station/labels.h"
#include "qyd/station/launching.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text { kStopped = 400 };

// Short work shows nothing.
constexpr double kFirstLook_s = 0.4, kLookEvery_s = 0.1, kTimeToLeave_s = 2;
constexpr int kNap_us = 2000;

}  // namespace

Job::Job(int doing, int failed)
    : doing_(doing), failed_(failed), next_look_s_(the_shell_window().now_s() + kFirstLook_s) {}

Job::~Job() { the_files_window().end_progress(); }

bool Job::goes_on() {
  if (stopped_ || the_shell_window().now_s() < next_look_s_) return !stopped_;
  const std::string count = total_ > 1 ? format_text("\n%zu / %zu", done_, total_) : "";
  stopped_ =
      !the_files_window().show_progress(GetLabText(doing_) + count) || the_shell_window().ending();
  next_look_s_ = the_shell_window().now_s() + kLookEvery_s;
  return !stopped_;
}

bool Job::goes_on(std::size_t done, std::size_t total) {
  done_ = done;
  total_ = total;
  return goes_on();
}

void Job::fail(const std::string& path, int error_number) {
  fail(shown(path) + ": " + std::strerror(error_number));
}

int Job::run(const std::string& command_line) {
  std::printf("SYSTEM('%s')\n", command_line.c_str());
  std::fflush(stdout);
  const int pid = start_program("/bin/sh", {"sh", "-c", "exec " + command_line});
  int status = -1;
  const auto has_ended = [&] { return pid < 0 || waitpid(pid, &status, WNOHANG) != 0; };
  for (; !has_ended(); usleep(kNap_us)) {
    if (goes_on()) continue;
    kill(pid, SIGKILL);
    if (!wait_until(has_ended, kTimeToLeave_s)) adopt_child(pid);  // it hangs in a device
    return -1;
  }
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

bool Job::finish() {
  the_files_window().end_progress();
  if (!failures_.empty())
    the_files_window().ask_about(GetLabText(failed_) + " \n" + GetLabText(kPressOk), failures_);
  if (stopped_) tell(GetLabText(kStopped));
  return !has_failed();
}

ScratchFile::ScratchFile() {
  std::string name = real_path("/u/tmp/QYDXXXXXX");
  const int descriptor = mkstemp(name.data());
  if (descriptor < 0) return;  // without a name, whatever is to use it fails
  close(descriptor);
  path_ = "/u/tmp/" + name_of(name);
}

ScratchFile::~ScratchFile() { unlink(real_path(path_).c_str()); }

std::string ScratchFile::word() const { return literal(real_path(path_)); }

bool ScratchFile::write(std::string_view bytes) const {
  FILE* file = open_scratch(path_, "w");
  if (!file) return false;
  const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
  return std::fclose(file) == 0 && written;
}

Paths ScratchFile::lines() const { return nonblank_lines(path_); }

Paths nonblank_lines(const std::string& file) {
  std::string text;
  Paths lines;
  if (read_file(file, text)) return lines;
  for (const std::string_view line : split_lines(text))
    if (line.find_first_not_of(" \t\r") != line.npos) lines.emplace_back(line);
  return lines;
}

}  // namespace qt7::qyd
