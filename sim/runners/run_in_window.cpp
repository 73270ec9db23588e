// Runs a part program as an operator does: with message server, compensation, the controller's
// processes on a simulated machine, and the measuring program in its window. What the window tells
// and asks is printed too. Without a display it takes a virtual one, and answers there itself.
#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <iostream>
#include <optional>
#include <sstream>
#include <string>
#include <thread>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/latin1.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/screen_journal.h"
#include "sim/operator/desk_printers.h"
#include "sim/operator/hands.h"
#include "sim/operator/program_text.h"
#include "sim/operator/shell.h"
#include "sim/operator/virtual_display.h"
#include "sim/runners/typed_lines.h"

namespace qt7::sim {
namespace {

constexpr const char* kUsage =
    "usage: run_in_window [OPTION...] PROGRAM\n"
    "  PROGRAM.part beside it describes the part on the machine, else every touch is a hit on its\n"
    "  target; PROGRAM.events says what happens at the machine meanwhile, and so do lines of\n"
    "  standard input; PROGRAM.touches has the hits by hand, and PROGRAM.replies the\n"
    "  replies, for when nobody types\n"
    "  --own            with the own-protocol controller; its touches need PROGRAM.part\n"
    "  --desk           without a machine\n"
    "  --unattended     OK is pressed, and replies are lines of standard input\n"
    "  --picture FILE   of the display, when the last question was asked\n";
constexpr const char* kJournal = "/u/tmp/journal";
constexpr const char* kLog = "/u/tmp/processes.log";
constexpr const char* kMeasureScreen = "MeasureScreen";
constexpr const char* kNoHands = "Nobody is there to take hits by hand";
constexpr int32_t kWithoutController = 0x2;

volatile sig_atomic_t interrupted = 0;

std::string describe(int error) {
  const ErrorSubject& subject = error_subject();
  return GetError(error) + (subject.code == error ? ": " + subject.name : "") + " (" +
         std::to_string(error) + ")";
}

struct Options {
  std::string program, picture;
  bool own = false, at_desk = false, unattended = false;

  std::string beside(const char* extension) const {
    const auto path = std::filesystem::path(program).replace_extension(extension);
    return std::filesystem::exists(path) ? std::filesystem::absolute(path).string() : "";
  }
};

bool read_options(int argc, char** argv, Options& options) {
  for (int i = 1; i < argc; ++i) {
    const std::string word = argv[i];
    if (word == "--desk")
      options.at_desk = true;
    else if (word == "--own")
      options.own = true;
    else if (word == "--unattended")
      options.unattended = true;
    else if (word == "--picture" && i + 1 < argc)
      options.picture = argv[++i];
    else if (word.starts_with("--") || !options.program.empty())
      return false;
    else
      options.program = word;
  }
  return !options.program.empty();
}

// What processes say that are started meanwhile goes to the log, and they read nothing.
class Logged {
 public:
  Logged() {
    std::fflush(nullptr);
    FILE* log = open_scratch(kLog, "a");
    const int nothing = open("/dev/null", O_RDWR);
    for (int stream = 0; stream < 3; ++stream) {
      kept_[stream] = fcntl(stream, F_DUPFD_CLOEXEC, 3);
      dup2(stream > 0 && log ? fileno(log) : nothing, stream);
    }
    close(nothing);
    if (log) std::fclose(log);
  }
  ~Logged() {
    for (int stream = 0; stream < 3; ++stream) dup2(kept_[stream], stream), close(kept_[stream]);
  }

 private:
  int kept_[3];
};

// With what the measuring program said when it had no window for it.
std::string last_words(const std::string& summary) {
  std::string log, words;
  if (read_file(kLog, log)) return summary;
  std::istringstream lines(log);
  for (std::string line; std::getline(lines, line);)
    if (line.starts_with("QT7: ") && !line.starts_with("QT7: exit") &&
        !line.starts_with("QT7: main_fatal"))
      words += "\n  " + line.substr(std::strlen("QT7: "));
  return summary + "; see " + real_path(kLog) + words;
}

std::vector<std::string> machine_options(const Options& options) {
  std::vector<std::string> words;
  const std::string part = options.beside("part"), events = options.beside("events");
  if (!part.empty()) words.insert(words.end(), {"--part", part});
  if (!events.empty()) words.insert(words.end(), {"--script", events});
  return words;
}

// The button that an operator presses who just wants the run to go on, or to end after an error.
constexpr struct {
  const char *screen, *button;
} kUsualAnswers[] = {{"PauseScreen", "xpauseOK"},     {"PPVScreen", "xresOK"},
                     {"FormErrScreen", "xformOK"},    {"ErrorRecScreen", "xerrABORT"},
                     {"msge_manage", "msgeOK"},       {"msg_manage", "msgOK"},
                     {"Prte_manage", "prterrOK"},     {"Pause_manage", "PauseOK"},
                     {"PointNotFound", "pointABORT"}, {"CloseDraw", "plotOK"},
                     {"PlotReadHook", "DrawingArea"}, {"Numeric Output", "viewBigOK"},
                     {"arg_popup", "argESC"},         {"xstep_up", "xstepCONTROL_Continue"}};

// Follows the measuring program from its start to the end of one run.
class Run {
 public:
  Run(const Options& options, Shell& shell, DeskPrinters& printers, const SimulatedMachine& machine)
      : options_(options),
        shell_(shell),
        printers_(printers),
        typed_(machine, options.unattended) {}

