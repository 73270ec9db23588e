// Features are reported as soon as they are stored, on the devices that a program chose for that.
#pragma once

#include "qt7/store/records.h"

namespace qt7 {

int auto_report(const FeatureRec& feature);

}  // namespace qt7
