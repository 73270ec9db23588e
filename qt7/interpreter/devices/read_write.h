// Formatted READ and WRITE of part programs, and the pages of report devices.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

void register_read_write_handlers();

// Formats the values of a command. Port and device writes go out; for other commands the result
// takes the place of the format.
int DoPrintf(int device, std::string& format, Co& co);
// Stores the fields of a line in the variables that arguments 3, 4, ... name.
int DoScanf(std::string_view line, std::string_view format, Co& co);
int DoScanfCount();  // how many fields the last DoScanf stored

enum FormFeedMode : int { kFeedWithHeader = -1, kFeedOnly = -2 };

// Interprets escapes and page breaks of the text and writes it.
int CheckFormFeed(int device, int form_feed_mode, std::string_view text);
// Before `lines` lines are written: 1 when they start a page, 0 when they go on with one (after
// `blank` empty lines). Fewer than 0 lines force a new page; FormFeedMode says how.
int CheckNewPage(int lines, int device, int blank);
int WriteNLine(std::string_view text, int line_count, int device);
int WriteLine(std::string_view text, int device);  // counts the lines itself

// Without pages.
int DoWrite(int device, std::string_view text);
int Fflush(int device);

// One line from a serial port; -82 after a jump to the port's time-out label.
int PortReader(int port, int max_length, std::string& line);

}  // namespace qt7
