// Who may use the guarded functions: the table in "password.bin", and what follows from it. The
// question itself is Password in gui/toolkit/popups/password.h.
#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

namespace right {
enum Function : int {
  kFree = 0,
  kInitialiseMachine = 1,
  kExecute = 2,
  kEndSystem = 3,
  kExecuteInSteps = 5,
  kSystemConfiguration = 11,
  kPasswords = 12,
  kControllerParameters = 13,
  kPortTable = 14,
  kBackupMedia = 15,
  kServoTest = 21,
  kSystemBackup = 22,
  kSystemRestore = 23,
  kServiceScript = 24,
  kLearn = 31,
  kAppend = 32,
  kInspect = 33,
  kMakePart = 34,
  kCopyFiles = 41,
  kPrintFiles = 42,
  kDeleteFiles = 43,
  kBackUpFiles = 44,
  kRestoreFiles = 45,
  kEditText = 51,
  kEditBlocks = 52,
  kEditContours = 53,
  kEditNominals = 54,
  kStatistics = 61,
};
}  // namespace right

// Each is the index of its password and of its prompt, and its bit in a level word.
enum AccessLevel { kOperatorLevel, kProgrammerLevel, kManagerLevel, kServiceLevel, kAccessLevels };
enum AskMode : int32_t { kNeverAsk = 0, kAskOnce = 1, kAlwaysAsk = 2 };

inline constexpr const char* kPasswordTable = "/u/qt7/sys_data/files/password.bin";
inline constexpr const char* kInstalledPasswords = "/u/qt7/sys_data/files/passwords.txt";

inline constexpr int kGuardedFunctions = 70;
using PasswordSlot = FixedText<11>;

struct PWbin {
  PasswordSlot password[10];  // letters and digits; with any other character nothing matches it
  char padding[2] = {};
  int32_t levels[kGuardedFunctions] = {};
  int32_t ask_mode[kGuardedFunctions] = {};
};
static_assert(sizeof(PWbin) == 672 && offsetof(PWbin, levels) == 112 &&
              offsetof(PWbin, ask_mode) == 392);

// Without a file every function is free. With a damaged one each asks once for the service
// password, so that the table can be repaired.
enum class TableState { kSound, kMissing, kDamaged };
TableState ReadPWfile(PWbin& table);
// With the forced entries. kErrFileMissing when the installation's passwords are needed and gone.
[[nodiscard]] int WritePWfile(PWbin table);
void PWforce(PWbin& table);
void PWencode(PasswordSlot& slot);
void PWdecode(PasswordSlot& slot);

// A prompt for each level, and behind them what is said of a damaged table.
inline constexpr int kDamagedTablePrompt = kAccessLevels;
std::vector<std::string> ReadPWlang(int language);

// The table as one program uses it, from one reading to the next.
class AccessRights {
 public:
  AccessRights() : state_(ReadPWfile(table_)) {}
  bool damaged() const { return state_ == TableState::kDamaged; }
  std::optional<AccessLevel> level_to_ask_for(int function) const;  // none: it may run
  bool accept(int function, std::string_view typed);

 private:
  PWbin table_;
  TableState state_;
};
AccessRights& access_rights();
void password_init();  // the table is read again when it is next needed

}  // namespace qt7
