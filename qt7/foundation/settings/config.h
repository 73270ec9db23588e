// The installation's numbered settings, "/u/qt7/sys_data/files/sysconfed.bin".
#pragma once
#include <string>

#include "qt7/foundation/settings/settings.h"

namespace qt7 {

extern int ConfErr;  // of the last read: 0 found or defaulted, 2 no such item

// Reads the file again, so changes of the settings editor are seen. 0, -240 or -22.
int InitConfigure();
void CloseSysconfed();

int IntConf(int item);
double RealConf(int item);
// Null when the item is neither in the file nor has a default. Valid until the next call.
const char* TextConf(int item);

}  // namespace qt7
