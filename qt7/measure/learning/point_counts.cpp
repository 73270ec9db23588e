#include "qt7/measure/learning/point_counts.h"

#include "qt7/foundation/settings/config.h"
#include "qt7/measure/command_table.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {

int AutoPoints(int32_t code) {
  const MeasuringCommand* row = measuring_command(code);
  return row ? row->learned_hits : 0;
}

int GeomPoints(int32_t code) {
  const MeasuringCommand* row = measuring_command(code);
  if (row && row->manual_hits)
    Misc.minpts = row->manual_hits > 0 ? row->manual_hits : IntConf(-row->manual_hits);
  return Misc.minpts;
}

}  // namespace qt7
