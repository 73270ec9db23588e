#include "tc/error_table.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/messages/thermcomp_message.h"
#include "qt7/ipc/processes/leftovers.h"
#include "qt7/ipc/segments/segments.h"

namespace qt7 {
namespace {

constexpr int kOtherTable = -2;

}  // namespace

int ErrorTable::loadcomp() {
  remove();
  if (!file_exists(kFile)) return kNoTable;
  TableFile table;
  std::string bytes;
  if (read_file(kFile, bytes) != 0 || !read_table(doubles_in(bytes), table)) {
    printf("thermcomp: %s can't be read\n", kFile.data());
    return kTableUnusable;
  }
  const std::size_t size = table.columns.size() * sizeof(double);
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
  shared_ = static_cast<TableHead*>(address);
  store(table);
  return 0;
}

int ErrorTable::reloadcomp() {
  if (!file_exists(kFile)) return kNoTable;
  if (!head_) return kOtherTable;
  TableFile table;
  std::string bytes;
  if (read_file(kFile, bytes) != 0) return EACCES;
  if (!read_table(doubles_in(bytes), table)) return EIO;
  const TableHead& head = table.head;
  if (head.type != head_->type || head.samples != head_->samples ||
      head.rotary_samples != head_->rotary_samples)
    return kOtherTable;
  if (has_extra_x(head.type))
    printf("thermcomp: reloadcomp using J4100, sdsize = %d\n",
           static_cast<int>(table.columns.size() * sizeof(double)));
  store(table);
  return 0;
}

void ErrorTable::remove() {
  if (shared_) ShmDetach(shared_);
  if (segment_ >= 0) RemoveShm(segment_);
  head_ = shared_ = nullptr;
  segment_ = -1;
}

void ErrorTable::store(const TableFile& table) {
  double* columns = reinterpret_cast<double*>(shared_ + 1);
  *shared_ = table.head;
  std::copy(table.columns.begin(), table.columns.end(), columns);
  head_ = shared_;
  columns_ = columns;
}

}  // namespace qt7
