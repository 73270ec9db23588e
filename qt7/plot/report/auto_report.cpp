#include "qt7/plot/report/auto_report.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/run/dispatch_table.h"

namespace qt7 {
namespace {

int report_on(const FeatureRec& feature, const Device& device) {
  Co co;
  co.Command = "REPORT";
  co.Option = "FEATURE";
  co.comm_opt_num = op::kReportFeature;
  co.num_args_req = co.num_args_act = 4;
  co.ar[0].arg = feature.name.view();
  co.ar[1].ArgError = co.ar[2].ArgError = kErrArgumentEmpty;
  co.ar[3].arg = device.FileDesc.view();
  const Handler handler = FindFunc(co);
  return handler ? handler(co, 0) : kErrNoHandler;
}

bool wants_reports(const FileTable& table, int number) {
  const Device& device = table.FD[number];
  return table.FDAutoReport[number] && device.OpenFlag && number != kStatisticsFile &&
         (device.fd || number == kPrinter) && device.mode != kReadDevice &&
         !device.FileDesc.empty() && !(device.PrtAxes.empty() && device.UserFmt.empty()) &&
         number != table.FD[kPrinter].spool;
}

int report_everywhere(const FeatureRec& feature, FileTable& table) {
  // The statistics file takes its values from the reports of one device; when that one gets none,
  // it gets an empty one for their sake.
  const int32_t target = table.FD[kStatisticsFile].spool;
  const int followed = target > 0 && target < kDevices ? target : kTextArea;
  bool statistics_served = false;
  for (int i = 0; i < kDevices; ++i) {
    if (!wants_reports(table, i)) continue;
    if (const int bad = report_on(feature, table.FD[i])) return bad;
    statistics_served |= i == followed;
  }
  if (statistics_served || !table.FDAutoReport[kStatisticsFile]) return kOk;
  Device& device = table.FD[followed];
  const auto axes = device.PrtAxes;
  device.PrtAxes = "";
  const int result = report_on(feature, device);
  device.PrtAxes = axes;
  return result;
}

}  // namespace

int auto_report(const FeatureRec& feature) {
  FileTable& table = files();
  if (!table.FDAutoReport[kDevices]) return kOk;
  const int last_write = table.LastWriteFD;
  const int result = report_everywhere(feature, table);
  table.LastWriteFD = last_write;
  return result;
}

}  // namespace qt7
