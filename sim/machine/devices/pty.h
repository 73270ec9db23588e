// A pseudo-terminal under a name of its own, so that the port table can name it like any other
// line.
#pragma once
#include <poll.h>

#include <cstdio>
#include <string>
#include <string_view>

namespace qt7::sim {

class Terminal {
 public:
  ~Terminal() { close(); }
  Terminal() = default;
  Terminal(const Terminal&) = delete;

  bool open(const std::string& name);  // false: errno says why
  void close();                        // the other end sees a hang-up
  pollfd watched() const;
  std::string read();  // what has come; empty: nothing
  // Never waits: what the line has no room for goes out with a later call.
  void write(std::string_view bytes);

 private:
  int controller_ = -1;
  int user_ = -1;  // kept open: between two users reads would fail
  std::string name_, unsent_;
};

// What passes on the line, with its time; '<' from the controller, '>' to it.
class TrafficLog {
 public:
  ~TrafficLog();
  bool open(const std::string& path);
  void write(char direction, std::string_view bytes);

 private:
  void finish_line(std::string& line, char direction);

  FILE* file_ = nullptr;
  std::string lines_[2];  // begun ones
};

}  // namespace qt7::sim
