// REPORT commands: which values of features are printed, how, on which devices, and when.
#pragma once

namespace qt7 {

void register_report_handlers();

}  // namespace qt7
