#include "qt7/interpreter/run/level_text.h"

#include <unistd.h>

#include <array>
#include <chrono>
#include <cstdio>
#include <optional>
#include <set>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/run/restated_settings.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/text/text_commands.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/program_types.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {
namespace {

constexpr int kWrittenMode = 0x2;  // bit of a level's run mode

std::array<std::string, kProgramLevels> real_texts;  // paths of the levels that are in insert mode
std::array<bool, kProgramLevels> run_needs_tail;     // of insert_before_end

std::string scratch_path(const char* name, int level = SubLevel) {
  return format_text("/u/tmp/%s%d", name, level);
}
std::string head_path() { return scratch_path("Dhead"); }
std::string above_path() { return scratch_path("Dabove"); }  // what was set in front of the tail
std::string place_path() { return scratch_path("Dplace"); }  // where its text lies, and the mark
std::string learned_path(int level = SubLevel) {             // subroutine_begins wrote it
  return scratch_path("Dlearn", level);
}

// The mark lies beside the text and goes with it when the part is renamed, copied or archived. It
// says when insert mode began, how long the tail is, and what the text was.
std::string mark_path(const std::string& path) { return path + ".insert"; }

std::string tail_size() { return ' ' + std::to_string(file_size(bTmpTail())); }

// A program that is learned anew has no text yet.
int read_text(const std::string& path, std::string& text) {
  const int error = read_file(path, text);
  return error == kErrFileMissing ? kOk : error;
}

int make_mark(const std::string& path, std::string& mark) {
  std::string text;
  if (const int error = read_text(path, text)) return error;
  const auto now = std::chrono::system_clock::now().time_since_epoch().count();
  mark = std::to_string(now) + tail_size() + '\n' + text;
  return kOk;
}

bool has_mark(const std::string& path, const std::string& mark) {
  std::string found;
  return read_file(mark_path(path), found) == kOk && found == mark;
}

bool is_unchanged(const std::string& path, const std::string& mark) {
  std::string text;
  return has_mark(path, mark) && read_text(path, text) == kOk &&
         (!file_exists(path) || text == mark.substr(mark.find('\n') + 1));
}

// New features aren't named like those that wait in the tail.
std::set<std::string> labels_in(std::string_view text) {
  std::set<std::string> labels;
  for_each_command(text, [&labels](const Co& co) {
    if (!co.Label.empty()) labels.insert(GetElementName(co.Label));
  });
  return labels;
}

std::string end_insert() {
  current_program().later_labels.clear();
  return std::exchange(real_texts[SubLevel], {});
}

int write_scratch(const std::string& path, std::string_view text) {
  FILE* file = open_scratch(path, "w");
  if (!file) return kErrCreate;
  const bool written = std::fwrite(text.data(), 1, text.size(), file) == text.size() &&
                       std::fflush(file) == 0 && fsync(fileno(file)) == 0;
  return std::fclose(file) == 0 && written ? kOk : kErrWrite;
}

void remove_scratch_files(const std::string& path) {
  remove_file(mark_path(path));
  for (const char* suffix : {"", ".R", ".T", ".L", ".E"}) remove_file(head_path() + suffix);
  for (const std::string& file : {bTmpTail(), above_path(), place_path()}) remove_file(file);
}

void end_last_line(std::string& text) {
  if (!text.empty() && !text.ends_with('\n')) text += '\n';
}

// Takes the end command out of a text that has only comments behind it.
std::string take_end(std::string& text) {
  end_last_line(text);
  for (std::size_t end = text.size(), start; end > 0; end = start) {
    start = end > 1 ? text.rfind('\n', end - 2) + 1 : 0;
    std::string line = text.substr(start, end - start);
    const std::size_t last = line.find_last_not_of(" \t\r\n");
    if (last != line.npos && line[last] == '}') break;
    if (last == line.npos || line[line.find_first_not_of(" \t\r")] == '!') continue;
    if (!is_end_command(option_of_line(line))) break;
    text.erase(start, line.size());
    return line;
  }
  return {};
}

bool line_has_label(const std::string& line) { return line.find('=') < line.find('/'); }

// The learned end takes the place of the former one, but jumps may lead to the label of either.
std::string one_end(const std::string& former, const std::string& learned) {
  if (!line_has_label(former)) return learned.empty() ? former : learned;
  return line_has_label(learned) ? learned + former : former;
}

bool is_open() { return current_program().file[kCommandSection] != nullptr; }

// An editor has had the text since the stored program last changed.
bool text_is_newer() {
  const int64_t written = file_time_ns(GetNameRTL(-1));
  const std::chrono::nanoseconds now = std::chrono::system_clock::now().time_since_epoch();
  return written > file_time_ns(GetNameRTL(kCommandSection)) && written <= now.count();
}

int current_text(std::string& text) {
  if (is_open() && !is_half_built() && !text_is_newer()) return program_as_text(text);
  return read_text(GetNameRTL(-1), text);
}

// The whole text, also its end, becomes the stored program. Lines that aren't understood are kept,
// and left for the next run to complain about.
int compile() {
  FileData& program = current_program();
  const int run_mode = program.run_mode, command = COMM_ID;
  const int32_t mode = std::exchange(cv()->LearnMode, kExecuteMode);
  RequestRecord request;
  const int result = GuiInter(PREPROCBLK, request);
  cv()->LearnMode = mode;
  program.run_mode = run_mode;
  COMM_ID = command;
  if (is_open() && !is_half_built() && result != kErrFatal) return SeekEndAllRTL();
  return result ? result : kErrWrite;
}

void name_level(const std::string& path) {
  close_program_files(kKeepFiles);
  current_program().base_path = path;
  SetPathNamesRTL(SubLevel);
}

// The level goes on with the program whose text is at path, or else with the one that it had.
int change_to(const std::string& path) {
  FileData& program = current_program();
  const std::string before = program.base_path;
  const int run_mode = program.run_mode, lines = TotalLines(false);
  program_changes_place();
  name_level(path);
  const int error = compile();
  if (!error) return kOk;
  name_level(before);
  if (OpenAllRTL("r+") == kOk && SeekEndAllRTL() == kOk) RestoreAllBlocksRTL();
  program.run_mode = run_mode;
  ResetTotalLines(lines);
  return error;
}

int joined_text(bool with_end, std::string& text) {
  std::string tail, above;
  if (const int error = current_text(text)) return error;
  if (const int error = read_file(bTmpTail(), tail)) return error;
  const int unknown = read_file(above_path(), above);
  if (unknown && unknown != kErrFileMissing) return unknown;
  std::string end = one_end(take_end(tail), take_end(text));
  if (end.empty() && with_end) end = end_line();
  // After a kill nobody knows any more what a subroutine's caller had set.
  const std::string start = SubLevel == 0 || binsert_on() ? settings_at_start() : "";
  if (!unknown) {
    keep_work_plane(above, text, tail);
    text += restated_settings(start + above, start + text, tail);
  }
  text += tail + end;
  return kOk;
}

int write_text(const std::string& path, const std::string& text) {
  const int error = keep_watched_text(path, text);
  return error ? error : replace_file(path, text);
}

int join_tail(bool with_end) {
  std::string text;
  if (const int error = joined_text(with_end, text)) return error;
  if (const int error = write_text(real_texts[SubLevel], text)) return error;
  if (const int error = change_to(real_texts[SubLevel])) return error;
  remove_scratch_files(end_insert());
  return kOk;
}

int write_with_end() {
  if (!is_open() || !CanWeEditRTL() || is_half_built()) return kOk;
  if (!(current_program().run_mode & kWrittenMode)) return kOk;
  const std::string path = GetNameRTL(-1);
  std::string text, former;
  if (const int error = program_as_text(text)) return error;
  const bool has_former = read_file(path, former) == kOk;
  if (text.empty() || (has_former && text_is_newer() && former != text)) return kOk;
  const bool only_grows = text.starts_with(former);
  const std::string end = take_end(text);
  text += end.empty() ? end_line() : end;
  if (text == former) return kOk;
  if (SubLevel > 0 && has_former && !only_grows)
    if (const int error = copy_file(name_for_former_text(path), path)) return error;
  if (const int error = write_text(path, text)) return error;
  return SubLevel > 0 ? compile() : kOk;  // a call runs the stored form
}

// When the join fails the real program is whole, and what was learned stays in the scratch files.
int leave_level() {
  if (program_kind(current_program().head.type) == kScanProgram) return kOk;  // only at its end
  if (!binsert_on()) return write_with_end();
  const int error = join_tail(true);
  if (!error) return kOk;
  BuildAscii();
  name_level(end_insert());
  return error;
}

// Follows a run in which no condition holds to its end command. The place of that, or of the jump
// that leads straight to it; none when the run goes on behind the last command.
std::optional<int64_t> place_of_ending() {
  std::optional<int64_t> place;
  std::set<int64_t> jumps_taken;
  for (Co co; ReadCoRTL(co);) {
    if (is_end_command(co.comm_opt_num)) return place.value_or(co.CommOffset);
    int64_t target = 0;
    if (co.comm_opt_num == op::kGoto && jumps_taken.insert(co.CommOffset).second &&
        FindLabelRTL(co.ar[0].arg, target) == kOk && SetPosRTL(kCommandSection, target) == kOk)
      place = place.value_or(co.CommOffset);
    else if (co.comm_opt_num != op::kComment)
      place.reset();
  }
  return {};
}

int open_subroutine(const std::string& path, const char* mode) {
  LookUp entry;
  const std::string name = path.substr(path.rfind('/') + 1);
  return MakeStdAloneRTL(SubLevel, kSubroutineType, "", path, name, mode, entry);
}

// A call runs the stored form, which needs the text's lines.
int build_subroutine(const std::string& path) {
  int error = open_subroutine(path, "w+");
  if (!error) error = BuildRand(path.substr(path.rfind('/') + 1), path, kSubroutineType, false);
  if (const int closed = CloseAllRTL(kKeepFiles); !error) error = closed;
  if (error) mp(5, "build_subroutine: %s: %d\n", path.c_str(), error);
  return error;
}

// No call has said yet that this level's program is one with files of its own.
int open_lost_lines() {
  LookUp entry;
  return SubLevel == 0
             ? OpenAllRTL("r+")
             : MakeStdAloneRTL(SubLevel, kSubroutineType, "", head_path(), "", "r+", entry);
}

// A power cut has damaged the copy: joined, it would take lines out of the program, which is whole.
bool copy_is_damaged(std::string& readable) {
  if (is_half_built()) return false;  // its text is there
  return program_as_text(readable) || blocks_outlast_commands() ||
         (readable.empty() && file_size(head_path()) > 0);
}

// Where the text is now. Without the mark it may have been restored from an older archive. None:
// its part was deleted, which is no reason to refuse the others.
std::vector<std::string> places_of(const std::string& path, const std::string& mark) {
  constexpr std::string_view kParts = "/u/qt7/part/";
  std::vector<std::string> places;
  const std::string in_part = path.substr(std::min(path.find('/', kParts.size()), path.size()));
  if (path.starts_with(kParts))
    for (const std::string& part : list_directory(kParts))
      if (const std::string place = std::string(kParts) + part + in_part; has_mark(place, mark))
        places.push_back(place);
  if (places.empty() && file_exists(path.substr(0, path.rfind('/')))) places.push_back(path);
  return places;
}

struct Learned {
  std::string path;    // empty: no subroutine was being learned
  std::string former;  // its text from before
};

Learned learned_subroutine() {
  std::string text;
  if (read_file(learned_path(), text)) return {};
  const std::size_t end = std::min(text.find('\n'), text.size());
  return {.path = text.substr(0, end), .former = text.substr(std::min(end + 1, text.size()))};
}

int keep_beside(const std::string& text, LostLines& lost) {
  lost.kept_in = name_for_former_text(lost.program, text);
  return replace_file(lost.kept_in, text);
}

int bring_lost_lines(const std::string& place, const std::string& mark, const std::string& text,
                     bool is_damaged, const TellLoss& tell) {
  LostLines lost{.program = place, .kept_in = "", .is_damaged = is_damaged};
  std::string present;
  const bool has_all = read_file(place, present) == kOk && has_same_commands(present, text);
  if (is_damaged || !(has_all || is_unchanged(place, mark))) {
    const int error = text.empty() ? kOk : keep_beside(text, lost);
    return error ? error : tell(lost);
  }
  const Learned learned = learned_subroutine();
  lost.ends_early = learned.path == place;
  int error = lost.ends_early && !learned.former.empty() ? keep_beside(learned.former, lost) : kOk;
  if (!error && !has_all) error = write_text(place, text);
  if (!error) error = tell(lost);
  if (error || SubLevel == 0 || !file_exists(place + ".R") || build_subroutine(place) == kOk)
    return error;
  return replace_file(learned_path(), place + '\n' + text);  // the next part's opening builds it
}

int join_lost_level(const TellLoss& tell) {
  std::string mark;
  if (binsert_on() || read_file(place_path(), mark) || mark.empty()) return kOk;
  const std::string noted = mark.substr(0, mark.find('\n'));
  mark.erase(0, noted.size() + 1);
  const std::vector<std::string> places = places_of(noted, mark);
  if (places.empty()) return kOk;
  const std::string present = GetNameRTL(-1);
  name_level(head_path());
  std::string text;
  const bool has_tail = mark.substr(0, mark.find('\n')).ends_with(tail_size());
  const bool is_damaged = open_lost_lines() == kOk && (copy_is_damaged(text) || !has_tail);
  const bool has_lines = is_open();
  int error = has_lines && !is_damaged ? joined_text(true, text) : kOk;
  name_level(present);
  for (const std::string& place : places) {
    if (error) return error;
    if (has_lines) error = bring_lost_lines(place, mark, text, is_damaged, tell);
  }
  if (error) return error;
  for (const std::string& place : places) remove_file(mark_path(place));
  remove_scratch_files(noted);
  return kOk;
}

struct StoredSubroutine {
  std::string lines;  // those that can be read, without the end
  std::string end;    // empty: it hasn't got one yet
  bool is_damaged = false;
};

StoredSubroutine read_subroutine(const std::string& path) {
  StoredSubroutine stored;
  if (!file_exists(path + ".R")) return stored;  // killed before it began, or deleted since
  if (open_subroutine(path, "r+")) {
    stored.is_damaged = true;
  } else if (!is_half_built()) {  // else from a text that is whole
    stored.is_damaged = program_as_text(stored.lines) || blocks_outlast_commands();
    stored.end = take_end(stored.lines);
  }
  close_program_files(kKeepFiles);
  return stored;
}

int end_lost_subroutine(const TellLoss& tell) {
  const auto [path, former] = learned_subroutine();
  if (path.empty()) return kOk;
  const auto [lines, end, is_damaged] = read_subroutine(path);
  std::string present;
  if (const int error = read_text(path, present)) return error;
  if (!end.empty() && !is_damaged) {
    const bool was_learned = file_time_ns(path + ".R") >= file_time_ns(learned_path());
    const int error = was_learned && present == former ? write_text(path, lines + end) : kOk;
    return error ? error : remove_file(learned_path());
  }

  const std::string text = lines + std::string(end_line());
  const bool has_lines = lines.find('\n') + 1 < lines.size();  // behind its start
  const bool was_edited = present != former && !text.starts_with(present);
  const std::string& other = was_edited ? text : former;
  LostLines lost{.program = path, .kept_in = "", .is_damaged = is_damaged};
  int error = has_lines && !lines.starts_with(other) ? keep_beside(other, lost) : kOk;
  if (!error && has_lines && !was_edited) {
    lost.ends_early = true;
    error = write_text(path, text);
  }
  if (!error && (has_lines || (is_damaged && !was_edited))) error = tell(lost);
  if (error) return error;
  // An editor may have spoilt its text, which is no reason to refuse the parts.
  if (file_exists(path) && build_subroutine(path)) return kOk;
  if (!file_exists(path))
    for (const char* suffix : {".R", ".T", ".L", ".E"}) remove_file(path + suffix);
  return remove_file(learned_path());
}

}  // namespace

