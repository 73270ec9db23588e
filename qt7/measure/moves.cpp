#include "qt7/measure/moves.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller/move_check.h"
#include "qt7/link/move_consent.h"
#include "qt7/measure/machine.h"
#include "qt7/store/argument_units.h"

namespace qt7 {
namespace {

constexpr int kTableShortest = 0, kTableByAngle = 3;

enum Question : int {
  kTableToAngle = 143,
  kTableByAngleQuestion = 144,
  kWristMove = 145,
  kProbeMove = 146,
  kRelativeMove = 147
};

constexpr int kCannotMove = 1;  // answer for machines that leave such moves out

// 0 go on, kCannotMove the command has nothing to do, else an error.
int confirm_probe_move(int question, const Co& co) {
  return OkayToDoDCC(question, co, 0, kCannotMove);
}

int result_of(int answer) { return answer == kCannotMove ? kOk : answer; }

// A head that was told nothing keeps its angles, or each later move would be refused like this one.
int turn(const double wrist[2], ControllerCode code) {
  constexpr double kUnknown = -1;  // after a turn that failed on its way
  double* commanded = cv()->tip.data.wrist;
  const double before[2] = {commanded[0], commanded[1]};
  std::copy_n(wrist, 2, commanded);
  const int error = request(code);
  const bool has_turned = std::equal(commanded, commanded + 2, vtalk.AB);  // what failed came after
  if (error && !has_turned && vtalk.AB[0] != kUnknown) std::copy_n(before, 2, commanded);
  return error;
}

// MOVE/PROBE
int N_36201(Co& co, int) {
  PrintCo(co);
  if (const int answer = confirm_probe_move(kProbeMove, co)) return result_of(answer);
  double point[3];
  if (const int error = GetNewUnits(co, 0, kLength, point)) return error;
  a_part2mach(point, true, cv()->part_alignment, vtalk.xyz);
  return request(CCMACHMOVE);
}

// MOVE/RELATIVE
int N_36202(Co& co, int) {
  PrintCo(co);
  double way[3];
  if (const int error = GetNewUnits(co, 0, kLength, way)) return error;
  if (std::ranges::all_of(way, [](double part) { return part == 0; })) return kOk;
  if (const int answer = confirm_probe_move(kRelativeMove, co)) return result_of(answer);
  a_part2mach(way, false, cv()->part_alignment, vtalk.xyz);
  return request(CCRELMOVE);
}

// MOVE/WRIST
int N_36203(Co& co, int) {
  PrintCo(co);
  if (const int answer = OkayToDoDCC(kWristMove, co, 0, 0)) return answer;
  double angles[2];
  if (const int error = GetNewUnits(co, 0, kNoUnit, angles)) return error;
  return turn(angles, CCMOVEWRIST);
}

enum AllAxesSlot : int { kWristA = 3, kWristB, kTip, kTableAngle, kTableMode };

// Arguments for what the machine hasn't got are errors.
int check_abilities(Co& co) {
  const auto refuse = [&co](int slot, int error) {
    if (given(co, slot)) co.ar[slot].ArgError = static_cast<int16_t>(error);
  };
  if (const int error = CanDoDCC('W')) {
    refuse(kWristA, error);
    refuse(kWristB, error);
  }
  if (const int answer = CanDoDCC('T'); answer == kErrNoTable) {
    co.ar[kTableMode].arg = " ";
  } else if (answer) {
    const int error = answer > 0 ? kErrTableByHand : answer;
    refuse(kTableAngle, error);
    refuse(kTableMode, error);
  }
  for (int slot = kWristA; slot <= kTableMode; ++slot)
    if (const int status = co.ar[slot].ArgError; status && status != kErrArgumentEmpty)
      return status;
  return kOk;
}

// MOVE/ALL
int N_36204(Co& co, int) {
  PrintCo(co);
  if (const int answer = confirm_probe_move(kProbeMove, co)) return result_of(answer);
  if (const int error = check_abilities(co)) return error;
  if (const int error = request(CCREADCOUNTER)) return error;
  double point[3], wrist[2], table_angle;
  // An angle alone is one to turn to, also after the table was turned by one.
  int table_mode = vtalk.tabmode == kTableByAngle ? kTableShortest : vtalk.tabmode;
  if (const int error = GetNewUnits(co, 0, kLength, point)) return error;
  for (int i = 0; i < 2; ++i)
    if (const int error = GetDoubleNull(co, kWristA + i, kNoUnit, vtalk.AB[i], wrist[i]))
      return error;
  if (const int error = GetIntNull(co, kTableMode, table_mode, table_mode)) return error;
  const double unchanged = table_mode == kTableByAngle ? 0 : cv()->table_angle;
  if (const int error = GetDoubleNull(co, kTableAngle, kAngleSecond, unchanged, table_angle))
    return error;
  if (given(co, kTip)) {
    if (const int error = tip_read(kTempTip, co.ar[kTip].arg, 0, false)) {
      co.ar[kTip].ArgError = static_cast<int16_t>(error);
      return error;
    }
    std::copy_n(cv()->tip.data.wrist, 2, wrist);
  }
  a_part2mach(point, true, cv()->part_alignment, vtalk.xyz);
  vtalk.W = table_angle;
  vtalk.tabmode = table_mode;
  return turn(wrist, CCALLMOVE);
}

// MOVE/TABLE
int N_36205(Co& co, int) {
  PrintCo(co);
  const int mode = co.ar[0].u.i;
  const int question = mode == kTableByAngle ? kTableByAngleQuestion : kTableToAngle;
  if (const int answer = OkayToDoDCC(question, co, 1, 0)) return answer;
  double angle;
  if (const int error = GetNewUnits(co, 1, kAngleSecond, {&angle, 1})) return error;
  vtalk.tabmode = mode;
  vtalk.W = angle;
  return request(CCTABLEWRITE);
}

// MOVE/CONTACT
int N_36206(Co& co, int) {
  PrintCo(co);
  if (given(co, 0)) PositionToContact(co.ar[0].u.i);
  return kOk;
}

// MOVE/CONFIRM
int N_36207(Co& co, int) {
  PrintCo(co);
  constexpr int kMoveClasses = 5;
  for (int i = 0; i < kMoveClasses; ++i)
    if (given(co, i)) the_move_consent().SetPromptForDCC(i, co.ar[i].u.i);
  return kOk;
}

}  // namespace

void register_move_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kMoveProbe, N_36201},  {op::kMoveRelative, N_36202},
                                         {op::kMoveWrist, N_36203},  {op::kMoveAll, N_36204},
                                         {op::kMoveTable, N_36205},  {op::kMoveContact, N_36206},
                                         {op::kMoveConfirm, N_36207}};
  add_handlers(kRows);
}

}  // namespace qt7
