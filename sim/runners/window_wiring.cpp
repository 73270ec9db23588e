// run_in_window only asks for a run; the measuring program makes it.

#include "qt7/foundation/files/program_store.h"
#include "qt7/foundation/wiring.h"

namespace qt7 {

ProgramStore& the_program_store() { return only<NoProgramStore>(); }

}  // namespace qt7
