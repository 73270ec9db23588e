// Scans that the controller delivers point by point.
#pragma once
#include <string_view>

namespace qt7 {

[[nodiscard]] int DoScanManual();  // the operator leads the probe
[[nodiscard]] int DoScanLPLine();  // the controller follows LPScanLineData
[[nodiscard]] int ScanGetPointsFromFile(std::string_view path);

}  // namespace qt7
