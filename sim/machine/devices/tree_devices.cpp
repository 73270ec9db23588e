#include "sim/machine/devices/tree_devices.h"

#include <termios.h>

#include <cstdlib>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/settings/settings_file.h"
#include "sim/machine/devices/port_table.h"

namespace qt7::sim {
namespace {

// Empty: there is no tree.
std::string in_tree(std::string_view device) {
  const char* tree = std::getenv("QT7_ROOT");
  if (!tree || !*tree || make_directories(std::string(tree) + "/dev")) return {};
  return tree + std::string(device);
}

// The role's entry, with a serial device. Null: the table is full.
PortEntry* enter(PortTable& ports, std::string_view role) {
  PortEntry* port = ports.place_of(role);
  if (port && !port->device.view().starts_with("/dev/")) {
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
constexpr int32_t kNoRack = 0;

}  // namespace

FittedRack::FittedRack(int32_t rack) : rack_(rack), was_missing_(change_rack(kNoRack, rack)) {}

FittedRack::~FittedRack() {
  if (was_missing_) change_rack(rack_, kNoRack);
}

bool enter_port_table(std::string_view driver, std::string& controller, std::string& rack) {
  if (in_tree("/dev").empty()) return false;
  PortTable ports;
  PortEntry* servo = enter(ports, "SERVO");
  if (!servo) return false;
  servo->driver = driver;
  controller = in_tree(servo->device.view());
  if (const PortEntry* changer = enter(ports, "PCHANGER")) rack = in_tree(changer->device.view());
  return ports.save() == 0;
}

}  // namespace qt7::sim
