#include "qt7/interpreter/text/replace_program.h"

#include <cstdio>
#include <sstream>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"
#include "qt7/store/roles/program_view.h"

namespace qt7 {
namespace {

int store_command(const std::string& text, Co& co) {
  std::istringstream lines(text);
  int result = kOk;
  for (std::string line; std::getline(lines, line);) {
    line += '\n';
    result = pass1(line, kPassParse | kPassWrite, co);
    if (result && result != kErrAwaitsMoreLines) return result;
    if (const int error = BuildBlocks(result, line, co)) return error;
  }
  ResetContinuation();
  return result ? kErrSyntax : kOk;
}

int build(std::span<const std::string> texts, std::span<Co> commands) {
  if (OpenAllRTL("w+")) return kErrCreate;
  ResetTotalLines(0);
  ResetBlock();
  for (std::size_t i = 0; i < texts.size(); ++i)
    if (const int error = store_command(texts[i], commands[i])) return error;
  if (const int error = FlushBlock()) return error;
  return CloseAllRTL(kKeepFiles);
}

int move_set(const std::string& from, const std::string& to) {
  for (const char* suffix : {".T", ".L", ".E", ".R"})
    if (std::rename(real_path(from + suffix).c_str(), real_path(to + suffix).c_str()))
      return kErrWrite;
  return kOk;
}

void work_on(const std::string& base_path) {
  current_program().base_path = base_path;
  SetPathNamesRTL(SubLevel);
}

}  // namespace

int replace_program(std::span<Co> commands) {
  std::vector<std::string> texts(commands.size());
  for (std::size_t i = 0; i < commands.size(); ++i)
    if (const int error = command_text(commands[i], texts[i])) return error;

  const std::string own = current_program().base_path, beside = own + '~';
  const int lines = TotalLines(false);
  int result = CloseAllRTL(kKeepFiles);
  the_program_view().DeleteAllBlocks();
  work_on(beside);
  if (result == kOk) result = build(texts, commands);
  if (result == kOk) result = move_set(beside, own);
  if (result) DeleteAllRTL();

  work_on(own);
  if (const int error = OpenAllRTL("r+")) return error;
  if (result) {
    ResetTotalLines(lines);
    ResetBlock();
    (void)RestoreAllBlocksRTL();
  }
  const int at_end = SeekEndAllRTL();
  // The level's own files are sound, so a full disk needn't end the measuring program.
  return result == kErrFatal ? kErrWrite : result ? result : at_end;
}

}  // namespace qt7
