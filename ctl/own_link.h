// The link process of the controller with the maker's own protocol. Its own commands go before
// those of the measuring program. It mends what it can after an error, and only then gives up.
#pragma once
#include <array>
#include <deque>
#include <string>

#include "ctl/link_process.h"
#include "ctl/own_replies.h"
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

 private:
  using Counts = std::array<int32_t, 4>;

  // The error that decides what is done to go on.
  struct CurrentError {
    int number = 0;
    int tag = 0;  // of the move that is made again
    Counts target = {};
    std::string text;
    bool fatal = false, non_fatal = false, display_only = false, wrist = false;
    bool reseat = false, manual_point = false, unexpected_touch = false;
  };

  void queue(std::string command) { own_commands_.push_back(std::move(command)); }
  void queue_awaited(std::string command);
  void queue_rearming();
  void write_own_commands();
  void full_reset();
  void purge();

  // Replies
  int answered_slot(const ReplyHead& head) const;
  void take_answer(const std::string& line);
  void take_error_report(const std::string& line);
  void end_purge(int tag);
  bool has_error(const std::string& line);
  void take_print(const std::string& line);
  void take_hit(const std::string& line, int tag, int slot);
  bool read_position(const std::string& line, bool tip_in_use, int tag, int slot);
  void report_bytes(const std::string& line, int tag);

  // Errors
  void process_error(const StatusBytes& bytes, int tag);
  void take_status_group(const std::string& line, int tag);
  void look_up(int group_base, const StatusBytes& bytes);
  void record(int process_code, int number, const std::string& text);
  void reset_servo();
  void clear_manual();
  void recover(const std::string& line);
  bool make_move_again();
  bool take_touch_by_hand();
  bool reseat_probe();
  bool send_again(int slot, int tag, const Counts& target);
  void make_recovery_move(const std::string& line);
  bool turn_of_table(int32_t& target_w) const;
  void queue_reseat_moves(bool with_first);
  void check_retract(const std::string& line);
  void give_up(int jump_error);

  std::deque<std::string> own_commands_;
  int pending_ = 0;  // own commands whose reply decides what comes next
  bool first_time_ = true;
  bool takes_replies_ = true;
  bool downloading_ = true;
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
  CurrentError found_;  // by the last look-up: only its flags count
  int error_tag_ = 0, error_slot_ = -1;
  bool probe_seated_ = true;
  int retract_tries_ = 0;
  Counts lifted_ = {}, contact_ = {};  // of a probe that is seated anew
};

}  // namespace qt7::ctl
