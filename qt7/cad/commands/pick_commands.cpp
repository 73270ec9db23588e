// CADMAN/PICK and PICKMANY: a part program lets the operator choose features.
#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/view/picking.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/labels.h"

namespace qt7::cad {
namespace {

PickInWindow pick_in_window = nullptr;

int N_1905(Co& co, int) {
  const bool many = co.comm_opt_num == op::kCadmanPickmany;
  const int filter_slot = many ? 3 : 2, label_slot = filter_slot + 1;
  std::string name, prompt;
  if (const int error = read_label(co, name)) return error;
  if (const int error = read_text(co, 0, prompt)) return error;
  if (!pick_in_window) return kErrNoPlotMenu;
  const int result = pick_in_window(
      {name, word(co, 1), many ? word(co, 2) : "", WhichCadFilter(choice(co, filter_slot)), many},
      prompt);
  if (result <= 0) return result;
  return learning() || !given(co, label_slot) ? kOk : BranchRTL(word(co, label_slot));
}

}  // namespace

void register_pick_commands(PickInWindow pick) {
  static constexpr HandlerRow kRows[] = {{op::kCadmanPick, N_1905}, {op::kCadmanPickmany, N_1905}};
  pick_in_window = pick;
  add_handlers(kRows);
}

}  // namespace qt7::cad
