#include "qt7/gui/learn/tips_while_learning.h"

#include <set>
#include <string>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/gui/learn/pcd.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/wrist_table.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

std::set<std::string> agreed_to;

std::string shown_diameter() {
  double diameter = cv()->tip.data.prbdia;
  UserAxis(kLength, diameter);
  return format_text("%.*f ", cv()->inch ? 4 : 3, diameter) + (cv()->inch ? "in" : "mm");
}

// Its offset is that of the angles at which it was qualified.
bool wrist_has_left(const TipRecord& tip) {
  FileHead head;
  TipRecord qualified;
  return f_ReadRecName(kTempTip, tip.rname, kTipFile, head, &qualified) >= 0 &&
         qualified.npts != 0 && !same_wrist(qualified.wrist, tip.wrist);
}

std::string doubt_about_tip() {
  constexpr int kNoneIsSelected = 1720, kWristHasTurned = 1732, kSelectAnother = 1733;
  const TipRecord& tip = cv()->tip.data;
  if (!has_tip_in_use()) return GetTextPtr(kText20, kNoneIsSelected) + '\n' + shown_diameter();
  if (!wrist_has_left(tip)) return "";
  return GetTextPtr(kText20, kWristHasTurned) + ' ' + tip.rname.str() + '\n' +
         GetTextPtr(kText20, kSelectAnother) + format_text(" %g, %g", tip.wrist[0], tip.wrist[1]);
}

}  // namespace

bool may_measure_with_tip(const pcd& p) {
  constexpr int kMeasureAllTheSame = 1721;
  const bool measures = (p.type & (kFeatureRecord | kAcquires)) && !IsQualifyTip(p.minor);
  if (!measures || without_controller()) return true;
  const std::string doubt = doubt_about_tip();
  if (doubt.empty() || agreed_to.contains(doubt)) return true;
  const std::string question = doubt + "\n\n" + GetTextPtr(kText20, kMeasureAllTheSame);
  if (!the_operator().MsgeConfirm("MEAS_TIP", question)) return false;
  agreed_to.insert(doubt);
  return true;
}

int new_label(int32_t code, std::string& name) {
  const int result = GetNewName(code, name);
  if (result < 0 || !IsQualifyTip(code) || cv()->tip.file_name.empty()) return result;
  const std::string stem = name.substr(0, name.find_last_not_of("0123456789") + 1);
  int number = leading_integer(std::string_view(name).substr(stem.size()));
  FileHead head;
  TipRecord tip;
  while (f_ReadRecName(kTempTip, name, kTipFile, head, &tip) >= 0)
    name = stem + std::to_string(++number);
  return result;
}

void ask_about_tip_again() { agreed_to.clear(); }

}  // namespace qt7
