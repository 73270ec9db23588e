// The features, variables and CAD items of the running part program, found by name.
//
// Records are kept in the part's working file "features"; plain numeric variables live in memory
// only. Names may hold argument references ($1) and indexes (HOLE[I+1]), which are resolved here.
#pragma once
#include <string>
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/records.h"

namespace qt7 {

inline constexpr int kStandardFeatures = 12;

extern FeatureRec CurFeat;                       // of the command being run
extern FixedText<25> CurLabel;                   // its name
extern FeatureRec StandList[kStandardFeatures];  // planes, axes, origin of the part alignment, ...
extern bool CurFeatAssign;                       // the next feature may take a variable's name
extern bool FakeDCCInLearn;                      // machine moves of this feature are simulated

// Names of the standard features, in the operator's language and in English.
extern FixedText<25> rsv[kStandardFeatures], Ersv[kStandardFeatures];
void load_standard_names();                         // from the switch words
int standard_feature_index(std::string_view name);  // -1: none

// Creates the part's working file anew and forgets all names.
int open_working_features();
void close_working_features();
int flush_working_features();
std::string working_features_path();
int read_working_feature(int32_t offset, FeatureRec& feature);  // 0, kErrSeek or kErrNoFeature

// 0, kErrNoFeature, or kErrStandardFeature with the standard feature's record. FindFeatureId fills
// name, id and place only; a variable kept in memory is complete.
int FindFeatureId(std::string_view name, FeatureRec& feature);
int FindFeature(std::string_view name, FeatureRec& feature);

// Clears a record for a new feature; without a name the record keeps the one it has.
void BuildFeature(FeatureRec& feature);
void BuildFeature(std::string_view name, FeatureRec& feature);
void InitMiscFeatureInfo(const Co& creator, FeatureRec& feature);
void InitMiscFeatureInfo(const Co& creator, FeatureRec& feature, std::string_view name);

// Stores the record under its name, at its old place when there is one, and reports it when the
// program wants that. The name, time and place in the record are updated.
[[nodiscard]] int UpdateFeatureFile(FeatureRec& feature);

// The two halves of it: only storing, and showing a stored record to the CAD model and the devices.
[[nodiscard]] int store_feature(FeatureRec& feature);
int announce_feature(const FeatureRec& feature);

// Replaces each [expression] of a name by its value. room: size of the field the name goes to.
int FixArrayFeatureName(std::string& name, int room);
// Argument references and indexes.
int fix_feature_name(std::string& name, int room = 25);

// Starts the feature of a measuring command.
int StartCurFeat(Co& creator, bool reset, int minimum_hits);
// 1: a new record is prepared; 0: the record exists; else an error.
int StartNewFeature(Co& creator, bool replace_variable, FeatureRec& feature, std::string& name,
                    std::string& element, std::string& extension);

// The feature that an argument names, with "-" in front reversed. mode 2: standard features give
// kErrStandardFeature. All bits of kinds must be in the record's id.
int GetFeatData(std::string_view name, int mode, int kinds, FeatureRec& feature);

int DeleteLearnedFeature(std::string_view name);
// The one that had the name before the learned lines that aren't written yet.
void give_former_feature_back(std::string_view name);
void forget_former_features();               // they are written
void delete_features_since(int64_t stored);  // on the count of last_stored
int IsItQStr(std::string_view text);         // 1: the text names a text value

// NAME.EXT. The element name is what stands before the first point, at most 24 characters.
std::string GetElementName(std::string_view name);
std::string GetExtension(std::string_view name);

// Features stored while the switch is on are deleted together later.
void InitFeatToDelete(bool active);
void ToggleFeatToDelete(bool active);
int AppendFeatToDelete(const FeatureRec& feature);
int ExecFeatToDelete();

inline bool in_memory_only(int32_t id) { return (id & kNumericVariable) != 0; }
// False for variables and CAD items.
inline bool is_feature(int32_t id) {
  return !(id & (kNumericVariable | kTextVariable)) && id < kFirstCadItem;
}
inline bool is_plane(int32_t id) { return is_feature(id) && (id & 0x7f) == kPlane; }

}  // namespace qt7
