#include "qt7/plot/form/form_data.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/plot/language/line_text.h"
#include "qt7/store/features/feature_files.h"

namespace qt7::plot {
namespace {

constexpr int kLastShortVersion = 3, kTodaysFeatureVersion = 6;
constexpr std::size_t kShortFeatureSize = 288;
constexpr double kNoReach = 1e-6, kReachOfNothing = 0.1;

bool take(std::string_view& bytes, void* record, std::size_t size) {
  if (bytes.size() < size) return false;
  std::memcpy(record, bytes.data(), size);
  bytes.remove_prefix(size);
  return true;
}

bool are_numbers(const auto& values) { return std::ranges::all_of(values, can_hold); }

bool take_feature(std::string_view& bytes, int version, FeatureRec& feature) {
  const bool is_short = version <= kLastShortVersion;
  char record[sizeof(FeatureRec)] = {};
  if (!take(bytes, record, is_short ? kShortFeatureSize : sizeof record)) return false;
  MapFeatureToCurrentVersion(is_short ? version : kTodaysFeatureVersion, record, feature);
  return are_numbers(feature.xyz) && are_numbers(feature.scn) && can_hold(feature.sdev) &&
         can_hold(feature.form);
}

bool take_point(std::string_view& bytes, std::size_t record_size, Triple& point) {
  SetPoint record;
  if (!take(bytes, &record, record_size)) return false;
  std::ranges::copy(record.xyz, point.begin());
  return are_numbers(point);
}

}  // namespace

int read_form_data(std::string_view path, FormData& data) {
  std::string content;
  if (const int error = read_file(path, content)) return error;
  std::string_view bytes = content;
  FileHead head;
  int32_t count = 0;
  if (!take(bytes, &head, sizeof head) || !take_feature(bytes, head.version, data.userfeat) ||
      !take_feature(bytes, head.version, data.curfeat) ||
      !take_point(bytes, sizeof(Triple), data.pmax) ||
      !take_point(bytes, sizeof(Triple), data.pmin) || !take(bytes, &count, sizeof count) ||
      count < 1 || count > kMaxHits)
    return kErrRead;
  data.time = static_cast<uint32_t>(head.time);
  data.points.resize(count);
  for (Triple& point : data.points)
    if (!take_point(bytes, sizeof(SetPoint), point)) return kErrRead;
  return kOk;
}

Deviations::Deviations(std::vector<double> deviations, double form_tolerance)
    : of_point(std::move(deviations)),
      imin(std::ranges::min_element(of_point) - of_point.begin()),
      imax(std::ranges::max_element(of_point) - of_point.begin()),
      min(of_point[imin]),
      max(of_point[imax]),
      mean(std::accumulate(of_point.begin(), of_point.end(), 0.0) / of_point.size()) {
  if (form_tolerance == 0) return;
  upper = (max + min + form_tolerance) / 2;
  lower = (max + min - form_tolerance) / 2;
}

bool Deviations::in_band(double deviation) const {
  return (upper == 0 || deviation < upper) && (lower == 0 || deviation > lower);
}

double Deviations::reach() const {
  const double largest = std::max({upper, max, std::abs(lower), std::abs(min)});
  return largest < kNoReach ? kReachOfNothing : largest;
}

std::vector<int> Deviations::histogram_bins() const {
  const int bins = of_point.size() > 19 ? 8 : 5;
  std::vector<double> lower_limits = {min};
  for (int n = 1; n < bins; ++n) lower_limits.push_back(lower_limits.back() + (max - min) / bins);
  std::vector<int> counts(bins);
  for (const double deviation : of_point)
    ++counts[std::ranges::upper_bound(lower_limits, deviation) - lower_limits.begin() - 1];
  return counts;
}

}  // namespace qt7::plot
