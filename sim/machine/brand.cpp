#include "sim/machine/brand.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include <utility>

#include "qt7/foundation/format_text.h"

namespace qt7::sim {
namespace {

constexpr char kStatus = 2, kClearErrors = 3, kXon = 17, kXoff = 19, kCancel = 25, kHold = 26;
constexpr double kNever = std::numeric_limits<double>::infinity();
constexpr double kPretravel = 1e-3;  // so far the ball gives way before the probe notices
constexpr const char* kButton = "\x8fP\x8f";

struct Constant {
  const char* name;
  const char* first;  // three values
  const char* second;
};
constexpr Constant kConstants[] = {
    {"VMAX", "300.0,250.0,200.0", "360.0,100.0,100.0"},
    {"MAXVECV", "40.0", nullptr},
    {"MAX_ACCL", "1500.0,1200.0,1000.0", "360.0,100.0,100.0"},
    {"P_HWLIM", "1000.0,1200.0,800.0", "360.0,180.0,105.0"},
    {"M_HWLIM", "-10.0,-10.0,-10.0", "0.0,-180.0,0.0"},
};
constexpr int kConstantLines = 260;

std::vector<double> values_of(std::string_view text) {
  std::vector<double> values;
  std::istringstream fields{std::string(text)};
  for (std::string field; std::getline(fields, field, ',');) {
    std::istringstream number(field);
    double value = 0;
    number >> value;
    values.push_back(value);
  }
  return values;
}

double value_at(const std::vector<double>& values, std::size_t i) {
  return i < values.size() ? values[i] : 0;
}

double length_of(const std::vector<Vec3>& way) {
  double sum = 0;
  for (std::size_t i = 1; i < way.size(); ++i) sum += length(way[i] - way[i - 1]);
  return sum;
}

// The point that far along a way, and the points before it that are still ahead.
Vec3 along(const std::vector<Vec3>& way, double distance) {
  for (std::size_t i = 1; i < way.size(); ++i) {
    const double step = length(way[i] - way[i - 1]);
    if (distance <= step && step > 0) return way[i - 1] + (distance / step) * (way[i] - way[i - 1]);
    distance -= step;
  }
  return way.back();
}

}  // namespace

// The line

void BrandController::say_raw(const std::string& text, double now) {
  if (!silent_) replies_.push_back({now + machine_.reply_delay, text});
}

std::string BrandController::take_output(double now) {
  std::string output;
  while (!replies_.empty() && replies_.front().due <= now) {
    output += replies_.front().text;
    replies_.pop_front();
  }
  return output;
}

std::string BrandController::coordinates(const Vec3& at) const {
  return format_text("%.4f,%.4f,%.4f,%.4f", at[0], at[1], at[2], w_);
}

// Everything behind the failed command is dropped, until the error is cleared.
void BrandController::fail(std::string_view word, std::string_view code, std::string_view text,
                           double now) {
  std::string line = format_text("ERROR 01,%-8.8s,%-17.17s,%s", std::string(word).c_str(),
                                 std::string(code).c_str(), std::string(text).c_str());
  if (word.empty()) line = kButton + ("U" + line);  // no command is to blame
  in_error_ = true;
  waiting_.clear();
  say(line, now);
}

void BrandController::receive(std::string_view bytes, double now) {
  advance(now);
  for (const char byte : bytes) {
    if (byte == '\n') {
      if (!line_.empty() && !in_error_) waiting_.push_back(line_);
      line_.clear();
      begin_next(now);
    } else if (static_cast<unsigned char>(byte) >= ' ') {
      line_ += byte;
    } else if (byte != '\r' && byte != kXon && byte != kXoff) {
      take_control(byte, now);
    }
  }
}

void BrandController::take_control(char byte, double now) {
  switch (byte) {
    case kStatus:
      if (held_ && moving_) motion_.leg_begun += now - hold_begun_;
      held_ = false;
      say(moving_ ? "BUSY" : "READY", now);
      begin_next(now);
      break;
    case kClearErrors:
      in_error_ = false;
      break;
    case kHold:  // what hasn't begun is dropped
      if (!held_) hold_begun_ = now;
      held_ = true;
      waiting_.clear();
      break;
    case kCancel:
      stop_here(now);
      waiting_.clear();
      break;
  }
}

// Moves

double BrandController::next_due() const {
  double due = replies_.empty() ? kNever : replies_.front().due;
  if (moving_ && !held_) due = std::min(due, motion_.leg_begun + duration(motion_.legs.front()));
  return due;
}

void BrandController::advance(double now) {
  while (moving_ && !held_) {
    const double end = motion_.leg_begun + duration(motion_.legs.front());
    if (end > now || !finish_leg(end)) break;
    if (!motion_.legs.empty()) continue;
    moving_ = false;
    if (!motion_.reply.empty()) say(motion_.reply, end);
    begin_next(end);
  }
}

double BrandController::duration(const Leg& leg) const {
  if (!machine_.real_speed) return 0;
  const double way = leg.length, speed = std::max(leg.speed, 0.001);
  const double ramps = speed * speed / acceleration_;
  return way >= ramps ? way / speed + speed / acceleration_ : 2 * std::sqrt(way / acceleration_);
}

Vec3 BrandController::place(double now) const {
  if (!moving_) return at_;
  const Leg& leg = motion_.legs.front();
  const double whole = duration(leg), passed = (held_ ? hold_begun_ : now) - motion_.leg_begun;
  return along(leg.way, leg.length * (whole > 0 ? std::clamp(passed / whole, 0., 1.) : 1));
}

void BrandController::stop_here(double now) {
  at_ = place(now);
  moving_ = false;
}

void BrandController::start(Motion motion, double now) {
  if (emergency_ || !relays_)
    return fail(motion.word, emergency_ ? "TR_ESTOP" : "TR_RELAY",
                emergency_ ? "E-Stop Push-Button Pressed" : "The drives are off", now);
  motion_ = std::move(motion);
  moving_ = true;
  begin_leg(now);
  advance(now);
}

double BrandController::way_to_touch(const Vec3& from, const Vec3& direction, double longest,
                                     bool is_search) const {
  if (machine_.any_part) return is_search ? approach_ : -1;
  return part_.way_to_touch(from, direction, longest, probe_radius_);
}

void BrandController::begin_leg(double now) {
  motion_.leg_begun = now;
  Leg& leg = motion_.legs.front();
  leg.length = length_of(leg.way);
  if (!leg.is_search || !machine_.real_speed) return;
  const double way = way_to_touch(leg.way[0] + machine_.tip_offset,
                                  (1 / leg.length) * (leg.way[1] - leg.way[0]), leg.length, true);
  if (way >= 0 && probe_on_ && !miss_next_) leg.length = way;
}

// Where the part is in the way, the machine stops and complains.
bool BrandController::finish_leg(double now) {
  const Leg leg = motion_.legs.front();
  motion_.legs.pop_front();
  for (std::size_t i = 1; i < leg.way.size(); ++i) {
    const Vec3 from = leg.way[i - 1] + machine_.tip_offset;
    Vec3 direction = leg.way[i] - leg.way[i - 1];
    const double way = length(direction);
    if (way < 1e-9) continue;
    direction = (1 / way) * direction;
    const bool leaves = part_.clearance(from, probe_radius_) <= kPretravel &&
                        dot(part_.normal_at(from), direction) >= 0;
    const double free = leaves || !probe_on_ || (leg.is_search && miss_next_)
                            ? -1
                            : way_to_touch(from, direction, way, leg.is_search);
    at_ = free < 0 ? leg.way[i] : leg.way[i - 1] + free * direction;
    if (free < 0) continue;
    if (leg.is_search) {
      say("POINT " + coordinates(at_), now);
      if (motion_.legs.empty()) return true;
      motion_.legs.front().way.front() = at_;
      begin_leg(now);
      return true;
    }
    moving_ = false;
    if (motion_.word.starts_with("PROBE"))
      fail(motion_.word, "TR_PRB02", "Probe Head deflected", now);
    else
      fail(motion_.word, "TR_PRB03", "Movement Interupted by the probe", now);
    return false;
  }
  if (leg.is_search) {
    miss_next_ = moving_ = false;
    at_ = leg.way.front();  // it goes back by itself
    fail(motion_.word, "TR_PRB01", "No probe trigger", now);
    return false;
  }
  if (!motion_.legs.empty())
    begin_leg(now);
  else if (!motion_.reply.empty())
    w_ = motion_.target_w, a_ = motion_.target_a, b_ = motion_.target_b;
  return true;
}

std::vector<Vec3> BrandController::arc(const Vec3& to, bool long_way) const {
  const Vec3 a = at_ - centre_, b = to - centre_;
  Vec3 axis = cross(a, b);
  const double ra = length(a), rb = length(b);
  if (length(axis) < 1e-6 || ra < 1e-6 || rb < 1e-6) return {at_, to};
  normalise(axis);
  double angle = std::acos(std::clamp(dot(a, b) / (ra * rb), -1., 1.));
  if (long_way) angle -= D_2PI;
  const Vec3 x = (1 / ra) * a, y = cross(axis, x);
  std::vector<Vec3> way = {at_};
  constexpr int kSteps = 48;
  for (int i = 1; i < kSteps; ++i) {
    const double part = double(i) / kSteps, radius = ra + part * (rb - ra);
    way.push_back(centre_ + radius * (std::cos(part * angle) * x + std::sin(part * angle) * y));
  }
  way.push_back(to);
  return way;
}

// MOVABS X,Y,Z[,W[,A,B]]
void BrandController::begin_move(const std::string& word, const Values& v, double now) {
  if (v.size() < 3) return fail(word, "TR_CMD02", "Values are missing", now);
  Motion motion;
  motion.word = word;
  motion.reply = "%";
  motion.legs.push_back({{at_, {v[0], v[1], v[2]}}, speed_});
  motion.target_w = v.size() > 3 ? v[3] : w_;
  motion.target_a = v.size() > 5 ? v[4] : a_;
  motion.target_b = v.size() > 5 ? v[5] : b_;
  start(std::move(motion), now);
}

// PROBE X,Y,Z,W,I,J,K with the direction away from the part. The touch begins a ball's radius and
// the approach distance before the given point: in a narrow bore, on its axis.
void BrandController::begin_touch(const std::string& word, const Values& v, double now) {
  if (v.size() < 7) return fail(word, "TR_CMD02", "Values are missing", now);
  if (deflected_) {
    deflected_ = false;
    return fail(word, "TR_PRB02", "Probe Head deflected", now);
  }
  const Vec3 target(v[0], v[1], v[2]);
  Vec3 away(v[4], v[5], v[6]);
  normalise(away);
  // The given point lies a ball's radius deep in the part that the program expects.
  const double depth = machine_.any_part ? probe_radius_ : 0;
  const Vec3 approach = target + (depth + probe_radius_ + approach_) * away;
  Motion motion;
  motion.word = word;
  const bool on_circle = word == "PROBECA" || word == "PROBECB";
  motion.legs.push_back(
      {on_circle ? arc(approach, word == "PROBECB") : std::vector<Vec3>{at_, approach}, speed_});
  motion.legs.push_back({{approach, target - search_ * away}, touch_speed_, true});
  if (word != "PROBENR") motion.legs.push_back({{target, approach}, speed_});
  start(std::move(motion), now);
}

// Touches at even distances from the start to the stop of the scan, then says that it is done.
void BrandController::begin_scan(double now) {
  const Values &from = scan_["SCASTA"], &to = scan_["SCASTO"], &settings = scan_["SCAPAR"];
  if (from.size() < 7 || to.size() < 4) return fail("SCAN", "TR_SCN01", "Scan is not defined", now);
  const Vec3 begin(from[0], from[1], from[2]), end(to[1], to[2], to[3]);
  Vec3 away(from[4], from[5], from[6]);
  normalise(away);
  const double step = std::max(value_at(settings, 2), 0.1);
  const int steps = std::clamp(static_cast<int>(length(end - begin) / step), 1, 1000);
  for (int i = 0; i <= steps; ++i) {
    const Vec3 above = begin + (double(i) / steps) * (end - begin) + approach_ * away;
    const double way = way_to_touch(above + machine_.tip_offset, -away, approach_ + search_, true);
    if (way < 0) return fail("SCAN", "TR_PRB01", "No probe trigger", now);
    at_ = above - way * away;
    say("POINT " + coordinates(at_) + format_text(",%.4f,%.4f,%.4f", away[0], away[1], away[2]),
        now);
  }
  at_ = at_ + approach_ * away;
  say("%", now);
}

// Commands

void BrandController::begin_next(double now) {
  while (!waiting_.empty() && (!moving_ || held_) && !in_error_) {
    const std::string line = waiting_.front();
    const bool moves = line.starts_with("MOVABS") || line.starts_with("PROBE") ||
                       line.starts_with("PRBHTY") || line.starts_with("SCAN");
    if (held_ && (moves || line.starts_with("SHOW MOVABS"))) return;
    waiting_.pop_front();
    begin(line, now);
  }
}

bool BrandController::show(std::string_view what, double now) {
  what = what.substr(0, what.find_last_not_of(' ') + 1);
  for (const Constant& constant : kConstants) {
    if (what != constant.name) continue;
    say(format_text("%-12s%s %s", constant.name, constant.name, constant.first), now);
    if (constant.second) say(constant.second, now);
    return true;
  }
  if (what == "MOVABS")
    say("MOVABS " + coordinates(at_) + format_text(",%.2f,%.2f", a_, b_), now);
  else if (what == "AUTZER")
    say(homed_ ? "ENABLED" : "DISABLED", now);
  else if (what == "GEO")
    say(machine_.compensates ? "ENABLE GEO" : "DISABLE GEO", now);
  else if (what == "RELAYS")
    say(relays_ ? "ENABLED" : "DISABLED", now);
  else if (what == "CONSTS,2")
    for (int i = 0; i < kConstantLines; ++i)
      say(format_text("PARAM_%03d   PARAM_%03d %d.0", i, i, i), now);
  else
    return false;
  return true;
}

void BrandController::begin(const std::string& line, double now) {
  before_command(++commands_, touches_ += line.starts_with("PROBE"));
  if (in_error_) return;
  const std::size_t space = line.find(' ');
  const std::string word = line.substr(0, space);
  const std::string rest = space == std::string::npos ? "" : line.substr(space + 1);
  const Values v = values_of(rest);
  if (!fail_next_.empty()) {
    const std::string text = std::exchange(fail_next_, "");
    return fail(word, "TR_ANY01", text, now);
  }

  if (word == "GETPOS")
    return say("POS " + coordinates(place(now)) + format_text(",0.0,0.0,0.0,%.2f,%.2f", a_, b_),
               now);
  if (word == "SHOW" && show(rest, now)) return;
  if (word == "MOVABS") return begin_move(word, v, now);
  if (word.starts_with("PROBE")) return begin_touch(word, v, now);
  if (word == "SCAN") return begin_scan(now);
  if (word == "ESTATUS") return say(relays_ && !emergency_ ? "ONLIN" : "ESTOP", now);
  if (word == "CMSWPF")
    return say(machine_.fly_capable ? "CMSW 0,0,0,0,0,524288" : "CMSW 0,0,0,0,0,0", now);
  if (word == "AUTZER") {
    Motion home;
    home.word = word;
    home.legs.push_back(
        {{at_, {at_[0], at_[1], machine_.start[2]}, {0, 0, machine_.start[2]}}, 50});
    homed_ = true;
    return start(std::move(home), now);
  }
  if (word == "SET_PAR" && (rest.starts_with("HAVE_PH9") || rest.starts_with("JSTK_SGN")))
    return say(rest.substr(0, 8), now);

  if (word == "PRBHTY") {
    a_ = value_at(v, 1), b_ = value_at(v, 2);
  } else if (word == "ENABLE" || word == "DISABLE") {
    if (rest.starts_with("RELAYS")) relays_ = word == "ENABLE";
    if (rest.starts_with("GEO")) machine_.compensates = word == "ENABLE";
  } else if (word == "PRBTYP") {
    probe_on_ = !rest.starts_with("NUL");
  } else if (word == "MOVPAR") {
    speed_ = value_at(v, 0);
  } else if (word == "ACCEL") {
    acceleration_ = std::max(value_at(v, 0), 1.);
  } else if (word == "PRBLPA") {
    touch_speed_ = value_at(v, 0);
    approach_ = value_at(v, 2);
  } else if (word == "PRBGPA") {
    search_ = value_at(v, 0);
  } else if (word == "PRBPIN") {
    if (machine_.ball_diameter == 0) probe_radius_ = value_at(v, 12) / 2;
  } else if (word == "MOVCTR") {
    centre_ = {value_at(v, 0), value_at(v, 1), value_at(v, 2)};
  } else if (word.starts_with("SCA")) {
    scan_[word] = v;
  } else if (word != "SET_PAR" && word != "PRBRPT" && !word.starts_with("??")) {
    return fail(word, "TR_CMD01", "Unknown command", now);
  }
  say("%", now);
}

// People and accidents

std::string BrandController::play(std::string_view event, double now) {
  advance(now);
  std::istringstream words{std::string(event)};
  std::string what;
  words >> what;
  double v[6] = {};
  int count = 0;
  if (what != "fail")
    while (count < 6 && words >> v[count]) ++count;

  if (what == "touch" && count == 6) {
    const Vec3 from(v[0], v[1], v[2]);
    Vec3 direction(v[3], v[4], v[5]);
    normalise(direction);
    constexpr double kArmLength = 1000;
    const double way =
        part_.way_to_touch(from + machine_.tip_offset, direction, kArmLength, probe_radius_);
    if (way < 0) return "nothing to touch there";
    at_ = from + way * direction;
    say("\x8fOPOINT " + coordinates(at_) +
            format_text(",%.4f,%.4f,%.4f", -direction[0], -direction[1], -direction[2]),
        now);
    at_ = from;
  } else if (what == "jog" && count == 3) {
    at_ = {v[0], v[1], v[2]};
  } else if (what == "print") {
    say("\x8fzPOS " + coordinates(at_), now);
  } else if (what == "done") {
    say_raw(kButton + std::string("M"), now);
  } else if (what == "estop") {
    const std::string word = moving_ ? motion_.word : "";
    stop_here(now);
    emergency_ = true;
    relays_ = false;
    fail(word, "TR_ESTOP", "E-Stop Push-Button Pressed", now);
  } else if (what == "release") {
    emergency_ = false;
  } else if (what == "miss") {
    miss_next_ = true;
  } else if (what == "deflect") {
    deflected_ = true;
  } else if (what == "fail") {
    std::getline(words >> std::ws, fail_next_);
  } else if (what == "silence" || what == "speak") {
    silent_ = what == "silence";
  } else if (what == "delay" && count == 1) {
    machine_.reply_delay = v[0] / 1000;
  } else {
    return "no such event: " + std::string(event);
  }
  return {};
}

}  // namespace qt7::sim
