// The settings that reports are made with: as the program being learned will hold them at its end,
// and as they were before the commands that may still be thrown away.
#pragma once
#include <array>
#include <cstdint>
#include <string>

#include "qt7/interpreter/devices/file_table.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/store/features/tolerance.h"

namespace qt7 {

using AxisFlags = std::array<bool, axis::kCount>;
using Devices = std::array<Device, kDevices>;

inline bool takes_output(const Device& device) {
  return device.OpenFlag && device.mode != kReadDevice;
}

struct ReportState {
  Devices FD;
  AxisTable tolerance = {};  // in the operator's units
};
ReportState live_report_state();

// What a run may find otherwise than the sitting does, because it comes another way: round a loop,
// by a jump, from another caller. A line that states the setting ends the doubt.
struct UnsureSettings {
  AxisFlags nominals = {};
  std::array<bool, kDevices> formats = {};
  bool plane = false;
};

// The results screen's commands run only when the command buffer is written. Until then the live
// settings lack what they say.
struct HeldReportState : ReportState {
  // A later command may have put the live value in the place of the one given here.
  bool formats_in_doubt = false, plane_in_doubt = false;
  UnsureSettings unsure;
};
HeldReportState held_by_program();

void trust_report_settings();    // a new program begins
void doubt_report_settings();    // learning goes on after a run that may have left lines out
void note_written_commands();    // just before the command buffer is written
void note_discarded_commands();  // some of them may have run

// The nominals and limits that OK has confirmed for a feature of this program, for the axes given.
// Those of an earlier sitting are known once a run has judged the feature with them.
void note_confirmed(const std::string& feature, const AxisFlags& axes, const AxisTable& tolerance,
                    const double (&measured)[axis::kCount]);
// Puts those that still count into the table, and tells their axes.
AxisFlags confirmed_before(const std::string& feature, const double (&measured)[axis::kCount],
                           AxisTable& tolerance);
void forget_confirmed_nominals();  // another program has features of the same names

int PP_enter(int status);                 // saves the live settings and the work plane
void RestorePreview(const char* reason);  // and puts them back

}  // namespace qt7
