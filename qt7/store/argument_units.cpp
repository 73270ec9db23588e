#include "qt7/store/argument_units.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/units.h"

namespace qt7 {

int GetNewUnits(const Co& co, int first, int unit_kind, std::span<double> values) {
  if (first < 0 || first + values.size() > kMaxArguments) return kErrBadRequest;
  int result = kOk;
  for (double& value : values) {
    const CoArg& argument = co.ar[first++];
    if (argument.ArgError != kOk && argument.ArgError != kErrArgumentEmpty)
      return argument.ArgError;
    if (argument.ArgError == kErrArgumentEmpty) result = kErrArgumentEmpty;
    value = argument.u.d;
    ArgumentUnits(unit_kind, value);
  }
  return result;
}

}  // namespace qt7
