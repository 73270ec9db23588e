#include "xeq/named_files.h"

#include <algorithm>
#include <map>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"

namespace qt7 {
namespace {

enum MoreKinds {
  kSubroutineFile = 10,
  kFormatFile = 11,
  kAlignmentProgramFile = 27,
  kDescriptionFile = 33,
  kConverterFile = 35
};

// By option code: the positions, from 1, of the arguments that name a file which is read.
// clang-format off
const std::map<int32_t, std::vector<int>> kFileArguments = {
    // alignments, tips, features and hits
    {30002, {3}}, {36303, {1}}, {40003, {1}}, {40010, {2}}, {7003, {1}}, {7004, {1}},
    {14013, {1}}, {36009, {1}}, {36011, {1}}, {35009, {1}}, {35011, {1}},
    // contours
    {13405, {1}}, {13406, {1}}, {13407, {1, 2}}, {13408, {1, 2}}, {13409, {1, 2}}, {13410, {1}},
    {13411, {1}}, {13412, {1}}, {13413, {1}}, {13414, {1}}, {13415, {1, 2}}, {13416, {1}},
    {13418, {1}}, {13420, {1}}, {13421, {1}}, {13422, {1, 5}}, {13423, {1, 3}}, {13424, {1, 3}},
    // drawings and models
    {36021, {1}}, {36022, {1}}, {36023, {1}}, {36024, {1}}, {36025, {7}}, {36026, {1}},
    {36027, {1}}, {36031, {1}}, {36032, {1}}, {36033, {1}}, {36046, {1}}, {36047, {1}},
    {36048, {1}}, {36049, {1}}, {36050, {1}}, {1730, {5}}, {1900, {1}},
    // reports, plots, pictures and programs of the system
    {2003, {1, 2}}, {3504, {1}}, {3506, {1}}, {10086, {1}}, {11002, {1}}, {15002, {1}},
    {15003, {2}}, {15024, {1}}, {50000, {1}}, {50003, {1}}, {9202, {1}},
    // the older language
    {80101, {1}}, {80125, {2}}, {80307, {1}}, {80316, {1}}, {80317, {1}}, {80368, {1}},
};

// By the list that an argument is chosen from.
const std::map<int, int> kFileKindOfList = {
    {1, kTipFile},        {2, kAlignmentFile},   {4, kSetPointFile},  {5, kTemplateFile},
    {6, kNominal321File}, {7, kShellFile},       {8, kMacroFile},     {10, kIconFile},
    {17, kSubroutineFile}, {18, kFeatureFile},   {19, kToleranceFile}, {20, kFormatFile},
    {21, kFormPlotFile},  {22, kPlotFile},       {23, kScanFile},     {25, kInfoFile},
    {41, kAlignmentProgramFile}, {42, kInfoFile}, {43, kCadFile},     {44, kDescriptionFile},
    {45, kConverterFile}, {46, kToleranceFile},  {47, kCadFile},      {48, kCadFile},
};
// clang-format on

// What the commands add to a name when they don't find it as it is.
const std::map<int, const char*> kUsualExtension = {
    {kIconFile, ".ICN"}, {kDescriptionFile, ".CTOA"}, {kConverterFile, ".ATOC"}};

constexpr int kNominalWord = 449, kOpenToRead = 0, kTakenFromFile = 2;
constexpr std::size_t kLongestHeaderStem = 11;

const ArgRec* argument_record(int32_t code, int position) {
  const OptionRec* option = GetOptId(code);
  return option && position <= option->argument_count ? GetArgRec(option->arguments[position - 1])
                                                      : nullptr;
}

// Unquoted, it may be a variable's name as well as a file's.
NamedFile text_file(const ListedCommand& command, int position) {
  return {kInfoFile, command.text(position),
          command.is_quoted(position) ? NamedFile::kProblem : NamedFile::kNothing};
}

void add_header_and_footer(const ListedCommand& command, std::vector<NamedFile>& files) {
  for (const auto& [position, extension] : {std::pair{6, ".HD"}, {8, ".FT"}}) {
    if (command.switch_at(position - 1) != kTakenFromFile || !command.is_quoted(position)) continue;
    const std::string& name = command.text(position);
    files.push_back({kDescriptionFile, name, NamedFile::kMessage});
    if (name.size() <= kLongestHeaderStem)
      files.push_back({kDescriptionFile, name + extension, NamedFile::kNothing});
  }
}

constexpr int32_t kSpecialCases[] = {op::kReportFormat, op::kFilePrint, op::kFileCopy,
                                     op::kFileOpen, op::kStoreRecall};

void add_special_cases(const ListedCommand& command, std::vector<NamedFile>& files) {
  switch (command.code) {
    case op::kReportFormat:
      if (command.switch_at(1) < 0) files.push_back({kFormatFile, command.text(1)});
      break;
    case op::kFilePrint:
    case op::kFileCopy:
      files.push_back(text_file(command, 1));
      break;
    case op::kFileOpen:
      if (command.switch_at(2) == kOpenToRead) files.push_back(text_file(command, 3));
      break;
    case op::kContourToascii:
      add_header_and_footer(command, files);
      break;
    case op::kStoreRecall:  // of a feature, else of hits, else of a scan
      for (const int kind : {kSetPointFile, kScanFile})
        files.push_back({kind, command.text(1), NamedFile::kNothing});
      break;
  }
}

// Of the measured scans "NAME.000" to "NAME.999"; empty without any.
std::string newest_actual(const std::string& stem) {
  const std::string folder = stem.substr(0, stem.rfind('/') + 1);
  std::string newest;
  for (const std::string& name : list_directory(folder)) {
    const std::string path = folder + name;
    const bool is_actual = path.size() == stem.size() + 4 && path.starts_with(stem + ".") &&
                           path.find_first_not_of("0123456789", stem.size() + 1) == path.npos;
    if (is_actual && (newest.empty() || file_time_ns(path) >= file_time_ns(newest))) newest = path;
  }
  return newest;
}

}  // namespace

const ListedCommand::Argument& ListedCommand::at(int position) const {
  static const Argument none;
  return position <= std::ssize(arguments) ? arguments[position - 1] : none;
}

int ListedCommand::switch_at(int position) const {
  const ArgRec* record = argument_record(code, position);
  return record ? switch_index(text(position), *record) : -1;
}

bool names_files(int32_t code) {
  return kFileArguments.contains(code) || std::ranges::count(kSpecialCases, code);
}

std::vector<NamedFile> files_named_by(const ListedCommand& command) {
  std::vector<NamedFile> files;
  if (const auto row = kFileArguments.find(command.code); row != kFileArguments.end())
    for (const int position : row->second)
      if (const ArgRec* record = argument_record(command.code, position);
          record && kFileKindOfList.contains(record->default_value))
        files.push_back({kFileKindOfList.at(record->default_value), command.text(position)});
  add_special_cases(command, files);
  std::erase_if(files, [](const NamedFile& file) {
    return file.name.empty() || file.name.starts_with('@');  // a variable holds the name
  });
  return files;
}

int paths_for(const NamedFile& file, std::vector<std::string>& paths) {
  std::string path;
  if (const int error = f_MakeName(file.name, file.kind, path)) return error;
  paths = {path};
  if (kUsualExtension.contains(file.kind)) paths.push_back(path + kUsualExtension.at(file.kind));
  if (file.kind == kScanFile && nominal_scan_name(file.name) != file.name)
    paths.insert(paths.end(), {path + "." + GetSwitch(kNominalWord), newest_actual(path)});
  return 0;
}

std::string nominal_scan_name(const std::string& name) {
  return name.find('.') == name.npos ? name + "." + GetSwitch(kNominalWord) : name;
}

}  // namespace qt7
