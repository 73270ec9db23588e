#include "ctl/own_link.h"

#include <algorithm>
#include <cmath>

#include "ctl/brand_errors.h"
#include "qt7/foundation/config.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/servo_db.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/hit_buffer.h"
#include "qt7/ipc/status_segment.h"

namespace qt7::ctl {
namespace {

constexpr int kReportRate = 100;
constexpr int kServoChoke = 75, kStillDeflected = 265;
constexpr int kMostRetracts = 3;
constexpr int kRecoveryTag = 96;
constexpr int kOwnSlot = 0x4B;
constexpr int kFirstOwnTag = 96;  // below: commands of the measuring program

// Replies that say where the error handling stands.
enum OwnTag {
  kRetractChecked = 98,
  kManualCleared = 99,
  kMoveAgain = 105,
  kRetracted = 106,
  kPurged = 107,
  kRecover = 112
};
enum MoveTag { kMove = 32, kTouch = 33, kCircle = 34, kRetract = 37, kLastMove = 39 };

struct StatusGroup {
  int bit;   // of the error bytes
  int base;  // number of its first error
  const char* query;
  int reply_tag;
};
constexpr StatusGroup kGroups[] = {{8, 0, "N4B64m81", 100},
                                   {9, 64, "N4B65m83", 101},
                                   {10, 128, "N4B66m84", 102},
                                   {11, 192, "N4B67m85", 103},
                                   {12, 256, "N4B68m86", 104}};
constexpr int kDisplayGroup = 103, kDisplayBit = 11;

bool is_move(int tag) { return tag >= kMove && tag <= kLastMove; }

int tag_of(const RingSlot& command) {
  const auto head = read_head(command.text.view());
  return head ? head->tag : 0;
}

bool command_in(int slot, RingSlot& command) { return GetAbsolute(command, slot) == 0; }

std::string report_rate_command() { return own_command(1, 'S', 0x20, 'L', cv()->report_rate); }

void set_probestatus(int status) {
  cv()->keep_switch_off = status;
  cv()->motion_check = status != 1;
}

}  // namespace

int OwnLink::load_settings() {
  int error = InitConfigure();
  if (error) {
    log("exiting - error in configload: " + std::to_string(error));
    return error;
  }
  has_table_ = IntConf(setting::kRotaryTable) == 1;
  measuring_probe_ = IntConf(setting::kMeasuringProbe) != 0;
  share_display_settings();
  CloseSysconfed();
  error = InitServoErrorDb();
  if (error) log("exiting - failed to init servo data base");
  return error;
}

void OwnLink::begin() {
  for (int i = 0; i < 3; ++i) write_line("\x13\x06\x11");
  cv()->report_rate = kReportRate;
}

void OwnLink::end() {
  purge();
  queue("N4B60S24");
  queue("N4B60m41");
  write_own_commands();
}

void OwnLink::take_control_code(int32_t code) {
  switch (code) {
    case kReadConstants:
      if (!first_time_) load_settings();
      first_time_ = false;
      queue("N4B63M80");
      break;
    case kPurgeLink:
      full_reset();
      break;
    case kPauseMachine:
      write_line("NAAm40\r\n");
      break;
    case kContinueMachine:
      write_line("NABm41\r\n");
      break;
    case kProgramIdle:
      takes_replies_ = false;
      break;
    case kProgramActive:
      takes_replies_ = true;
      break;
    case kResetHits:
      if (NumberToBeRead() <= 0) break;
      ResetPB();
      queue("N4B21M54");
      break;
  }
}

// Sending

bool OwnLink::send_next() {
  if (!own_commands_.empty() || pending_ > 0 || kill_wrist_ || !may_send()) return false;
  RingSlot command;
  const int result = GetNext(command);
  if (result == kErrRingLock) give_up_link();
  if (result < 0) return false;
  write_line(command.text.str() + "\r\n");
  return true;
}

bool OwnLink::in_between() {
  if (!own_commands_.empty()) {
    write_line(own_commands_.front() + "\r\n");
    own_commands_.pop_front();
    return true;
  }
  if (pending_ > 0) return false;
  if (cv()->kill_request) {
    purge();
    queue("N4B63m80");
    queue("N4B60M55");
    cv()->kill_request = 0;
    return true;
  }
  if (!kill_wrist_) return false;
  kill_wrist_ = false;
  purge();
  queue("N4B60S25U0");
  cv()->wrist_off = 1;
  queue("N4B63m80");
  return true;
}

void OwnLink::write_own_commands() {
  for (; !own_commands_.empty(); own_commands_.pop_front())
    write_line(own_commands_.front() + "\r\n");
}

void OwnLink::queue_awaited(std::string command) {
  queue(std::move(command));
  ++pending_;
}

void OwnLink::queue_rearming() {
  queue("N4B60m95");
  queue(report_rate_command());
  queue("N4B60S24");
}

void OwnLink::purge() {
  write_line("\r\n");
  for (const char* command : {"N4B60m40", "N4B60m42", "N4B60m43", "N4B60m41"}) queue(command);
  wait_for_purge_ = true;
}

void OwnLink::full_reset() {
  own_commands_.clear();
  purge();
  cv()->kill_request = cv()->link_busy = 0;
  wait_for_purge_ = kill_wrist_ = false;
  pending_ = retract_tries_ = 0;
  error_ = {};
  ResetAll();
  queue_rearming();
  PutValMode(kManualMode);
  PutJumpError(1);
}

// Replies

void OwnLink::take_reply(const std::string& line) {
  const auto head = read_head(line);
  if (!takes_replies_ || !head) return;
  if (head->is_error_report)
    take_error_report(line);
  else if (wait_for_purge_)
    end_purge(head->tag);
  else
    take_answer(line);
}

void OwnLink::take_error_report(const std::string& line) {
  const ReplyHead head = *read_head(line);
  if (downloading_) return;
  if (head.tag == kManualCleared) {
    if (!wait_for_purge_) give_up(kServoChoke);
    wait_for_purge_ = false;
    return clear_manual();
  }
  if (wait_for_purge_) return;
  if (head.tag < kFirstOwnTag) error_tag_ = head.tag, error_slot_ = head.slot;
  has_error(line);
}

void OwnLink::end_purge(int tag) {
  if (tag == kPurged) {
    wait_for_purge_ = false;
    PutJumpError(1);
    queue_rearming();
    PutValMode(kManualMode);
  } else if (tag == kManualCleared) {
    wait_for_purge_ = scanning_ = false;
    cv()->link_busy = 0;
    clear_manual();
  }
}

bool OwnLink::has_error(const std::string& line) {
  StatusBytes bytes;
  if (!read_status_bytes(line, "Hh", bytes)) return false;
  process_error(bytes, read_head(line)->tag);
  return true;
}

// This process's own commands are numbered like those of one ring slot. A touch by hand that one of
// them has asked for belongs to the touch that failed before.
int OwnLink::answered_slot(const ReplyHead& head) const {
  RingSlot command;
  const bool is_own = head.tag == kTouch && head.slot == kOwnSlot &&
                      command_in(head.slot, command) && tag_of(command) != kTouch;
  return is_own ? error_slot_ : head.slot;
}

void OwnLink::take_answer(const std::string& line) {
  const int tag = read_head(line)->tag;
  const int slot = answered_slot(*read_head(line));
  if (tag < kFirstOwnTag) error_tag_ = tag, error_slot_ = slot;
  StatusBytes bytes;
  switch (tag) {
    case 0:
      if (!has_error(line)) take_print(line);
      break;
    case 1:
      take_hit(line, tag, slot);
      break;
    case 2:
      break;
    case 3:
    case 6:
      downloading_ = tag == 3;
      break;
    case 4:
      has_error(line);
      send(kAnswerMoveEnded);
      break;
    case 5:
    case 22:
      if (read_position(line, false, tag, slot)) send(kAnswerPosition, position_);
      break;
    case 7:
    case kTouch:
      if (!has_error(line)) take_hit(line, tag, slot);
      break;
    case 8:
      read_status_bytes(line, "Hh", bytes);
      process_error(bytes, tag);
      send(probe_seated_ ? kAnswerSeated : kAnswerUnseated);
      break;
    case 9:
    case 10:
    case 11:
      report_bytes(line, tag);
      break;
    case 12:
      if (has_error(line)) break;
      if (scanning_) {
        if (cv()->jog_box_event == 0) cv()->jog_box_event = 19;
      } else if (read_position(line, false, tag, slot)) {
        send(kAnswerDoneButton, position_);
      }
      break;
    case 13:
    case 14:
    case 15:
      print_mode_ = static_cast<PrintMode>(tag - 13);
      break;
    case 16:
    case 17:
      manual_codes_ = tag == 16;
      break;
    case 18:
      scan_filter_.start();
      scanning_ = true;
      print_mode_ = PrintMode::kScan;
      break;
    case 19:
      scanning_ = false;
      print_mode_ = PrintMode::kNone;
      cv()->jog_box_event = 0;
      break;
    case 20:
    case 21:
      if (!has_error(line)) send(tag == 20 ? 11 : 12);
      break;
    case 25:
      position_.table_angle = cv()->commanded_table_angle;
      table_.forget_angle();
      break;
    case kRetractChecked:
      check_retract(line);
      break;
    case kManualCleared:
      has_error(line);
      break;
    case kMoveAgain:
      make_recovery_move(line);
      break;
    case kRetracted:
      pause_ms(2 * settle_ms);
      queue("N4B62M80");
      break;
    case kRecover:
      recover(line);
      break;
    default:
      if (downloading_) break;
      if (tag >= 100 && tag <= 104)
        take_status_group(line, tag);
      else
        has_error(line);
  }
}

void OwnLink::report_bytes(const std::string& line, int tag) {
  StatusBytes bytes;
  if (tag == 9) {
    read_status_bytes(line, "oHh", bytes);
    std::copy(bytes.begin(), bytes.end(), cv()->controller_outputs);
    send(kAnswerOutputs);
  } else if (tag == 10) {
    read_status_bytes(line, "i", bytes);
    std::copy(bytes.begin(), bytes.end(), cv()->controller_inputs);
    send(kAnswerInputs);
  } else {
    const std::size_t letter = line.substr(0, 10).find('H');
    const char version =
        letter == std::string::npos || letter + 1 >= line.size() ? 0 : line[letter + 1];
    send(9, version);
  }
}

void OwnLink::take_print(const std::string& line) {
  const ReplyHead head = *read_head(line);
  int16_t& event = cv()->jog_box_event;
  if (print_mode_ == PrintMode::kPosition && read_position(line, false, head.tag, head.slot))
    send(kAnswerPrintButton, position_);
  else if (print_mode_ == PrintMode::kHit)
    take_hit(line, 7, head.slot);
  else if (print_mode_ == PrintMode::kScan && (event == 0 || event == 33))
    event = event == 0 ? 17 : 18;
}

bool OwnLink::read_position(const std::string& line, bool tip_in_use, int tag, int slot) {
  read_counts(line, counts_);
  got_ring_ = command_in(slot, command_);
  Reading reading;
  const auto scaled = [](int32_t counts, double scale) { return scale != 0 ? counts / scale : 0; };
  for (int i = 0; i < 3; ++i) reading.xyz[i] = scaled(counts_.position[i], cv()->axis_scale[i]);
  reading.table_angle = scaled(counts_.position[3], cv()->axis_scale[3]);
  for (int i = 0; i < 2; ++i) reading.wrist[i] = counts_.wrist[i] / 10.0;
  const double* offset = got_ring_ && !tip_in_use ? command_.tip_offset : cv()->tip.data.xyz;
  if (!take_position(reading, offset)) return false;
  if (tag == 22) position_.table_angle = reading.table_angle;

  double direction[3] = {};
  std::copy(counts_.direction.begin(), counts_.direction.end(), direction);
  direction_length_ = 0;
  if (tag == kTouch) {
    direction_length_ = 1;
  } else if (m_normvect(direction, direction, &direction_length_) == 0) {
    table_.direction_to_part(direction);
    std::copy_n(direction, 3, position_.ijk);
  } else {
    direction_length_ = 0;
  }
  show_position(position_);
  return true;
}

void OwnLink::take_hit(const std::string& line, int tag, int slot) {
  if (!read_position(line, tag != kTouch, tag, slot)) return;
  if (tag == 1) {
    int16_t& event = cv()->jog_box_event;
    if (!scanning_ || (event != 0 && event != 34)) return;
    event = 0;
    if (!scan_filter_.AddScanPoint(position_.xyz)) return;
  }
  if (direction_length_ <= 0 || !got_ring_) return;
  if (tag == kTouch)
    store_touch(position_, command_);
  else
    store_hand_hit(position_, command_.diameter_selector);
  last_hit_ = counts_.position;
  if (tag == 7) send(kAnswerHit, position_);
}

// Errors

void OwnLink::process_error(const StatusBytes& bytes, int tag) {
  const int word = bytes[0] | bytes[1] << 8;
  probe_seated_ = !(word & 1);
  if (word == 0) return set_probestatus(1);
  if (word & 4) {
    cv()->kill_request = 1;
    if (tag == kTouch) {
      error_.manual_point = true;
      error_.number = kNoTouchFound;
      int process_code, display_code;
      if (GetServoError(kNoTouchFound, manual_codes_, process_code, display_code, error_.text) == 0)
        errors_.write(error_.text);
    }
  }
  for (const StatusGroup& group : kGroups)
    if (word & 1 << group.bit) queue_awaited(group.query);
  if (!(word & 1 << kDisplayBit)) set_probestatus(1);
}

void OwnLink::take_status_group(const std::string& line, int tag) {
  if (tag == kDisplayGroup) set_probestatus(1);
  StatusBytes bytes;
  read_status_bytes(line, "Hh", bytes);
  for (const StatusGroup& group : kGroups)
    if (group.reply_tag == tag) look_up(group.base, bytes);
  --pending_;
}

void OwnLink::look_up(int group_base, const StatusBytes& bytes) {
  found_ = {};
  for (int bit = 0; bit < 64; ++bit) {
    if (!(bytes[bit / 8] & 1 << bit % 8)) continue;
    int process_code, display_code;
    std::string text;
    if (GetServoError(group_base + bit, manual_codes_, process_code, display_code, text)) return;
    errors_.write(text);
    record(process_code, group_base + bit, text);
  }
  const bool stops =
      found_.fatal || found_.non_fatal || found_.wrist || found_.reseat || found_.unexpected_touch;
  if (stops) reset_servo();
}

void OwnLink::record(int process_code, int number, const std::string& text) {
  CurrentError& e = error_;
  const auto becomes_current = [&](bool CurrentError::*kind, bool more_serious) {
    found_.*kind = true;
    if (more_serious || e.*kind) return;
    e.*kind = true;
    e.number = number;
    e.text = text.substr(0, 50);
  };
  switch (process_code) {
    case 1:
      return becomes_current(&CurrentError::fatal, false);
    case 6:
      if (e.fatal || e.wrist || e.non_fatal || e.reseat || e.unexpected_touch) return;
      [[fallthrough]];
    case 2:
      return becomes_current(&CurrentError::non_fatal, e.fatal || e.wrist);
    case 3:
      return becomes_current(&CurrentError::display_only, e.fatal || e.wrist || e.non_fatal);
    case 4:
      return becomes_current(&CurrentError::wrist, e.fatal || e.non_fatal);
    case 5:
      if (!e.unexpected_touch) pause_ms(settle_ms);
      return becomes_current(&CurrentError::unexpected_touch, e.fatal || e.non_fatal);
    case 7:
      return becomes_current(&CurrentError::reseat, e.fatal || e.wrist || e.non_fatal);
    case 8:
      return set_probestatus(0);
  }
}

void OwnLink::reset_servo() {
  log("resetting servo");
  if (found_.reseat || found_.non_fatal || found_.unexpected_touch) cv()->kill_request = 1;
  if (found_.fatal) {
    cv()->kill_request = 1;
    cv()->report_rate = 0;
  }
  if (found_.wrist) {
    cv()->kill_request = 0;
    kill_wrist_ = true;
  }
  if (found_.display_only) queue("N4B60m95");
}

void OwnLink::clear_manual() {
  own_commands_.clear();
  drop_messages();
  queue_rearming();
  queue_awaited("N4B70m80");
}

void OwnLink::recover(const std::string& line) {
  --pending_;
  if (error_.fatal) return give_up(error_.number);
  if (error_.non_fatal || error_.wrist || error_.unexpected_touch) {
    if (!error_.non_fatal && !error_.wrist) has_error(line);
    if (!make_move_again()) give_up(error_.number);
  } else if (error_.manual_point) {
    if (!take_touch_by_hand()) give_up(error_.number);
    queue("N4B60M55");
  } else if (error_.reseat) {
    if (!reseat_probe()) give_up(error_.number);
  }
}

// The ring goes on at the slot once the controller has said where the machine stands.
bool OwnLink::send_again(int slot, int tag, const Counts& target) {
  if (slot != GetCurrentSlotIndex() && SetGetIndex(slot)) return false;
  queue("N4B60S23");
  queue_awaited("N4B69M58");
  error_.tag = tag;
  error_.target = target;
  return true;
}

bool OwnLink::make_move_again() {
  log("current error text is \"" + error_.text + "\"");
  RingSlot command;
  if (found_.fatal || found_.wrist || found_.non_fatal || !error_.unexpected_touch) return false;
  if (!probe_seated_ || measuring_probe_) return false;
  if (!command_in(error_slot_, command) || !is_move(tag_of(command))) return false;
  return send_again(error_slot_, tag_of(command), std::to_array(command.target));
}

bool OwnLink::take_touch_by_hand() {
  RingSlot command;
  if (!command_in(error_slot_, command) || tag_of(command) != kTouch) return false;
  queue("N4B21M54");
  write_own_commands();
  std::string taken;
  const bool confirmed = ask_for_touch(error_.text, taken);
  queue("N4B60M55");
  write_own_commands();
  if (!confirmed) return false;
  take_hit(taken, kTouch, error_slot_);  // the reply itself names a command of this process
  return send_again((error_slot_ + 1) % kRingSlots, kTouch, std::to_array(command.target));
}

// A probe that hangs in its seat is pressed against the last touched point once more.
bool OwnLink::reseat_probe() {
  const auto before = [this](int steps) { return (error_slot_ + kRingSlots - steps) % kRingSlots; };
  RingSlot retract, touch, move;
  if (!command_in(error_slot_, retract) || !command_in(before(1), touch) ||
      !command_in(before(2), move))
    return false;
  if (tag_of(retract) != kRetract || tag_of(touch) != kTouch || !is_move(tag_of(move)))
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
  return send_again(error_slot_, tag_of(move), std::to_array(move.target));
}

// Whether the table still stands as for the interrupted move, perhaps a whole turn away.
bool OwnLink::turn_of_table(int32_t& target_w) const {
  const double degree = cv()->axis_scale[3];
  if (!has_table_ || degree == 0) return true;
  const double difference = std::abs(counts_.position[3] - double(target_w)) / degree;
  if (difference < 2) return true;
  if (difference < 358 || difference > 360) return false;
  target_w += static_cast<int32_t>((target_w > 180 * degree ? -360 : 360) * degree);
  return true;
}

void OwnLink::make_recovery_move(const std::string& line) {
  --pending_;
  const ReplyHead head = *read_head(line);
  if (!read_position(line, false, head.tag, head.slot)) return;
  Counts here = counts_.position;
  const int tag = error_.tag;
  if (tag == kMove || tag == kTouch || tag == kCircle || tag == kRetract) {
    if (!turn_of_table(error_.target[3])) return give_up(error_.number);
    here[3] = has_table_ ? error_.target[3] : here[3];
    bool arrived = tag == kCircle;
    for (int i = 0; i < 3; ++i) arrived &= std::abs(here[i] - error_.target[i]) <= 50;
    RingSlot skipped;
    if (arrived && GetNext(skipped) == kErrRingLock) give_up_link();
  } else if (tag != 36 && tag != 38) {
    return give_up(error_.number);
  }
  if (error_.reseat) {
    lifted_[3] = contact_[3] = here[3];
    retract_tries_ = 0;
    return queue_reseat_moves(true);
  }
  queue(own_move(kRecoveryTag,
                 {0, here, int32_t(cv()->acceleration), int32_t(cv()->move_speed), 5, 32},
                 has_table_));
  error_ = {};
}

void OwnLink::queue_reseat_moves(bool with_first) {
  const int32_t acceleration = int32_t(cv()->acceleration);
  const auto move = [&](const Counts& target, double speed) {
    queue(own_move(kRecoveryTag, {20, target, acceleration, int32_t(speed), 16, 32}, has_table_));
  };
  if (with_first) move(lifted_, cv()->move_speed);
  move(contact_, cv()->probing_speed);
  move(lifted_, cv()->move_speed);
  queue_awaited("N4B6AM80");
}

void OwnLink::check_retract(const std::string& line) {
  --pending_;
  StatusBytes bytes;
  read_status_bytes(line, "Hh", bytes);
  queue("N4B60m95");
  if (!(bytes[0] & 1)) {
    error_ = {};
  } else if (retract_tries_ < kMostRetracts) {
    ++retract_tries_;
    queue_reseat_moves(false);
  } else {
    give_up(kStillDeflected);
  }
}

void OwnLink::give_up(int jump_error) {
  ServoErrorRecord report;
  RingSlot command;
  if (command_in(error_slot_, command)) report.line = command.line;
  report.text = error_.text;
  ResetAll();
  PutJumpError(jump_error);
  send(kAnswerServoError, report);
  cv()->kill_request = 1;
  PutValMode(kManualMode);
  log("sent QT7 SERVOCHOKE and set jumperror to " + std::to_string(jump_error));
  error_ = {};
}

}  // namespace qt7::ctl
