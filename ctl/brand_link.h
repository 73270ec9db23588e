// The link process of the brand controller, which speaks in lines of words. It answers in order, so
// what counts is the list of sent commands that are still unanswered.
#pragma once
#include <deque>
#include <optional>
#include <string>

#include "ctl/brand_errors.h"
#include "ctl/brand_replies.h"
#include "ctl/link_process.h"
#include "ctl/positions.h"

namespace qt7::ctl {

class BrandLink : public LinkProcess {
 public:
  BrandLink();

 protected:
  int load_settings() override;
  void begin() override;
  void end() override;
  void take_control_code(int32_t code) override;
  void take_reply(const std::string& line) override;
  bool send_next() override;
  PopupReply read_for_popup(const std::string& line) const override;
  bool in_between() override;
  void report_blocked_line() override;
  std::chrono::milliseconds longest_rest() const override;

 private:
  struct ReplyRow;
  static const ReplyRow kReplies[];

  struct Sent {
    int slot = -1;  // in the ring; none for a reply that nobody asked for
    int32_t kind = 0;
    std::string_view expected;
    bool is_move = false;
    int32_t command = 0;
  };

  // A pause
  void begin_pause();
  void ask_place();
  void take_place_in_pause();
  void go_on();

  // Sending
  bool may_take_next() const;
  void carry_out(const RingSlot& command, int slot);
  void write_command(const RingSlot& command, const Sent& sent);
  void switch_reporting(int32_t kind);
  void queue_own(const std::string& text, int32_t kind);
  void queue_position_query();

  // The unanswered commands
  std::optional<Sent> count_reply(std::string_view keyword);
  void forget_unanswered();
  void update_window();
  void work_has_changed();
  static bool moves(const Sent& sent);
  bool line_scanning() const;  // the controller itself leads the probe
  void send_again_from(int slot);
  void send_again_after(const Sent& sent);

  // Replies
  void on_done(const std::string& line);
  void on_touch(const std::string& line);
  void on_position(const std::string& line);
  void on_busy(const std::string& line);
  void on_ready(const std::string& line);
  void on_error(const std::string& line);
  void on_done_button(const std::string& line);
  void on_print_button(const std::string& line);
  void on_hand_touch(const std::string& line);
  void on_move_values(const std::string& line);
  void on_switch_word(const std::string& line);
  void on_nothing(const std::string&) {}
  void on_compensation_state(const std::string& line);
  void on_constant(const std::string& line);

  bool read_position(const std::string& line, ReplyLayout layout, const RingSlot* command);
  void position_is_lost(int error, const RingSlot* command);
  bool hit_is_kept(int error, const RingSlot* command = nullptr);  // else its loss is reported
  void take_direction(const double measured[3], ReplyLayout layout);
  void take_scan_contact();
  void take_hand_hit();
  bool command_in(int slot, RingSlot& command) const;

  // Errors
  void take_touch_by_hand(const std::string& line);
  void give_up(const std::string& line, bool no_touch);
  void stop_for(int servo_error, const RingSlot* command = nullptr);
  void report(const BrandError& error, int32_t program_line);
  bool resembles_awaited_reply(std::string_view line) const;
  int32_t line_in_work() const;

  void purge();
  void drop_all_commands();
  void full_reset();
  void start_constants();
  void ask_for_constant();

  std::deque<Sent> unanswered_;
  int last_slot_ = 0;  // of the command answered last: hits by hand take its diameter selector

  bool idle_ = true;            // the measuring program runs nothing
  bool unasked_wanted_ = true;  // hits by hand and buttons are reported
  bool held_ = false;           // the operator has paused the machine
  bool comes_to_rest_ = false;  // and the next place in the pause is where it stands by then
  bool awaits_resume_ = false;  // after going on, until the controller says where it stands
  bool scanning_ = false;       // by hand
  bool send_hits_ = false, send_dones_ = false;
  PrintMode print_mode_ = PrintMode::kNone;
  int32_t wanted_position_ = 0;  // the code under which the next position is reported
  bool fly_mode_ = false;
  bool has_wrist_ = false;

  BrandReading last_reading_;
  double direction_from_[3] = {};
  double direction_length_ = 0;
  ScanFilter scan_filter_;
  std::chrono::steady_clock::time_point last_query_{};

  bool constants_read_ = false;
  int constant_ = -1;  // row of the constant being read
  int constant_lines_ = 0;
  std::string constant_text_, constants_file_;
  bool awaits_compensation_state_ = false;
};

}  // namespace qt7::ctl
