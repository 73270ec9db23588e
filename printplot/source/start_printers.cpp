#include "printplot/source/start_printers.h"

#include <chrono>
#include <cstdio>
#include <string>
#include <thread>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/messages/print_messages.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/serial_ports.h"
#include "qt7/plot/printers/printer_table.h"

namespace qt7 {
namespace {

void tell_names(ServerClient& server, const PortEntry (&ports)[kPrinters]) {
  spool::PrinterNames names;
  for (int printer = 0; printer < kPrinters; ++printer) names.name[printer] = ports[printer].driver;
  ServerMessage message;
  message.code = kPrinterNames;
  message.tag = -1;
  message.set(names);
  if (server.send_surely(message)) std::puts("The message server wasn't told of the printers");
}

// A driver wants its device to exist, and the scratch directory may have been cleared.
void make_print_file(const PortEntry& port) {
  if (!normalised_path(port.device).starts_with("/temp/") || file_exists(port.device)) return;
  if (FILE* file = open_scratch(port.device, "a")) std::fclose(file);
}

// The driver's process id, or -1.
int start_driver(int printer, const PortEntry& port) {
  const std::string name = port.driver.str(), program = "/u/qt7/xeq/" + name;
  if (name.empty() || name.find('/') != name.npos || !file_exists(program + ".exe")) return -1;
  make_print_file(port);
  return start_program(
      program, {name, std::to_string(printer), std::string("/dev/M_") + spool::kRoles[printer].name,
                std::string(1, port.connection), std::to_string(port.line), port.text.str()});
}

void await_description(int printer, const ProcessMark& driver) {
  using namespace std::chrono;
  const auto end = steady_clock::now() + seconds(10);
  while (!file_exists(printer_setup_file(printer)) && driver.alive() && steady_clock::now() < end)
    std::this_thread::sleep_for(milliseconds(2));
}

}  // namespace

std::vector<int> StartPrinters(ServerClient& server) {
  std::printf("\nPlease wait ... starting the printer drivers ...\n");
  PortEntry ports[kPrinters];
  for (int printer = 0; printer < kPrinters; ++printer)
    PORTgetcodes(spool::kRoles[printer].name, ports[printer]);
  tell_names(server, ports);
  std::fflush(stdout);

  std::vector<int> drivers;
  for (int printer = 0; printer < kPrinters; ++printer) {
    if (remove_file(printer_setup_file(printer))) std::perror(printer_setup_file(printer).c_str());
    const int driver = start_driver(printer, ports[printer]);
    if (driver < 0) continue;
    drivers.push_back(driver);
    await_description(printer, ProcessMark(driver));
  }
  return drivers;
}

}  // namespace qt7
