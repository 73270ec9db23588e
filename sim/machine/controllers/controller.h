// What all simulated controllers share: a machine to move, and a serial line that may be slow or
// noisy. Whoever runs one says what time it is and carries the bytes.
#pragma once
#include <deque>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "sim/machine/machine.h"

namespace qt7::sim {

class Controller {
 public:
  explicit Controller(Machine& machine) : machine_(machine) {}
  virtual ~Controller() = default;

  void receive(std::string_view bytes, double now);
  void advance(double now);
  double next_due() const;  // when something happens by itself, or kNever
  std::string take_output(double now);
  virtual bool reports_hand_hits() const { return true; }

  // Events of the line, the controller and the machine. Empty, or why it can't be.
  [[nodiscard]] std::string play(std::string_view event, double now);

  // Told before each command with the number of commands and of touches so far, this one included.
  std::function<void(int command, int touch)> before_command = [](int, int) {};

 protected:
  virtual void take(char byte, double now) = 0;
  virtual void move_ended(Ending ending, double now) = 0;
  virtual void report(const Happening& happening, double now) = 0;
  virtual bool play_own(std::string_view event, double now) = 0;  // false: not one of its words
  // For what a controller does by the clock, such as position reports.
  virtual double alarm_time() const { return kNever; }
  virtual void alarm(double /*now*/) {}

  void count_command(bool is_touch) { before_command(++commands_, touches_ += is_touch); }
  void send(std::string text, double now);
  void send_line(const std::string& line, double now) { send(line + "\r\n", now); }

  Machine& machine_;

 private:
  struct Reply {
    double due;
    std::string text;
  };
  struct Noise {
    std::string after;  // strikes the next reply with this text
    std::size_t place;  // so many characters behind it
    bool loses;         // else it becomes '?'
  };
  std::string add_noise(bool loses, std::string_view where);

  std::deque<Reply> replies_;
  std::vector<Noise> noise_;
  double delay_s_ = 0;
  bool silent_ = false;
  int commands_ = 0, touches_ = 0;
};

}  // namespace qt7::sim
