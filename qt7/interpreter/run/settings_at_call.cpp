#include "qt7/interpreter/run/settings_at_call.h"

#include <algorithm>
#include <array>
#include <utility>

#include "qt7/geometry/tips/tips.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

std::array<SettingsAtCall, kProgramLevels + 1> calls;

}  // namespace

void keep_settings_of_caller(bool learns) {
  calls[SubLevel + 1] = {.coordinates = present_coordinates(),
                         .tolerance = Tolerance,
                         .work_plane = Misc.refpl,
                         .plane_name = signed_name(Misc.refpl),
                         .msystem = Misc.msystem,
                         .tip = cv()->tip,
                         .is_learned = learns};
}

const SettingsAtCall* settings_at_call() {
  const bool is_subroutine = program_kind(current_program().head.type) == kSubroutine;
  return SubLevel > 0 && is_subroutine ? &calls[SubLevel] : nullptr;
}

bool is_same_tip(const TipBlock& tip) {
  const TipBlock& present = cv()->tip;
  return tip.file_name == present.file_name && tip.data.rname == present.data.rname &&
         std::ranges::equal(tip.data.wrist, present.data.wrist);
}

void put_back_tip(const TipBlock& tip) {
  const TipBlock present = std::exchange(cv()->tip, tip);
  const int error = fpxvaltalk(CCUPDATEPROBE);
  if (error) cv()->tip = present;  // the controller has it
  tip_StandList(kProbeValues);
}

void put_back(const SettingsAtCall& settings) {
  put_back(settings.coordinates);
  Tolerance = settings.tolerance;
  (void)UpdateStdPlane(Tolerance.stdplane.number);
  Misc.refpl = settings.work_plane;
  Misc.msystem = settings.msystem;
  if (is_same_tip(settings.tip)) put_back_tip(settings.tip);
}

}  // namespace qt7
