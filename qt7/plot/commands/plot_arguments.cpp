#include "qt7/plot/commands/plot_arguments.h"

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/interpreter/values/argument_values.h"

namespace qt7::plot {
namespace {

constexpr int RemapPlotOpenSwitch[] = {369, 370, 371, 372, 373, 374};
constexpr int kOlderWord = -1;

}  // namespace

int file_argument(Co& co, int slot, int kind, bool must_exist, std::string& path) {
  if (const int status = co.ar[slot].ArgError) return status;
  const std::string_view name = co.ar[slot].arg;
  return set_status(co, slot,
                    must_exist ? f_FileExists(name, kind, 0, path) : f_MakeName(name, kind, path));
}

int device_argument(Co& co, int slot, int first) {
  const int place = integer_or(co, slot, 0);
  if (place != kOlderWord) return first + place;
  const int device = RemapOldSwitches(co.ar[slot].arg, RemapPlotOpenSwitch);
  return device < 0 ? set_status(co, slot, device) : device;
}

}  // namespace qt7::plot
