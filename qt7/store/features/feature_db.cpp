#include "qt7/store/features/feature_db.h"

#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <vector>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/keywords.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/trace_profile.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_compaction.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/roles/cad_model.h"
#include "qt7/store/roles/language.h"
#include "qt7/store/roles/measure_display.h"
#include "qt7/store/roles/measuring.h"
#include "qt7/store/roles/output.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {

MeasuringContext Misc;
int16_t WhichDiam = 0;
int OverridePrehit = 0;
int MeasurePtsTaken = 0;

FeatureRec CurFeat;
FixedText<25> CurLabel;
FeatureRec StandList[kStandardFeatures];
bool CurFeatAssign = false;
bool FakeDCCInLearn = false;
FixedText<25> rsv[kStandardFeatures], Ersv[kStandardFeatures];

namespace {

constexpr const char* kDeleteListFile = "/u/tmp/QT7_1FTD";
constexpr int kReferencePlaneText = 63;

struct FeatureStore {
  FILE* file = nullptr;  // used by position only, so nothing waits in its buffer
  std::string path;
  int64_t end = 0;  // where the next new record goes
  bool announcing = false;
  bool list_for_deletion = false;
};
FeatureStore store;

// How the names stood, none without a feature, that lines have taken which may still be discarded.
std::map<std::string, std::optional<FeatureRec>, std::less<>> former_features;

void note_former(const std::string& name, const FeatureRec* stored) {
  if (!learning() || former_features.contains(name)) return;
  FeatureRec former;
  const bool had_feature =
      stored && is_feature(stored->id) && read_working_feature(stored->FeatOffset, former) == kOk;
  former_features[name] = had_feature ? std::optional(former) : std::nullopt;
}

// Standard features 7 to 9 hold what the part alignment was made of; without one the machine's own
// plane, line and origin answer for them.
const FeatureRec& standard_feature(int index) {
  if (index == 10) return CurFeat;
  if (index == 11) return Misc.refpl;
  if (index >= 7 && cv()->part_alignment.state == 0) return StandList[(index - 7) * 3];
  return StandList[index];
}

int write_record(const FeatureRec& feature) {
  if (!store.file) return kErrSeek;
  const int file = fileno(store.file);
  if (pwrite(file, &feature, sizeof feature, feature.FeatOffset) == sizeof feature) return kOk;
  // Half a record would shift all that follow.
  if (feature.FeatOffset == store.end && ftruncate(file, store.end) != 0) return kErrSeek;
  return kErrFeatureWrite;
}

// The number that an index stands for.
int evaluate_index(const std::string& text, std::string& index) {
  if (text.empty()) {
    index = std::to_string(GetRsvLONG(kRsvLoop, kRsvLoopCounter));
    return kOk;
  }
  double value = 0;
  if (the_language().expr(text, value) != 0 || std::isnan(value)) return kErrIndexExpression;
  if (std::abs(value - std::round(value)) < 1e-10) value = std::round(value);
  if (!(value >= INT32_MIN && value <= INT32_MAX)) return kErrIndexRange;
  index = std::to_string(static_cast<int32_t>(value));
  return kOk;
}

bool report_when_stored(const FeatureRec& feature) {
  if (learning() || !is_feature(feature.id)) return false;
  const OptionRec* option = GetOptId(feature.comm_opt_num);
  return option && (option->controller & option_bit::kReports);
}

}  // namespace

void load_standard_names() {
  constexpr int kSwitchWords[kStandardFeatures] = {187, 188, 189, 183, 184, 185,
                                                   224, 225, 226, 227, 228, 229};
  for (int i = 0; i < kStandardFeatures; ++i) {
    rsv[i] = GetSwitch(kSwitchWords[i]);
    Ersv[i] = GetSwitchENG(kSwitchWords[i]);
  }
}

int standard_feature_index(std::string_view name) {
  if (name.empty()) return -1;
  if (rsv[0].empty() && switch_count() > 0) load_standard_names();
  const auto is_name = [name](const FixedText<25>& standard) {
    return standard.c_str()[0] == name[0] && standard == name;
  };
  for (int i = 0; i < kStandardFeatures; ++i)
    if (is_name(rsv[i]) || is_name(Ersv[i])) return i;
  // As macros spell them: %MAJOR_AXIS is XAXIS.
  constexpr int kFirstAxis = 3;
  if (name[0] >= 'X' && name[0] <= 'Z' && name.substr(1) == "AXIS")
    return kFirstAxis + name[0] - 'X';
  return -1;
}

