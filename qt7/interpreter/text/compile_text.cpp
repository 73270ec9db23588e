#include "qt7/interpreter/text/compile_text.h"

#include <algorithm>
#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/whole_numbers.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/placement.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {
namespace {

// Each kind of program has a frame: which commands start and end it, and where they may stand.
class Frame {
 public:
  explicit Frame(int32_t type) : type_(type) {
    switch (program_kind(type)) {
      case kPartProgram:
        end_ = op::kEndofProgram;
        start_seen_ = end_seen_ = true;
        break;
      case kScanProgram:
        command_number_ = cmd::kScan, start_ = op::kScanStart, end_ = op::kScanEnd;
        break;
      case kAlignmentProgram:
        command_number_ = cmd::kA321, start_ = op::kA321Start, end_ = op::kA321End;
        break;
      default:
        break;
    }
  }

  int check(const Co& co, std::string_view program_name);
  bool is_closed() const { return end_seen_ && end_ != op::kEndofProgram; }
  int check_end_of_text() const {
    if (!start_seen_) return refuse(start_, kErrNoStart, 98);
    return end_seen_ ? 0 : refuse(end_, kErrNoEnd, 98);
  }

 private:
  bool is_start(int32_t code) const {
    return code == start_ || (start_ == op::kSubroutineStart && code == op::kPerformStart);
  }
  bool is_end(int32_t code) const {
    return code == end_ || (end_ == op::kSubroutineEnd && code == op::kPerformReturn);
  }
  int refuse(int32_t option_code, int code, int order) const {
    return SOSErrorCmdRTL(command_number_, option_code, code, order);
  }
  int check_start(const Co& co, std::string_view program_name);
  int check_end();

  int32_t type_;
  int command_number_ = cmd::kSubroutine;
  int32_t start_ = op::kSubroutineStart;
  int32_t end_ = op::kSubroutineEnd;
  bool start_seen_ = false;
  bool end_seen_ = false;
  int commands_ = 0;  // without comments
};

int Frame::check_start(const Co& co, std::string_view program_name) {
  if (start_seen_) return refuse(start_, kErrSecondStart, 97);
  if (commands_ > 0) return refuse(start_, kErrLateStart, 98);
  start_seen_ = true;
  if (co.Label.empty()) return SOSErrorTextRTL(type_, kErrNoProgramName, 98);
  if (start_ == op::kSubroutineStart && co.Label != program_name) return kErrOtherName;
  return 0;
}

int Frame::check_end() {
  if (!start_seen_) return refuse(start_, kErrNoStart, 98);
  if (end_seen_) return refuse(end_, kErrSecondEnd, 97);
  end_seen_ = true;
  return 0;
}

int Frame::check(const Co& co, std::string_view program_name) {
  const int32_t code = co.comm_opt_num;
  int result = 0;
  if (code == op::kEndofProgram) {
    result = end_ == op::kEndofProgram ? 0 : kErrNoPartProgram;
  } else if (code == op::kComment || code == op::kKeptLine) {
    return is_closed() ? refuse(end_, kErrAfterEnd, 98) : 0;
  } else if (is_start(code)) {
    result = check_start(co, program_name);
  } else if (is_end(code)) {
    result = check_end();
  } else if (!start_seen_) {
    result = refuse(start_, kErrNoStart, 98);
  } else if (is_closed()) {
    result = refuse(end_, kErrAfterEnd, 98);
  }
  if (result == 0) ++commands_;
  return result;
}

int fail_at(std::string_view text_path, int result) {
  std::printf("%.*s(%d): %s", static_cast<int>(text_path.size()), text_path.data(),
              TotalLines(false), compiler_place().BuildRandNextCmd.c_str());
  return result;
}

bool is_blank(std::string_view line) {
  return std::ranges::all_of(line, [](unsigned char c) { return c <= ' '; });
}

int build_line(const std::string& line, std::string_view name, std::string_view text_path,
               TextReader& text, Frame& frame) {
  Co co;
  int parsed = pass1(line, kPassParse | kPassWrite, co);
  if (parsed == kErrAwaitsMoreLines && !text.block_ends()) {
    ResetContinuation();
    parsed = kErrSyntax;
  }
  if (const int result = BuildBlocks(parsed, line, co)) return result;
  if (parsed == kErrAwaitsMoreLines) return 0;
  if (parsed) return parsed == kErrTooLong ? fail_at(text_path, parsed) : parsed;

  if (const int result = CanWeExecCmdRTL(co.comm_opt_num)) return fail_at(text_path, result);
  if (program_kind(current_program().head.type) == kScanProgram && FillCo(co))
    if (const int result = ModifyCoPosRTL(co)) return result;
  if (const int result = frame.check(co, name)) return fail_at(text_path, result);
  return 0;
}

int build_set(std::string_view name, std::string_view text_path, int32_t type) {
  CompilerPlace& place = compiler_place();
  TextReader text;
  if (const int result = text.open(text_path)) return result;
  if (const int result = mark_half_built(true)) return result;
  Frame frame(type);
  while (text.next(place.BuildRandNextCmd)) {
    place.BuildRandLineNo = text.line_number();
    if (frame.is_closed() && is_blank(place.BuildRandNextCmd)) continue;
    if (const int result = build_line(place.BuildRandNextCmd, name, text_path, text, frame))
      return result;
  }
  place = CompilerPlace();
  if (text.error()) return text.error();
  if (const int result = frame.check_end_of_text()) return result;
  if (const int result = WriteBlockRTL(true)) return result;
  if (const int result = FlushAllRTL()) return result;
  return mark_half_built(false);
}

}  // namespace

int BuildRand(std::string_view name, std::string_view text_path, int32_t type, bool make_library) {
  ResetTotalLines(0);
  ResetContinuation();
  ResetBlock();
  compiler_place() = CompilerPlace();

  int result = build_set(name, text_path, type);
  ResetContinuation();
  if (result == 0) result = make_library ? MakeLib1RTL() : CloseAllRTL(kKeepFiles);
  if (result != 0) DeleteAllRTL();
  return result;
}

CompilerPlace& compiler_place() {
  static CompilerPlace place;
  return place;
}

bool FillCo(Co& co) {
  const OptionRec* option = IsCmdInDB(co.comm_opt_num) ? GetOptId(co.comm_opt_num) : nullptr;
  if (!option || !(option->controller & option_bit::kFilled)) return false;
  for (int i = 0; i < co.num_args_act && i < kMaxArguments; ++i) {
    CoArg& slot = co.ar[i];
    const ArgRec* argument = GetArgRec(option->arguments[i]);
    if (slot.ArgKind != kPlainArgument || slot.ArgError != 0 || !argument) continue;
    if (argument->type == 'S') {
      slot.u.i = switch_index(slot.arg, *argument);
    } else if (argument->type == 'I') {
      slot.u.i = whole_number(leading_number(slot.arg));
    } else if (std::string_view("RXYZ").find(argument->type) != std::string_view::npos) {
      slot.u.d = leading_number(slot.arg);
    }
  }
  return true;
}

}  // namespace qt7
