#include "qt7/ipc/memory_cells.h"

#include <sys/sem.h>

#include <cerrno>
#include <cstring>

#include "qt7/ipc/system_sleep.h"

namespace qt7 {
namespace {

constexpr int kErrBank = -220, kErrFunction = -221, kErrOperation = -222, kErrValue = -223,
              kErrCell = -224, kErrLock = -226;

struct BankLimits {
  int cells, set_operations, test_operations, largest_value;
};
constexpr BankLimits kBanks[] = {{kBitCells, 4, 2, 1}, {kByteCells, 4, 9, 255}};

XprocArea private_area;
XprocArea* area_in_use = &private_area;

bool change_lock(short by) {
  if (area_in_use == &private_area) return true;
  sembuf change = {0, by, SEM_UNDO};
  int result;
  do result = semop(area_in_use->semaphore, &change, 1);
  while (result != 0 && errno == EINTR);
  return result == 0;
}

class Lock {
 public:
  Lock() : held_(change_lock(-1)) {}
  ~Lock() {
    if (held_) change_lock(1);
  }
  Lock(const Lock&) = delete;
  bool held() const { return held_; }
  bool release() {
    if (held_ && !change_lock(1)) return false;
    held_ = false;
    return true;
  }

 private:
  bool held_;
};

int changed(int operation, int cell, int value) {
  switch (operation) {
    case 1:
      return cell & value;
    case 2:
      return cell | value;
    case 3:
      return cell ^ value;
    default:
      return value;
  }
}

bool holds(int test, int cell, int value) {
  switch (test) {
    case 0:
      return cell == value;
    case 1:
      return cell != value;
    case 2:
      return cell > value;
    case 3:
      return cell < value;
    case 4:
      return cell >= value;
    case 5:
      return cell <= value;
    case 6:
      return (cell & value) == value;
    case 7:
      return (cell & value) != 0;
    default:
      return (cell & value) == 0;
  }
}

}  // namespace

XprocArea* memory_cells() { return area_in_use; }

void use_memory_cells(XprocArea* area) {
  private_area = {};
  area_in_use = area ? area : &private_area;
}

int ResetXPROC() {
  Lock lock;
  if (!lock.held()) return kErrLock;
  const int semaphore = area_in_use->semaphore;
  std::memset(area_in_use, 0, sizeof *area_in_use);
  area_in_use->semaphore = semaphore;
  return lock.release() ? 0 : kErrLock;
}

int XprocAction(int bank, int function, int cell, int operation, int value, int seconds,
                int& result) {
  if (bank != kBitBank && bank != kByteBank) return kErrBank;
  if (function < kSetCell || function > kWaitForCell) return kErrFunction;
  const BankLimits& limits = kBanks[bank];
  if (function != kReadCell) {
    const int operations = function == kSetCell ? limits.set_operations : limits.test_operations;
    if (operation < 0 || operation >= operations) return kErrOperation;
    if (value < 0 || value > limits.largest_value) return kErrValue;
  }
  if (cell < 0 || cell >= limits.cells) return kErrCell;

  for (;;) {
    Lock lock;
    if (!lock.held()) return kErrLock;
    int32_t& stored = bank == kBitBank ? area_in_use->bits[cell] : area_in_use->bytes[cell];
    result = stored;
    if (function == kSetCell) result = stored = changed(operation, stored, value);
    if (function == kTestCell || function == kWaitForCell) result = holds(operation, stored, value);
    if (!lock.release()) return kErrLock;
    if (function != kWaitForCell || result) return 0;
    if (const int stop = SystemSleep("MEMORY/WAIT", seconds, false)) return stop;
  }
}

}  // namespace qt7
