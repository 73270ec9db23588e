#include "ctl/port_process.h"

#include <fcntl.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>

#include "ctl/line_reader.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/ipc/machine_hold.h"
#include "qt7/ipc/processes/process_tree.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/memory_cells.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/attach.h"

namespace qt7::ctl {
namespace {

constexpr int kTenthsWithoutData = 25;
constexpr timespec kLookAtStarter = {0, 250'000'000};
constexpr int kLinkEndLimit_ms = 1000, kClaims = 20;

volatile std::sig_atomic_t end_signal = 0, link_has_ended = 0;

class PortProcess {
 public:
  explicit PortProcess(const PortKind& kind) : kind_(kind) {}
  int run(const char* program_path, const char* option_word);

 private:
  void log(const std::string& text);
  int fail(const std::string& system_error, const std::string& text);
  int open_line(const PortEntry& servo);
  void set_up_line(const PortEntry& servo);
  int attach(const char* option_word);
  int read_lines();
  bool pass_on(const std::string& line);
  bool send(int32_t code, std::string_view text);
  int leave(int status);
  int leave_because(const char* reason);
  int leave_unheard();
  void end_link();

  const PortKind& kind_;
  int line_ = -1;      // only read here
  int for_link_ = -1;  // only written by the link process
  int link_process_ = -1;
  const int starter_ = getppid();
  FILE* debug_ = nullptr;
};

void PortProcess::log(const std::string& text) {
  printf("%s: %s\n", kind_.log_prefix, text.c_str());
  fflush(stdout);
  if (!kind_.debug_file) return;
  if (!debug_) debug_ = lopen(kind_.debug_file);
  fprintf(debug_, "%s\n", text.c_str());
  fflush(debug_);
}

int PortProcess::fail(const std::string& system_error, const std::string& text) {
  perror(system_error.c_str());
  if (!text.empty()) log(text);
  return -1;
}

int PortProcess::open_line(const PortEntry& servo) {
  line_ = open(real_path(servo.device.view()).c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
  if (line_ < 0)
    return fail(std::string(kind_.log_prefix) + ": could not open SERVO",
                "exiting - could not open servo");
  // The one before it may still be ending.
  for (int tries = 0; !claim_line(line_); ++tries) {
    if (tries == kClaims)
      return fail("SERVO", "exiting - another program uses the controller's line");
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
  for_link_ = dup2(line_, line_ + 1);  // the one descriptor that the link process inherits
  if (for_link_ < 0)
    return fail(std::string(kind_.program) + ": could not dup SERVO for write", "");
  return 0;
}

void PortProcess::set_up_line(const PortEntry& servo) {
  IOCTLrawmode(line_, true);
  IOCTLbaudrate(line_, servo.line);
  IOCTLxonxoff(line_);
  IOCTLtimeout(line_, kTenthsWithoutData);
  // The own controller's XOFF lasts as long as a move. The link process obeys it, and not the line,
  // which would keep back a hold as well.
  termios settings;
  if (kind_.servo != kOwnServo || tcgetattr(line_, &settings) != 0) return;
  settings.c_iflag &= ~IXON;
  tcsetattr(line_, TCSANOW, &settings);
}

int PortProcess::attach(const char* option_word) {
  if (GetAttachedSys(std::atoi(option_word))) {
    log(std::string("exiting - failed to attach to cv->") + option_word);
    return leave(-1);
  }
  if (attachment().controller.queue < 0) {
    log("exiting - could not open msg. sys.");
    return leave(-1);
  }
  cv()->port_process = getpid();
  return 0;
}

bool PortProcess::send(int32_t code, std::string_view text) {
  CtlMsg message = attachment().controller;
  message.type = kLinkProcess;
  message.sender = kPortReader;
  message.code = code;
  message.text = text;
  return PutMsg(message) == 0;
}

bool PortProcess::pass_on(const std::string& line) {
  // The link process stops sending even before it has read this error report.
  if (kind_.servo == kOwnServo && line[0] == 'n' && line.size() >= 4) {
    const unsigned char digit = line[line.size() - 3];
    if (std::isxdigit(digit))
      cv()->link_busy = ((std::isdigit(digit) ? digit - '0' : std::toupper(digit) - 55) >> 1) & 1;
  }
  return send(static_cast<int32_t>(line.size()), line);
}

int PortProcess::read_lines() {
  LineReader reader(kind_.servo == kVarel);
  sigset_t none;
  sigemptyset(&none);
  while (!end_signal) {
    pollfd waiting = {line_, POLLIN, 0};
    const int ready = ppoll(&waiting, 1, &kLookAtStarter, &none);
    // The next program starts processes of its own, and two readers would take each other's lines.
    if (getppid() != starter_) return leave_because("the measuring program has gone");
    if (link_has_ended) return leave_because("the link process has gone");
    if (ready == 0 && reader.take_silence() && !pass_on(reader.line())) return leave_unheard();
    if (ready <= 0) continue;
    char bytes[256];
    const ssize_t count = read(line_, bytes, sizeof bytes);
    if (count < 0 && errno == EAGAIN) continue;
    if (count <= 0) return leave_because("the controller's line was hung up");
    for (ssize_t i = 0; i < count; ++i) {
      const bool brakes = kind_.servo == kOwnServo && (bytes[i] == kXon || bytes[i] == kXoff);
      if (!brakes && !reader.take(static_cast<uint8_t>(bytes[i]))) continue;
      if (!pass_on(brakes ? std::string(1, bytes[i]) : reader.line())) return leave_unheard();
    }
  }
  return leave(end_signal);
}

int PortProcess::leave_because(const char* reason) {
  log(reason);
  return leave(0);
}

int PortProcess::leave_unheard() {
  log("exiting - could not send message");
  return leave(-1);
}

// It holds the machine at its end. One that died couldn't.
void PortProcess::end_link() {
  if (!end_process(link_process_, kLinkEndLimit_ms) && !send_hold(line_, kind_.servo))
    log("the machine can't be held");
  if (cv()->link_process == link_process_) cv()->link_process = 0;  // the number is free again
}

// The line stays raw: with an echo the controller would get its own replies as commands.
int PortProcess::leave(int status) {
  end_link();
  close(line_);
  RemovePoint();
  RemoveRing();
  RemoveXproc();
  detach_status_segment();
  log("exiting - signal was: " + std::to_string(status));
  return status;
}

int PortProcess::run(const char* program_path, const char* option_word) {
  log(std::string("starting: ") + (kind_.servo == kVarel ? program_path : option_word));
  PortEntry servo;
  if (PORTgetcodes("SERVO", servo) < 0) {
    printf("unable to find servo in config\n");
    return 0;
  }
  if (open_line(servo)) return -1;
  IOCTLrawmode(line_, true);  // at once: a line begins with its echo on

  const std::string link_name = std::filesystem::path(kind_.link).filename();
  link_process_ = start_program(kind_.link, {link_name, option_word});
  if (link_process_ < 0) {
    const std::string name = kind_.servo == kVarel ? "VRXCTLLINK" : "CTLLINK";
    return fail(std::string(kind_.log_prefix) + ": could not fork " + name,
                "exiting - could not fork " + name);
  }
  close(for_link_);

  const bool found = PORTgetcodes("SERVO", servo) >= 0;
  if (!found || servo.driver != kind_.driver) {
    log(found ? "invalid SERVO driver" : "could not get SERVO codes");
    end_process(link_process_, kLinkEndLimit_ms);  // it would take the messages of the next one
    return -1;
  }
  set_up_line(servo);

  tcflush(line_, TCIFLUSH);
  std::this_thread::sleep_for(std::chrono::milliseconds(200));
  tcflush(line_, TCIFLUSH);

  if (const int status = attach(option_word)) return status;
  if (kind_.servo == kOwnServo) log("sending wake up to ctllink...");
  if (!send(0, std::string(1, static_cast<char>(for_link_)))) return leave_unheard();
  return read_lines();
}

// They only arrive while the line is waited for, so nothing else is interrupted. Faults of the
// program itself keep their meaning.
void take_signals() {
  sigset_t taken;
  sigemptyset(&taken);
  struct sigaction action {};
  action.sa_handler = [](int signal) { end_signal = signal; };
  for (const int signal : {SIGHUP, SIGINT, SIGQUIT, SIGUSR1, SIGUSR2, SIGPIPE, SIGALRM, SIGTERM}) {
    sigaddset(&taken, signal);
    sigaction(signal, &action, nullptr);
  }
  action.sa_handler = [](int) { link_has_ended = 1; };
  action.sa_flags = SA_NOCLDSTOP;
  sigaddset(&taken, SIGCHLD);
  sigaction(SIGCHLD, &action, nullptr);
  sigprocmask(SIG_BLOCK, &taken, nullptr);
}

}  // namespace

int run_port_process(const PortKind& kind, int argc, char** argv) {
  if (argc < 2) {
    fprintf(stderr, "usage:  %s msgsysname\n", kind.program);
    return 0;
  }
  close_range(3, ~0U, 0);  // whatever the measuring program had open
  take_signals();
  return PortProcess(kind).run(argv[0], argv[1]);
}

}  // namespace qt7::ctl
