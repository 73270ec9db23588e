// Looks ahead in the stored program for the commands that belong together.
#pragma once
#include <cstdint>

namespace qt7 {

// From the read position on. 9102 finds the end of the loop that the position is in; 36002 counts
// the manual hits that follow, 36201 and 13206 the moves and scan points. go_back leaves the
// position alone; otherwise the command that ended the count is read next. Their number or an
// error.
int CountCommands(int32_t code, bool go_back);

// Whether the command adds hits to the feature that waits for its DONE/.
bool brings_hits(int32_t code);
// Whether such a command, or a subroutine that may have some, stands before the next DONE/.
bool hits_follow();
// Whether the program turns the table to an angle before it brings any feature or calls another.
bool table_is_turned_first();

// Whether features are reported behind the program's last summary, which doesn't count them.
bool reports_follow_summary();

}  // namespace qt7
