#include "xeq/named_files.h"

#include <algorithm>
#include <map>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/recall_lists.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"

namespace qt7 {
namespace {

// By option code: the positions, from 1, of the arguments that name a file which is read.
const std::map<int32_t, std::vector<int>> kFileArguments = {
    // alignments, tips, features and hits
    {op::kA321Start, {3}},
    {op::kAlignRecall, {1}},
    {op::kQualifyRecall, {1}},
    {op::kQualifyReset, {2}},
    {op::kFeatureRead, {1}},
    {op::kFeatureMerge, {1}},
    {op::kMergeTip, {1}},
    {op::kRecallContour, {1}},
    {op::kRecallBuffer, {1}},
    {op::kRecallScanpoints, {1}},
    {op::kRecallHitpoints, {1}},
    // contours
    {op::kContourGraphic, {1}},
    {op::kContourNumOutput, {1}},
    {op::kContourGraphicComp, {1, 2}},
    {op::kContourNumComp, {1, 2}},
    {op::kContourBestfit, {1, 2}},
    {op::kContourMove, {1}},
    {op::kContourRotate, {1}},
    {op::kContourMirror, {1}},
    {op::kContourScale, {1}},
    {op::kContourOffset, {1}},
    {op::kContourMean, {1, 2}},
    {op::kContourOrder, {1}},
    {op::kContourAxes, {1}},
    {op::kContourHeader, {1}},
    {op::kContourToascii, {1}},
    {op::kContourRepeatascii, {1, 5}},
    {op::kContourAsciito, {1, 3}},
    {op::kContourAsciitosurf, {1, 3}},
    // drawings and models
    {op::kDxfFromscan, {1}},
    {op::kDxfPointstoscan, {1}},
    {op::kDxfCurvestoscan, {1}},
    {op::kDxfToplot, {1}},
    {op::kDxfPick, {7}},
    {op::kDxfTomodel, {1}},
    {op::kDxfFrommodel, {1}},
    {op::kVdaFromscan, {1}},
    {op::kVdaPointstoscan, {1}},
    {op::kVdaToplot, {1}},
    {op::kIgesTomodel, {1}},
    {op::kIgesFrommodel, {1}},
    {op::kIgesPointstoscan, {1}},
    {op::kIgesCurvestoscan, {1}},
    {op::kIgesFromscan, {1}},
    {op::kCadPolyline, {5}},
    {op::kCadRead, {1}},
    // reports, plots, pictures and programs of the system
    {op::kReportTable, {1, 2}},
    {op::kStatisticsPartHeader, {1}},
    {op::kStatisticsMacro, {1}},
    {op::kFilePartHeader, {1}},
    {op::kFormplotPlot, {1}},
    {op::kPlotReplay, {1}},
    {op::kPlotPrint, {2}},
    {op::kPlotBitmap, {1}},
    {op::kMacroStart, {1}},
    {op::kMacroIcon, {1}},
    {op::kExecExternal, {1}},
    // the older language
    {op::kStoreFetch, {1}},
    {op::kControlTipReset, {2}},
    {op::kStoreImport, {1}},
    {op::kPerformTerminal, {1}},
    {op::kPerformBackground, {1}},
    {op::kListingHeader, {1}},
};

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
          record && file_kind_of_list(record->default_value) >= 0)
        files.push_back({file_kind_of_list(record->default_value), command.text(position)});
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
  if (file.kind != kScanFile) return 0;
  paths.push_back(path.substr(0, path.rfind('/') + 1) + nominal_scan_name(file.name));
  if (file.name.find('.') == file.name.npos) paths.push_back(newest_actual(path));
  return 0;
}

std::string nominal_scan_name(const std::string& name) {
  const std::string full =
      name.find('.') == name.npos ? name + "." + GetSwitch(kNominalWord) : name;
  std::string path;
  if (f_MakeName(full, kScanFile, path) != 0) return full;
  path = path_in_any_case(path);
  return path.substr(path.rfind('/') + 1);
}

}  // namespace qt7
