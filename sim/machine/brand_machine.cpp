// A simulated machine with the brand controller, on a pseudo-terminal. Without a machine this is
// what the port table's "SERVO" entry names. Events are read from standard input too.
#include <poll.h>
#include <signal.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <string>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/serial_ports.h"
#include "sim/machine/brand.h"
#include "sim/machine/pty.h"
#include "sim/machine/script.h"

namespace {

using namespace qt7::sim;

constexpr const char* kUsage =
    "usage: brand_machine [OPTION...] [NAME]\n"
    "  NAME is the device as it stands on disk. Without one the simulation takes the place of the\n"
    "  controller in the tree of QT7_ROOT\n"
    "  --part FILE        surfaces: plane X Y Z I J K [FORM], sphere X Y Z R [FORM],\n"
    "                     bore X Y Z I J K R [DEPTH [FORM]]\n"
    "  --any-part         in place of surfaces: every touch is a hit on its target\n"
    "  --script FILE      events, as on standard input: [touch N:|command N:|SECONDS:] EVENT\n"
    "                     touch X Y Z I J K, jog X Y Z, print, done, estop, release, miss, "
    "deflect,\n"
    "                     fail TEXT, silence, speak, delay MILLISECONDS\n"
    "  --log FILE         what passes on the line, with times\n"
    "  --real-speed       moves take as long as on a machine\n"
    "  --ball DIAMETER    of the tip, else the one that the controller is told\n"
    "  --offset X Y Z     of the tip from the machine's reference point\n"
    "  --cannot-fly\n";

volatile std::sig_atomic_t ended = 0;

struct Options {
  std::string name, part, script, log;
  Machine machine;
};

bool read_options(int argc, char** argv, Options& options) {
  for (int i = 1; i < argc; ++i) {
    const std::string word = argv[i];
    const auto text = [&] { return std::string(i + 1 < argc ? argv[++i] : ""); };
    const auto number = [&] { return std::atof(text().c_str()); };
    if (word == "--part")
      options.part = text();
    else if (word == "--script")
      options.script = text();
    else if (word == "--log")
      options.log = text();
    else if (word == "--any-part")
      options.machine.any_part = true;
    else if (word == "--real-speed")
      options.machine.real_speed = true;
    else if (word == "--ball")
      options.machine.ball_diameter = number();
    else if (word == "--offset")
      for (int axis = 0; axis < 3; ++axis) options.machine.tip_offset[axis] = number();
    else if (word == "--cannot-fly")
      options.machine.fly_capable = false;
    else if (word.starts_with("--") || !options.name.empty())
      return false;
    else
      options.name = word;
  }
  return argc > 1;
}

// The controller's device, where the tree's port table names it.
std::string controller_of_tree() {
  using namespace qt7;
  const char* tree = std::getenv("QT7_ROOT");
  if (!tree) return {};  // there the device may be a real one
  constexpr const char* kPortTable = "/u/qt7/sys_data/files/uart.bin";
  PortEntry ports[kPortEntries];
  ports[0].name = "SERVO";
  ports[0].connection = 'S';
  ports[0].line = B9600 | CS8 | CREAD | CLOCAL;
  ports[0].device = "/dev/M_SERVO";
  ports[0].driver = "VAREL";
  if (!file_exists(kPortTable) &&
      replace_file(kPortTable, {reinterpret_cast<const char*>(ports), sizeof ports}))
    return {};
  if (PORTgetcodes("SERVO", ports[0]) < 0 || make_directories(std::string(tree) + "/dev"))
    return {};
  return tree + ports[0].device.str();
}

int fail(const std::string& text) {
  fprintf(stderr, "brand_machine: %s\n", text.c_str());
  return 1;
}

class Simulation {
 public:
  Simulation(const Part& part, const Machine& machine) : controller_(part, machine) {
    controller_.before_command = [this](int command, int touch) {
      for (const std::string& event : script.take_before(command, touch)) play(event);
    };
  }
  void run();

  Terminal terminal;
  TrafficLog log;
  Script script;

 private:
  double now() const {
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begun_).count();
  }
  void play(const std::string& event) {
    const std::string wrong = controller_.play(event, now());
    if (!wrong.empty()) fprintf(stderr, "brand_machine: %s\n", wrong.c_str());
  }
  void read_events();

  BrandController controller_;
  std::chrono::steady_clock::time_point begun_ = std::chrono::steady_clock::now();
  std::string typed_;
  bool has_input_ = true;
};

void Simulation::read_events() {
  char bytes[512];
  const ssize_t count = read(STDIN_FILENO, bytes, sizeof bytes);
  if (count <= 0) has_input_ = false;
  typed_.append(bytes, std::max<ssize_t>(count, 0));
  for (std::size_t end; (end = typed_.find('\n')) != std::string::npos;) {
    const std::string line = typed_.substr(0, end);
    typed_.erase(0, end + 1);
    if (line.find(':') == std::string::npos)
      play(line);
    else if (const std::string wrong = script.add(line); !wrong.empty())
      fprintf(stderr, "brand_machine: %s\n", wrong.c_str());
  }
}

void Simulation::run() {
  while (!ended) {
    const double next = std::min(controller_.next_due(), script.next_time());
    const int wait_ms = static_cast<int>(std::clamp((next - now()) * 1000 + 0.999, 0., 1000.));
    pollfd sources[] = {{terminal.descriptor(), POLLIN, 0},
                        {has_input_ ? STDIN_FILENO : -1, POLLIN, 0}};
    poll(sources, 2, wait_ms);
    if (sources[0].revents & POLLIN) {
      const std::string bytes = terminal.read();
      log.write('>', bytes);
      controller_.receive(bytes, now());
    }
    if (sources[1].revents) read_events();
    controller_.advance(now());
    for (const std::string& event : script.take_at(now())) play(event);
    const std::string output = controller_.take_output(now());
    log.write('<', output);
    terminal.write(output);
  }
}

}  // namespace

int main(int argc, char** argv) {
  Options options;
  if (!read_options(argc, argv, options)) return fputs(kUsage, stderr), 2;

  if (options.name.empty()) options.name = controller_of_tree();
  if (options.name.empty()) return fail("no tree with a controller; name a device");
  Part part;
  std::string text, wrong;
  if (!options.part.empty() && qt7::read_file(options.part, text))
    return fail("can't read " + options.part);
  if (wrong = part.read(text); !wrong.empty()) return fail(wrong);

  Simulation simulation(part, options.machine);
  text.clear();
  if (!options.script.empty() && qt7::read_file(options.script, text))
    return fail("can't read " + options.script);
  if (wrong = simulation.script.read(text); !wrong.empty()) return fail(wrong);
  if (!options.log.empty() && !simulation.log.open(options.log))
    return fail("can't write " + options.log);
  if (!simulation.terminal.open(options.name)) return fail(options.name + ": " + strerror(errno));

  for (const int signal_number : {SIGINT, SIGTERM, SIGHUP}) {
    struct sigaction action {};
    action.sa_handler = [](int) { ended = 1; };
    sigaction(signal_number, &action, nullptr);
  }
  signal(SIGPIPE, SIG_IGN);
  printf("ready %s\n", options.name.c_str());
  fflush(stdout);
  simulation.run();
  return 0;
}
