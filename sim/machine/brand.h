// The brand controller with its machine and probe, as seen from the serial line. It knows no clock
// and no terminal: whoever runs it says what time it is and carries the bytes.
#pragma once
#include <deque>
#include <functional>
#include <limits>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "sim/machine/part.h"

namespace qt7::sim {

struct Machine {
  bool any_part = false;    // no surfaces: every touch is a hit on its target
  bool real_speed = false;  // else every move is over at once
  bool fly_capable = true;
  bool compensates = false;  // the controller corrects the machine's geometry itself
  double ball_diameter = 0;  // of the tip on the machine; 0: the one that the controller is told
  Vec3 tip_offset{};         // from the machine's reference point to the ball's centre
  Vec3 start{100, 100, 200};
  double reply_delay = 0;  // seconds
};

class BrandController {
 public:
  BrandController(const Part& part, const Machine& machine)
      : part_(part),
        machine_(machine),
        at_(machine.start),
        probe_radius_(machine.ball_diameter / 2) {}

  void receive(std::string_view bytes, double now);
  void advance(double now);
  double next_due() const;  // when something happens by itself; infinity: never
  std::string take_output(double now);

  // What people and accidents do. Empty, or why it can't be: "touch X Y Z I J K" (by hand, from
  // there in that direction), "jog X Y Z", "print", "done", "estop", "release", "miss" (the next
  // touch finds nothing), "deflect" (at the next touch the probe is deflected already), "fail TEXT"
  // (the next command), "silence", "speak", "delay MILLISECONDS" (of every reply).
  std::string play(std::string_view event, double now);

  // Told before each command with the number of commands and of touches so far, this one included.
  std::function<void(int command, int touch)> before_command = [](int, int) {};

  const Vec3& position() const { return at_; }

 private:
  struct Leg {
    std::vector<Vec3> way;
    double speed = 0;
    bool is_search = false;  // ends with the touch
    double length = 0;       // as far as it will get
  };
  struct Motion {
    std::string word;
    std::deque<Leg> legs;
    std::string reply;  // when it has ended
    double leg_begun = 0;
    double target_w = 0, target_a = 0, target_b = 0;
  };
  struct Reply {
    double due;
    std::string text;
  };
  using Values = std::vector<double>;

  void take_control(char byte, double now);
  void begin_next(double now);
  void begin(const std::string& line, double now);
  bool show(std::string_view what, double now);
  void begin_move(const std::string& word, const Values& values, double now);
  void begin_touch(const std::string& word, const Values& values, double now);
  void begin_scan(double now);
  void start(Motion motion, double now);
  bool finish_leg(double now);  // false: something stopped it
  double way_to_touch(const Vec3& from, const Vec3& direction, double longest,
                      bool is_search) const;
  void begin_leg(double now);
  Vec3 place(double now) const;
  void stop_here(double now);
  double duration(const Leg& leg) const;
  std::vector<Vec3> arc(const Vec3& to, bool long_way) const;

  void say(const std::string& line, double now) { say_raw(line + "\r\n", now); }
  void say_raw(const std::string& text, double now);
  void fail(std::string_view word, std::string_view code, std::string_view text, double now);
  std::string coordinates(const Vec3& at) const;  // "X,Y,Z,W"

  const Part& part_;
  Machine machine_;
  Vec3 at_;
  double w_ = 0, a_ = 0, b_ = 0;
  double probe_radius_;

  std::string line_;
  std::deque<std::string> waiting_;
  bool moving_ = false, held_ = false, in_error_ = false;
  Motion motion_;
  double hold_begun_ = 0;
  std::deque<Reply> replies_;

  bool emergency_ = false, relays_ = true, homed_ = true, probe_on_ = true;
  bool miss_next_ = false, deflected_ = false, silent_ = false;
  std::string fail_next_;
  double speed_ = 200, acceleration_ = 1000, touch_speed_ = 2, approach_ = 2.54, search_ = 7.62;
  Vec3 centre_;  // of the next way on a circle
  std::map<std::string, Values> scan_;
  int commands_ = 0, touches_ = 0;
};

}  // namespace qt7::sim
