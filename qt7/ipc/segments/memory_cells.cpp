#include "qt7/ipc/segments/memory_cells.h"

#include <chrono>
#include <cstdio>
#include <thread>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/ipc/processes/system_sleep.h"
#include "qt7/ipc/segments/segments.h"

namespace qt7 {
namespace {

struct BankLimits {
  int cells, set_operations, test_operations, largest_value;
};
constexpr BankLimits kBanks[] = {{kBitCells, 4, 2, 1}, {kByteCells, 4, 9, 255}};

InstanceArea<XprocArea> area;

void trace_call(const char* format, auto... values) {
  if (debuglevel & trace::kXproc) printf(format, values...);
}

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

XprocArea* memory_cells() { return area.get(); }

void use_memory_cells(XprocArea* cells) { area.use(cells); }

int InitXPROC(int segment, int semaphores) {
  if (!area.attach(segment)) return kErrCellLock;
  area->semaphore = semaphores;
  return ResetXPROC();
}

int GetAttachedXPROC(int segment) { return area.attach(segment) ? 0 : kErrCellLock; }

void RemoveXproc() { area.detach(); }

int RemoveXPROC() { return area.remove(); }

int ResetXPROC() {
  return area.locked(kErrCellLock, [](XprocArea& cells) {
    cells = {.semaphore = cells.semaphore, .bits = {}, .bytes = {}};
    return 0;
  });
}

void XprocSet(int operation, int value, int& cell) {
  trace_call(" SET - oper = %d; result = %d; value = %d;", operation, cell, value);
  cell = changed(operation, cell, value);
  trace_call(" RESULT = %d\n", cell);
}

void XprocTest(int operation, int value, int& cell) {
  trace_call(" TEST - oper = %d; result = %d; value = %d;", operation, cell, value);
  cell = holds(operation, cell, value);
  trace_call(" RESULT = %d\n", cell);
}

int XprocAction(int bank, int function, int cell, int operation, int value, int seconds,
                int& result) {
  trace_call(
      "ENTER XPROC - dtype = %d; ftype = %d; index = %d; oper = %d; value = %d; delay = %d\n", bank,
      function, cell, operation, value, seconds);
  if (bank != kBitBank && bank != kByteBank) return kErrCellBank;
  if (function < kSetCell || function > kWaitForCell) return kErrCellFunction;
  const BankLimits& limits = kBanks[bank];
  if (function != kReadCell) {
    const int operations = function == kSetCell ? limits.set_operations : limits.test_operations;
    if (operation < 0 || operation >= operations) return kErrCellOperation;
    if (value < 0 || value > limits.largest_value) return kErrCellValue;
  }
  if (cell < 0 || cell >= limits.cells) return kErrSubscript;

  for (;;) {
    SegmentLock lock(area.set());
    if (!lock.held()) return kErrCellLock;
    int32_t& stored = bank == kBitBank ? area->bits[cell] : area->bytes[cell];
    result = stored;
    if (function == kSetCell) {
      XprocSet(operation, value, result);
      stored = result;
    }
    if (function == kTestCell || function == kWaitForCell) XprocTest(operation, value, result);
    if (!lock.release()) return kErrCellLock;
    if (function != kWaitForCell || result) {
      trace_call("EXIT XPROC - result = %d\n", result);
      return 0;
    }
    // Without the lock, so that others can set the cell.
    if (const int stop = SystemSleep("MEMORY/WAIT", seconds, false)) return stop;
    if (seconds <= 0) std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
}

}  // namespace qt7
