// Cells through which part programs signal each other and outside programs.
#pragma once
#include <cstddef>
#include <cstdint>

namespace qt7 {

inline constexpr int kBitCells = 256;
inline constexpr int kByteCells = 128;

struct XprocArea {
  int32_t semaphore;  // guards every access to a shared area
  int32_t bits[kBitCells];
  int32_t bytes[kByteCells];
};
static_assert(sizeof(XprocArea) == 1540 && offsetof(XprocArea, bytes) == 1028);

// The area in use: that of the instance once a program has attached, before that a private one.
XprocArea* memory_cells();
void use_memory_cells(XprocArea* area);  // null: back to the private one

int InitXPROC(int segment, int semaphores);  // attaches and clears them
int GetAttachedXPROC(int segment);           // attaches them as they are
void RemoveXproc();                          // detaches
int RemoveXPROC();                           // for the creator: removes the segment

int ResetXPROC();  // all cells 0

enum CellBank { kBitBank, kByteBank };
enum CellFunction { kSetCell, kReadCell, kTestCell, kWaitForCell };
// operation, to set: 0 assign, 1 and, 2 or, 3 exclusive or; to test: 0 equal, 1 not equal,
// 2 greater, 3 less, 4 at least, 5 at most, 6 all bits, 7 any bit, 8 no bit of the value.
// result is the cell (set, read) or whether the test holds. seconds: between the looks of a wait.
void XprocSet(int operation, int value, int& cell);
void XprocTest(int operation, int value, int& cell);  // the cell becomes 1 or 0
int XprocAction(int bank, int function, int cell, int operation, int value, int seconds,
                int& result);

}  // namespace qt7
