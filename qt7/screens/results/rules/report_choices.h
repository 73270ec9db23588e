// What the operator chooses on the results screen for one feature: devices, axes, formats, modes.
// Only the output flags change the live settings.
#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/learn/pcd.h"
#include "qt7/screens/results/rules/report_state.h"

namespace qt7 {

inline constexpr int kDeviceRows = 4, kStatisticsRow = 3, kEmptyRow = -1;
enum ResultsMode { kCartesian, kPolar, kSpherical, kAllCoordinates, kNoMode };

class ReportChoices {
 public:
  ReportChoices() { filesON.fill(true); }

  // For the feature that the record names first. The selected devices and the mode stay from one
  // feature to the next.
  [[nodiscard]] int begin(const pcd& record);

  // The feature, in part coordinates and the operator's units.
  FeatureRec feature;
  int32_t PP() const { return feature.id; }
  bool has_position() const;
  double measured[axis::kCount] = {};
  AxisFlags featON = {};

  HeldReportState held;  // what the edited copies are compared with
  Devices resFD;
  AxisTable Tolppv = {};
  AxisFlags confirmed = {};  // on the tolerance screen
  std::string text;          // of the operator, for the devices whose text flag is set

  std::array<bool, kDevices> filesON;
  std::array<int, kDeviceRows> resINDEX = {kEmptyRow, kEmptyRow, kEmptyRow, kEmptyRow};
  int resACTIVE = 0;   // the row whose menu was opened last
  int fileACTIVE = 0;  // the row whose report is previewed
  int resMODE = kCartesian;

  Device& device_of(int row) { return resFD[resINDEX[row]]; }
  const Device& device_of(int row) const { return resFD[resINDEX[row]]; }
  bool has_report(int row) const;  // it holds a device, and not the statistics

  AxisFlags axesON() const;             // offered for the active row
  bool is_reported() const;             // by some device
  AxisFlags outputON() const;           // printed by some device, or needed to judge what it prints
  std::string statistics_axes() const;  // that a run has while it makes the reports
  bool offers_tolerance_mode(int mode) const;

  void files_ok(const std::vector<bool>& selected);
  void set_FILE_FILE(int row);
  void toggle_output(int row);
  void report_on_all_rows();  // with the usual axes, if there are none
  // A text goes where the report goes until the operator chooses.
  void propose_text_devices();
  // These three are for the active row.
  void axes_ok(const std::vector<bool>& chosen);
  void set_FILE_TOL(int tolerance_mode);
  void set_format(int format, std::string_view user_format = {});
  void set_mode(int mode);
  void set_standard_plane(int plane);

  // The report of the previewed row's device; empty without one.
  [[nodiscard]] int preview(std::string& report) const;

 private:
  void set_resINDEX();
  void propose_plane();
  void set_PrtAxes();
  void set_resFILE();
  AxisFlags offered_axes(bool with_true_position) const;
  std::string usual_axes() const;
  void take_given_axes(const pcd& record);
};

std::string format_name(const ReportSettings&);  // as REPORT/FORMAT takes it
std::vector<std::string> results_mode_names();

}  // namespace qt7
