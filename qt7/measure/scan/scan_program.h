// The commands that open and close a scan, and those that describe it.
//
// SCAN/PROFILE and SCAN/SURFACE call a scan program, the nominal. From its SCAN/START to its
// SCAN/END a run writes a second one beside it, the actual, with the points that it measures.
#pragma once
#include <cstdint>
#include <string_view>

namespace qt7 {

// Stores how many points the whole scan has, or its last line or grid.
[[nodiscard]] int CreateScanFeature(int32_t kind, std::string_view name);

void register_scan_handlers();  // those of the scanning commands too

}  // namespace qt7
