#include "qt7/interpreter/run/request.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/trace_profile.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/roles/learning.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/explain_failure.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/interpreter/run/on_error.h"
#include "qt7/interpreter/run/program_options.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/run/slips.h"
#include "qt7/interpreter/run/startup_settings.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/frame.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/roles/program_view.h"

namespace qt7 {
namespace {

constexpr int kGeneralTexts = 2;

RequestRecord record;

// XdvName as it will be after the request. Requests nest, so each keeps its own.
class OptionWord {
 public:
  explicit OptionWord(bool use_controller) : hold_(XdvName), outer_(innermost_) {
    innermost_ = this;
    if (!use_controller) XdvName |= kNoController;
  }
  ~OptionWord() {
    XdvName = hold_;
    innermost_ = outer_;
  }
  OptionWord(const OptionWord&) = delete;

  static void keep(int32_t bits) {
    for (OptionWord* word = innermost_; word; word = word->outer_) word->hold_ |= bits;
  }
  static int32_t outermost() {
    int32_t bits = XdvName;
    for (const OptionWord* word = innermost_; word; word = word->outer_) bits = word->hold_;
    return bits;
  }

 private:
  int32_t hold_;
  OptionWord* outer_;
  static inline OptionWord* innermost_ = nullptr;
};

int fail(int error, std::string_view text) {
  BuildErrorStr(error, text);
  return error;
}

bool is_accepted(int result) { return result == 0 || result == kErrAwaitsMoreLines; }

// Nothing is wrong with the line: it couldn't be stored.
bool is_file_error(int result) {
  for (const int code : {kErrFatal, kErrCommandFile, kErrTextFile, kErrLabelFile, kErrBlockFile,
                         kErrWrite, kErrRead})
    if (result == code) return true;
  return false;
}

uint8_t option_class(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option ? option->option_class : uint8_t{kPlainClass};
}

// The command as the program text shows it, with the lines of its text block.
std::string whole_text(const Co& co, const std::string& line) {
  std::string expanded;
  return ExpandTextBufferRTL(co, line, expanded) ? expanded : line;
}

bool learned_lines_are_printed() {
  const int kind = program_kind(current_program().head.type);
  if (kind == kScanProgram) return program_settings().PrintSCAN[0] == 1;
  if (kind == kAlignmentProgram) return program_settings().PrintSCAN[1] == 1;
  return program_settings().PrintLLF == 1;
}

void echo_to_printer(std::string text) {
  FileTable& table = files();
  const int last_device = table.LastWriteFD;
  if (text.empty() || text.back() != '\n') text += '\n';
  DoWrite(kPrinter, text);
  Fflush(kPrinter);
  table.LastWriteFD = last_device;
}

int parse_line(int flags, RequestRecord& request, Co& co) {
  int result = 0;
  if (flags & kParseLine) {
    // After a learned command has failed, the read position stands on it.
    if (flags & kWriteCommand)
      if (const int error = SeekEndAllRTL()) return error;
    result = pass1(request.line, flags & (kParseLine | kWriteCommand), co);
  } else {
    result = pass1(request.line, kWriteCommand, request.co);
    co = request.co;
  }
  if (!is_accepted(result)) return result;
  const int error = FlushAllRTL();
  return error ? error : result;
}

int ParseOne(int flags, RequestRecord& request) {
  if (const int error = OpenAllRTL("r+")) return fail(error, "OpenAllRTL(r+)");
  Co co = request.co;
  int result = 0;
  if (flags & (kParseLine | kWriteCommand)) result = parse_line(flags, request, co);

  const auto build_block = [&] {
    if (const int error = BuildBlocks(result, whole_text(co, request.line), co)) result = error;
  };
  const bool opens_block = option_class(co) == kOpensBlock;
  if ((flags & kBuildViewBlocks) && !opens_block) build_block();
  if (result == 0 && (flags & kExecute)) {
    if (flags & kParseLine) the_learning().take_learned_text(co);
    const OptionWord option_word(flags & kUseController);
    result = execpass(co, flags);
  }
  if ((flags & kBuildViewBlocks) && opens_block) build_block();

  request.co = co;
  request.result = static_cast<int16_t>(COMM_ID);
  if (is_accepted(result) && (flags & kWriteCommand)) {
    if (learned_lines_are_printed()) echo_to_printer(whole_text(co, request.line));
    if (co.comm_opt_num == op::kEndofProgram)
      DoSysconfedFormFeeds("GuiInter", 0, kEndOfProgramFeed);
  }
  if (!is_accepted(result)) BuildErrorStr(result, request.line);
  return result;
}

void show_title() {
  const int mode = (XdvPassthru & kExecuteProgram) ? 452 : (XdvRun & kInspectMode) ? 454 : 453;
  std::string text;
  GetTextStr(kGeneralTexts, mode, text);
  the_frame().UpdateQT7TitleBar("  " + text + "  " + current_part());
}

// Takes a program's text into the stored program. A line that can't be understood stays in it as a
// "?" line; the first such error is the result.
class Compiler {
 public:
  Compiler(int flags, TextReader& text, RequestRecord& request)
      : flags_(flags), text_(text), request_(request) {}

