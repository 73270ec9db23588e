// The servo controller with the maker's own protocol: numbered lines of letters with hexadecimal
// values. Its "m" commands are answered at once, all others in turn.
#pragma once
#include <bitset>
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "sim/machine/controllers/controller.h"
#include "sim/machine/controllers/own_line.h"

namespace qt7::sim {

class OwnController : public Controller {
 public:
  static constexpr double kCountsPerMm = 10000, kCountsPerDegree = 10000;

  // The protocol doesn't name the ball, so `ball` is asked for the diameter that the program means.
  explicit OwnController(Machine& machine, std::function<double()> ball = {})
      : Controller(machine), ball_(std::move(ball)) {}

 private:
  struct Profile {
    int32_t kind = 0, acceleration = 0, speed = 0, rest = 0;  // G, Q, V, R
  };
  static constexpr int kGroups = 5, kGroupSize = 64;

  void take(char byte, double now) override;
  void move_ended(Ending ending, double now) override;
  void report(const Happening& happening, double now) override;
  bool play_own(std::string_view event, double now) override;
  double alarm_time() const override { return next_report_; }
  void alarm(double now) override;
  bool reports_hand_hits() const override { return hand_number_.has_value(); }

  void take_line(const std::string& text, double now);
  void obey_at_once(const OwnLine& line, double now);
  void begin_next(double now);
  void begin(const OwnLine& line, double now);
  void obey(const OwnLine& line, double now);
  void set_register(const OwnLine& line, double now);
  void begin_move(const OwnLine& line, double now);
  void fail(int error, double now);
  void report_soon(double now);

  void say(const std::string& text, double now);
  void answer(int32_t number, const std::string& fields, double now);
  std::optional<std::string> status(int32_t command, double now) const;
  uint64_t errors_of(int group) const;
  uint32_t error_word(double now) const;
  std::string position(const Pose& pose) const;

  std::function<double()> ball_;
  std::string text_;    // of the line that is coming in
  std::string unsent_;  // while the host has said XOFF
  bool host_stopped_ = false, debugging_ = false, braking_ = false;

  std::deque<OwnLine> waiting_;
  std::optional<OwnLine> running_;
  std::map<int32_t, Profile> profiles_;
  Pose start_;              // of the running move
  bool presses_ = false;    // it seats the probe anew
  bool went_back_ = false;  // having found nothing
  Vec3 direction_{0, 0, -1};

  std::bitset<kGroups * kGroupSize> errors_;
  bool stalled_ = false;  // by an error, until the queue is dropped
  bool rests_on_part_ = false;
  int hangs_after_touch_ = 0, hangs_ = 0;
  std::optional<int> fail_next_;

  std::optional<int32_t> hand_number_, done_number_;
  int32_t report_number_ = 0;
  double report_period_s_ = 0, next_report_ = kNever;
};

}  // namespace qt7::sim
