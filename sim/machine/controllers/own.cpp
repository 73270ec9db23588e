#include "sim/machine/controllers/own.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "qt7/foundation/text/format_text.h"
#include "sim/machine/part/words.h"

namespace qt7::sim {
namespace {

constexpr char kXon = 17, kXoff = 19, kEscape = 27;
constexpr std::size_t kFullQueue = 20, kRoomAgain = 10;
constexpr int kTouchTag = 33;
constexpr int32_t kFirstProfile = 0x30;
enum ProfileKind { kHoming = 5, kArc = 6, kLongArc = 7, kOffThePart = 0x20 };
constexpr int32_t kIgnoresProbe = 0x10;  // R of a profile; a probe is seated anew by such moves
constexpr double kReportUnit_s = 0.01, kReportOfMove_s = 0.05;

enum ErrorBit : uint32_t { kDeflected = 1, kStalled = 2, kFoundNothing = 4, kFirstGroup = 0x100 };
enum ServoError {
  kEmergency = 21,
  kDrivesAreOff = 22,
  kHomeFirst = 128,
  kRefused = 129,
  kUnexpected = 192,
  kIsNotHomed = 213,
  kProbeHangs = 265,
};
constexpr std::pair<Ending, int> kFailures[] = {{Ending::kCollided, kUnexpected},
                                                {Ending::kDeflected, kUnexpected},
                                                {Ending::kEmergencyStop, kEmergency},
                                                {Ending::kDrivesOff, kDrivesAreOff},
                                                {Ending::kNotHomed, kHomeFirst}};

std::string field(char letter, double value) {
  const auto whole = static_cast<uint32_t>(std::llround(value));
  return whole ? format_text("%c%X", letter, whole) : std::string(1, letter);
}

}  // namespace

// The line

void OwnController::take(char byte, double now) {
  if (byte == kXon || byte == kXoff) {
    host_stopped_ = byte == kXoff;
    say("", now);
  } else if (byte == '\n') {
    take_line(std::exchange(text_, ""), now);
  } else if (byte == kEscape || static_cast<unsigned char>(byte) >= ' ') {
    text_ += byte;
  }
}

void OwnController::say(const std::string& text, double now) {
  unsent_ += text;
  if (!host_stopped_ && !unsent_.empty()) send(std::exchange(unsent_, ""), now);
}

void OwnController::answer(int32_t number, const std::string& fields, double now) {
  say(format_text("N%X", number) + fields + "\r\n", now);
}

// The debugger only shows its prompt, until it is left.
void OwnController::take_line(const std::string& text, double now) {
  if (text == kEscape + std::string("DEBUG")) debugging_ = true;
  if (text == "EXIT") debugging_ = false;
  if (debugging_) return say("\r\n.", now);
  const std::optional<OwnLine> line = OwnLine::read(text);
  if (!line) return;
  if (line->has('m'))
    obey_at_once(*line, now);
  else
    waiting_.push_back(*line);
  begin_next(now);
}

void OwnController::obey_at_once(const OwnLine& line, double now) {
  switch (line['m']) {
    case 0x40:
      machine_.hold(now);
      break;
    case 0x41:
      machine_.go_on(now);
      break;
    case 0x42:
      machine_.stop(now);
      running_.reset();
      waiting_.clear();
      stalled_ = false;
      break;
    case 0x95:
      errors_.reset();
      break;
    case 0x98:
      machine_.set_emergency_stop(false, now);
      machine_.switch_drives(true);
      break;
    case 0x99:
      machine_.switch_drives(false);
      if (running_) fail(kDrivesAreOff, now);
      break;
  }
  answer(line.number(), status(line['m'], now).value_or(""), now);
}

void OwnController::begin_next(double now) {
  while (!waiting_.empty() && !running_ && !stalled_) {
    const OwnLine line = std::move(waiting_.front());
    waiting_.pop_front();
    begin(line, now);
  }
  if (braking_ ? waiting_.size() <= kRoomAgain : waiting_.size() >= kFullQueue) {
    braking_ = !braking_;
    send(std::string(1, braking_ ? kXoff : kXon), now);
  }
}

void OwnController::begin(const OwnLine& line, double now) {
  const bool moves = line.has('G') && !line.has('S');
  running_ = line;
  count_command(moves && line.tag() == kTouchTag);
  if (stalled_) return;
  if (fail_next_) return fail(*std::exchange(fail_next_, std::nullopt), now);
  if (moves) return begin_move(line, now);
  if (line.has('S'))
    set_register(line, now);
  else
    obey(line, now);
  running_.reset();
}

// Questions and settings

void OwnController::obey(const OwnLine& line, double now) {
  std::string fields;
  switch (const int32_t command = line['M']) {
    case 0x50:
    case 0x58:
      fields = position(machine_.pose(now));
      break;
    case 0x54:
      hand_number_ = line.number();
      return;
    case 0x55:
      hand_number_.reset();
      break;
    case 0x5A:
      done_number_ = line.number();
      return;
    case 0x60:
    case 0x62:
      machine_.switch_probe(command == 0x62);
      break;
    case 0x70:
      fields = hex_field('i', machine_.rack().inputs());
      break;
    case 0x71:
      fields = hex_field('o', machine_.rack().outputs());
      break;
    case 0x72:
      machine_.rack().set_outputs(line.bytes('o'));
      break;
    default:
      if (!status(command, now)) return fail(kRefused, now);
      fields = *status(command, now);
  }
  answer(line.number(), fields, now);
}

// Gains, limits and the like are taken without effect.
void OwnController::set_register(const OwnLine& line, double now) {
  constexpr int32_t kReportRate = 0x20, kAutomatic = 0x23;
  const int32_t number = line['S'];
  if (line.has('G')) profiles_[number] = {line['G'], line['Q'], line['V'], line['R']};
  if (number == kAutomatic) rests_on_part_ = false;  // it lifts the probe off by itself
  if (number == kReportRate) {
    report_number_ = line.number();
    report_period_s_ = std::max(line['L'], 0) * kReportUnit_s;
    next_report_ = report_period_s_ > 0 ? now + report_period_s_ : kNever;
  }
  // The host reads every line of that tag as a position.
  answer(line.number(), line.tag() == 1 ? position(machine_.pose(now)) : "", now);
}

std::optional<std::string> OwnController::status(int32_t command, double now) const {
  constexpr int32_t kWord = 0x80, kOfGroup[kGroups] = {0x81, 0x83, 0x84, 0x85, 0x86};
  if (command == kWord) return field('H', error_word(now));
  const auto group = std::ranges::find(kOfGroup, command);
  if (group == std::end(kOfGroup)) return std::nullopt;
  const uint64_t bits = errors_of(static_cast<int>(group - kOfGroup));
  return bits ? format_text("H%lX", bits) : "H";
}

uint64_t OwnController::errors_of(int group) const {
  auto errors = errors_;
  if (machine_.emergency_stop()) errors.set(kEmergency);
  if (!machine_.homed()) errors.set(kIsNotHomed);
  return (errors >> group * kGroupSize & decltype(errors)(~0ULL)).to_ullong();
}

uint32_t OwnController::error_word(double now) const {
  uint32_t word = rests_on_part_ || hangs_ > 0 || machine_.probe_deflected(now) ? +kDeflected : 0;
  for (int group = 0; group < kGroups; ++group)
    if (errors_of(group)) word |= kFirstGroup << group;
  return word;
}

std::string OwnController::position(const Pose& pose) const {
  constexpr double kUnitVector = 0x4000;
  std::string text;
  for (int i = 0; i < 3; ++i) text += field("XYZ"[i], pose.at[i] * kCountsPerMm);
  text += field('W', pose.table_deg * kCountsPerDegree);
  for (int i = 0; i < 3; ++i)
    text += field("IJK"[i], std::lround(direction_[i] * kUnitVector) & 0xFFFF);
  return text + field('u', pose.a_deg * 10) + field('v', pose.b_deg * 10);
}

void OwnController::alarm(double now) {
  answer(report_number_, position(machine_.pose(now)), now);
  const bool under_way = machine_.moving() && !machine_.held();
  next_report_ = now + (under_way ? std::min(report_period_s_, kReportOfMove_s) : report_period_s_);
}

void OwnController::report_soon(double now) {
  if (report_period_s_ > 0) next_report_ = std::min(next_report_, now + kReportOfMove_s);
}

// Moves

void OwnController::begin_move(const OwnLine& line, double now) {
  const auto kept = profiles_.find(kFirstProfile + line['G']);
  const Profile profile =
      kept != profiles_.end() ? kept->second : Profile{line['G'], line['Q'], line['V'], line['R']};
  const Pose from = start_ = machine_.pose(now);
  went_back_ = false;
  Move move{line.tag() == kTouchTag ? Move::kSearch : Move::kTravel, from};
  for (int i = 0; i < 3; ++i)
    if (line.has("XYZ"[i])) move.to.at[i] = line["XYZ"[i]] / kCountsPerMm;
  if (line.has('W')) move.to.table_deg = line['W'] / kCountsPerDegree;
  if (line.has('u')) move.to.a_deg = line['u'] / 10.0;
  if (line.has('v')) move.to.b_deg = line['v'] / 10.0;
  if (profile.speed > 0) move.speed = profile.speed / kCountsPerMm;
  if (profile.acceleration > 0) move.acceleration = profile.acceleration / kCountsPerMm;
  if (profile.kind == kHoming) move.kind = Move::kHoming;
  if (profile.kind == kArc || profile.kind == kLongArc)
    move.centre = 1 / kCountsPerMm * Vec3(line['I'], line['J'], line['K']);
  move.long_way = profile.kind == kLongArc;
  presses_ = profile.kind == kOffThePart && profile.rest == kIgnoresProbe;
  if (profile.kind == 0 && profile.rest == kIgnoresProbe) move.kind = Move::kBack;
  if (length(move.to.at - from.at) > 0) direction_ = unit(move.to.at - from.at);
  if (ball_) machine_.assume_ball(ball_());
  machine_.begin(move, now);
  report_soon(now);
}

void OwnController::move_ended(Ending ending, double now) {
  if (ending == Ending::kMissed) {  // it goes back before it says so
    went_back_ = true;
    return machine_.begin({Move::kBack, start_}, now);
  }
  if (presses_ && ending == Ending::kCollided) {
    hangs_ = std::max(hangs_ - 1, 0);
    ending = Ending::kArrived;
  }
  if (ending == Ending::kCollided || ending == Ending::kDeflected) rests_on_part_ = true;
  for (const auto& [failure, error] : kFailures)
    if (failure == ending) return fail(error, now);
  if (ending == Ending::kArrived && hangs_ > 0 && !presses_ && machine_.probe_on())
    return fail(kProbeHangs, now);

  const int32_t number = std::exchange(running_, std::nullopt)->number();
  if (went_back_) {
    stalled_ = true;
    return answer(number, field('H', kFoundNothing), now);
  }
  if (ending == Ending::kTouched) hangs_ = std::exchange(hangs_after_touch_, 0);
  answer(number, ending == Ending::kTouched ? position(machine_.pose(now)) : "", now);
  begin_next(now);
}

// People and accidents

void OwnController::fail(int error, double now) {
  const int32_t number = running_ ? running_->number() : 0;
  errors_.set(error);
  stalled_ = true;
  machine_.stop(now);
  running_.reset();
  say(format_text("n%X", number) + field('H', error_word(now) | kStalled) + "\r\n", now);
}

void OwnController::report(const Happening& happening, double now) {
  switch (happening.kind) {
    case Happening::kHandTouch:
      direction_ = -happening.away;
      if (hand_number_) answer(*hand_number_, position(happening.pose), now);
      return;
    case Happening::kLedByHand:
      direction_ = -happening.away;
      return;
    case Happening::kPrintButton:
      return answer(0, position(happening.pose), now);
    case Happening::kDoneButton:
      if (done_number_) answer(*done_number_, position(happening.pose), now);
      return;
    case Happening::kEmergencyStop:
      return fail(kEmergency, now);
    case Happening::kUnexpectedTouch:
      return fail(kUnexpected, now);
  }
}

bool OwnController::play_own(std::string_view event, double now) {
  const std::string_view word = take_word(event);
  const double number = number_of(trimmed(event)).value_or(-1);
  if (word == "touch" || word == "jog") {  // the machine's own words
    if (ball_) machine_.assume_ball(ball_());
    rests_on_part_ = false;
    hangs_ = 0;
    report_soon(now);
    return false;
  }
  if (word == "hang" && number >= 0)
    hangs_after_touch_ = static_cast<int>(std::min(number, 1e6));
  else if (word == "error" && number >= 0 && number < errors_.size())
    fail(static_cast<int>(number), now);
  else if (word == "fail")
    fail_next_ = kRefused;
  else
    return word == "grounded";  // it has no fly mode anyway
  return true;
}

}  // namespace qt7::sim
