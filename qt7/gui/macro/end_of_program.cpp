#include "qt7/gui/macro/end_of_program.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/gui/frame/modes.h"
#include "qt7/gui/frame/sitting.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {
namespace {

// The end may be stored although running it failed: it closes the output files, for one.
void take_end_back() {
  Co last;
  int64_t end = gm->co.CommOffset;
  if (ReadCoPosRTL(last, end, true) || !is_end_command(last.comm_opt_num)) return;
  if (TruncCoRTL(end)) return;
  ResetTotalLines(-1);
  (void)CreateBlocksFromRandomRTL();
}

}  // namespace

int arg_eop() {
  const BusyScope busy("arg_eop");
  int error = flush_macrofile("arg_eop");
  if (!error) error = end_sitting();
  if (error) {
    take_end_back();
    return error;
  }
  abort_macrofile(kOk);
  qt7_idle(false);
  return kMacroWaits;
}

}  // namespace qt7
