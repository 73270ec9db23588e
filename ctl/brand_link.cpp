#include "ctl/brand_link.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "ctl/line_reader.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/messages/command_tags.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller/link_watch.h"

namespace qt7::ctl {
namespace {

constexpr std::string_view kStatus = "\x02", kClearErrors = "\x03", kReset = "\x0e",
                           kCancel = "\x19", kHold = "\x1a";
constexpr std::string_view kError = "ERROR", kBusy = "BUSY", kReady = "READY", kEnabled = "ENABLE",
                           kDisabled = "DISABLE";
constexpr std::size_t kWindow = 10;  // so many unanswered commands stop the sending
constexpr std::chrono::milliseconds kQueryEvery{100}, kScanQueryEvery{10};
constexpr std::size_t kShortErrorLine = 8;
constexpr double kStandsStill = 1.5;
constexpr int16_t kScanDone = 19;
constexpr const char* kConstantsFile = "/u/qt7/sys_data/files/qt7varel.asc";

constexpr int32_t kAskConstant = 65, kPlaceInPause = 66;  // the link process asks by itself

// What the controller is sent, and how it answers. Kinds that aren't here never reach it.
struct KindRow {
  int32_t kind;
  std::string_view reply;
  bool is_move;
};
constexpr KindRow kKinds[] = {
    {kReportPosition, "POS ", false},
    {kAwaitEndOfMove, "MOVA", false},
    {kReadPosition, "POS ", false},
    {kCheckCollision, "POS ", false},
    {kRelaysOff, "%", false},
    {kRelaysOn, "%", false},
    {kSwitchScanOn, "POS ", false},
    {kSwitchScanOff, "POS ", false},
    {kReadTablePosition, "MOVA", false},
    {kVolcompOff, "%", false},
    {kMove, "%", true},
    {kProbe, "POIN", true},
    {kMoveCentre, "%", false},
    {kTurnWrist, "%", true},
    {kMoveWithoutRetract, "%", true},
    {kTurnTable, "%", true},
    {kMoveAll, "%", true},
    {kFlyOn, "%", false},
    {kFlyOff, "%", false},
    {kScan, "%", false},
    {kAskConstant, "", false},
    {kSetting, "%", false},
};

struct ConstantRow {
  std::string_view command, keyword;
  int lines, values;
  std::string_view comment;
};
constexpr ConstantRow kConstants[] = {
    {"SHOW VMAX", "VMAX ", 2, 6, "! Maximum position velocity"},
    {"SHOW MAXVECV", "MAXVECV ", 1, 1, "! Maximum contact  velocity"},
    {"SHOW MAX_ACCL", "MAX_ACCL ", 2, 6, "! Maximum acceleration"},
    {"SHOW P_HWLIM", "P_HWLIM ", 2, 6, "! Positive HW Limit"},
    {"SHOW M_HWLIM", "M_HWLIM ", 2, 6, "! Negative HW Limit"},
};
constexpr std::size_t kConstantTextAt = 12;

void set_jog_box_event(int16_t event) { cv()->jog_box_event = event; }

}  // namespace

BrandLink::BrandLink()
    : LinkProcess({"VRXctllink", "VRXCTLLINK",
                   "VRXCTLLINK: vrxportpump has not notified vrxctllink after %d seconds\n",
                   "/u/tmp/vrxctllink.debug"}) {}

int BrandLink::load_settings() {
  if (const int error = InitConfigure()) {
    log("exiting - error in configload: " + std::to_string(error));
    return error;
  }
  if (InitServoErrorDb()) log("servo errors will have no texts");
  has_wrist_ = IntConf(setting::kMotorWrist) != 0;
  share_display_settings();
  CloseSysconfed();
  return 0;
}

void BrandLink::begin() {
  write_at_once("\x13\x11\r\n");
  for (const std::string_view byte : {kHold, kClearErrors, kReset, kStatus}) write_line(byte);
  forget_unanswered();
  cv()->report_rate = 100;
}

void BrandLink::end() {
  purge();
  if (cv()->controller_corrected) write_line("ENABLE GEO \r\n");
}

void BrandLink::take_control_code(int32_t code) {
  switch (code) {
    case kReadConstants:
      if (constants_read_)
        load_settings();
      else
        start_constants();
      break;
    case kAskFlyCapability:
      write_line("CMSWPF\r\n");
      break;
    case kPurgeLink:
      full_reset();
      break;
    case kPauseAndAbort:  // the move is given up, and begins anew when the operator goes on
      for (const std::string_view byte : {kCancel, kClearErrors, kStatus}) write_at_once(byte);
      begin_pause();
      break;
    case kPauseMachine:
      write_at_once(kHold);
      begin_pause();
      break;
    case kContinueMachine:
      wants_on_ = held_ && pause_.is_watched();
      wants_on_ ? ask_place() : go_on();
      break;
    case kProgramIdle:
      idle_ = true;
      unasked_wanted_ = false;
      break;
    case kProgramActive:
      idle_ = false;
      unasked_wanted_ = true;
      break;
    case kResetHits:
      if (NumberToBeRead() > 0) ResetPB();
      break;
  }
}

void BrandLink::begin_pause() {
  if (std::exchange(wants_on_, false)) return;  // it hasn't set out since the last pause
  held_ = true;
  pause_.begin();
  if (!pause_.is_watched()) return;
  pause_ms(settle_ms);
  comes_to_rest_ = true;
  ask_place();
}

// Not by the ring: what waits there stays until the pause has ended.
void BrandLink::ask_place() {
  write_line("GETPOS \r\n");
  unanswered_.push_front({-1, kPlaceInPause, "POS "});
  update_window();
}

void BrandLink::take_place_in_pause() {
  const bool is_asked_again = std::ranges::count(unanswered_, kPlaceInPause, &Sent::kind) > 0;
  if (std::exchange(comes_to_rest_, false))
    pause_.comes_to_rest();
  else if (wants_on_ && !is_asked_again)
    go_on();
}

void BrandLink::go_on() {
  const auto move = std::ranges::find_if(unanswered_, &BrandLink::moves);
  const bool touches = move != unanswered_.end() && move->kind == kProbe;
  // Behind a touch it backs off, while only questions are unanswered.
  const auto work = unanswered_.empty() ? PauseWatch::kNothing
                    : touches           ? PauseWatch::kTouch
                                        : PauseWatch::kMove;
  wants_on_ = false;
  if (!pause_.may_go_on(work)) return stop_for(kDrivenInPause);
  write_line(kStatus);
  held_ = false;
  awaits_resume_ = true;
}

// Sending

// While the machine is paused its position is still asked for.
bool BrandLink::may_take_next() const {
  if (!may_send() || awaits_resume_) return false;
  RingSlot next;
  return !held_ || (command_in(GetCurrentSlotIndex(), next) && next.tag == kReportPosition);
}

bool BrandLink::send_next() {
  if (!may_take_next()) return false;
  const int slot = GetCurrentSlotIndex();
  RingSlot command;
  const int result = GetNext(command);
  if (result == kErrRingLock) give_up_link();
  if (result < 0) return false;
  carry_out(command, slot);
  return true;
}

void BrandLink::carry_out(const RingSlot& command, int slot) {
  switch_reporting(command.tag);
  if (command.tag == kControlB || command.tag == kControlC) return write_line(command.text.view());
  const auto row = std::find_if(std::begin(kKinds), std::end(kKinds),
                                [&](const KindRow& r) { return r.kind == command.tag; });
  if (row == std::end(kKinds)) return;
  // What is asked during a pause isn't what the machine was held in.
  const int32_t kind = held_ && pause_.is_watched() ? kPlaceInPause : command.tag;
  const Sent sent = {slot, kind, row->reply, row->is_move, command.command};
  if (pause_.forbids_moves() && moves(sent)) return stop_for(kDrivenInPause, &command);
  write_command(command, sent);
}

void BrandLink::write_command(const RingSlot& command, const Sent& sent) {
  std::string text = command.text.str();
  const bool is_printable = !text.empty() && static_cast<unsigned char>(text[0]) >= ' ';
  if (text.empty())
    text = "GETPOS \r\n";
  else if (is_printable && text.back() != '\n')
    text += "\r\n";  // else the next command would stick to it
  write_line(text);
  if (!command.text.empty() && !is_printable) return;  // control characters aren't answered
  unanswered_.push_back(sent);
  if (command.text.empty()) unanswered_.back().expected = "POS ";
  update_window();
  if (sent.command) work_has_changed();
}

void BrandLink::switch_reporting(int32_t kind) {
  pause_.follow_hits(kind);
  switch (kind) {
    case kSwitchHitsOn:
    case kSwitchHitsOff:
      send_hits_ = kind == kSwitchHitsOn;
      break;
    case kSwitchDoneOn:
    case kSwitchDoneOff:
      send_dones_ = kind == kSwitchDoneOn;
      break;
    case 13:
    case kSwitchPrintsOn:
    case 15:
      print_mode_ = static_cast<PrintMode>(kind - 13);
      break;
    case kSwitchScanOn:
      scan_filter_.start();
      scanning_ = send_dones_ = true;
      print_mode_ = PrintMode::kScan;
      break;
    case kSwitchScanOff:
      scanning_ = send_dones_ = false;
      print_mode_ = PrintMode::kNone;
      set_jog_box_event(0);
      break;
    // This controller's inputs and outputs can't be read: the bytes stay as they are.
    case kReadOutputs:
      send(kAnswerOutputs);
      break;
    case kReadInputs:
      send(kAnswerInputs);
      break;
    case kTableWasTurned:
      table_was_turned();
      break;
    case kWristOn:
    case kWristOff:
      has_wrist_ = kind == kWristOn;
      break;
    case kFlyOn:
    case kFlyOff:
      fly_mode_ = kind == kFlyOn;
      break;
  }
}

void BrandLink::queue_own(const std::string& text, int32_t kind) {
  RingSlot command;
  command.line = -1;
  command.text = text;
  command.tag = kind;
  command.tip_address = cv()->tip.data.rbyteoffset;
  std::copy_n(cv()->tip.data.xyz, 3, command.tip_offset);
  if (const int error = PutNext(command)) log("no putnext: " + std::to_string(error));
}

void BrandLink::queue_position_query() { queue_own("GETPOS \r\n", kReportPosition); }

// Keeps the displayed position alive, with what the controller has time for.
bool BrandLink::in_between() {
  if (cv()->kill_request && unanswered_.empty()) {
    purge();
    cv()->kill_request = 0;
  }
  if (idle_ || cv()->report_rate <= 0 || !unanswered_.empty() || !may_send() || awaits_resume_)
    return false;
  if (fly_mode_ && !scanning_ && !learning()) return false;
  const auto now = std::chrono::steady_clock::now();
  if (now - last_query_ < (scanning_ ? kScanQueryEvery : kQueryEvery)) return false;
  if (NumberToBeRead() > 0) return false;
  last_query_ = now;
  queue_position_query();
  return true;
}

std::chrono::milliseconds BrandLink::longest_rest() const {
  return scanning_ ? kScanQueryEvery : LinkProcess::longest_rest();
}

// The unanswered commands

void BrandLink::update_window() {
  cv()->link_busy = unanswered_.size() >= kWindow;
  cv()->motions_in_flight = static_cast<int32_t>(std::count_if(
      unanswered_.begin(), unanswered_.end(), [](const Sent& s) { return s.is_move; }));
}

// The oldest command is the one that is being performed.
void BrandLink::work_has_changed() {
  const auto oldest = std::ranges::find_if(unanswered_, [](const Sent& s) { return s.command; });
  show_work(oldest == unanswered_.end() ? 0 : oldest->command);
}

// The oldest command that awaits such a reply. None: it came too late for its command.
std::optional<BrandLink::Sent> BrandLink::count_reply(std::string_view keyword) {
  const auto found = std::find_if(unanswered_.begin(), unanswered_.end(),
                                  [&](const Sent& s) { return s.expected == keyword; });
  if (found == unanswered_.end()) return std::nullopt;
  const Sent sent = *found;
  unanswered_.erase(found);
  if (sent.slot >= 0) last_slot_ = sent.slot;
  update_window();
  if (sent.command) work_has_changed();
  return sent;
}

void BrandLink::forget_unanswered() {
  unanswered_.clear();
  update_window();
}

bool BrandLink::moves(const Sent& sent) { return sent.is_move || sent.kind == kScan; }

bool BrandLink::line_scanning() const {
  return std::any_of(unanswered_.begin(), unanswered_.end(),
                     [](const Sent& s) { return s.kind == kScan; });
}

// After a pause the controller has dropped the commands that it hadn't begun: they are sent again.
// One that it had begun goes on, and its reply is still to come.
void BrandLink::on_busy(const std::string&) {
  if (!awaits_resume_) return;
  awaits_resume_ = false;
  if (unanswered_.empty()) return;
  const Sent begun = unanswered_.front();
  if (!moves(begun)) return send_again_from(begun.slot);  // it still backs off from a touch
  send_again_after(begun);
  unanswered_.push_back(begun);
  update_window();
}

void BrandLink::on_ready(const std::string&) {
  if (!awaits_resume_) return;
  awaits_resume_ = false;
  if (!unanswered_.empty()) send_again_from(unanswered_.front().slot);
}

void BrandLink::send_again_after(const Sent& sent) {
  send_again_from((sent.slot + 1) % kRingSlots);
}

void BrandLink::send_again_from(int slot) {
  forget_unanswered();
  if (slot != GetCurrentSlotIndex() && SetGetIndex(slot))
    log("commands can't be sent again from slot " + std::to_string(slot));
}

// Replies

struct BrandLink::ReplyRow {
  std::string_view begins;
  void (BrandLink::*action)(const std::string&);
};
// A longer beginning stands before a shorter one.
const BrandLink::ReplyRow BrandLink::kReplies[] = {
    {"%\x8fP\x8fM", &BrandLink::on_nothing},
    {"%", &BrandLink::on_done},
    {"POIN", &BrandLink::on_touch},
    {"POS ", &BrandLink::on_position},
    {kBusy, &BrandLink::on_busy},
    {kReady, &BrandLink::on_ready},
    {kError, &BrandLink::on_error},
    {"\x8fP\x8fU", &BrandLink::on_error},
    {"HAVE_", &BrandLink::on_nothing},
    {"\x8fP\x8fM", &BrandLink::on_done_button},
    {"\x8fzPO", &BrandLink::on_print_button},
    {"\x8fOPO", &BrandLink::on_hand_touch},
    {"MOVA", &BrandLink::on_move_values},
    {"CMSW", &BrandLink::on_switch_word},
};

void BrandLink::take_reply(const std::string& line) {
  if (!unanswered_.empty() && runs_into_next(line)) return stop_for(kDamagedReply);
  for (const ReplyRow& row : kReplies)
    if (line.starts_with(row.begins)) return (this->*row.action)(line);
  if (awaits_compensation_state_ && (line.starts_with(kEnabled) || line.starts_with(kDisabled)))
    return on_compensation_state(line);
  if (constant_ >= 0) return on_constant(line);
  if (awaits_resume_ && (resembles(line, kBusy) || resembles(line, kReady)))
    return write_line(kStatus);  // asks again
  if (resembles_awaited_reply(line)) return stop_for(kDamagedReply);
  if (line.find_first_not_of("\r\n") != std::string::npos)
    log("unknown response to parser - " + line.substr(0, line.find_first_of("\r\n")));
}

// Its command would stay unanswered for ever, and after an error so would all that follow.
bool BrandLink::resembles_awaited_reply(std::string_view line) const {
  if (resembles(line, kError) || line.find(kError) != std::string_view::npos)
    return !idle_ || !unanswered_.empty();
  if (awaits_compensation_state_ && (resembles(line, kEnabled) || resembles(line, kDisabled)))
    return true;
  return !unanswered_.empty() && resembles(line, unanswered_.front().expected);
}

void BrandLink::on_done(const std::string&) {
  const auto sent = count_reply("%");
  if (sent && sent->kind == kScan) set_jog_box_event(kScanDone);
}

bool BrandLink::command_in(int slot, RingSlot& command) const {
  return GetAbsolute(command, slot) == 0;
}

void BrandLink::on_touch(const std::string& line) {
  if (line_scanning()) {
    if (read_position(line, ReplyLayout::kHandTouch, nullptr)) take_hand_hit();
    return;
  }
  const auto sent = count_reply("POIN");
  RingSlot command;
  if (!sent || !command_in(sent->slot, command)) return log("a touch that no command has made");
  if (read_position(line, ReplyLayout::kTouch, &command))
    hit_is_kept(store_touch(position_, command), &command);
}

void BrandLink::on_position(const std::string& line) {
  const auto sent = count_reply("POS ");
  RingSlot command;
  const bool asked = sent && command_in(sent->slot, command);
  if (!read_position(line, ReplyLayout::kPosition, asked ? &command : nullptr)) return;
  if (sent && sent->kind == kPlaceInPause) return take_place_in_pause();
  if (sent && sent->kind == kReadPosition) return send(kAnswerPosition, position_);
  if (scanning_) return take_scan_contact();
  if (wanted_position_) send(wanted_position_, position_);
  wanted_position_ = 0;
}

void BrandLink::on_move_values(const std::string& line) {
  const auto sent = count_reply("MOVA");
  RingSlot command;
  const bool asked = sent && command_in(sent->slot, command);
  if (!asked || !read_position(line, ReplyLayout::kMove, &command)) return;
  send(sent->kind == kReadTablePosition ? kAnswerPosition : kAnswerMoveEnded, position_);
}

void BrandLink::on_done_button(const std::string&) {
  if (!unasked_wanted_) return;
  if (scanning_) {
    if (cv()->jog_box_event == 0) set_jog_box_event(kScanDone);
  } else if (send_dones_) {
    wanted_position_ = kAnswerDoneButton;
    queue_position_query();
  }
}

void BrandLink::on_print_button(const std::string& line) {
  if (!unasked_wanted_ || print_mode_ == PrintMode::kNone) return;
  if (print_mode_ == PrintMode::kScan) {
    if (cv()->jog_box_event == 0)
      set_jog_box_event(17);
    else if (cv()->jog_box_event == 33)
      set_jog_box_event(18);
    return;
  }
  if (!read_position(line, ReplyLayout::kPosition, nullptr)) return;
  if (print_mode_ == PrintMode::kPosition)
    send(kAnswerPrintButton, position_);
  else
    take_hand_hit();
}

void BrandLink::on_hand_touch(const std::string& line) {
  if (unasked_wanted_ && send_hits_ && read_position(line, ReplyLayout::kHandTouch, nullptr))
    take_hand_hit();
}

void BrandLink::on_switch_word(const std::string& line) {
  const bool capable = tells_fly_capability(line);
  log(capable ? "Controller is Fly Capable" : "Controller is Not Fly Capable");
  send(capable ? kAnswerFlyCapable : kAnswerNotFlyCapable);
}

// Positions

bool BrandLink::read_position(const std::string& line, ReplyLayout layout,
                              const RingSlot* command) {
  if (!read_reply(line, layout, has_wrist_, last_reading_)) {
    errors_.write(line.substr(0, line.find_first_of("\r\n")));
    const bool only_shown =
        command && command->tag == kReportPosition && !scanning_ && !wanted_position_;
    if (!only_shown) stop_for(kDamagedReply, command);
    return false;
  }
  last_reading_.reading.table_angle = table_angle(last_reading_.reading.table_angle);
  const double* offset = command ? command->tip_offset : cv()->tip.data.xyz;
  if (const int error = take_position(last_reading_.reading, offset)) {
    position_is_lost(error, command);
    return false;
  }
  take_direction(last_reading_.ijk, layout);
  show_position();
  cv()->wrist_off = last_reading_.wrist_off;
  return true;
}

// A program can't go on without it; a machine that is only jogged does.
void BrandLink::position_is_lost(int error, const RingSlot* command) {
  const bool of_a_touch = command && command->tag == kProbe;
  if (unanswered_.empty() && !of_a_touch)
    PutJumpError(error);
  else if (!cv()->jump_error)
    stop_for(error, command);
}

bool BrandLink::hit_is_kept(int error, const RingSlot* command) {
  if (!error) return true;
  log("a touch could not be stored: " + std::to_string(error));
  position_is_lost(error, command);
  return false;
}

// Without a touch-trigger probe nothing measures a direction: it is the way the probe came.
void BrandLink::take_direction(const double measured[3], ReplyLayout layout) {
  const bool has_probe = cv()->tip.data.probetype != 0;
  if (layout == ReplyLayout::kTouch || layout == ReplyLayout::kMove) {
    direction_length_ = 1;
  } else if (layout == ReplyLayout::kHandTouch && has_probe) {
    double direction[3];
    direction_length_ = 0;
    if (m_normvect(measured, direction, &direction_length_)) return;
    table_.direction_to_part(direction);
    for (int i = 0; i < 3; ++i) position_.ijk[i] = -direction[i];
    return;
  } else {
    double way[3];
    bool stands_still = !has_probe;
    for (int i = 0; i < 3; ++i) {
      way[i] = position_.xyz[i] - direction_from_[i];
      stands_still &= std::abs(way[i]) < kStandsStill;
    }
    if (stands_still) return;
    if (m_normvect(way, way, &direction_length_)) direction_length_ = 0;
    if (direction_length_ > 0) std::copy_n(way, 3, position_.ijk);
  }
  std::copy_n(position_.xyz, 3, direction_from_);
}

void BrandLink::take_scan_contact() {
  if (cv()->jog_box_event == 34)
    set_jog_box_event(0);
  else if (cv()->jog_box_event != 0)
    return;
  if (direction_length_ > 0 && scan_filter_.AddScanPoint(position_.xyz))
    hit_is_kept(store_hand_hit(position_, 0));
}

void BrandLink::take_hand_hit() {
  if (direction_length_ <= 0) return;
  RingSlot command;
  const int16_t selector = command_in(last_slot_, command) ? command.diameter_selector : 0;
  if (hit_is_kept(store_hand_hit(position_, selector))) send(kAnswerHit, position_);
}

// Errors

void BrandLink::on_error(const std::string& line) {
  errors_.write(line.substr(0, line.find_first_of("\r\n")));
  const bool emergency = line.find("E-Stop") != std::string::npos;
  if (idle_ && !emergency && unanswered_.empty()) return;  // nobody waits for anything
  if (line.find("TR_PRB01") != std::string::npos) return take_touch_by_hand(line);
  if (awaits_resume_ && line.size() <= kShortErrorLine) {
    write_line(kHold);
    pause_ms(settle_ms);
    awaits_resume_ = false;
    if (!unanswered_.empty()) send_again_after(unanswered_.front());
    write_line(kClearErrors);
    return write_line(kStatus);
  }
  give_up(line, false);
}

LinkProcess::PopupReply BrandLink::read_for_popup(const std::string& line) const {
  if (line.starts_with("POIN") || line.starts_with("\x8fOPO")) return PopupReply::kPoint;
  return line.starts_with("POS ") ? PopupReply::kNothing : PopupReply::kEnd;
}

void BrandLink::take_touch_by_hand(const std::string& line) {
  const auto touch = std::find_if(unanswered_.begin(), unanswered_.end(),
                                  [](const Sent& s) { return s.expected == "POIN"; });
  if (touch == unanswered_.end()) {
    log("Error command wasn't a measure");
    return give_up(line, true);
  }
  const Sent missed = *touch;
  write_line(kHold);
  pause_ms(settle_ms);
  write_line(kClearErrors);
  std::string taken;
  if (!ask_for_touch(brand_error(line, true).text, taken)) return give_up(line, true);

  on_touch(taken);
  send_again_after(missed);
  write_line(kStatus);
}

// Program line of the oldest command in work that has one; the link's own commands have none.
int32_t BrandLink::line_in_work() const {
  RingSlot command;
  for (const Sent& sent : unanswered_)
    if (command_in(sent.slot, command) && command.line >= 0) return command.line;
  return -1;
}

void BrandLink::give_up(const std::string& line, bool no_touch) {
  write_at_once(kClearErrors);
  write_line(kStatus);
  report(brand_error(line, no_touch), line_in_work());
}

// The controller knows of no error, and would go on with what it was sent. The command to blame may
// have been answered: without one it is what the machine is at.
void BrandLink::stop_for(int servo_error, const RingSlot* command) {
  const int32_t program_line = command ? command->line : line_in_work();
  if (command && command->command) show_work(command->command);
  drop_all_commands();
  BrandError error{servo_error, {}};
  GetServoErrorText(servo_error, error.text);
  report(error, program_line);
}

void BrandLink::report_blocked_line() { stop_for(kLineBlocked); }

void BrandLink::report(const BrandError& error, int32_t program_line) {
  errors_.write(error.text);
  forget_unanswered();
  held_ = comes_to_rest_ = wants_on_ = awaits_resume_ = false;
  pause_.forget();
  ResetAll();
  PutJumpError(error.jump_error);
  send(kAnswerServoError, ServoErrorRecord{program_line, {error.text}});
}

void BrandLink::purge() {
  write_at_once(kHold);
  scanning_ = false;
}

void BrandLink::drop_all_commands() {
  purge();
  pause_ms(settle_ms);
  drop_replies();
  forget_unanswered();
  wanted_position_ = 0;
  for (const std::string_view byte : {kHold, kClearErrors, kReset, kStatus}) write_at_once(byte);
}

void BrandLink::full_reset() {
  drop_all_commands();
  cv()->kill_request = 0;
  wait_for_purge_ = held_ = comes_to_rest_ = wants_on_ = awaits_resume_ = false;
  pause_.forget();
  ResetAll();
  PutJumpError(1);
  send(kAnswerPurged);
}

// The controller's constants, which the measuring program reads from a file

void BrandLink::start_constants() {
  constants_file_.clear();
  constant_ = 0;
  ask_for_constant();
}

void BrandLink::ask_for_constant() {
  constant_lines_ = 0;
  constant_text_.clear();
  queue_own(std::string(kConstants[constant_].command) + " \r\n", kAskConstant);
}

void BrandLink::on_constant(const std::string& line) {
  const ConstantRow& row = kConstants[constant_];
  if (constant_lines_ == 0 && !line.starts_with(row.keyword))
    return log("unknown response to parser - " + line.substr(0, line.find_first_of("\r\n")));
  std::string text = line.substr(0, line.find_first_of("\r\n"));
  std::replace(text.begin(), text.end(), ',', ' ');
  constant_text_ += text;
  if (++constant_lines_ < row.lines) {
    constant_text_ += ' ';
    return;
  }
  std::string values = constant_text_.substr(std::min(kConstantTextAt, constant_text_.size()));
  // They are known by their places, so one that is missing would shift all the others.
  if (count_constants(values) != row.values) {
    errors_.write(constant_text_);
    constant_ = -1;
    return stop_for(kDamagedReply);
  }
  for (std::size_t at = 0; (at = values.find("    ", at)) != std::string::npos; at += 2)
    values.erase(at, 2);
  constants_file_ += std::string(row.comment) + "\n" + values + "\n";
  count_reply("");
  if (++constant_ < static_cast<int>(std::size(kConstants))) return ask_for_constant();

  constant_ = -1;
  if (replace_file(kConstantsFile, constants_file_)) return log("the constants can't be written");
  constants_read_ = true;
  send(kAnswerConstants);
  awaits_compensation_state_ = true;
  queue_own("SHOW GEO \r\n", kAskConstant);
}

void BrandLink::on_compensation_state(const std::string& line) {
  awaits_compensation_state_ = false;
  // A link process that was killed has left it off.
  if (line.starts_with(kEnabled)) cv()->controller_corrected = 1;
  count_reply("");
}

}  // namespace qt7::ctl
