#include "qt7/interpreter/devices/tip_summary.h"

#include <initializer_list>
#include <vector>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/alignment/head_alignment.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {
namespace {

enum Label {
  kName = 1,
  kOffset,
  kWrist,
  kDiameter,
  kSphereCentre,
  kFormError,
  kCompensated,
  kYes = 91,
  kProbe = 240,
  kShaftDirection,
  kShaftDiameter,
  kOverhang,
  kApex,
  kApexDirection,
  kApexAngle,
  kTipsInFile = 249
};
constexpr int kProbeKinds = 259;  // switch words

std::string label(Label number) { return GetTextPtr(kText20, number); }

class TipLines {
 public:
  explicit TipLines(int decimals) : decimals_(decimals) {}

  void add(const std::string& line) { lines_.push_back(line + '\n'); }
  void add(Label text, std::string_view word) { add(label(text) + ' ' + std::string(word)); }
  void add(Label text, UnitKind unit, std::initializer_list<double> values) {
    std::string line = label(text);
    for (double value : values) {
      if (const int bad = GetUserUnits(unit, value); bad < 0 && error_ == 0) error_ = bad;
      line += ' ' + user_value_text(unit, value, 10, decimals_);
    }
    add(line);
  }
  void add(Label text, UnitKind unit, const double v[3]) { add(text, unit, {v[0], v[1], v[2]}); }

  const std::vector<std::string>& lines() const { return lines_; }
  int error() const { return error_; }

 private:
  int decimals_, error_ = 0;
  std::vector<std::string> lines_;
};

void describe(const TipRecord& tip, TipLines& out) {
  out.add(kName, tip.rname);
  out.add(kOffset, kLength, tip.xyz);
  if (tip.wristtype != 0) out.add(kWrist, kNoUnit, {tip.wrist[0], tip.wrist[1]});
  if (tip.taper != 1) out.add(kDiameter, kLength, {tip.prbdia});
  if (tip.npts != 0) {
    out.add(kSphereCentre, kLength, tip.ram);
    out.add(kFormError, kLength, {tip.formerr});
  }
  if (tip.vectcomp) out.add(kCompensated, label(kYes));
  if (tip.npts != 0) out.add(kProbe, GetSwitch(kProbeKinds + tip.probetype));
  double shaft[3];
  shaft_in_force(tip).copy_to(shaft);
  if (tip.shaftdiam != 0) {
    a_mach2part(shaft, false, cv()->part_alignment, shaft);
    out.add(kShaftDirection, kNoUnit, shaft);
    out.add(kShaftDiameter, kLength, {tip.shaftdiam});
    out.add(kOverhang, kLength, {tip.shaftoverhang});
  }
  if (tip.taper == 1) {
    out.add(kApex, kLength, tip.apex);
    out.add(kApexDirection, kNoUnit, shaft);
    out.add(kApexAngle, kAngle, {tip.angle});
  }
  out.add("");
}

int put(const std::string& line, int device, std::string* text) {
  if (!text) return WriteLine(line, device);
  *text += line;
  return 0;
}

int decimals_of(int device) {
  if (device < 0 || device >= kDevices) return cv()->decimals;
  return files().FD[device].DecPrec[cv()->inch ? 1 : 0];
}

int list_tip(const TipRecord& tip, int device, bool own_page, std::string* text) {
  TipLines out(decimals_of(device));
  describe(tip, out);
  if (out.error() < 0) return out.error();
  if (!text && own_page)
    if (const int bad = CheckNewPage(static_cast<int>(out.lines().size()), device, 0); bad < 0)
      return bad;
  for (const std::string& line : out.lines())
    if (const int bad = put(line, device, text); bad < 0) return bad;
  return 0;
}

// "temptip" is emptied without leaving a head.
bool has_no_tips(int opened) {
  return opened == kErrFileMissing || opened == kErrHeadUnreadable || opened == kErrOnlyHead;
}

int list_all(int device, std::string* text) {
  FileHead head;
  const int opened = f_ReadOpen(kTempTip, kTipFile, head);
  if (opened < 0 && !has_no_tips(opened)) return opened;
  std::vector<TipRecord> tips;
  for (TipRecord tip; f_ReadNext(&tip) == 0;) tips.push_back(tip);
  f_ReadClose();
  const std::string file = cv()->tip.file_name.str();
  int result = put('\n' + label(kTipsInFile) + ' ' + file + "\n\n", device, text);
  for (std::size_t i = 0; result >= 0 && i < tips.size(); ++i)
    result = list_tip(tips[i], device, false, text);
  return result;
}

}  // namespace

int TipSummary(std::string_view name, int device, std::string* text) {
  lprintf(trace::kTip, "<< TipSummary\n");
  if (text) text->clear();
  int result;
  if (name.starts_with('?')) {
    result = list_all(device, text);
  } else {
    const std::string wanted = name.empty() ? cv()->tip.data.rname.str() : std::string(name);
    FileHead head;
    TipRecord tip;
    result = f_ReadRecName(kTempTip, wanted, kTipFile, head, &tip);
    if (result >= 0) result = list_tip(tip, device, true, text);
    if (has_no_tips(result)) result = kErrNoTip;
  }
  lprintf(trace::kTip, ">> TipSummary: RetVal = %d\n", result);
  return result;
}

}  // namespace qt7
