#include "qt7/foundation/trace_profile.h"

#include "qt7/foundation/log.h"

namespace qt7 {

int DbgProfile[kProfiledCalls];

namespace {
constexpr const char* DbgPN[kProfiledCalls] = {"GetElementName", "GetExtension", "FixSubArg",
                                               "FixArrayFeatureName", "FindFeature"};
}

void clear_profile() {
  for (int& count : DbgProfile) count = 0;
}

void trace_profile() {
  for (int i = 0; i < kProfiledCalls; ++i)
    lprintf(0x800000, "Profile %s: %d\n", DbgPN[i], DbgProfile[i]);
}

}  // namespace qt7