  // Why the part program didn't reach its end; empty when it did.
  std::string follow(const std::string& part) {
    if (until_idle() && until_printed()) {
      printers_.grown_files();  // so far they have only been set up
      if (const int error = shell_.request(kExecuteProgram, part)) return describe(error);
      const bool ended = until_idle(), printed = !interrupted && until_printed();
      for (const std::string& file : printers_.grown_files())
        std::cerr << "What was printed lies in " << file << '\n';
      if (ended && printed && result_ == 0) return {};
    }
    if (!argument_error_.empty() && failure_code_ == " (" + std::to_string(kErrAborted) + ")")
      return argument_error_ + failed_line_;
    if (!failure_.empty())
      return (explanation_.empty() ? failure_ : explanation_) + failure_code_ + failed_line_;
    failed_line_number_ = 0;
    if (interrupted || result_) return describe(kErrAborted);
    return last_words("The measuring program has given up");
  }
  // Of the program's text, from 1. 0: none, or one of a subroutine.
  int failed_line() const { return failed_line_number_; }

 private:
  bool until_idle() {
    for (StatusData status; !interrupted;) {
      const bool alive = shell_.program().alive(), told = shell_.next_status(status, 20);
      if (told && status.state < 0) {
        failure_ = status.text.str();
        failure_code_ = " (" + std::to_string(status.state) + ")";
      }
      for (JournalEntry entry; journal_.next(entry);) take(entry);
      typed_.pass_on();
      if (typed_.waits_in_vain()) look_for_hands();
      if (told ? status.state == kIsIdle : !alive) return told;
      if (!told && !shell_.server_lives()) return give_up_run("The message server has died");
    }
    return false;
  }

  // Where nobody watches, a job that fails is given up.
  bool until_printed() {
    bool failed = false;
    const bool at_rest = printers_.await_rest([&] {
      if (options_.unattended && hands_.press("CONTINUE")) failed = true;
      return !interrupted;
    });
    if (failed && failure_.empty()) failure_ = "Not all was printed; see " + real_path(kLog);
    return at_rest && !failed;
  }

  void take(const JournalEntry& entry) {
    if (entry.kind == JournalEntry::kRunEnded) {
      result_ = std::stoi(entry.screen);
    } else if (entry.screen == "ErrorRecScreen") {
      const std::size_t end = entry.text.rfind('\n');
      explanation_ = entry.text.substr(0, end);  // a status has room for the error's text only
      note_failed_line(entry.text.substr(end + 1));
    } else if (entry.screen == "arg_popup") {
      argument_error_ = entry.text.substr(0, entry.text.rfind('\n'));
    } else {
      argument_error_.clear();
      std::cout << utf8_of(entry.text);
      if (entry.kind == JournalEntry::kQuestion && !entry.text.ends_with('\n')) std::cout << '\n';
      std::cout.flush();
    }
    typed_.await_hits(entry.screen == kMeasureScreen && !options_.at_desk);
    if (entry.kind != JournalEntry::kQuestion) return;
    if (!options_.picture.empty()) take_picture();
    if (!options_.unattended) return;
    entry.screen == "HeaderScreenReply" ? fill_in_header(entry.text) : answer(entry.screen);
  }

  // "Line 12: COMMAND". A line of a subroutine has its name behind the number, and stays as it is.
  void note_failed_line(std::string line) {
    int number = 0, behind = 0;
    std::sscanf(line.c_str(), "Line %d: %n", &number, &behind);
    failed_line_number_ = behind ? number : 0;
    failed_line_ = "\n  " + line.erase(0, behind);
  }

  std::optional<std::string> reply() {
    if (std::optional<std::string> typed = typed_.reply()) return typed;
    std::string text, line;
    if (!has_stand_in_ && read_outside_text(options_.beside("replies"), text) == 0)
      stand_in_.str(text);
    has_stand_in_ = true;
    if (!std::getline(stand_in_, line)) return {};
    return line;
  }

  void answer(const std::string& screen) {
    for (const auto& row : kUsualAnswers)
      if (screen == row.screen) return void(hands_.press(row.button));
    if (screen == "PromptScreenReply") {
      const std::optional<std::string> line = reply();
      if (!line) return give_up("Nobody is there to reply");
      hands_.type("xpromptREPLY", latin1_if_utf8(*line));
    }
    if (screen == "SCAN") resume_scan();
    if (screen == kMeasureScreen && options_.at_desk) give_up(kNoHands);
  }

  void resume_scan() {
    constexpr int kMostRetries = 3;
    if (++scan_retries_ > kMostRetries) return give_up("The scan fails again and again");
    hands_.press("SCAN/OK");  // "try again" is chosen at first
  }

