// The command section of the current program: one record per program line.
#pragma once
#include <cstdint>

#include "qt7/store/records.h"

namespace qt7 {

[[nodiscard]] int WriteCoRTL(const Co& co);   // at the current position
[[nodiscard]] int AppendCoRTL(Co& co);        // at the end; sets CommOffset
[[nodiscard]] int ModifyCoRTL(const Co& co);  // in place, at its CommOffset
[[nodiscard]] int ModifyCoPosRTL(const Co& co);

// The next record that isn't deleted. False at the end, and when the program is damaged:
// ReadErrorRTL tells them apart.
bool ReadCoRTL(Co& co);
int ReadErrorRTL();  // of the latest read: 0 or kErrRead
[[nodiscard]] int ReadCoPosRTL(Co& co, int64_t position, bool go_back);

class KeptPlace {  // of reading
 public:
  KeptPlace();
  ~KeptPlace();
  KeptPlace(const KeptPlace&) = delete;

 private:
  int lines_;
  int64_t position_ = 0;
  bool known_;
};

int RewindCoRTL(int64_t& old_position);
int SetCoToLineNoRTL(int line, Co& co);
int SkipCoRTL(Co& co, int count);
int FindNextCoRTL(Co& co, int32_t code);
[[nodiscard]] int TruncCoRTL(int64_t& position);  // gives the new end
int AdjustLineNumbersRTL();
// After a run or a cut: the next learned command follows the last one, also by its number.
[[nodiscard]] int count_lines();

}  // namespace qt7
