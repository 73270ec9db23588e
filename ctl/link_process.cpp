#include "ctl/link_process.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/ipc.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <ctime>
#include <thread>
#include <utility>

#include "ctl/line_reader.h"
#include "ctl/point_popup.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/ipc/machine_hold.h"
#include "qt7/ipc/messages/message_queue.h"
#include "qt7/ipc/processes/doorbell.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/memory_cells.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/comp_client.h"

namespace qt7::ctl {
namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr int kPortWaitSeconds = 10;
constexpr int kPopupLook_ms = 20, kBlockedLook_ms = 20;
constexpr milliseconds kAfterRestart{500};

volatile std::sig_atomic_t ended_by_signal = 0;

// What the measuring program may wait for, beside messages: those ring by themselves. Of room in
// the ring it is told in steps, for it writes faster than the controller reads.
struct News {
  int hits = NumberToBeReadPB();
  int room = ring_buffer()->unread / 10;
  int32_t error = cv()->jump_error;
  uint8_t busy = cv()->link_busy;
  int16_t event = cv()->jog_box_event;
  bool operator==(const News&) const = default;
};

}  // namespace

void ErrorLog::open() {
  close();
  file_ = lopen("/u/tmp/CtllinkErrors");
}

void ErrorLog::close() {
  if (file_ && file_ != stderr) fclose(file_);
  file_ = nullptr;
}

void ErrorLog::write(std::string_view text) {
  if (!file_ || text.empty()) return;
  const std::time_t now = std::time(nullptr);
  char when[40];
  std::strftime(when, sizeof when, "%d-%b-%y/%H:%M:%S", std::localtime(&now));
  fprintf(file_, "%s - %.*s\n", when, static_cast<int>(text.size()), text.data());
  fflush(file_);
}

void LinkProcess::log(const std::string& text) {
  printf("%s: %s\n", names_.log_prefix, text.c_str());
  fflush(stdout);
  if (!names_.debug_file) return;
  if (!debug_) debug_ = lopen(names_.debug_file);
  fprintf(debug_, "0: %s\n", text.c_str());  // all of one level
  fflush(debug_);
}