bool binsert_on() { return !real_texts[SubLevel].empty(); }
std::string bTmpTail() { return scratch_path("Dtail"); }

int begin_insert(std::string head, std::string tail) {
  if (binsert_on() || !CanWeEditRTL()) return kErrBadRequest;
  tail.insert(0, take_end(head));  // nothing that is learned behind an end would run
  const std::string real = GetNameRTL(-1);
  remove_scratch_files(real);  // those of a killed insertion whose part was deleted
  int error = write_scratch(head_path(), head);
  if (!error) error = write_scratch(above_path(), setting_lines(head));
  if (!error) error = write_scratch(bTmpTail(), tail);
  std::string mark;
  if (!error) error = make_mark(real, mark);
  if (!error) error = write_scratch(place_path(), real + '\n' + mark);
  if (!error) error = replace_file(mark_path(real), mark);
  if (!error) error = change_to(head_path());
  if (error) {
    remove_scratch_files(real);
  } else {
    real_texts[SubLevel] = real;
    current_program().later_labels = labels_in(tail);
  }
  run_needs_tail[SubLevel] = false;
  return error;
}

int insert_before_end() {
  const bool is_subroutine = program_kind(current_program().head.type) == kSubroutine;
  if (binsert_on() || !CanWeEditRTL() || (SubLevel > 0 && !is_subroutine)) return kOk;
  if (const int error = SetPosRTL(kCommandSection, 0)) return error;
  const std::optional<int64_t> place = place_of_ending();
  if (!place) return ReadErrorRTL();

  if (const int error = SetPosRTL(kCommandSection, 0)) return error;
  std::string head, tail, lines;
  bool tail_has_labels = false;
  for (Co co; ReadCoRTL(co);) {
    if (const int error = command_text(co, lines)) return error;
    (co.CommOffset < *place ? head : tail) += lines;
    tail_has_labels |= co.CommOffset >= *place && !co.Label.empty();
  }
  if (const int error = ReadErrorRTL()) return error;
  if (const int error = begin_insert(std::move(head), std::move(tail))) return error;
  run_needs_tail[SubLevel] = tail_has_labels;
  return kOk;
}

