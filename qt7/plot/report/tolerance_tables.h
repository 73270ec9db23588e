// Tolerances by number and by the name of a fit, from files of the operator.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace qt7 {

// Tolerances by code, and by class of the nominal value. Index 0 is always 0. Millimetres, also of
// a table that was written in inches.
struct ReportTable {
  bool inch = false;
  double code_upper[6] = {}, code_lower[6] = {};
  double nominal_upper[6] = {}, nominal_lower[6] = {};
};
extern ReportTable rtab;
[[nodiscard]] int LoadReportTable(std::string_view name);  // after an error the old one stays

// One table of fits is loaded at a time; after an error none is.
[[nodiscard]] int LoadIsoTable(std::string_view name);
void FreeIsoTable();

bool OkForIso(int32_t feature_id, int axis);
// The deviations of a fit for a diameter, all in the operator's units. The fit's name gets the case
// that tells holes (capitals) from shafts. False when the table doesn't have it.
bool FindIsoTolerance(int32_t feature_id, double diameter, std::string& fit, std::string& upper,
                      std::string& lower);

// The tables that reports start with. A program can do without, and load others.
void load_report_tables();

}  // namespace qt7
