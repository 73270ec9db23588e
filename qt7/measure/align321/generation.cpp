#include "qt7/measure/align321/generation.h"

#include <algorithm>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/text/generated_commands.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/replace_program.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/measure/align321/passes.h"
#include "qt7/measure/align321/state.h"
#include "qt7/measure/align_commands.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

constexpr int kGoToClearPlace = 11;
constexpr int kMoveClasses = 5, kAskAfterHandWord = 105;

Co command(int number, int32_t code, int arguments) {
  Co co;
  InitQT7Co(co, number, code, arguments);
  return co;
}

int pause_for_clear_place(Co& co) {
  co = command(cmd::kProgram, op::kProgramPause, 1);
  const std::string text = GetTextPtr(kText80, kGoToClearPlace);
  return pass1(co.Command.str() + '/' + co.Option.str() + "; \"" + text + "\"\n", kPassParse, co);
}

int append(const Co& co) { return WriteAppendBuffer("Append321LEARN", co); }

int append_startup_command(Co& co) {
  const int32_t code = co.comm_opt_num;
  if (code == op::kAlignSave || code == op::kAlignRecall) {
    co.ar[0] = {};
    co.ar[0].arg = Misc321.alignment_file;
    co.num_args_act = std::max(co.num_args_act, 1);
  }
  if (const int error = append(co)) return error;
  if (code == op::kAlignSave && !co.ar[1].arg.empty())
    return save_part_alignment(co.ar[0].arg, co.ar[1].arg);
  if (code != op::kTextAssignment && code != op::kNumberAssignment) return kOk;
  if (const int error = CheckArguments(co, 0)) return error;
  return FindFunc(co)(co, 0);
}

int append_startup_file() {
  std::string path;
  TextReader file;
  if (f_FileExists("_321startup", kMiscFile, 0, path)) return kOk;
  if (const int error = file.open(path)) return error_about(error, path);
  int result = kOk;
  for (std::string line; file.next(line);) {
    if (line.starts_with("!!")) continue;
    Co co;
    result = pass1(line, kPassParse, co);
    if (result == kErrAwaitsMoreLines) continue;
    if (result == kOk) result = append_startup_command(co);
    if (result) return error_about(result, path);
  }
  ResetContinuation();
  return result ? error_about(kErrSyntax, path) : file.error();
}

// It is stored under its name too, in the place of that of an earlier alignment.
int read_clearance_point() {
  if (!the_operator().MsgeConfirm("A321", GetTextPtr(kText80, kGoToClearPlace))) return kErrRefused;
  if (const int error = fpxvaltalk(CCREADCOUNTER)) return error;
  Misc321.clearance = vtalk.xyz;
  FeatureRec place;
  BuildFeature(kClearanceName, place);
  place.id = kMachinePosition;
  Misc321.clearance.copy_to(place.xyz);
  return store_feature(place);
}

int append_way_to_clearance_point() {
  if (Misc321.starts_by_itself) {
    Co move = command(cmd::kMove, op::kMoveProbe, 3);
    FillxyzijkQT7Co(move, 0, Misc321.clearance.v, nullptr);
    return append(move);
  }
  Co co = command(cmd::kMove, op::kMoveConfirm, kMoveClasses);
  for (int i = 0; i < kMoveClasses; ++i) set_switch_argument(co, i, kAskAfterHandWord, 0);
  if (const int error = append(co)) return error;
  if (const int error = pause_for_clear_place(co)) return error;
  return append(co);
}

// The program serves all parts, whichever unit theirs use.
Co present_unit() { return command(cmd::kUnits, cv()->inch ? op::kUnitsInch : op::kUnitsMm, 0); }

int append_first_commands() {
  if (const int error = read_clearance_point()) return error;
  if (const int error = append(present_unit())) return error;
  if (const int error = append_startup_file()) return error;
  if (const int error = append_way_to_clearance_point()) return error;
  Co read = command(cmd::kCounter, op::kCounterRead, 1);
  read.Label = kClearanceName;
  read.ar[0].arg = "1";
  return append(read);
}

int read_program(std::vector<Co>& program) {
  int64_t position = 0;
  if (const int error = RewindCoRTL(position)) return error;
  for (Co co; ReadCoRTL(co);)
    if (co.comm_opt_num != op::kA321End) program.push_back(co);
  const int result = ReadErrorRTL(), back = SetPosRTL(kCommandSection, position);
  return result ? result : back;
}

bool sets_unit(const Co& co) {
  return co.comm_opt_num == op::kUnitsMm || co.comm_opt_num == op::kUnitsInch;
}

int make_passes(const Nom321& data, std::vector<Co>& program) {
  const auto clearance = std::ranges::find_if(program, [](const Co& co) {
    return co.comm_opt_num == op::kCounterRead && co.Label == kClearanceName;
  });
  if (clearance == program.end()) return nominal_fault(kErrAlignmentLostLine, kClearanceName);
  std::vector<Co> learned(clearance + 1, program.end());

  if (Misc321.iterates && !Misc321.starts_by_itself) {
    program.erase(clearance + 1, program.end());
    if (const int error = ConvertManual321(learned, program)) return error;
    if (const int error = pause_for_clear_place(program.emplace_back())) return error;
  }
  program.push_back(command(cmd::kA321, op::kA321Align, 0));
  if (!Misc321.iterates) return kOk;
  // Each pass begins in the unit in which the learned commands began.
  if (std::ranges::any_of(learned, sets_unit))
    if (const auto unit = std::ranges::find_if(program, sets_unit); unit != program.end())
      learned.insert(learned.begin(), *unit);
  return ConvertAuto321(learned, data, Misc321.before, program);
}

}  // namespace

int Append321LEARN() {
  int result = OpenAppendBuffer("A321");
  if (result == kOk) result = append_first_commands();
  if (result == kOk) result = CloseAppendBuffer();
  if (result) DeleteAppendBuffer();
  lprintf(trace::k321, "  %s: RetVal = %d\n", "Append321LEARN", result);
  return result;
}

int Create321LEARN(const Nom321& data) {
  std::vector<Co> program;
  if (const int error = read_program(program)) return error;
  const auto align = [&] { return std::ranges::find(program, op::kA321Align, &Co::comm_opt_num); };
  // After a trial that failed the passes are there already.
  if (align() == program.end())
    if (const int error = make_passes(data, program)) return error;
  program.push_back(command(cmd::kA321, op::kA321End, 0));
  if (const int error = replace_program(program)) return error;
  Misc321.align_position = align()->CommOffset;
  lprintf(trace::k321, "%s: AlignLLFPos = %ld\n", "Create321LEARN", Misc321.align_position);
  return kOk;
}

}  // namespace qt7
