#include "qt7/store/program/line_writer.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"

namespace qt7 {
namespace {

constexpr std::size_t kLabelColumn = 11;
constexpr std::size_t kUnlabelledBlanks = 13;

enum class Blanks { kColumns, kSingle, kNone };

bool in_scan_program() { return program_kind(current_program().head.type) == kScanProgram; }

std::string label_part(std::string_view label, Blanks blanks) {
  std::string text(label);
  if (label.empty()) {
    if (blanks == Blanks::kColumns) text.assign(kUnlabelledBlanks, ' ');
    if (blanks == Blanks::kSingle) text = " ";
  } else if (blanks == Blanks::kNone) {
    text += "=";
  } else {
    if (blanks == Blanks::kColumns && label.size() < kLabelColumn - 1)
      text.resize(kLabelColumn, ' ');
    else
      text += " ";
    text += "= ";
  }
  return text;
}

int add_text(int64_t position, std::string& line) {
  std::string text;
  const int result = ReadTextRTL(position, true, text);
  std::erase_if(text, [](char c) { return c == '\r' || c == '\n'; });
  line += text;
  return result;
}

int add_command(const Co& co, Blanks blanks, std::string& line, bool& block_follows) {
  std::string_view command = co.Command;
  if (co.comm_opt_num == op::kMeasure && in_scan_program()) command = command.substr(0, 4);
  const OptionRec* option = GetOptId(co.comm_opt_num);
  const bool empty_option =
      (option && option->name.view().starts_with('*')) || co.Option.view().starts_with('*');
  line += command;
  line += "/";
  if (!empty_option) line += co.Option;
  line += ";";

  block_follows = co.NumLines > 0;
  const int count = std::clamp(co.num_args_act, 0, kMaxArguments);
  for (int i = 0; i < count; ++i) {
    if (i > 0) line += ",";
    if (blanks != Blanks::kNone) line += " ";
    const CoArg& argument = co.ar[i];
    if (argument.ArgError == kErrArgumentNotGiven) continue;
    if (argument.ArgKind == kPlainArgument) {
      line += argument.arg;
    } else if (argument.ArgKind == kQuotedArgument) {
      line += '"';
      if (const int result = add_text(argument.u.position, line)) return result;
      line += '"';
    } else if (!block_follows) {
      line += "{}";
    }
  }
  return 0;
}

int write_line(const Co& co, Blanks blanks, std::string& line, bool& block_follows) {
  block_follows = false;
  line.clear();
  if (co.comm_opt_num == op::kComment || co.comm_opt_num == op::kKeptLine)
    return add_text(co.txt, line);

  line = label_part(co.Label, blanks);
  if (co.comm_opt_num == op::kNumberAssignment) {
    if (line.ends_with(' ')) line.pop_back();
    return add_text(co.txt, line);
  }
  if (co.comm_opt_num == op::kTextAssignment) {
    line += '"';
    const int result = add_text(co.txt, line);
    line += '"';
    return result;
  }
  return add_command(co, blanks, line, block_follows);
}

int write_fitting_line(const Co& co, Blanks blanks, std::string& line, bool& block_follows) {
  const int result = write_line(co, blanks, line, block_follows);
  const std::size_t length = line.size() + (block_follows ? 1 : 0);  // with the block's brace
  if (result || length <= kLongestWrittenLine) return result;
  return write_line(co, Blanks::kNone, line, block_follows);
}

}  // namespace

int program_line(const Co& co, std::string& line, bool& block_follows) {
  return write_fitting_line(co, in_scan_program() ? Blanks::kSingle : Blanks::kColumns, line,
                            block_follows);
}

bool BuildFullCmd(const Co& co, std::string& line) {
  bool block_follows = false;
  (void)program_line(co, line, block_follows);  // an unreadable text shows as an empty one
  return block_follows;
}

bool BuildFullCmdNoPad(const Co& co, std::string& line) {
  bool block_follows = false;
  (void)write_fitting_line(co, Blanks::kSingle, line, block_follows);
  return block_follows;
}

}  // namespace qt7
