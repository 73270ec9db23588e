#include "qt7/store/program/placement.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

constexpr int kAbortAlignmentText = 235;
constexpr int kAbortSubroutineText = 204;

bool is_called_program(int kind) {
  return kind == kSubroutine || kind == kToolChangeProgram || kind == kAlignmentProgram;
}

int current_kind() { return program_kind(current_program().head.type); }

}  // namespace

int SOSErrorCmdRTL(int command_number, int32_t option_code, int code, int order) {
  const CommandRec* command = GetComRec(command_number);
  const OptionRec* option = GetOptId(option_code);
  std::string text = command ? command->name.str() : std::string();
  text += "/";
  text += option ? option->name.view() : " ";
  SetErrorDb(text, code, order);
  return code;
}

int CanWeExecCmdRTL(int32_t code) {
  if (!IsCmdInDB(code)) return 0;
  const OptionRec* option = GetOptId(code);
  if (!option || !option->placement) return 0;

  const int kind = current_kind();
  const bool called = is_called_program(kind);
  const struct {
    int bit;
    bool broken;
    int code, named_kind;
  } rules[] = {
      {option_bit::kNotInCalled, called, kErrNotAllowedHere, kind},
      {option_bit::kNotInScan, kind == kScanProgram, kErrNotAllowedHere, kScanProgram},
      {option_bit::kNotInAlignment, kind == kAlignmentProgram, kErrNotAllowedHere,
       kAlignmentProgram},
      {option_bit::kOnlyInCalled, !called, kErrOnlyElsewhere, 0},
      {option_bit::kOnlyInScan, kind != kScanProgram, kErrOnlyElsewhere, kScanProgram},
      {option_bit::kOnlyInAlignment, kind != kAlignmentProgram, kErrOnlyElsewhere,
       kAlignmentProgram},
  };
  for (const auto& rule : rules)
    if ((option->placement & rule.bit) && rule.broken)
      return SOSErrorTextRTL(rule.named_kind << 16, rule.code, 97);
  return 0;
}

int CanWeEndSubRTL(int32_t code) {
  const int kind = current_kind();
  int refusal = kErrBadRequest;
  bool fits = false;
  switch (code) {
    case op::kSubroutineEnd:
    case op::kPerformReturn:
      refusal = kErrNoSubroutine;
      fits = is_called_program(kind);
      break;
    case op::kScanEnd:
      refusal = kErrNoScanProgram;
      fits = kind == kScanProgram;
      break;
    case op::kA321End:
      refusal = kErrNoAlignmentProgram;
      fits = kind == kAlignmentProgram;
      break;
  }
  if (learning() && SubLevel == 0) fits = false;
  return fits ? 0 : refusal;
}

int missing_end_error() {
  switch (current_kind()) {
    case kScanProgram:
      return SOSErrorCmdRTL(cmd::kScan, op::kScanEnd, kErrNoEnd, 98);
    case kAlignmentProgram:
      return SOSErrorCmdRTL(cmd::kA321, op::kA321End, kErrNoEnd, 98);
    default:
      return SOSErrorCmdRTL(cmd::kSubroutine, op::kSubroutineEnd, kErrNoEnd, 98);
  }
}

std::string AbortSubText() {
  return GetTextPtr(
      kText20, current_kind() == kAlignmentProgram ? kAbortAlignmentText : kAbortSubroutineText);
}

}  // namespace qt7