  // The question shows each field as a run of "@". Return in the last one confirms the page.
  void fill_in_header(const std::string& question) {
    int field = 0;
    for (std::size_t end = 0, start; (start = question.find('@', end)) != std::string::npos;) {
      end = question.find('\n', start);
      const std::optional<std::string> typed = reply();
      if (!typed) return give_up("Nobody is there to fill in the part header");
      const std::string line = latin1_if_utf8(*typed);
      if (line.size() > end - start) return give_up("A reply is too long for the part header");
      hands_.type("aKEYIN-" + std::to_string(field++), line);
    }
    if (field == 0) hands_.press("aOK");
  }

  // Nobody types touches, but a file may have them; at the window there are its buttons too.
  void look_for_hands() {
    typed_.await_hits(false);
    std::string touches;
    if (read_outside_text(options_.beside("touches"), touches) == 0 && typed_.stand_in(touches))
      return;
    if (options_.unattended && options_.beside("events").empty()) give_up(kNoHands);
  }

  void give_up(const char* why) {
    give_up_run(why);
    if (shell_.request(kTerminateProgram)) interrupted = 1;
  }

  bool give_up_run(const char* why) {
    failure_ = why;
    explanation_ = failure_code_ = failed_line_ = "";
    failed_line_number_ = 0;
    return false;
  }

  void take_picture() {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));  // until it is drawn
    const std::string file = "png:" + options_.picture;
    const int camera = start_program("/usr/bin/import", {"import", "-window", "root", file});
    if (camera > 0) waitpid(camera, nullptr, 0);
  }

  const Options& options_;
  Shell& shell_;
  DeskPrinters& printers_;
  TypedLines typed_;
  Hands hands_;
  JournalReader journal_{real_path(kJournal)};
  std::istringstream stand_in_;  // the replies of a file
  bool has_stand_in_ = false;
  int scan_retries_ = 0;
  std::optional<int> result_;
  std::string failure_, failure_code_, explanation_, failed_line_;
  int failed_line_number_ = 0;
  std::string argument_error_;  // for which the argument screen came up last
};

struct Failure {
  std::string text;  // empty: none
  int line = 0;
};

Failure run(Options options) {
  std::string text;
  const std::string part = program_name(options.program);
  if (const int error = read_outside_text(options.program, text)) return {describe(error)};
  if (is_served(kServerKeyFile)) return {"Another system runs in this tree; xstop ends it"};
  if (const int error = store_program(part, text)) return {describe(error)};
  if (const int error = bring_files_along(options.program, part))
    return {options.beside("files") + ": " + describe(error)};
  for (const char* old : {kJournal, kLog})
    if (const int error = remove_file(old)) return {describe(error)};
  setenv(kJournalVariable, real_path(kJournal).c_str(), 1);

  std::optional<VirtualDisplay> display;
  if (const char* name = std::getenv("DISPLAY"); !name || !*name) {
    if (!display.emplace().is_ready()) return {"There is no display, and Xvfb doesn't start"};
    options.unattended = true;
  }
  SimulatedMachine machine;
  if (!options.at_desk &&
      !machine.start(options.own ? "own_machine" : "brand_machine", machine_options(options)))
    return {"The simulated machine doesn't start"};
  Shell shell;
  DeskPrinters printers(shell);
  {
    const Logged logged;
    int error = shell.start_server();
    if (!error) error = printers.start();
    if (!error)
      error =
          shell.start(options.at_desk ? kWithoutController : 0, options.own ? kOwnServo : kVarel);
    if (error) return {last_words(describe(error))};
  }
  Run run(options, shell, printers, machine);
  std::string failure = run.follow(part);
  if (!failure.empty() && options.own && !options.at_desk && options.beside("part").empty())
    failure +=
        "\n  This controller isn't told where a touch is expected: for touches, describe the part "
        "in " +
        std::filesystem::path(options.program).replace_extension("part").string();
  if (const std::string copy = keep_edited_text(part, text, options.program); !copy.empty())
    std::cerr << "The program as it was edited lies in " << copy << '\n';
  return {failure, run.failed_line()};
}

}  // namespace
}  // namespace qt7::sim

int main(int argc, char** argv) {
  using namespace qt7::sim;
  Options options;
  if (!read_options(argc, argv, options)) return std::fputs(kUsage, stderr), 2;
  struct sigaction action = {};
  action.sa_handler = [](int) { interrupted = 1; };
  for (const int signal : {SIGINT, SIGTERM, SIGHUP, SIGQUIT, SIGPIPE})
    sigaction(signal, &action, nullptr);
  qt7::InitErrorDb();  // without it errors have only their numbers
  const Failure failure = run(options);
  if (failure.text.empty()) return 0;
  const std::string line = failure.line ? ":" + std::to_string(failure.line) : "";
  std::fprintf(stderr, "%s%s: %s\n", options.program.c_str(), line.c_str(),
               qt7::utf8_of(failure.text).c_str());
  return 1;
}
