#include "qt7/store/program/command_insertion.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/raw_records.h"
#include "qt7/foundation/log.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/program_file.h"
#include "qt7/store/program/program_section.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {
namespace {

constexpr Section kChanged[] = {kCommandSection, kLabelSection, kBlockSection};
using Sections = std::array<std::string, kSections>;

int read_sections(Sections& bytes) {
  const FileData& program = current_program();
  for (const Section section : kChanged) {
    const int64_t size = section_end(program, section) - program.start[section];
    bytes[section].resize(size);
    if (read_section(program, section, 0, bytes[section].data(), size) != size) return kErrRead;
  }
  return kOk;
}

// The room is free that the files took before. Should it fail, the program stays half-built.
int put_back(const Sections& bytes) {
  FileData& program = current_program();
  if (const int error = mark_half_built(true)) return error;
  program.labels.reset();
  for (const Section section : kChanged)
    if (!program.file[section]->truncate(program.start[section] + std::ssize(bytes[section])))
      return kErrWrite;
  for (const Section section : kChanged)
    if (!write_section(program, section, 0, bytes[section].data(), bytes[section].size()))
      return kErrWrite;
  if (const int error = mark_half_built(false)) return error;
  return RestoreAllBlocksRTL();
}

// Each record is its length and that many bytes of a command.
int count_lines_on(std::string& records) {
  constexpr std::size_t kLineAt = sizeof(int32_t) + offsetof(Co, Lineno);
  for (std::size_t at = 0; at < records.size();) {
    if (records.size() - at < sizeof(int32_t) + offsetof(Co, ar)) return kErrRead;
    const int32_t length = value_at<int32_t>(&records[at]);
    const int32_t line = value_at<int32_t>(&records[at + kLineAt]) + 1;
    if (length < static_cast<int32_t>(offsetof(Co, ar))) return kErrRead;
    std::memcpy(&records[at + kLineAt], &line, sizeof line);
    at += sizeof length + length;
  }
  return kOk;
}

int write_commands(const Co& command, std::string rest, int64_t& shift) {
  int64_t behind = 0;
  int result = count_lines_on(rest);
  if (result == kOk) result = SetPosRTL(kCommandSection, command.CommOffset);
  if (result == kOk) result = WriteCoRTL(command);
  if (result == kOk) result = GetPosRTL(kCommandSection, false, behind);
  if (result) return result;
  shift = behind - command.CommOffset;
  return write_section(current_program(), kCommandSection, behind, rest.data(), rest.size())
             ? kOk
             : kErrCommandFile;
}

// Jumps rely on the labels' order being that of their commands.
int write_labels(const Co& command, const std::string& section, int64_t shift) {
  std::vector<LabelRTL> labels(section.size() / sizeof(LabelRTL));
  std::copy_n(section.data(), labels.size() * sizeof(LabelRTL),
              reinterpret_cast<char*>(labels.data()));
  const auto moves = [&](const LabelRTL& label) {
    return label.CommandOffset >= command.CommOffset;
  };
  const auto first_moved = std::ranges::find_if(labels, moves);
  for (LabelRTL& label : labels)
    if (moves(label)) label.CommandOffset += shift;
  if (!command.Label.empty()) {
    LabelRTL own;
    own.name = GetElementName(command.Label);
    own.CommandOffset = command.CommOffset;
    labels.insert(first_moved, own);
  }
  FileData& program = current_program();
  program.labels.reset();
  return labels.empty() || write_section(program, kLabelSection, 0, labels.data(),
                                         labels.size() * sizeof(LabelRTL))
             ? kOk
             : kErrLabelFile;
}

}  // namespace

int insert_command(Co& command, const Co& before, const std::function<int()>& keep,
                   int64_t& shift) {
  if (!CanWeEditRTL()) return kErrInLibrary;
  Sections old;
  if (const int error = read_sections(old)) return error;
  if (before.CommOffset > std::ssize(old[kCommandSection])) return kErrRead;
  command.CommOffset = before.CommOffset;
  command.Lineno = before.Lineno;

  int result = mark_half_built(true);
  if (result == kOk)
    result = write_commands(command, old[kCommandSection].substr(command.CommOffset), shift);
  if (result == kOk) result = write_labels(command, old[kLabelSection], shift);
  if (result == kOk) result = CreateBlocksFromRandomRTL();
  if (result == kOk) result = mark_half_built(false);
  if (result == kOk) result = keep();
  if (result)
    if (const int lost = put_back(old)) lprintf(0, "insert_command: not taken back: %d\n", lost);
  return result;
}

}  // namespace qt7
