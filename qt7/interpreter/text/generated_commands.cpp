#include "qt7/interpreter/text/generated_commands.h"

#include <string>

#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/program_number.h"

namespace qt7 {
namespace {

constexpr int kAsConfigured = -1, kNumberRoom = 26;

}  // namespace

void InitQT7Co(Co& co, int command_number, int32_t code, int argument_count) {
  co = {};
  if (const CommandRec* command = GetComRec(command_number))
    co.Command = command->name.view().substr(0, 4);
  if (const OptionRec* option = GetOptId(code); option && !option->name.view().starts_with('*'))
    co.Option = option->name.view();
  co.comm_opt_num = code;
  co.num_args_req = co.num_args_act = argument_count;
}

void set_number_argument(Co& co, int slot, double value) {
  if (std::fabs(value) < D_EN10) value = 0;  // not "-0.0000"
  std::string text;
  StripTrail0s(text, kAsConfigured, value, kNumberRoom);
  co.ar[slot].arg = text == "-0" ? "0" : text;
  co.ar[slot].u.d = value;
}

void set_switch_argument(Co& co, int slot, int first_word, int choice) {
  co.ar[slot].arg = GetSwitch(first_word + choice);
  co.ar[slot].u.i = choice;
}

void FillxyzijkQT7Co(Co& co, int slot, const double position[3], const double direction[3]) {
  const AlignRec& part = cv()->part_alignment;
  double place[3];
  a_mach2part(position, true, part, place);
  for (int i = 0; i < 3; ++i) {
    UserAxis(kLength, place[i]);
    set_number_argument(co, slot + i, place[i]);
  }
  if (co.comm_opt_num == op::kMoveProbe) return;
  double unit[3];
  (void)m_normvect(direction, unit);  // no direction is written as zeros
  a_mach2part(unit, false, part, unit);
  for (int i = 0; i < 3; ++i) set_number_argument(co, slot + 3 + i, unit[i]);
}

}  // namespace qt7
