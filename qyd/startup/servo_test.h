// The service engineer's terminal for the own controller, without its window: typed lines go out,
// replies are listed, and the status is put into words.
#pragma once
#include <cstdint>
#include <deque>
#include <string>

#include "qyd/startup/serial_line.h"

namespace qt7::qyd {

class ServoTest {
 public:
  bool open();  // else the reason has been shown
  void check_mode();
  void inecho();  // takes what the controller has to say
  void close();

  void type(std::string command);  // "~" stands for ESC
  void debug_on();
  void debug_off();
  void ask_status();

  bool debugging() const { return mode_ == kDebug; }
  const std::deque<std::string>& output() const { return output_; }  // the last lines

 private:
  enum Mode { kDebug, kNormal, kStatus };

  std::string read_until_quiet(double quiet_s);
  void inread(const std::string& text);
  void stat_get(const std::string& line);
  void nxt_typ();
  void AddToList(const std::string& line);
  void show_instruction(int n);

  SerialLine line_;
  Mode mode_ = kNormal;
  bool complete_ = false;  // nothing is read
  std::string instructions_, received_;
  int error_class_ = -1;      // whose words are awaited; -1: the main status
  uint8_t classes_left_ = 0;  // one bit each
  std::deque<std::string> output_;
};

}  // namespace qt7::qyd
