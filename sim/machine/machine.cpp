#include "sim/machine/machine.h"

#include <algorithm>
#include <cmath>

#include "sim/machine/part/contact.h"
#include "sim/machine/part/part_file.h"
#include "sim/machine/part/way.h"
#include "sim/machine/part/words.h"

namespace qt7::sim {
namespace {

constexpr double kTableSpeed = 45, kWristSpeed = 60;  // degrees a second
constexpr double kHomingSpeed = 50;
constexpr double kScanPoint_s = 0.005;  // no line carries points faster
constexpr double kInStation = 0.5;      // mm
constexpr double kArmLength = 1000;     // of the operator

double travel_seconds(double way, double speed, double acceleration) {
  const double ramps = speed * speed / acceleration;
  return way >= ramps ? way / speed + speed / acceleration : 2 * std::sqrt(way / acceleration);
}

}  // namespace

Machine::Machine(const Options& options)
    : options_(options), pose_{options.start}, homed_(options.homed) {}

std::string Machine::load(std::string_view text, std::string_view name) {
  Scene scene;
  if (std::string wrong = read_part_text(text, name, scene); !wrong.empty()) return wrong;
  scene.scales_corrected = scene_.scales_corrected;
  scene_ = std::move(scene);
  ball_is_known_ = scene_.probe.ball_diameter > 0;
  assume_ball(assumed_ball_);
  // Nobody can lay a part where the probe is.
  if (!moving() && scene_.clearance(pose_) < 0) pose_.at = options_.start;
  return {};
}

void Machine::assume_ball(double diameter) {
  assumed_ball_ = diameter;
  if (!ball_is_known_) scene_.probe.ball_diameter = diameter;
}

bool Machine::probe_deflected(double now) const {
  return hangs_ > 0 || scene_.clearance(pose(now)) < -kPretravel;
}

// Moves

std::optional<Ending> Machine::refusal(const Move& move) const {
  if (emergency_) return Ending::kEmergencyStop;
  if (!drives_on_) return Ending::kDrivesOff;
  if (!homed_ && move.kind != Move::kHoming) return Ending::kNotHomed;
  if (move.kind == Move::kSearch && probe_on_ &&
      (deflect_next_ || scene_.clearance(pose_) < -kPretravel))
    return Ending::kDeflected;
  return std::nullopt;
}

void Machine::begin(const Move& move, double now) {
  Planned planned{move, pose_, now};
  if (move.kind == Move::kHoming) {
    planned.move.to = pose_;
    planned.move.to.at = {0, 0, std::max(options_.start[2], pose_.at[2])};
    planned.move.speed = kHomingSpeed;
  }
  if (const std::optional<Ending> refused = refusal(move)) {
    planned.ending = *refused;
    planned.reached = 0;
  } else {
    look_ahead(planned);
    planned.seconds = duration(planned);
    if (move.kind == Move::kHoming) homed_ = false;
  }
  move_ = planned;
  if (held()) held_since_ = now;
}

// How far the move will get, and how it will end.
void Machine::look_ahead(Planned& planned) const {
  const Move& move = planned.move;
  const bool searches = move.kind == Move::kSearch;
  planned.ending = searches ? Ending::kMissed : Ending::kArrived;
  const bool is_blind = move.kind == Move::kOnSurface || move.kind == Move::kBack;
  if (!probe_on_ || is_blind || (searches && miss_next_)) return;
  const Way way(planned.from, move);
  const double whole = way.length() + scene_.swing(planned.from, move.to);
  if (whole == 0) return;
  std::optional<double> contact;
  if (scene_.has_part())
    contact =
        first_contact([&](double gone) { return scene_.clearance(way.at(gone / whole)); }, whole);
  else if (searches && move.expected)
    contact = length(*move.expected - planned.from.at);
  if (!contact) return;
  planned.reached = *contact / whole;
  planned.ending = searches ? Ending::kTouched : Ending::kCollided;
}

double Machine::duration(const Planned& planned) const {
  const Move& move = planned.move;
  const Pose& from = planned.from;
  const double least = move.kind == Move::kOnSurface ? kScanPoint_s : 0;
  if (!options_.real_speed) return least;
  const double way = planned.reached * Way(from, move).length();
  const double wrist =
      std::max(std::abs(move.to.a_deg - from.a_deg), std::abs(move.to.b_deg - from.b_deg));
  return std::max(
      {least, travel_seconds(way, std::max(move.speed, D_EN03), std::max(move.acceleration, 1.)),
       planned.reached * std::abs(move.to.table_deg - from.table_deg) / kTableSpeed,
       planned.reached * wrist / kWristSpeed});
}

double Machine::arrival() const {
  return moving() && !held() ? move_->begun + move_->seconds : kNever;
}

Pose Machine::on_the_way(double now) const {
  const double part =
      move_->seconds > 0 ? std::clamp((now - move_->begun) / move_->seconds, 0., 1.) : 0;
  return part > 0 ? Way(move_->from, move_->move).at(part * move_->reached) : move_->from;
}

Pose Machine::pose(double now) const { return moving() && !held() ? on_the_way(now) : pose_; }

Ending Machine::finish() {
  const Planned done = *std::exchange(move_, std::nullopt);
  pose_ = Way(done.from, done.move).at(done.reached);
  pose_.table_deg -= D_360 * std::floor(pose_.table_deg / D_360);
  switch (done.ending) {
    case Ending::kTouched:
      hangs_ = std::exchange(hangs_after_touch_, 0);
      break;
    case Ending::kMissed:
      miss_next_ = false;
      break;
    case Ending::kDeflected:
      deflect_next_ = false;
      break;
    case Ending::kArrived:
      arrive(done.move);
      if (hangs_ > 0 && (--hangs_, probe_on_)) return Ending::kHangs;
      break;
    default:
      break;
  }
  return done.ending;
}

void Machine::arrive(const Move& move) {
  if (move.kind == Move::kHoming) homed_ = true;
  for (const Scene::Slot& slot : scene_.rack)
    if (length(slot.at - pose_.at) < kInStation) scene_.probe = slot.probe;
}

void Machine::hold(double now) {
  if (held()) return;
  pose_ = pose(now);
  held_since_ = now;
}

// Somebody may have moved the probe meanwhile: then it is a new way to the old target.
void Machine::go_on(double now) {
  const std::optional<double> since = std::exchange(held_since_, std::nullopt);
  if (!since || !moving()) return;
  if (length(on_the_way(*since).at - pose_.at) > 0)
    begin(Move(move_->move), now);
  else
    move_->begun += now - *since;
}

void Machine::stop(double now) {
  pose_ = pose(now);
  move_.reset();
}

void Machine::set_emergency_stop(bool pressed, double now) {
  if (pressed) stop(now);
  emergency_ = pressed;
}

// People and accidents

void Machine::interrupt(Happening::Kind why, double now) {
  happenings_.push_back({why, pose(now), {}, moving()});
  stop(now);
}

// A start that is too near the surface, or on it, is moved back first.
std::string Machine::touch(Pose from, const Vec3& direction) {
  constexpr double kBackOff = 0.25, kFurthestBack = 20;
  if (length(direction) == 0) return "a touch needs a direction";
  const auto ahead = [&](double way) {
    Pose there = from;
    there.at = from.at + way * direction;
    return there;
  };
  const auto clearance = [&](double way) { return scene_.clearance(ahead(way)); };
  double back = 0;
  while (clearance(-back) <= 0)
    if (back += kBackOff; back > kFurthestBack) return "that is inside the part";
  from = ahead(-back);
  const std::optional<double> way =
      scene_.has_part() ? first_contact(clearance, kArmLength) : -scene_.probe.ball_diameter / 2;
  if (!way) return "nothing to touch there";
  happenings_.push_back({Happening::kHandTouch, ahead(*way), -direction});
  pose_ = ahead(std::min(*way - kBackOff, 0.));
  return {};
}

std::string Machine::by_hand(bool touches, std::string_view numbers, double now) {
  const bool on_part = take_if(numbers, "part");
  const std::optional<Numbers> v = Numbers::read(numbers, touches ? "X Y Z I J K" : "X Y Z");
  if (!v) return touches ? "say: touch [part] X Y Z I J K" : "say: jog [part] X Y Z";
  if (moving() && !held()) return "the machine is moving";
  Pose there = pose(now);
  there.at = v->triple(0);
  Vec3 direction = unit(v->triple(3));
  if (on_part) {
    there.at = scene_.reading_for(scene_.to_machine(there.at, there.table_deg), there);
    direction = scene_.direction_to_machine(direction, there.table_deg);
  }
  if (touches) return touch(there, direction);
  if (scene_.clearance(there) < -kPretravel) return "that is inside the part";
  if (const Vec3 back = pose_.at - there.at; length(back) > 0)
    happenings_.push_back({Happening::kLedByHand, there, unit(back)});
  pose_ = there;
  return {};
}

std::string Machine::play(std::string_view event, double now) {
  std::string_view rest = event = trimmed(event);
  const std::string_view word = take_word(rest);
  if (word == "touch" || word == "jog") return by_hand(word == "touch", rest, now);
  if (event == "print" || event == "done") {
    happenings_.push_back(
        {event == "print" ? Happening::kPrintButton : Happening::kDoneButton, pose(now)});
  } else if (event == "estop") {
    interrupt(Happening::kEmergencyStop, now);
    emergency_ = true;
  } else if (event == "release") {
    emergency_ = false;
  } else if (event == "restart") {
    homed_ = false;
  } else if (event == "bump") {
    interrupt(Happening::kUnexpectedTouch, now);
  } else if (event == "miss") {
    miss_next_ = true;
  } else if (event == "deflect") {
    deflect_next_ = true;
  } else if (word == "hang") {
    const std::optional<Numbers> times = Numbers::read(rest, "TIMES");
    if (!times) return "say: hang TIMES";
    hangs_after_touch_ = static_cast<int>((*times)[0]);
  } else if (word == "rack") {
    if (!rack_.play(rest))
      return "say: rack K0, rack L0, rack jam door, rack jam slide or rack free";
  } else if (std::string wrong = read_part_line(event, scene_); !wrong.empty()) {
    return wrong;
  }
  ball_is_known_ |= word == "probe";
  return {};
}

}  // namespace qt7::sim
