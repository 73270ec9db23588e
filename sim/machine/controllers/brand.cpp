#include "sim/machine/controllers/brand.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "qt7/foundation/text/format_text.h"

namespace qt7::sim {
namespace {

constexpr char kStatus = 2, kClearErrors = 3, kReset = 14, kCancel = 25, kHold = 26;
constexpr const char* kButton = "\x8fP\x8f";
constexpr const char* kDone = "%";
constexpr std::string_view kOutputs = "??outwriteo";

// The second line begins with the table's value; its limits are the ends of its dead zone.
constexpr struct {
  const char *name, *first, *second;
  int dead_zone_end;
} kConstants[] = {
    {"VMAX", "300.0,250.0,200.0", "360.0,100.0,100.0", -1},
    {"MAXVECV", "40.0", nullptr, -1},
    {"MAX_ACCL", "1500.0,1200.0,1000.0", "360.0,100.0,100.0", -1},
    {"P_HWLIM", "1000.0,1200.0,800.0", ",180.0,105.0", 1},
    {"M_HWLIM", "-10.0,-10.0,-10.0", ",-180.0,0.0", 0},
};
constexpr int kConstantLines = 260;

constexpr const char *kDeflected = "Probe Head deflected",
                     *kInterrupted = "Movement Interupted by the probe",
                     *kEmergency = "E-Stop Push-Button Pressed", *kNoTrigger = "No probe trigger";
constexpr struct {
  Ending ending;
  const char *code, *text;
} kFailures[] = {
    {Ending::kMissed, "TR_PRB01", kNoTrigger},
    {Ending::kDeflected, "TR_PRB02", kDeflected},
    {Ending::kHangs, "TR_PRB02", kDeflected},
    {Ending::kCollided, "TR_PRB03", kInterrupted},
    {Ending::kEmergencyStop, "TR_ESTOP", kEmergency},
    {Ending::kDrivesOff, "TR_RELAY", "The drives are off"},
    {Ending::kNotHomed, "TR_HOM01", "The machine is not homed"},
};

// Fields that are words or empty count as 0.
Numbers values_of(std::string_view text) {
  std::vector<double> values;
  while (!text.empty()) {
    const std::string_view field = text.substr(0, text.find(','));
    values.push_back(number_of(trimmed(field)).value_or(0));
    text.remove_prefix(std::min(field.size() + 1, text.size()));
  }
  return Numbers(std::move(values));
}

// Two digits each, the last byte first.
Rack::Bytes bytes_of(std::string_view digits) {
  Rack::Bytes bytes{};
  for (std::size_t i = 0; i < bytes.size() && digits.size() >= 2; ++i, digits.remove_suffix(2))
    std::from_chars(digits.data() + digits.size() - 2, digits.data() + digits.size(), bytes[i], 16);
  return bytes;
}

std::string coordinates(const Pose& pose) {
  return format_text("%.4f,%.4f,%.4f,%.4f", pose.at[0], pose.at[1], pose.at[2], pose.table_deg);
}

std::string wrist_angles(const Pose& pose) {
  return format_text(",%.2f,%.2f", pose.a_deg, pose.b_deg);
}

std::string measured_point(const Pose& pose, const Vec3& away) {
  return "POINT " + coordinates(pose) + format_text(",%.4f,%.4f,%.4f", away[0], away[1], away[2]);
}

}  // namespace

struct BrandController::CommandRow {
  std::string_view begins;
  std::size_t values;
  void (BrandController::*action)(const Command&, double);
  bool waits_while_held = false;
};
const BrandController::CommandRow BrandController::kCommands[] = {
    {"GETPOS", 0, &BrandController::tell_position},
    {"SHOW MOVABS", 0, &BrandController::tell_position, true},
    {"SHOW ", 0, &BrandController::show},
    {"ESTATUS", 0, &BrandController::tell_state},
    {"CMSWPF", 0, &BrandController::tell_state},
    {"MOVABS", 3, &BrandController::plan_move, true},
    {"PRBHTY", 3, &BrandController::plan_wrist, true},
    {"AUTZER", 0, &BrandController::plan_homing, true},
    {"PROBE", 7, &BrandController::plan_touch, true},
    {"SCAN", 0, &BrandController::plan_scan, true},
    {"", 0, &BrandController::set},
};

const BrandController::CommandRow* BrandController::row_of(std::string_view line) {
  return std::ranges::find_if(
      kCommands, [line](const CommandRow& row) { return line.starts_with(row.begins); });
}

BrandController::BrandController(Machine& machine, AimsDeep aims_deep)
    : Controller(machine), aims_deep_(aims_deep) {
  machine.correct_scales(true);
}

// The line

void BrandController::take(char byte, double now) {
  if (byte == '\n') {
    if (!line_.empty() && !in_error_) waiting_.push_back(line_);
    line_.clear();
    begin_next(now);
  } else if (static_cast<unsigned char>(byte) >= ' ') {
    line_ += byte;
  } else {
    take_control(byte, now);
  }
}

void BrandController::take_control(char byte, double now) {
  switch (byte) {
    case kStatus:
      machine_.go_on(now);
      send_line(machine_.moving() ? "BUSY" : "READY", now);
      begin_next(now);
      break;
    case kClearErrors:
      in_error_ = false;
      break;
    case kHold:  // what hasn't begun is dropped
      machine_.hold(now);
      waiting_.clear();
      break;
    case kReset:
    case kCancel:
      machine_.stop(now);
      legs_.clear();
      waiting_.clear();
      break;
  }
}

// Everything behind the failed command is dropped, until the error is cleared.
void BrandController::fail(std::string_view word, std::string_view code, std::string_view text,
                           double now) {
  std::string line = format_text("ERROR 01,%-8.8s,%-17.17s,%s", std::string(word).c_str(),
                                 std::string(code).c_str(), std::string(text).c_str());
  if (word.empty()) line = kButton + ("U" + line);  // no command is to blame
  in_error_ = true;
  machine_.stop(now);
  legs_.clear();
  waiting_.clear();
  send_line(line, now);
}

void BrandController::begin_next(double now) {
  while (!waiting_.empty() && (!machine_.moving() || machine_.held())) {
    if (machine_.held() && row_of(waiting_.front())->waits_while_held) return;
    const std::string line = std::move(waiting_.front());
    waiting_.pop_front();
    begin(line, now);
  }
}

void BrandController::begin(const std::string& line, double now) {
  count_command(line.starts_with("PROBE"));
  if (in_error_) return;
  std::string_view rest = line;
  const std::string word(take_word(rest));
  const Command command{word, std::string(rest), values_of(rest)};
  const CommandRow& row = *row_of(line);
  if (!fail_next_.empty()) return fail(word, "TR_ANY01", std::exchange(fail_next_, ""), now);
  if (command.values.size() < row.values) return fail(word, "TR_CMD02", "Values are missing", now);
  (this->*row.action)(command, now);
  if (legs_.empty() || machine_.moving()) return;
  word_ = word;
  machine_.begin(legs_.front().move, now);
}

// Questions and settings

void BrandController::tell_position(const Command& command, double now) {
  const Pose pose = machine_.pose(now);
  send_line(command.word == "GETPOS"
                ? "POS " + coordinates(pose) + ",0.0,0.0,0.0" + wrist_angles(pose)
                : "MOVABS " + coordinates(pose) + wrist_angles(pose),
            now);
}

void BrandController::tell_state(const Command& command, double now) {
  if (command.word == "ESTATUS")
    send_line(machine_.drives_on() ? "ONLIN" : "ESTOP", now);
  else
    send_line(can_fly_ ? "CMSW 0,0,0,0,0,524288" : "CMSW 0,0,0,0,0,0", now);
}

void BrandController::show(const Command& command, double now) {
  const std::string& what = command.rest;
  for (const auto& constant : kConstants) {
    if (what != constant.name) continue;
    send_line(format_text("%-12s%s %s", constant.name, constant.name, constant.first), now);
    if (const int end = constant.dead_zone_end; end >= 0)
      send_line(format_text("%.1f%s", machine_.scene().dead_zone_deg[end], constant.second), now);
    else if (constant.second)
      send_line(constant.second, now);
    return;
  }
  if (what == "AUTZER")
    send_line(machine_.homed() ? "ENABLED" : "DISABLED", now);
  else if (what == "GEO")
    send_line(machine_.scene().scales_corrected ? "ENABLE GEO" : "DISABLE GEO", now);
  else if (what == "RELAYS")
    send_line(machine_.drives_on() ? "ENABLED" : "DISABLED", now);
  else if (what == "CONSTS,2")
    for (int i = 0; i < kConstantLines; ++i)
      send_line(format_text("PARAM_%03d   PARAM_%03d %d.0", i, i, i), now);
  else
    fail(command.word, "TR_CMD01", "Unknown command", now);
}

void BrandController::set(const Command& command, double now) {
  const auto& [word, rest, v] = command;
  if (word == "SET_PAR") {
    if (rest.starts_with("HAVE_PH9") || rest.starts_with("JSTK_SGN"))
      return send_line(rest.substr(0, rest.find(',')), now);
    if (rest.starts_with("VOLCOMP")) machine_.correct_scales(v[1] != 0);
  } else if (word == "ENABLE" || word == "DISABLE") {
    if (rest == "RELAYS") machine_.switch_drives(word == "ENABLE");
    if (rest == "GEO") machine_.correct_scales(word == "ENABLE");
  } else if (word == "PRBTYP") {
    machine_.switch_probe(rest != "NUL");
  } else if (word == "MOVPAR") {
    speed_ = v[0];
  } else if (word == "ACCEL") {
    acceleration_ = v[0];
  } else if (word == "PRBLPA") {
    touch_speed_ = v[0];
    approach_ = v[2];
  } else if (word == "PRBGPA") {
    search_ = v[0];
  } else if (word == "PRBPIN") {
    told_radius_ = v[12] / 2;
    machine_.assume_ball(v[12]);
  } else if (word == "MOVCTR") {
    centre_ = v.triple(0);
  } else if (word.starts_with("SCA")) {
    scan_[word] = command;
  } else if (word.starts_with(kOutputs)) {
    machine_.rack().set_outputs(bytes_of(std::string_view(word).substr(kOutputs.size())));
  } else if (word != "PRBRPT") {
    return fail(word, "TR_CMD01", "Unknown command", now);
  }
  send_line(kDone, now);
}

// Moves

Move BrandController::travel(const Vec3& to, double now) const {
  Move move{Move::kTravel, machine_.pose(now), speed_, acceleration_};
  move.to.at = to;
  return move;
}

// MOVABS X,Y,Z[,W[,A,B]]
void BrandController::plan_move(const Command& command, double now) {
  const Numbers& v = command.values;
  Move move = travel(v.triple(0), now);
  if (v.size() > 3) move.to.table_deg = v[3];
  if (v.size() > 5) move.to.a_deg = v[4], move.to.b_deg = v[5];
  legs_ = {{move, kDone}};
}

// PRBHTY PH9,A,B
void BrandController::plan_wrist(const Command& command, double now) {
  Move move = travel(machine_.pose(now).at, now);
  move.to.a_deg = command.values[1];
  move.to.b_deg = command.values[2];
  legs_ = {{move, kDone}};
}

// It isn't answered: "SHOW AUTZER" tells how it went.
void BrandController::plan_homing(const Command&, double) { legs_ = {{{.kind = Move::kHoming}}}; }

// It begins a ball's radius and the approach distance before the surface.
void BrandController::plan_search(const Vec3& surface, const Vec3& away, double now) {
  search_start_ = surface + (told_radius_ + approach_) * away;
  Move search = travel(surface - search_ * away, now);
  search.kind = Move::kSearch;
  search.speed = touch_speed_;
  search.expected = surface + told_radius_ * away;
  legs_ = {{travel(search_start_, now)}, {search}};
}

// PROBE X,Y,Z,W,I,J,K with the direction away from the part
void BrandController::plan_touch(const Command& command, double now) {
  const Vec3 away = unit(command.values.triple(4));
  plan_search(command.values.triple(0), away, now);
  if (!machine_.scene().has_part() && aims_deep_ && aims_deep_(command.word + ' ' + command.rest)) {
    Vec3& expected = *legs_.back().move.expected;
    expected = expected + told_radius_ * away;
  }
  Move& approach = legs_.front().move;
  approach.long_way = command.word == "PROBECB";
  if (approach.long_way || command.word == "PROBECA") approach.centre = centre_;
  if (command.word != "PROBENR") legs_.push_back({travel(search_start_, now)});
}

// The first touch, within the scan's plane. What follows depends on where that is.
void BrandController::plan_scan(const Command& command, double now) {
  const Numbers &start = scan_["SCASTA"].values, &plane = scan_["SCADAT"].values;
  const Vec3 normal = unit(plane.triple(4)), given = start.triple(4);
  const Vec3 away = given - dot(given, normal) * normal;
  if (length(away) < D_EN03 || length(normal) == 0 || scan_["SCADIR"].values.size() < 3 ||
      scan_["SCASTO"].values.size() < 7 || scan_["SCAPAR"].values[2] <= 0)
    return fail(command.word, "TR_SCN01", "Scan is not defined", now);
  const Vec3 surface = start.triple(0) - dot(start.triple(0) - plane.triple(1), normal) * normal;
  plan_search(surface, unit(away), now);
}

// A probe that scans stays on the surface at the end; one that steps leaves it.
void BrandController::follow_scan(double now) {
  const Command &settings = scan_["SCAPAR"], &end = scan_["SCASTO"];
  ScanOrder order{scan_["SCADAT"].values.triple(4),
                  scan_["SCADIR"].values.triple(0),
                  end.values.triple(1),
                  std::nullopt,
                  end.values[7],
                  settings.values[2]};
  if (end.rest.starts_with("PLA")) order.end_normal = end.values.triple(4);
  const Pose touching = machine_.pose(now);
  const Scan scan =
      follow_surface(machine_.scene(), touching, unit(search_start_ - touching.at), order);
  for (const ScanPoint& point : scan.points) {
    Move move = travel(point.at, now);
    move.kind = Move::kOnSurface;
    move.speed = settings.values[1];
    legs_.push_back({move, measured_point(move.to, point.normal)});
  }
  const ScanPoint& last = scan.points.back();
  const double back = settings.rest.ends_with("SCA") ? 0 : approach_;
  legs_.push_back({travel(last.at + back * last.normal, now), kDone, !scan.reaches_end});
}

void BrandController::move_ended(Ending ending, double now) {
  const Leg leg = std::move(legs_.front());
  legs_.pop_front();
  if (ending == Ending::kMissed) {  // it goes back before it complains
    legs_ = {{travel(search_start_, now), "", true}};
    legs_.front().move.kind = Move::kBack;
    return machine_.begin(legs_.front().move, now);
  }
  if (leg.ends_in_miss && ending == Ending::kArrived) ending = Ending::kMissed;
  if (ending == Ending::kCollided && word_.starts_with("PROBE")) ending = Ending::kDeflected;
  for (const auto& failure : kFailures)
    if (failure.ending == ending)
      return fail(ending == Ending::kHangs ? "RESEAT" : word_, failure.code, failure.text, now);

  if (!leg.reply.empty()) send_line(leg.reply, now);
  if (ending == Ending::kTouched && word_ == "SCAN")
    follow_scan(now);
  else if (ending == Ending::kTouched)
    send_line("POINT " + coordinates(machine_.pose(now)), now);
  if (legs_.empty())
    begin_next(now);
  else
    machine_.begin(legs_.front().move, now);
}

// People and accidents

void BrandController::report(const Happening& happening, double now) {
  const std::string word = happening.stopped_move ? word_ : "";
  switch (happening.kind) {
    case Happening::kHandTouch:
      return send_line("\x8fO" + measured_point(happening.pose, happening.away), now);
    case Happening::kLedByHand:
      return;
    case Happening::kPrintButton:
      return send_line("\x8fzPOS " + coordinates(happening.pose), now);
    case Happening::kDoneButton:
      return send(kButton + std::string("M"), now);
    case Happening::kEmergencyStop:
      return fail(word, "TR_ESTOP", kEmergency, now);
    case Happening::kUnexpectedTouch:
      return fail(word, "TR_PRB03", kInterrupted, now);
  }
}

bool BrandController::play_own(std::string_view event, double) {
  if (take_if(event, "fail"))
    fail_next_ = event;
  else if (event == "grounded")
    can_fly_ = false;
  else
    return false;
  return true;
}

}  // namespace qt7::sim
