// Reads the text of a scan program, command by command, and leaves its directory alone: a part
// program may be running the same scan. InitToolGen comes first; no lock is needed.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

struct ScanCommand {
  Co co;
  std::string_view text;  // as it stands in the file, with its text block and its line end
  int line = 0;

  int32_t code() const { return co.comm_opt_num; }
  std::string_view word(int slot) const;
  std::optional<double> number(int slot) const;  // 0 when it is left out; none for an expression
  int choice(int slot, int otherwise = 0) const;
};

// Where x, y, z, i, j, k of a point stand; none for other commands.
std::optional<int> first_point_slot(int32_t code);

// The choices of SCAN/SETUP and SCAN/REFERENCE.
enum ScanType { kProfileScan, kSurfaceScan, kCurveScan, kCylindricScan };
inline constexpr int kGridReference = 1;

struct ScanFault {
  int error = 0;
  int line = 0;  // 0: the file as a whole
  explicit operator bool() const { return error != 0; }
};
// Ends at the first faulty line, or when visit answers an error.
[[nodiscard]] ScanFault read_scan_program(std::string_view path,
                                          const std::function<int(const ScanCommand&)>& visit);

}  // namespace qt7
