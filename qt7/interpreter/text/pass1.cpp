#include "qt7/interpreter/text/pass1.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"

namespace qt7 {
namespace {

struct PassOne {
  Co co;  // the command being built
  int RetVal = 0;
  bool names_loaded = false;
};
PassOne state;

constexpr std::size_t kTempNameLength = 21;

int failed(int code, const char* step) {
  BuildErrorStr(code, step);
  return kErrFatal;
}

// Takes in one line of the open text block: 0 when it closes the block, else -2.
int continue_block(std::string_view line) {
  std::string kept;
  const bool closes = keep_block_line(line, kept);
  int64_t position = 0;
  if (const int result = WriteTextRTL(true, kept + '\n', position))
    return failed(result, "pass1(POSITION TEXT)");
  if (state.co.NumLines++ == 0) state.co.txt = position;
  return closes ? 0 : kErrAwaitsMoreLines;
}

bool ends_called_program(int32_t code) {
  const OptionRec* option = IsCmdInDB(code) ? GetOptId(code) : nullptr;
  return option && option->option_class == kEndOfCalledProgram;
}

}  // namespace

int pass1(std::string_view line, int flags, Co& co) {
  if ((flags & kPassWrite) && !(flags & kPassParse)) return WriteCommand(true, co);

  if (state.RetVal == kErrAwaitsMoreLines) {
    state.RetVal = continue_block(line);
  } else {
    state.co = Co();
    state.RetVal = BuildStruct(line, state.co);
  }
  state.co.Lineno = TotalLines(false);

  if (state.RetVal == kErrAwaitsMoreLines) {
    co = state.co;
    return kErrAwaitsMoreLines;
  }
  if (const int result = GetPosRTL(kCommandSection, false, state.co.CommOffset)) {
    state.RetVal = 0;
    co = state.co;
    return failed(result, "pass1(POSITION RANDOM)");
  }
  int result = state.RetVal;
  if (result == 0 && (flags & kPassWrite)) result = WriteCommand(false, state.co);
  co = state.co;
  return result;
}

void ResetContinuation() { state.RetVal = 0; }

int WriteCommand(bool reposition, Co& co) {
  LabelRTL label;
  label.CommandOffset = co.CommOffset;
  if (!co.Label.empty())
    label.name = GetElementName(co.Label);
  else if (ends_called_program(co.comm_opt_num))
    label.name = kEndLabel;
  if (!label.name.empty())
    if (const int result = WriteLabelRTL(true, label))
      return failed(result, "WriteCommand(WRITE LABEL)");

  co.Lineno = TotalLines(true);
  int result = reposition ? SetPosRTL(kCommandSection, co.CommOffset) : 0;
  if (result == 0) result = WriteCoRTL(co);
  return result ? failed(result, "WriteCommand(WRITE COMMAND)") : 0;
}

void InitPass1() {
  if (state.names_loaded) return;
  state = PassOne();
  load_standard_names();
  state.names_loaded = true;
}

void FreePass1() { state.names_loaded = false; }

bool NativeToEnglishNames(std::string_view name, std::string& english) {
  english.clear();
  if (language_letter() == 'e') return false;
  for (int row = 0; row < kStandardFeatures; ++row)
    if (rsv[row] == name) {
      english = Ersv[row].str();
      return true;
    }
  return false;
}

std::string QT7MakeTempName(std::string_view name, std::string_view tag) {
  std::string path = "/u/tmp/QT7_1";
  path += tag;
  path += name;
  path.resize(std::min(path.size(), kTempNameLength));
  return path;
}

}  // namespace qt7
