#include "qt7/screens/run/setting_lines.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/measure/learning/modify_command.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

struct Row {
  int32_t code;
  int effect;
};
constexpr Row kOptions[] = {{op::kAlignSave, 0},
                            {op::kFileConfigure, kSetsJudging},
                            {op::kA321Execute, kSetsAlignment},
                            {op::kExecSubroutine, kSetsAlignment | kRunsOtherLines},
                            {op::kBranchRun, kJumps | kRunsOtherLines},
                            {op::kBranchRuntext, kJumps | kRunsOtherLines},
                            {op::kMergeGetAlignment, kSetsAlignment},
                            {op::kMergeSetAlignment, kSetsAlignment},
                            {op::kMergeSetOrigin, kSetsAlignment},
                            {op::kMergeState, kSetsAlignment}},
              kCommands[] = {{cmd::kUnits, kSetsJudging},
                             {cmd::kSystem, kSetsJudging},
                             {cmd::kReport, kSetsJudging},
                             {cmd::kAxisnominal, kSetsJudging | kSetsAlignment},
                             {cmd::kTolrange, kSetsJudging | kSetsAlignment},
                             {cmd::kSetup, kSetsModes},
                             {cmd::kProbe, kSetsModes},
                             {cmd::kAlign, kSetsAlignment},
                             {cmd::kCompensate, kSetsAlignment},
                             {cmd::kTool, kSetsAlignment},
                             {cmd::kControl, kSetsAlignment},
                             {cmd::kListing, kSetsAlignment},
                             {cmd::kBranch, kJumps},
                             {cmd::kGoto, kJumps},
                             {cmd::kWhen, kJumps}};

int effect_of(const Co& co) {
  constexpr int kFeatureSlot = 0;
  if (co.comm_opt_num == op::kReportFeature && !co.ar[kFeatureSlot].arg.empty()) return 0;
  for (const Row& row : kOptions)
    if (row.code == co.comm_opt_num) return row.effect;
  const int command = GetComId(co.Command);
  for (const Row& row : kCommands)
    if (row.code == command) return row.effect;
  if (changes_tip(co)) return kSetsAlignment;
  const OptionRec* option = GetOptId(co.comm_opt_num);
  constexpr uint8_t kTurnsIt = option_bit::kTurnsWrist | option_bit::kTurnsTable;
  return option && (option->flags & kTurnsIt) ? kTurns : 0;
}

}  // namespace

bool changes_tip(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && (option->controller & option_bit::kUpdatesProbe);
}

int for_each_line(int64_t limit, const UseOfLine& use) {
  const KeptPlace kept;
  if (const int error = SetPosRTL(kCommandSection, 0)) return error;
  for (Co co; ReadCoRTL(co) && co.CommOffset < limit && !is_end_command(co.comm_opt_num);)
    if (const int error = use(co, effect_of(co))) return error;
  return ReadErrorRTL();
}

void take_planes(const FollowedPlane& planes) {
  if (planes.name.empty()) return;
  (void)WorkPlane(planes.name);  // perhaps its line hasn't run
  if (UpdateStdPlane(planes.standard) == kOk) Tolerance.stdplane = planes.standard;
  (void)UpdateStdPlane(planes.polar);
}

int take_planes_above(int64_t position) {
  FollowedPlane planes;
  const int error =
      for_each_line(position, [&planes](const Co& co, int) { return planes.follow(co), kOk; });
  if (!error) take_planes(planes);
  return error;
}

int carry_out(Co co) {
  if (const int error = CheckArguments(co, 0)) return error;
  const Handler handler = FindFunc(co);
  return handler ? handler(co, 0) : kErrNoHandler;
}

}  // namespace qt7
