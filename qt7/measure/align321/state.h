// The 3-2-1 alignment that runs, and what the rest of the system asks about it.
#pragma once
#include <string>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7 {

inline constexpr char kClearanceName[] = "A321CLRPT";

struct Running321 {
  enum PrintMode { kNeverPrinted = 0, kPrintedEachPass = 2 };  // any other: at the end

  std::string alignment_file;
  bool starts_by_itself = false;  // else the first pass is measured by hand
  bool iterates = false;
  int print_mode = kNeverPrinted;
  int device = 1;
  Vec3 clearance;  // machine coordinates; the level plane looks towards it
  int passes = 0;  // alignments computed so far
  bool converged = false;
  AlignRec before;              // the part alignment before the first of them
  int64_t align_position = -1;  // of A321/ALIGN, where each further pass begins
  std::string title;            // of the status, with a line for each pass
};
extern Running321 Misc321;
inline void FreeMisc321() { Misc321 = {}; }

bool Is321Active();
bool ForceDccIn321();

// A learned A321/ALIGN runs from where the generated program has it.
int GetExecAddr(Co& co);
std::string Text321InLearn();  // what is told before that run

}  // namespace qt7
