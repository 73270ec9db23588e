#include "qt7/gui/frame/sitting.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/text_db.h"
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
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/program_types.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {
namespace {

struct Sitting {
  bool has_note = false;
  std::string former;       // path of the text that was put aside
  std::string first_lines;  // of the start-up file and the learn macro
} sitting;

// Both lie beside the program's text and outlive a power cut: what a sitting has begun with, and
// what the operator must be told of its lost lines.
std::string note_path() { return sitting_note(GetNameRTL(-1)); }
std::string loss_path(const std::string& program = GetNameRTL(-1)) { return program + ".lost"; }
constexpr const char* kAnySubroutine = "/u/tmp/subroutines";  // of these each part tells

struct Note {
  bool is_there = false;    // the sitting hasn't ended
  std::string former;       // path of the text that was put aside; empty: there is none
  bool has_begun = false;   // before that nothing can have been learned
  std::string first_lines;  // without a former text: the text that is continued
};

Note read_note() {
  std::string text;
  if (read_file(note_path(), text)) return {};
  const std::size_t end = text.find('\n');
  Note note{.is_there = true,
            .former = text.substr(0, end),
            .has_begun = end != text.npos,
            .first_lines = {}};
  if (note.has_begun) note.first_lines = text.substr(end + 1);
  // The part may have been copied or renamed since.
  const std::size_t ending = note.former.rfind('.');
  note.former = ending == note.former.npos ? "" : GetNameRTL(-1) + note.former.substr(ending);
  if (!file_exists(note.former)) note.former.clear();
  return note;
}

void remove_note() {
  remove_file(note_path());
  sitting.has_note = false;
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

struct StoredLines {
  std::string readable;     // up to the damage, if there is any
  bool is_damaged = false;  // by a power cut
};

StoredLines read_stored_program() {
  StoredLines stored;
  std::string bytes;
  const int error = read_file(GetNameRTL(kCommandSection), bytes);
  const bool has_head = bytes.size() >= kFirstCommand && bytes[0] != '\0';
  if (error || !has_head || OpenAllRTL("r+")) {
    stored.is_damaged = true;
  } else if (is_half_built()) {
    stored.is_damaged = !file_exists(GetNameRTL(-1));  // from a text that is whole
  } else {
    stored.is_damaged =
        stored_lines_before_end(stored.readable) != kOk || blocks_outlast_commands();
  }
  return stored;
}

enum class Fit { kTextHasAll, kLinesBehind, kOtherLines };

// Only a sitting that was killed leaves a stored program that has more than its text: every other
// way out leaves a text that is whole.
Fit fit_of(const std::string& stored_lines, const std::string& text_path) {
  std::string text;
  if (!file_exists(text_path)) return Fit::kLinesBehind;
  if (lines_of_text(text_path, text)) return Fit::kOtherLines;
  if (text.starts_with(stored_lines)) return Fit::kTextHasAll;
  return stored_lines.starts_with(text) ? Fit::kLinesBehind : Fit::kOtherLines;
}

// What a message says, in the order of its lines.
enum LossText {
  kOtherLines = 1542,
  kAllIsIn = 1543,
  kLinesAreLost = 1544,
  kLookAtItsEnd = 1545,
  kIsFormerProgram = 1546,
  kFormerIsIn = 1552,
  kNothingIsLeft = 1553,
  kRestIsIn = 1554,
  kSubroutineEnds = 1556
};

// Before any text changes, so that a kill can't keep it from the operator.
int note_loss(const std::vector<LossText>& texts, const std::string& path = {},
              const std::string& program = GetNameRTL(-1)) {
  std::string loss, untold;
  for (const LossText text : texts) loss += (loss.empty() ? "" : "\n") + GetTextPtr(kText20, text);
  if (!path.empty()) loss += '\n' + path;
  if (read_file(loss_path(program), untold) == kOk && untold.find(loss) != untold.npos) return kOk;
  return replace_file(loss_path(program), untold.empty() ? loss : untold + "\n\n" + loss);
}

int replace_text(const std::string& path, const std::string& text) {
  if (const int error = keep_watched_text(path, text)) return error;
  return replace_file(path, text);
}

int restore_former_text(const std::string& path, const std::string& former) {
  std::string text;
  if (const int error = read_file(former, text)) return error;
  // Written anew, it is younger than the stored program.
  if (const int error = replace_text(path, text)) return error;
  remove_file(former);
  return kOk;
}

// The lines are in a text of their own now. Left in the stored program, too, they would get another
// one each time.
int note_kept_lines(const std::vector<LossText>& texts, const std::string& kept_in) {
  const int error = note_loss(texts, kept_in);
  return error ? error : DeleteAllRTL();
}

int recover_whole_lines(const std::string& path, Fit fit) {
  if (fit == Fit::kTextHasAll) return kOk;
  if (fit == Fit::kLinesBehind) return BuildAscii(".writeend.");
  const std::string kept_in = name_for_former_text(path);
  if (const int error = BuildAscii(kept_in)) return error;
  return note_kept_lines({kOtherLines, kAllIsIn}, kept_in);
}

int recover_readable_lines(const std::string& path, const std::string& lines, Fit fit,
                           const Note& note) {
  if (fit == Fit::kTextHasAll)
    return note.is_there ? note_loss({kLinesAreLost, kIsFormerProgram}) : kOk;
  if (lines.empty()) return note_loss({kLinesAreLost, kNothingIsLeft});
  const std::string text = lines + std::string(end_line());
  if (fit == Fit::kOtherLines) {
    const std::string kept_in = name_for_former_text(path);
    if (const int error = replace_file(kept_in, text)) return error;
    return note_kept_lines({kLinesAreLost, kRestIsIn}, kept_in);
  }
  const int error = note.former.empty()
                        ? note_loss({kLinesAreLost, kLookAtItsEnd})
                        : note_loss({kLinesAreLost, kLookAtItsEnd, kFormerIsIn}, note.former);
  return error ? error : replace_text(path, text);
}

int recover_text(const std::string& path) {
  const Note note = read_note();
  const int64_t stored_at = file_time_ns(GetNameRTL(kCommandSection));
  const bool has_text = file_exists(path), was_edited = file_time_ns(path) > stored_at;
  const bool nothing_stored = stored_at < 0 && (has_text || note.former.empty());
  if (nothing_stored || (was_edited && !note.is_there)) return kOk;

  const auto [lines, is_damaged] = read_stored_program();
  if (!note.former.empty()) {
    if (!note.has_begun || (!is_damaged && lines == note.first_lines))
      return has_text ? kOk : restore_former_text(path, note.former);
    if (!has_text && is_damaged && note.first_lines.starts_with(lines)) {
      const int error = note_loss({kLinesAreLost, kIsFormerProgram});
      return error ? error : restore_former_text(path, note.former);
    }
  }
  if (lines.empty() && !is_damaged) return kOk;
  if (was_edited && !is_damaged && has_same_commands(lines, note.first_lines)) return kOk;
  Fit fit = fit_of(lines, path);
  // Who has changed the text since the sitting may have taken lines out of it.
  if (was_edited && fit == Fit::kLinesBehind) fit = Fit::kOtherLines;
  return is_damaged ? recover_readable_lines(path, lines, fit, note)
                    : recover_whole_lines(path, fit);
}

std::vector<LossText> texts_about(const LostLines& lost) {
  const bool is_kept = !lost.kept_in.empty();
  if (lost.ends_early) {
    std::vector<LossText> texts{kSubroutineEnds};
    if (lost.is_damaged) texts = {kLinesAreLost, kLookAtItsEnd};
    if (is_kept) texts.push_back(kFormerIsIn);
    return texts;
  }
  if (lost.is_damaged && !is_kept && !file_exists(lost.program)) return {kLinesAreLost};
  if (lost.is_damaged) return {kLinesAreLost, is_kept ? kRestIsIn : kIsFormerProgram};
  if (is_kept) return {kOtherLines, kAllIsIn};
  return {};
}

int note_lost_lines(const LostLines& lost) {
  // Its text has all now, also when another part is opened first.
  remove_file(sitting_note(lost.program));
  const std::vector<LossText> texts = texts_about(lost);
  if (texts.empty()) return kOk;
  return note_loss(texts, lost.kept_in.empty() ? lost.program : lost.kept_in,
                   SubLevel == 0 ? lost.program : kAnySubroutine);
}

int read_losses(std::string& losses) {
  for (const std::string& program : {std::string(kAnySubroutine), GetNameRTL(-1)}) {
    std::string loss;
    const int error = read_file(loss_path(program), loss);
    if (error && error != kErrFileMissing) return error;
    losses += (losses.empty() || loss.empty() ? "" : "\n\n") + loss;
  }
  return kOk;
}

}  // namespace

int put_former_text_aside() {
  sitting = {};
  const std::string path = GetNameRTL(-1), former = name_for_former_text(path);
  if (!file_exists(path)) return kOk;
  if (const int error = replace_file(note_path(), former)) return error;
  const int error = move_file(path, former);
  if (error) {
    remove_note();
  } else {
    sitting.has_note = true;
    sitting.former = former;
  }
  return error;
}

void continue_text() {
  sitting = {};
  std::string text;
  int error = lines_before_end(text);
  // Without the note, learning is safe too, unless somebody changes the text after a kill.
  if (!error) error = replace_file(note_path(), '\n' + text);
  if (error) mp(5, "continue_text: %d\n", error);
  sitting.has_note = true;
}

void mark_start_of_sitting() {
  if (lines_before_end(sitting.first_lines)) sitting.first_lines.clear();
  if (sitting.former.empty()) return;
  // Without the first lines all that is learned would count as nothing.
  if (replace_file(note_path(), sitting.former + '\n' + sitting.first_lines)) remove_note();
}

int end_sitting() {
  if (const int error = bBuildAscii("arg_eop")) return error;
  if (sitting.former.empty() || nothing_learned()) return kOk;  // going idle does the rest
  const std::string former = std::exchange(sitting, {}).former;
  if (move_file(former, GetNameRTL(-1) + ".000")) mp(5, "end_sitting: %s stays\n", former.c_str());
  remove_note();
  return kOk;
}

int leave_sitting() {
  if (const int error = drop_unfinished_scan()) mp(5, "leave_sitting: the scan: %d\n", error);
  if (const int error = write_finished_features()) mp(5, "leave_sitting: %d\n", error);
  int result = write_learned_levels();
  if (!sitting.former.empty() && nothing_learned())
    result = move_file(sitting.former, GetNameRTL(-1));
  if (sitting.has_note && !result) remove_note();
  sitting = {};
  return result;
}

int recover_lost_text(std::string& loss) {
  loss.clear();
  const std::string path = GetNameRTL(-1);
  if (const int error = recover_lost_levels(note_lost_lines)) return error;
  const int result = recover_text(path);
  close_program_files();
  mp(5, "recover_lost_text: %s, %d\n", path.c_str(), result);
  if (result) return result;
  remove_note();
  return read_losses(loss);
}

void loss_is_known() {
  remove_file(loss_path());
  remove_file(loss_path(kAnySubroutine));
}

}  // namespace qt7
