// What the reserved variables' entries are called and what the store itself binds them to: the
// status segment and the names of part and files. Other owners bind theirs through bind_reserved.
#include <algorithm>
#include <span>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/variables/reserved_table.h"

namespace qt7 {

namespace {

// Extension numbers of the entries, group after group. The numbers of one group differ, and what an
// extension means (a length, a component of a position) is the same in all of them.
constexpr std::array<int16_t, kReservedValues> kExtensions = {
    // run counters: reported, in and out of tolerance, limit, start of the counted period
    20, 21, 22, 12, 23, 24,
    // loop: start, end, increment, counter, continue, exit
    25, 14, 26, 13, 27, 28, 12, 74, 75,
    // probe: name, file, offset, shaft direction, radius, diameter, taper, wrist, kinds
    29, 57, 3, 4, 5, 6, 7, 8, 15, 9, 16, 10, 11, 58, 59, 60, 61,
    // reference sphere, shaft, apex
    63, 64, 65, 66, 67, 68, 88, 89, 90, 91, 92, 93, 94,
    // how well it was qualified, and the switches
    39, 40, 62, 80, 81, 19, 72, 82, 73, 76,
    // qualification set-up
    3, 4, 5, 16, 42,
    // report axes of the tolerance record and of the results
    3, 4, 5, 34, 35, 36, 37, 38, 31, 32, 33, 15, 16, 17, 39, 40, 41, 85,  //
    3, 4, 5, 34, 35, 36, 37, 38, 31, 32, 33, 15, 16, 17, 39, 40, 41, 85,  //
    3, 4, 5, 34, 35, 36, 37, 38, 31, 32, 33, 15, 16, 17, 39, 40, 41, 85,  //
    3, 4, 5, 34, 35, 36, 37, 38, 31, 32, 33, 15, 16, 17, 39, 40, 41, 85,  //
    3, 4, 5, 34, 35, 36, 37, 38, 31, 32, 33, 15, 16, 17, 39, 40, 41, 85,  //
    3, 4, 5, 34, 35, 36, 37, 38, 31, 32, 33, 15, 16, 17, 39, 40, 41, 85, 29, 42, 43,
    // set-up
    46, 47, 48, 49, 50, 51, 52, 53,
    // part: name, path, inches, measuring system, default part
    29, 54, 55, 56, 84,
    // alignment: name, file, time, axes, state, origin
    29, 57, 24, 30, 18, 3, 4, 5,
    // contour: input, output, scan file
    44, 45, 69,
    // tool: name, kind, number, last number, port, path, file
    29, 60, 70, 71, 83, 54, 57,
    // rotary table: name, angle, state, centre, axis
    29, 87, 18, 3, 4, 5, 6, 7, 8,
    // system
    24, 77, 78, 79, 95, 96, 97, 98, 132,
    // shaft: direction, radius, diameter, overhang
    6, 7, 8, 15, 16, 68,
    // statistics link
    86,
    // plot settings
    99, 100, 101, 102, 103, 104, 105, 106, 107, 108, 109, 110, 111, 112, 113, 114, 115, 116, 117,
    118, 119, 120, 121, 122, 123, 124, 125, 126, 127, 128, 129, 130, 131, 133};

struct EntryRange {
  int16_t group, first, count;
};

// Entries that hold doubles; other unbound ones hold integers.
constexpr EntryRange kHeldDoubles[] = {
    {kRsvProbe, 8, 1}, {kRsvProbe, 10, 1}, {kRsvSetup, 0, 3}, {kRsvSetup, 5, 2}, {kRsvShaft, 3, 2}};

struct Alias {
  int16_t group, index, shown;  // the entry that it shows
};
constexpr Alias kAliases[] = {{kRsvStatus, 3, 2}, {kRsvLoop, 1, 0},  {kRsvLoop, 3, 2},
                              {kRsvLoop, 6, 5},   {kRsvProbe, 9, 8}, {kRsvProbe, 11, 10}};

std::array<ReservedEntry, kReservedValues> entries;

void bind(int group, int index, ReservedType type, const void* state) {
  if (ReservedEntry* entry = reserved_entry(group, index)) {
    entry->type = type;
    entry->state = state;
  }
}

template <typename T>
void bind_row(int group, int first, std::span<const T> values) {
  for (std::size_t i = 0; i < values.size(); ++i)
    bind_reserved(group, first + static_cast<int>(i), &values[i]);
}

std::string tip_name() { return cv()->tip.data.rname.str(); }
std::string tip_file() { return cv()->tip.file_name.str(); }

void bind_status_segment() {
  const StatusSegment& status = *cv();
  const TipBlock& tip = status.tip;
  const TipRecord& data = tip.data;
  bind_reserved_text(kRsvProbe, 0, tip_name);
  bind_reserved_text(kRsvProbe, 1, tip_file);
  bind_row<double>(kRsvProbe, 2, data.xyz);
  bind_row<double>(kRsvProbe, 5, data.shaftvec);
  bind_reserved(kRsvProbe, 12, &data.angle);
  bind_row<double>(kRsvProbe, 13, data.wrist);
  bind_reserved(kRsvProbe, 15, &data.probetype);
  bind_reserved(kRsvProbe, 16, &data.wristtype);
  bind_reserved(kRsvProbe, 17, &tip.refsphdia);
  bind_row<double>(kRsvProbe, 18, tip.refsph);
  bind_reserved(kRsvProbe, 21, &data.shaftdiam);
  bind_reserved(kRsvProbe, 22, &data.shaftoverhang);
  bind_reserved(kRsvProbe, 23, &status.apex_angle);
  bind_row<double>(kRsvProbe, 24, status.apex_xyz);
  bind_row<double>(kRsvProbe, 27, status.apex_ijk);
  bind_reserved(kRsvProbe, 30, &data.formerr);
  bind_reserved(kRsvProbe, 31, &data.stddev);
  bind_reserved(kRsvProbe, 32, &data.npts);
  bind_reserved(kRsvProbe, 33, &data.minidx);
  bind_reserved(kRsvProbe, 34, &data.maxidx);
  bind_reserved(kRsvProbe, 35, &tip.comp);
  bind_reserved(kRsvProbe, 36, &tip.firstqual);
  bind_reserved(kRsvProbe, 37, &data.taper);
  bind_reserved(kRsvProbe, 38, &data.vectcomp);

  bind_row<double>(kRsvQsetup, 0, tip.refsph);
  bind_reserved(kRsvQsetup, 3, &tip.refsphdia);
  bind_reserved(kRsvQsetup, 4, &tip.firstqual);

  bind_reserved(kRsvAlign, 4, &status.part_alignment.state);
  bind_row<double>(kRsvAlign, 5, status.part_alignment.origin);

  const AlignRec& table = status.table_alignment;
  bind_reserved(kRsvTable, 1, &status.table_angle);
  bind_reserved(kRsvTable, 2, &table.state);
  bind_row<double>(kRsvTable, 3, table.origin);
  for (int i = 0; i < 3; ++i) bind_reserved(kRsvTable, 6 + i, &table.matrix[i][2]);

  bind_row<double>(kRsvShaft, 0, data.shaftvec);
  bind_reserved(kRsvShaft, 5, &data.shaftoverhang);
}

}  // namespace

ReservedEntry* reserved_entry(int group, int index) {
  if (group < 0 || group >= kReservedGroups || index < 0 || index >= kGroupSizes[group])
    return nullptr;
  int start = 0;
  for (int i = 0; i < group; ++i) start += kGroupSizes[i];
  ReservedEntry& entry = entries[start + index];
  entry.extension = kExtensions[start + index];
  return &entry;
}

void bind_reserved(int group, int index, const double* value) {
  bind(group, index, kDoublePointer, value);
}
void bind_reserved(int group, int index, const int32_t* value) {
  bind(group, index, kIntegerPointer, value);
}
void bind_reserved(int group, int index, const int16_t* value) {
  bind(group, index, kInt16Pointer, value);
}
void bind_reserved(int group, int index, const uint8_t* value) {
  bind(group, index, kInt8Pointer, value);
}
void bind_reserved(int group, int index, int32_t (*value)()) {
  bind(group, index, kIntegerPointer, nullptr);
  if (ReservedEntry* entry = reserved_entry(group, index)) entry->computed = value;
}
void bind_reserved_time(int group, int index, const int32_t* value) {
  bind(group, index, kTimePointer, value);
}
void bind_reserved_text(int group, int index, std::string (*text)()) {
  bind(group, index, kTextPointer, nullptr);
  if (ReservedEntry* entry = reserved_entry(group, index)) entry->text = text;
}

int UpdateRsvData() {
  for (ReservedEntry& entry : entries) {
    entry.number = 0;
    entry.integer = 0;
  }
  for (const EntryRange& range : kHeldDoubles)
    for (int i = 0; i < range.count; ++i) bind(range.group, range.first + i, kHeldDouble, nullptr);
  for (const Alias& alias : kAliases) {
    const ReservedEntry* shown = reserved_entry(alias.group, alias.shown);
    if (shown->type == kHeldDouble)
      bind_reserved(alias.group, alias.index, &shown->number);
    else
      bind_reserved(alias.group, alias.index, &shown->integer);
  }
  reserved_entry(kRsvStatus, 4)->integer = -1;
  bind(kRsvStatus, 5, kHeldTime, nullptr);
  reserved_entry(kRsvStatus, 5)->integer = time_now();
  bind(kRsvSystem, 0, kCurrentTime, nullptr);

  bind_status_segment();
  bind_reserved_text(kRsvPart, 0, current_part);
  bind_reserved_text(kRsvPart, 1, default_part_path);
  bind_reserved(kRsvPart, 2, &cv()->inch);
  bind_reserved(kRsvPart, 3, &Misc.msystem);
  bind_reserved_text(kRsvPart, 4, default_part);
  return 0;
}

}  // namespace qt7
