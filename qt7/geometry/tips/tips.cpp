#include "qt7/geometry/tips/tips.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/geometry/tips/tip_machine.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr double kNotSet = -999999;
std::string name_of_none() {
  constexpr int kNoNameText = 63;
  std::string name;
  GetTextStr(kText20, kNoNameText, name);
  return name;
}

}  // namespace

bool has_tip_in_use() { return cv()->tip.data.rname.view() != name_of_none(); }

void tip_init() {
  lprintf(trace::kTip, "<< tip_init\n");
  TipBlock& tip = cv()->tip;
  tip = {};
  tip.comp = 1;
  tip.data.rname = name_of_none();
  tip.data.rbyteoffset = kNotFromFile;
  tip.data.wristtype = static_cast<int16_t>(IntConf(setting::kMotorWrist));
  tip.data.probetype = static_cast<int16_t>(IntConf(setting::kProbeType));
  tip.refsphdia = RealConf(setting::kSphereDiameter);  // settings keep millimetres
  for (int i = 0; i < 3; ++i) {
    tip.refsph[i] = RealConf(setting::kReferenceX + i);
    tip.data.shaftvec[i] = kNotSet;
    tip.data.spmat[i][i] = 1;
  }
  std::fill_n(tip.data.wrist, 2, -1.0);
  tip.data.prbdia = RealConf(setting::kTipDiameter);
  tip_StandList(kProbeValues);
  reset_qualification();
  VqualState = 1;
  f_TruncFile(kTempTip, kTipFile);
  lprintf(trace::kTip, ">> tip_init\n");
}

void tip_diameter(double diameter) {
  TipRecord& tip = cv()->tip.data;
  tip.prbdia = diameter;
  if (tip.rbyteoffset == kNotCompensated) tip.rbyteoffset = kNotFromFile;
  tip_StandList(kProbeValues);
}

void tip_compensate(bool on) { cv()->tip.data.rbyteoffset = on ? kNotFromFile : kNotCompensated; }

void tip_offsets(const double offsets[3]) {
  TipBlock& tip = cv()->tip;
  tip.comp = std::any_of(offsets, offsets + 3, [](double offset) { return offset != 0; });
  std::copy_n(offsets, 3, tip.data.xyz);
}

void tip_StandList(int values) {
  const TipRecord& tip = cv()->tip.data;
  if (values & kProbeValues) {
    UpdateRsvDOUBLE(kRsvProbe, 8, tip.prbdia / 2);
    UpdateRsvDOUBLE(kRsvProbe, 10, tip.prbdia);
  }
  if (values & (kProbeValues | kShaftValues)) {
    UpdateRsvDOUBLE(kRsvShaft, 3, tip.shaftdiam / 2);
    UpdateRsvDOUBLE(kRsvShaft, 4, tip.shaftdiam);
  }
}

int tip_move(bool move) { return move ? the_tip_machine().move_wrist() : kOk; }

}  // namespace qt7
