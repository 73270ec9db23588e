#include "qt7/measure/manual_hits.h"

#include "qt7/foundation/upcalls.h"
#include "qt7/interpreter/scan_commands.h"
#include "qt7/store/set_points.h"

namespace qt7 {

int DoMANUALs(const Co& co, int hits) {
  if (const int error = WriteNSetPoint(hits)) return error;
  if (const int error = Check2StartScanCommand(co)) return error;
  return upcalls().UpdateManual(hits);
}

}  // namespace qt7
