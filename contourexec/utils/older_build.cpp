// What makes contourconv_older of contourconv.
#include "qt7/foundation/build_traits.h"

namespace {

[[maybe_unused]] const qt7::BuildTraits& kOlder =
    qt7::build_traits = {.software_version = 5021, .keeps_carriage_return = true};

}  // namespace
