// What a driver's printer is: the line of CONFIG with its description.
#pragma once
#include <string_view>

#include "qt7/plot/printers/printer_table.h"

namespace qt7::driver {

struct Definition : PrinterDefinition {
  int timeout_s = 60;
  int serial_pause_ms = 0;  // after each instruction to a pen plotter
  int pens = 2;             // 0: they are defined from colours
  int hpgl_version = 0;     // 2: HP-GL/2

  bool is_japanese() const { return fonts == 'K'; }
  const char* name() const { return description.c_str(); }  // in the log
};

// Reads the line and its code file. False: there is no usable line, and the printer counts as a
// black dot-matrix printer without codes.
bool ReadCodes(std::string_view description, int printer, Definition& definition);

}  // namespace qt7::driver
