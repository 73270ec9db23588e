// The settings that reports are made with: as the program being learned will hold them at its end,
// and as they were before the commands that may still be thrown away.
#pragma once
#include <array>
#include <cstdint>

#include "qt7/interpreter/devices/file_table.h"
#include "qt7/store/tolerance.h"

namespace qt7 {

using Devices = std::array<Device, kDevices>;

inline bool takes_output(const Device& device) {
  return device.OpenFlag && device.mode != kReadDevice;
}

struct ReportState {
  Devices FD;
  AxisTable tolerance = {};  // in the operator's units
};
ReportState live_report_state();

// The results screen's commands run only when the command buffer is written. Until then the live
// settings lack what they say.
struct HeldReportState : ReportState {
  // A later command may have put the live value in the place of the one given here.
  bool formats_in_doubt = false, plane_in_doubt = false;
};
HeldReportState held_by_program();

int PP_enter(int status);                 // saves the live settings and the work plane
void RestorePreview(const char* reason);  // and puts them back

}  // namespace qt7
