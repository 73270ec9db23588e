// What the link process does about the controller's errors: it asks what they are, purges the
// controller, and then goes on from the interrupted line or gives up.
#include <algorithm>
#include <cmath>
#include <utility>

#include "ctl/brand_errors.h"
#include "ctl/own_link.h"
#include "ctl/own_tags.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7::ctl {
namespace {

constexpr int kMostRetracts = 3;
constexpr int kMostRepeats = 3;  // of one move: then something is in its way
constexpr int kMostPurges = 10;
constexpr int kArcEnd_counts = 50;
constexpr double kSameAngle_deg = 2;

enum ErrorBit {
  kDeflected = 0x1,
  kHolds = 0x2,
  kNeedsPurge = 0x4,
  kFirstGroup = 0x100,
  kDisplayGroup = 0x800
};
constexpr const char* kGroupQueries[] = {"N4B64m81", "N4B65m83", "N4B66m84", "N4B67m85",
                                         "N4B68m86"};
constexpr int kGroupSize = 64;

enum ProcessCode {
  kFatal = 1,
  kNonFatal,
  kDisplayOnly,
  kWrist,
  kUnexpectedTouch,
  kNonFatalAlone,
  kReseat,
  kProbeStatus
};

bool is_error_report(std::string_view line) {
  const auto head = read_head(line);
  return head && head->is_error_report;
}

int tag_of(const RingSlot& command) {
  return read_head(command.text.view()).value_or(ReplyHead()).tag;
}

bool command_in(int slot, RingSlot& command) { return GetAbsolute(command, slot) == 0; }

// The controller brings a halted table into one turn, this time or at an earlier halt. Less than a
// turn is left of its move, so whole ones are too many. All in counts.
int32_t whole_turns_between(int32_t halted, int32_t target) {
  const double degree = cv()->axis_scale[3], turn = 360 * degree;
  if (!(turn > 0)) return 0;
  const double left = target - (halted - std::floor(halted / turn) * turn);
  return static_cast<int32_t>(
      std::trunc((left + std::copysign(kSameAngle_deg * degree, left)) / turn) * turn);
}

void set_probestatus(int status) {
  cv()->keep_switch_off = status;
  cv()->motion_check = status != 1;
}

}  // namespace

// Looking up

void OwnLink::blame(const ReplyHead& head) {
  if (head.tag < kLinkTag && !error_.open) blamed_ = head;
}

// An error that interrupted no line has a number all the same.
bool OwnLink::failed_command(RingSlot& command) const {
  return command_in(blamed_.slot, command) && tag_of(command) == blamed_.tag;
}

bool OwnLink::has_error(const std::string& line) {
  StatusBytes bytes;
  if (!read_status_bytes(line, "Hh", bytes)) return false;
  process_error(line);
  return true;
}

void OwnLink::process_error(const std::string& line) {
  const ReplyHead head = *read_head(line);
  StatusBytes bytes;
  read_status_bytes(line, "Hh", bytes);
  const int word = bytes[0] | bytes[1] << 8;
  probe_seated_ = !(word & kDeflected);
  if (!(word & kDisplayGroup)) set_probestatus(1);
  if (word & kNeedsPurge) cv()->kill_request = 1;
  if ((word & kNeedsPurge) || (head.is_error_report && (word & kHolds)))
    error_.open = error_.has_stopped_machine = error_.needs_purge = true;
  if ((word & kNeedsPurge) && head.tag == kProbe) {
    error_.manual_point = true;
    error_.number = kNoTouchFound;
    int process_code, display_code;
    if (GetServoError(kNoTouchFound, manual_codes_, process_code, display_code, error_.text) == 0)
      errors_.write(error_.text);
  }
  for (int group = 0; group < std::ssize(kGroupQueries); ++group) {
    if (!(word & kFirstGroup << group)) continue;
    error_.open = true;
    queue_awaited(kGroupQueries[group]);
  }
  if (head.tag != kRecover) end_of_look_up();
}

void OwnLink::take_status_group(const std::string& line, int tag) {
  if (pending_ == 0) return;  // asked before a purge
  --pending_;
  if (tag == kDisplayGroupTag) set_probestatus(1);
  StatusBytes bytes;
  read_status_bytes(line, "Hh", bytes);
  if (!downloading_) look_up((tag - kFirstGroupTag) * kGroupSize, bytes);
  end_of_look_up();
}

void OwnLink::look_up(int group_base, const StatusBytes& bytes) {
  ErrorKinds found;
  for (int bit = 0; bit < kGroupSize; ++bit) {
    if (!(bytes[bit / 8] & 1 << bit % 8)) continue;
    int process_code, display_code;
    std::string text;
    if (GetServoError(group_base + bit, manual_codes_, process_code, display_code, text)) return;
    errors_.write(text);
    record(process_code, group_base + bit, text, found);
  }
  if (found.stops()) reset_servo(found);
}

