#include "qt7/measure/align321/state.h"

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {

Running321 Misc321;

bool Is321Active() { return program_kind(current_program().head.type) == kAlignmentProgram; }
bool ForceDccIn321() { return Is321Active() && Misc321.iterates; }

int GetExecAddr(Co& co) {
  if (co.comm_opt_num == op::kA321Align) co.CommOffset = Misc321.align_position;
  return 0;
}

std::string Text321InLearn() {
  constexpr int kAlignOnce = 233;
  return GetTextPtr(kText20, kAlignOnce + Misc321.iterates);
}

}  // namespace qt7
