// A scan that the machine makes, with the screen on which the operator pauses or ends it.
#pragma once
#include <string_view>

namespace qt7 {

int scan_entry();                         // learns the record of AR and its DONE/. 0 or an error
int xscan_entry(std::string_view title);  // in a run
bool arg_scanerr();                       // whether the recovery of scans has dealt with a failure

}  // namespace qt7
