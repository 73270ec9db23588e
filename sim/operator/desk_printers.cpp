#include "sim/operator/desk_printers.h"

#include <signal.h>
#include <sys/wait.h>

#include <chrono>
#include <cstdlib>
#include <thread>
#include <utility>

#include "printplot/source/start_printers.h"
#include "qt7/foundation/paths.h"
#include "qt7/ipc/messages/print_messages.h"
#include "sim/machine/devices/port_table.h"

namespace qt7::sim {
namespace {

constexpr struct {
  const char *file, *driver, *description;
} kPrintFiles[] = {{"/temp/printer.prn", "dotprint", "Dot-matrix black"},
                   {"/temp/plotter.pcl", "laserprint", "PCL colour"},
                   {"/temp/penplotter.hpgl", "vecplot", "HP-GL/2 plotter"}};

}  // namespace

int enter_print_files() {
  const char* tree = std::getenv("QT7_ROOT");
  if (!tree || !*tree) return 0;  // there the printers are real ones
  PortTable ports;
  for (std::size_t printer = 0; printer < std::size(kPrintFiles); ++printer) {
    const char* role = spool::kRoles[printer].name;
    const auto& [file, driver, description] = kPrintFiles[printer];
    if (PortEntry* port = ports.place_of(role); port && port->driver.empty())
      *port = {.name = {role},
               .connection = 'P',
               .device = {file},
               .driver = {driver},
               .text = {description}};
  }
  return ports.save();
}

// Without the window the server asks nobody at its end, and prints what is left.
DeskPrinters::~DeskPrinters() {
  if (error_window_ > 0) kill(error_window_, SIGTERM), waitpid(error_window_, nullptr, 0);
}

int DeskPrinters::start() {
  if (const int error = enter_print_files()) return error;
  error_window_ = start_program("/u/qt7/xeq/prtalert", {"prtalert"});
  StartPrinters(shell_.client());
  // A printer is initialised at its first job, and those bytes aren't to count as printed.
  for (int32_t printer = 0; printer < std::ssize(spool::kRoles); ++printer) {
    spool::PrinterSetup nothing;
    nothing.printer = printer;
    ServerMessage job;
    job.code = spool::kSetupPrinter;
    job.set(nothing);
    if (const int error = shell_.ask(job); error && job.status != kNotFound) return error;
  }
  return 0;
}

bool DeskPrinters::await_rest(const std::function<bool()>& go_on) {
  for (; go_on(); std::this_thread::sleep_for(std::chrono::milliseconds(10))) {
    ServerMessage message;
    message.code = kCountPrinters;
    if (shell_.ask(message)) return false;
    if (message.get<spool::SpoolerState>().queues_at_work == 0) return true;
  }
  return false;
}

std::vector<std::string> DeskPrinters::grown_files() {
  std::vector<std::string> grown;
  for (const spool::Role& role : spool::kRoles) {
    PortEntry port;
    if (PORTgetcodes(role.name, port) < 0) continue;
    const std::string path = real_path(port.device);
    const int64_t size = file_size(path);
    if (size > std::exchange(sizes_[path], size)) grown.push_back(path);
  }
  return grown;
}

}  // namespace qt7::sim
