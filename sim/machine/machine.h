// The machine that every simulated controller moves. It knows no protocol and no clock: it makes
// one move at a time, and whoever calls says what time it is, in seconds.
#pragma once
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "sim/machine/devices/rack.h"
#include "sim/machine/part/scene.h"

namespace qt7::sim {

inline constexpr double kNever = std::numeric_limits<double>::infinity();

struct Move {
  enum Kind {
    kTravel,
    kSearch,     // stops at the surface
    kOnSurface,  // from one point of a scan to the next
    kBack,       // from a search that missed: what it has not found isn't in its way either
    kHoming,     // up first, then across; finds its own target
  };
  Kind kind = kTravel;
  Pose to{};  // the table turns through every angle up to this one, then counts within one turn
  double speed = 200, acceleration = 1000;  // mm/s, mm/s²
  std::optional<Vec3> centre{};             // of an arc
  bool long_way = false;                    // around it
  std::optional<Vec3> expected{};           // where a search touches when there is no part
};

enum class Ending {
  kArrived,
  kTouched,
  kMissed,     // a search has reached its end
  kCollided,   // it stands where it touched
  kDeflected,  // a search can't begin
  kHangs,      // the move was made, but the probe hasn't come back from its last touch
  kEmergencyStop,
  kDrivesOff,
  kNotHomed,
};

// What a controller learns without having asked for it.
struct Happening {
  enum Kind { kHandTouch, kLedByHand, kPrintButton, kDoneButton, kEmergencyStop, kUnexpectedTouch };
  Kind kind;
  Pose pose{};
  Vec3 away{};                // by hand: the way that the probe came, reversed
  bool stopped_move = false;  // that move is over, without an Ending
};

class Machine {
 public:
  struct Options {
    bool real_speed = false;  // else moves are over at once
    bool homed = true;
    Vec3 start{100, 100, 200};
  };
  explicit Machine(const Options& options);

  // In place of the part that was there: the text of a ".part" file. Empty, or what is wrong.
  [[nodiscard]] std::string load(std::string_view text, std::string_view name = "part");
  const Scene& scene() const { return scene_; }

  void begin(const Move& move, double now);
  bool moving() const { return move_.has_value(); }  // also while it is held
  double arrival() const;                            // kNever while it stands or is held
  Ending finish();                                   // once that time has come
  void hold(double now);                             // also a move that begins later
  void go_on(double now);
  bool held() const { return held_since_.has_value(); }
  void stop(double now);  // gives the move up
  Pose pose(double now) const;

  // A probe that is switched off notices nothing, and goes through the part.
  void switch_probe(bool on) { probe_on_ = on; }
  bool probe_on() const { return probe_on_; }
  bool probe_deflected(double now) const;
  void assume_ball(double diameter);  // counts while the part's file names no probe
  void correct_scales(bool on) { scene_.scales_corrected = on; }
  void switch_drives(bool on) { drives_on_ = on; }
  bool drives_on() const { return drives_on_ && !emergency_; }
  void set_emergency_stop(bool pressed, double now);  // by the controller; no Happening
  bool emergency_stop() const { return emergency_; }
  bool homed() const { return homed_; }
  Rack& rack() { return rack_; }

  // What people and accidents do; sim/README.md has the words. Empty, or why it can't be.
  [[nodiscard]] std::string play(std::string_view event, double now);
  std::vector<Happening> take_happenings() { return std::exchange(happenings_, {}); }

 private:
  struct Planned {
    Move move;
    Pose from;
    double begun = 0, seconds = 0;
    double reached = 1;  // part of the whole way
    Ending ending = Ending::kArrived;
  };
  std::optional<Ending> refusal(const Move& move) const;
  void look_ahead(Planned& planned) const;
  double duration(const Planned& planned) const;
  Pose on_the_way(double now) const;
  void arrive(const Move& move);

  std::string by_hand(bool touches, std::string_view numbers, double now);
  std::string touch(Pose from, const Vec3& direction);
  void interrupt(Happening::Kind why, double now);

  Options options_;
  Scene scene_;
  Rack rack_;
  Pose pose_;  // while it stands or is held
  std::optional<Planned> move_;
  std::optional<double> held_since_;
  double assumed_ball_ = 0;
  bool ball_is_known_ = false;
  bool homed_, probe_on_ = true, drives_on_ = true, emergency_ = false;
  bool miss_next_ = false, deflect_next_ = false;
  int hangs_after_touch_ = 0, hangs_ = 0;  // moves that it takes to free the probe
  std::vector<Happening> happenings_;
};

}  // namespace qt7::sim
