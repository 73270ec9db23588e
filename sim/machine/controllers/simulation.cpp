#include "sim/machine/controllers/simulation.h"

#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/serial_ports.h"
#include "sim/machine/controllers/script.h"
#include "sim/machine/devices/pty.h"
#include "sim/machine/devices/tree_devices.h"
#include "sim/machine/part/words.h"

namespace qt7::sim {
namespace {

constexpr const char* kUsage =
    "usage: %s [OPTION...] [DEVICE]\n"
    "  DEVICE is the controller's line as it stands on disk. Without one the simulation takes the\n"
    "  place of controller and rack in the tree of QT7_ROOT. Events are read from standard input;\n"
    "  sim/README.md has their words, and those of the files\n"
    "  --part FILE      what is on the machine; without it every touch is a hit on its target\n"
    "  --script FILE    events, each with its moment\n"
    "  --log FILE       what passes on the line, with times\n"
    "  --rack DEVICE    the rack's line\n"
    "  --real-speed     moves take as long as on a machine\n"
    "  --not-homed      as after switching on\n"
    "  --ends-with-input  a moment after standard input has ended\n";

// Somebody who is asked for hits needs a moment; in it the link learns that they are wanted. It
// has when it asks for the position again, with nothing left to send.
constexpr int kCommandsBeforeHand = 2;
constexpr double kLongestBeforeHand_s = 1;
constexpr double kLongestForDeafController_s = 5;  // beyond that, until it is told to report hits
constexpr double kLastWords_s = 2;                 // for the link process to send its hold

volatile std::sig_atomic_t ended = 0;

struct Options {
  std::string device, rack, part, script, log;
  Machine::Options machine;
  bool ends_with_input = false;
};

bool read_options(int argc, char** argv, Options& options) {
  const std::pair<std::string_view, std::string*> files[] = {{"--part", &options.part},
                                                             {"--script", &options.script},
                                                             {"--log", &options.log},
                                                             {"--rack", &options.rack}};
  for (int i = 1; i < argc; ++i) {
    const std::string_view word = argv[i];
    const auto file = std::ranges::find(files, word, [](const auto& row) { return row.first; });
    if (file != std::end(files) && i + 1 < argc)
      *file->second = argv[++i];
    else if (word == "--real-speed")
      options.machine.real_speed = true;
    else if (word == "--not-homed")
      options.machine.homed = false;
    else if (word == "--ends-with-input")
      options.ends_with_input = true;
    else if (word.starts_with("--") || !options.device.empty())
      return false;
    else
      options.device = word;
  }
  return argc > 1;
}

class Simulation {
 public:
  Simulation(const ControllerKind& kind, const Options& options)
      : kind_(kind),
        options_(options),
        machine_(options.machine),
        controller_(kind.make(machine_)) {
    controller_->before_command = [this](int command, int touch) {
      commands_ = command;
      play_due(Script::kCommand, command);
      play_due(Script::kTouch, touch);
    };
  }
  ~Simulation() {
    // Programs at a desk take the kind of controller from the port table too.
    if (std::string line, rack; !driver_before_.empty())
      (void)enter_port_table(driver_before_, line, rack);
  }

  std::string start();  // empty, or why not
  void run();
  void complain(const std::string& wrong) const {
    if (!wrong.empty()) fprintf(stderr, "%s: %s\n", kind_.program, wrong.c_str());
  }

 private:
  double now() const {
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begun_).count();
  }
  std::string load_part(const std::string& file);
  std::string play(std::string_view event);
  void play_due(Script::When when, double number);
  void read_events();
  void log_last_words();

