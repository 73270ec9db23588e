// Numbers as the system writes them into program text.
#pragma once
#include <string>

namespace qt7 {

// Decimals -1: as configured, but in inches at least 3, or a learned move would end millimetres
// away; a scan program always gets 6. room counts the ending NUL; a longer text is cut to room
// characters and answered with kErrTooLong.
int StripTrail0s(std::string& text, int decimals, double value, int room);

using NumberText = int (*)(std::string& text, double value, int room);
int configured_number(std::string& text, double value, int room);

// These two have enough decimals, however few are configured.
// A nominal value or a tolerance: in inches the usual four decimals are steps of 0.0025 mm.
int judged_number(std::string& text, double value, int room);
// Where the ball touches, and its direction: along a rounded one it is taken off to beside the
// face.
int touched_number(std::string& text, double value, int room);

}  // namespace qt7
