#include "qt7/screens/lists/name_lists.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <set>
#include <span>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/argument_limits.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/recall_lists.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/screens/display/feature_text.h"
#include "qt7/store/features/cad_records.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_files.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/libraries.h"
#include "qt7/store/program/program_calls.h"

namespace qt7 {

int RecallListType = 0;

namespace {

constexpr std::size_t kLongestName = 24;
constexpr int kFirstFontWord = 561, kLastFontWord = 584;

using Items = std::vector<NameRecord>;

void sort_items(std::span<NameRecord> items, int order) {
  DOSORT(items.data(), static_cast<int>(items.size()), order);
}

// Of the items from `first` on.
void remove_duplicates(Items& items, std::size_t first, int order) {
  sort_items(std::span(items).subspan(first), 0);
  const auto same = [](const NameRecord& a, const NameRecord& b) { return a.name == b.name; };
  items.erase(std::unique(items.begin() + first, items.end(), same), items.end());
  sort_items(std::span(items).subspan(first), order);
}

// A list with a limit. `add` is false once it is full.
struct Builder {
  NameList& list;
  std::size_t maximum;
  int order;

  bool add(std::string_view name, int32_t key = 0) {
    if (name.empty() || name.size() > kLongestName) return true;
    if (list.items.size() >= maximum) return false;
    NameRecord item;
    item.name = name;
    item.key = key;
    list.items.push_back(item);
    return true;
  }
  int add_all(std::span<const NameRecord> items) {
    for (const NameRecord& item : items)
      if (!add(item.name, item.key)) return kErrListFull;
    return 0;
  }
  int count() const { return static_cast<int>(list.items.size()); }
};

// Features by their kind

constexpr int32_t kSpecialGroup = 8;
constexpr int32_t kGroupIds[kFeatureGroups] = {kPoint,
                                               kLine,
                                               kPlane,
                                               kCircle,
                                               kSphere,
                                               kCylinder,
                                               kCone,
                                               kSlot,
                                               0,
                                               0,
                                               kCadLineTable,
                                               kCadTextTable,
                                               kCadDimensionTable,
                                               kCadFrameTable,
                                               kCadLayerTable,
                                               kCadBlockTable,
                                               kCadViewTable,
                                               kCadText,
                                               kCadDimension,
                                               kCadFrame,
                                               kCadPoint,
                                               kCadLine,
                                               kCadPlane,
                                               kCadArc,
                                               kCadSphere,
                                               kCadCylinder,
                                               kCadCone,
                                               kCadSlot,
                                               kCadPolyline,
                                               0,
                                               0,
                                               0};

// The first special record stands for all of them.
constexpr int32_t kAllSpecialRecords = kScanLineRecord;
constexpr int32_t kMeasuredSpecials[] = {kDistance,      kTruePositionInPlane, kTruePositionAtDepth,
                                         kPatternRecord, kAngleOnly,           kAngleAndPlace};
constexpr int32_t kNumberSpecials[] = {kDistance,        kTruePositionInPlane, kTruePositionAtDepth,
                                       kPatternRecord,   kAngleOnly,           kAngleAndPlace,
                                       kNumericVariable, kAllSpecialRecords};
constexpr int32_t kTextSpecials[] = {kDistance,        kTruePositionInPlane, kTruePositionAtDepth,
                                     kPatternRecord,   kAngleOnly,           kAngleAndPlace,
                                     kNumericVariable, kTextVariable,        kAllSpecialRecords};
constexpr int32_t kPlacedSpecials[] = {kTruePositionInPlane, kTruePositionAtDepth, kPatternRecord,
                                       kAngleAndPlace};

// A bit for the group of each kind.
constexpr uint32_t groups(std::initializer_list<int32_t> kinds) {
  uint32_t mask = 0;
  for (const int32_t kind : kinds)
    mask |= 1u << (std::ranges::find(kGroupIds, kind) - std::begin(kGroupIds));
  return mask;
}

constexpr uint32_t kGeometry =
    groups({kPoint, kLine, kPlane, kCircle, kSphere, kCylinder, kCone, kSlot});
constexpr int kFirstCadGroup = 10, kFirstCadTextGroup = 17, kFirstCadShapeGroup = 20;

struct Selection {
  uint32_t groups = 0;
  std::span<const int32_t> specials = {};
};
struct SelectorRow {
  KindGroup selector;
  Selection selection;
};
const SelectorRow kSelectors[] = {
    {kAnyKind, {kGeometry, kMeasuredSpecials}},
    {kLineOrPlane, {groups({kLine, kPlane})}},
    {kAxisKind, {groups({kLine, kPlane, kCircle, kCylinder, kCone})}},
    {kPointOrPlane, {groups({kPoint, kPlane})}},
    {kSphereOrCone, {groups({kSphere, kCone})}},
    {kRoundKind, {groups({kSphere, kCylinder, kCone})}},
    {kLineOrCylinder, {groups({kLine, kCylinder})}},
    {kPlacedKind, {kGeometry, kPlacedSpecials}},
    {kNumberKind, {kGeometry, kNumberSpecials}},
    {kSpecialKind, {0, kNumberSpecials}},
    {kCadLineOrArc, {groups({kCadLine, kCadArc})}},
    {kCadLineOrTextTable, {groups({kCadLineTable, kCadTextTable})}},
    {kCadPointOrArc, {groups({kCadPoint, kCadArc})}},
    {kCadPointArcOrPlane, {groups({kCadPoint, kCadPlane, kCadArc})}},
    {kCadAlignableKind, {groups({kCadPoint, kCadLine, kCadArc, kCadCylinder, kCadCone})}},
    {kCadOriginKind, {groups({kCadPoint, kCadArc})}},
    {kValueKind, {kGeometry, kTextSpecials}},
};

bool select_groups(int selector, Selection& selection) {
  for (const SelectorRow& row : kSelectors)
    if (row.selector == selector) return selection = row.selection, true;
  constexpr int32_t kCad = kCadTable | kCadFeature;
  const bool all_tables = selector == kCadTable || selector == kCadFeature;
  for (int group = 0; group < kFeatureGroups; ++group) {
    const int32_t id = kGroupIds[group];
    const bool derived = group >= kFirstCadTextGroup && group < kFirstCadShapeGroup;
    if (id == 0) continue;
    if (id == selector || (all_tables && !derived && group >= kFirstCadGroup && id & selector) ||
        (selector == kHasDirection && group < kSpecialGroup && id & kHasDirection))
      selection.groups |= 1u << group;
  }
  return selection.groups != 0 || (selector > 0 && selector & kCad);
}

int add_standard(Builder& to, int32_t id) {
  constexpr int kStandardPlanes = 7;
  for (int i = 0; i < kStandardPlanes; ++i)
    if (StandList[i].id == id && !to.add(StandList[i].name, StandList[i].time))
      return kErrFeatureListFull;
  return 0;
}

int add_kind(Builder& to, int32_t id, bool with_planes) {
  if (to.add_all(names_of_kind(id))) return kErrFeatureListFull;
  return with_planes ? add_standard(to, id) : 0;
}

int add_group(Builder& to, int group, const Selection& selection, bool with_planes) {
  const std::size_t first = to.list.items.size();
  const int32_t id = kGroupIds[group];
  if (group != kSpecialGroup) {
    if (const int error = add_kind(to, id, with_planes)) return error;
  } else {
    for (const int32_t special : selection.specials) {
      const int32_t last = special == kAllSpecialRecords ? kParseRecord : special;
      for (int32_t kind = special; kind <= last; kind += kAllSpecialRecords)
        if (const int error = add_kind(to, kind, with_planes)) return error;
    }
  }
  if (to.list.items.size() == first) return 0;
  to.list.group_starts[group] = static_cast<int>(first);
  if (id & kCadFeature)
    remove_duplicates(to.list.items, first, to.order);
  else
    sort_items(std::span(to.list.items).subspan(first), to.order);
  to.list.kind = group < kFirstCadGroup ? 1 : group < kFirstCadShapeGroup ? 2 : 3;
  return 0;
}

int add_features(Builder& to, int selector, bool with_planes) {
  Selection selection;
  if (!select_groups(selector, selection)) return kErrBadRequest;
  if (!selection.specials.empty()) selection.groups |= 1u << kSpecialGroup;
  for (int group = 0; group < kFeatureGroups; ++group)
    if (selection.groups & 1u << group)
      if (const int error = add_group(to, group, selection, with_planes)) return error;
  return 0;
}

int add_fonts(Builder& to) {
  int error = 0;
  for (int n = kFirstFontWord; n <= kLastFontWord && !error; ++n)
    if (!to.add(GetSwitchANY(n))) error = kErrListFull;
  remove_duplicates(to.list.items, 0, to.order);
  return error;
}

// Files

enum FileFilter { kAllFiles, kPoints, kModels, kDxf, kVda, kNotIso, kIso, kIgs };

// The points of a model's curves. Translators number their files, as in PLATE.001, and CADMAN/WRITE
// calls them MODEL.C1 and so on.
bool holds_points(std::string_view name) {
  const std::size_t dot = name.rfind('.');
  if (dot == name.npos || dot == 0) return false;
  const std::string_view end = name.substr(dot + 1);
  const std::string_view digits = end.substr(end.starts_with('C'));
  return !digits.empty() && digits.find_first_not_of("0123456789") == digits.npos &&
         (end.starts_with('C') || digits.size() == 3);
}

// A model is called as the operator likes. Beside it lie drawings and the point files of curves.
bool may_be_model(std::string_view name) {
  constexpr std::string_view kDrawings[] = {".DXF", ".VDA", ".IGS"};
  return !holds_points(name) && std::ranges::none_of(kDrawings, [&](std::string_view extension) {
    return name.size() > extension.size() && name.ends_with(extension);
  });
}

bool passes(std::string_view name, int file_kind, FileFilter filter) {
  std::string path;
  if (file_kind == kSubroutineFile) {
    constexpr int32_t kSubroutine = 0x10A;
    if (!name.ends_with(".R")) return false;
    return CheckLocalLibRTL(name.substr(0, name.size() - 2), kSubroutine, true, path) == 0;
  }
  if (file_kind >= kDescriptionFile && file_kind <= kShippedConverterFile)
    return name.size() > 5 &&
           name.ends_with(file_kind <= kShippedDescriptionFile ? ".CTOA" : ".ATOC");
  if (file_kind == kTipFile) return name != kTempTip;  // the program's own
  if (file_kind != kToleranceFile && file_kind != kCadFile) return true;
  if (filter == kModels) return may_be_model(name);
  if (filter == kPoints) return holds_points(name);
  if (name.size() <= 4) return false;
  switch (filter) {
    case kDxf:
      return name.ends_with(".DXF");
    case kVda:
      return name.ends_with(".VDA");
    case kNotIso:
      return !name.ends_with(".ISO");
    case kIso:
      return name.ends_with(".ISO");
    case kIgs:
      return name.ends_with(".IGS");
    default:
      return true;
  }
}

int add_files(Builder& to, int file_kind, FileFilter filter = kAllFiles, bool shipped = false) {
  namespace fs = std::filesystem;
  std::string path;
  if (const int error = (shipped ? f_MakeNameDefData : f_MakeName)("a", file_kind, path))
    return error;
  const fs::path directory = real_path(path.substr(0, path.rfind('/')));
  std::error_code failed;
  const std::size_t first = to.list.items.size();
  fs::recursive_directory_iterator entry(directory, failed), end;
  if (failed == std::errc::no_such_file_or_directory) return 0;  // nothing has been stored yet
  if (failed) return kErrDirectoryRead;
  int result = 0;
  while (entry != end) {
    std::string name = entry->path().lexically_relative(directory).string();
    if (entry->is_regular_file(failed) && passes(name, file_kind, filter)) {
      if (file_kind == kSubroutineFile) name.resize(name.size() - 2);
      const int64_t time = file_time_ns(entry->path().string()) / 1'000'000'000;
      if (!to.add(name, static_cast<int32_t>(time))) {
        result = kErrDirectoryListFull;
        break;
      }
    }
    entry.increment(failed);
    if (failed) return kErrDirectoryRead;
  }
  sort_items(std::span(to.list.items).subspan(first), to.order);
  return result;
}

// The user's files and the shipped ones.
int add_files_of_both(Builder& to, int user_kind, int shipped_kind, FileFilter filter = kAllFiles) {
  int result = add_files(to, user_kind, filter);
  if (result == 0 || result == kErrDirectoryRead) {
    const int shipped = add_files(to, shipped_kind, filter, shipped_kind == user_kind);
    // One of the directories is enough.
    if (shipped != kErrDirectoryRead || result == kErrDirectoryRead) result = shipped;
  }
  remove_duplicates(to.list.items, 0, to.order);
  return result;
}

int add_feature_file(Builder& to, std::string_view file) {
  constexpr const char* kScratch = "/u/tmp/QT7_SORTLIST";
  if (const int error = ReadFeatureDataList(file, kScratch, 0); error < 0) return error;
  std::string bytes;
  if (read_file(kScratch, bytes)) return kErrOpen;
  for (const std::string_view line : split_lines(bytes)) {
    const auto words = split_words(line);
    if (words.size() == 2 && !to.add(words[1], leading_integer(words[0]))) return kErrListFull;
  }
  return 0;
}

int add_records(Builder& to, std::string_view file, int file_kind_number) {
  constexpr char kNotInUse = 'c';
  if (file_kind_number == kFeatureFile) return add_feature_file(to, file);
  const FileKindRow* kind = file_kind(file_kind_number);
  if (!kind || kind->record_size < static_cast<int>(sizeof(NamedRecord))) return kErrBadRequest;
  std::string path;
  if (const int error = f_MakeName(file, file_kind_number, path)) return error;
  if (file_size(path) <= 0) return 0;  // nothing has been stored yet
  FileHead head;
  const int opened = f_ReadOpen(file, file_kind_number, head);
  if (opened == kErrOnlyHead) return 0;
  if (opened) return opened;
  std::vector<char> bytes(kind->record_size);
  int result = 0;
  while (result == 0 && f_ReadNext(bytes.data()) == 0) {
    NamedRecord record;
    std::memcpy(static_cast<void*>(&record), bytes.data(), sizeof record);
    if (bytes[0] != kNotInUse && !to.add(record.name, record.time)) result = kErrListFull;
  }
  f_ReadClose();
  return result;
}

int add_record_file(Builder& to, std::string_view file, int file_kind_number) {
  RecallListType = file_kind_number == kTipFile         ? kTipList
                   : file_kind_number == kAlignmentFile ? kAlignmentList
                   : file_kind_number == kFeatureFile   ? kFileFeatureList
                                                        : kNoList;
  const std::size_t first = to.list.items.size();
  const int result = add_records(to, file, file_kind_number);
  sort_items(std::span(to.list.items).subspan(first),
             file_kind_number == kFeatureFile ? 0 : to.order);
  return result;
}

// What the running program has in hand

int add_devices(Builder& to, int list_kind) {
  for (int i = 0; i < kDevices; ++i) {
    const Device& device = files().FD[i];
    const bool writes = device.mode != kReadDevice;
    const bool wanted = list_kind == kCloseDeviceList  ? i >= kFirstDeviceFile
                        : i == kStatisticsFile         ? false
                        : list_kind == kReadDeviceList ? i > 0 && !writes
                                                       : writes;
    if (device.OpenFlag && wanted && !to.add(device.FileDesc)) return kErrListFull;
  }
  return 0;
}

int add_ports(Builder& to, PortDirection direction) {
  for (const Port& port : files().PortD)
    if (port.mode & direction && !to.add(port.name)) return kErrListFull;
  return 0;
}

int add_tools(Builder& to) {
  for (int i = 1; i <= 8; ++i)
    if (!to.add(ToolData.tool_names[i])) return kErrListFull;
  return 0;
}

int room(const Builder& to) { return static_cast<int>(to.maximum) - to.count(); }

int add_subroutines(Builder& to) {
  const int files = add_files(to, kSubroutineFile);
  if (files != 0 && files != kErrDirectoryRead) return files;
  Items names;
  if (const int error = ListSubsRTL(room(to), names); error < 0) return error;
  const int result = to.add_all(names);
  remove_duplicates(to.list.items, 0, to.order);
  return result;
}

int add_labels(Builder& to) {
  Items names;
  if (const int error = ListLabelsRTL(room(to), names); error < 0) return error;
  const int result = to.add_all(names);
  remove_duplicates(to.list.items, 0, to.order);
  return result;
}

int add_libraries(Builder& to) {
  Items names;
  if (const int error = ListOpenLibsRTL(room(to), names); error < 0) return error;
  const int result = to.add_all(names);
  sort_items(to.list.items, 0);
  return result;
}

int add_colours(Builder& to) {
  std::string name;
  for (int n = 0, state; (state = DBGetColor(n, name)) != -1; ++n)
    if (state == 0 && !to.add(name)) return kErrListFull;
  remove_duplicates(to.list.items, 0, to.order);
  return 0;
}

int add_words(Builder& to, int first, int last, int first_key = 0) {
  for (int n = first; n <= last; ++n) {
    const std::string word = GetSwitchANY(n);
    if (word != "." && !to.add(word, first_key ? first_key - (n - first) : 0)) return kErrListFull;
  }
  return 0;
}

int add_features_once(Builder& to, int selector) {
  const int result = add_features(to, selector, false);
  remove_duplicates(to.list.items, 0, to.order);
  return result;
}

// Lists that show only some files of their directory, or the shipped ones too.
struct DirectoryRow {
  RecallList list;
  FileFilter filter = kAllFiles;
  bool also_shipped = false;
};
constexpr DirectoryRow kDirectories[] = {
    {kTemplateList, kAllFiles, true},
    {kToleranceTableList, kNotIso, true},
    {kReportFormatList, kAllFiles, true},
    {kFitsList, kIso, true},
    {kCurvePointList, kPoints},
    {kModelList, kModels},
    {kDxfList, kDxf},
    {kVdaList, kVda},
    {kIgesList, kIgs},
};

int add_directory(Builder& to, int list, int file_kind) {
  for (const DirectoryRow& row : kDirectories)
    if (row.list == list)
      return row.also_shipped ? add_files_of_both(to, file_kind, file_kind, row.filter)
                              : add_files(to, file_kind, row.filter);
  return add_files(to, file_kind);
}

int add_list(Builder& to, int list) {
  constexpr int kFirstCadKind = 60;  // texts; the lists have the same order
  RecallListType = list;
  if (list >= kPointList && list <= kSlotList)
    return add_features(to, kGroupIds[list - kPointList], false);
  if (list >= kLineTableList && list <= kViewList) {
    const int error = add_features(to, kGroupIds[kFirstCadGroup + list - kLineTableList], false);
    return error || list != kTextTableList ? error : add_fonts(to);
  }
  if ((list >= kCadTextList && list <= kCadSlotList) || list == kCadNameList)
    return add_features(to, cad_feature_id(kFirstCadKind + list - kCadTextList), false);
  switch (list) {
    case kNoList:
    case kLastScanList:
    case kPlotFontList:
      return 0;
    case kOpenLibraryList:
      return add_libraries(to);
    case kTipList:
      return add_record_file(to, kTempTip, kTipFile);
    case kToolList:
      return add_tools(to);
    case kReadPortList:
      return add_ports(to, kPortRead);
    case kWriteDeviceList:
    case kCloseDeviceList:
    case kReadDeviceList:
      return add_devices(to, list);
    case kWritePortList:
      return add_ports(to, kPortWrite);
    case kSubroutineList:
      return add_subroutines(to);
    case kLabelList:
      return add_labels(to);
    case kTextVariableList: {
      const int error = to.add_all(names_of_kind(kTextVariable));
      sort_items(to.list.items, to.order);
      return error;
    }
    case kAlignmentList:
      return add_record_file(to, AlignInfo.file_name, kAlignmentFile);
    case kAllFeaturesList:
      return add_features(to, kAnyKind, false);
    case kSpecialList:
      return add_features(to, kSpecialKind, false);
    case kPlacedList:
      return add_features(to, kPlacedKind, false);
    case kDirectedList:
      return add_features(to, kHasDirection, false);
    case kDescriptionList:
      return add_files_of_both(to, kDescriptionFile, kShippedDescriptionFile);
    case kConverterList:
      return add_files_of_both(to, kConverterFile, kShippedConverterFile);
    case kAllCadList:
      return add_features(to, kCadFeature, false);
    case kColourList:
      return add_colours(to);
    case kNoYesList:
      return add_words(to, 250, 251);
    case kPromptList:
      return add_words(to, 839, 843, 5);
    case kEverythingList:
      return add_features_once(to, kValueKind);
    default:
      const int file_kind = file_kind_of_list(list);
      return file_kind < 0 ? kErrBadRequest : add_directory(to, list, file_kind);
  }
}

Builder start_list(NameList& list, int maximum) {
  list = {};
  return {list, static_cast<std::size_t>(std::max(maximum, 0)), program_settings().MiscSort};
}

int finish(const Builder& built, int error) { return error ? error : built.count(); }

// Digits behind the prefix; 0 when anything else follows them.
int number_behind(std::string_view name, std::string_view prefix, bool has_suffix) {
  if (!name.starts_with(prefix)) return 0;
  const std::string_view rest = name.substr(prefix.size());
  const std::size_t end = std::min(rest.find_first_not_of("0123456789"), rest.size());
  if (end != rest.size() && !(has_suffix && rest[end] == '.')) return 0;
  return leading_integer(rest.substr(0, end));
}

}  // namespace

int ListFeatureId(int selector, bool with_planes, int maximum, NameList& list) {
  RecallListType = selector == kCadTextTable ? kTextTableList : kAllFeaturesList;
  Builder to = start_list(list, maximum);
  return finish(to, add_features(to, selector, with_planes));
}

int SortListStdFeature(int selector, int maximum, NameList& list) {
  Builder to = start_list(list, maximum);
  if (selector != kPoint && selector != kLine && selector != kPlane) return kErrBadRequest;
  const int error = add_standard(to, selector);
  sort_items(list.items, to.order);
  list.kind = 1;
  return finish(to, error);
}

int ListFeatureArg(int argument_record, int maximum, NameList& list) {
  Builder to = start_list(list, maximum);
  RecallListType = kAllFeaturesList;
  const ArgRec* record = GetArgRec(argument_record);
  if (!record) return dberr;
  if (record->default_value == 0) return 0;
  const int selector = cut_number(GetRange(record->default_value));
  if (selector == kCadTextTable) RecallListType = kTextTableList;
  int error = add_features(to, selector, record->default_value > 0);
  if (error == 0 && selector == kCadTextTable) error = add_fonts(to);
  return finish(to, error);
}

int ListItemArg(int argument_record, int maximum, NameList& list) {
  constexpr int kFirstColour = 5000, kFixedColours = 9;
  Builder to = start_list(list, maximum);
  const ArgRec* record = GetArgRec(argument_record);
  if (!record) return dberr;
  if (record->type != 'S') return finish(to, add_list(to, record->default_value));
  const bool colours = record->first == kFirstColour;
  RecallListType = colours ? int{kColourList} : record->default_value;
  const int error = add_words(to, record->first, record->last);
  if (colours && to.count() > kFixedColours)
    sort_items(std::span(list.items).subspan(kFixedColours), to.order);
  return finish(to, error);
}

int ListItemIndex(int list_kind, int maximum, NameList& list) {
  Builder to = start_list(list, maximum);
  return finish(to, add_list(to, list_kind));
}

int ListItemPrecArg(int argument_record, std::string_view preceding, int maximum, NameList& list) {
  Builder to = start_list(list, maximum);
  RecallListType = 0;
  PrecArgument = preceding;
  const ArgRec* record = GetArgRec(argument_record);
  if (!record) return dberr;
  switch (record->default_value) {
    case kNoList:
      return 0;
    case kAlignmentsOfFile:
      return finish(to, add_record_file(to, preceding, kAlignmentFile));
    case kFeaturesOfFile:
      return finish(to, add_record_file(to, preceding, kFeatureFile));
    default:
      return kErrBadRequest;
  }
}

int ListItems(std::string_view list_kinds, int maximum, NameList& list) {
  Builder to = start_list(list, maximum);
  int error = 0;
  for (const char kind : list_kinds) {
    NameList part;
    Builder to_part{part, to.maximum - list.items.size(), to.order};
    error = add_list(to_part, static_cast<unsigned char>(kind));
    list.items.insert(list.items.end(), part.items.begin(), part.items.end());
    if (error) break;
  }
  sort_items(list.items, to.order);
  return finish(to, error);
}

int ListRecFile(std::string_view file, int file_kind, int maximum, NameList& list) {
  Builder to = start_list(list, maximum);
  return finish(to, add_record_file(to, file, file_kind));
}

std::string RecallListFont(std::string_view name) {
  for (int word = kFirstFontWord; word <= kLastFontWord; ++word)
    if (GetSwitch(word) == name || GetSwitchENG(word) == name) return std::string(name);
  FeatureRec table;
  const bool found = FindFeature("t" + std::string(name), table) == 0 && table.id == kCadTextTable;
  return found ? as_cad_table(table).font.str() : "F6X10";
}

int GetDefNameItem(std::string_view prefix, int list_kind, std::string& next) {
  constexpr int kMostItems = 200;
  const std::string name(prefix);  // next may be the same text
  const int shown_list = RecallListType;
  NameList list;
  Builder to{list, kMostItems, 0};
  const int error = add_list(to, list_kind);
  RecallListType = shown_list;
  if (error) return error;
  std::set<int> taken;
  for (const NameRecord& item : list.items)
    taken.insert(number_behind(item.name, name, list_kind == kScanList));
  int number = 1;
  while (taken.contains(number)) ++number;
  next = name + std::to_string(number);
  return 0;
}

}  // namespace qt7
