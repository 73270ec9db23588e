#include "qt7/interpreter/run/settings_at_call.h"

#include <array>

#include "qt7/store/measuring_context.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

std::array<SettingsAtCall, kProgramLevels + 1> calls;

}  // namespace

const SettingsAtCall* settings_at_call() {
  const bool is_subroutine = program_kind(current_program().head.type) == kSubroutine;
  return SubLevel > 0 && is_subroutine ? &calls[SubLevel] : nullptr;
}

void keep_settings_of_caller() {
  calls[SubLevel + 1] = {present_coordinates(), Tolerance, Misc.refpl};
}

}  // namespace qt7
