#include "sim/machine/tree_devices.h"

#include <termios.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings.h"
#include "qt7/foundation/settings_file.h"
#include "qt7/ipc/serial_ports.h"

namespace qt7::sim {
namespace {

// Empty: there is no tree.
std::string in_tree(std::string_view device) {
  const char* tree = std::getenv("QT7_ROOT");
  if (!tree || !*tree || make_directories(std::string(tree) + "/dev")) return {};
  return tree + std::string(device);
}

// The role's entry, with a serial device. Null: the table is full.
PortEntry* enter(PortEntry (&ports)[kPortEntries], std::string_view role) {
  const auto named = [&](std::string_view name) {
    return std::ranges::find(ports, name, [](const PortEntry& port) { return port.name.view(); });
  };
  PortEntry* port = named(role) != std::end(ports) ? named(role) : named("");
  if (port == std::end(ports)) return nullptr;
  if (!port->device.view().starts_with("/dev/")) {
    port->name = role;
    port->connection = 'S';
    port->line = B9600 | CS8 | CREAD | CLOCAL;
    port->device = "/dev/M_" + std::string(role);
  }
  return port;
}

bool change_rack(int32_t from, int32_t to) {
  SettingsFile settings;
  if (settings.InitSysconfed(kVarel) || settings.conf[setting::kToolRack].whole() != from)
    return false;
  settings.conf[setting::kToolRack].set(to);
  return settings.WriteSysConfigFile(kVarel);
}
constexpr int32_t kNoRack = 0, kRackWithSlide = 2;

}  // namespace

FittedRack::FittedRack() : was_missing_(change_rack(kNoRack, kRackWithSlide)) {}

FittedRack::~FittedRack() {
  if (was_missing_) change_rack(kRackWithSlide, kNoRack);
}

bool enter_port_table(std::string_view driver, std::string& controller, std::string& rack) {
  constexpr const char* kPortTable = "/u/qt7/sys_data/files/uart.bin";
  if (in_tree("/dev").empty()) return false;
  PortEntry ports[kPortEntries];
  std::string before;
  if (read_file(kPortTable, before) == 0 && before.size() == sizeof ports)
    std::memcpy(static_cast<void*>(ports), before.data(), sizeof ports);
  PortEntry* servo = enter(ports, "SERVO");
  if (!servo) return false;
  servo->driver = driver;
  controller = in_tree(servo->device.view());
  if (const PortEntry* changer = enter(ports, "PCHANGER")) rack = in_tree(changer->device.view());
  const std::string_view after(reinterpret_cast<const char*>(ports), sizeof ports);
  return after == before || replace_file(kPortTable, after) == 0;
}

void mark_missing_part(bool missing) {
  const std::string mark = in_tree(kNoPartMark);
  if (mark.empty()) return;
  if (std::error_code ignored; missing)
    std::ofstream{mark};
  else
    std::filesystem::remove(mark, ignored);
}

}  // namespace qt7::sim
