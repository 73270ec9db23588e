// Who writes the hits of a scan into its programs.
#pragma once
#include <cstdint>

#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/store/records.h"

namespace qt7 {

class ScanRecorder {
 public:
  virtual ~ScanRecorder() = default;

  // A hit that leaves the buffer: 1 when no scan program is being recorded, 2 when it was taken.
  virtual int AppendScanPoint(const SetPoint& hit, int32_t code, bool new_line) = 0;
  // A hit of a running scan. targets: bit 0x10 the learned program, 0x40 the measured one.
  virtual int AppendMeasuredPoint(const SetPoint& hit, int32_t code, int targets) = 0;
  virtual int ScanBufferCommand(bool open) = 0;
  virtual bool ScanAssocWithDONE() = 0;
};
ScanRecorder& the_scan_recorder();  // defined in each program's wiring.cpp

}  // namespace qt7
