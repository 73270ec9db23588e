// The roles of test programs that run part programs.

#include "qt7/foundation/wiring.h"
#include "qt7/interpreter/roles/interpreter_roles.h"
#include "qt7/measure/measuring_role.h"
#include "qt7/plot/report/output_role.h"
#include "tests/support/fake_roles.h"

namespace qt7 {

Language& the_language() { return only<test::FakeLanguage<InterpretedLanguage>>(); }
RunningProgram& the_running_program() { return only<InterpretedProgram>(); }
ScanRecorder& the_scan_recorder() { return only<test::FakeScanRecorder<ScanPrograms>>(); }
Measuring& the_measuring() { return only<test::FakeMeasuring<MeasuringCommands>>(); }
Output& the_output() { return only<test::FakeOutput<ReportsAndPrinters>>(); }

}  // namespace qt7
