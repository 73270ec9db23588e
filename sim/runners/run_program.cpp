// Runs a part program from the command line, without a machine or on one:
//   run_program [--own] [--machine] PROGRAM [SUBROUTINE...]
// The program's output goes to standard output. Status 0 when it ran to its end; otherwise 1, and
// the error with its line on standard error.
#include <cstdio>
#include <string_view>

#include "qt7/foundation/text/latin1.h"
#include "sim/runners/interruption.h"
#include "sim/runners/program_runner.h"

int main(int argc, char** argv) {
  char** program = argv + 1;
  const auto takes = [&program](std::string_view option) {
    return *program && *program == option && ++program;
  };
  qt7::own_protocol = takes("--own");
  const bool at_machine = takes("--machine");
  if (program >= argv + argc) {
    std::fputs("Usage: run_program [--own] [--machine] PROGRAM [SUBROUTINE...]\n", stderr);
    return 2;
  }
  qt7::keep_output_when_interrupted();
  const qt7::ProgramError error = qt7::run_program(*program, {program + 1, argv + argc},
                                                   at_machine ? qt7::kAtMachine : qt7::kAtDesk);
  if (error.code == 0) return 0;
  std::string line = qt7::utf8_of(error.line_text);
  while (!line.empty() && (line.back() == '\n' || line.back() == '\r')) line.pop_back();
  if (error.line) std::fprintf(stderr, "%s:%d: ", error.file.c_str(), error.line);
  if (!error.line && !error.file.empty()) std::fprintf(stderr, "%s: ", error.file.c_str());
  std::fprintf(stderr, "%s (%d)\n", qt7::utf8_of(error.message).c_str(), error.code);
  if (!line.empty()) std::fprintf(stderr, "  %s\n", line.c_str());
  return 1;
}