  const ControllerKind& kind_;
  Options options_;
  const bool in_tree_ = options_.device.empty();
  Machine machine_;
  std::unique_ptr<Controller> controller_;
  Terminal line_, rack_line_;
  std::optional<FittedRack> fitted_rack_;
  TrafficLog log_;
  Script script_;
  std::chrono::steady_clock::time_point begun_ = std::chrono::steady_clock::now();
  std::string typed_, driver_before_;
  double input_ended_ = kNever;
  int commands_ = 0;
  struct {
    int asked = 0, ready = 0;  // for the how manieth time
    int command = 0;           // ready from this one on,
    double time = kNever;      // or from then
  } hand_;
};

std::string Simulation::start() {
  if (PortEntry servo; in_tree_ && PORTgetcodes("SERVO", servo) >= 0)
    driver_before_ = servo.driver.str();
  if (in_tree_ && !enter_port_table(kind_.driver, options_.device, options_.rack))
    return "no tree with a port table; name a device";
  if (std::string wrong = load_part(options_.part); !wrong.empty()) return wrong;
  if (const char* tree = std::getenv("QT7_ROOT");
      tree && *tree && kind_.equip_tree && !kind_.equip_tree(machine_))
    return "the tree can't be written";
  std::string script;
  if (!options_.script.empty() && read_file(options_.script, script))
    return "can't read " + options_.script;
  if (std::string wrong = script_.read(script, options_.script); !wrong.empty()) return wrong;
  if (!options_.log.empty() && !log_.open(options_.log)) return "can't write " + options_.log;
  if (!options_.rack.empty() && !rack_line_.open(options_.rack))
    return options_.rack + ": " + strerror(errno);
  if (!line_.open(options_.device)) return options_.device + ": " + strerror(errno);
  printf("ready %s\n", options_.device.c_str());
  fflush(stdout);
  return {};
}

std::string Simulation::load_part(const std::string& file) {
  std::string text;
  if (!file.empty() && read_file(file, text)) return "can't read " + file;
  const std::string wrong = machine_.load(text, file);
  fitted_rack_.reset();
  if (in_tree_ && !machine_.scene().rack.empty()) fitted_rack_.emplace(kind_.rack);
  return wrong;
}

std::string Simulation::play(std::string_view event) {
  if (take_if(event, "part")) return load_part(std::string(event));
  if (event == "hangup") {
    line_.close();
  } else if (event == "connect") {
    if (!line_.open(options_.device)) return options_.device + ": " + strerror(errno);
  } else if (event == "awaited") {
    ++hand_.asked;
    hand_.command = commands_ + kCommandsBeforeHand;
    hand_.time = now() + kLongestBeforeHand_s;
  } else {
    return controller_->play(event, now());
  }
  return {};
}

void Simulation::play_due(Script::When when, double number) {
  for (const std::string& event : script_.take(when, number)) complain(play(event));
}

void Simulation::read_events() {
  char bytes[512];
  const ssize_t count = read(STDIN_FILENO, bytes, sizeof bytes);
  if (count <= 0) input_ended_ = now();
  typed_.append(bytes, std::max<ssize_t>(count, 0));
  for (std::size_t end; (end = typed_.find('\n')) != std::string::npos; typed_.erase(0, end + 1)) {
    std::string_view line = std::string_view(typed_).substr(0, end);
    if (take_if(line, "part")) {  // a file's name may hold anything
      complain(load_part(std::string(line)));
    } else if (line = trimmed(line.substr(0, line.find('#'))); !line.empty()) {
      complain(line.find(':') == std::string_view::npos ? play(line) : script_.add(line));
    }
  }
}

void Simulation::run() {
  while (!ended && !(options_.ends_with_input && now() > input_ended_ + kLastWords_s)) {
    const auto hand_time = [this] {
      return hand_.time + (controller_->reports_hand_hits() ? 0 : kLongestForDeafController_s);
    };
    const double next = std::min({controller_->next_due(), script_.next_time(), hand_time()});
    const int wait_ms = static_cast<int>(std::clamp((next - now()) * 1000 + 0.999, 0., 1000.));
    pollfd sources[] = {line_.watched(),
                        rack_line_.watched(),
                        {input_ended_ == kNever ? STDIN_FILENO : -1, POLLIN, 0}};
    poll(sources, std::size(sources), wait_ms);
    if (sources[2].revents) read_events();
    if (sources[0].revents & POLLIN) {
      const std::string bytes = line_.read();
      log_.write('>', bytes);
      controller_->receive(bytes, now());
    }
    if (sources[1].revents) rack_line_.write(machine_.rack().answer(rack_line_.read()));
    controller_->advance(now());
    if ((commands_ >= hand_.command && controller_->reports_hand_hits()) || now() >= hand_time())
      hand_.ready = hand_.asked, hand_.time = kNever;
    play_due(Script::kHand, hand_.ready);
    play_due(Script::kTime, now());
    const std::string output = controller_->take_output(now());
    log_.write('<', output);
    line_.write(output);
  }
  log_last_words();
}

// The hold that ends a run may still be on the line when the simulation is told to end.
void Simulation::log_last_words() {
  constexpr int kQuiet_ms = 30;
  for (const double limit = now() + kLastWords_s; now() < limit;) {
    pollfd line = {line_.watched().fd, POLLIN, 0};
    const std::string bytes = poll(&line, 1, kQuiet_ms) > 0 ? line_.read() : "";
    if (bytes.empty()) return;
    log_.write('>', bytes);
  }
}

}  // namespace

int simulate(const ControllerKind& kind, int argc, char** argv) {
  Options options;
  if (!read_options(argc, argv, options)) return fprintf(stderr, kUsage, kind.program), 2;
  struct sigaction action {};
  action.sa_handler = [](int) { ended = 1; };
  for (const int number : {SIGINT, SIGTERM, SIGHUP}) sigaction(number, &action, nullptr);
  signal(SIGPIPE, SIG_IGN);

  Simulation simulation(kind, options);
  const std::string wrong = simulation.start();
  simulation.complain(wrong);
  if (wrong.empty()) simulation.run();
  return wrong.empty() ? 0 : 1;
}

}  // namespace qt7::sim