  int run() {
    for (std::string line; text_.next(line);) {
      ++line_number_;
      if (const int error = take(line)) return error;
    }
    return text_.error() ? text_.error() : remove_end();
  }
  // Slips in lines that were edited are errors; stored programs run on as they did. So does a call
  // that gives its subroutine more than it uses.
  void tell_slips();
  int first_error() const { return first_error_; }
  bool text_changed() const { return text_changed_; }

 private:
  struct Line {
    std::string text;
    int number;
    Co co;
  };

  int take(const std::string& line) {
    if (!in_block_) first_line_ = {line, line_number_, {}};
    int result = pass1(line, kParseLine | kWriteCommand, co_);
    if (result == kErrAwaitsMoreLines && !text_.block_ends()) {
      ResetContinuation();
      result = kErrSyntax;
    }
    in_block_ = result == kErrAwaitsMoreLines;
    if (is_file_error(result)) return result;
    if (result == 0) slips_.look_at(co_, first_line_.text, first_line_.number);
    if (!is_accepted(result)) {
      if (first_error_ == 0) explain_failure(co_, result, result);
      if (const int error = keep(line, result)) return error;
      result = 0;
    } else if (result == 0 && co_.comm_opt_num == op::kKeptLine) {
      note_error(kErrSyntax, {line, line_number_, co_});
    } else if (result == 0 && has_surplus_arguments(co_) &&
               ((flags_ & kAfterEdit) || is_changed_line(GetNameRTL(kBasePath), line))) {
      if (first_error_ == 0) explain_failure(co_, kErrTooManyArguments, kErrTooManyArguments);
      note_error(kErrTooManyArguments, {line, line_number_, co_});
    }
    if (first_error_ == 0) {
      request_.co = co_;
      request_.line = line;
      request_.result = static_cast<int16_t>(COMM_ID);
    }
    const bool may_be_end = (co_.comm_opt_num == op::kEndofProgram && co_.Label.empty()) ||
                            (co_.comm_opt_num == op::kComment && !ending_.empty());
    if (result == 0 && may_be_end && cv()->LearnMode == kAppendMode) {
      ending_.push_back({line, line_number_, co_});
      return 0;
    }
    for (const Line& held : std::exchange(ending_, {}))
      if (const int error = add_to_block(0, held)) return error;
    return add_to_block(result, {line, line_number_, co_});
  }

  int add_to_block(int parse_result, const Line& line) {
    if (!(flags_ & kBuildViewBlocks)) return 0;
    const int error = BuildBlocks(parse_result, line.text, line.co);
    if (is_file_error(error)) return error;
    if (error) note_error(error, line);
    return 0;
  }

  int keep(const std::string& line, int error) {
    for (const std::string& piece : text_pieces("? " + line))
      if (const int lost = pass1(piece, kParseLine | kWriteCommand, co_)) return lost;
    text_changed_ = true;
    note_error(error, {line, line_number_, co_});
    return 0;
  }

  void note_error(int error, const Line& line) {
    if (first_error_) return;
    first_error_ = error;
    compiler_place() = {line.number, line.text};
    request_.co = line.co;
    request_.line = line.text;
    request_.result = static_cast<int16_t>(COMM_ID);
    BuildErrorStr(error, line.text);
  }

  // A program that is opened for appending loses its end, so that new commands follow the last one.
  // An end with commands behind it stays: it keeps the run out of routines that only jumps reach.
  // So does one with a label, for the jumps that lead there.
  int remove_end() {
    if (ending_.empty()) return 0;
    int lines = ending_.front().co.Lineno - 1;
    for (Line& line : ending_) {
      const bool stays = line.co.comm_opt_num == op::kComment;
      if (!stays) line.co.comm_opt_num = op::kDeleted;
      line.co.Lineno = stays ? ++lines : lines;
      if (const int error = ModifyCoRTL(line.co)) return error;
      if (const int error = stays ? add_to_block(0, line) : 0) return error;
    }
    ResetTotalLines(lines);
    text_changed_ = true;
    return 0;
  }

