#include "tc/error_grid.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace qt7 {
namespace {

constexpr int kRotaryColumns = 6;

std::size_t linear_columns(bool extra_x) { return extra_x ? 29 : 23; }

// Whole numbers are checked, because sizes follow from them.
class Reader {
 public:
  explicit Reader(std::span<const double> values) : values_(values) {}
  bool read(double* values, std::size_t count) {
    if (values_.size() < count) return false;
    std::copy_n(values_.begin(), count, values);
    values_ = values_.subspan(count);
    return std::all_of(values, values + count, [](double value) { return std::isfinite(value); });
  }
  template <typename Whole>
  bool read_whole(Whole& number, double lowest, double highest) {
    double value = 0;
    if (!read(&value, 1) || value < lowest || value > highest) return false;
    number = static_cast<Whole>(value);
    return true;
  }

 private:
  std::span<const double> values_;
};

bool steps_divide(const TableHead& head) {
  const int axes = (head.type & kRotary) && head.rotary_samples >= 2 ? 4 : 3;
  return std::all_of(head.step, head.step + axes, [](double step) { return std::isnormal(step); });
}

// Where a value lies between two samples.
struct GridPlace {
  std::size_t index;
  double fraction;
};

GridPlace do_difference(double value, double start, double step, int samples) {
  double place = (value - start) / step;
  if (!(place >= 0)) place = 0.00001;
  if (place >= samples - 1) place = samples - 2;
  const double whole = std::floor(place);
  return {static_cast<std::size_t>(whole), place - whole};
}

double interp(const double* column, GridPlace place) {
  const double* v = column + place.index;
  const double value = v[0] + (v[1] - v[0]) * place.fraction;
  return std::fabs(value) < 1e-15 ? 0 : value;
}

}  // namespace

bool has_extra_x(int type) {
  return type > kExplicitCounts && (type & kBridge) && (type & kHorizontal);
}

std::vector<double> doubles_in(std::string_view bytes) {
  std::vector<double> values(bytes.size() / sizeof(double));
  if (!values.empty()) std::memcpy(values.data(), bytes.data(), values.size() * sizeof(double));
  return values;
}

bool read_table(std::span<const double> values, TableFile& table, bool (*with_extra_x)(int)) {
  Reader reader(values);
  TableHead& head = table.head;
  if (!reader.read_whole(head.type, 0, 32767)) return false;
  const bool explicit_counts = head.type >= kExplicitCounts;
  head.samples = 50;
  if (explicit_counts && !(reader.read_whole(head.samples, 2, 32767) &&
                           reader.read_whole(head.rotary_samples, 0, 32767)))
    return false;
  const std::size_t axes = explicit_counts ? 4 : 3;
  const auto read_number = [&] {
    return reader.read_whole(head.number, -2147483648., 2147483647.);
  };
  if (!reader.read(head.start, axes) || !reader.read(head.step, axes)) return false;
  if (explicit_counts && !read_number()) return false;
  if (!reader.read(head.offset, 3)) return false;
  table.columns.resize(linear_columns(with_extra_x(head.type)) * head.samples +
                       kRotaryColumns * head.rotary_samples);
  if (!reader.read(table.columns.data(), table.columns.size())) return false;
  return (explicit_counts || read_number()) && steps_divide(head);
}

void ErrorGrid::compoffset(double offset[3]) const {
  for (int i = 0; i < 3; ++i) offset[i] = head_ ? head_->offset[i] : 0;
}

ErrorFunctions ErrorGrid::at(const double position[4]) const {
  ErrorFunctions errors = {};
  if (!head_) return errors;
  const TableHead& head = *head_;
  // Interpolates neighbouring columns into neighbouring functions.
  const auto fill = [&](double* functions, int column, int count, int axis) {
    const GridPlace place =
        do_difference(position[axis], head.start[axis], head.step[axis], head.samples);
    for (int i = 0; i < count; ++i)
      functions[i] = interp(columns_ + (column + i) * head.samples, place);
  };
  fill(&errors.dxx, 0, 6, 0);
  fill(&errors.dyy, 6, 6, 1);
  fill(&errors.dzz, 12, 6, 2);
  if (head.type & kHorizontal)
    fill(&errors.dzx_y, 18, 5, 2);
  else if (head.type & kBridge)
    fill(&errors.dyx_x, 18, 5, 1);
  if (has_extra_x(head.type)) fill(&errors.dxx_y, 23, 6, 0);
  if ((head.type & kRotary) && head.rotary_samples >= 2) {
    const double* rotary = columns_ + linear_columns(has_extra_x(head.type)) * head.samples;
    const GridPlace place =
        do_difference(position[3], head.start[3], head.step[3], head.rotary_samples);
    for (int i = 0; i < kRotaryColumns; ++i)
      (&errors.drx)[i] = interp(rotary + i * head.rotary_samples, place);
  }
  return errors;
}

}  // namespace qt7
