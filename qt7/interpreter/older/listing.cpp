#include "qt7/interpreter/older/listing.h"

#include <algorithm>
#include <sstream>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/older/native_command.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/text_section.h"

namespace qt7::older {
namespace {

// Slots of REPORT/GLOBAL, and the first switch words of lists.
constexpr int kAxesSlot = 4, kStatisticsSlot = 5, kFormatSlot = 6, kModeSlot = 7;
constexpr int kFormatWords = 47, kModeWords = 96, kPlaneWords = 187, kNoYesWords = 250;
constexpr std::string_view kNoAxes = "0";

bool vector_tolerances = false;

ReportDefaults& settings() { return files().FDglobal; }
bool by_true_position(int mode) { return mode == kTruePosition || mode == kTruePositionMaterial; }

std::string marked(std::string axes, char letter, bool wanted) {
  if (!wanted) std::erase(axes, letter);
  if (wanted && !axes.empty() && axes != kNoAxes && axes.find(letter) == axes.npos) axes += letter;
  return axes;
}

int report_automatically(Co& co, bool on, bool for_statistics) {
  constexpr int kSwitchSlot = 4;
  NativeCommand automatic(co, op::kReportAuto);
  if (for_statistics) automatic.set(0, "STATISTICS");
  return automatic.set(kSwitchSlot, GetSwitch(kNoYesWords + on), on).run();
}

// The first pair of axes that spans one chooses the plane; without such a pair it stays.
int choose_plane(Co& co, std::string_view axes) {
  constexpr std::string_view kPairs[] = {"XY", "YZ", "ZX"};
  for (; !axes.empty(); axes.remove_prefix(1))
    for (int plane = 0; plane < 3; ++plane)
      if (axes.starts_with(kPairs[plane]))
        return NativeCommand(co, op::kReportStdPlane)
            .set(0, GetSwitch(kPlaneWords + plane), plane)
            .run();
  return kOk;
}

// LISTING/AXES and LISTING/STATAXES
int N_80379(Co& co, int) {
  const bool for_statistics = co.comm_opt_num == op::kListingStataxes;
  const bool any = given(co, 0) && !(co.ar[0].arg == "NONE");
  const std::string asked(any ? co.ar[0].arg.view() : kNoAxes);
  const std::string_view before = for_statistics ? settings().StatAxes : settings().PrtAxes;
  std::string axes = marked(asked, 'T', by_true_position(settings().TolMode));
  if (vector_tolerances || before.find('P') != before.npos) axes = marked(axes, 'P', true);

  NativeCommand global(co, op::kReportGlobal);
  if (for_statistics) global.set(0, "STATISTICS");
  if (const int error = global.set(for_statistics ? kStatisticsSlot : kAxesSlot, axes).run())
    return error;
  if (const int error = report_automatically(co, any, for_statistics)) return error;
  return for_statistics ? kOk : choose_plane(co, asked);
}

// LISTING/TOLERANCES: the axes follow the mode, with T for a true position and P for a vector.
int N_80380(Co& co, int) {
  vector_tolerances = co.ar[0].arg == "VECT-TOL";
  const int mode = vector_tolerances ? int{kByAxis} : co.ar[0].u.i;
  NativeCommand global(co, op::kReportGlobal);
  global.set(kModeSlot, GetSwitch(kModeWords + mode), mode);
  for (const auto& [slot, before] : {std::pair{kAxesSlot, settings().PrtAxes.str()},
                                     {kStatisticsSlot, settings().StatAxes.str()}}) {
    const std::string axes =
        marked(marked(before, 'T', by_true_position(mode)), 'P', vector_tolerances);
    if (axes != before) global.set(slot, axes);
  }
  return global.run();
}

int use_format(Co& co, int format) {
  const std::string name = settings().UserFmt.str();
  NativeCommand global(co, op::kReportGlobal);
  if (format == kByUserFormat)
    global.set(kFormatSlot, name, kOtherWord);
  else
    global.set(kFormatSlot, GetSwitch(kFormatWords + format), format);
  const int result = global.run();
  settings().UserFmt = name;  // for when the user format is chosen later
  return result;
}

// LISTING/FORMAT only names the user format.
int N_80367(Co& co, int) {
  const int before = settings().TolFormat;
  if (const int error = NativeCommand(co, op::kReportGlobal).take_as_written(kFormatSlot, 0).run())
    return error;
  return before == kByUserFormat ? kOk : use_format(co, before);
}

// LISTING/STYLE
int N_80381(Co& co, int) {
  const bool reported = co.ar[0].u.i <= kByUserFormat;
  if (reported)
    if (const int error = use_format(co, co.ar[0].u.i)) return error;
  return report_automatically(co, reported, false);
}

// LISTING/FEATURE
int N_80370(Co& co, int) {
  if (settings().PrtAxes.empty() && settings().UserFmt.empty()) {
    lprintf(trace::kFeat, "REPORT/; %s: NO OUTPUT\n", co.ar[0].arg.c_str());
    return kOk;
  }
  NativeCommand report(co, op::kReportFeature);
  report.take(0, 0).set(3, "PRINTER");
  if (!settings().PrtAxes.empty()) report.set(1, settings().PrtAxes);
  if (!settings().StatAxes.empty()) report.set(2, settings().StatAxes);
  auto& automatic = files().FDAutoReport;
  const auto before = std::to_array(automatic);
  std::ranges::fill(automatic, 0);
  const int result = report.run();
  std::ranges::copy(before, automatic);
  return result;
}

// LISTING/DIRECTORY
int N_80374(Co& co, int) {
  if (co.NumLines <= 0) return kOk;
  std::string text, part(current_part());
  if (const int error = ReadTextBufferRTL(co, text)) return error;
  std::istringstream(text) >> part;
  if (part.find('/') != part.npos || part.find("..") != part.npos)
    return error_about(kErrNameCharacter, part);
  return f_MakePath(part);
}

// LISTING/VALUES
int N_80377(Co& co, int) {
  if (co.NumLines <= 0) return kOk;
  std::string text;
  if (const int error = ReadTextBufferRTL(co, text)) return error;
  if (const int error = NativeCommand(co, op::kFileNewPage).set(0, "0").set(1, "SCREEN").run())
    return error;
  std::istringstream names(text);
  for (int slot = 0; slot < co.num_args_act - 1 && given(co, slot); ++slot) {
    std::string name;
    std::getline(names, name);
    name.resize(name.find_last_not_of(" \r") + 1);
    const std::string line = name + format_text(" %f\n", co.ar[slot].u.d);
    if (const int error = CheckFormFeed(kTextArea, kFeedOnly, line)) return error;
  }
  return kOk;
}

int redirect_to_printer(Co& co) {
  return NativeCommand(co, op::kPrinterRedirect).set(0, "P1").run();
}

// LISTING/RESET
int N_80392(Co& co, int) {
  if (const int error = f_MakePath(current_part())) return error;
  NativeCommand global(co, op::kReportGlobal);
  global.set(kAxesSlot, kNoAxes).set(kStatisticsSlot, kNoAxes);
  const int result = global.set(kFormatSlot, "MEASURED").set(kModeSlot, "BY_AXIS").run();
  const int redirected = redirect_to_printer(co);
  return result ? result : redirected;
}

// LISTING/ERASE. The name goes through a text variable, lest it be taken for one.
int N_80393(Co& co, int) {
  constexpr std::string_view kVariable = "dalvoOUTDEL";
  if (const int error = AddStringFeature(kVariable, co, kTextVariable, co.ar[0].arg)) return error;
  return NativeCommand(co, op::kFileDelete).set(0, kVariable).set(1, "NO").run();
}

// LISTING/REDIRECT
int N_80395(Co& co, int) {
  if (co.ar[0].arg == "PRINTER") return redirect_to_printer(co);
  NativeCommand redirect(co, op::kPrinterRedirect);
  return redirect.set(0, co.ar[0].arg, kOtherWord).set(1, "WRITE").run();
}

// LISTING/SPOOL
int N_80396(Co& co, int) {
  constexpr std::string_view kVariable = "dalvoOUTPRINT";
  int32_t& spool = files().FD[kPrinter].spool;
  if (spool == 0 || !(files().FD[spool].FileDesc == "SPOOL")) return kOk;
  if (const int error = AddStringFeature(kVariable, co, kTextVariable, files().FD[spool].FileName))
    return error;
  const int32_t before = std::exchange(spool, 0);
  const int result = NativeCommand(co, op::kFilePrint).set(0, kVariable).run();
  spool = before;
  return result;
}

// LISTING/CHART
int N_80397(Co& co, int) {
  const double unit_mm = cv()->inch ? kMmPerInch : 1;
  NativeCommand chart(co, op::kStatisticsChart);
  chart.set(0, "TALLYSET").set_number(1, "0", 0).set_number(2, "0", 0);
  chart.set_number(3, "7", 7 / unit_mm).set_number(4, "9.5", 9.5 / unit_mm);
  return chart.take(5, 0).take(6, 1).run();
}

}  // namespace

void register_listing() {
  static constexpr HandlerRow kRows[] = {
      {op::kListingFormat, N_80367},     {op::kListingFeature, N_80370},
      {op::kListingDirectory, N_80374},  {op::kListingValues, N_80377},
      {op::kListingAxes, N_80379},       {op::kListingStataxes, N_80379},
      {op::kListingTolerances, N_80380}, {op::kListingStyle, N_80381},
      {op::kListingReset, N_80392},      {op::kListingErase, N_80393},
      {op::kListingRedirect, N_80395},   {op::kListingSpool, N_80396},
      {op::kListingChart, N_80397}};
  add_handlers(kRows);
}

void reset_listing() { vector_tolerances = false; }

}  // namespace qt7::older
