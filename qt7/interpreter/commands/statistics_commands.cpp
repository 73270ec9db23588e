#include "qt7/interpreter/commands/statistics_commands.h"

#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/roles/statistics.h"
#include "qt7/interpreter/run/dispatch_table.h"

namespace qt7 {

void register_statistics_handlers() {
  for (int32_t code = op::kStatisticsUpdate; code <= op::kStatisticsValues; ++code) {
    const HandlerRow row{code, [](Co& co, int) { return the_statistics().statistics_command(co); }};
    add_handlers({&row, 1});
  }
}

}  // namespace qt7
