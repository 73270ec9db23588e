// Prints the records of one of the system's binary files.
#include <cstdio>
#include <iostream>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "xeq/record_dump.h"

namespace qt7 {
namespace {

struct FileType {
  int type;
  const char* help;          // with the default file's place
  const char* default_file;  // null: one must be given
  bool in_part;
  std::vector<int> kinds;  // newest records first
};

const std::vector<FileType>& file_types() {
  static const std::vector<FileType> types = {
      {-1, "Jump2Line file %s", "/u/tmp/QT7_1J2L", false, {}},
      {1, "Merge Align    (default InputFile is '%s')", "MergeAlign", false, {1}},
      {2, "Tip file       (default InputFile is '%s')", "temptip", false, {2, 25, 26, 28, 31, 39}},
      {3, "Alignment file", nullptr, false, {3}},
      {5, "Table Align    (default InputFile is '%s')", "TableComp", false, {5}},
      {16, "Point Buffer file", nullptr, true, {16, 29}},
      {17, "Feature file   (default InputFile is '%s')", "features", true, {17, 24, 37, 40}},
      {19, "Raw Form Plot file", nullptr, true, {19, 23, 30, 38, 41}},
      {21, "Stat S file", nullptr, true, {21}}};
  return types;
}

void help() {
  std::printf("Usage: dumper <FileType> <InputFile> <InputDir>\n");
  std::printf(" Where FileType is one of the following:\n");
  for (const FileType& type : file_types()) {
    std::string line = type.help;
    if (const auto place = line.find("%s"); place != std::string::npos)
      line.replace(place, 2, type.default_file);
    std::printf("  %3d = %s\n", type.type, line.c_str());
  }
}

void choose_part(std::string part) {
  if (part.empty()) {
    std::printf("enter the part directory: ");
    std::fflush(stdout);
    std::getline(std::cin, part);
  }
  f_MakeDefPart(part);
}

void dump_file(const std::string& name, const std::vector<int>& kinds) {
  FileHead head;
  int kind = 0, result = kErrBadRequest;
  for (const int tried : kinds) {
    kind = tried;
    result = f_ReadOpen(name, kind, head);
    if (result == kOk) break;
  }
  const FileKindRow* row = file_kind(kind);
  if (result == kOk && row->record_size <= 0) {
    f_ReadClose();
    result = kErrBadRequest;
  }
  if (result != kOk) {
    std::printf("Unable to read file header(%d) from %s (%d)\n", kind, name.c_str(), result);
    return;
  }
  const time_t created = static_cast<uint32_t>(head.time);
  char calendar[32];
  std::printf("File Header Info for file: %s\n", name.c_str());
  std::printf("  software version  = %f\n", head.program / 1000.0);
  std::printf("  record version    = %d\n", head.version);
  std::printf("  time file created = %d\n", head.time);
  std::printf("                    = %s", ctime_r(&created, calendar));

  int count = 0;
  std::vector<char> record(static_cast<std::size_t>(row->record_size));
  for (; f_ReadNext(record.data()) == kOk; ++count) dump_record(kind, record);
  std::printf("\n\nTotal records = %d\n", count);
  f_ReadClose();
}

void run(const std::vector<std::string>& arguments) {
  if (arguments.empty()) return help();
  int number;
  if (std::sscanf(arguments[0].c_str(), "%d", &number) != 1) {
    if (arguments[0].starts_with('s')) return dosizes();
    std::printf("Unable to compute FileType : %s\n", arguments[0].c_str());
    return help();
  }
  if (number == -1) return DumpJ2L();

  FileType type = {number, "", nullptr, false, {number}};
  for (const FileType& known : file_types())
    if (known.type == number) type = known;
  if (arguments.size() < 2 && !type.default_file) {
    std::printf("Missing InputFile\n");
    return;
  }
  if (type.in_part) choose_part(arguments.size() > 2 ? arguments[2] : "");
  dump_file(arguments.size() > 1 ? arguments[1] : type.default_file, type.kinds);
}

}  // namespace
}  // namespace qt7

int main(int argc, char** argv) {
  qt7::log_to_console(true);
  qt7::debuglevel = 0;
  (void)qt7::OpenDb();  // words for some values; numbers do without
  qt7::run({argv + 1, argv + argc});
  return 0;
}
