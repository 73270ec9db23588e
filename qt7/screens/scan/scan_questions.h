// The questions before a scan starts.
#pragma once

namespace qt7 {

bool ScanExecStart();  // the operator has agreed, with OK or a key of the jog box

// A scan program of the wanted name exists.
enum class ProfileChoice { kEscape, kExecute, kAppend, kOverwrite };
ProfileChoice ProScreen();
// Whether the machine moves while it is run.
enum class ProfileRun { kEscape, kWithMoves, kWithoutMoves };
ProfileRun ask_how_to_run();

}  // namespace qt7
