// Named feature files: features and variables of a part saved, read back and listed.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

// Writes every feature to a new file; confirm: the operator is asked before one is replaced.
[[nodiscard]] int WriteFeatureData(std::string_view name, bool confirm);

enum FeatureWriteMode {
  kWriteAllFeatures = 0,
  kAppendAllFeatures = 1,
  kOpenFeatureFile = 2,
  kOpenFeatureFileForAppending = 3,
  kWriteOneFeature = 4,  // text names it
  kCloseFeatureFile = 5
};
[[nodiscard]] int WriteFeatureDataWA(std::string_view name, int mode, const char* text);

// Reads files of every record version.
int ReadFeatureData(std::string_view file);                               // stores all
int ReadFeatureDataOne(std::string_view file, std::string_view feature);  // stores one
int ReadFeatureDataOnePeek(std::string_view file, std::string_view feature, FeatureRec& record);
// Lists time and name of the features (kind 0: of every kind) in a file; how many, or an error.
int ReadFeatureDataList(std::string_view file, std::string_view list_path, int32_t kind);

inline constexpr int kFeatureFileVersions[] = {17, 24, 37, 40};  // their kinds, today's first
// old: a record of that version's size.
void MapFeatureToCurrentVersion(int version, const void* old, FeatureRec& feature);

// Whether a merge by kind and name takes such a record; kind 0: of any kind.
bool is_merged(std::string_view name, int32_t id, int32_t kind);

// The features that ReadFeatureDataList would list, as far as their names are wanted.
[[nodiscard]] int read_features_by_name(std::string_view file, int32_t kind,
                                        const std::function<bool(std::string_view)>& wanted);

// For the file that WriteFeatureDataWA has opened. A new one that is abandoned replaces nothing.
[[nodiscard]] int add_all_to_feature_file();
void abandon_feature_file();

}  // namespace qt7
