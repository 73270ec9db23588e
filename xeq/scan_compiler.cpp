#include "xeq/scan_compiler.h"

#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/text.h"
#include "qt7/store/program/program_set.h"
#include "xeq/tool_driver.h"

namespace qt7 {
namespace {

constexpr int32_t kScanType = kScanProgram << 16 | kFourFiles;

struct State {
  std::string in, out;  // directories, ending in '/'
} state;

// A part's scan programs; the part becomes the current one.
int set_directory(std::string_view command, ScriptWords& words) {
  const char letter = static_cast<char>(TKtoupper(command[1]));
  std::string part;
  if (!words.next(part)) return kErrNoDirectory;
  if (ldebug) lprintf(0, "SetDir(%c): DIR-NAME = !%s!\n", letter, part.c_str());
  return scan_directory(part, letter == 'I' ? state.in : state.out);
}

int compile(std::string_view, ScriptWords& words) {
  RTLorLIB = 0;
  return each_program(words, kScanType, [](const std::string& name) {
    return ProcessFileGT(state.in, state.out, name, kScanType);
  });
}

int write_text(std::string_view, ScriptWords& words) {
  return each_program(words, kScanType, [](const std::string& name) {
    return MakeAsciiGT(state.in, state.out, name, kScanType);
  });
}

void report(int code, const ScriptPlace* place) {
  std::printf("\n%s\n", GetError(code).c_str());
  if (place)
    std::printf("%s(%d) >> %d\n%s", place->script.c_str(), place->line, place->argument,
                place->text.c_str());
  std::fflush(stdout);
}

constexpr ScriptCommand kCommands[] = {{'I', set_directory},
                                       {'O', set_directory},
                                       {'S', compile},
                                       {'A', write_text},
                                       {'D', switch_trace}};

}  // namespace

const ScriptTool scan_compiler = {"SCANCOMPILE", kCommands, [] { state = State(); }, report};

}  // namespace qt7
