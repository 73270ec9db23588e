// How often the busiest functions ran during one request: a line each in the log at its end.
#pragma once

namespace qt7 {

enum ProfiledCall {
  kProfileGetElementName,
  kProfileGetExtension,
  kProfileFixSubArg,
  kProfileFixArrayFeatureName,
  kProfileFindFeature,
  kProfiledCalls
};

extern int DbgProfile[kProfiledCalls];

void clear_profile();
void trace_profile();

}  // namespace qt7
