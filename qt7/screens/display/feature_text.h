// A few lines about the item that a selection list stands on: a feature with its values, a file
// with its date, a tip, an alignment, an open file or a text variable.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

// Of the argument before the one whose list is shown: the file that the listed records are in.
extern std::string PrecArgument;

// who: of the calling screen; one that begins with "I" gets short lines. Empty for lists whose
// items have nothing more to say than their name.
std::string ExpandFeatureInfo(std::string_view who, int list_kind, std::string_view item);
// Of a feature that was recognised: always ten line ends, so that the values keep their places.
std::string recognised_feature_text(const FeatureRec& feature);

}  // namespace qt7
