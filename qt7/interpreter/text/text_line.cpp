#include "qt7/interpreter/text/text_line.h"

#include <algorithm>

#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {

int lines_of(const Co& co) {
  const bool has_block = std::any_of(std::begin(co.ar), std::end(co.ar),
                                     [](const CoArg& a) { return a.ArgKind == kBlockArgument; });
  return has_block ? 1 + co.NumLines : 1;
}

int line_in_text(const Co& command) {
  int64_t position = 0;
  if (RewindCoRTL(position)) return command.Lineno;
  int line = 1;
  for (Co co; ReadCoRTL(co) && co.CommOffset < command.CommOffset;) line += lines_of(co);
  return SetPosRTL(kCommandSection, position) ? command.Lineno : line;
}

bool command_at_line(int line, Co& command) {
  int64_t position = 0;
  if (RewindCoRTL(position)) return false;
  int next = 1;
  for (Co co; next <= line && ReadCoRTL(co); next += lines_of(co)) command = co;
  return SetPosRTL(kCommandSection, position) == 0 && next > 1;
}

}  // namespace qt7
