// The fields of the tolerance screen: which nominal is proposed, how typed tolerances, codes and
// fits are completed, and what OK makes of them.
#pragma once
#include <array>
#include <optional>
#include <string>

#include "qt7/screens/results/rules/report_choices.h"

namespace qt7 {

enum NominalType { kNominalMeasured, kNominalAsBefore, NOM_TYPE_AUTO };
enum ToleranceType { kTypedTolerances, kTolerancesByCode, kTolerancesByDecimals };
inline constexpr int kMostNominalDecimals = 6;

struct AxisFields {
  std::string nominal, upper, lower, code;  // typed
  std::string code_upper, code_lower, derived_upper, derived_lower;
  std::string nomTYPEcurr = "  0.0";  // the nominal that was confirmed last
};
using AxisField = std::string AxisFields::*;

struct RefusedField {
  int axis;
  AxisField field;
};

// Settings and codes stay from one feature to the next.
class ToleranceEntry {
 public:
  explicit ToleranceEntry(ReportChoices& choices) : choices_(choices) {}

  int tolTYPE = kTypedTolerances;
  int nomTYPE = kNominalMeasured;
  bool nomTRUNC = true;    // set: nominals are rounded, not cut
  int nomRESOLUTION = -1;  // their decimals; at first those of the display
  AxisFlags offered = {};
  std::array<AxisFields, axis::kCount> fields;

  void begin();  // the screen opens
  // A setting of the nominals has changed. Only another type replaces what was confirmed.
  void nomtype_set(bool other_type = false);
  void toltype_set();  // the type of the tolerances has changed

  void field_left(int axis, AxisField);  // by the keyboard's focus

  // Into Tolppv, unless a text is no number: then nothing changes there.
  [[nodiscard]] std::optional<RefusedField> tolvalues_get();

  // A nominal's decimals are steps of its unit, so they mean nothing to a table of the other unit.
  bool offers_decimals() const;
  bool has_nominal(int axis) const;  // the distance from a nominal point has none

 private:
  void open_with_present_values();
  std::string tol_get_nominal(int axis) const;
  std::string confirmed_text(int axis, double value) const;
  bool find_fit(int axis, std::string& fit, std::string& upper, std::string& lower) const;
  void set_tolcode(int axis);
  void set_tolnominal(int axis);
  void upper_left(int axis);
  void lower_left(int axis);
  bool lower_is_negated() const { return choices_.held.tolerance.lower_sign == 0; }

  ReportChoices& choices_;
  AxisFlags confirmed_ = {};  // nominals that were, for this feature
};

}  // namespace qt7
