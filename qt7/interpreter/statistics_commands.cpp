#include "qt7/interpreter/statistics_commands.h"

#include "qt7/foundation/upcalls.h"
#include "qt7/interpreter/dispatch_table.h"

namespace qt7 {

void register_statistics_handlers() {
  constexpr int32_t kUpdate = 3501, kValues = 3509;
  for (int32_t code = kUpdate; code <= kValues; ++code) {
    const HandlerRow row{code, [](Co& co, int) { return upcalls().statistics_command(co); }};
    add_handlers({&row, 1});
  }
}

}  // namespace qt7
