// One table names every data file: kind and short name give the path.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace qt7 {

enum FileKind {
  kSystemFile = 0,
  kTipFile = 2,
  kAlignmentFile = 3,
  kRackFile = 4,
  kShellFile = 6,
  kTemplateFile = 7,
  kIconFile = 8,
  kMacroFile = 9,
  kSubroutineFile = 10,
  kFormatFile = 11,
  kToleranceFile = 12,
  kNominal321File = 13,
  kProgramFile = 14,
  kInfoFile = 15,
  kSetPointFile = 16,
  kFeatureFile = 17,
  kScanFile = 18,
  kFormPlotFile = 19,
  kPlotFile = 20,
  kExchangeFile = 21,
  kMiscFile = 22,
  kAlignmentProgramFile = 27,
  kOlderSetPointFile = 29,
  kCadFile = 32,
  kDescriptionFile = 33,
  kShippedDescriptionFile = 34,
  kConverterFile = 35,
  kShippedConverterFile = 36,
  kFileKinds = 42
};

// After FILE/PATHS with a path a plot lies in one folder with the list of what can be picked in it.
inline constexpr char kPickListEnding[] = ".PCK";

inline constexpr std::size_t kLongestScanName = 11;  // name and ending, without the dot

struct FileKindRow {
  int naming, area, subdirectory;
  int32_t version, record_size;
};
const FileKindRow* file_kind(int kind);  // null for an unknown kind

int f_MakeName(std::string_view name, int kind, std::string& path);
int f_FileExists(std::string_view name, int kind, int mode, std::string& path);
int f_MakeNameDefData(std::string_view name, int kind, std::string& path);
// Names are in capitals, but other systems and older editors bring small letters: the file of this
// path, else one whose name differs only in them, else the path itself.
std::string path_in_any_case(const std::string& path);
void f_MakeDefPart(std::string_view part);
int f_MakePath(std::string_view part_or_path);
// Makes the part current and names the program's files; the path is that of the ".R" file.
int f_InitFiles(std::string_view part, std::string_view program, std::string& path);
std::string current_part();
std::string default_part();
std::string default_part_path();

int GetIconPath(std::string& path, std::string_view icon);
int GetDefIcon(int32_t code, std::string& icon, std::string& path);

}  // namespace qt7
