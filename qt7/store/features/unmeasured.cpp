#include "qt7/store/features/unmeasured.h"

#include <map>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/store/features/feature_names.h"

namespace qt7 {
namespace {

struct {
  std::map<std::pair<Measurement, std::string>, int64_t> results;
  int64_t count = 0, refused = 0;
} missing;

}  // namespace

void note_unmeasured(Measurement kind, std::string_view name) {
  missing.results[{kind, std::string(name)}] = ++missing.count;
}

void note_measured(Measurement kind, std::string_view name) {
  if (!missing.results.empty()) missing.results.erase({kind, std::string(name)});
}

void forget_unmeasured() { missing.results.clear(); }

int64_t unmeasured(Measurement kind, std::string_view name) {
  if (missing.results.empty()) return 0;
  const auto number_of = [kind](std::string result) {
    const auto found = missing.results.find({kind, std::move(result)});
    return found == missing.results.end() ? 0 : found->second;
  };
  const int64_t number = number_of(std::string(name));
  const std::size_t index = name.find('[');
  if (number != 0 || index == name.npos || last_stored(name) > 0) return number;
  return number_of(std::string(name.substr(0, index)) + "[]");
}

int refuse_unmeasured(Measurement kind, std::string_view name) {
  const int64_t number = unmeasured(kind, name);
  if (number == 0) return kOk;
  missing.refused = number;
  set_explanation(kErrNotMeasured, std::string(name) + ' ' + GetError(kErrNotMeasured));
  return error_about(kErrNotMeasured, name);
}

int64_t refused_last() { return missing.refused; }

}  // namespace qt7
