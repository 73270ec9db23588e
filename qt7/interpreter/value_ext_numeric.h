// Numbers of a feature or variable by name: CIR1.X, CIR1.D, LOOP1.STOP.
#pragma once
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

void InitExtensionsNumeric();  // names of the extensions in the operator's language

// Value index of an extension for a record of this kind: 0, -224 (subscript), -30 (none such) or
// -166 (a text value).
int MapExtToIndex(std::string_view extension, const FeatureRec& feature, int& index);
int GetExtValue(double& value, const FeatureRec& feature, std::string_view extension);
int PutExtValue(double value, FeatureRec& feature, std::string_view extension);
int GetFeatAxisValue(int index, FeatureRec feature, double& value);
int PutFeatAxisValue(int index, FeatureRec& feature, double value);
int GetConversion(int index);  // UnitKind of a value index

}  // namespace qt7
