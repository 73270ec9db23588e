#include "qt7/ipc/segments/memory_cells.h"

#include <gtest/gtest.h>

#include "tests/support/fakes.h"

namespace qt7 {
namespace {

TEST(MemoryCells, SetReadTestAndWait) {
  use_memory_cells(nullptr);
  const struct {
    int bank, function, cell, operation, value, expected, error;
  } steps[] = {{kBitBank, kSetCell, 5, 3, 1, 1, 0},
               {kBitBank, kSetCell, 5, 3, 1, 0, 0},
               {kByteBank, kSetCell, 127, 0, 0xff, 0xff, 0},
               {kByteBank, kTestCell, 127, 6, 0x81, 1, 0},
               {kByteBank, kSetCell, 127, 1, 0x80, 0x80, 0},
               {kByteBank, kTestCell, 127, 6, 0x81, 0, 0},
               {kByteBank, kTestCell, 127, 8, 0x7f, 1, 0},
               {kByteBank, kReadCell, 127, 99, -1, 0x80, 0},
               {kBitBank, kSetCell, 0, 0, 2, 0, -223},
               {kByteBank, kReadCell, 128, 0, 0, 0, -224},
               {kBitBank, kTestCell, 0, 2, 0, 0, -222},
               {2, kReadCell, 0, 0, 0, 0, -220},
               {kBitBank, 4, 0, 0, 0, 0, -221}};
  for (const auto& s : steps) {
    int result = 0;
    EXPECT_EQ(XprocAction(s.bank, s.function, s.cell, s.operation, s.value, 0, result), s.error);
    EXPECT_EQ(result, s.expected);
  }
  // Somebody else sets the awaited cell; the operator ends a wait.
  int looks = 0, result = 0;
  fakes().CheckForAction = [&](const char*) {
    memory_cells()->bits[9] = ++looks == 3;
    return looks > 5 ? -197 : 0;
  };
  EXPECT_EQ(XprocAction(kBitBank, kWaitForCell, 9, 0, 1, 0, result), 0);
  EXPECT_EQ(looks, 3);
  EXPECT_EQ(XprocAction(kByteBank, kWaitForCell, 9, 0, 1, 0, result), -197);
  fakes() = {};
}

}  // namespace
}  // namespace qt7
