#include "qt7/interpreter/text/jump_list.h"

#include <algorithm>
#include <vector>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"

namespace qt7 {
namespace {

std::string J2Lfile;

int64_t position_of(const JumpLine& line) {
  return static_cast<int64_t>(line.position_high) << 32 | static_cast<uint32_t>(line.position_low);
}

void add_line(std::vector<JumpLine>& lines, const Co& co, bool may_start, std::string_view text) {
  JumpLine line;
  line.position_low = static_cast<int32_t>(co.CommOffset);
  line.position_high = static_cast<int32_t>(co.CommOffset >> 32);
  line.may_start = may_start;
  line.text = text;
  lines.push_back(line);
}

// The command's line and those of its text block, of which only the first can be started at.
int add_block(std::vector<JumpLine>& lines, const Co& co, bool may_start, const std::string& line) {
  add_line(lines, co, may_start, line + '{');
  std::string text;
  int64_t position = co.txt;
  for (int i = 0; i < co.NumLines; ++i, position = -1) {
    if (const int error = ReadTextRTL(position, true, text)) return error;
    add_line(lines, co, false, i + 1 == co.NumLines ? text + '}' : text);
  }
  return 0;
}

int add_program(std::vector<JumpLine>& lines) {
  bool may_start = true;
  std::string line;
  for (Co co; ReadCoRTL(co);) {
    if (BuildFullCmd(co, line)) {
      if (const int error = add_block(lines, co, may_start, line)) return error;
    } else {
      std::replace(line.begin(), line.end(), '\n', ' ');
      add_line(lines, co, may_start, line);
    }
    // The hits of a feature belong to its command until DONE.
    const OptionRec* option = GetOptId(co.comm_opt_num);
    if (co.comm_opt_num == op::kDone)
      may_start = true;
    else if (option && option->kind_letter == 'D')
      may_start = false;
    if (option &&
        (option->option_class == kEndOfProgram || option->option_class == kEndOfCalledProgram))
      break;
  }
  return ReadErrorRTL();
}

int line_at(const std::vector<JumpLine>& lines, int64_t current) {
  int result = 0;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const int64_t position = position_of(lines[i]);
    if (position <= current && lines[i].may_start) result = static_cast<int>(i);
    lprintf(trace::kLearn, "J2L %3zu: currpos = %6lld; %6lld %d %s\n", i,
            static_cast<long long>(current), static_cast<long long>(position), lines[i].may_start,
            lines[i].text.c_str());
    if (position >= current) break;
  }
  return result;
}

}  // namespace

int BuildJ2L(std::string& path) {
  path = J2Lfile = QT7MakeTempName("J2L");
  int64_t current = 0;
  if (const int error = RewindCoRTL(current)) return error;
  std::vector<JumpLine> lines;
  const int result = add_program(lines);
  if (const int error = SetPosRTL(kCommandSection, current)) return error;
  if (result) return result;

  FILE* file = open_scratch(path, "w");
  if (!file) return kErrFileMissing;
  const std::size_t written = std::fwrite(lines.data(), sizeof(JumpLine), lines.size(), file);
  if (TKfclose("BuildJ2L", file) != 0 || written != lines.size()) return kErrWrite;
  return line_at(lines, current);
}

void InitJ2L() {
  if (!J2Lfile.empty()) remove_file(J2Lfile);
  J2Lfile.clear();
}

}  // namespace qt7
