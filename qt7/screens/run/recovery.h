// What the operator can do after an error or before learning goes on, and what the recovery screen
// and the append screen say about it.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

struct Co;

enum RecoveryButton {
  kRecoveryHelp = 1,
  kRecoveryRestart = 2,
  kRecoveryRetry = 4,
  kRecoveryJumpToBlock = 8,
  kRecoveryJumpToLine = 16,
  kRecoveryEditBlock = 32,
  kRecoveryEditText = 64,
  kRecoveryAbort = 128,
  kAppendContinue = 256,
  kAppendAbortSub = 512,
};

bool stored_program_is_whole();  // the current level's is open, and not half-built

// Buttons for a level's valid mask, for the program and the screens that there are now.
int usable_recovery_buttons(int valid);
int usable_append_buttons(int valid);

// The action of a button that doesn't open a help page; jumping and editing also note whether it is
// done by blocks or by lines.
int recovery_action(int button);
std::string recovery_question(int button);  // empty: it acts at once
// The probe stands in the feature that begins there, and first goes back the way it came.
bool leaves_feature_for(int64_t goal);
// A line that a question before going on there adds; empty: the next move begins where the machine
// stands, or at a place of its own.
std::string first_way_text(int64_t stopped_at, int64_t goal);

std::string restart_label();
int failed_line(const Co& failed);         // as the editor and the jump screen count; 0: none
std::string line_place(const Co& failed);  // "Line 12: ", "Line 3 (SUB): "; empty without a line

struct RecoveryView {
  std::string error;  // empty: the label stays as it is
  std::string line;
};
// Makes machine, controller and request record ready for the recovery.
RecoveryView begin_recovery(const Co& co, std::string_view line, int error);

}  // namespace qt7
