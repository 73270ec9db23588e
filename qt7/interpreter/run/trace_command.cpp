#include "qt7/interpreter/run/trace_command.h"

#include <algorithm>

#include "qt7/foundation/log.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/store/record_dumps.h"

namespace qt7 {

void PrintCo(const Co& co) {
  if (!(debuglevel & trace::kCo)) return;
  const auto low_word = [](int64_t value) { return static_cast<int32_t>(value); };
  lprintf(trace::kCo, "\nLLF Lineno: %d\nCommand Offset %d\n", co.Lineno, low_word(co.CommOffset));
  lprintf(trace::kCo, "Command: %s %s %s\n", co.Label.str().c_str(), co.Command.str().c_str(),
          co.Option.str().c_str());
  lprintf(trace::kCo, "ComFunc = %d\n", co.ComFunc);
  lprintf(trace::kCo, "NumLines: %d   txt = %d\n", co.NumLines, low_word(co.txt));
  lprintf(trace::kCo, "NumArgsReq: %d   NumArgsAct: %d\n", co.num_args_req, co.num_args_act);
  const int arguments = std::clamp(co.num_args_act, 0, kMaxArguments);
  for (int i = 0; i < arguments; ++i) lprintf(trace::kCo, " %d:%s", i, co.ar[i].arg.str().c_str());
  if (arguments) lprintf(trace::kCo, "\n");
  lprintf(trace::kCo, "Command/Option ID: %d\n\n", co.comm_opt_num);
}

namespace {

void dump_report_settings(uint32_t mask, const char* label, const void* record, intptr_t) {
  const auto& device = *static_cast<const Device*>(record);
  lprintf(mask,
          "\n%s : FDTOLERANCE - PrtAxes = %s\n"
          " TolMode = %d; TolFormat = %d; UserFmt = %s; DecPrec = %d %d\n"
          " TextFlag = %d; OutPutFlag = %d\n",
          label, device.PrtAxes.str().c_str(), device.TolMode, device.TolFormat,
          device.UserFmt.str().c_str(), device.DecPrec[0], device.DecPrec[1], device.TextFlag,
          device.OutPutFlag);
}

}  // namespace

void register_dumps() {
  register_record_dumps();
  set_record_dump(kDumpReportSettings, dump_report_settings);
}

}  // namespace qt7
