// What the link processes of all controllers have in common: one connects the measuring program,
// whose commands wait in the ring, with the controller, whose lines come from the port process.
#pragma once
#include <chrono>
#include <cstdio>
#include <deque>
#include <functional>
#include <string>
#include <string_view>

#include "ctl/operator_display.h"
#include "ctl/pause_watch.h"
#include "ctl/positions.h"
#include "qt7/foundation/fixed_text.h"
#include "qt7/ipc/messages/controller_message.h"

namespace qt7::ctl {

// Texts of the controller's errors, each with its time, in "/u/tmp/CtllinkErrors".
class ErrorLog {
 public:
  ~ErrorLog() { close(); }
  void open();
  void close();
  void write(std::string_view text);

 private:
  FILE* file_ = nullptr;
};

class LinkProcess {
 public:
  struct Names {
    const char* program;      // in the usage line
    const char* log_prefix;   // of each logged line
    const char* port_silent;  // format with the seconds that were waited for the port process
    const char* debug_file;   // also takes the logged lines; null: none
  };

  explicit LinkProcess(const Names& names) : names_(names) {}
  virtual ~LinkProcess() = default;
  LinkProcess(const LinkProcess&) = delete;

  int run(int argc, char** argv);  // until the measuring program or a signal ends it

  // One turn of its loop: a message, or else the next command. False when there was nothing to do.
  bool turn();
  void use_line(int descriptor);  // where commands are written; from now on they go out
  bool must_end() const { return i_must_die_; }

  // Asks the operator to take the touch that met nothing by hand. True with the controller's line
  // about it; without a display nobody can be asked.
  std::function<bool(std::string_view error, std::string& line)> ask_for_touch =
      [this](std::string_view error, std::string& line) { return PointNotFound(error, line); };
  int settle_ms = 500;        // how long the controller takes to stop
  int write_limit_ms = 5000;  // how long an XOFF may keep the output back

 protected:
  enum class PrintMode { kNone, kPosition, kHit, kScan };  // what the print button does

  virtual int load_settings() = 0;
  virtual void begin() = 0;  // the controller's line is ready
  virtual void end() = 0;    // last words to the controller
  virtual void take_control_code(int32_t code) = 0;
  virtual void take_reply(const std::string& line) = 0;
  virtual bool send_next() = 0;  // a command, when one may be sent
  virtual bool in_between() { return false; }
  virtual void report_blocked_line() { give_up_link(); }
  // Replies and commands wake it. This is for what nobody rings for.
  virtual std::chrono::milliseconds longest_rest() const { return std::chrono::milliseconds(50); }
  enum class PopupReply { kNothing, kPoint, kEnd };  // what a line means while the pop-up is open
  virtual PopupReply read_for_popup(const std::string& line) const = 0;

  void log(const std::string& text);
  void send(int32_t code) { send_message(code, {}); }
  template <typename Record>
  void send(int32_t code, const Record& record) {
    CtlMsg message;
    message.set(record);
    send_message(code, message);
  }
  // The next message for this process; false when none waits.
  bool receive(CtlMsg& message);
  void drop_messages();
  // The codes of the measuring program are kept, and the lines that `matters` wants.
  void drop_replies(const std::function<bool(std::string_view)>& matters = {});
  bool line_is_free() const;                // no XOFF stands, and all that was written has gone out
  void write_line(std::string_view bytes);  // to the controller, unchanged
  void write_at_once(std::string_view bytes);  // even against an XOFF
  void pause_ms(int milliseconds);
  void give_up_link() { i_must_die_ = true; }
  // Tells the measuring program what the machine performs; 0: what comes next in the ring. What
  // stops the machine and drops its commands leaves this as it is.
  void show_work(int32_t command);
  // Neither an error nor a purge stands against sending.
  bool may_send() const;
  void share_display_settings();  // with the open settings file
  // Of a table that the operator turns the controller knows nothing: his angle holds.
  double table_angle(double read_deg);
  void table_was_turned();
  // Puts the corrected reading into position_. 0, or the error for which machine and program must
  // stop: nobody may measure with such a position.
  [[nodiscard]] int take_position(const Reading& reading, const double tip_offset[3]);
  void show_position();  // position_, in the status segment and on the operator's display

  ErrorLog errors_;
  bool braked_ = false;  // by the own-protocol controller's XOFF
  bool wait_for_purge_ = false;
  PositionRecord position_;
  RotaryTable table_;
  PauseWatch pause_;
  bool wants_on_ = false;  // the pause ends once it is known where the machine stands now

 private:
  int attach(const char* option_word);
  void take_line(const CtlMsg& message);  // its descriptor, from the port process
  void wait_for_port();
  int leave();
  bool take_from_queue(CtlMsg& message);
  bool order_waits();
  void watch_output();
  bool PointNotFound(std::string_view error, std::string& line);
  void send_message(int32_t code, CtlMsg message);

  const Names names_;
  OperatorDisplay display_;
  std::deque<CtlMsg> kept_;  // taken from the queue ahead of their turn
  bool turned_by_hand_ = false;
  bool line_was_blocked_ = false;
  int unsent_ = 0;  // bytes in the line's buffer
  std::chrono::steady_clock::time_point unsent_since_;
  FILE* debug_ = nullptr;
  int fdout_ = -1;
  bool i_must_die_ = false;
};

}  // namespace qt7::ctl