int open_working_features() {
  close_working_features();
  FileHead head;
  std::string path;
  // Another run of the same part goes on with the file that it has open.
  if (f_MakeName("features", kFeatureFile, path) == kOk) remove_file(path);
  if (const int bad = f_WriteFileHead("features", kFeatureFile, path, head, store.file)) return bad;
  store.path = path;
  store.end = sizeof head;
  return kOk;
}

void close_working_features() {
  if (store.file) TKfclose("feature_db", store.file);
  store = {};
  InitTnode();
  forget_free_places();
  forget_unmeasured();
}

int flush_working_features() { return store.file && fflush(store.file) ? kErrWrite : kOk; }

std::string working_features_path() { return store.path; }

int read_working_feature(int32_t offset, FeatureRec& feature) {
  if (!store.file || offset < static_cast<int32_t>(sizeof(FileHead))) return kErrSeek;
  FeatureRec record;
  if (pread(fileno(store.file), &record, sizeof record, offset) != sizeof record)
    return kErrNoFeature;
  feature = record;
  return kOk;
}

int compact_working_features() {
  if (!store.file) return kErrSeek;
  std::map<int32_t, std::string> names_by_place;
  for_each_feature([&](const NamedFeature& named) {
    FeatureRec found;
    if (!in_memory_only(named.id) && FindNode(named.name, found) == kOk)
      names_by_place[found.FeatOffset] = named.name;
  });
  forget_free_places();  // they are filled here
  int32_t end = sizeof(FileHead);
  for (const auto& [place, name] : names_by_place) {
    FeatureRec feature;
    if (const int bad = read_working_feature(place, feature)) return bad;
    feature.FeatOffset = end;
    end += sizeof feature;
    if (feature.FeatOffset == place) continue;
    if (const int bad = write_record(feature)) return bad;
    move_node(name, feature.FeatOffset);
  }
  if (ftruncate(fileno(store.file), end) != 0) return kErrFeatureWrite;
  store.end = end;
  return kOk;
}

int FindFeatureId(std::string_view name, FeatureRec& feature) {
  const std::string element = GetElementName(name);
  const int standard = standard_feature_index(element);
  if (standard < 0) {
    const int error = FindNode(element, feature);
    return error ? error_about(error, element) : kOk;
  }
  feature = standard_feature(standard);
  return kErrStandardFeature;
}

int FindFeature(std::string_view name, FeatureRec& feature) {
  ++DbgProfile[kProfileFindFeature];
  FeatureRec found;
  const int result = FindFeatureId(name, found);
  if (result == kOk && !in_memory_only(found.id))
    return read_working_feature(found.FeatOffset, feature);
  if (result == kOk || result == kErrStandardFeature) feature = found;
  return result;
}

void BuildFeature(FeatureRec& feature) {
  const int32_t word204 = feature.word204;
  FeatureRec fresh;
  fresh.name = feature.name.view();
  fresh.CommAddr = feature.CommAddr;
  fresh.comm_opt_num = feature.comm_opt_num;
  fresh.FeatOffset = -1;
  fresh.system = static_cast<int16_t>(Misc.msystem);
  fresh.probecomp = 1;
  fresh.refplane = GetTextPtr(kText20, kReferencePlaneText);
  fresh.word204 = word204;
  std::copy_n(feature.group264, std::size(feature.group264), fresh.group264);
  feature = fresh;
}

void BuildFeature(std::string_view name, FeatureRec& feature) {
  feature.name = GetElementName(name);
  BuildFeature(feature);
}

void InitMiscFeatureInfo(const Co& creator, FeatureRec& feature) {
  feature.CommAddr = static_cast<int32_t>(creator.CommOffset);
  feature.comm_opt_num = creator.comm_opt_num;
}

void InitMiscFeatureInfo(const Co& creator, FeatureRec& feature, std::string_view name) {
  InitMiscFeatureInfo(creator, feature);
  CurLabel = name;
}

