// The one error that waits to be shown: macros and screens record it with its place, and it is
// shown once when their frame goes.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

void merr_set(int code);  // where the top frame is now
void merr_set_errno(int code);
void merr_set_fatal(int code);
void merr_set_msg(std::string_view text);
void merr_set_pcd(const Co& co, int code);

int merr_display(int code);  // shows what is pending; gives the code back
int merr_display_pcd(const Co& co, int code);

void print_merr(const char* caller);  // into the log; caller may be null

// The last row of the module table: it ends the process.
int merr_hook(int32_t command, int result, int32_t& subscription);

}  // namespace qt7
