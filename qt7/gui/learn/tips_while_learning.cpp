#include "qt7/gui/learn/tips_while_learning.h"

#include <string>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/gui/learn/pcd.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

bool agreed = false;

}  // namespace

bool may_measure_without_tip(const pcd& p) {
  constexpr int kNoneIsSelected = 1720, kMeasureAllTheSame = 1721;
  const bool measures = (p.type & (kFeatureRecord | kAcquires)) && !IsQualifyTip(p.minor);
  if (!measures || agreed || without_controller() || has_tip_in_use() || !tips_at_hand())
    return true;
  const std::string question =
      GetTextPtr(kText20, kNoneIsSelected) + "\n\n" + GetTextPtr(kText20, kMeasureAllTheSame);
  return agreed = the_operator().MsgeConfirm("MEAS_TIP", question);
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

void ask_about_tip_again() { agreed = false; }

}  // namespace qt7
