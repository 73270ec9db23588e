// Features are reported as soon as they are stored, on the devices that a program chose for that.
#pragma once

namespace qt7 {

void register_auto_report();

}  // namespace qt7
