#include "ctl/point_popup.h"

#include <poll.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <string>
#include <utility>

#include "qt7/foundation/paths.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7::ctl {

PointPopup::PointPopup(std::string_view error) {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
  channel_ = ends[0];
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, ends[1], STDIN_FILENO);
  posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);  // the controller's line
  std::string program = real_path("/u/qt7/xeq/pointpopup.exe"), text(error);
  char* arguments[] = {program.data(), text.data(), nullptr};
  if (posix_spawn(&process_, program.c_str(), &files, nullptr, arguments, environ) != 0)
    process_ = -1;
  posix_spawn_file_actions_destroy(&files);
  close(ends[1]);
  cv()->popup_open = process_ > 0;
}

PointPopup::~PointPopup() {
  if (process_ > 0) {
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
  }
  if (channel_ >= 0) close(channel_);
  cv()->popup_open = 0;
}

void PointPopup::point_was_taken() { send(channel_, "P", 1, MSG_NOSIGNAL | MSG_DONTWAIT); }

std::optional<PopupChoice> PointPopup::choice(int wait_ms) {
  if (process_ < 0) return kAbortChoice;
  pollfd closed = {channel_, POLLIN, 0};
  if (poll(&closed, 1, wait_ms) <= 0) return std::nullopt;
  int status = 0;
  waitpid(std::exchange(process_, -1), &status, 0);
  const int code = WIFEXITED(status) ? WEXITSTATUS(status) : kAbortChoice;
  return code == kManualPointChoice || code == kOkayChoice ? PopupChoice(code) : kAbortChoice;
}

}  // namespace qt7::ctl
