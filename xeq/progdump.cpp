// Writes the part program that was prepared last as text and prints the result code.
#include <cstdio>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

bool read_name(FILE* names, std::string& name) {
  char line[199];
  if (!std::fgets(line, sizeof line, names)) return false;
  name = line;
  if (name.ends_with('\n')) name.pop_back();
  return !name.empty();
}

bool last_program(std::string& part, std::string& program) {
  FILE* names = open_scratch("/u/tmp/LLF_NAMES", "r");
  if (!names) return false;
  const bool complete = read_name(names, part) && read_name(names, program);
  std::fclose(names);
  return complete;
}

// kErrRefused when somebody has changed the text since the program was stored.
int write_unless_edited() {
  const std::string text_path = GetNameRTL(-1);
  if (file_time_ns(text_path) <= file_time_ns(GetNameRTL(kCommandSection))) return BuildAscii();
  const std::string trial = text_path + ".dump";
  std::string text, stored;
  int result = BuildAscii(trial);
  if (result != kOk || !file_exists(trial)) return result;
  result = read_file(trial, stored);
  remove_file(trial);
  if (result == kOk) result = read_file(text_path, text);
  if (result != kOk || text == stored) return result;
  return text.empty() ? BuildAscii() : kErrRefused;
}

int write_text(const std::string& part, const std::string& program) {
  std::string path;
  const int prepared = f_InitFiles(part, program, path);
  if (prepared != kOk && prepared != kErrFileMissing) return prepared;
  if (const int bad = OpenAllRTL("r+")) return bad;
  const int result = write_unless_edited();
  const int closed = CloseAllRTL();
  return result != kOk ? result : closed;
}

}  // namespace
}  // namespace qt7

int main() {
  using namespace qt7;
  std::string part, program;
  if (!last_program(part, program)) return 0;
  InitRTL();
  int result = InitConfigure();
  if (result == kOk) result = OpenDb();
  if (result == kOk) result = write_text(part, program);
  CloseDb();
  CloseSysconfed();
  std::printf("%d\n", result);
}
