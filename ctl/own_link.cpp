#include "ctl/own_link.h"

#include <algorithm>
#include <utility>

#include "ctl/own_tags.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller/link_watch.h"

namespace qt7::ctl {
namespace {

constexpr int kReportRate = 100;
enum LaterAnswer { kAnswerVersion = 9, kAnswerFirstCheck = 11, kAnswerSecondCheck = 12 };
enum JogBoxEvent {
  kPause = 17,
  kContinue = 18,
  kScanDone = 19,
  kProgramPaused = 33,
  kProgramContinued = 34
};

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
      paused_ = true;
      write_line("NAAm40\r\n");
      if (std::exchange(wants_on_, false)) break;  // it hasn't set out since the last pause
      pause_.begin();
      stands_at_ = Clock::now() + std::chrono::milliseconds(settle_ms);
      break;
    case kContinueMachine:  // without reports nothing is known
      wants_on_ = pause_.is_watched() && cv()->report_rate > 0;
      if (!wants_on_) go_on();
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

// A held controller can't be asked where it stands, but reports it from time to time.
void OwnLink::take_reported_place() {
  const bool is_first = std::exchange(has_set_out_, false);
  if (!paused_) return;
  if (pause_.is_watched() && (is_first || Clock::now() < stands_at_)) pause_.comes_to_rest();
  if (wants_on_) go_on();
}

// An error that came during the pause is judged by how the probe is now.
void OwnLink::go_on() {
  const ReplyHead move = under_way_.move_in_work();
  const auto work = move.tag == kProbe                            ? PauseWatch::kTouch
                    : is_move(move.tag) || error_.awaits_continue ? PauseWatch::kMove
                                                                  : PauseWatch::kNothing;
  paused_ = wants_on_ = false;
  if (!pause_.may_go_on(work)) {
    blame(move);
    return give_up(kDrivenInPause);
  }
  write_line("NABm41\r\n");
  has_set_out_ = true;
  if (std::exchange(error_.awaits_continue, false)) queue_awaited("N4B70m80");
}

// Sending

bool OwnLink::send_next() {
  if (!own_commands_.empty() || pending_ > 0 || error_.open || kill_wrist_ || !may_send())
    return false;
  // What waits in the line's buffer would go out before a hold.
  if (!under_way_.has_room() || !line_is_free()) return false;
  RingSlot command;
  const int result = GetNext(command);
  if (result == kErrRingLock) give_up_link();
  if (result < 0) return false;
  std::string text = command.text.str();
  const ReplyHead head = read_head(text).value_or(ReplyHead());
  pause_.follow_hits(head.tag);
  if (pause_.forbids_moves() && is_move(head.tag)) {
    blame(head);
    return give_up(kDrivenInPause), true;
  }
  if (is_move(head.tag) && command.target[0] != kNoTarget &&
      std::exchange(names_every_axis_, false)) {
    if (head.tag == kTurnTable) command.target[3] -= turns_dropped_;
    text = with_every_axis(text, std::to_array(command.target), has_table_);
  }
  under_way_.add(head);
  write_line(text + "\r\n");
  work_has_changed();
  return true;
}

void OwnLink::work_has_changed() {
  RingSlot command;
  const int slot = under_way_.slot_in_work();
  show_work(slot >= 0 && GetAbsolute(command, slot) == 0 ? command.command : 0);
}

bool OwnLink::in_between() {
  if (pending_ == 0 && cv()->kill_request) {
    purge();
    ++purges_;
    queue("N4B63m80");
    queue("N4B60M55");
    cv()->kill_request = 0;
  } else if (pending_ == 0 && std::exchange(kill_wrist_, false)) {
    purge();
    queue("N4B60S25U0");
    cv()->wrist_off = 1;
    queue("N4B63m80");
  }
  const bool acts = !own_commands_.empty();
  write_own_commands();
  return acts;
}

// Nothing says when the line's buffer has emptied.
std::chrono::milliseconds OwnLink::longest_rest() const {
  const bool waits_for_line = !braked_ && !line_is_free() && NumberToBeRead() > 0;
  return waits_for_line ? std::chrono::milliseconds(2) : LinkProcess::longest_rest();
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
  queue(own_command(kReportPosition, 'S', 0x20, 'L', cv()->report_rate));
  queue("N4B60S24");
}

void OwnLink::purge() {
  write_line("\r\n");
  for (const char* command : {"N4B60m40", "N4B60m42", "N4B60m43", "N4B60m41"}) queue(command);
  wait_for_purge_ = true;
  error_.needs_purge = false;
  braked_ = false;  // the controller's queue is empty, whether or not its XON arrives
  under_way_.drop_all();
}

void OwnLink::full_reset() {
  purge_was_cut_off_ |= wait_for_purge_;
  own_commands_.clear();
  purge();
  cv()->kill_request = cv()->link_busy = 0;
  wait_for_purge_ = kill_wrist_ = paused_ = wants_on_ = names_every_axis_ = false;
  pending_ = repeats_ = retract_tries_ = purges_ = 0;
  next_error_.clear();
  finish_error();
  pause_.forget();
  ResetAll();
  queue_rearming();
  write_own_commands();
  PutValMode(kManualMode);
  PutJumpError(1);
}

// Replies

void OwnLink::take_reply(const std::string& line) {
  const auto head = read_head(line);
  // A purge is seen through also when the measuring program has gone idle meanwhile.
  if (!head || (!takes_replies_ && head->tag < kLinkTag)) return;
  const bool only_shown = head->tag == kReportPosition && !scanning_;
  if (head->tag != kVersionTag && is_damaged(line)) {
    if (only_shown || cv()->jump_error) return;
    blame(*head);
    give_up(kDamagedReply);
  } else if (head->is_error_report) {
    take_error_report(line, *head);
  } else if (wait_for_purge_) {
    end_purge(head->tag);
  } else if (!is_awaited(head->tag) || !under_way_.was_dropped(*head)) {
    take_answer(line, *head);
  }
}

void OwnLink::take_error_report(const std::string& line, const ReplyHead& head) {
  if (head.tag == kManualCleared && !downloading_) {
    if (!wait_for_purge_) give_up(kServoChoke);
    wait_for_purge_ = false;
    clear_manual();
  } else if (downloading_ || wait_for_purge_ || under_way_.was_dropped(head)) {
    if (wait_for_purge_) next_error_ = line;
    cv()->link_busy = 0;  // set by the port process; the lines that clear this error must go out
  } else {
    blame(head);
    error_.awaits_step = false;
    has_error(line);
  }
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

void OwnLink::take_answer(const std::string& line, const ReplyHead& head) {
  const int tag = head.tag, slot = head.slot;
  // The hits that "N4B21M54" asks for are numbered like those of one ring slot.
  if (tag == kProbe && slot == kOwnSlot && !under_way_.holds(head))
    return take_hit(line, kSwitchHitsOn, slot);
  if (is_awaited(tag)) {
    if (under_way_.answered(head)) work_has_changed();
    repeats_ = purges_ = 0;
  }
  if (take_switch(tag)) return;
  switch (tag) {
    case kPrintButtonTag:
      if (!has_error(line)) take_print(line, head);
      break;
    case kReportPosition:
      take_hit(line, tag, slot);
      take_reported_place();
      break;
    case kAwaitEndOfMove:
      has_error(line);
      send(kAnswerMoveEnded);
      break;
    case kReadPosition:
    case kReadTablePosition:
      if (read_position(line, false, tag, slot)) send(kAnswerPosition, position_);
      break;
    case kSwitchHitsOn:
      if (!has_error(line)) take_hit(line, tag, slot);
      break;
    case kProbe:
      blame(head);
      if (has_error(line)) break;
      blame({});  // going on from before this touch would take it twice
      take_hit(line, tag, slot);
      break;
    case kCheckCollision:
      process_error(line);
      send(probe_seated_ ? kAnswerSeated : kAnswerUnseated);
      break;
    case kReadOutputs:
    case kReadInputs:
    case kVersionTag:
      report_bytes(line, tag);
      break;
    case kSwitchDoneOn:
      if (!has_error(line)) take_done_button(line, head);
      break;
    case kFirstCheckTag:
    case kSecondCheckTag:
      if (!has_error(line)) send(tag == kFirstCheckTag ? kAnswerFirstCheck : kAnswerSecondCheck);
      break;
    case kManualCleared:
      if (!std::exchange(purge_was_cut_off_, false)) has_error(line);
      break;
    case kMoveAgain:
    case kRetracted:
    case kRetractChecked:
      take_step(line, tag);
      break;
    case kRecover:
      recover(line);
      break;
    default:
      blame(head);
      if (tag >= kFirstGroupTag && tag <= kLastGroupTag)
        take_status_group(line, tag);
      else if ((downloading_ || !has_error(line)) && is_move(tag) && under_way_.answered(head))
        work_has_changed();
  }
}

// Replies that only mark a place in the controller's queue, from which on something else holds.
bool OwnLink::take_switch(int tag) {
  switch (tag) {
    case kUnansweredTag:
      return true;
    case kIgnoreErrorsTag:
    case kHeedErrorsTag:
      downloading_ = tag == kIgnoreErrorsTag;
      return true;
    case kSwitchPrintsOff:
    case kSwitchPrintsOn:
    case kSwitchScanningHitsOn:
      print_mode_ = static_cast<PrintMode>(tag - kSwitchPrintsOff);
      return true;
    case kRelaysOff:
    case kRelaysOn:
      manual_codes_ = tag == kRelaysOff;
      return true;
    case kSwitchScanOn:
      scan_filter_.start();
      scanning_ = true;
      print_mode_ = PrintMode::kScan;
      return true;
    case kSwitchScanOff:
      scanning_ = false;
      print_mode_ = PrintMode::kNone;
      cv()->jog_box_event = 0;
      return true;
    case kTableWasTurned:
      table_was_turned();
      return true;
    default:
      return false;
  }
}

void OwnLink::report_bytes(const std::string& line, int tag) {
  StatusBytes bytes;
  if (tag == kReadOutputs) {
    read_status_bytes(line, "oHh", bytes);
    std::copy(bytes.begin(), bytes.end(), cv()->controller_outputs);
    send(kAnswerOutputs);
  } else if (tag == kReadInputs) {
    read_status_bytes(line, "i", bytes);
    std::copy(bytes.begin(), bytes.end(), cv()->controller_inputs);
    send(kAnswerInputs);
  } else {
    const std::size_t letter = line.substr(0, 10).find('H');
    const char version =
        letter == std::string::npos || letter + 1 >= line.size() ? 0 : line[letter + 1];
    send(kAnswerVersion, version);
  }
}

void OwnLink::take_print(const std::string& line, const ReplyHead& head) {
  int16_t& event = cv()->jog_box_event;
  if (print_mode_ == PrintMode::kPosition && read_position(line, true, head.tag, head.slot))
    send(kAnswerPrintButton, position_);
  else if (print_mode_ == PrintMode::kHit)
    take_hit(line, kSwitchHitsOn, head.slot);
  else if (print_mode_ == PrintMode::kScan && (event == 0 || event == kProgramPaused))
    event = event == 0 ? kPause : kContinue;
}

void OwnLink::take_done_button(const std::string& line, const ReplyHead& head) {
  if (scanning_) {
    if (cv()->jog_box_event == 0) cv()->jog_box_event = kScanDone;
  } else if (read_position(line, true, head.tag, head.slot)) {
    send(kAnswerDoneButton, position_);
  }
}

bool OwnLink::read_position(const std::string& line, bool tip_in_use, int tag, int slot) {
  read_counts(line, counts_);
  got_ring_ = GetAbsolute(command_, slot) == 0;
  Reading reading;
  const auto scaled = [](int32_t counts, double scale) { return scale != 0 ? counts / scale : 0; };
  for (int i = 0; i < 3; ++i) reading.xyz[i] = scaled(counts_.position[i], cv()->axis_scale[i]);
  reading.table_angle = table_angle(scaled(counts_.position[3], cv()->axis_scale[3]));
  for (int i = 0; i < 2; ++i) reading.wrist[i] = counts_.wrist[i] / 10.0;
  const double* offset = got_ring_ && !tip_in_use ? command_.tip_offset : cv()->tip.data.xyz;
  if (const int error = take_position(reading, offset)) {
    position_is_lost(error, tag, slot);
    return false;
  }
  if (tag == kReadTablePosition) position_.table_angle = reading.table_angle;

  double direction[3] = {};
  std::copy(counts_.direction.begin(), counts_.direction.end(), direction);
  direction_length_ = 0;
  if (tag == kProbe) {
    direction_length_ = 1;
  } else if (m_normvect(direction, direction, &direction_length_) == 0) {
    table_.direction_to_part(direction);
    std::copy_n(direction, 3, position_.ijk);
  } else {
    direction_length_ = 0;
  }
  show_position();
  return true;
}

// A program can't go on without it; a machine that is only jogged does.
void OwnLink::position_is_lost(int error, int tag, int slot) {
  blame({false, slot, tag});
  if (under_way_.empty() && tag != kProbe)
    PutJumpError(error);
  else if (!cv()->jump_error)
    give_up(error);
}

void OwnLink::take_hit(const std::string& line, int tag, int slot) {
  if (!read_position(line, tag != kProbe, tag, slot)) return;
  if (tag == kReportPosition) {
    int16_t& event = cv()->jog_box_event;
    if (!scanning_ || (event != 0 && event != kProgramContinued)) return;
    event = 0;
    if (!scan_filter_.AddScanPoint(position_.xyz)) return;
  }
  if (direction_length_ <= 0 || !got_ring_) return;
  const int error = tag == kProbe ? store_touch(position_, command_)
                                  : store_hand_hit(position_, command_.diameter_selector);
  if (error) {
    log("a touch could not be stored: " + std::to_string(error));
    return position_is_lost(error, tag, slot);
  }
  last_hit_ = counts_.position;
  if (tag == kSwitchHitsOn) send(kAnswerHit, position_);
}

LinkProcess::PopupReply OwnLink::read_for_popup(const std::string& line) const {
  const auto head = read_head(line);
  if (!head) return PopupReply::kNothing;
  if (head->is_error_report) return PopupReply::kEnd;
  if (head->tag == kReportPosition || head->tag == kLinkTag) return PopupReply::kNothing;
  StatusBytes bytes;
  const bool is_hit =
      head->tag == kProbe && !is_damaged(line) && !read_status_bytes(line, "Hh", bytes);
  return is_hit ? PopupReply::kPoint : PopupReply::kEnd;
}

}  // namespace qt7::ctl
