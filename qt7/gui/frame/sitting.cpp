#include "qt7/gui/frame/sitting.h"

#include <cstdio>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/interpreter/run/level_text.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/program_types.h"

namespace qt7 {
namespace {

struct Sitting {
  std::string former;       // path of the text that was put aside
  std::string first_lines;  // of the start-up file and the learn macro
} sitting;

// Outlives a kill: where the former text is, and what the sitting began with.
constexpr const char* kNotePath = "/u/tmp/Dsitting";

void write_note() {
  FILE* file = sitting.former.empty() ? nullptr : open_scratch(kNotePath, "w");
  if (!file) return (void)remove_file(kNotePath);
  std::fprintf(file, "%s\n%s", sitting.former.c_str(), sitting.first_lines.c_str());
  std::fclose(file);
}

int move_file(const std::string& from, const std::string& to) {
  return std::rename(real_path(from).c_str(), real_path(to).c_str()) ? kErrWrite : kOk;
}

bool nothing_learned() {
  std::string lines;
  return lines_before_end(lines) == kOk && (lines.empty() || lines == sitting.first_lines);
}

// What was learned before it belongs to the calling program.
int drop_unfinished_scan() {
  if (GetScanMode() != SM_LEARN) return kOk;
  const int error = DoSync(gm->co, kAbortProfile);
  return error || !buf_mark(kBufAcquisition) ? error : buf_del(kBufAcquisition);
}

// A macro holds back all its commands until it ends, also the features that it has finished.
int write_finished_features() {
  if (!learning() || !top_frame() || !buf_keep_finished()) return kOk;
  const int error = realize_frames();
  return error ? error : write_buffer_only();
}

// The lines of a text as the stored program would give them back, whatever their layout.
int lines_of_text(const std::string& path, std::string& lines) {
  constexpr char kName[] = "QT7_KEPT";
  LookUp entry;
  ++SubLevel;
  int result = MakeStdAloneRTL(SubLevel, kPartProgramType, "/u/tmp/", kName, kName, "w+", entry);
  if (!result) result = BuildRand(kName, path, kPartProgramType, false);
  if (!result) result = OpenAllRTL("r+");
  if (!result) result = lines_before_end(lines);
  DeleteAllRTL();
  SetPathNamesRTL(--SubLevel);
  return result;
}

// After a sitting that was killed before anything was learned, the program is what it was.
void restore_former_text(const std::string& path) {
  std::string note, learned, text;
  if (file_exists(path) || read_file(kNotePath, note)) return;
  if (file_size(GetNameRTL(kCommandSection)) > kFirstCommand) {
    const int error = OpenAllRTL("r+") ? kErrOpen : lines_before_end(learned);
    close_program_files();
    if (error) return;
  }
  const std::string former = note.substr(0, note.find('\n'));
  if (!former.starts_with(path + '.') || note != former + '\n' + learned) return;
  // Written anew, it is younger than the stored program.
  if (read_file(former, text) || replace_file(path, text)) return;
  remove_file(former);
  remove_file(kNotePath);
}

enum class Lost { kNothing, kLinesBehind, kOtherLines };

// Only a sitting that was killed leaves a stored program that has more than its text: every other
// way out leaves a text that is whole.
// readable: the lines of the stored program, up to its damage if it has one.
Lost lost_from(const std::string& text_path, std::string& readable, bool& is_damaged) {
  std::string text;
  if (OpenAllRTL("r+")) return Lost::kNothing;  // the text is all
  is_damaged = lines_before_end(readable) != kOk;
  if (is_damaged && readable.empty()) return Lost::kNothing;
  if (!file_exists(text_path)) return Lost::kLinesBehind;
  if (lines_of_text(text_path, text)) return Lost::kOtherLines;
  if (text.starts_with(readable)) return Lost::kNothing;
  return readable.starts_with(text) ? Lost::kLinesBehind : Lost::kOtherLines;
}

int write_readable(const std::string& path, const std::string& lines) {
  const std::string text = lines + std::string(end_line());
  if (const int error = keep_watched_text(path, text)) return error;
  return replace_file(path, text);
}

}  // namespace

int put_former_text_aside() {
  sitting = {};
  const std::string path = GetNameRTL(-1), former = name_for_former_text(path);
  if (!file_exists(path)) return kOk;
  const int error = move_file(path, former);
  if (!error) sitting.former = former;
  write_note();
  return error;
}

void mark_start_of_sitting() {
  if (lines_before_end(sitting.first_lines)) sitting.first_lines.clear();
  write_note();
}

int end_sitting() {
  if (const int error = bBuildAscii("arg_eop")) return error;
  if (sitting.former.empty() || nothing_learned()) return kOk;  // going idle brings it back
  const std::string former = std::exchange(sitting, {}).former;
  if (move_file(former, GetNameRTL(-1) + ".000")) mp(5, "end_sitting: %s stays\n", former.c_str());
  return kOk;
}

int leave_sitting() {
  if (const int error = drop_unfinished_scan()) mp(5, "leave_sitting: the scan: %d\n", error);
  if (const int error = write_finished_features()) mp(5, "leave_sitting: %d\n", error);
  int result = write_learned_levels();
  if (!sitting.former.empty() && nothing_learned())
    result = move_file(sitting.former, GetNameRTL(-1));
  sitting = {};
  write_note();
  return result;
}

int recover_lost_text(RecoveredLines& recovered) {
  recovered = {};
  if (const int error = join_lost_insertion()) return error;
  const std::string path = GetNameRTL(-1), stored = GetNameRTL(kCommandSection);
  restore_former_text(path);
  if (file_size(stored) <= kFirstCommand || file_time_ns(path) > file_time_ns(stored)) return kOk;
  std::string readable;
  bool is_damaged = false;
  const Lost lost = lost_from(path, readable, is_damaged);
  if (lost == Lost::kOtherLines) recovered.kept_in = name_for_former_text(path);
  int result = kOk;
  if (lost != Lost::kNothing && is_damaged) {
    recovered.ends_early = true;
    result = write_readable(recovered.kept_in.empty() ? path : recovered.kept_in, readable);
  } else if (lost != Lost::kNothing) {
    result = BuildAscii(recovered.kept_in.empty() ? ".writeend." : recovered.kept_in);
  }
  close_program_files();
  mp(5, "recover_lost_text: %s, %d\n", path.c_str(), result);
  return result;
}

}  // namespace qt7
