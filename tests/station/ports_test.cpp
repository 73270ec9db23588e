// The port editor through its windows.
#include "qt7/ipc/serial_ports.h"
#include "tests/station/station.h"

namespace qt7::test {
namespace {

TEST_F(Station, APrinterIsConnectedWithScreenshots) {
  start_off_line();
  choose("Qyd8", "QydPortConfig");
  press("utilities/BigOK", "ports");
  press("ports/BigEscape", [&] { return !hands->sees("ports"); });  // nothing was changed
  press("utilities/BigOK", "ports");
  hands->press("device4");
  hands->fill("device4", "/temp/report.prn");
  press("type4", "line");
  picture("shell_port_line");
  press("line/type", [&] { return !hands->sees("baud"); });
  press("line/BigOK", [&] { return !hands->sees("line"); });
  press("model4", "models");
  picture("shell_port_models");
  press("models/BigOK", [&] { return !hands->sees("models"); });
  picture("shell_ports");
  press("ports/BigEscape", "msg");
  answer("BigEscape");
  press("ports/BigOK", "msg");
  answer("BigOK");
  await("ports", false);
  PortEntry printer;
  ASSERT_GE(PORTgetcodes("PRINTER", printer), 0);
  EXPECT_EQ(printer.device.str() + printer.connection + printer.driver.str(),
            "/temp/report.prnPdotprint");
  EXPECT_TRUE(wait_for([&] { return process_named("dotprint") || process_named("dotprint.exe"); }));
  press("utilities/BigEscape", "captions");
  end_system();
}

}  // namespace
}  // namespace qt7::test
