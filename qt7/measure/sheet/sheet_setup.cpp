// The settings of the sheet-metal commands, and the shafts that they touch with.
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/construct/vector_deviation.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/older_commands.h"
#include "qt7/measure/sheet/sheet_commands.h"

namespace qt7 {
namespace {

enum Contact : int { kBall = 0, kShaft = 1 };  // any other value: a distance is written

void set_overhang(double overhang) {
  sm.DefOverhang = overhang;
  propose_sheet_settings();
}

int read_setting(const Co& co, int slot, double& length) {
  return given(co, slot) ? read_length(co, slot, length) : kOk;
}

int read_overhang(Co& co, int slot, double& overhang) {
  if (!given(co, slot)) return kOk;
  const int contact = co.ar[slot].u.i;
  if (contact == kBall || contact == kShaft) {
    overhang = contact == kShaft ? cv()->tip.data.shaftoverhang : 0;
    return kOk;
  }
  if (const int error = expr(co.ar[slot].arg, overhang)) return set_status(co, slot, error);
  SystemAxis(kLength, overhang);
  return std::isfinite(overhang) ? kOk : set_status(co, slot, kErrBadRequest);
}

std::string overhang_question(double overhang) {
  enum { kChangedText = 337, kBeforeText, kNowText, kUseText };
  constexpr int kFirstContactWord = 169;
  const auto line = [](int text, double length, bool named) {
    const std::string word = GetSwitch(kFirstContactWord + (length == 0 ? kBall : kShaft));
    UserAxis(kLength, length);
    const int decimals = static_cast<int>(cv()->resolution[cv()->inch ? 1 : 0][0]);
    return '\n' + GetTextPtr(kText20, text) + format_text(" %.*lf", decimals, length) +
           (named ? " (" + word + ')' : "");
  };
  const bool known = sm.DefOverhang == 0 || sm.DefOverhang == cv()->tip.data.shaftoverhang;
  return GetTextPtr(kText20, kChangedText) + line(kBeforeText, sm.DefOverhang, known) +
         line(kNowText, overhang, true) + "\n " + GetTextPtr(kText20, kUseText) + '\n';
}

}  // namespace

int N_38803(Co& co, int) {
  SheetState set = sm;
  int sign = 0;
  if (const int error = GetIntNull(co, 0, sm.DefSamplePts, set.DefSamplePts)) return error;
  if (const int error = read_overhang(co, 1, set.DefOverhang)) return error;
  if (const int error = read_setting(co, 2, set.DefSampleRadius)) return error;
  if (const int error = read_setting(co, 3, set.DefSampleInc)) return error;
  if (const int error = read_setting(co, 4, set.Thickness)) return error;
  if (const int error = GetIntNull(co, 5, sm.LearnSample, set.LearnSample)) return error;
  if (const int error = GetIntNull(co, 6, DevSign, sign)) return error;
  sm = set;
  DevSign = sign;
  propose_sheet_settings();
  return kOk;
}

int N_38805(Co& co, int) {
  TipRecord& current = cv()->tip.data;
  std::string name = current.rname.str();
  TipShaft shaft;
  if (given(co, 0))
    if (const int error = tip_name(co, name)) return error;
  if (const int error = machine_direction(co, 1, shaft.direction)) return error;
  a_part2mach(shaft.direction, false, cv()->head_alignment, shaft.direction);
  if (const int error = read_length(co, 4, shaft.diameter)) return error;
  if (const int error = read_length(co, 5, shaft.overhang)) return error;
  const bool in_no_file = !given(co, 0) && current.rbyteoffset <= kNotFromFile;
  if (in_no_file)
    set_shaft(current, shaft);
  else if (const int error = tip_shaft(name, shaft))
    return given(co, 0) ? set_status(co, 0, error) : error;
  tip_StandList(kShaftValues);
  set_overhang(shaft.overhang);
  return kOk;
}

int CheckSM_Overhang(double overhang) {
  if (learning() && overhang != sm.DefOverhang &&
      !the_operator().PrteAskOk("", overhang_question(overhang)))
    return kErrAborted;
  set_overhang(overhang);
  return kOk;
}

}  // namespace qt7