int store_feature(FeatureRec& feature) {
  feature.time = time_now();
  std::string name = feature.name.str();
  if (const int bad = fix_feature_name(name)) return bad;

  FeatureRec stored;
  const bool known = FindNode(name, stored) == kOk;
  if (known) name = stored.name.str();
  feature.name = name;
  if (known && stored.id == kNumericVariable && feature.id != kNumericVariable)
    return kErrIsVariable;

  if (!in_memory_only(feature.id)) {
    note_former(name, known ? &stored : nullptr);
    const bool has_place = known && !in_memory_only(stored.id);
    const int64_t place = has_place          ? stored.FeatOffset
                          : free_place() > 0 ? free_place()
                                             : store.end;
    if (place > INT32_MAX - static_cast<int64_t>(sizeof feature)) return kErrSeek;
    feature.FeatOffset = static_cast<int32_t>(place);
    if (const int bad = write_record(feature)) return bad;
    if (place == store.end) store.end += sizeof feature;
  }
  if (const int bad = AddNode(name, feature)) return bad;
  note_measured(Measurement::kFeature, name);
  note_measured(Measurement::kValues, name);
  return AppendFeatToDelete(feature);
}

int announce_feature(const FeatureRec& feature) {
  // A report may store features of its own, which aren't shown or reported again.
  if (store.announcing) return kOk;
  store.announcing = true;
  struct Done {
    ~Done() { store.announcing = false; }
  } done;
  if (const int bad = the_cad_model().QT7FeatToCad(feature)) return bad;
  return report_when_stored(feature) ? the_output().AutoReport(feature) : kOk;
}

int UpdateFeatureFile(FeatureRec& feature) {
  if (const int bad = store_feature(feature)) return bad;
  return in_memory_only(feature.id) ? kOk : announce_feature(feature);
}

int FixArrayFeatureName(std::string& name, int room) {
  ++DbgProfile[kProfileFixArrayFeatureName];
  constexpr std::size_t kDeepest = 5, kLongest = 199;
  if (name.find('[') == name.npos && name.find(']') == name.npos)
    return std::ssize(name) < room ? kOk : kErrIndexExpression;

  std::vector<std::string> levels(1);
  const auto append = [&](std::string_view text) {
    levels.back() += text;
    return levels.back().size() <= kLongest ? kOk : kErrBrackets;
  };
  for (const char character : name) {
    int result = kOk;
    if (character == '[') {
      if (levels.size() == kDeepest) return kErrBrackets;
      levels.emplace_back();
    } else if (character == ']') {
      if (levels.size() == 1) return kErrBrackets;
      std::string index;
      if (const int bad = evaluate_index(levels.back(), index)) return bad;
      levels.pop_back();
      result = append("[" + index + "]");
    } else {
      result = append({&character, 1});
    }
    if (result != kOk) return result;
  }
  if (levels.size() != 1) return kErrBrackets;
  if (std::ssize(levels[0]) >= room) return kErrIndexExpression;
  name = levels[0];
  return kOk;
}

int fix_feature_name(std::string& name, int room) {
  if (const int bad = FixSubArg(name, room)) return bad;
  return FixArrayFeatureName(name, room);
}

int StartCurFeat(Co& creator, bool reset, int minimum_hits) {
  const bool may_replace_variable = CurFeatAssign;
  CurFeatAssign = false;
  std::string name = creator.Label.str();
  const int bad_name = name.empty() ? kErrLabelMissing : fix_feature_name(name);
  if (bad_name != kOk) {
    creator.LabelStatus = static_cast<int16_t>(bad_name);
    return bad_name;
  }
  FeatureRec existing;
  if (learning() && !may_replace_variable && FindFeatureId(name, existing) == kOk &&
      existing.id == kNumericVariable)
    return kErrIsVariable;

  BuildFeature(name, CurFeat);
  InitMiscFeatureInfo(creator, CurFeat, name);
  Misc.minpts = reset ? minimum_hits : -1;
  if (reset) {
    the_measuring().ResetMDP();
    if (!learning()) the_measure_display().UpdateMeasure(creator);
    PointsRequested = 0;
    if (const int bad = ResetPB()) return bad;
    WhichDiam = 0;
    OverridePrehit = 0;
  }
  MeasurePtsTaken = 0;
  the_cad_model().CadNominalColor(creator, CurFeat);
  FakeDCCInLearn = the_measuring().FakeDCCInLearn();
  return kOk;
}

