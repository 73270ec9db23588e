#include "qt7/screens/run/moves_in_text.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/gui/learn/ways/ways_between_touches.h"
#include "qt7/interpreter/text/text_commands.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/screens/run/setting_lines.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

bool uses_machine(const OptionRec& option) {
  return option.flags || option.option_class == kCallsProgram ||
         option.option_class == kCallsProgram2;
}

}  // namespace

std::string first_move_in(std::string_view lines) {
  std::string feature;
  for (const std::string_view line : split_lines(lines)) {
    Co co;
    if (check_line(line, co)) continue;
    if (is_end_command(co.comm_opt_num)) break;
    const OptionRec* option = GetOptId(co.comm_opt_num);
    if (co.comm_opt_num == op::kDone) return feature;
    if (option && option->kind_letter == 'D')
      feature = StripLeading(line);
    else if (option && uses_machine(*option))
      return std::string(StripLeading(line));
  }
  return {};
}

bool has_end(std::string_view lines) {
  bool found = false;
  for_each_command(lines, [&found](const Co& co) { found |= is_end_command(co.comm_opt_num); });
  return found;
}

LastWork last_work() {
  LastWork last;
  std::string feature;
  (void)for_each_line(kBehindEnd, [&](const Co& co, int) {
    const OptionRec* option = GetOptId(co.comm_opt_num);
    if (!option) return int{kOk};
    if (option->kind_letter == 'D') feature = GetElementName(co.Label);
    if (co.comm_opt_num == op::kDone)
      last = {"", feature};
    else if (uses_machine(*option))
      return last = {}, command_text(co, last.move);
    return int{kOk};
  });
  return last;
}

void find_last_work() {
  if (place_behind(buf_current()).scales) return;
  const LastWork last = last_work();
  Co move;
  Vec3 ball;
  if (check_line(last.move, move) == kOk && read_move(move, ball)) return program_ends_at(ball);
  program_ends_behind(last.feature);
}

void program_was_edited(const LastWork& before) {
  if (const LastWork now = last_work(); now != before) program_ends_behind(now.feature);
}

}  // namespace qt7