  static constexpr int kBasePath = -1;
  const int flags_;
  TextReader& text_;
  RequestRecord& request_;
  Co co_;
  SlipSearch slips_;
  bool in_block_ = false;
  Line first_line_;           // of the present command
  std::vector<Line> ending_;  // when appending: an end command and the comments since
  int line_number_ = 0;
  bool text_changed_ = false;
  int first_error_ = 0;
};

void Compiler::tell_slips() {
  set_remarks_on_text({});
  if (!(XdvPassthru & kExecuteProgram)) return;  // what is being learned has no end yet
  const std::string path = GetNameRTL(kBasePath);
  const std::string explanation = first_error_ ? explained_error(first_error_) : std::string();
  const std::vector<Slip> slips = slips_.finish();
  const auto is_open_loop = [](const Slip& slip) {
    return slip.code == kErrNoEnd && slip.subroutine.empty();
  };
  // A loop may also lack its end because that line was deleted.
  const auto is_error = [&](const Slip& slip) {
    if (slip.code == kErrTooManyArguments) return false;
    if (!is_open_loop(slip)) return slip.subroutine.empty() && is_changed_line(path, slip.line);
    const std::string former = former_text(path);
    return !former.empty() && count_open_loops(former) < std::ranges::count_if(slips, is_open_loop);
  };
  std::string remarks;
  for (const Slip& slip : slips) {
    const std::string place = slip.subroutine.empty() ? "" : slip.subroutine + ": ";
    const std::string remark = place + slip.line + '\n' + slip.explanation + '\n';
    if (remarks.find(remark) != remarks.npos) continue;
    remarks += remark;
    if (first_error_ || !is_error(slip)) continue;
    note_error(slip.code, {slip.line, slip.line_number, slip.co});
    set_explanation(slip.code, slip.explanation);
  }
  set_remarks_on_text(remarks);
  if (!explanation.empty()) set_explanation(first_error_, explanation);
}

int compile_program(int flags, RequestRecord& request) {
  clear_profile();
  show_title();
  // Nothing is deleted before the text is known to be readable.
  const std::string path = GetNameRTL(-1);
  TextReader text;
  const int opened = text.open(path);
  if (opened && opened != kErrFileMissing) return fail(opened, path);

  if (flags & kAfterEdit)
    positions_change();
  else
    forget_commands_ahead();
  const FollowingLoops loops;
  const FollowingBegunLines begun_lines;
  if (const int error = DeleteAllRTL()) return fail(error, "DeleteAllRTL()");
  the_program_view().DeleteAllBlocks();
  if (flags & kBuildViewBlocks) ResetBlock();
  if (const int error = OpenAllRTL("w+")) return fail(error, "OpenAllRTL(w+)");
  ResetTotalLines(0);
  ResetContinuation();
  compiler_place() = {};
  forget_explanation();
  if (opened) {
    ProcessStartupFile(flags);
    return kErrFileMissing;
  }

  Compiler compiler(flags, text, request);
  int result = mark_half_built(true);
  if (result == 0) result = compiler.run();
  if (result == 0) result = mark_half_built(false);
  if (const int error = FlushAllRTL(); result == 0) result = error;
  if (flags & kBuildViewBlocks)
    if (const int error = FlushBlock(); result == 0) result = error;
  if (result == 0) compiler.tell_slips();
  if (result == 0 && compiler.text_changed()) {
    result = BuildAscii();
    if (const int error = SeekEndAllRTL(); result == 0) result = error;
  }
  trace_profile();
  if (result == 0) return compiler.first_error();
  compiler_place() = {};
  return fail(result, path);
}

void report_command(const Co& co, RequestRecord& request) {
  request.co = co;
  BuildFullCmd(co, request.line);
}

// The machine runs behind the interpreter: when it was stopped, the command counts that it was
// performing.
void report_failure(int result, const Co& failed, RequestRecord& request) {
  const int level = SubLevel;
  Co at_machine;
  const bool other = stops_machine(result) && return_to_machine(at_machine) &&
                     (SubLevel != level || at_machine.CommOffset != failed.CommOffset);
  request.result = other ? int16_t{-1} : static_cast<int16_t>(GetComId(failed.Command));
  report_command(other ? at_machine : failed, request);
}

int ExecPreProc(int flags, RequestRecord& request) {
  clear_profile();
  if (const int error = OpenAllRTL("r+")) return fail(error, "OpenAllRTL(r+)");
  if (is_half_built()) return fail(kErrRead, GetNameRTL(kCommandSection));
  if (const int error = SetPosRTL(kCommandSection, request.co.CommOffset)) {
    BuildErrorStr(error, "SetPosRTL(gm->Co.CommOffset)");
    return kErrFatal;
  }
  vtalk.stopped_at.reset();
  Co failed;
  int result = 0;
  {
    const OptionWord option_word(flags & kUseController);
    result = execpass(failed, flags);
  }
  if (result) {
    BuildErrorStr(result, "execpass()");
  } else {
    result = fpxvaltalk(CCVALWAIT);
    if (result == 0) result = fpxvaltalk(CCVALMANUAL);
  }
  if (result) report_failure(result, failed, request);
  trace_profile();
  lprintf(trace::kPass, "GuiInter(EXIT ExecPreProc): return = %d\n", result);
  return result;
}

// The check has put values in the place of "$1", "@NAME" and the like. What the operator hasn't
// changed stays as the program has it.
Co with_kept_references(Co co, const Co& stored) {
  Co shown = stored;
  (void)CheckArguments(shown, 0);
  if (co.Label == shown.Label) co.Label = stored.Label;
  for (int i = 0; i < std::min(co.num_args_act, stored.num_args_act); ++i)
    if (co.ar[i].ArgKind == kPlainArgument && co.ar[i].arg == shown.ar[i].arg)
      co.ar[i] = stored.ar[i];
  return co;
}

// The operator may have changed the command at which the execution stopped.
int store_changed_command(const Co& co) {
  if (!UpdateSubInLEARN()) return 0;
  Co stored;
  if (const int error = ReadCoPosRTL(stored, co.CommOffset, false)) return error;
  const Co changed = with_kept_references(co, stored);
  std::string before, after;
  if (command_text(stored, before) == 0 && command_text(changed, after) == 0 && before == after)
    return 0;
  if (const int error = ModifyCoRTL(changed)) return error;
  if (const int error = AdjustLineNumbersRTL()) return error;
  the_operator().BusyCursor(true);
  const int error = CreateBlocksFromRandomRTL();
  the_operator().BusyCursor(false);
  return error ? error : BuildAscii();
}

int go_on(bool execute_first, RequestRecord& request) {
  if (const int error = store_changed_command(request.co)) return fail(error, request.line);
  // Reading stands behind the command while it runs, as in the execution pass, so that jumps,
  // loops and subroutine calls lead on from here.
  Co next = request.co;
  if (const int error = SkipCoRTL(next, 1)) return fail(error, "SkipCoRTL()");
  if (execute_first) {
    const OptionWord option_word(true);
    const int result = ExecComm(request.co, kExecute | kCallHandler | kUseController);
    if (result == kPassEnds || (result == 0 && ends_program(request.co))) return 0;
    if (result && result != kJumped) {
      report_failure(result, Co(request.co), request);
      return fail(result, "execpass()");
    }
  }
  if (const int error = GetPosRTL(kCommandSection, false, request.co.CommOffset))
    return fail(error, "GetPosRTL()");
  GuiInterFlag = EXECPREDCC;
  return ExecPreProc(EXECPREDCC, request);
}

bool is_parse_request(int code) {
  for (const int known : {1, 2, 3, 4, 6, 7, 8, 14, 15, 16, 64, 81, 83, 84, 87, 95})
    if (code == known) return true;
  return false;
}

int dispatch(int code, RequestRecord& request) {
  if (is_parse_request(code)) return ParseOne(code, request);
  switch (code) {
    case EXECPRE:
    case EXECPREDCC:
      return ExecPreProc(code, request);
    case PREPROCLLF:
    case PREPROCBLK:
    case PREPROCEDITED:
      return compile_program(code, request);
    case RESETALL:
      return reset_all();
    case INITSYS: {
      const int result = init_system();
      if (result == 0) SaveBlockAddr(&request.block);
      return result;
    }
    case RESETTREE:
      return reset_tree();
    case PURGEFILES:
      return close_programs(true);
    case CLEANUP: {
      const int result = close_programs(false);
      CleanUp();
      return result;
    }
    case FLUSHFILES: {
      const int result = SeekEndAllRTL();
      return result ? fail(result, "SeekEndAllRTL()") : 0;
    }
    case EXECSKIPDCC:
      return go_on(false, request);
    case EXECONEDCC:
      return go_on(true, request);
    default:
      return fail(kErrBadRequest, "GuiInter(bad flag)");
  }
}

}  // namespace

RequestRecord* const gm = &record;
int GuiInterFlag = 0;
int MainRetVal = 0;

int GuiInter(int code, RequestRecord& request) {
  lprintf(trace::kPass, "*** GuiInter(%d,gm) ***\n", code);
  Misc.resetpb = !(code & kKeepPointBuffer);
  code &= ~kKeepPointBuffer;
  ResetError();
  if (code & kUseController)
    if (const int error = CheckCtllinkError()) return MainRetVal = error;
  const int outer = std::exchange(GuiInterFlag, code);
  const int result = dispatch(code, request);
  GuiInterFlag = outer;
  return MainRetVal = result;
}

void last_request(int code) {
  if (const int error = GuiInter(code))
    lprintf(0, "The last request, %d, failed: %d\n", code, error);
}

void OrInXdvNameHold(int32_t bits) { OptionWord::keep(bits); }
int32_t program_options() { return OptionWord::outermost(); }

}  // namespace qt7
