// The link process of the controller with the maker's own protocol. Its own commands go before
// those of the measuring program. It mends what it can after an error (own_recovery.cpp), and only
// then gives up.
#pragma once
#include <array>
#include <deque>
#include <string>

#include "ctl/link_process.h"
#include "ctl/own_replies.h"
#include "ctl/own_under_way.h"
#include "ctl/positions.h"

namespace qt7::ctl {

class OwnLink : public LinkProcess {
 public:
  OwnLink()
      : LinkProcess({"ctllink", "CTLLINK", "portpump has not notified ctllink after %d seconds\n",
                     nullptr}) {}

 protected:
  int load_settings() override;
  void begin() override;
  void end() override;
  void take_control_code(int32_t code) override;
  void take_reply(const std::string& line) override;
  bool send_next() override;
  bool in_between() override;
  std::chrono::milliseconds longest_rest() const override;
  PopupReply read_for_popup(const std::string& line) const override;

 private:
  using Clock = std::chrono::steady_clock;
  using Counts = std::array<int32_t, 4>;

  struct ErrorKinds {
    bool fatal = false, non_fatal = false, display_only = false, wrist = false;
    bool reseat = false, unexpected_touch = false;
    bool beyond_repair() const { return fatal || non_fatal || wrist; }
    bool stops() const { return beyond_repair() || reseat || unexpected_touch; }
  };
  // From the first report until the machine goes on or the link gives up.
  struct CurrentError : ErrorKinds {
    bool open = false;
    bool manual_point = false;
    bool has_stopped_machine = false;  // whether or not a status group says why
    bool needs_purge = false;          // it has stopped since the last one
    bool awaits_step = false;          // a reply that comes in turn, unless a new error stops that
    bool awaits_continue = false;
    int number = 0;
    std::string text;
    int tag = 0;  // of the move that is made again
    Counts target = {};
  };

  void queue(std::string command) { own_commands_.push_back(std::move(command)); }
  void queue_awaited(std::string command);
  void queue_rearming();
  void work_has_changed();
  void write_own_commands();
  void take_reported_place();
  void go_on();
  void full_reset();
  void purge();

  // Replies
  void take_answer(const std::string& line, const ReplyHead& head);
  bool take_switch(int tag);
  void take_error_report(const std::string& line, const ReplyHead& head);
  void end_purge(int tag);
  void take_print(const std::string& line, const ReplyHead& head);
  void take_done_button(const std::string& line, const ReplyHead& head);
  void take_hit(const std::string& line, int tag, int slot);
  bool read_position(const std::string& line, bool tip_in_use, int tag, int slot);
  void position_is_lost(int error, int tag, int slot);
  void report_bytes(const std::string& line, int tag);

  // Errors
  void blame(const ReplyHead& head);
  bool failed_command(RingSlot& command) const;
  bool has_error(const std::string& line);
  void process_error(const std::string& line);
  void take_status_group(const std::string& line, int tag);
  void look_up(int group_base, const StatusBytes& bytes);
  void record(int process_code, int number, const std::string& text, ErrorKinds& found);
  void reset_servo(const ErrorKinds& found);
  void end_of_look_up();
  void clear_manual();
  bool stands_again(const std::string& error);
  void recover(const std::string& line);
  bool make_move_again();
  bool take_touch_by_hand();
  bool reseat_probe();
  bool send_again(int slot, const RingSlot& move);
  void take_step(const std::string& line, int tag);
  void make_recovery_move(const std::string& line);
  bool turn_of_table(int32_t& target_w) const;
  void queue_reseat_moves(bool with_first);
  void check_retract(const std::string& line);
  void finish_error();
  void give_up(int jump_error);

  std::deque<std::string> own_commands_;
  LinesUnderWay under_way_;
  int pending_ = 0;  // own commands that are answered at once, and whose reply decides what follows
  bool first_time_ = true;
  bool takes_replies_ = true;
  bool downloading_ = true;
  bool purge_was_cut_off_ = false;  // by a reset. Its answer tells of the same error once more
  bool paused_ = false;
  Clock::time_point stands_at_;  // the paused machine has come to rest by then
  bool has_set_out_ = false;     // after a pause, and has reported no place since
  bool kill_wrist_ = false;
  bool scanning_ = false;
  bool manual_codes_ = false;  // the errors' codes for manual measuring count
  PrintMode print_mode_ = PrintMode::kNone;
  bool has_table_ = false, measuring_probe_ = false;

  AxisCounts counts_;
  double direction_length_ = 0;
  RingSlot command_;  // that was answered last
  bool got_ring_ = false;
  Counts last_hit_ = {};
  ScanFilter scan_filter_;

  CurrentError error_;
  ReplyHead blamed_;  // the error's slot and tag
  bool probe_seated_ = true;
  bool names_every_axis_ = false;  // in the next move: the probe isn't where the ring has left it
  int32_t turns_dropped_ = 0;      // of a halted table, by the controller; in counts
  int repeats_ = 0, retract_tries_ = 0;
  std::string next_error_;  // reported while a purge was under way: the machine stands again
  int purges_ = 0;          // since the controller has carried out a command
  Counts lifted_ = {}, contact_ = {};  // of a probe that is seated anew
};

}  // namespace qt7::ctl
