#include "tc/error_table.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/leftovers.h"
#include "qt7/ipc/segments.h"

namespace qt7 {
namespace {

constexpr int kRotaryColumns = 6;

// Machines with errors along X that also change with Y.
bool has_extra_x(int type) {
  return type > kExplicitCounts && (type & kBridge) && (type & kHorizontal);
}

int linear_columns(int type) { return has_extra_x(type) ? 29 : 23; }

std::size_t values_in(const TableHead& head) {
  return static_cast<std::size_t>(linear_columns(head.type)) * head.samples +
         static_cast<std::size_t>(kRotaryColumns) * head.rotary_samples;
}

struct TableFile {
  TableHead head;
  std::vector<double> columns;
};

// The file is a sequence of doubles; whole numbers are checked, because sizes follow from them.
class Reader {
 public:
  explicit Reader(std::string_view bytes) : bytes_(bytes) {}
  bool read(double* values, std::size_t count) {
    if (bytes_.size() / sizeof(double) < count) return false;
    std::memcpy(values, bytes_.data(), count * sizeof(double));
    bytes_.remove_prefix(count * sizeof(double));
    return true;
  }
  template <typename Whole>
  bool read_whole(Whole& number, double lowest, double highest) {
    double value = 0;
    if (!read(&value, 1) || !(value >= lowest && value <= highest)) return false;
    number = static_cast<Whole>(value);
    return true;
  }

 private:
  std::string_view bytes_;
};

bool read_table(std::string_view bytes, TableFile& table) {
  Reader reader(bytes);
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
  table.columns.resize(values_in(head));
  if (!reader.read(table.columns.data(), table.columns.size())) return false;
  return explicit_counts || read_number();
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

int ErrorTable::loadcomp() {
  remove();
  if (!file_exists(kFile)) return 1;
  TableFile table;
  std::string bytes;
  if (read_file(kFile, bytes) != 0 || !read_table(bytes, table)) {
    printf("thermcomp: %s can't be read\n", kFile.data());
    return 1;
  }
  const std::size_t size = values_in(table.head) * sizeof(double);
  if (has_extra_x(table.head.type))
    printf("thermcomp: loadcomp using J4100, sdsize = %d\n", static_cast<int>(size));

  remove_ipc_objects(kErrorTableKeyFile);  // of a server that was killed; it may hold another table
  segment_ = MakeShm(sizeof(TableHead) + size, ipc_key(kErrorTableKeyFile));
  void* address = segment_ < 0 ? nullptr : ShmAttach(segment_);
  if (!address) {
    const int error = errno;
    perror("MakeShm");
    remove();
    return -error;
  }
  head_ = static_cast<TableHead*>(address);
  *head_ = table.head;
  std::copy(table.columns.begin(), table.columns.end(), reinterpret_cast<double*>(head_ + 1));
  return 0;
}

int ErrorTable::reloadcomp() {
  if (!head_) return loadcomp();
  if (!file_exists(kFile)) return 1;
  TableFile table;
  std::string bytes;
  if (read_file(kFile, bytes) != 0) return EACCES;
  if (!read_table(bytes, table)) return EIO;
  const TableHead& head = table.head;
  if (head.type != head_->type || head.samples != head_->samples ||
      head.rotary_samples != head_->rotary_samples)
    return -2;
  if (has_extra_x(head.type))
    printf("thermcomp: reloadcomp using J4100, sdsize = %d\n",
           static_cast<int>(values_in(head) * sizeof(double)));
  *head_ = head;
  std::copy(table.columns.begin(), table.columns.end(), reinterpret_cast<double*>(head_ + 1));
  return 0;
}

void ErrorTable::remove() {
  if (head_) ShmDetach(head_);
  if (segment_ >= 0) RemoveShm(segment_);
  head_ = nullptr;
  segment_ = -1;
}

void ErrorTable::compoffset(double offset[3]) const {
  for (int i = 0; i < 3; ++i) offset[i] = head_ ? head_->offset[i] : 0;
}

ErrorFunctions ErrorTable::at(const double position[4]) const {
  ErrorFunctions errors = {};
  if (!head_) return errors;
  const TableHead& head = *head_;
  const double* columns = reinterpret_cast<const double*>(head_ + 1);
  // Interpolates neighbouring columns into neighbouring functions.
  const auto fill = [&](double* functions, int column, int count, int axis) {
    const GridPlace place =
        do_difference(position[axis], head.start[axis], head.step[axis], head.samples);
    for (int i = 0; i < count; ++i)
      functions[i] = interp(columns + (column + i) * head.samples, place);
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
    const double* rotary = columns + linear_columns(head.type) * head.samples;
    const GridPlace place =
        do_difference(position[3], head.start[3], head.step[3], head.rotary_samples);
    for (int i = 0; i < kRotaryColumns; ++i)
      (&errors.drx)[i] = interp(rotary + i * head.rotary_samples, place);
  }
  return errors;
}

}  // namespace qt7
