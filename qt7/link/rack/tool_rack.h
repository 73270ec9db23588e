// The probe change rack: which one stands on the machine, and which probes lie in it.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

// Racks in use. A machine with two racks is configured as 4, 6, 8 or 9.
enum ToolRack : int32_t {
  kRackAcr1 = 1,
  kRackSlide = 2,
  kRackScr200 = 3,
  kRackMcr20 = 5,
  kRackAcr3 = 7
};

struct ToolRackData {
  int32_t qualified_at = 0;     // seconds; without a calibration file the start of the program
  FixedText<25> tool_names[9];  // 1 to 8: the probes in the slots, upper case
  int32_t slot_of_tool = 0;     // of the probe on the head; 0: none known
  FixedText<80> calibration_file, inventory_file;
  FixedText<16> subprogram;  // changes the tool
  int32_t rack = 0;          // ToolRack in use
  int32_t configured = 0;    // 0: there is none
};
extern ToolRackData ToolData;

inline constexpr std::string_view kLastRackFile = "LastRackUsed";  // holds the rack's number

int tool_init(int flag);      // reads the rack's files; -1 forgets what was known first
bool has_rack(int32_t rack);  // in use or beside that one
int FindToolMatch(std::string_view tool);  // slot 1 to 8, 0 when the rack hasn't got it

}  // namespace qt7
