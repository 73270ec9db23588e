// Runs a reader where its input can do no harm. It has a small tree of its own in memory; all else
// is read-only, only the named programs can be started, and it sees no other process, no queue, no
// device and no network. Needs user namespaces.
#pragma once
#include <functional>
#include <string>
#include <vector>

namespace qt7::fuzz {

struct Outcome {
  enum Kind { kTaken, kRefused, kLoop, kCrash, kHang, kRunaway } kind;
  std::string report;  // what the last piece of work has printed
};

// In the cage, before each piece of work: it hangs when it needs more processor time than this, or
// sleeps as long. One that may do so is ended without a report.
void begin_piece(bool may_run_for_ever);

// The work's result is the exit status.
Outcome run_caged(const std::function<int()>& work, const std::vector<std::string>& programs);

// Zeroed memory that stays common to the processes inside and outside.
void* shared_memory(std::size_t size);

}  // namespace qt7::fuzz