int StartNewFeature(Co& creator, bool replace_variable, FeatureRec& feature, std::string& name,
                    std::string& element, std::string& extension) {
  name = creator.Label.str();
  if (const int bad = fix_feature_name(name)) {
    creator.LabelStatus = static_cast<int16_t>(bad);
    return bad;
  }
  element = GetElementName(name);
  extension = GetExtension(name);
  if (IsItRsvName(element) || IsItMath(element)) return kErrStandardFeature;

  const int result = FindFeature(element, feature);
  if (result == kOk && !(replace_variable && in_memory_only(feature.id))) return kOk;
  if (result == kOk) {
    if (const int bad = DelNode(element)) return bad;
  } else if (result != kErrNoFeature) {
    return result;
  }
  BuildFeature(element, feature);
  InitMiscFeatureInfo(creator, feature, element);
  return 1;
}

int GetFeatData(std::string_view name, int mode, int kinds, FeatureRec& feature) {
  const bool reversed = name.starts_with('-');
  if (reversed || name.starts_with('+')) name.remove_prefix(1);
  if (mode < 0 || mode > 2) return kErrBadRequest;
  const int result = FindFeature(name, feature);
  if (result != kOk && (result != kErrStandardFeature || mode == 2)) return result;
  if (!is_feature(feature.id)) return kErrFeatureKind;
  if (reversed) {
    for (double& part : feature.ijk) part = -part;
    if (is_plane(feature.id)) {
      feature.scn[0] = -feature.scn[0];
      feature.scn[1] = -feature.scn[1];
    }
  }
  const auto has_all = [&](int bits) { return (feature.id & bits) == bits; };
  const bool accepted = has_all(kinds) || ((kinds & 1) && has_all((kinds - 1) | 2));
  return accepted ? kOk : kErrFeatureKind;
}

int DeleteLearnedFeature(std::string_view name) {
  FeatureRec found;
  if (FindNode(name, found) == kOk && found.id != kNumericVariable) return DelNode(name);
  return kOk;
}

void give_former_feature_back(std::string_view name) {
  const auto found = former_features.find(name);
  if (found == former_features.end() || !found->second) return;
  FeatureRec former = *found->second;
  (void)store_feature(former);
}

void forget_former_features() { former_features.clear(); }

void delete_features_since(int64_t stored) {
  std::vector<std::string> names;
  for_each_feature([&](const NamedFeature& feature) {
    if (feature.stored > stored && is_feature(feature.id)) names.emplace_back(feature.name);
  });
  for (const std::string& name : names) (void)DeleteLearnedFeature(name);
}

int IsItQStr(std::string_view text) {
  if (text.empty() || text.size() > 25) return 0;
  std::string name = upper(text);
  if (const int bad = fix_feature_name(name, 26)) return bad;
  std::string value;
  return the_language().FindStringFeature(GetElementName(name), GetExtension(name), value) == 0;
}

std::string GetElementName(std::string_view name) {
  ++DbgProfile[kProfileGetElementName];
  return std::string(name.substr(0, std::min<std::size_t>(name.find('.'), 24)));
}

std::string GetExtension(std::string_view name) {
  ++DbgProfile[kProfileGetExtension];
  const std::size_t point = name.find('.');
  return point == std::string_view::npos ? "" : std::string(name.substr(point + 1));
}

void InitFeatToDelete(bool active) {
  (void)remove_file(kDeleteListFile);
  store.list_for_deletion = active;
}

void ToggleFeatToDelete(bool active) { store.list_for_deletion = active; }

int AppendFeatToDelete(const FeatureRec& feature) {
  if (!store.list_for_deletion) return kOk;
  FILE* list = open_scratch(kDeleteListFile, "a+");
  if (!list) return kErrCreate;
  const bool written = std::fwrite(&feature.name, sizeof feature.name, 1, list) == 1;
  return TKfclose("AppendFeatToDelete", list) == 0 && written ? kOk : kErrWrite;
}

int ExecFeatToDelete() {
  if (FILE* list = open_scratch(kDeleteListFile, "r")) {
    FixedText<25> name;
    while (std::fread(&name, sizeof name, 1, list) == 1) (void)DelNode(name);
    TKfclose("ExecFeatToDelete", list);
  }
  InitFeatToDelete(false);
  return kOk;
}

}  // namespace qt7
