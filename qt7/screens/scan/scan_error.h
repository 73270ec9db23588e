// A scan has failed: the operator chooses how it goes on. The choices are bits of ScanRecovery.
#pragma once

namespace qt7 {

int GetDoSync();  // stops the machine's work for an open scan; the valid choices, 0 without one
int SetDoSync(int choice);  // brings programs, files and hits in step; gm's command is next
int GetScanErrOption();     // asks; 0: the failure is no scan's, or the run was ended meanwhile

}  // namespace qt7
