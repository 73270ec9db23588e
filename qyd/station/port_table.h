// The port table as its editor holds it. What the operator doesn't touch stays as it is stored.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "qt7/ipc/serial_ports.h"

namespace qt7::qyd {

struct PortRow {
  std::string device_list;  // empty: there are no models to choose from
  PortEntry entry;
};

class PortTable {
 public:
  // One row for each role of "uart.txt", repaired. Empty, or the file that can't be read.
  [[nodiscard]] std::string ReadUartFile();
  bool is_cut() const { return is_cut_; }  // rows may be empty that saving would write so
  // Types follow from roles and drivers. The first row whose device doesn't fit them, else -1.
  int first_misfit();
  [[nodiscard]] bool SaveUart() const;
  bool is_changed() const;  // since it was read

  std::vector<PortRow> rows;

 private:
  std::array<PortEntry, kPortEntries> stored_ = {};
  std::vector<PortRow> read_;
  bool is_cut_ = false;
};

// The line word
inline constexpr struct {
  int32_t bit;
  const char* name;
} kLineFlags[] = {{0x40, "CSTOPB"},  {0x80, "CREAD "},  {0x100, "PARENB"},
                  {0x200, "PARODD"}, {0x400, "HUPCL "}, {0x800, "CLOCAL"}};
int32_t line_or_usual(int32_t line);  // for one that was never set: 9600 baud, 8 bits
std::string baud_name(int32_t line);
std::string size_name(int32_t line);
int32_t with_next_baud(int32_t line);
int32_t with_next_size(int32_t line);

struct DeviceModel {
  std::string description, driver;
};
std::optional<std::vector<DeviceModel>> GetDeviceList(const std::string& list_name);
std::string GetBrand(std::string_view description);  // its first two words

}  // namespace qt7::qyd
