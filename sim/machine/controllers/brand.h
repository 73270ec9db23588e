// The brand controller, as seen from the serial line.
#pragma once
#include <deque>
#include <map>
#include <string>
#include <string_view>

#include "sim/machine/controllers/controller.h"
#include "sim/machine/part/words.h"
#include "sim/machine/scan.h"

namespace qt7::sim {

// Its own events: "fail TEXT" refuses the next command, "grounded" takes away the fly mode.
class BrandController : public Controller {
 public:
  // Without a part it is asked of each probing line whether its point lies a radius too deep.
  using AimsDeep = bool (*)(std::string_view line);
  explicit BrandController(Machine& machine, AimsDeep aims_deep = nullptr);

 private:
  // A command that moves is a row of these.
  struct Leg {
    Move move;
    std::string reply{};  // on arrival
    bool ends_in_miss = false;
  };
  struct Command {
    std::string word, rest;
    Numbers values;
  };
  struct CommandRow;
  static const CommandRow kCommands[];
  static const CommandRow* row_of(std::string_view line);

  void take(char byte, double now) override;
  void move_ended(Ending ending, double now) override;
  void report(const Happening& happening, double now) override;
  bool play_own(std::string_view event, double now) override;

  void take_control(char byte, double now);
  void begin_next(double now);
  void begin(const std::string& line, double now);
  void fail(std::string_view word, std::string_view code, std::string_view text, double now);

  // Each answers the command, or lays out its legs.
  void tell_position(const Command& command, double now);
  void tell_state(const Command& command, double now);
  void show(const Command& command, double now);
  void set(const Command& command, double now);
  void plan_move(const Command& command, double now);
  void plan_wrist(const Command& command, double now);
  void plan_homing(const Command& command, double now);
  void plan_touch(const Command& command, double now);
  void plan_scan(const Command& command, double now);

  Move travel(const Vec3& to, double now) const;
  void plan_search(const Vec3& surface, const Vec3& away, double now);
  void follow_scan(double now);

  const AimsDeep aims_deep_;
  std::string line_;
  std::deque<std::string> waiting_;
  std::string word_;      // of the command that moves
  std::deque<Leg> legs_;  // the first is under way
  bool in_error_ = false, can_fly_ = true;
  std::string fail_next_;
  double speed_ = 200, acceleration_ = 1000, touch_speed_ = 2, approach_ = 2.54, search_ = 7.62;
  double told_radius_ = 0;  // of the ball
  Vec3 centre_;             // of the next way on a circle
  Vec3 search_start_;
  std::map<std::string, Command> scan_;  // the lines that describe the next one
};

}  // namespace qt7::sim
