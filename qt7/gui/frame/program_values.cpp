#include "qt7/gui/frame/program_values.h"

#include "qt7/foundation/log.h"

namespace qt7 {

HardwareValues HW;
ProgramValue excl{"excl", ProgramValue::kFlags};
ProgramValue MN_by_name{"MN", ProgramValue::kBool};
ProgramValue FM_bError{"FM.bError", ProgramValue::kBool};
double form_error_limit = 0;

void ProgramValue::set(int32_t value) {
  if (kind_ == kFlags)
    lprintf(trace::kLevel, "%s: %s, flag=%04X, val=%04X\n", name_, "FlagSet", value_, value);
  else if (kind_ == kBool)
    lprintf(trace::kLevel, "%s: %s, flag=%d, val=%d\n", name_, "BoolSet", value_, value != 0);
  else
    lprintf(trace::kLevel, "%s: %s, ivalue=%d, val=%d\n", name_, "IValueSet", value_, value);
  value_ = kind_ == kBool ? value != 0 : value;
}

}  // namespace qt7
