#include "qt7/measure/align321/commands.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/align321/computation.h"
#include "qt7/measure/align321/convergence.h"
#include "qt7/measure/align321/features.h"
#include "qt7/measure/align321/generation.h"
#include "qt7/measure/align321/state.h"
#include "qt7/measure/align_commands.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/placement.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {
namespace {

constexpr int kOverwriteQuestion = 100, kAlignmentProgramText = 174, kCantBeOpened = 341,
              kDeleteIt = 342;

bool program_exists(std::string_view name, std::string& path) {
  return f_FileExists(name, kAlignmentProgramFile, 0, path) == kOk;
}

// A321/EXECUTE
int A321Exec(Co& co, int) {
  const Co call = co;
  const int result = GetSubRTL(co);
  if (result == kOk || is_warning(result) || !learning()) return result;
  const std::string name = call.ar[0].arg.str();
  std::string path;
  if (!program_exists(name, path)) return result;
  const std::string question = GetTextPtrReplace(kText20, kCantBeOpened, name) + "\n>>> " +
                               GetError(result) + " <<<\n\n" +
                               GetTextPtrReplace(kText20, kDeleteIt, name);
  if (!the_operator().PrteAskOk("", question)) return result;
  if (const int error = remove_file(path)) return error;
  co = call;
  return GetSubRTL(co);
}

int read_nominals(std::string_view name, Nom321& data) {
  std::string path;
  if (const int error = f_FileExists(name, kNominal321File, 0, path))
    return error_about(error, name);
  if (const int error = LocReadNom321(path, data)) return error;
  return LocCheckNom321(data);
}

int ask_before_learning_anew(std::string_view name) {
  std::string path;
  if (!program_exists(name, path)) return kOk;
  return the_operator().DoFileConfirm(kOverwriteQuestion,
                                      GetTextPtr(kText20, kAlignmentProgramText), path);
}

int begin_alignment() {
  if (const int error = f_TruncFile(Misc321.alignment_file, kAlignmentFile)) return error;
  return learning() ? Append321LEARN() : kOk;
}

// A321/START
int A321Start(Co& co, int) {
  enum { kFirstPass, kPasses, kNominalFile, kAlignmentFileName, kPrintMode, kDevice };
  if (learning() && Is321Active()) return kErrAlignmentActive;
  Nom321 data;
  if (const int error = read_nominals(co.ar[kNominalFile].arg, data))
    return mark_argument(co, kNominalFile, error);
  Running321 run;
  if (const int error = CanWriteNull(co, kDevice, run.device)) return error;
  run.alignment_file = co.ar[kAlignmentFileName].arg.str();
  take_given(co, kFirstPass, run.starts_by_itself);
  take_given(co, kPasses, run.iterates);
  take_given(co, kPrintMode, run.print_mode);

  if (learning())
    if (const int refused = ask_before_learning_anew(co.Label)) return refused;
  if (const int error = start_called_program(co)) return error;
  NomFile321 = std::make_unique<Nom321>(std::move(data));
  Misc321 = run;
  if (const int error = begin_alignment()) {
    if (learning()) (void)CloseSub(kDropLevelText);
    lprintf(trace::k321, "  %s: RetVal = %d\n", "A321Start", error);
    return error;
  }
  Misc.manordcc = run.iterates || run.starts_by_itself;
  lprintf(trace::k321, "  %s: OKAY\n", "A321Start");
  return kOk;
}

// Refused, nothing has been learned, and further points and moves can follow.
int may_measure_again() {
  constexpr int kMachineMoves = 644;
  if (!Misc321.iterates) return kOk;  // then nothing moves
  const std::string question = Text321InLearn() + "\n\n" + GetTextPtr(kText20, kMachineMoves);
  return the_operator().MsgeConfirm("A321", question) ? kOk : kErrAborted;
}

// The alignment serves only to write the automatic pass; the trial run that follows makes it again.
int align_for_learning(Nom321& data) {
  if (const int error = CheckFeats321Learn(data)) return error;
  Misc321.passes = 0;
  if (const int error = CheckFeats321Execute(data)) return error;
  Misc321.before = cv()->part_alignment;
  const AlignmentSource source = AlignInfo;
  int result = Align321(data, Misc.msystem);
  if (result == kOk) result = may_measure_again();
  if (result == kOk) result = Create321LEARN(data);
  Misc321.passes = 0;
  cv()->part_alignment = Misc321.before;
  AlignInfo = source;
  BuildStdAlign();
  StdPartAlignInit();
  return result;
}

// A321/ALIGN
int A321Align(Co& co, int) {
  if (!NomFile321) return kErrNoNominals;
  if (learning()) return align_for_learning(*NomFile321);
  if (const int error = CheckFeats321Execute(*NomFile321)) return error;
  if (const int error = Align321(*NomFile321, Misc.msystem)) return error;
  Misc321.align_position = co.CommOffset;
  return kOk;
}

int AlignFile321(int number) {
  return save_part_alignment(Misc321.alignment_file, format_text("ALIGN_%d", number));
}

// A321/END
int A321End(Co& co, int) {
  if (const int error = CanWeEndSubRTL(co.comm_opt_num)) return error;
  if (!NomFile321) return kErrNoNominals;
  if (Misc321.align_position < 0) return kErrNoAlignmentCommand;
  // A single learned command can't go back for another pass.
  if (Misc321.iterates && !learning()) {
    if (const int error = Converge321(*NomFile321)) return error;
    if (!Misc321.converged) {
      if (const int error = AlignFile321(Misc321.passes)) return error;
      return SetPosRTL(kCommandSection, Misc321.align_position);
    }
  }
  if (const int error = AlignFile321(0)) return error;
  return end_called_program(co);
}

// A321/RESET
int A321Reset(Co&, int) {
  Misc321.passes = 0;
  return kOk;
}

}  // namespace

void register_321_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kA321Execute, A321Exec},
                                         {op::kA321Start, A321Start},
                                         {op::kA321Align, A321Align},
                                         {op::kA321End, A321End},
                                         {op::kA321Reset, A321Reset}};
  add_handlers(kRows);
}

}  // namespace qt7
