#include "qt7/measure/align321/convergence.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/align321/display.h"
#include "qt7/measure/align321/features.h"
#include "qt7/measure/align321/state.h"

namespace qt7 {
namespace {

enum Text { kTitle = 310, kLimit, kTolerance, kPass, kMean, kAnd, kMore, kWhatNow = 322 };
enum Choice { kMeasureAgain, kAccept, kGiveUp };
constexpr int kChoices = 323, kColumnsText = 12, kNoYesWords = 250;
constexpr int kColumns = 80, kTitleLines = 5, kFeaturesInQuestion = 6;

std::string text(int number) { return GetTextPtr(kText20, number); }
double shown(double mm) { return cv()->inch ? mm / kMmPerInch : mm; }

// A value that rounds to zero has no sign.
std::string column(int width, double mm) {
  const int decimals = static_cast<int>(cv()->resolution[cv()->inch ? 1 : 0][0]);
  const double value = shown(mm);
  const bool zero = std::fabs(value) < 0.5 * std::pow(10, -decimals);
  return format_text(" %*.*lf", width, decimals, zero ? 0 : value);
}

void add_pass_to_title(const Nom321& data, double mean) {
  std::string& title = Misc321.title;
  if (Misc321.passes <= 2) {
    const std::string heading = text(kTitle);
    title = std::string(std::max<int>(1, (kColumns - std::ssize(heading)) / 2), ' ') + heading;
    title += format_text("\n\n%s%4d     %s%8.5lf\n", text(kLimit).c_str(), data.most_passes,
                         text(kTolerance).c_str(), shown(data.tolerance_mm));
  }
  title += format_text("%s%4d     %s%8.5lf\n\n", text(kPass).c_str(), Misc321.passes,
                       text(kMean).c_str(), shown(mean));
}

std::string feature_line(const Nom321Feat& feature, const std::string& axis) {
  std::string line = format_text("%-10.10s", feature.fields[kNameField].c_str());
  for (int i = 0; i < 3; ++i) line += column(10, feature.in_part[i]);
  line += column(9, feature.deviation) + '(' + axis + ')';
  line +=
      Misc321.passes == 1 ? std::string(10, ' ') : column(9, feature.deviation - feature.previous);
  return line + std::string(7, ' ') + GetSwitch(kNoYesWords + feature.in_tolerance) + '\n';
}

struct Status {
  std::string all, misfits;
  int features = 0, misfit_count = 0;
};

Status list_features(const Nom321& data) {
  Status status;
  status.all = status.misfits = GetTextPtr(kText80, kColumnsText) + '\n';
  for (int group = 0; group < kNominalGroups; ++group) {
    for (const Nom321Feat& feature : data.groups[group]) {
      const std::string line = feature_line(feature, data.items[kAxisItem + group]);
      status.all += line;
      ++status.features;
      if (!feature.in_tolerance && ++status.misfit_count <= kFeaturesInQuestion)
        status.misfits += line;
    }
  }
  if (const int more = status.misfit_count - kFeaturesInQuestion; more > 0)
    status.misfits += format_text("%s %d %s\n", text(kAnd).c_str(), more, text(kMore).c_str());
  return status;
}

int print(const Status& status) {
  const int device = Misc321.device;
  if (const int page = CheckNewPage(status.features + kTitleLines, device, 1); page < 0)
    return page;
  if (const int error = WriteLine(Misc321.title + status.all, device); error < 0) return error;
  return Fflush(device);
}

int Display321AlignStatus(const Nom321& data, double mean) {
  add_pass_to_title(data, mean);
  const Status status = list_features(data);
  const bool last_pass = Misc321.passes >= data.most_passes;
  const bool due =
      Misc321.print_mode == Running321::kPrintedEachPass || Misc321.converged || last_pass;
  if (due && Misc321.device != kTextArea && Misc321.print_mode != Running321::kNeverPrinted)
    if (const int error = print(status)) return error;

  if (last_pass && !Misc321.converged) {
    const std::string choices[] = {text(kChoices + kMeasureAgain), text(kChoices + kAccept),
                                   text(kChoices + kGiveUp)};
    const int choice = the_alignment_display().choose(status.misfits, text(kWhatNow), choices);
    if (choice < 0) return choice;
    if (choice == kGiveUp) return kErrAborted;
    Misc321.converged = choice == kAccept;
  }
  the_alignment_display().StatWinDisplay(Misc321.title + status.all);
  return kOk;
}

}  // namespace

int Converge321(Nom321& data) {
  double sum = 0;
  int features = 0;
  Misc321.converged = true;
  for (int group = 0; group < kNominalGroups; ++group) {
    const int axis = data.axis(group);
    for (Nom321Feat& feature : data.groups[group]) {
      if (const int error = load_actual(feature)) return error;
      a_mach2part(feature.actual.v, true, cv()->part_alignment, feature.in_part.v);
      feature.previous = feature.deviation;
      feature.deviation = std::fabs(feature.nominal[axis] - feature.in_part[axis]);
      feature.in_tolerance = feature.deviation <= data.tolerance_mm;
      Misc321.converged &= feature.in_tolerance;
      sum += feature.deviation;
      ++features;
    }
  }
  const int result = Display321AlignStatus(data, sum / features);
  lprintf(trace::k321, "%s: Retval = %d; HasConverged = %d\n", "Converge321", result,
          Misc321.converged);
  return result;
}

}  // namespace qt7
