// Probe hits kept in files: saved buffers, streams of more hits than the buffer holds, and the
// buffer file of many features.
#pragma once
#include <string_view>

#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

enum HitOutput { kNoHitOutput = 0, kHitFileOutput = 1, kScanOutput = 2 };
HitOutput SetPType();
extern int PointsInFile;     // hits written to the open file
extern int PointsRequested;  // hits that the current feature has or expects, at most kMaxHits

// question: text number of the question asked before a file is replaced, 0 for none.
int OpenSetPoint(std::string_view name, int question, int kind);
[[nodiscard]] int CloseSetPoint();
void DropSetPoint();  // gives up what was begun: a file of that name stays as it was
[[nodiscard]] int Flush1SetPoint(const SetPoint& hit);
[[nodiscard]] int FlushNSetPoint(int& taken, int count);
[[nodiscard]] int WriteNSetPoint(int further_hits);

[[nodiscard]] int WriteSetPoint(std::string_view name, int question);
// first counts from 1; count 0 or less: to the end of the file.
int ReadSetPoint(std::string_view name, int first, int count, bool datum);
// Point features NAME[i] from saved hits; first_index 0: after those that exist.
int ArrayFromSetPoint(std::string_view name, int first, int count, Co& creator, int first_index,
                      bool line, bool compensate);
int BufferPoints(std::string_view name, int first, int count);

// Hits of every completed feature: in one file, or without a name in a file per feature.
int StartMultBuffer(std::string_view name);
[[nodiscard]] int DoMultBuffer();
[[nodiscard]] int CloseMultBuffer();
bool mult_buffer_active();

// Ends every output; for a new program and for tests.
void reset_set_points();

}  // namespace qt7