int subroutine_begins(const Co& start) {
  std::string path, former;
  SetTypeRTL(start);
  if (program_kind(called_type()) != kSubroutine ||
      CheckLocalLibRTL(start.Label.view(), called_type(), false, path))
    return kOk;
  path.resize(path.size() - 2);
  const int error = read_text(path, former);
  return error ? error : replace_file(learned_path(SubLevel + 1), path + '\n' + former);
}

void subroutine_ends(int level) { remove_file(learned_path(level)); }

int recover_lost_levels(const TellLoss& tell) {
  const int present = SubLevel;
  int error = kOk;
  for (SubLevel = kProgramLevels - 1; SubLevel >= 0 && !error; --SubLevel) {
    error = join_lost_level(tell);
    if (!error) error = end_lost_subroutine(tell);
  }
  SetPathNamesRTL(SubLevel = present);
  if (!error) remove_file(mark_path(GetNameRTL(-1)));  // an archive may bring one back
  return error;
}

int join_for_run() { return binsert_on() && run_needs_tail[SubLevel] ? join_tail(false) : kOk; }

bool restore_finished_subroutine() {
  if (program_kind(current_program().head.type) != kSubroutine) return false;
  std::string text;
  return read_file(GetNameRTL(-1), text) == kOk && !take_end(text).empty() && compile() == kOk;
}

int bBuildAscii(const char* reason) {
  mp(3, "bBuildAscii: %s\n", reason);
  return binsert_on() ? join_tail(false) : BuildAscii();
}

int write_learned_levels() {
  for (int result = kOk;; SetPathNamesRTL(--SubLevel)) {
    const int error = leave_level();
    if (!result) result = error;
    if (SubLevel == 0) return result;
    if (!error) subroutine_ends(SubLevel);
    close_program_files(error ? kKeepFiles : 0);
  }
}

int lines_before_end(std::string& lines) {
  const int result = current_text(lines);
  take_end(lines);
  return result;
}

int stored_lines_before_end(std::string& lines) {
  const int result = program_as_text(lines);
  take_end(lines);
  return result;
}

std::string name_for_former_text(const std::string& path, std::string_view text) {
  for (int number = 1;; ++number) {
    std::string name = path + format_text(".%03d", number), present;
    if (!file_exists(name) || (read_file(name, present) == kOk && present == text)) return name;
  }
}

}  // namespace qt7
