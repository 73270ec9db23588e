#include "xeq/cvmon/current_values.h"

#include <cmath>
#include <initializer_list>

#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/shown_angle.h"
#include "qt7/ipc/segments/coordinate_frames.h"

namespace qt7 {
namespace {

using Names = std::initializer_list<const char*>;
const Names kSwitch = {"DISABLED", "ENABLED"}, kAngleUnits = {"RAD", "DEG", "DMS"};

// A value without a name shows as its number.
std::string name(int value, Names names) {
  const bool has_one = value >= 0 && value < std::ssize(names) && names.begin()[value];
  return has_one ? names.begin()[value] : std::to_string(value);
}

class Listing {
 public:
  explicit Listing(const StatusSegment& status) : s_(status) {}

  std::vector<std::string> lines() {
    position();
    modes();
    alignment("Part Alignment", s_.part_alignment);
    if (s_.table_alignment.state == 1) alignment("Table Alignment", s_.table_alignment);
    if (s_.head_alignment.state == 1) alignment("Head Alignment", s_.head_alignment);
    tip();
    line("Volcomp: state = %s", name(s_.volcomp_switch, kSwitch).c_str());
    if (s_.apex_state == 1) apex();
    return lines_;
  }

 private:
  template <typename... Values>
  void line(const char* format, Values... values) {
    lines_.push_back(format_text(format, values...));
  }
  double shown(double mm) const { return s_.inch ? mm / kMmPerInch : mm; }

  void position() {
    double p[3], v[3];
    a_mach2part(s_.counter_xyz, true, s_.part_alignment, p);
    a_mach2part(s_.counter_ijk, false, s_.part_alignment, v);
    line("X = %10.4lf   Y = %10.4lf   Z = %10.4lf", shown(p[0]), shown(p[1]), shown(p[2]));
    line("I = %10.4lf   J = %10.4lf   K = %10.4lf", v[0], v[1], v[2]);
    line("A = %lf   B = %lf   W = %lf %s", s_.counter_a, s_.counter_b,
         deg2what(s_.counter_table, s_.second_angle_format, 6),
         name(s_.second_angle_format, kAngleUnits).c_str());
  }

  void modes() {
    const Names run_modes = {nullptr,      nullptr, nullptr, "DV_LEARN",
                             "DV_EXECUTE", nullptr, nullptr, "DV_APPEND"};
    line("Units = %s;   LearnMode = %s;   JogBox = %s %s",
         name(s_.inch, {"METRIC", "ENGLISH"}).c_str(), name(s_.LearnMode, run_modes).c_str(),
         name(s_.jog_box_event >> 4 & 15, {"Reset", "CTLLINK", "QT7"}).c_str(),
         name(s_.jog_box_event & 15, {"Reset", "PAUSE", "CONTINUE", "DONESCAN", ""}).c_str());
    line("jump_error= %d  wrist_error= %d  ServoErrProc= %d halffull= %d DCCpending= %d",
         s_.jump_error, s_.wrist_off, s_.servo_process_code, s_.link_busy, s_.motions_in_flight);
    std::string decimals;
    for (const int axis : {0, 1, 2, 4, 5, 3})  // the segment has the table's before the wrist's
      decimals += format_text(" %.0f", std::trunc(s_.resolution[s_.inch ? 1 : 0][axis]));
    line("valmode = %s Resolution XYZABW =%s",
         name(s_.value_mode, {"MANUAL_MODE", "AUTO_MODE"}).c_str(), decimals.c_str());
  }

  void alignment(const char* label, const AlignRec& a) {
    line("%s = %s", label, name(a.state, kSwitch).c_str());
    line("Origin: X = %lf   Y = %lf   Z = %lf", shown(a.origin[0]), shown(a.origin[1]),
         shown(a.origin[2]));
    for (const auto& row : a.matrix)
      line("%-12s%lf       %lf       %lf", &row == a.matrix ? "Matrix:" : "", row[0], row[1],
           row[2]);
  }

  void tip() {
    const TipBlock& block = s_.tip;
    const TipRecord& t = block.data;
    line("Tip: tip.comp = %s  REF SPH&OFF = %lf %lf %lf %lf", name(block.comp, kSwitch).c_str(),
         shown(block.refsphdia), shown(block.refsph[0]), shown(block.refsph[1]),
         shown(block.refsph[2]));
    const std::string meaning = t.rbyteoffset == -1  ? "'Do not Prb Comp'"
                                : t.rbyteoffset == 1 ? "'Not a Qual Tip '"
                                                     : t.rname.str();
    line("   rbyteoffset = %d (%s) : prbdia = %lf : vectcomp = %d", t.rbyteoffset, meaning.c_str(),
         shown(t.prbdia), t.vectcomp);
    line("   OFF  X = %lf  Y = %lf  Z = %lf   wrist = %s  probe = %s", shown(t.xyz[0]),
         shown(t.xyz[1]), shown(t.xyz[2]), name(t.wristtype, {"FIXED", "PH9"}).c_str(),
         name(t.probetype, {"OTHER", "TTP  ", "SP600"}).c_str());
  }

  void apex() {
    const double *p = s_.apex_xyz, *v = s_.apex_ijk;
    line("   APEX X = %lf  Y = %lf  Z = %lf   Ang = %5.3lf %s", shown(p[0]), shown(p[1]),
         shown(p[2]), deg2what(s_.apex_angle / CCDEGTORAD, s_.apex_angle_unit, 3),
         name(s_.apex_angle_unit, kAngleUnits).c_str());
    line("   VECT I = %lf  J = %lf  K = %lf", v[0], v[1], v[2]);
  }

  const StatusSegment& s_;
  std::vector<std::string> lines_;
};

}  // namespace

std::vector<std::string> current_values(const StatusSegment& status) {
  return Listing(status).lines();
}

}  // namespace qt7
