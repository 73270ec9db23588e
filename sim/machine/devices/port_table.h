// The tree's port table, for stand-ins of devices that enter themselves in it.
#pragma once
#include <cstring>
#include <string>
#include <string_view>

#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/serial_ports.h"

namespace qt7::sim {

class PortTable {
 public:
  PortTable() {
    if (read_file(kPath, before_) == 0 && before_.size() == sizeof ports_)
      std::memcpy(static_cast<void*>(ports_), before_.data(), sizeof ports_);
  }

  // The role's entry, else a free one without a name. Null: the table is full.
  PortEntry* place_of(std::string_view role) {
    for (const std::string_view name : {role, {}})
      for (PortEntry& port : ports_)
        if (port.name == name) return &port;
    return nullptr;
  }

  [[nodiscard]] int save() const {
    const std::string_view after(reinterpret_cast<const char*>(ports_), sizeof ports_);
    return after == before_ ? 0 : replace_file(kPath, after);
  }

 private:
  static constexpr const char* kPath = "/u/qt7/sys_data/files/uart.bin";

  PortEntry ports_[kPortEntries];
  std::string before_;
};

}  // namespace qt7::sim
