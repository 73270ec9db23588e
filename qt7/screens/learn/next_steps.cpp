#include "qt7/screens/learn/next_steps.h"

#include <algorithm>
#include <iterator>

#include "qt7/foundation/error_codes.h"
#include "qt7/screens/automatic/auto_feature.h"
#include "qt7/screens/automatic/learned_moves.h"
#include "qt7/screens/automatic/scan_progress.h"
#include "qt7/screens/correct/execute_steps.h"
#include "qt7/screens/scan/profile_start.h"

namespace qt7 {
namespace {

struct Step {
  NextStep step;
  int (*take)(pcd& record);
};
constexpr Step kSteps[] = {
    {NextStep::kAutomatic, [](pcd&) { return auto_entry(); }},
    {NextStep::kMove, [](pcd&) { return move_entry(); }},
    {NextStep::kScan, [](pcd&) { return scan_entry(); }},
    {NextStep::kAcquisition, arg_acq},
    {NextStep::kMeasure, [](pcd&) { return the_learn_screens().meas_entry("arg_ok"); }},
    {NextStep::kResults, [](pcd& record) { return the_learn_screens().res_entry(record); }},
    {NextStep::kExecution, arg_execute},
    {NextStep::kEndOfSubroutine, [](pcd&) { return arg_eos(); }},
};

}  // namespace

int take_next_step(NextStep step, pcd& record) {
  const auto row = std::ranges::find(kSteps, step, &Step::step);
  return row == std::end(kSteps) ? kErrNotOffered : row->take(record);
}

}  // namespace qt7