void OwnLink::record(int process_code, int number, const std::string& text, ErrorKinds& found) {
  CurrentError& e = error_;
  const auto becomes_current = [&](bool ErrorKinds::*kind, bool more_serious) {
    found.*kind = true;
    if (more_serious || e.*kind) return;
    e.*kind = true;
    e.number = number;
    e.text = text;
  };
  switch (process_code) {
    case kFatal:
      return becomes_current(&ErrorKinds::fatal, false);
    case kNonFatalAlone:
      if (e.stops()) return;
      [[fallthrough]];
    case kNonFatal:
      return becomes_current(&ErrorKinds::non_fatal, e.fatal || e.wrist);
    case kDisplayOnly:
      return becomes_current(&ErrorKinds::display_only, e.stops() || e.manual_point);
    case kWrist:
      return becomes_current(&ErrorKinds::wrist, e.fatal || e.non_fatal);
    case kUnexpectedTouch:
      if (!e.unexpected_touch) pause_ms(settle_ms);
      return becomes_current(&ErrorKinds::unexpected_touch, e.fatal || e.non_fatal);
    case kReseat:
      return becomes_current(&ErrorKinds::reseat, e.beyond_repair());
    case kProbeStatus:
      return set_probestatus(0);
  }
}

void OwnLink::reset_servo(const ErrorKinds& found) {
  log("resetting servo");
  if (found.fatal) cv()->report_rate = 0;
  kill_wrist_ |= found.wrist;
  cv()->kill_request = !kill_wrist_;
  if (found.display_only) queue("N4B60m95");
}

// Where no purge follows, the error is over; but a machine that waits for one would wait for ever.
void OwnLink::end_of_look_up() {
  const bool is_handled = cv()->kill_request || kill_wrist_ || wait_for_purge_ ||
                          error_.awaits_step || error_.awaits_continue;
  if (!error_.open || pending_ > 0 || is_handled) return;
  if (error_.has_stopped_machine)
    cv()->kill_request = 1;
  else
    error_ = {};
}

// Deciding

void OwnLink::clear_manual() {
  own_commands_.clear();
  drop_replies(is_error_report);
  pending_ = 0;
  if (!next_error_.empty() && stands_again(std::exchange(next_error_, ""))) return;
  queue_rearming();
  queue_awaited("N4B70m80");
}

// A probe that rattles reports one error after the other, and each needs a purge of its own.
bool OwnLink::stands_again(const std::string& error) {
  error_.awaits_step = false;
  if (purges_ <= kMostPurges)
    has_error(error);
  else if (cv()->jump_error == 0)
    give_up(kServoChoke);
  return pending_ > 0 || cv()->kill_request;
}

void OwnLink::recover(const std::string& line) {
  if (pending_ == 0) return;  // asked before a purge
  --pending_;
  if (error_.beyond_repair()) return give_up(error_.number);
  if (error_.needs_purge) return purges_ > kMostPurges ? give_up(kServoChoke) : end_of_look_up();
  if (!error_.stops() && !error_.manual_point)
    return error_.has_stopped_machine ? give_up(kServoChoke) : finish_error();
  // The operator may have his hands in the machine.
  error_.awaits_continue = paused_;
  if (paused_) return;
  if (error_.unexpected_touch) {
    process_error(line);
    if (!make_move_again()) give_up(error_.number);
  } else if (error_.manual_point) {
    if (!take_touch_by_hand()) give_up(error_.number);
    queue("N4B60M55");
  } else if (!reseat_probe()) {
    give_up(error_.number);
  }
}

// The ring goes on at the slot once the controller has said where the machine stands.
bool OwnLink::send_again(int slot, const RingSlot& move) {
  if (slot != GetCurrentSlotIndex() && SetGetIndex(slot)) return false;
  queue("N4B60S23");
  queue("N4B69M58");
  error_.awaits_step = names_every_axis_ = true;
  error_.tag = tag_of(move);
  error_.target = std::to_array(move.target);
  return true;
}

bool OwnLink::make_move_again() {
  log("current error text is \"" + error_.text + "\"");
  RingSlot command;
  return probe_seated_ && !measuring_probe_ && failed_command(command) && is_move(blamed_.tag) &&
         ++repeats_ <= kMostRepeats && send_again(blamed_.slot, command);
}

bool OwnLink::take_touch_by_hand() {
  RingSlot command;
  if (!failed_command(command) || blamed_.tag != kProbe) return false;
  queue("N4B21M54");
  write_own_commands();
  std::string taken;
  const bool confirmed = ask_for_touch(error_.text, taken);
  queue("N4B60M55");
  write_own_commands();
  if (!confirmed) return false;
  take_hit(taken, kProbe, blamed_.slot);  // the reply itself names a command of this process
  if (cv()->jump_error) return true;      // the touch is lost, and the link has given up
  error_.manual_point = false;
  return send_again((blamed_.slot + 1) % kRingSlots, command);
}

