// The link to the statistics package: the STATISTICS commands, and the results that reports feed.
#pragma once
#include <cstddef>
#include <cstdint>

#include "qt7/foundation/fixed_text.h"
#include "qt7/interpreter/roles/statistics.h"

namespace qt7 {

void register_statistics_handlers();

class StatisticsLink : public Statistics {
 public:
  void ResetStat() override;
  bool SFileEnabled() override;
  int TS_axes(std::string_view feature, char axis, const double values[4]) override;
  int64_t reported() override;
  void values_come_again(int64_t since) override;
};

// The data area of requests to the package, and of its answers.
struct StatisticsRequest {
  enum Kind : int32_t { kUpdate = 2, kFeedback, kMacro, kException, kValues, kChart = 10 };
  int32_t kind = 0;
  int32_t number = 0;  // in an answer: its status, or the feedback value
  double limits[2] = {};
  struct Names {
    FixedText<15> part;
    FixedText<25> feature;
    char axis = 0;
    char unused[3] = {};
    int32_t unit = 0;
    int32_t unused2[2] = {};
  } names;  // or the path of a file
  int32_t device = 0;
};
inline constexpr std::size_t kStatisticsPathAt = 24, kStatisticsPathRoom = 56;
static_assert(offsetof(StatisticsRequest, names) == kStatisticsPathAt &&
              offsetof(StatisticsRequest::Names, unit) == 44 &&
              offsetof(StatisticsRequest, device) == 80);

}  // namespace qt7
