#include "qt7/interpreter/text/text_line.h"

#include <algorithm>

#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {

int line_in_text(const Co& command) {
  int64_t position = 0;
  if (RewindCoRTL(position)) return command.Lineno;
  int line = 0;
  Co co;
  while (ReadCoRTL(co)) {
    ++line;
    if (co.CommOffset >= command.CommOffset) break;
    const bool has_block = std::any_of(std::begin(co.ar), std::end(co.ar),
                                       [](const CoArg& a) { return a.ArgKind == kBlockArgument; });
    if (has_block) line += co.NumLines;
  }
  return SetPosRTL(kCommandSection, position) ? command.Lineno : line;
}

}  // namespace qt7
