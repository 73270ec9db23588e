#include "qt7/store/program/labels.h"

#include <memory>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/store/program/label_index.h"
#include "qt7/store/program/program_file.h"
#include "qt7/store/program/program_section.h"
#include "qt7/store/roles/language.h"

namespace qt7 {
namespace {

constexpr std::string_view kDeletedLabel = "d";

// Calls with each record up to the end of the section and its offset; stops when told so.
template <typename Visitor>
void each_label(const FileData& program, Visitor visit) {
  LabelRTL some[64];
  int64_t offset = 0;
  for (;;) {
    const int64_t got = read_section(program, kLabelSection, offset, some, sizeof some);
    const int64_t count = got / static_cast<int64_t>(sizeof(LabelRTL));
    for (int64_t i = 0; i < count; ++i, offset += sizeof(LabelRTL))
      if (some[i].name.empty() || !visit(some[i], offset)) return;
    if (count < static_cast<int64_t>(std::size(some))) return;
  }
}

LabelIndex& index_of(FileData& program) {
  if (!program.labels) {
    program.labels = std::make_shared<LabelIndex>();
    each_label(program, [&](const LabelRTL& label, int64_t offset) {
      program.labels->places[label.name.str()].push_back({offset, label.CommandOffset});
      return true;
    });
  }
  return *program.labels;
}

// The place that a jump from the command position reaches; last tells which of the earlier ones.
const LabelPlace* find(std::string_view name, bool last) {
  FileData& program = current_program();
  const auto& places = index_of(program).places;
  const auto found = places.find(std::string(name));
  if (name.empty() || found == places.end()) return nullptr;
  const int64_t here = program.position[kCommandSection];
  for (const LabelPlace& place : found->second)
    if (place.command >= here) return &place;
  return last ? &found->second.back() : &found->second.front();
}

int mark_deleted(int64_t offset) {
  FileData& program = current_program();
  program.labels.reset();
  LabelRTL deleted;
  deleted.name = kDeletedLabel;
  return write_section(program, kLabelSection, offset, &deleted, sizeof deleted) ? kOk
                                                                                 : kErrLabelFile;
}

}  // namespace

int WriteLabelRTL(bool to_end, const LabelRTL& label) {
  FileData& program = current_program();
  if (in_library(program)) return kErrInLibrary;
  int64_t offset = 0;
  if (GetPosRTL(kLabelSection, to_end, offset) != kOk) return kErrLabelFile;
  const bool at_end = program.start[kLabelSection] + offset == section_end(program, kLabelSection);
  if (!write_section(program, kLabelSection, offset, &label, sizeof label)) return kErrLabelFile;
  program.position[kLabelSection] = offset + static_cast<int64_t>(sizeof label);
  if (program.labels && at_end && !label.name.empty())
    program.labels->places[label.name.str()].push_back({offset, label.CommandOffset});
  else
    program.labels.reset();
  return kOk;
}

bool is_program_label(std::string_view name) {
  const std::string label(name);
  for (int level = SubLevel; level >= 0; --level) {
    FileData& program = program_level(level);
    if (index_of(program).places.contains(label) || program.later_labels.contains(label))
      return true;
  }
  return false;
}

int FindLabelRTL(std::string_view name, int64_t& position) {
  const LabelPlace* place = find(name, false);
  if (!place) return error_about(kErrNoLabel, name);
  position = place->command;
  return kOk;
}

int DeleteLabelRTL(std::string_view name) {
  if (in_library(current_program())) return kOk;
  const LabelPlace* place = find(name, true);
  return place ? mark_deleted(place->record) : kErrNoLabel;
}

int forget_labels_from(int64_t command) {
  std::vector<int64_t> offsets;
  each_label(current_program(), [&](const LabelRTL& label, int64_t offset) {
    if (label.CommandOffset >= command && label.name != kDeletedLabel) offsets.push_back(offset);
    return true;
  });
  for (const int64_t offset : offsets)
    if (const int bad = mark_deleted(offset)) return bad;
  return kOk;
}

int BranchRTL(std::string_view name) {
  int64_t position = 0;
  const int loop = the_language().BranchLoop(name, position);
  if (loop != 0) return loop > 0 ? kOk : loop;
  if (const int bad = FindLabelRTL(name, position)) return bad;
  return SetPosRTL(kCommandSection, position);
}

int ListLabelsRTL(int room, std::vector<ListItem>& labels) {
  labels.clear();
  bool fits = true;
  each_label(current_program(), [&](const LabelRTL& label, int64_t) {
    const char first = label.name.view().front();
    if (first >= 'a' && first <= 'z') return true;
    fits = static_cast<int>(labels.size()) < room;
    if (fits) labels.push_back({label.name.view(), static_cast<int32_t>(label.CommandOffset)});
    return fits;
  });
  return fits ? static_cast<int>(labels.size()) : kErrTooManyNames;
}

}  // namespace qt7
