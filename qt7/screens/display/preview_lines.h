// A feature's report as it is shown before the running program goes on.
#pragma once
#include <string>
#include <vector>

namespace qt7 {

struct PreviewRecord {
  std::string name;
  bool has_form_error = false;
  double deviation = 0, minimum = 0, maximum = 0, form_error = 0;
  std::string axes;
  int tolerance_mode = 0, format = 0;
  std::string custom_format;  // of kByUserFormat
  int standard_plane = 0;
  std::string report;
};

struct PreviewLines {
  std::string title, axes, format, tolerance, standard_plane;
  std::string form_error, minimum, maximum, deviation;
};
PreviewLines preview_lines(const PreviewRecord& record);

// Words that the report commands take for them.
std::vector<std::string> tolerance_mode_names();
std::vector<std::string> report_format_names();
std::vector<std::string> standard_plane_names();

}  // namespace qt7
