// The driver of one printer or plotter: dotprint, laserprint and vecplot are this program. It takes
// jobs from the spooler until the message server tells it to end.
#include <csignal>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>

#include "printplot/source/jobs.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/messages/server_client.h"
#include "qt7/ipc/serial_ports.h"
#include "qt7/plot/printers/printer_table.h"

namespace qt7::driver {
namespace {

struct Arguments {
  int printer;
  std::string device;
  std::optional<int32_t> line_word;
  FixedText<40> description;
};

// "/dev/M_PRINTER" is a link that an installation may make; without it the port table tells.
std::string device_behind(const std::string& path) {
  constexpr std::string_view kLink = "/dev/M_";
  PortEntry port;
  if (!path.starts_with(kLink) || file_exists(path) ||
      PORTgetcodes(path.substr(kLink.size()), port) < 0 || port.device.empty())
    return path;
  return port.device.str();
}

std::optional<Arguments> read_arguments(int argc, char** argv) {
  const long long printer = argc == 6 ? parse_integer(argv[1]).value_or(-1) : -1;
  if (printer < 0 || printer >= kPrinters) return {};
  Arguments arguments = {static_cast<int>(printer), device_behind(argv[2]), {}, {argv[5]}};
  if (argv[3] == std::string_view("S")) arguments.line_word = leading_integer(argv[4]);
  return arguments;
}

class Process {
 public:
  explicit Process(const Arguments& arguments)
      : arguments_(arguments), name_(arguments.description.c_str()) {}

  void run() {
    if (!GetAttachedServer()) {
      std::printf("ERROR: %s: could not attach to server...exiting\n", name_);
      return;
    }
    ServerMessage last;
    last.status = serve();
    last.code = spool::kRoles[arguments_.printer].down;
    std::printf("%s: Done with exit\n", name_);
    SendServerMessage(last);
  }

 private:
  bool GetAttachedServer() {
    const int error = server_.open();
    if (error == kErrServerKey)
      std::printf("%s: Unable to create MSGSERVER message key from %s\n", name_,
                  kServerKeyFile.data());
    ServerMessage registration;
    registration.code = spool::kRoles[arguments_.printer].up;
    return !error && SendServerMessage(registration);
  }

  // The status of the driver's last message.
  int32_t serve() {
    const char* path = arguments_.device.c_str();
    Device device(path, arguments_.line_word);
    if (!device.open_first()) {
      std::printf("ERROR: %s: %s %s\n", name_,
                  file_exists(path) ? "unable to open" : "device does not exist", path);
      return spool::kPrinterFailed;
    }
    std::printf("\nQT7 PRINTER DRIVER: \"%s\" at %s\n\n", name_, path);
    InitConfigure();  // without a file the usual settings count
    Printer printer(arguments_.printer, arguments_.description, device);
    Jobs jobs(printer);
    ServerMessage message;
    while (GetServerMessage(message) && message.code != kClose)
      SendServerMessage(jobs.run(message));
    CloseSysconfed();
    const std::string setup =
        printer_setup_file(arguments_.printer);  // says that there is a printer
    if (remove_file(setup)) std::perror(setup.c_str());
    std::printf("\n%s: start exit\n", name_);
    return message.status;
  }

  bool GetServerMessage(ServerMessage& message) {
    const int error = server_.await_asleep(message);
    if (error)
      std::printf("%s: msgrcv err from MSGSERVER - errno = %d\n", name_, server_.error_number());
    if (!error && message.status >= 0) return true;
    std::printf("ERROR: %s: error in message system\n", name_);
    return false;
  }

  bool SendServerMessage(ServerMessage message) {
    if (server_.send_surely(message) == 0) return true;
    std::printf("%s: msgsnd error to MSGSERVER - errno = %d\n", name_, server_.error_number());
    return false;
  }

  const Arguments& arguments_;
  const char* name_;
  ServerClient server_;
};

}  // namespace
}  // namespace qt7::driver

// The exit status is 0 whatever happened: the server hears of it, and the log tells.
int main(int argc, char** argv) {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  // A pipe without a reader and a file at its limit are failed writes like any other.
  for (const int signal : {SIGPIPE, SIGXFSZ}) std::signal(signal, SIG_IGN);
  if (const auto arguments = qt7::driver::read_arguments(argc, argv))
    qt7::driver::Process(*arguments).run();
  else
    std::printf("\n\nUsage: %s printid device ps ioctl \"description\"\n\n\n", argv[0]);
  return 0;
}
