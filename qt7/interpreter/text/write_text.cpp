#include "qt7/interpreter/text/write_text.h"

#include <limits>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/program_section.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"

namespace qt7 {
namespace {

Co manual_hits(long long count) {
  Co co;
  const CommandRec* command = GetComRec(cmd::kManual);
  const OptionRec* option = GetOptId(op::kManualHits);
  co.comm_opt_num = op::kManualHits;
  co.Command = command ? command->name.view() : " ";
  co.Option = option ? option->name.view() : " ";
  co.num_args_req = co.num_args_act = 1;
  co.ar[0].arg = format_text("%lld", count);
  return co;
}

// A faulty line that was kept with a mark in front may be longer than a line of program text.
int split_text(std::string& text) {
  std::string lines;
  for (const std::string& piece : text_pieces(text)) lines += piece + '\n';
  text = lines;
  return 0;
}

}  // namespace

std::string_view end_line() {
  switch (program_kind(current_program().head.type)) {
    case kPartProgram:
      return "             ENDOF/PROGRAM;\n";
    case kScanProgram:
      return "SCAN/END;\n";
    case kAlignmentProgram:
      return "             A321/END;\n";
    default:
      return "             SUBROUTINE/END;\n";
  }
}

bool is_end_command(int32_t code) {
  const OptionRec* option = IsCmdInDB(code) ? GetOptId(code) : nullptr;
  return option &&
         (option->option_class == kEndOfProgram || option->option_class == kEndOfCalledProgram);
}

int command_text(const Co& co, std::string& text) {
  bool block_follows = false;
  if (const int result = program_line(co, text, block_follows)) return result;
  if (text.size() > kLongestWrittenLine) {
    if (co.comm_opt_num == op::kComment || co.comm_opt_num == op::kKeptLine)
      return split_text(text);
    lprintf(0, "Line %d is too long to be read again\n", co.Lineno);
  }
  if (block_follows) {
    std::string block;
    ReadTextBufferRTLFlag = false;
    if (const int result = ReadTextBufferRTL(co, block, std::numeric_limits<int>::max()))
      return result;
    if (block.ends_with('\n')) block.pop_back();
    if (block.ends_with(' ')) block.pop_back();
    text += "{\n" + block + "}";
  }
  text += '\n';
  return 0;
}

namespace {

class ProgramWriter {
 public:
  explicit ProgramWriter(std::string& out) : out_(out) {}

  // All live records from the start of the command section. The reading position stays.
  int write_program();
  bool has_end() const { return has_end_; }

 private:
  int write_commands();
  int write_command(const Co& co);
  int write_hits();

  std::string& out_;
  std::string text_;
  long long hits_ = 0;  // of consecutive manual hit counts, which become one line
  bool has_end_ = false;
};

int ProgramWriter::write_hits() {
  const long long hits = std::exchange(hits_, 0);
  return hits > 0 ? write_command(manual_hits(hits)) : 0;
}

int ProgramWriter::write_command(const Co& co) {
  if (const int result = command_text(co, text_)) return result;
  out_ += text_;
  return 0;
}

int ProgramWriter::write_commands() {
  // A library's sections follow each other: there the program ends with its end command.
  const bool in_library = !CanWeEditRTL();
  Co co;
  while (!(in_library && has_end_) && ReadCoRTL(co)) {
    if (co.comm_opt_num == op::kManualHits && co.Label.empty()) {
      if (const auto count = parse_integer(co.ar[0].arg)) {
        hits_ += *count;
        continue;
      }
    }
    int result = write_hits();
    if (result == 0) result = write_command(co);
    if (result) return result;
    has_end_ = has_end_ || is_end_command(co.comm_opt_num);
  }
  if (!(in_library && has_end_))
    if (const int result = ReadErrorRTL()) return result;
  return write_hits();
}

int ProgramWriter::write_program() {
  int64_t position = 0;
  out_.clear();
  if (const int result = RewindCoRTL(position)) return result;
  const int result = is_half_built() ? kErrRead : write_commands();
  const int back = SetPosRTL(kCommandSection, position);
  return result ? result : back;
}

}  // namespace

int program_as_text(std::string& text) { return ProgramWriter(text).write_program(); }

int BuildAscii(std::string_view path) {
  const bool add_end = path == ".writeend.";
  const std::string target = path.empty() || add_end ? GetNameRTL(-1) : std::string(path);
  const FileData& program = current_program();
  if (!program.file[kCommandSection]) return kErrNotOpen;
  // Nothing was ever stored: the text is all there is of the program.
  if (section_end(program, kCommandSection) == program.start[kCommandSection]) return 0;

  std::string text;
  ProgramWriter writer(text);
  if (const int result = writer.write_program()) return result;
  if (add_end && !writer.has_end()) text += end_line();
  if (const int result = keep_watched_text(target, text)) return result;
  SafeFile out;
  if (out.open(target)) return kErrFileMissing;
  if (text.empty()) return remove_file(target);
  if (const int result = out.write(text)) return result;
  return out.commit();
}

int AppendAscii(std::string_view path, std::string_view source) {
  const std::string target = path.empty() ? GetNameRTL(-1) : std::string(path);
  std::string addition, text;
  if (const int result = read_file(source, addition)) return result;
  if (const int result = read_file(target, text); result && result != kErrFileMissing)
    return result;
  if (!text.empty() && !text.ends_with('\n')) text += '\n';

  SafeFile out;
  if (out.open(target)) return kErrFileMissing;
  if (const int result = out.write(text)) return result;
  if (const int result = out.write(addition)) return result;
  return out.commit();
}

}  // namespace qt7
