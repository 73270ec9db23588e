// What this run was to measure and hasn't, because an error led past it. Its name may still stand
// for a feature, for hits or a scan of the part before.
#pragma once
#include <cstdint>
#include <string_view>

namespace qt7 {

// kValues: of a feature, those that the same command has measured in an earlier turn.
enum class Measurement { kFeature, kValues, kStoredHits, kScan };

// BORE[] stands for all elements that no part has had yet.
void note_unmeasured(Measurement kind, std::string_view name);
void note_measured(Measurement kind, std::string_view name);
void forget_unmeasured();  // a run begins

// Another number each time that it isn't measured; 0: it has been, or nobody has tried.
int64_t unmeasured(Measurement kind, std::string_view name);
// kErrNotMeasured, with the name in its explanation, or 0.
[[nodiscard]] int refuse_unmeasured(Measurement kind, std::string_view name);
int64_t refused_last();  // the number of that one

}  // namespace qt7
