// The shell's side of the message server: it starts the server and the printers, reads what the
// server reports, makes requests, and takes everything down.
#pragma once
#include <string>

#include "qyd/station/measuring_slot.h"

namespace qt7::qyd {

// False when another shell runs in this tree. Else what a crashed one left is stopped and removed.
bool take_over_tree();
[[nodiscard]] int InitMessage();  // 0 or -1
void CheckMess();                 // takes every waiting message; cheap, and called in every wait
MeasuringSlot& measuring();

void LoadTallyset(int value, int tag);  // these two only when installed
void LoadContour(int value);
bool SendToPrinter(const std::string& file, int code);
bool print_file(const std::string& file);  // waits: true once the spooler has its own copy

// For a change of the port table: the drivers are ended, awaited and started again.
void KillDevs();
[[nodiscard]] int GetPrtStatus();  // 0 when no printer has a driver any more, else -1
void start_printer_drivers();

// Whether the measuring program has gone. RemoveQT7 asks the operator first.
bool end_measuring_program(int tag, double limit_s);
bool end_program_or_tell(Run tag);
bool RemoveQT7();

void stop_server();  // waits as long as it lives: it may print for minutes

}  // namespace qt7::qyd