// A probe that hangs in its seat is pressed against the last touched point once more.
bool OwnLink::reseat_probe() {
  const auto before = [this](int steps) {
    return (blamed_.slot + kRingSlots - steps) % kRingSlots;
  };
  RingSlot retract, touch, move;
  if (!failed_command(retract) || !command_in(before(1), touch) || !command_in(before(2), move))
    return false;
  if (tag_of(retract) != kRetractTag || tag_of(touch) != kProbe || !is_move(tag_of(move)))
    return false;
  lifted_ = std::to_array(retract.target);
  double direction[3];
  for (int i = 0; i < 3; ++i) direction[i] = double(touch.target[i]) - last_hit_[i];
  if (m_normvect(direction, direction)) return false;
  constexpr double kFurther = 3;
  for (int i = 0; i < 3; ++i)
    contact_[i] =
        last_hit_[i] + static_cast<int32_t>(direction[i] * kFurther * cv()->axis_scale[i]);
  contact_[3] = touch.target[3];
  return send_again(blamed_.slot, move);
}

// Going on

void OwnLink::take_step(const std::string& line, int tag) {
  if (!error_.awaits_step) return;
  if (tag == kMoveAgain) return make_recovery_move(line);
  if (tag == kRetractChecked) return check_retract(line);
  pause_ms(2 * settle_ms);
  queue("N4B62M80");
}

// Whether the table still stands as for the interrupted move, perhaps a whole turn away.
bool OwnLink::turn_of_table(int32_t& target_w) const {
  const double degree = cv()->axis_scale[3];
  if (!has_table_ || degree == 0) return true;
  const double difference = std::abs(counts_.position[3] - double(target_w)) / degree;
  if (difference < kSameAngle_deg) return true;
  if (difference < 360 - kSameAngle_deg || difference > 360) return false;
  target_w += static_cast<int32_t>((target_w > 180 * degree ? -360 : 360) * degree);
  return true;
}

void OwnLink::make_recovery_move(const std::string& line) {
  if (!read_position(line, true, kMoveAgain, kOwnSlot)) return finish_error();
  Counts here = counts_.position;
  const int tag = error_.tag;
  turns_dropped_ = tag == kTurnTable ? whole_turns_between(here[3], error_.target[3]) : 0;
  if (tag == kMove || tag == kProbe || tag == kArcTag || tag == kRetractTag) {
    if (!turn_of_table(error_.target[3])) return give_up(error_.number);
    if (has_table_) here[3] = error_.target[3];
    bool arrived = tag == kArcTag && !error_.reseat;
    for (int i = 0; i < 3; ++i)
      arrived &= std::abs(double(here[i]) - error_.target[i]) <= kArcEnd_counts;
    RingSlot arc;
    if (arrived && GetNext(arc) == kErrRingLock) give_up_link();
    // What is left of a long arc may be short, and the long way would lead through the part.
    if (tag == kArcTag && !arrived && failed_command(arc) &&
        arc.text.view().find("G1A") != std::string::npos)
      return give_up(error_.number);
  } else if (tag != kTurnWrist && tag != kTurnTable) {
    return give_up(error_.number);
  }
  if (error_.reseat) {
    lifted_[3] = contact_[3] = here[3];
    retract_tries_ = 0;
    return queue_reseat_moves(true);
  }
  queue(own_move(kLinkTag, {0, here, int32_t(cv()->acceleration), int32_t(cv()->move_speed), 5, 32},
                 has_table_));
  finish_error();
}

void OwnLink::queue_reseat_moves(bool with_first) {
  const int32_t acceleration = int32_t(cv()->acceleration);
  const auto move = [&](const Counts& target, double speed) {
    queue(own_move(kLinkTag, {0x20, target, acceleration, int32_t(speed), 16, 32}, has_table_));
  };
  if (with_first) move(lifted_, cv()->move_speed);
  move(contact_, cv()->probing_speed);
  move(lifted_, cv()->move_speed);
  queue("N4B6AM80");
}

void OwnLink::check_retract(const std::string& line) {
  StatusBytes bytes;
  read_status_bytes(line, "Hh", bytes);
  queue("N4B60m95");
  if (!(bytes[0] & kDeflected)) {
    finish_error();
  } else if (retract_tries_ < kMostRetracts) {
    ++retract_tries_;
    queue_reseat_moves(false);
  } else {
    give_up(kStillDeflected);
  }
}

void OwnLink::finish_error() {
  error_ = {};
  blamed_ = {};
}

// The purge that follows finds no error, and stays silent.
void OwnLink::give_up(int jump_error) {
  ServoErrorRecord report;
  RingSlot command;
  if (failed_command(command)) {
    report.line = command.line;
    if (command.command) ring_buffer()->command_in_work = command.command;
  }
  report.text = error_.text;
  if (jump_error != error_.number) {
    int process_code, display_code;
    std::string text;
    if (GetServoError(jump_error, manual_codes_, process_code, display_code, text) == 0)
      errors_.write(text);
    report.text = text;
  }
  ResetAll();
  PutValMode(kManualMode);
  cv()->kill_request = 1;
  PutJumpError(jump_error);
  send(kAnswerServoError, report);
  log("sent QT7 SERVOCHOKE and set jumperror to " + std::to_string(jump_error));
  pending_ = repeats_ = 0;
  names_every_axis_ = false;
  finish_error();
  pause_.forget();
}

}  // namespace qt7::ctl
