#include "qt7/store/program/program_set.h"

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "qt7/foundation/build_traits.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/label_index.h"
#include "qt7/store/program/libraries.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_file.h"
#include "qt7/store/program/program_section.h"
#include "qt7/store/program/program_types.h"

namespace qt7 {

int SubLevel = 0;
int32_t XdvPassthru = 0;

namespace {

constexpr std::string_view kSuffixes = "RTLE";
constexpr std::size_t kLongestName = 12;
constexpr int kSectionErrors[kSections] = {kErrCommandFile, kErrTextFile, kErrLabelFile,
                                           kErrBlockFile};
constexpr int kProgramKindTexts = 169;

struct State {
  FileData levels[kProgramLevels];
  std::string paths[kSections];  // of the current level's files
  int lines = 0;
} state;

std::string section_path(const std::string& base, int section) {
  return base + "." + kSuffixes[section];
}

bool four_files(const FileData& program) { return program.head.type & kFourFiles; }

void set_alone_starts(FileData& program) {
  program.start[kCommandSection] = kFirstCommand;
  std::fill(program.start + 1, program.start + kSections, 0);
  std::fill(program.position, program.position + kSections, 0);
}

int close_files(FileData& program) {
  int result = kOk;
  for (int section = 0; section < kSections; ++section) {
    auto& file = program.file[section];
    if (file && !file->close()) result = kSectionErrors[section];
    file.reset();
  }
  program.labels.reset();
  return result;
}

int remove_files(const FileData& program) {
  int result = kOk;
  for (int section = 0; section < kSections; ++section)
    if (const int bad = remove_file(section_path(program.base_path, section))) result = bad;
  return result;
}

bool write_head(FileData& program, LookUp& lookup) {
  lookup = LookUp{};
  lookup.name = program.program_name;
  std::copy(program.start, program.start + kSections, lookup.start);
  char bytes[kFirstCommand];
  std::memcpy(bytes, &program.head, sizeof program.head);
  std::memcpy(bytes + sizeof program.head, &lookup, sizeof lookup);
  return program.file[kCommandSection]->write(0, bytes, sizeof bytes);
}

int failed_open(int code, const std::string& path) {
  BuildErrorStr(code, path);
  close_program_files(kKeepFiles);
  return kErrFatal;
}

}  // namespace

FileData& program_level(int level) {
  return state.levels[std::clamp(level, 0, kProgramLevels - 1)];
}
FileData& current_program() { return program_level(SubLevel); }

void InitRTL() {
  state = State();
  SubLevel = 0;
  clear_libraries();
  reset_program_calls();
}

void SetFileHeadRTL(FileHeadRTL& head, int32_t type) {
  head = {.record_version = 2,
          .software_version = build_traits.software_version,
          .type = type,
          .programs = 1,
          .time = time_now()};
}

void SetPathNamesRTL(int level) {
  const FileData& program = program_level(level);
  for (int section = 0; section < kSections; ++section)
    state.paths[section] =
        four_files(program) ? section_path(program.base_path, section) : program.base_path + ".B";
}

int MakeSupportFilesRTL(std::string_view name, int file_kind, int level, std::string& path) {
  FileData& program = program_level(level);
  if (level == 0) {
    if (name.size() > kLongestName) return kErrNameTooLong;
    std::string base;
    if (const int bad = f_MakeName(name, file_kind, base)) return bad;
    close_files(program);
    program.program_name = name;
    program.base_path = base;
    SetFileHeadRTL(program.head, kPartProgramType);
    set_alone_starts(program);
    program.run_mode = cv()->LearnMode;
  }
  path = program.base_path;
  SetPathNamesRTL(level);
  return kOk;
}

int MakeStdAloneRTL(int level, int32_t type, std::string_view directory, std::string_view name,
                    std::string_view program_name, const char* mode, LookUp& lookup) {
  FileData& program = program_level(level);
  close_files(program);
  program.program_name = program_name;
  program.base_path = std::string(directory) + std::string(name);
  SetFileHeadRTL(program.head, type);
  set_alone_starts(program);
  SetPathNamesRTL(level);

  const bool makes_set = mode[0] == 'w';
  int result = kOk;
  int opened = 0;
  for (; opened < kSections && result == kOk; ++opened) {
    program.file[opened] = ProgramFile::open(section_path(program.base_path, opened), mode);
    if (!program.file[opened]) result = kErrOpen;
  }
  if (result == kOk && makes_set && !write_head(program, lookup)) result = kErrCommandFile;
  if (result == kOk) return kOk;
  for (int section = 0; makes_set && section < kSections; ++section)
    if (program.file[section]) remove_file(section_path(program.base_path, section));
  close_files(program);
  return result;
}

int OpenAllRTL(const char* mode) {
  FileData& program = current_program();
  if (SubLevel > 0) SetPathNamesRTL(SubLevel);
  if (program.file[kCommandSection]) return kOk;
  program.labels.reset();
  std::fill(program.position, program.position + kSections, 0);

  // A library is never written, and shipped programs run without the right to change them.
  const bool makes_set = mode[0] == 'w';
  const bool only_runs = SubLevel > 0 && program.run_mode == kExecuteMode && !makes_set;
  const auto open = [&](int section) {
    if (makes_set && four_files(program))
      remove_file(state.paths[section]);  // another run may be reading it
    if (!four_files(program)) return ProgramFile::open(state.paths[section], "r");
    auto file = ProgramFile::open(state.paths[section], mode);
    if (!file && only_runs) file = ProgramFile::open(state.paths[section], "r");
    return file;
  };

  const std::string& commands = state.paths[kCommandSection];
  program.file[kCommandSection] = open(kCommandSection);
  if (!program.file[kCommandSection]) return failed_open(kErrOpen, commands);
  LookUp lookup;
  if (program.file[kCommandSection]->size() == 0 && !write_head(program, lookup))
    return failed_open(kErrCommandFile, commands);
  for (int section = kTextSection; section < kSections; ++section) {
    program.file[section] = four_files(program) ? open(section) : program.file[kCommandSection];
    if (!program.file[section]) return failed_open(kErrOpen, state.paths[section]);
  }
  if (SubLevel == 0) program.run_mode = cv()->LearnMode;
  if (debuglevel & kTraceHeads) DumpFileFormat(program.head, "OpenAllRTL", 31);
  return kOk;
}

// Everything is written at once, so only the kind of program is left to check.
int FlushAllRTL(int) {
  return current_program().head.type & (kFourFiles | kInLibrary) ? kOk : kErrBadRequest;
}

int SeekEndAllRTL() {
  FileData& program = current_program();
  if (const int bad = FlushAllRTL()) return bad;
  if (!four_files(program)) return kOk;
  for (int section = 0; section < kSections; ++section)
    if (program.file[section])
      program.position[section] = section_end(program, section) - program.start[section];
  return kOk;
}

int CloseAllRTL(int flags) {
  FileData& program = current_program();
  if (const int bad = FlushAllRTL()) return bad;
  const int kind = program_kind(program.head.type);
  const bool runtime_copy =
      (kind == kScanProgram || kind == kAlignmentProgram) && !(flags & kKeepFiles);
  const bool learned = (flags & kRemoveLearned) && program.run_mode == kLearnMode;
  const bool remove = (runtime_copy || learned) && kind != kToolChangeProgram;

  const int result = close_files(program);
  if (remove && four_files(program) && !program.has_no_text) remove_files(program);
  if ((flags & kLeaveLevel) && result == kOk && SubLevel > 0) SetPathNamesRTL(SubLevel - 1);
  return result;
}

void close_program_files(int flags) {
  if (const int error = CloseAllRTL(flags))
    lprintf(trace::kFiles, "The program's files were closed with %d\n", error);
}

int DeleteAllRTL() {
  FileData& program = current_program();
  const int result = CloseAllRTL();
  if (result == kErrBadRequest) return result;
  if (!four_files(program)) return kErrBadRequest;
  return remove_files(program);
}

int GetPosRTL(int section, bool to_end, int64_t& position) {
  FileData& program = current_program();
  if (section < 0 || section >= kSections) return kErrSection;
  if (!program.file[section]) return kErrNotOpen;
  if (to_end) program.position[section] = section_end(program, section) - program.start[section];
  position = program.position[section];
  return kOk;
}

int SetPosRTL(int section, int64_t position) {
  FileData& program = current_program();
  if (section < 0 || section >= kSections) return kErrSection;
  if (!program.file[section]) return kErrNotOpen;
  if (position < 0) return kSectionErrors[section];
  program.position[section] = position;
  return kOk;
}

int GetAllPosRTL(std::span<int64_t, kSections> positions) {
  for (int section = 0; section < kSections; ++section)
    if (const int bad = GetPosRTL(section, false, positions[section])) return bad;
  return kOk;
}

int SetAllPosRTL(std::span<const int64_t, kSections> positions) {
  for (int section = 0; section < kSections; ++section)
    if (const int bad = SetPosRTL(section, positions[section])) return bad;
  return kOk;
}

std::string GetNameRTL(int which) {
  if (which >= 0 && which < kSections) return state.paths[which];
  if (which == -1) return current_program().base_path;
  if (which == -2) return current_program().program_name;
  return {};
}

int32_t SubOrSimilar(bool subroutines_too) {
  const int kind = program_kind(current_program().head.type);
  const bool similar = kind == kToolChangeProgram || kind == kAlignmentProgram ||
                       (kind == kSubroutine && subroutines_too);
  return similar ? kind << 16 : 0;
}

bool CanWeEditRTL() { return four_files(current_program()); }

bool UpdateSubInLEARN() { return !(XdvPassthru & kExecuteProgram) && CanWeEditRTL(); }

bool IsScanProf(int32_t code) { return code == op::kScanProfile || code == op::kScanSurface; }
bool IsQualifyTip(int32_t code) {
  return code == op::kQualifyNewTip || code == op::kQualifyLocate || code == op::kQualifyTaper;
}

int SOSErrorTextRTL(int32_t type, int code, int order) {
  SetErrorDb(GetTextPtr(kText20, kProgramKindTexts + program_kind(type)), code, order);
  return code;
}

int TotalLines(bool add_one) { return state.lines += add_one ? 1 : 0; }

int ResetTotalLines(int value) {
  if (value >= 0) state.lines = value;
  if (value == -1 && state.lines > 0) --state.lines;
  return state.lines;
}

void DumpFileFormat(const FileHeadRTL& head, std::string_view title, int fields) {
  std::string out(title);
  if (!out.empty() && !out.ends_with('\n')) out += '\n';
  if (fields & 1) out += format_text(" Type of file       = %ld\n", static_cast<long>(head.type));
  if (fields & 4)
    out += format_text(" Record Version     = %ld\n", static_cast<long>(head.record_version));
  if (fields & 16) {
    const std::time_t seconds = static_cast<uint32_t>(head.time);
    char date[32] = "\n";
    out += format_text(" Date last modified = %s", ctime_r(&seconds, date) ? date : "\n");
  }
  if (fields & 8)
    out += format_text(" Software Version   = %5.3lf\n", head.software_version / 1000.0);
  if (fields & 2)
    out += format_text(" Number of programs = %ld\n", static_cast<long>(head.programs));
  std::fwrite(out.data(), 1, out.size(), stdout);
  std::fflush(stdout);
}

void DumpLookUps(std::span<const LookUp> table) {
  int number = 0;
  for (const LookUp& entry : table) {
    std::string line = format_text("%3d: %*s", ++number, 15, entry.name.str().c_str());
    for (const int64_t start : entry.start)
      line += format_text(" %8ld", static_cast<long>(static_cast<int32_t>(start)));
    dbgprintf(kTraceHeads, 0, "%s\n", line.c_str());
  }
}

bool in_library(const FileData& program) { return !four_files(program); }

int64_t section_end(const FileData& program, int section) {
  const auto& file = program.file[section];
  if (!file) return program.start[section];
  if (in_library(program) && section + 1 < kSections &&
      program.start[section + 1] >= program.start[section])
    return std::min(program.start[section + 1], file->size());
  return std::max(file->size(), program.start[section]);
}

int64_t read_section(const FileData& program, int section, int64_t position, void* bytes,
                     std::size_t count) {
  const auto& file = program.file[section];
  if (!file || position < 0) return -1;
  const int64_t from = program.start[section] + position;
  const int64_t there = section_end(program, section) - from;
  if (there <= 0) return 0;
  return file->read(from, bytes, std::min<int64_t>(there, count));
}

bool write_section(FileData& program, int section, int64_t position, const void* bytes,
                   std::size_t count) {
  // Features remember the command that made them by 32 bits.
  const bool in_reach = position >= 0 && position <= INT32_MAX - static_cast<int64_t>(count);
  const auto& file = program.file[section];
  return file && in_reach && file->write(program.start[section] + position, bytes, count);
}

}  // namespace qt7
