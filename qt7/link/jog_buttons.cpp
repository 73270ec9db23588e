#include "qt7/link/jog_buttons.h"

#include "qt7/link/command_line.h"
#include "qt7/link/controller.h"
#include "qt7/link/wait.h"

namespace qt7 {

int DoJogButtons(unsigned buttons) {
  enum Probe { kAnyProbe, kTouchTrigger, kOtherProbe };
  static constexpr struct {
    unsigned button;
    Probe probe;
    CommandTag tag;
  } kSwitches[] = {
      {kHitsOn, kTouchTrigger, kSwitchPrintsOn},     {kHitsOn, kTouchTrigger, kSwitchHitsOn},
      {kHitsOn, kOtherProbe, kSwitchScanningHitsOn}, {kPrintsOn, kAnyProbe, kSwitchPrintsOn},
      {kDoneOn, kAnyProbe, kSwitchDoneOn},           {kScanStart, kAnyProbe, kSwitchScanOn},
      {kHitsOff, kTouchTrigger, kSwitchHitsOff},     {kHitsOff, kAnyProbe, kSwitchPrintsOff},
      {kPrintsOff, kAnyProbe, kSwitchPrintsOff},     {kDoneOff, kAnyProbe, kSwitchDoneOff},
      {kScanStop, kAnyProbe, kSwitchScanOff}};
  if (buttons & kManualValues) valmanual();
  const Probe fitted = IsTTP() ? kTouchTrigger : kOtherProbe;
  for (const auto& row : kSwitches)
    if ((buttons & row.button) && (row.probe == kAnyProbe || row.probe == fitted))
      if (const int error = send_line(row.tag, "")) return error;
  return 0;
}

}  // namespace qt7
