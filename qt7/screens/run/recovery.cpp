#include "qt7/screens/run/recovery.h"

#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/roles/plot_view.h"
#include "qt7/interpreter/run/begun_lines.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/compile_text.h"
#include "qt7/interpreter/text/text_line.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/frame.h"
#include "qt7/screens/display/display_services.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/run_record.h"
#include "qt7/screens/run/run_window.h"
#include "qt7/screens/run/settings_at_jump.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/placement.h"
#include "qt7/store/roles/measuring.h"

namespace qt7 {
namespace {

constexpr int kRestartText = 4301, kRetryText = 4303, kLineText = 643, kTipStays = 1572,
              kTurnsFirst = 1723, kFeatureBegins = 660;
constexpr int kTextBehind = 6;  // the language whose verbs end the sentence
constexpr size_t kShownLine = 50;

// The text of every part has the same name.
std::string level_name() {
  const std::string& name = current_program().program_name;
  return "[" + std::to_string(SubLevel) + "] " + (name == "llf" ? current_part() : name);
}

}  // namespace

bool stored_program_is_whole() {
  return current_program().file[kCommandSection] && !is_half_built();
}

int usable_recovery_buttons(int valid) {
  if (!CanWeEditRTL()) valid &= ~kEditProgram;
  const bool by_blocks = (block_flags() & kBlocksRun) && !IsBlockEmpty();
  int buttons = kRecoveryHelp;
  if (valid & kRestart) buttons |= kRecoveryRestart;
  if (valid & kRetryFeature) buttons |= kRecoveryRetry;
  if (valid & kJumpToLine) {
    if (by_blocks) buttons |= kRecoveryJumpToBlock;
    buttons |= kRecoveryJumpToLine;
  }
  if (valid & kEditProgram) {
    const bool edit_by_blocks = by_blocks && stored_program_is_whole();
    if (edit_by_blocks) buttons |= kRecoveryEditBlock;
    buttons |= kRecoveryEditText;
  }
  if (valid & kAbortBit) buttons |= kRecoveryAbort;
  return buttons;
}

int usable_append_buttons(int valid) {
  int buttons = usable_recovery_buttons(valid & ~(kRetryFeature | kAbortBit));
  if (CanWeEditRTL() && stored_program_is_whole()) buttons |= kAppendContinue;
  if (SubLevel > 0) buttons |= kAppendAbortSub;
  return buttons;
}

int recovery_action(int button) {
  switch (button) {
    case kRecoveryRestart:
      return kRestart;
    case kRecoveryRetry:
      return kRetryFeature;
    case kRecoveryJumpToBlock:
      set_block_flags(block_flags() | kJumpByBlocks);
      return kJumpToLine;
    case kRecoveryJumpToLine:
      set_block_flags(block_flags() & ~kJumpByBlocks);
      return kJumpToLine;
    case kRecoveryEditBlock:
      set_block_flags(block_flags() | kEditBlocks);
      return kEditProgram;
    case kRecoveryEditText:
      set_block_flags(block_flags() & ~kEditBlocks);
      return kEditProgram;
    case kRecoveryAbort:
      return kErrAborted;
    case kAppendContinue:
      return kContinueLearning;
  }
  assertion_failed("x_err", 291);
}

std::string restart_label() {
  const std::string verb = GetSID(kRestartText), program = level_name();
  return IntConf(setting::kLanguage) == kTextBehind ? program + " " + verb : verb + " " + program;
}

int failed_line(const Co& co) {
  constexpr int kAsk = 2;
  if (SetInPreprocess(kAsk)) return compiler_place().BuildRandLineNo;
  return co.Lineno > 0 ? line_in_text(co) : 0;
}

std::string line_place(const Co& co) {
  const int number = failed_line(co);
  if (!number) return {};
  const std::string in = SubLevel > 0 ? " (" + current_program().program_name + ")" : "";
  return GetTextPtr(kText20, kLineText) + " " + std::to_string(number) + in + ": ";
}

std::string recovery_question(int button) {
  if (button == kRecoveryRestart) {
    const int64_t stopped_at = gm->co.CommOffset;
    const auto call = counted_at_call();
    const bool tip_stays = call && !is_same_tip(call->tip);
    const std::string turned = turned_text();
    return restart_label() + (tip_stays ? "\n" + GetTextPtr(kText20, kTipStays) : "") +
           (turned.empty() ? "" : "\n" + turned + GetTextPtr(kText20, kTurnsFirst)) +
           first_way_text(stopped_at, 0);
  }
  if (button == kRecoveryRetry) {
    const std::string way = first_way_text(gm->co.CommOffset, LastCo().CommOffset);
    const bool moves = way.empty() && !without_controller();
    return GetSID(kRetryText) + " ?" + (moves ? "\n" + GetTextPtr(kText20, kFeatureBegins) : way);
  }
  if (button == kAppendAbortSub) return AbortSubText() + " " + level_name() + " ?";
  return {};
}

bool leaves_feature_for(int64_t goal) { return last_feature_began_at(goal) && stands_in_feature(); }

std::string first_way_text(int64_t stopped_at, int64_t goal) {
  constexpr int kFirstWay = 659, kGoesBack = 661;
  if (leaves_feature_for(goal) && !without_controller())
    return "\n" + GetTextPtr(kText20, kGoesBack);
  const std::optional<Vec3> place = goal == stopped_at ? first_place() : first_place_at(goal);
  if (!place || without_controller()) return {};
  Vec3 shown;
  a_mach2part(place->v, true, cv()->part_alignment, shown.v);
  const bool inch = counts_inches_at(goal, stopped_at);
  const int decimals = static_cast<int>(cv()->resolution[inch ? 1 : 0][0]);
  std::string text = "\n" + GetTextPtr(kText20, kFirstWay);
  for (int i = 0; i < 3; ++i) {
    const double value = inch ? shown[i] / kMmPerInch : shown[i];
    text += std::string("  ") + "XYZ"[i] + ' ' + fixed_text(value, 0, decimals);
  }
  return text;
}

RecoveryView begin_recovery(const Co& co, std::string_view line, int error) {
  RecoveryView view;
  view.line = line;
  mp(3, "%s: err = %d, %s\n", "ErrorRecScreen", error, view.line.c_str());
  the_plot_view().MoveDraw();
  if (error < 0) view.error = explained_error(error);
  PopAllErrors();
  the_measuring().StartErrorRecovery(0);
  the_frame().dcc_manual();
  constexpr int kWithoutPause = kStepButton | kViewButton | kHistoryButton;
  run_window().xset_func(kWithoutPause, kWithoutPause);
  gm->co = co;
  std::erase_if(view.line, [](unsigned char c) { return c < ' '; });  // the line's end too
  StrPack(view.line);
  if (view.line.size() > kShownLine) view.line.resize(kShownLine);
  return view;
}

}  // namespace qt7