void LinkProcess::pause_ms(int milliseconds) {
  std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

void LinkProcess::send_message(int32_t code, CtlMsg message) {
  if (i_must_die_ && code != kAnswerEnded) return;
  message.queue = attachment().controller.queue;
  // Hits are in their buffer. While many are taken nobody may read that they came, and answers need
  // the room.
  if (code == kAnswerHit && MessageQueue(message.queue).more_than_half_full()) return;
  message.type = kMeasuringProgram;
  message.sender = kLinkProcess;
  message.code = code;
  if (PutMsg(message) == 0) return;
  i_must_die_ = true;
  log("death due to no message system to send to");
}

bool LinkProcess::receive(CtlMsg& message) {
  if (kept_.empty()) return take_from_queue(message);
  message = kept_.front();
  kept_.pop_front();
  return true;
}

bool LinkProcess::take_from_queue(CtlMsg& message) {
  message.queue = attachment().controller.queue;
  while (GetMsg(message, kLinkProcess, IPC_NOWAIT) >= 0) {
    const bool is_byte = message.sender == kPortReader && message.code == 1;
    const char byte = is_byte ? message.text.c_str()[0] : 0;
    if (byte != kXon && byte != kXoff) return true;
    braked_ = byte == kXoff;
  }
  if (errno != ENOMSG && errno != EINTR && !i_must_die_) {
    i_must_die_ = true;
    log("death due to no message system to read");
  }
  return false;
}

void LinkProcess::drop_messages() {
  CtlMsg message;
  while (receive(message)) continue;
}

void LinkProcess::drop_replies(const std::function<bool(std::string_view)>& matters) {
  order_waits();
  std::erase_if(kept_, [&](const CtlMsg& message) {
    return message.sender != kMeasuringProgram && !(matters && matters(message.text.view()));
  });
}

bool LinkProcess::order_waits() {
  for (CtlMsg message; take_from_queue(message);) kept_.push_back(message);
  return std::ranges::count(kept_, kMeasuringProgram, &CtlMsg::sender) > 0;
}

// A code of the measuring program ends it, and is obeyed afterwards.
bool LinkProcess::PointNotFound(std::string_view error, std::string& line) {
  if (!cv()->popup_enabled || std::ranges::count(kept_, kMeasuringProgram, &CtlMsg::sender))
    return false;
  PointPopup popup(error);
  while (!i_must_die_ && !ended_by_signal) {
    for (CtlMsg message; take_from_queue(message);) {
      if (message.sender == kMeasuringProgram) return kept_.push_back(message), false;
      const PopupReply reply = read_for_popup(message.text.str());
      if (reply == PopupReply::kEnd) return false;
      if (reply == PopupReply::kNothing) continue;
      line = message.text.str();
      popup.point_was_taken();
    }
    if (const auto choice = popup.choice(kPopupLook_ms))
      return choice != kAbortChoice && !line.empty();
  }
  return false;
}

bool LinkProcess::line_is_free() const {
  int unsent = 0;
  return !braked_ && (ioctl(fdout_, TIOCOUTQ, &unsent) != 0 || unsent == 0);
}

void LinkProcess::show_position() {
  ctl::show_position(position_);
  display_.OITDisplay(position_);
}

// An XOFF may keep it back for a while, but not a hold that waits behind it.
void LinkProcess::write_line(std::string_view bytes) {
  auto limit = Clock::now() + milliseconds(write_limit_ms);
  for (bool restarted = false; !bytes.empty() && fdout_ >= 0;) {
    const ssize_t count = ::write(fdout_, bytes.data(), bytes.size());
    const bool blocked = count < 0 && (errno == EINTR || errno == EAGAIN);
    const bool late = Clock::now() > limit;
    if (count > 0) {
      bytes.remove_prefix(count);
    } else if (!blocked || (late && restarted)) {
      log("the controller's line takes no more bytes");
      return give_up_link();
    } else if (!restarted && (late || ended_by_signal || order_waits())) {
      restart_output(fdout_);
      restarted = true;
      line_was_blocked_ |= late;
      limit = Clock::now() + kAfterRestart;
    } else {
      pollfd room = {fdout_, POLLOUT, 0};
      poll(&room, 1, kBlockedLook_ms);
    }
  }
}

void LinkProcess::write_at_once(std::string_view bytes) {
  restart_output(fdout_);
  write_line(bytes);
}

// A serial line takes much into its buffer before a write is refused.
void LinkProcess::watch_output() {
  int unsent = 0;
  if (ioctl(fdout_, TIOCOUTQ, &unsent) != 0 || unsent == 0 || unsent < unsent_ || unsent_ == 0)
    unsent_since_ = Clock::now();
  unsent_ = unsent;
  if (Clock::now() - unsent_since_ <= milliseconds(write_limit_ms) || unsent == 0) return;
  restart_output(fdout_);
  unsent_ = 0;
  line_was_blocked_ = true;
}

void LinkProcess::show_work(int32_t command) {
  RingSlot next;
  if (command == 0 && NumberToBeRead() > 0 && GetAbsolute(next, GetCurrentSlotIndex()) == 0)
    command = next.command;
  ring_buffer()->command_in_work = command;
}

bool LinkProcess::may_send() const {
  return fdout_ >= 0 && cv()->jump_error == 0 && !cv()->kill_request && !cv()->link_busy &&
         !wait_for_purge_;
}

void LinkProcess::share_display_settings() {
  cv()->display_wanted = IntConf(setting::kShowPosition);
  cv()->decimals = static_cast<int16_t>(IntConf(setting::kCounterDecimals));
  cv()->wrist_decimals = static_cast<int16_t>(IntConf(setting::kWristDecimals));
  cv()->table_decimals = static_cast<int16_t>(IntConf(setting::kTableDecimals));
  cv()->second_angle_format = IntConf(setting::kTableAngleFormat);
  display_.configure(IntConf(setting::kRotaryTable) != 0, IntConf(setting::kMotorWrist));
}

// The line that tells of the turn may have been purged, or gone to this process's forerunner.
double LinkProcess::table_angle(double read_deg) {
  turned_by_hand_ |= cv()->commanded_table_angle != 0;
  return turned_by_hand_ ? cv()->commanded_table_angle : read_deg;
}

void LinkProcess::table_was_turned() {
  turned_by_hand_ = true;
  table_.forget_angle();
}

int LinkProcess::take_position(const Reading& reading, const double tip_offset[3]) {
  pause_.stands_at(reading);
  const int error = correct_position(reading, tip_offset, table_, position_);
  if (error) log("a position could not be corrected: " + std::to_string(error));
  return error;
}

void LinkProcess::use_line(int descriptor) {
  fdout_ = descriptor;
  fcntl(fdout_, F_SETFL, fcntl(fdout_, F_GETFL) | O_NONBLOCK);
}

// The queue outlives its users: an older message names a descriptor that isn't here.
void LinkProcess::take_line(const CtlMsg& message) {
  const int descriptor = message.text.empty() ? -1 : (message.text.view()[0] & 0xff);
  if (fcntl(descriptor, F_GETFD) >= 0) use_line(descriptor);
}

bool LinkProcess::turn() {
  CtlMsg message;
  const bool received = receive(message);
  if (received && message.sender == kMeasuringProgram) {
    if (message.code == kEndLink)
      i_must_die_ = true;
    else if (message.code == kWayIsFree)
      pause_.forget();
    else
      take_control_code(message.code);
  } else if (received && message.sender == kPortReader && message.code > 0) {
    take_reply(message.text.str());
  } else if (received && message.sender == kPortReader && fdout_ < 0) {
    take_line(message);  // it came late
    write_line("\r\n");
  }
  const bool sent = !received && send_next();
  const bool acted = in_between();
  if (std::exchange(line_was_blocked_, false)) report_blocked_line();
  return received || sent || acted;
}

int LinkProcess::attach(const char* option_word) {
  if (const int error = GetAttachedSys(std::atoi(option_word))) {
    PutJumpError(error);
    log(std::string("exiting - failed to attach to cv->") + option_word);
    return -1;
  }
  if (attachment().controller.queue < 0) {
    PutJumpError(kErrMessagesGone);
    log("exiting - could not open msg. sys.");
    return -1;
  }
  cv()->link_process = getpid();
  if (GetAttachedCompData()) {
    PutJumpError(-2);
    send(kErrCompensationData);
    log("exiting - failed to attach Comp Data");
    return -1;
  }
  if (const int error = load_settings()) {
    PutJumpError(error);
    send(error);
    return error;
  }
  return 0;
}

void LinkProcess::wait_for_port() {
  const auto limit = Clock::now() + std::chrono::seconds(kPortWaitSeconds);
  CtlMsg message;
  while (fdout_ < 0 && !i_must_die_ && !ended_by_signal) {
    if (receive(message)) {
      if (message.sender == kPortReader && message.code == 0) take_line(message);
      continue;
    }
    if (Clock::now() > limit) {
      printf(names_.port_silent, kPortWaitSeconds);
      fflush(stdout);
      return;
    }
    pause_ms(5);
  }
}

int LinkProcess::leave() {
  end();
  drop_messages();
  send(kAnswerEnded);
  if (fdout_ >= 0) close(fdout_);
  display_.OITClose();
  FreeServoErrorDb();
  errors_.close();
  RemovePoint();
  RemoveRing();
  RemoveXproc();
  detach_status_segment();
  log("exiting - signal was " + std::to_string(static_cast<int>(ended_by_signal)));
  return 0;
}

int LinkProcess::run(int argc, char** argv) {
  if (argc < 2) {
    printf("Usage: %s <dalvo sys name>\n", names_.program);
    return 1;
  }
  struct sigaction action {};
  action.sa_handler = [](int signal) { ended_by_signal = signal; };
  for (const int signal : {SIGTERM, SIGINT, SIGHUP, SIGQUIT}) sigaction(signal, &action, nullptr);
  std::signal(SIGPIPE, SIG_IGN);     // nobody may read its log any more
  prctl(PR_SET_PDEATHSIG, SIGTERM);  // without the port process it would hear no reply

  if (const int error = attach(argv[1])) return error;
  wait_for_port();
  drop_messages();
  begin();
  errors_.open();
  if (!display_.OITOpen() && !names_.debug_file) log("warning - could not open oit");
  send(kAnswerReady);
  for (Doorbell bell(kLinkProcess); !i_must_die_ && !ended_by_signal;) {
    const News before;
    const bool acted = turn();
    if (before != News()) ring_doorbell(kMeasuringProgram);
    if (acted) continue;
    watch_output();
    bell.wait(longest_rest());
  }
  return leave();
}

}  // namespace qt7::ctl
