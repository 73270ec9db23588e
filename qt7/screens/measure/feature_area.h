// The work area of a measured feature: its instruction and counts, and the ways out of it.
#pragma once
#include <functional>

#include "qt7/screens/measure/work_area.h"

namespace qt7 {

const WorkArea& feature_area();
bool completes_by_itself();  // once, after the last hit that is required
void let_correct();          // not any more: a field was refused

// Both begin the command again without its hits; the second one offers no way back.
void meas_reset();
void meas_done_reset();
// Both end all macros, and nothing of them is learned. kept: the operator has changed his mind.
void meas_esc(const std::function<void()>& kept);
void meas_abort();

void meas_subs();  // a feature that exists takes this one's place in the macro

// D1 becomes another command of its kind, under the same name. state: as for pcd_new.
[[nodiscard]] int rebuild_record(int32_t code, int state);

}  // namespace qt7
