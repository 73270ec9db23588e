// Numbers of a feature or variable by name: CIR1.X, CIR1.D, LOOP1.STOP.
#pragma once
#include <string>
#include <string_view>
#include <utility>

#include "qt7/store/records.h"

namespace qt7 {

// NAME and EXT of NAME.EXT.
inline std::pair<std::string_view, std::string_view> split_name(std::string_view text) {
  const std::size_t point = text.find('.');
  if (point == std::string_view::npos) return {text, {}};
  return {text.substr(0, point), text.substr(point + 1)};
}

void InitExtensionsNumeric();  // names of the extensions in the operator's language

// Value index of an extension for a record of this kind: 0, -224 (subscript), -30 (none such) or
// -166 (a text value).
int MapExtToIndex(std::string_view extension, const FeatureRec& feature, int& index);

// Values are in part coordinates and the operator's units, the records in the system's.
int GetExtValue(double& value, const FeatureRec& feature, std::string_view extension);
int PutExtValue(double value, FeatureRec& feature, std::string_view extension);
int GetFeatAxisValue(int index, FeatureRec feature, double& value);
int PutFeatAxisValue(int index, FeatureRec& feature, double value);

// By row of the table of extensions, for records whose kind has that row.
int MapAXIS_ToIndex(int row, int32_t kind, int& index);
int PutNumericAXIS_(int32_t kind, int row, double value, FeatureRec& feature);
int GetConversion(int index);  // UnitKind of a value index
std::string GetStd3Extensions();

int getindex(std::string_view text, char character);  // -1: not there
bool ThereIsForm(int32_t id);
bool ScanSimilarIds(int32_t kind, int32_t id);
// Which of the 18 report axes XYZUVLMNIJKRDAFSTP a record of this kind prints.
void GetPPVAxes(int32_t id, bool (&axes)[18]);

// Records from the files of the statistics link: lines of a name and a number.
int PutStatValues(std::string_view path, FeatureRec& feature);
int PutStatException(std::string_view path, const FeatureRec& feature);

// Appends all values of a record to a listing.
void DumpNumericExt(const FeatureRec& feature, std::string& text, int& lines, int& items);

}  // namespace qt7
