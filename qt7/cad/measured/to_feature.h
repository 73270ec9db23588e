// A feature of the model as an ordinary feature record.
#pragma once
#include "qt7/cad/model/records.h"

namespace qt7::cad {

// In stored coordinates; a text becomes a text variable. 0, an error of FindCadFeature, or
// kErrBadRequest for a kind that no feature has.
[[nodiscard]] int CadToFeat(FeatureRec& feature, std::string_view name, std::string_view cad_name,
                            int32_t need);

}  // namespace qt7::cad
