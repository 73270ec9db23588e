#include "qyd/startup/tool_changer.h"

#include <algorithm>
#include <cstdio>

#include "qt7/foundation/safe_file.h"
#include "qyd/startup/serial_line.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

constexpr struct Rack {
  int type;
  const char* inventory;
} kRacks[] = {{1, "ToolInvList"}, {2, "ToolInvList"}, {4, "TIL.ACR1"}, {6, "TIL.ACR1"}};

bool head_is_empty(std::string_view inventory) {
  inventory.remove_prefix(std::min(inventory.find_first_not_of(" \t\r\n"), inventory.size()));
  return inventory.starts_with("NONE") || inventory.starts_with("EMPTY") ||
         inventory.starts_with("NOTOOL");
}

}  // namespace

void FixToolChanger(bool before_homing) {
  const Rack* rack = std::ranges::find(kRacks, GetToolChanger(), &Rack::type);
  if (rack == std::end(kRacks)) return;
  PortEntry port;
  SerialLine line;
  std::string inventory;
  if (PORTgetcodes("PCHANGER", port) < 0) {
    std::printf("ERROR: PCHANGER not in GetPortCodes\n");
  } else if (line.open(port, port.device, false)) {
    std::printf("ERROR: %s not available\n", "/dev/M_PCHANGER");
  } else if (read_file(std::string("/u/qt7/run_data/toolchange/") + rack->inventory, inventory)) {
    std::printf("ERROR: Inventory file not available\n");
  } else {
    const std::string_view commands = !head_is_empty(inventory) ? "KJ"
                                      : before_homing           ? "DI"
                                                                : "DJ";
    for (const char command : commands) {
      line.write(std::string{command, '\r'});
      pause_s(2);
    }
  }
}

}  // namespace qt7::qyd
