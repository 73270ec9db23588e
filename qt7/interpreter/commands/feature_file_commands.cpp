#include "qt7/interpreter/commands/feature_file_commands.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/point_text_file.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_files.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/unmeasured.h"

namespace qt7 {
namespace {

constexpr int kAll = 0, kNone = -1;

// The kinds that each word of the type argument stands for.
constexpr int32_t SwitchIdList[][2] = {{kAll, kNone},
                                       {kPoint, kNone},
                                       {kPlane, kNone},
                                       {kLine, kNone},
                                       {kCircle, kNone},
                                       {kSphere, kNone},
                                       {kCylinder, kNone},
                                       {kCone, kNone},
                                       {kSlot, kNone},
                                       {kAngleOnly, kNone},
                                       {kDistance, kNone},
                                       {kTruePositionInPlane, kTruePositionAtDepth},
                                       {kTextVariable, kNone},
                                       {kNumericVariable, kNone},
                                       {kMachinePosition, kNone},
                                       {kLoopRecord, kNone},
                                       {kPlotCursorRecord, kNone},
                                       {kCadPickRecord, kNone},
                                       {kStatFeedbackRecord, kNone},
                                       {kStatValuesRecord, kNone},
                                       {kStatExceptionRecord, kNone},
                                       {kPatternRecord, kNone},
                                       {kScanLineRecord, kNone},
                                       {kScanProfileRecord, kNone},
                                       {kScanLineRecord2, kNone},
                                       {kScanProfileRecord2, kNone}};

struct Selection {
  int32_t code;
  std::string file;
  int pairs_from;  // argument of the first kind
};

bool has_text(const Co& co, int slot) { return given(co, slot) && !co.ar[slot].arg.empty(); }

bool same_letters(std::string_view pattern, std::string_view name) {
  return std::equal(pattern.begin(), pattern.end(), name.begin(), name.end(),
                    [](char wanted, char letter) { return wanted == '?' || wanted == letter; });
}

bool is_of_kind(const NamedFeature& feature, int32_t kind) {
  return ElementMatches(feature.id, kind) || (kind == kAll && is_feature(feature.id));
}

// Of all kinds SAVE takes what MERGE reads back, variables too. DELETE leaves those.
bool is_selected(const Selection& selection, const NamedFeature& feature, int32_t kind) {
  const bool saves = selection.code == op::kFeatureSave;
  if (saves && unmeasured(Measurement::kFeature, feature.name)) return false;
  if (!saves || kind != kAll) return is_of_kind(feature, kind);
  return feature.id != kLoopRecord && is_merged(feature.name, feature.id, kAll);
}

int do_everything(const Selection& selection) {
  switch (selection.code) {
    case op::kFeatureMerge:
      lprintf(0, "Merging everything\n");
      return ReadFeatureData(selection.file);
    case op::kFeatureSave:
      lprintf(0, "Saving everything\n");
      return add_all_to_feature_file();
    default: {
      lprintf(0, "Deleting everything\n");
      const std::string question = GetTextPtr(kText20, 455) + "\n" + GetTextPtr(kText20, 456);
      if (learning() && !the_operator().PrteAskOk("", question)) return kErrAborted;
      InitTnode();
      return kOk;
    }
  }
}

int do_kind(const Selection& selection, int32_t kind, const std::string& pattern) {
  const auto wanted = [&](std::string_view name) {
    if (!name_matches(pattern, name)) return false;
    lprintf(0, "Filter: %s  Delete/Save/Merge: %s\n", pattern.c_str(), std::string(name).c_str());
    return true;
  };
  if (selection.code == op::kFeatureMerge)
    return read_features_by_name(selection.file, kind, wanted);
  std::vector<std::string> names;
  for_each_feature([&](const NamedFeature& feature) {
    if (is_selected(selection, feature, kind) && wanted(feature.name))
      names.emplace_back(feature.name);
  });
  for (const std::string& name : names) {
    const int result = selection.code == op::kFeatureSave
                           ? WriteFeatureDataWA(selection.file, kWriteOneFeature, name.c_str())
                           : DelNode(name);
    if (result != kOk) return result;
  }
  return kOk;
}

// Up to three pairs of a kind and a pattern; the first one that isn't complete ends them.
int do_pairs(Co& co, const Selection& selection) {
  const int first = selection.pairs_from;
  for (int slot = first; slot < first + 6; slot += 2) {
    if (!given(co, slot)) return kOk;
    std::string pattern = has_text(co, slot + 1) ? co.ar[slot + 1].arg.str() : "";
    if (pattern.empty() && slot == first && selection.code != op::kFeatureDelete) pattern = "*";
    if (pattern.empty()) return kOk;
    const int type = co.ar[slot].u.i;
    if (type < 0 || type >= static_cast<int>(std::size(SwitchIdList)))
      return mark_argument(co, slot, kErrBadRequest);
    lprintf(0, "Type = %d; Filter = %s\n", type, pattern.c_str());
    if (type == 0 && pattern == "*") return do_everything(selection);
    for (const int32_t kind : SwitchIdList[type])
      if (kind != kNone)
        if (const int bad = do_kind(selection, kind, pattern)) return bad;
  }
  return kOk;
}

// FEATURE/KEEP
int N_7002(Co& co, int) {
  // Many features are made in one second, so their times don't tell which are the newest.
  std::vector<NamedFeature> oldest_first;
  for_each_feature([&](const NamedFeature& feature) {
    if (is_of_kind(feature, kAll)) oldest_first.push_back(feature);
  });
  std::ranges::sort(oldest_first, {}, &NamedFeature::stored);
  const int keep = std::max(co.ar[0].u.i, 0), total = static_cast<int>(oldest_first.size());
  lprintf(0, "%s: Save = %d; Total Features = %d\n", "N_7002", keep, total);
  for (int i = 0; i < total - keep; ++i)
    if (const int bad = DelNode(oldest_first[i].name)) return bad;
  return kOk;
}

// FEATURE/READ
int N_7003(Co& co, int) {
  std::string path;
  if (const int bad = f_FileExists(co.ar[0].arg, kInfoFile, 0, path))
    return mark_argument(co, 0, bad);
  if (const int bad = StartCurFeat(co, true, 1)) return bad;
  return f_ascii(path, CurFeat.name, cv()->inch != 0, cv()->part_alignment);
}

// FEATURE/MERGE
int N_7004(Co& co, int) {
  const std::string file = co.ar[0].arg.str();
  return given(co, 1) ? do_pairs(co, {op::kFeatureMerge, file, 1}) : ReadFeatureData(file);
}

int save_features(Co& co) {
  const std::string file = co.ar[0].arg.str();
  const char* ask = learning() ? "" : nullptr;
  const int mode = given(co, 1) ? co.ar[1].u.i : kWriteAllFeatures;
  if (mode != kWriteAllFeatures && mode != kAppendAllFeatures) return kErrBadRequest;
  if (!given(co, 2)) return WriteFeatureDataWA(file, mode, ask);
  if (const int bad = WriteFeatureDataWA(file, mode + kOpenFeatureFile, ask)) return bad;
  const int result = do_pairs(co, {op::kFeatureSave, file, 2});
  if (result != kOk) abandon_feature_file();
  const int closed = WriteFeatureDataWA(file, kCloseFeatureFile, nullptr);
  return result == kOk ? closed : result;
}

// FEATURE/SAVE
int N_7005(Co& co, int) { return mark_argument(co, 0, save_features(co)); }

// FEATURE/LIST
int N_7006(Co& co, int) {
  FeatureRec feature;
  const int found = FindFeature(co.ar[0].arg, feature);
  mark_argument(co, 0, found == kErrStandardFeature ? kOk : found);
  if (co.ar[0].ArgError != kOk) return co.ar[0].ArgError;
  int device = kTextArea;
  if (const int bad = CanWriteNull(co, 1, device)) return bad;
  std::string listing;
  int lines = 0, text_lines = 0, items = 0;
  DumpNumericExt(feature, listing, lines, items);
  DumpStringExt(feature, listing, text_lines, items);
  if (device != kTextArea) return WriteNLine(listing, lines + text_lines, device);
  the_run_display().UpdateText(listing);
  return kOk;
}

// FEATURE/DELETE
int N_7008(Co& co, int) { return do_pairs(co, {op::kFeatureDelete, "", 0}); }

}  // namespace

bool name_matches(std::string_view pattern, std::string_view name) {
  if (pattern == name) return true;
  const std::size_t star = pattern.find('*');
  if (star == std::string_view::npos) return same_letters(pattern, name);
  const std::string_view start = pattern.substr(0, star), end = pattern.substr(star + 1);
  return name.size() > start.size() + end.size() &&
         same_letters(start, name.substr(0, start.size())) &&
         same_letters(end, name.substr(name.size() - end.size()));
}

void register_feature_file_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kFeatureKeep, N_7002},  {op::kFeatureRead, N_7003},
                                         {op::kFeatureMerge, N_7004}, {op::kFeatureSave, N_7005},
                                         {op::kFeatureList, N_7006},  {op::kFeatureDelete, N_7008}};
  add_handlers(kRows);
}

}  // namespace qt7
